/*
 * Checks regions that act on other things in the yard: cover points and the props tied to them,
 * gates, soldiers and other regions. After entering, the tests strike entities by name, walk the
 * hero in or wait, and read the state that results. Tests of cover enter by EnterSurveyedYard,
 * which adds navigation to the pack before the yard is loaded; the rest use EnterYard.
 */
#include "RegionSceneTest.h"

#include "Entity/AnimPhysObj.h"
#include "Entity/Clutter.h"
#include "Entity/tests/Soldier.h"
#include "LevelMgr/LevelMgr.h"
#include "Nav/GameCoverMgr.h"
#include "Region/CoverRegion.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/ScriptData.h"

#include <algorithm>

namespace
{
class PropRegionScene : public RegionSceneTest
{
protected:
    // A low wall along x, in a cover region of that name.
    LevelData::Node& Cover(const char* name, float x, float hitPoints)
    {
        m_yard.Wall({ x, 0, 0 }, { 3, 1.1f, 0.5f });
        return Region(name, "Region_CoverRegion", { x, 0, 0 }, { 3, 1, 0.5f })
            .Set("ClutterHitPoints", hitPoints);
    }
    void EnterSurveyedYard()
    {
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -12, -1, -22 }, { 12, 2.5f, 6 }, Away });
        EnterYard();
    }

    // Copies the positions, so that a test can still look them up in the hash after the region has
    // given up its points. The region itself must exist.
    static std::vector<Vec3> GetPoints(const char* region)
    {
        std::vector<Vec3> points;
        for (const GameCoverPoint& point : Find<CoverRegion>(region)->m_lstCoverPoints)
            points.push_back(point.m_position);
        return points;
    }
    static int CountInHash(const std::vector<Vec3>& points)
    {
        return std::ranges::count_if(points,
                                     [](const Vec3& p) { return GameCoverMgr::GetPointHash().Contains(p); });
    }
    static int CountLinks(const char* region)
    {
        int links = 0;
        for (const GameCoverPoint& point : Find<CoverRegion>(region)->m_lstCoverPoints)
            links += bool(point.m_pLinkNeighbours[0]) + bool(point.m_pLinkNeighbours[1]);
        return links;
    }
};
}

TEST_F(PropRegionScene, CoverPointsLeaveTheHashAndTheirLinksWhenTheyGo)
{
    Cover("Left", -3, 1).SetItems("LinkedRegion", { "Right", "Missing" });
    Cover("Right", 3, 1);
    Cover("Idle", 9, 0);
    Cover("Round", -9, 1).Change("Type", "Sphere");
    // Sizes are full widths, so this covers z from 0 to 4. It takes the points behind the walls,
    // and those that stay all have z below 0.
    Region("Forbidden", "Region_NoCoverAI", { 0, 0, 2 }, { 20, 3, 4 });
    EnterSurveyedYard();
    EXPECT_TRUE(GetPoints("Idle").empty() && !Exists("Round"));

    const std::vector<Vec3> points = GetPoints("Right");
    ASSERT_GE(points.size(), 3u);
    EXPECT_TRUE(std::ranges::all_of(points, [](const Vec3& point) { return point.z < 0; }));
    EXPECT_EQ(CountInHash(points), std::ssize(points));
    EXPECT_GT(CountLinks("Left"), 0);
    EXPECT_TRUE(Exists("\xBC"));

    // Destroy gives up the points and cuts Left's links to them, but the live edit that follows
    // brings the points back at the same places. Remove then has to clear the hash a second time.
    Find<CoverRegion>("Right")->Destroy();
    EXPECT_TRUE(CountInHash(points) == 0 && CountLinks("Left") == 0);
    RegionMgr::OnLiveEditAll(LevelMgr::FindActiveNamedData("Right"));
    EXPECT_EQ(CountInHash(points), std::ssize(points));
    Remove("Right");
    EXPECT_EQ(CountInHash(points), 0);
}

TEST_F(PropRegionScene, CoverCountsTheHitsOfItsProps)
{
    for (float x = -6; const char* name : { "PlainProp", "SturdyProp", "SpareProp" })
        AddBarrel(m_yard.m_pack, m_yard.m_level, name, { x += 3, 0, 4 });
    Cover("Plain", -6, 2).SetItems("ClutterObjects", { "PlainProp", "Missing" });
    Cover("Sturdy", 0, 2)
        .SetItems("ClutterObjects", { "SturdyProp" })
        .Set("IgnivexOnly", true)
        .SetText("IgnivexExplosionAudio", "Boom");
    Cover("Spare", 6, 1).SetItems("ClutterObjects", { "SpareProp" }).Change("StartEnabled", false);
    EnterSurveyedYard();
    const auto strike = [](const char* entity, HitMode mode, SpellType spell = SPELL_IGNIVEX)
    {
        HitMessage hit;
        hit.m_mode = mode;
        hit.m_spellType = spell;
        const GDBHandle receiver = GetHandle(entity);
        EventSys::Send(&receiver, &hit);
        Step();
    };

    strike("PlainProp", HIT_DIRECT);
    EXPECT_FALSE(GetPoints("Plain").empty());
    strike("PlainProp", HIT_AREA);
    EXPECT_TRUE(GetPoints("Plain").empty());

    // With IgnivexOnly neither the direct hit nor the Torpex blast counts. If either did, the
    // first Ignivex blast would be the second hit and Boom would sound too early.
    strike("Sturdy", HIT_DIRECT);
    strike("Sturdy", HIT_AREA, SPELL_TORPEX);
    strike("Sturdy", HIT_AREA);
    EXPECT_FALSE(WasHeard("Boom"));
    strike("Sturdy", HIT_AREA);
    EXPECT_TRUE(WasHeard("Boom") && !Find<CoverRegion>("Sturdy")->m_pPhysBox);

    strike("SpareProp", HIT_DIRECT);
    EXPECT_FALSE(GetPoints("Spare").empty());
    Remove("Spare");
    EXPECT_TRUE(Find<Clutter>("SpareProp")->m_coverRegion.IsNone());
}

