#pragma once

#include "Base/Math.h"
#include "Physics/CollisionTypes.h"
#include "SampleData/Formats/PackWriter.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

class MeshSetData;

struct CollisionSurface
{
    std::string m_material = {}; // the name that impacts and footsteps go by; empty: none
    std::uint32_t m_flags = 0;   // TriangleFlag

    bool operator==(const CollisionSurface&) const = default;
};

// Writes "POLYSOUP:" resources, of what a mesh shows or of shapes of their own:
//
//     CollisionMeshData().AddMeshSet(set, { "wood" }).Write(pack, "crate");
//     CollisionMeshData().AddBox({ 0, 1, 0 }, { 4, 2, 0.1f }, { "", TRIANGLE_NO_SHOTS }).Write(pack,
//     "fence");
class CollisionMeshData
{
public:
    // Fronts are clockwise, as those of the meshes that are drawn.
    CollisionMeshData& AddTriangle(const Vec3& a, const Vec3& b, const Vec3& c,
                                   const CollisionSurface& surface = {});
    CollisionMeshData& AddQuad(const Vec3& corner, const Vec3& right, const Vec3& down,
                               const CollisionSurface& surface = {});
    CollisionMeshData& AddBox(const Vec3& centre, const Vec3& size, const CollisionSurface& surface = {});
    // Its nearest level of detail, without the water.
    CollisionMeshData& AddMeshSet(const MeshSetData& set, const CollisionSurface& surface = {});
    // The triangles of another, kept in a frame of their own. A mesh that has such a batch lies in world
    // space.
    CollisionMeshData& AddBatch(const CollisionMeshData& other, const Matrix44& world);

    // The mesh goes where its object goes, or, written the second way, takes no notice of that.
    void Write(PackWriter& pack, const std::string& name) const;
    void WriteInWorldSpace(PackWriter& pack, const std::string& name) const;

private:
    class Writer;

    struct Face
    {
        std::array<Vec3, 3> m_corners;
        CollisionSurface m_surface;
    };
    struct Batch
    {
        std::vector<Face> m_faces;
        Matrix44 m_world;
    };

    std::vector<Face> m_faces;
    std::vector<Batch> m_batches;
};
