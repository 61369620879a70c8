/*
 * Breaks, pushes, rolls and deletes physical props, and checks their bodies, sounds, pictures and
 * marks on the navigation grid against each other. A scene writes meshes and props into the yard,
 * enters it, and mostly waits for ComeToRest before it measures, since a prop that is still
 * settling would blur the result. Hits and blasts then act on the live props, which are looked up
 * afresh because breaking replaces one prop by several. Pictures and sound levels are compared
 * with an earlier state of the same scene instead of with fixed values.
 */
#include "Entity/Clutter.h"
#include "Entity/PlaceHolder.h"
#include "Entity/tests/PropSceneTest.h"
#include "Physics/CompdObj.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/MeshData.h"
#include "Spells/AreaDamage.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/Pretend.h"
#include "tests/support/Recording.h"

#include <algorithm>

namespace
{
class ClutterScene : public PropSceneTest
{
protected:
    // A cube of half a metre that stands on its origin.
    LevelData::Node& AddBox(const char* name, const Vec3& position, const char* type = "MeshBounds",
                            float degrees = 0)
    {
        MeshSetData set;
        set.AddMesh().AddBox({ 0, 0.25f, 0 }, { 0.5f, 0.5f, 0.5f },
                             set.AddMaterial({ .m_textures = { { "t_colour", "grey" } } }));
        set.Write(m_yard.m_pack, name);
        // The drawn mesh and the collision mesh share the prop's name, so other entities can
        // borrow either by that name, and a scene can swap one without the other.
        CollisionMeshData().AddMeshSet(set).Write(m_yard.m_pack, name);
        return m_yard.Entity(name, "Clutter", position, degrees)
            .SetText("RenderMesh", name)
            .SetText("PolysoupMesh", name)
            .Set("PhysicsObjectType", type);
    }

    // Goes through all entities and keeps those that resolve to a Clutter. The pointers hold just
    // until a prop is removed, so the list is fetched again after anything that may break one.
    static std::vector<Clutter*> GetProps()
    {
        std::vector<Clutter*> props;
        for (const EntityMgrNode& entity : EntityMgr::GetEntities())
            if (Clutter* const prop = EntityRef<Clutter>(*entity.m_pHandle).Get())
                props.push_back(prop);
        return props;
    }

    // Waits until no prop has an awake body, and returns false if one is still moving when the
    // limit of 20 runs out. The first two steps give props that were just hit or created time to
    // start moving. The list is fetched anew at each check, so pieces that appear meanwhile count
    // too, and a prop without a body counts as resting.
    static bool ComeToRest()
    {
        Step(2);
        const auto isAwake = [](const Clutter* prop)
        { return prop->m_pBody && prop->m_pBody->m_pBody->m_awake; };
        return RunUntil([&] { return std::ranges::none_of(GetProps(), isAwake); }, 20);
    }

    static Vec3 Where(const char* name) { return Find<Clutter>(name)->m_worldMatrix.GetTranslation(); }
};
}