TEST_F(PropRegionScene, ADoorStaysOpenForFiveSecondsAfterHeHasLeft)
{
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 4 }).Change("ControlType", "Door");
    Region("Porch", "Region_AnimPhysObjControl").Set("AnimObject", "Gate");
    EnterYard();
    const AnimPhysObj& gate = *Find<AnimPhysObj>("Gate");

    Visit();
    Run(4.8f);
    EXPECT_FALSE(gate.IsDoorClosed());
    // The second visit starts the five seconds again. Without that the door would be free to close
    // during the next run, which ends some 9.6 s after he first left.
    Visit();
    Run(4.8f);
    EXPECT_FALSE(gate.IsDoorClosed());
    EXPECT_TRUE(RunUntil([&] { return gate.IsDoorClosed(); }, 4));
}

TEST_F(PropRegionScene, TheHerosThirdSpellTellsAScriptToOpenTheGate)
{
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 10, 0, 4 });
    AddEvent(AddEventRegion(m_yard.m_level, "Lock", Middle), "ON_SPELLS", "LogicMessage", "Script")
        .Set("MessageType", "LOGIC_A")
        .Set("ValidSpells", "ANY_PLAYER")
        .Set("NumSpells", 3);
    // Stands where the hero waits, so it works as soon as the script spawns it; until then the
    // gate has nothing to open it.
    Region("Opener", "Region_AnimPhysObjControl", Away)
        .Change("Creation", "Manual")
        .Set("AnimObject", "Gate");
    ScriptData(m_yard.m_level, "Script").WaitForMessage("LOGIC_A").Spawn("Opener");
    EnterYard();

    // Spells of the other side do not count, so the hero's third is the fifth shot. The gate is
    // checked before each.
    for (const bool byHero : { true, false, true, false, true })
    {
        EXPECT_TRUE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
        Shoot(byHero);
    }
    EXPECT_FALSE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
}

TEST_F(PropRegionScene, OnlySoldiersWithAWaypointGetOrders)
{
    m_yard.Entity("Post", "Locator", { 5, 0, 5 });
    // The lists pair up by index: First gets Post, Second a waypoint that does not exist, Third
    // none. Missing has a waypoint but no soldier, and must not hold up the others.
    Region("Rally", "Region_NPCGoto")
        .SetItems("NPC", { "Missing", "First", "Second", "Third" })
        .SetItems("Waypoint", { "Post", "Post", "Nowhere" })
        .Set("Walk", true);
    for (float x = 5; const char* name : { "First", "Second", "Third" })
        DescribeSoldier(m_yard.Entity(name, "Grimcloak2", { x++, 0, 0 }));
    EnterYard();
    Visit();
    const Grimcloak2& first = *Find<Grimcloak2>("First");
    EXPECT_TRUE(first.m_walk && first.m_scriptedHoldMode == ScriptedHoldMode::ShootRelaxed);
    EXPECT_FALSE(Find<Grimcloak2>("Second")->m_walk || Find<Grimcloak2>("Third")->m_walk);
}

TEST_F(PropRegionScene, AnEventRegionThatSetsOffItsOwnEndLeavesItsDelayedEventsUnsent)
{
    LevelData::Node& trap = AddEventRegion(m_yard.m_level, "Trap", Middle);
    AddEvent(trap, "ON_ENTER", "LogicMessage", "Script").Set("MessageType", "LOGIC_A");
    AddEvent(trap, "ON_ENTER", "PlaySFX").Set("SFXName", "Early");
    AddEvent(trap, "ON_ENTER", "PlaySFX").Set("SFXName", "Late").Set("EventDelay", 1);
    // Spawned by the script that Trap's message wakes, in the middle where the hero stands, so it
    // kills Trap while he is inside, and itself as well.
    Region("Reaper", "Region_KillObjects")
        .Change("Creation", "Manual")
        .SetItems("ObjectType", { "Entity", "Entity" })
        .SetItems("ObjectToKill", { "Trap", "Reaper" });
    ScriptData(m_yard.m_level, "Script").WaitForMessage("LOGIC_A").Spawn("Reaper");
    EnterYard();

    GoTo(Middle);
    // Longer than Late's delay of 1 s, so its silence comes from the end of Trap and not from too
    // short a wait.
    Run(2);
    EXPECT_FALSE(Exists("Trap"));
    EXPECT_TRUE(WasHeard("Early") && !WasHeard("Late"));
}
