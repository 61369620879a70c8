#pragma once

#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/MeshData.h"

#include <map>
#include <string>
#include <vector>

// Builds the mesh set of a prop from blocks and turned shapes.
class Joiner
{
public:
    enum Stuff
    {
        Planks,
        Timber,
        Iron,
        Stone,
        Embers,
        Gem,
    };

    using Ring = MeshSetData::Ring;

    explicit Joiner(PackWriter& pack);

    // What follows goes into a mesh of its own.
    Joiner& Begin(const std::string& mesh = {});
    Joiner& Block(Stuff stuff, const Vec3& centre, const Vec3& size, const Quat& turn = QuatIdentity);
    // From the top down, as seen from outside.
    Joiner& Turned(Stuff stuff, const std::vector<Ring>& outline, int sides = 20, const Vec3& at = {});
    Joiner& SetBone(int bone); // of what was added since the last call

    // All that is added from now on is put there.
    Joiner& Place(const Matrix44& frame);

    void Write(const std::string& name);
    // With a collision mesh of the same name and shape.
    void WriteSolid(const std::string& name, const char* material);

private:
    int GetMaterial(Stuff stuff);

    PackWriter& m_pack;
    MeshSetData m_set;
    MeshSetData::Mesh* m_pMesh = nullptr;
    Matrix44 m_frame = MatrixIdentity;
    std::map<Stuff, int> m_materials;
};

Quat TurnAbout(const Vec3& axis, float degrees);

// Of an entity that is made when the location is loaded.
LevelData::Node& AddEntityNode(LevelData& level, const std::string& name, const char* type,
                               const Vec3& position, float degrees = 0);
// Terrain of what WriteSolid wrote.
void AddSolidNode(LevelData& level, const std::string& name, const std::string& mesh, const Vec3& position);
// An effect with a sound, which starts when it is made. Returns its name.
std::string DefinePropEffect(PackWriter& pack, LevelData& level, const std::string& name, const char* effect,
                             const char* sound, bool playsOnce = true);