TEST_F(ClutterScene, CratesBreakIntoPiecesThatAreShownWhereTheyLie)
{
    // The second crate stands far from the world's origin, so a piece placed relative to the
    // origin instead of to its crate would be far off. It needs a floor of its own.
    const Vec3 places[] = { { 0, 0, 0 }, { 200, 0, 0 } };
    AddTerrain(m_yard.m_pack, m_yard.m_level, "FarFloor", "tiles", { 30, 0.5f, 30 }, { 200, -0.5f, 0 });
    AddImpactTable(m_yard.m_pack, m_yard.m_level);
    AddCrate(m_yard.m_pack, m_yard.m_level, "Near", places[0], 20);
    AddCrate(m_yard.m_pack, m_yard.m_level, "Far", places[1], 20);
    EnterYard({ 1.5f, 2, -4 }, { 0, 0.4f, 0 });
    ASSERT_TRUE(ComeToRest());
    EXPECT_LT(Distance(Where("Far"), places[1]), 0.03f);
    TakePicture("crate whole");

    for (const Vec3& place : places)
        Shoot(place + Vec3{ -5, 0.5f, 0 }, place + Vec3{ 0, 0.5f, 0 });
    // One shot splits a crate in two, so the two crates make four props.
    EXPECT_EQ(GetProps().size(), 4u);
    EXPECT_EQ(CountHeard("Play_Break"), 2);
    ASSERT_TRUE(ComeToRest());
    TakePicture("crate shot");

    for (const Vec3& place : places)
        ApplyAreaDamage({ .m_centre = place + Vec3{ 0.3f, 0.2f, -0.2f }, .m_radius = 2.5f },
                        TargetCategory::Good, nullptr);
    Run(0.2f);
    TakePicture("crate blasted");
    ASSERT_TRUE(ComeToRest());
    // After the blast there are six pieces for each crate. This is asserted, as the loop below
    // would otherwise check the wrong set.
    ASSERT_EQ(GetProps().size(), 12u);
    for (const Clutter* const piece : GetProps())
    {
        // A piece carries the crate's whole list of meshes but shows one of them. The check has to
        // come first, because without a visible mesh the search below would return an index past
        // the end.
        ASSERT_EQ(std::ranges::count(piece->m_meshVisible, 1), 1);
        const auto mesh = std::ranges::find(piece->m_meshVisible, 1) - piece->m_meshVisible.begin();
        // The boxes have to be worked out again before they are read, since the piece has moved
        // since it was made.
        piece->m_pModel->ComputeBounds(0);
        const Vec3 body = piece->m_pBody->m_pBody->m_position;
        // Compares what is drawn with what collides: the visible mesh's centre may be at most a
        // centimetre from the body. The height check then catches pieces that sank into the floor.
        EXPECT_LT(Distance(piece->m_pModel->m_pMeshBoxes[0][mesh].m_centre, body), 0.01f);
        EXPECT_GT(body.y, 0.02f);
    }
    TakePicture("crate in pieces");
}

TEST_F(ClutterScene, AHitWithItsBlastLeavesNoTwoBoardsOfACrateTogether)
{
    AddImpactTable(m_yard.m_pack, m_yard.m_level);
    AddCrate(m_yard.m_pack, m_yard.m_level, "Crate", {});
    EnterYard({ 1.5f, 2, -4 }, { 0, 0.4f, 0 });
    ASSERT_TRUE(ComeToRest());
    Strike({ -5, 0.5f, 0 }, { 0, 0.5f, 0 });
    // No step is taken between the hit and the blast, so the pieces that the hit makes must also
    // take the blast. Two boards that stayed together would leave fewer than six props.
    ApplyAreaDamage({ .m_centre = { -0.45f, 0.5f, 0 }, .m_radius = 3 }, TargetCategory::Good, nullptr);
    Step(2);
    EXPECT_EQ(GetProps().size(), 6u);
}

TEST_F(ClutterScene, AScaledBoxLandsOnATurnedWallAndOnlyTheRightSpellMovesIt)
{
    // Scaled, the half-metre cube measures 5 by 1 by 1.5 metres, so its top is at y = 1, where the
    // box should land. Unturned, it would reach just 0.75 metres to either side in z, and the
    // box's centre at z = -1 would miss it.
    AddBox("Wall", {}, "StaticPolysoup", 45).Set("Scale", Vec3{ 10, 2, 3 });
    AddBox("Box", { 1, 1.05f, -1 }, "MeshBounds", 30)
        .Set("Scale", Vec3{ 1.5f, 1, 1.5f })
        .Set("EffectiveSpells", "IgnivexOnly");
    EnterYard();
    ASSERT_TRUE(ComeToRest());
    const Vec3 rest = Where("Box");
    EXPECT_LT(Distance(rest, { 1, 1, -1 }), 0.06f);
    EXPECT_NEAR(Find<Clutter>("Box")->m_worldMatrix.GetRow(0).Length(), 1.5f, 0.01f);

    // The spell that must not move the box comes first, so rest is still the right reference for
    // the second one. The comparison demands a move for Ignivex and none for Torpex.
    for (const SpellType spell : { SPELL_TORPEX, SPELL_IGNIVEX })
    {
        HitMessage hit = MakeHit(spell);
        hit.m_impulseStrength = 1500;
        Shoot({ 1, 1.25f, -5 }, { 1, 1.25f, 0 }, hit);
        Run(0.3f);
        EXPECT_EQ(Where("Box").z > rest.z + 0.2f, spell == SPELL_IGNIVEX);
    }

    // Far below the floor a prop is expected to remove itself within two steps.
    Find<Clutter>("Box")->SetTransform(At({ 0, -1001, 0 }));
    Step(2);
    EXPECT_FALSE(Exists("Box"));
}

