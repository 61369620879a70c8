/*
 * Runs the physics inside a whole scene and checks it together with rendering, terrain entities
 * and portals. A test fills a Location with meshes, props and entities, enters it, adds bodies
 * through the static helpers of PhysicsWorld, and then judges positions, ray hits, cells or the
 * colours of a picture. Bodies that a test makes itself do not belong to the level, so the test
 * removes them before it ends.
 */
#include "Entity/PlaceHolder.h"
#include "Entity/Terrain.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Physics/tests/PhysicsTest.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CompoundData.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/PortalData.h"
#include "tests/scene/SceneTest.h"

#include <array>

namespace
{
class PhysicsScene : public SceneTest
{
protected:
    // As an active camera does each frame.
    static ScreenPicture Look(const Vec3& eye, float degrees, const std::string& name)
    {
        RenderMgr::SetProjection(1.3f, 4 / 3.0f, 0.1f, 500);
        // The tilt stands on the left and so applies first, in the camera's own frame, whatever
        // way the camera is turned.
        RenderMgr::SetCameraMatrix(At({}, TurnedBy(15, { 1, 0, 0 })) * At(eye, TurnedBy(degrees)));
        const RenderCamera& camera = RenderMgr::GetCamera();
        // The cells must be chosen after the camera is set and before the picture is taken, since
        // the picture holds what is in the visible cells.
        SpPortalMgr::FindVisibleCells(SpPortalMgr::GetCellOfPoint(eye), camera.m_view, camera.m_projection);
        return TakePicture(name);
    }

    // Puts a prop of that height where a body is.
    static void Show(const std::string& prop, float height, const RigidBody& body)
    {
        // The body's matrix sits at its centre while the prop stands on its origin. So the prop is
        // first lowered by half its height along the body's own y axis, which also holds for a
        // piece that has tipped over.
        Find<PlaceHolder>(prop.c_str())
            ->m_pModel->SetTransform(At({ 0, -height / 2, 0 }) * body.m_worldMatrix);
    }

    static RayQueryResult Cast(const Vec3& start, const Vec3& delta)
    {
        RayQueryResult hit;
        PhysIntersect::RayTest(&hit, start, delta, SpPortalMgr::GetCellOfPoint(start), PHYS_ANY);
        return hit;
    }
};

// A floor with a pillar in each corner, in the colour and the cell of its name.
LevelData::Node& AddRoom(Location& location, const std::string& name, std::uint32_t colour, float z)
{
    // One name serves the texture, the render mesh, the entity and, behind "rooms/", the collision
    // mesh. The caller adds the cell to the node that is returned.
    AddTexture(location.m_pack, name, Picture(0xFF000000 | colour));
    MeshSetData set;
    const int paint = set.AddMaterial({ .m_textures = { { "t_colour", name } } });
    // The top of the floor is at height 0. The room has no walls, so nothing but the choice of
    // cells can hide its neighbours.
    MeshSetData::Mesh& mesh = set.AddMesh().AddBox({ 0, -0.25f, 0 }, { 10, 0.5f, 10 }, paint);
    for (const float x : { -4.5f, 4.5f })
        for (const float along : { -4.5f, 4.5f })
            mesh.AddBox({ x, 2, along }, { 0.4f, 4, 0.4f }, paint);
    set.Write(location.m_pack, name);
    CollisionMeshData().AddMeshSet(set).Write(location.m_pack, "rooms/" + name);
    return location.Entity(name, "Terrain", { 0, 0, z })
        .SetText("RenderMesh", name)
        .SetText("CollisionMesh", "rooms/" + name);
}

std::string GetColours(const ScreenPicture& picture)
{
    const auto has = [&](int channel)
    {
        return picture.GetShare(
                   [=](int red, int green, int blue) {
                       // The same as asking that the channel exceed twice the sum of the other two
                       // by more than 60. (200, 30, 30) is red, as 600 > 580; (200, 40, 40) is
                       // not, as 600 < 620; and no grey passes. One pixel in a thousand must do
                       // so.
                       return 3 * std::array{ red, green, blue }[channel] > 2 * (red + green + blue) + 60;
                   }) > 0.001f;
    };
    return std::string(has(0) ? "R" : "") + (has(1) ? "G" : "") + (has(2) ? "B" : "");
}
}

