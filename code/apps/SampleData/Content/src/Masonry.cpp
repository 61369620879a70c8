/*
 * Builds walls, towers and rooms from boxes and turned shapes, and writes them as one mesh set
 * with its collision. The parts mostly come down to Block, which returns the Masonry so that calls
 * can be chained. BuildRoom puts a whole room together from a RoomPlan, and BuildEndWall adds its
 * two ends with or without a door. Write comes after the building, since it stores what the set
 * holds by then.
 */
#include "SampleData/Content/Masonry.h"

#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CollisionMeshData.h"

namespace
{
constexpr int RoundSides = 16;

// A size that is `along` a wall, and `thick` in the direction that points out of it.
Vec3 OnWall(const Vec3& out, float along, float height, float thick)
{
    // Works for directions along x or z; a slanted one would be treated as x.
    return out.x != 0 ? Vec3{ thick, height, along } : Vec3{ along, height, thick };
}

void BuildEndWall(Masonry& masonry, const RoomPlan& plan, float z, bool hasDoor)
{
    constexpr float Thickness = RoomPlan::WallThickness;
    constexpr float Door = RoomPlan::DoorWidth;
    const float width = 2 * plan.GetInnerHalfWidth();
    if (!hasDoor)
    {
        masonry.Block({ 0, 0, z }, { width, plan.m_height, Thickness });
        return;
    }
    for (const float side : { -1.0f, 1.0f })
    {
        // With an inner width of 10 and a door of 2, the two pieces are 4 wide and centred at 3
        // and -3, which leaves -1 to 1 open.
        masonry.Block({ side * (width + Door) / 4, 0, z }, { (width - Door) / 2, plan.m_height, Thickness });
        // The frame reaches 0.05 into the opening and stands out 0.1 on both faces, so its
        // surfaces do not coincide with the wall's and flicker.
        masonry.Block({ side * (Door / 2 + 0.15f), 0, z }, { 0.4f, RoomPlan::DoorHeight, Thickness + 0.2f },
                      "tiles");
    }
    masonry.Block({ 0, RoomPlan::DoorHeight, z }, { Door, plan.m_height - RoomPlan::DoorHeight, Thickness });
    masonry.Block({ 0, RoomPlan::DoorHeight - 0.05f, z }, { Door + 1, 0.45f, Thickness + 0.3f }, "tiles");
}
}

int Masonry::GetMaterial(const std::string& surface)
{
    // A surface becomes a material the first time it is asked for; later calls get the same index.
    const auto [entry, isNew] = m_materials.try_emplace(surface);
    if (isNew)
        entry->second = m_set.AddMaterial(MakeMaterial(surface));
    return entry->second;
}

Masonry& Masonry::Block(const Vec3& position, const Vec3& size, const std::string& surface)
{
    // Callers give the middle of the base, while the box is placed by its centre, half its height
    // further up.
    m_mesh.AddBox(position + WorldUp * (size.y / 2), size, GetMaterial(surface));
    return *this;
}

Masonry& Masonry::Pillar(const Vec3& position, float height)
{
    m_mesh.AddTurned(position, { { 0.33f, height }, { 0.38f, 0 } }, RoundSides, GetMaterial("stone"));
    Block(position, { 0.9f, 0.6f, 0.9f }, "tiles");
    return Block(position + WorldUp * (height - 0.3f), { 0.9f, 0.3f, 0.9f }, "tiles");
}

Masonry& Masonry::Tower(const Vec3& position, float radius, float height)
{
    const float rim = radius + 0.5f;
    // For a radius of 2 the rim is 2.5, the eaves reach 2.9 and the tip is 4.4 above the wall.
    m_mesh.AddTurned(position, { { 0, height + 2.2f * radius }, { rim + 0.4f, height }, { rim, height } },
                     RoundSides, GetMaterial("slates"));
    m_mesh.AddTurned(position,
                     { { rim, height }, { rim, height - 1 }, { radius, height - 1.5f }, { radius, 0 } },
                     RoundSides, GetMaterial("stone"));
    // There is no window towards positive z. The others sit 0.05 inside the radius, so that no gap
    // shows behind them on the round wall.
    for (const Vec3& out : { Vec3{ 0, 0, -1 }, Vec3{ 1, 0, 0 }, Vec3{ -1, 0, 0 } })
        Window(position + out * (radius - 0.05f) + WorldUp * (height - 4), out);
    return *this;
}

