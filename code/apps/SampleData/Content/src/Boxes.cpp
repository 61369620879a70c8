/*
 * Builds furnishings out of boxes, a sphere and quads, writes each mesh into the pack and adds a
 * level node that draws it. Mesh, node and, for terrain, collision mesh all go under the one name,
 * which is how the node refers to them. Terrain built here collides with the same set that is
 * drawn, while props, balls and fences are given no collision mesh.
 */
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/LevelData.h"

namespace
{
LevelData::Node& AddNode(LevelData& level, const std::string& name, const char* type, const Vec3& position,
                         float degrees)
{
    return level.Add(name)
        .Set("EntityType", type)
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("RenderMesh", name);
}

// What is drawn of it also collides.
LevelData::Node& AddTerrainNode(PackWriter& pack, LevelData& level, const std::string& name,
                                const MeshSetData& set, const std::string& surface, const Vec3& position)
{
    // Every surface but "planks" counts as stone, metal included.
    CollisionMeshData().AddMeshSet(set, { surface == "planks" ? "COL_Wood" : "COL_Stone" }).Write(pack, name);
    return AddNode(level, name, "Terrain", position, 0).SetText("CollisionMesh", name);
}

MeshSetData WriteBox(PackWriter& pack, const std::string& name, const std::string& surface, const Vec3& size)
{
    MeshSetData set;
    const int material = set.AddMaterial(MakeMaterial(surface));
    // Raised by half its height, so that the origin lies in the middle of the underside: a box 2
    // high spans 0 to 2.
    set.AddMesh().AddBox({ 0, size.y / 2, 0 }, size, material);
    set.Write(pack, name);
    return set;
}
}

LevelData::Node& PlaceTerrain(LevelData& level, const std::string& name, const std::string& cell)
{
    // The mesh already has world coordinates, so the node stays at the origin without a turn.
    LevelData::Node& node = AddNode(level, name, "Terrain", {}, 0);
    return cell.empty() ? node : node.Set("Cell", cell);
}

void AddTerrain(PackWriter& pack, LevelData& level, const std::string& name, const std::string& surface,
                const Vec3& size, const Vec3& position, const std::string& cell)
{
    AddTerrainNode(pack, level, name, WriteBox(pack, name, surface, size), surface, position)
        .Set("Cell", cell);
}

void AddProp(PackWriter& pack, LevelData& level, const std::string& name, const std::string& surface,
             const Vec3& size, const Vec3& position, float degrees)
{
    WriteBox(pack, name, surface, size);
    AddNode(level, name, "PlaceHolder", position, degrees);
}

void AddBall(PackWriter& pack, LevelData& level, const std::string& name, float radius, const Vec3& position)
{
    MeshSetData set;
    const int metal = set.AddMaterial(MakeMaterial("metal"));
    set.AddMesh().AddSphere({ 0, radius, 0 }, radius, metal);
    set.Write(pack, name);
    AddNode(level, name, "PlaceHolder", position, 0);
}

void AddFence(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& size,
              const Vec3& position, float degrees)
{
    MeshSetData set;
    const int bars = set.AddMaterial(MakeMaterial("bars"));
    // From the top left corner, along the width and then down; size.z is not used.
    set.AddMesh(GFX_MESH_ALPHA_TESTED)
        .AddQuad({ -size.x / 2, size.y, 0 }, { size.x, 0, 0 }, { 0, -size.y, 0 }, bars);
    set.Write(pack, name);
    AddNode(level, name, "PlaceHolder", position, degrees);
}

void AddBasin(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& size,
              const Vec3& position)
{
    constexpr float rim = 0.3f;
    // From the centre to the middle of a rim wall. With size.x at 4 this is 1.85, so the wall
    // spans 1.7 to 2; the walls along x are 3.4 long and just fit between.
    const float x = (size.x - rim) / 2;
    const float z = (size.z - rim) / 2;
    MeshSetData set;
    const int stone = set.AddMaterial(MakeMaterial("tiles"));
    const int water = set.AddMaterial(MakeMaterial("water"));
    set.AddMesh()
        .AddBox({ -x, size.y / 2, 0 }, { rim, size.y, size.z }, stone)
        .AddBox({ x, size.y / 2, 0 }, { rim, size.y, size.z }, stone)
        .AddBox({ 0, size.y / 2, -z }, { size.x - 2 * rim, size.y, rim }, stone)
        .AddBox({ 0, size.y / 2, z }, { size.x - 2 * rim, size.y, rim }, stone);
    // A mesh of its own, as the flags hold for a whole mesh. The water reaches the middle of the
    // rim walls, which hides its edges.
    set.AddMesh(GFX_MESH_REFLECTS | GFX_MESH_REFRACTS)
        .AddQuad({ -x, size.y * 0.8f, z }, { 2 * x, 0, 0 }, { 0, 0, -2 * z }, water);
    set.Write(pack, name);
    AddTerrainNode(pack, level, name, set, "tiles", position);
}