TEST_F(PhysicsScene, CratesBreakAndComeToRestNearAndFar)
{
    constexpr float Layer = 0.3f;
    const char* const layers[] = { "bottom", "middle", "top" };
    // The same crate stands at the origin and 200 m away, so both have to break and settle alike.
    const Vec3 places[] = { { 0, 0, 0 }, { 200, 0, 0 } };
    Location yard;
    yard.Floor(440, 40);
    CompoundData crate("COL_Wood");
    for (int i = 0; i < 3; ++i)
    {
        // Layer i is centred at 0.15, 0.45 or 0.75 m, which puts the joints between them at 0.3
        // and 0.6.
        crate.AddGroup(layers[i]).AddBox({ 0, Layer * (i + 0.5f), 0 }, { 1, Layer, 1 });
        // Show puts these names together again from a piece's place and its group.
        for (const char* which : { "near ", "far " })
            AddProp(yard.m_pack, yard.m_level, which + std::string(layers[i]), "planks", { 1, Layer, 1 }, {});
    }
    crate.Join("bottom", "middle", { 0, Layer, 0 }).Join("middle", "top", { 0, 2 * Layer, 0 });
    crate.Write(yard.m_pack, "crate");
    AddProp(yard.m_pack, yard.m_level, "Wall", "bricks", { 5, 1, 1.2f }, { -3, 0, 3 }, 45);
    CollisionMeshData().AddBox({ 0, 0.5f, 0 }, { 5, 1, 1.2f }).Write(yard.m_pack, "Wall");
    AddProp(yard.m_pack, yard.m_level, "Dropped", "planks", { 0.5f, 0.5f, 0.5f }, {});
    // The meshes and the compound data come with the level, so the objects that use them can be
    // made only after this.
    Enter(yard);

    StaticObj* const wall = PhysicsWorld::AddStatic("Wall", At({ -3, 0, 3 }, TurnedBy(45)));
    // This is above the wall, about 1.4 m along it from its middle. The wall is 1 m high, so a
    // crate of half a metre comes to rest with its centre at 1.25.
    const RigidBody& dropped = *PhysicsWorld::AddCrate({ -2, 1.4f, 2 })->m_pBody;
    for (const Vec3& place : places)
        PhysicsMgr::CreateDynamicObj("crate", true, PhysicsMgr::FindCompoundData("crate"))
            ->SetTransform(place + Vec3{ 0, 1.5f * Layer, 0 }, TurnedBy(20));
    const auto allSleep = [] { return PhysicsWorld::CountAwake() == 0; };
    ASSERT_TRUE(RunUntil(allSleep));
    EXPECT_NEAR(dropped.m_position.y, 1.25f, 0.02f);

    // A shot takes the top off, a blast parts the rest.
    for (const Vec3& place : places)
    {
        // The ray runs at 0.75 m, through the middle of the top layer.
        const RayQueryResult hit = Cast(place + Vec3{ 0, 2.5f * Layer, -5 }, { 0, 0, 10 });
        ASSERT_EQ(hit.m_kind, PHYS_DYNAMIC);
        // The hit returns the compound that is left without the top; without one there would be
        // nothing for the blast to part.
        CompdObj* const rest =
            hit.m_pBody->m_pCompound->ApplyHitImpulse({ 0, 2500, 3000 }, hit.m_point, hit.m_pBody);
        ASSERT_TRUE(rest);
        rest->ApplyBlastImpulse(place + Vec3{ -1, 0, 0 }, 1500);
    }
    Run(0.2f);
    EXPECT_TRUE(RunUntil(allSleep));

    int pieces = 0;
    ForEachObject<PhysObjDyn>(
        [&](const PhysObjDyn& object)
        {
            // The dropped crate is a dynamic object too, but has no compound.
            if (!object.m_pCompound)
                return;
            ++pieces;
            const CompdObjGroup& group = **object.m_pCompound->m_lstGroups.GetFirst();
            const RigidBody& part = group.m_parts[0];
            // A layer that lies flat has its centre at 0.15; 2 cm of sinking is allowed.
            EXPECT_GT(part.m_position.y, Layer / 2 - 0.02f);
            Show((part.m_position.x < 100 ? "near " : "far ") + std::string(group.m_name), Layer, part);
        });
    // Two crates of three layers each. A joint that held would leave fewer objects.
    EXPECT_EQ(pieces, 6);
    Show("Dropped", 0.5f, dropped);
    Look({ 0, 2.5f, -5 }, 0, "crates near");
    Look({ 200, 2.5f, -5 }, 0, "crates far");
    PhysicsMgr::DestroyStaticObj(wall);
    PhysicsWorld::Clear();
}