Masonry& Masonry::Battlement(const Vec3& from, const Vec3& to)
{
    // A wall of 10 gets 5 blocks, centred at 1, 3, 5, 7 and 9; one shorter than 1.8 gets none.
    const int count = static_cast<int>(Distance(from, to) / 1.8f);
    for (int i = 0; i < count; ++i)
        Block(from + (to - from) * ((i + 0.5f) / count),
              from.x == to.x ? Vec3{ 0.6f, 0.8f, 1 } : Vec3{ 1, 0.8f, 0.6f });
    return *this;
}

Masonry& Masonry::Banner(const Vec3& top, const Vec3& out)
{
    constexpr float Length = 2.4f;
    const Vec3 place = top + out * 0.05f;
    // Blocks grow upwards, so the cloth starts a full length below the top.
    Block(place - WorldUp * Length, OnWall(out, 1, Length, 0.04f), "banner");
    return Block(place, OnWall(out, 1.3f, 0.08f, 0.1f), "planks");
}

Masonry& Masonry::Window(const Vec3& sill, const Vec3& out)
{
    Block(sill, OnWall(out, 0.6f, 1.3f, 0.14f), "glow");
    // The bars are thicker than the pane, 0.18 against 0.14, and so show in front of it.
    Block(sill, OnWall(out, 0.06f, 1.3f, 0.18f), "planks");
    Block(sill + WorldUp * 0.8f, OnWall(out, 0.6f, 0.06f, 0.18f), "planks");
    return Block(sill - WorldUp * 0.15f, OnWall(out, 0.9f, 0.15f, 0.3f), "tiles");
}

Masonry& Masonry::Water(const Vec3& centre, float width, float depth)
{
    // Water gets a mesh of its own because the flags for reflection and refraction hold for a
    // whole mesh.
    m_set.AddMesh(GFX_MESH_REFLECTS | GFX_MESH_REFRACTS)
        .AddQuad(centre + Vec3{ -width / 2, 0, depth / 2 }, { width, 0, 0 }, { 0, 0, -depth },
                 GetMaterial("water"));
    return *this;
}

void Masonry::Write(PackWriter& pack, LevelData& level, const std::string& name)
{
    m_set.Write(pack, name);
    LevelData::Node& node = PlaceTerrain(level, name, m_cell);
    // The sky box still gets its terrain entry, but no collision.
    if (m_cell == "skybox") // out of reach
        return;
    CollisionMeshData().AddMeshSet(m_set, { "COL_Stone" }).Write(pack, name);
    node.SetText("CollisionMesh", name);
}

void BuildRoom(Masonry& masonry, const RoomPlan& plan)
{
    constexpr float Thickness = RoomPlan::WallThickness;
    const float length = plan.GetLength();
    // The centre line of the side walls: their outer faces then lie at half the room's width.
    const float side = (plan.m_width - Thickness) / 2;
    // Without a floor surface none is built. Otherwise its top lies at height 0, where the walls
    // begin.
    if (plan.m_pFloor)
        masonry.Block(plan.At(0, length / 2, -0.5f), { plan.m_width, 0.5f, length }, plan.m_pFloor);
    for (const float x : { -side, side })
        masonry.Block(plan.At(x, length / 2), { Thickness, plan.m_height, length });
    BuildEndWall(masonry, plan, plan.m_near + Thickness / 2, plan.m_nearDoor);
    BuildEndWall(masonry, plan, plan.m_far - Thickness / 2, plan.m_farDoor);

    if (plan.m_hasRoof)
    {
        masonry.Block(plan.At(0, length / 2, plan.m_height), { plan.m_width, 0.3f, length }, "planks");
        // Beams hang right under the roof, 3 apart: a length of 10 has them at 2, 5 and 8.
        for (float z = 2; z < length; z += 3)
            masonry.Block(plan.At(0, z, plan.m_height - 0.35f), { 2 * side, 0.35f, 0.35f }, "planks");
        // A roofed room ends here, as battlements are for open ones.
        return;
    }
    for (const float x : { -side, side })
        masonry.Battlement(plan.At(x, 0, plan.m_height), plan.At(x, length, plan.m_height));
    for (const float z : { Thickness / 2, length - Thickness / 2 })
        masonry.Battlement(plan.At(-side, z, plan.m_height), plan.At(side, z, plan.m_height));
}
