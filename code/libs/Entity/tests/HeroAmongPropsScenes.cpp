// What the hero's own spells do to props, in a location with portals.
#include "Entity/AnimPhysObj.h"
#include "Entity/Clutter.h"
#include "Entity/DestructableCover.h"
#include "Entity/ExplodingBrazier.h"
#include "Entity/Pickup.h"
#include "Entity/PlaceHolder.h"
#include "Entity/Terrain.h"
#include "Entity/Turret.h"
#include "GameUtils/GameUtils.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysObj.h"
#include "Physics/SpPortalMgr.h"
#include "Player/tests/HeroSceneTest.h"
#include "Region/CoverRegion.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PortalData.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{
// He stands in the hall, and looks along z into the yard, which begins at z = 0.
class HeroAmongPropsScene : public HeroSceneTest
{
protected:
    // The hall's floor covers z from -10 to 0 and the yard's from 0 to 30. The opening lies in the
    // plane between them and spans their whole width, so the hero, one unit behind it, can see and
    // shoot through.
    HeroAmongPropsScene()
    {
        AddTerrain(m_pack, m_level, "Hall", "planks", { 30, 0.5f, 10 }, { 0, -0.5f, -5 }, "hall");
        AddTerrain(m_pack, m_level, "Yard", "tiles", { 30, 0.5f, 30 }, { 0, -0.5f, 15 }, "yard");
        PortalData().AddOpening("hall", "yard", { 0, 4, 0 }, { 30, 8, 0 }).Write(m_pack, "world/rooms");
        m_location.Hero({ 0, 0, -1 });
    }

    // What was added stands in the yard.
    void EnterRooms()
    {
        // A cell that a test has named itself is kept, and so is the lack of one at z = 0 or
        // below. Anything added after this call gets neither a cell nor a place in the level that
        // is entered.
        for (LevelData::Node& node : m_level.GetNodes())
            if (node.GetVector("Position").z > 0 && !node.Has("Cell"))
                node.Set("Cell", "yard");
        AddNavigation(m_pack, m_level, "world/rooms", { { -14, -1, 0 }, { 14, 2.5f, 20 }, { 0, 0, 1 } });
        // The mesh is tied to the yard's terrain by its name, so the grid belongs to the yard's
        // cell and not to the hall's.
        for (LevelData::Node& node : m_level.GetNodes())
            if (node.GetText("Name") == "Yard")
                node.SetText("NavigationMesh", "world/rooms");
        Enter(m_location);
        Hero().m_loadout.GiveAllPlayerSpells();
        Run(3.1f); // props come to rest, and effects fade in
    }

    // The direction is taken from the hero's position to the point. Passing 0 for thenRun returns
    // at once, so that a test can watch what happens while the spell is in flight.
    static void CastAt(const Vec3& point, SpellType spell = SPELL_TORPEX, float thenRun = 1)
    {
        Hero().m_loadout.SelectSpell(spell, true);
        Hero().CastSpellAtPoint(point, (point - Where()).Normalized());
        Run(thenRun);
    }

    // The pieces of a broken prop keep its name, so Find would give just one of them. The
    // reference yields null for an entity that is no Clutter, which is what filters the list.
    static std::vector<const Clutter*> GetPieces(const char* name)
    {
        std::vector<const Clutter*> pieces;
        for (const EntityMgrNode& entity : EntityMgr::GetEntities())
            if (const Clutter* prop = EntityRef<Clutter>(*entity.m_pHandle).Get();
                prop && prop->m_name == name)
                pieces.push_back(prop);
        return pieces;
    }

    // Needs a prop that has a physics body; one that stands for solid cover may have none, as the
    // rock in the cover test shows.
    static Vec3 GetCentre(const char* prop) { return Find<Clutter>(prop)->m_pBody->m_pBody->m_position; }
    static bool IsWalkable(const Vec3& point) { return NavMgr::FindNavDataAt(CELL_ANY, point, 0.5f); }

    Location m_location;
    PackWriter& m_pack = m_location.m_pack;
    LevelData& m_level = m_location.m_level;
};
}

