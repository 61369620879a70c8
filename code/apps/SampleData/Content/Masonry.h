#pragma once

#include "SampleData/Content/Guidance.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/MeshData.h"

#include <map>
#include <string>

// Stonework, which is put together of simple shapes and becomes one piece of terrain. Places are the world's;
// a shape stands on its position. The pack must have the surfaces.
class Masonry
{
public:
    // It lies in the portal cell of that name, or in "skybox" to be seen from everywhere. Empty in a
    // location without portals.
    explicit Masonry(std::string cell) : m_cell(std::move(cell)) {}

    Masonry& Block(const Vec3& position, const Vec3& size, const std::string& surface = "stone");
    Masonry& Pillar(const Vec3& position, float height);
    Masonry& Tower(const Vec3& position, float radius, float height); // with lit windows and a pointed roof
    // Merlons on a wall's top, from one end to the other along x or z.
    Masonry& Battlement(const Vec3& from, const Vec3& to);
    // Hangs down from that point of a wall; `out` points away from the wall, along x or z.
    Masonry& Banner(const Vec3& top, const Vec3& out);
    Masonry& Window(const Vec3& sill, const Vec3& out);
    Masonry& Water(const Vec3& centre, float width, float depth); // it bears nobody

    void Write(PackWriter& pack, LevelData& level, const std::string& name);

private:
    int GetMaterial(const std::string& surface);

    std::string m_cell;
    MeshSetData m_set;
    MeshSetData::Mesh& m_mesh = m_set.AddMesh();
    std::map<std::string, int> m_materials;
};

// A room or a yard that lies along z, with its middle at x = 0 and its floor at height 0. Its walls stand
// inside these measures.
struct RoomPlan
{
    static constexpr float WallThickness = 0.6f;
    static constexpr float DoorWidth = 3;
    static constexpr float DoorHeight = 3.6f;

    const char* m_pName; // of its portal cell too
    float m_near;
    float m_far;
    float m_width;
    float m_height;
    bool m_hasRoof;
    const char* m_pFloor; // its surface; null: the caller lays it
    bool m_nearDoor = true;
    bool m_farDoor = true;

    // So far from the middle line, and from the near end.
    constexpr Vec3 At(float x, float z, float height = 0) const { return { x, height, m_near + z }; }
    // Its whole width and height between those distances from the near end.
    constexpr RegionBox Between(float from, float to, float bottom = 0) const
    {
        return { At(0, (from + to) / 2, bottom), { m_width, m_height, to - from } };
    }
    constexpr float GetLength() const { return m_far - m_near; }
    constexpr float GetInnerHalfWidth() const { return m_width / 2 - WallThickness; }
};

// Floor, walls with their doorways, and beams under a roof or battlements under the sky.
void BuildRoom(Masonry& masonry, const RoomPlan& plan);