// In steps as short as the slowed clock's, a body that has just begun to fall would pass for one at rest.
TEST_F(PhysicsScene, SlowMotionDoesNotLeaveACrateInTheAir)
{
    Location yard;
    yard.Floor(10, 10);
    Enter(yard);
    SetTimeScale(true, 0.05f, 0);
    Step();
    const RigidBody& crate = *PhysicsWorld::AddCrate({ 0, 2, 0 })->m_pBody;
    Run(1);
    // A crate that was put to sleep at the start would still be at 2 m.
    EXPECT_LT(crate.m_position.y, 1);
    ResetTimeScale(0);
    PhysicsWorld::Clear();
}

TEST_F(PhysicsScene, PicturesHoldTheRoomsThatThePortalsAllow)
{
    // The second round shows that cells and portals come up properly again after a level has been
    // left.
    for (int game = 0; game < 2; ++game)
    {
        Location rooms;
        AddRoom(rooms, "red", 0xFF0000, 0).Set("Cell", "red");
        AddRoom(rooms, "green", 0x00FF00, 10).Set("Cell", "green");
        AddRoom(rooms, "blue", 0x0000FF, 20).Set("Cell", "blue");
        AddProp(rooms.m_pack, rooms.m_level, "Box", "tiles", { 1, 1, 1 }, { 2, 0, 18 });
        PortalData()
            .AddOpening("red", "green", { 0, 2, 5 }, { 2, 4, 0 })
            .AddOpening("green", "blue", { 0, 2, 15 }, { 2, 4, 0 })
            .Write(rooms.m_pack, "rooms");
        Enter(rooms);
        // Cells are numbered in the order in which the openings first name them: red 0, green 1,
        // blue 2. The box at z = 18 is past the opening at 15.
        EXPECT_EQ(SpPortalMgr::GetObjectCell(&Find<PlaceHolder>("Box")->m_handle), 2);

        // No wall hides anything: what is missing was left out for its cell.
        EXPECT_EQ(GetColours(Look({ 0, 3, -4 }, 0, "rooms ahead")), "RGB");
        if (game == 0)
        {
            // This view and the next are the same one turned half round about the middle of the
            // green room, so each loses the room at its far end.
            EXPECT_EQ(GetColours(Look({ -3, 3, -4 }, -33, "rooms aside")), "RG");
            EXPECT_EQ(GetColours(Look({ 3, 3, 24 }, 147, "rooms back")), "GB");
        }
        Leave();
    }
}