TEST_F(HeroAmongPropsScene, AShotKnocksACratesWallInAndABlastPartsTheRest)
{
    AddCrate(m_pack, m_level, "Crate", { 1, 0, 3 }, 10);
    EnterRooms();
    CastAt({ 1, 0.5f, 2.6f }, SPELL_TORPEX, 3);
    TakePicture("hero shoots a crate");
    const auto pieces = GetPieces("Crate");
    ASSERT_EQ(pieces.size(), 2u);
    for (const Clutter* const piece : pieces)
    {
        // The piece with a single visible mesh is the wall that was knocked in; the other keeps
        // the remaining walls.
        const bool isWall = std::ranges::count(piece->m_meshVisible, 1) == 1;
        // Row 1 is the piece's up axis. A y below 0.5 means that it leans by more than 60 degrees.
        EXPECT_EQ(piece->m_worldMatrix.GetRow(1).y < 0.5f, isWall) << "the wall lies, the rest stands";
    }

    CastAt({ 1, 0.1f, 3 }, SPELL_IGNIVEX, 4);
    TakePicture("hero blasts a crate");
    // Asked for anew, since the blast has split the two pieces further and the earlier list no
    // longer describes the crate.
    EXPECT_EQ(GetPieces("Crate").size(), 6u);
    // Pieces made during play must be given a cell as well, or the portals would have no place to
    // show them in.
    for (const Clutter* const piece : GetPieces("Crate"))
        EXPECT_NE(SpPortalMgr::GetObjectCell(&piece->m_pModel->m_handle), CELL_OUTSIDE);
}

TEST_F(HeroAmongPropsScene, ABrazierThrowsABarrelAndAPickupThatHeCollects)
{
    const Vec3 prize = { 0, 1, 2.5f };
    AddBrazier(m_pack, m_level, "Brazier", { 1, 0, 6 }).Set("Pickup", "Prize");
    // Near stands 1.4 from the brazier and Far stands 6 away, one on either side of the blast's
    // reach.
    AddBarrel(m_pack, m_level, "Near", { 2.4f, 0, 6 });
    AddBarrel(m_pack, m_level, "Far", { -5, 0, 6 });
    m_level.Add("Note").Set("PickupType", "Hoofnote").Set("PickupStr", "NOTE");
    AddPickup(m_pack, m_level, "Prize", "Note", prize - WorldUp).Change("Creation", "Manual");
    EnterRooms();
    const Vec3 inReach = GetCentre("Near");
    const Vec3 outOfReach = GetCentre("Far");

    // No time is run here, because the prize has to be caught soon after it appears, while it is
    // still at the brazier's top.
    CastAt({ 1, BrazierHeight + 0.1f, 6 }, SPELL_TORPEX, 0);
    ASSERT_TRUE(RunUntil([] { return Exists("Prize"); }, 2));
    const Pickup& pickup = *Find<Pickup>("Prize");
    EXPECT_LT(Distance(pickup.m_position, { 1, BrazierHeight, 6 }), 0.5f);
    Run(0.15f);
    TakePicture("hero sets off a brazier");
    Run(3);
    TakePicture("after the brazier");
    // By now the prize has flown from the brazier to the place that its own node gives it.
    EXPECT_LT(Distance(pickup.m_position, prize), 0.2f);
    EXPECT_GT(Distance(GetCentre("Near"), inReach), 1);
    EXPECT_LT(Distance(GetCentre("Far"), outOfReach), 0.01f);

    // Walking forward from z = -1 takes him over the prize at z = 2.5, and collecting it removes
    // the entity. The reference to the pickup must not be used after this.
    HoldFor('W', 1.5f);
    EXPECT_FALSE(Exists("Prize"));
}

TEST_F(HeroAmongPropsScene, HisShotsBreakAWallAlsoByWayOfItsHitBox)
{
    AddBreakableWall(m_pack, m_level, "Wall", { 0, 0, 5 }, 0, 2);
    m_location.Entity("Sore", "HitBox", { 5, 1, 5 }).Set("Size", Vec3{ 1, 1, 1 }).Set("Owner", "Wall");
    // The same box as Sore but without spell collision, so a shot at it has to leave the wall
    // unharmed.
    m_location.Entity("Numb", "HitBox", { -5, 1, 5 })
        .Set("Size", Vec3{ 1, 1, 1 })
        .Set("Owner", "Wall")
        .Set("NoSpellCollision", true);
    EnterRooms();
    const DestructableCover& wall = *Find<DestructableCover>("Wall");
    // Had this shot counted, the wall would reach stage 1 one shot early and the first check of
    // the next round would fail.
    CastAt({ -5, 1, 5 });
    // A stage takes two hits, one on the wall itself and one on the box that it owns. The stage is
    // therefore 0 before shots one and two and 1 before shots three and four, and the fourth
    // brings the wall down.
    for (int stage = 0; stage < 2; ++stage)
        for (const Vec3& point : { Vec3{ 0, 0.5f, 5 }, Vec3{ 5, 1, 5 } })
        {
            EXPECT_EQ(wall.m_currentStage, stage);
            EXPECT_FALSE(IsWalkable({ 0, 0, 5 }));
            CastAt(point);
        }
    EXPECT_TRUE(IsWalkable({ 0, 0, 5 }));
    // He starts at z = -1 and the wall stood at z = 5, so getting past 6 shows that the way is
    // open to walk as well as on the grid.
    HoldFor('W', 3);
    EXPECT_GT(Where().z, 6);
}