TEST_F(ClutterScene, AnImpactSoundsOnceAndABarrelUntilItStopsOrGoes)
{
    AddTerrain(m_yard.m_pack, m_yard.m_level, "Step", "tiles", { 1, 0.1f, 1 }, { 5, 0, 0 });
    CollisionMeshData()
        .AddBox({ 0, 0.05f, 0 }, { 3, 0.1f, 3 }, { "COL_Metal" })
        .Write(m_yard.m_pack, "plate");
    m_yard.Entity("Plate", "Terrain", { -3, 0, 0 }).SetText("CollisionMesh", "plate");
    m_yard.Entity("Ball", "Clutter", { 5, 0.3f, 0 })
        .Set("PhysicsObjectType", "Sphere")
        .Set("Radius", 0.2f)
        .Set("MaterialName", "COL_Wood");
    AddBarrel(m_yard.m_pack, m_yard.m_level, "Barrel", { 0, 0, 0 });
    EnterYard();
    g_pretend.m_listener = { { 0, 1, -2 } };
    ASSERT_TRUE(ComeToRest());
    Step();

    // Its bounces are too soft to be heard.
    Clutter& ball = *Find<Clutter>("Ball");
    ball.SetTransform(At({ -3, 0.75f, 0 }));
    // The ball had come to rest on its step, so its body has to be woken to fall onto the plate.
    ball.m_pBody->m_pBody->SetAwake(true);
    ASSERT_TRUE(RunUntil([&] { return ball.m_motion.GetState() == CLUTTER_IMPACT; }, 1));
    const float knock = Listen(0.2f).GetPeak();
    ASSERT_TRUE(ComeToRest());
    // The wooden ball is heard as metal: the sound is chosen by what it strikes, and the later
    // bounces add no second one.
    EXPECT_EQ(CountHeard("Play_Clutter_Metal"), 1);
    Run(0.5f);
    // Taken once the knock has died away, this is the level that the later sounds are measured
    // against.
    const float silence = Listen(0.2f).GetPeak();
    EXPECT_GT(knock, silence + 0.02f);

    Clutter& barrel = *Find<Clutter>("Barrel");
    Matrix44 lying = At({ 0, 0.38f, 0 });
    // Turned by 90 degrees about z, the barrel's axis lies along x, so a push along z rolls it.
    MatrixSetRotationZ(&lying, 90 * DegreesToRadians);
    barrel.SetTransform(lying);
    HitMessage push = MakeHit();
    push.m_impulseStrength = 50;
    Shoot({ 0, 0.5f, -3 }, { 0, 0.5f, 0 }, push); // its centre is what was placed
    Run(0.6f);
    EXPECT_TRUE(RunUntil([&] { return barrel.m_motion.GetState() == CLUTTER_ROLLING; }, 0.1f));
    EXPECT_GT(Listen(0.3f).GetPeak(), silence + 0.01f);
    KillEntity(false, "Barrel");
    // Leaves the rolling sound time to fade after its barrel is gone.
    Run(0.4f);
    EXPECT_LE(Listen(0.3f).GetPeak(), silence + 0.002f);
}

TEST_F(ClutterScene, AStaticPropBlocksTheGridUntilItIsRepaired)
{
    AddBox("Kept", { -4, 0, 0 }, "StaticPolysoup");
    AddBox("Repaired", { 0, 0, 0 }, "StaticPolysoup").Set("RepairNavWhenDeleted", true);
    AddBox("Cleared", { 4, 0, 0 }, "StaticPolysoup");
    // Created after the grid is in use, so it shows that a late prop blocks its cells as well. It
    // borrows the collision mesh of "Kept".
    m_yard.Add("Late")
        .Set("EntityType", "Clutter")
        .Set("Position", Vec3{ 8, 0, 0 })
        .Set("PhysicsObjectType", "StaticPolysoup")
        .SetText("PolysoupMesh", "Kept");
    m_yard.Entity("Probe", "Probe");
    AddGrid();
    EnterYard();
    CreateEntity("Late");
    for (const float x : { -4.0f, 0.0f, 4.0f, 8.0f })
    {
        EXPECT_FALSE(IsWalkable({ x, 0, 0 })) << x;
        // A point 1.6 metres beside the prop stays open, so the mark covers the prop's
        // surroundings and not the whole grid.
        EXPECT_TRUE(IsWalkable({ x, 0, 1.6f })) << x;
        EXPECT_TRUE(IsBlocked({ x, 0.3f, -2 }, { x, 0.3f, 2 })) << x;
    }

    // Both bodies go, but just the second prop has the repair flag, so the cells at x = -4 stay
    // blocked with nothing standing there.
    KillEntity(false, "Kept");
    KillEntity(false, "Repaired");
    // "Probe" is no Clutter and "Nothing" does not exist, so the event also has to cope with names
    // it cannot serve.
    for (const char* name : { "Cleared", "Probe", "Nothing", "" })
        GameEventManager::Fire("ClutterDeleteAndRepairNav", name);
    EXPECT_FALSE(IsWalkable({ -4, 0, 0 }));
    EXPECT_TRUE(IsWalkable({ 0, 0, 0 }));
    EXPECT_TRUE(IsWalkable({ 4, 0, 0 }));
    // The line runs through the three removed props and ends at x = 6, short of "Late" at x = 8,
    // which still stands.
    EXPECT_FALSE(IsBlocked({ -6, 0.3f, 0 }, { 6, 0.3f, 0 }));
}