TEST_F(PhysicsScene, TerrainEntersTheCellThatItNames)
{
    Location rooms;
    // Only the opening below makes cells: "yard" is 0 and "hall" is 1. "nowhere" is not among
    // them.
    AddRoom(rooms, "hall", 0xFFFFFF, 0)
        .Set("Cell", "hall")
        .SetItems("NavigationMesh", { "8letters", "grids/first" });
    AddRoom(rooms, "lost", 0xFFFFFF, 10).Set("Cell", "nowhere").SetText("NavigationMesh", "grids/second");
    AddRoom(rooms, "sky", 0xFFFFFF, 20).Set("Cell", "SkyBox");
    // It names the same cell, but its collision mesh does not exist.
    rooms.Entity("broken", "Terrain")
        .SetText("RenderMesh", "hall")
        .SetText("CollisionMesh", "missing")
        .Set("Cell", "hall");
    PortalData().AddOpening("yard", "hall", {}, { 1, 1, 0 }).Write(rooms.m_pack, "rooms");
    Enter(rooms);
    // The grids are added by hand, without data, to see which of them a terrain takes into its
    // cell.
    GDBHandle grids[3];
    const char* const gridNames[] = { "NAVG:grids/first", "NAVG:grids/second", "NAVG:8letters" };
    for (int i = 0; i < 3; ++i)
        GameDB::Add(&grids[i], RESTYPE_NAVMESHGRID, gridNames[i], nullptr);
    for (const char* name : { "hall", "lost" }) // again, now that the grids are there
    {
        // The entities were made before the grids existed, so they are ended and created once more
        // under the same names.
        GameDB::Terminate(&Find<Terrain>(name)->m_handle);
        CreateEntity(name);
    }
    // The tree was built for the old terrain, so it is built again with the collision objects of
    // the new.
    PhysicsMgr::DiscardQuadTree();
    PhysicsMgr::BuildQuadTree();
    Run(0.1f);

    // Looked up only now, as the objects from before the loop have been terminated.
    const Terrain* const hall = Find<Terrain>("hall");
    EXPECT_EQ(SpPortalMgr::GetObjectCell(&hall->m_pModel->m_handle), 1);
    // A hit leads back from the static object to the entity that owns it.
    EXPECT_EQ(Cast({ 0, 1, 0 }, { 0, -2, 0 }).m_pObject->m_owner.m_id, hall->m_handle.m_id);
    EXPECT_STREQ(GameDB::GetName(&hall->m_pCollision->m_handle), "PHYSOBJ_STATIC:hall");
    for (int i = 0; i < 3; ++i)
    {
        // Only the grid in the second item of the hall's list enters a cell. The one of the
        // terrain with the unknown cell and the one of the first item stay outside.
        EXPECT_EQ(SpPortalMgr::GetObjectCell(&grids[i]), i == 0 ? 1 : CELL_OUTSIDE);
        // The handles are on the stack, so they must leave the database before the test returns.
        GameDB::Remove(&grids[i]);
    }
    EXPECT_FALSE(SpPortalMgr::GetFirstObject(CELL_OUTSIDE, RESTYPE_PHYSOBJ_STATIC));
    EXPECT_TRUE(Find<Terrain>("sky")->m_pModel->m_alwaysVisible);
    EXPECT_FALSE(Find<Terrain>("lost")->m_pModel->m_alwaysVisible);

    GameDB::Terminate(&hall->m_handle);
    // A point gets its cell from the ground below it, and with the hall gone there is none here.
    EXPECT_EQ(SpPortalMgr::GetCellOfPoint({ 0, 1, 0 }), CELL_OUTSIDE);
}

TEST_F(PhysicsScene, TheSampleGatehouseHasAFloorAndWalls)
{
    Enter();
    const RayQueryResult floor = Cast({ 2, 1, 5 }, { 0, -2, 0 });
    EXPECT_TRUE(IsNear(floor.m_point, { 2, 0, 5 }));
    EXPECT_EQ(floor.m_material, GameDB::GetNameId("COL_Stone"));
    // Each ray must meet a surface that faces straight back at it.
    for (const Vec3& way : { Vec3{ 50, 0, 0 }, Vec3{ -50, 0, 0 }, Vec3{ 0, 0, 50 }, Vec3{ 0, 0, -50 } })
        EXPECT_TRUE(IsNear(Cast({ 2.5f, 3, 5 }, way).m_normal, -way.Normalized()));
}