TEST_F(HeroAmongPropsScene, AGateStopsHisShotsAndBlocksTheGridOfItsCell)
{
    AddGate(m_pack, m_level, "Gate", { 0, 0, 3 });
    AddBrazier(m_pack, m_level, "Brazier", { 0, 0, 12 });
    EnterRooms();
    // In the first round the closed gate stops the shot, and no explosion is heard. The gate is
    // then opened and given 1.3 seconds, and in the second round the same shot reaches the brazier
    // behind it.
    for (const bool isOpen : { false, true })
    {
        EXPECT_EQ(IsWalkable({ 0, 0, 3 }), isOpen);
        CastAt({ 0, BrazierHeight + 0.1f, 12 });
        EXPECT_EQ(WasHeard("Play_Explosion"), isOpen);
        Find<AnimPhysObj>("Gate")->OpenDoor();
        Run(1.3f);
    }
}

TEST_F(HeroAmongPropsScene, CoverGoesWithItsPropsAndItsPropsWithTheCover)
{
    // A region that lists one prop as its clutter. Tests that need more settings chain them onto
    // the node it returns.
    const auto addCover = [&](const char* name, const char* prop, float x,
                              float hitPoints) -> LevelData::Node&
    {
        return AddRegion(m_level, name, "Region_CoverRegion", { x, 0, 6 }, { 1, 1.1f, 1 })
            .Set("Function", "Region_CoverRegion")
            .Set("ClutterHitPoints", hitPoints)
            .SetItems("ClutterObjects", { prop });
    };
    AddBarrel(m_pack, m_level, "Loose", { -5, 0, 6 });
    addCover("Light", "Loose", -5, 100);
    AddBarrel(m_pack, m_level, "Rock", { 5, 0, 6 });
    addCover("Solid", "Rock", 5, 1).Set("IgnivexOnly", true);
    // The collapse sound hangs on this effect, so hearing it tells that the effect was played when
    // the rock went.
    DefineEffect(m_level, "FX_Explode_Rock", "collapse", true)
        .Set("DefaultState", "On")
        .Set("AudioStartEvent", "Play_Collapse");
    EnterRooms();

    // The region takes the hits, but not that the prop is moved.
    Clutter& loose = *Find<Clutter>("Loose");
    const Vec3 rest = GetCentre("Loose");
    CastAt(rest);
    EXPECT_EQ(Find<CoverRegion>("Light")->m_hitPoints, 99);
    EXPECT_EQ(GetCentre("Loose"), rest);
    // Both shifts are measured from the resting place and not from each other. The cover still
    // holds its prop at 0.4 and lets it go at 0.6.
    for (const float shift : { 0.4f, 0.6f })
    {
        Matrix44 moved = MatrixIdentity;
        moved.SetTranslation(rest + Vec3{ shift, 0, 0 });
        loose.SetTransform(moved);
        Step(2);
        EXPECT_EQ(loose.m_coverRegion.IsNone(), shift > 0.5f);
    }

    EXPECT_EQ(Find<Clutter>("Rock")->m_pBody, nullptr);
    // One hit point would not survive this shot, but the cover takes damage from Ignivex alone.
    CastAt({ 5, 0.4f, 6 });
    EXPECT_TRUE(Exists("Rock"));
    CastAt({ 5, 0.4f, 6 }, SPELL_IGNIVEX, 2);
    EXPECT_FALSE(Exists("Rock"));
    EXPECT_EQ(CountHeard("Play_Collapse"), 1);
}