TEST_F(ClutterScene, AModelMayHaveManyMeshes)
{
    MeshSetData set;
    const int grey = set.AddMaterial({ .m_textures = { { "t_colour", "grey" } } });
    for (int i = 0; i < 40; ++i)
        set.AddMesh().AddBox({ i * 0.1f - 2, 1, 0 }, { 0.1f, 1, 0.1f }, grey);
    set.Write(m_yard.m_pack, "fence");
    m_yard.Entity("Fence", "Clutter").SetText("RenderMesh", "fence");
    EnterYard();
    const ScreenPicture shown = TakePicture("fence shown");
    Find<Clutter>("Fence")->SetVisible(false);
    // The point lies on mesh 38, since 38 * 0.1 - 2 = 1.8. A limit on meshes below that would
    // leave it undrawn in both pictures, and nothing would change.
    EXPECT_GT(GetChangeAt(shown, TakePicture("fence hidden"), { 1.8f, 0.7f, 0 }), 10);
}

TEST_F(ClutterScene, AStaticPropWithoutItsMeshBlocksNothing)
{
    // The box is written with both meshes and then pointed at a collision mesh that was never
    // written, so the prop can be drawn but has no shape to block with.
    AddBox("Ghost", {}, "StaticPolysoup").Change("PolysoupMesh", "Absent");
    AddGrid();
    EnterYard();
    EXPECT_TRUE(IsWalkable({}));
    EXPECT_FALSE(IsBlocked({ 0, 0.3f, -2 }, { 0, 0.3f, 2 }));
}

TEST_F(ClutterScene, PropsNearbyAreLabelledWhileTheirSwitchIsOn)
{
    AddBox("Box", { -2, 0, 0 });
    m_yard.Entity("Statue", "PlaceHolder", { 1, 0, 0 })
        .SetText("RenderMesh", "Box")
        .Set("IWillBeA", "Statue");
    m_yard.Entity("Distant", "PlaceHolder", { 0, 0, 11 }).Set("IWillBeA", "Too small to be read");
    EnterYard();
    ASSERT_TRUE(ComeToRest());
    const ScreenPicture plain = TakePicture("without labels");
    // The switch is static and outlives the scene, so it has to be off again at the end.
    PlaceHolder::ShowLabels = true;
    EXPECT_GT(TakePicture("a placeholder's label").GetDifference(plain), 0.0002f);
    KillEntity(false, "Statue");

    // A debug picture of another entity is the reference, so the difference to the next one comes
    // from the box's label and not from debug drawing as such.
    const ScreenPicture unlabelled = TakeDebugPicture("a prop", Find<PlaceHolder>("Distant")->m_handle);
    const GDBHandle box = Find<Clutter>("Box")->m_handle;
    EXPECT_GT(TakeDebugPicture("a prop's label", box).GetDifference(unlabelled), 0.001f);
    KillEntity(false, "Box");
    const ScreenPicture distant = TakePicture("a distant label");
    PlaceHolder::ShowLabels = false;
    // At 11 metres the label must not leave a single changed pixel. The statue and the box were
    // removed before, as their labels would show up here.
    EXPECT_EQ(TakePicture("no label").GetDifference(distant), 0);
}