TEST_F(HeroAmongPropsScene, ATurretSparesHimInCoverAndForAShotAfterIt)
{
    // The wall is there to be taken cover behind. Its large last argument keeps it standing for
    // the whole test.
    AddBreakableWall(m_pack, m_level, "Wall", { 0, 0, 2.25f }, 0, 1000);
    AddTurret(m_pack, m_level, "Turret", { 0, 0, -8 }, "Aldren") // behind him: the wall is no shelter
        .Set("Cell", "hall")
        .Change("StartEnabled", false)
        .Change("StartShotsToHit", 0.0f);
    EnterRooms();
    PutAt({ 0, 0, 1 });
    Press(VK_SPACE);
    Run(0.5f);
    ASSERT_TRUE(Hero().IsInCover());
    Turret& turret = *Find<Turret>("Turret");
    turret.m_enabled = true;
    // Waits for a change of the shot time, then compares the shot with where his chest is now, so
    // his own movement during the wait does not count as a miss.
    const auto isNextShotTrue = [&]
    {
        const float last = turret.m_lastShotTime;
        RunUntil([&] { return turret.m_lastShotTime != last; }, 3);
        Vec3 chest = {};
        TargetMgr::GetTargetAimPoint(&Hero().m_handle, &chest);
        return Distance(turret.m_lastShotPoint, chest) < 0.3f;
    };
    for (int shot = 0; shot < 3; ++shot)
        EXPECT_FALSE(isNextShotTrue());
    Press(VK_SPACE);
    ASSERT_TRUE(RunUntil([] { return !Hero().IsInCover(); }, 1));
    // The first shot after he has left cover is still a miss; the next one is true and hurts him.
    EXPECT_FALSE(isNextShotTrue());
    EXPECT_TRUE(isNextShotTrue());
    EXPECT_TRUE(RunUntil([] { return Hero().m_health < Hero().m_maximumHealth; }, 1));

    // The hero's death gives the turret a fresh stock of five misses, which it takes up in the
    // following step.
    Hero().m_health = 0;
    Step();
    EXPECT_EQ(turret.m_missesLeft, 5);
}

TEST_F(HeroAmongPropsScene, WhatNamesNoCellIsNotShownAndAPropOverNothingIsRefused)
{
    AddProp(m_pack, m_level, "Shape", "planks", { 1, 1, 1 }, { 0, 0, 20 });
    // The cell that a node names, and the cell that its model is expected to end up in. A null
    // there means none.
    const struct
    {
        const char* m_pName;
        const char* m_pType;
        const char* m_pCell;
        const char* m_pEntered;
    } cases[] = {
        { "Named", "PlaceHolder", "yard", "yard" },     { "Misnamed", "PlaceHolder", "attic", "hall" },
        { "Unnamed", "PlaceHolder", nullptr, nullptr }, { "MisnamedTerrain", "Terrain", "attic", nullptr },
        { "Prop", "Clutter", "yard", "hall" },
    };
    for (const auto& c : cases)
    {
        // They stand at z = -5, so EnterRooms does not fill in a cell for the one that names none.
        LevelData::Node& node =
            m_location.Entity(c.m_pName, c.m_pType, { 5, 0, -5 }).SetText("RenderMesh", "Shape");
        if (c.m_pCell)
            node.Set("Cell", c.m_pCell);
    }
    // Added without being created on entry, because x = 100 lies beyond both floors and making it
    // there ends the program.
    m_level.Add("Astray").Set("EntityType", "Clutter").Set("Position", Vec3{ 100, 0, 0 });
    EnterRooms();
    const auto getCell = [](const RenderMgrModel* model)
    { return SpPortalMgr::GetCellName(SpPortalMgr::GetObjectCell(&model->m_handle)); };
    for (const auto& c : cases)
    {
        // Find gives null when the entity is of another type, so the chain picks the class that
        // the case really has.
        const RenderMgrModel* const model = Find<Clutter>(c.m_pName) ? Find<Clutter>(c.m_pName)->m_pModel
                                            : Find<Terrain>(c.m_pName)
                                                ? Find<Terrain>(c.m_pName)->m_pModel
                                                : Find<PlaceHolder>(c.m_pName)->m_pModel;
        EXPECT_STREQ(getCell(model), c.m_pEntered) << c.m_pName;
    }
    EXPECT_FATAL(CreateEntity("Astray"), "Clutter: Astray - not in a cell.\n");
}
