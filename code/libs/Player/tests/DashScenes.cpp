/*
 * Sends the hero dashing along z and checks how far he comes, what stops him and what he sets off
 * on the way. Nearly every test lays out parallel lanes at different x, each with its own obstacle
 * or region, and DashAt runs him down one of them from z = 0. Regions answer with a sound of their
 * own name, so counting sounds tells which of them noticed him. Enabled and Distance belong to
 * PlayerFlitstride and not to the yard, so tests set them themselves after Enter.
 */
#include "GameUtils/GameUtils.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerStats.h"
#include "Player/tests/HeroSceneTest.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"
#include "ceFrontEnd/GameEventManager.h"

class HeroDashScene : public HeroSceneTest
{
protected:
    // Along z, in a lane of its own. Returns how far he came.
    static float DashAt(float x)
    {
        PutAt({ x, 0, 0 });
        Press(VK_LCONTROL);
        // Long enough for the dash and for the rest after it, so that the next call can dash at
        // once.
        Run(1.2f);
        EXPECT_NEAR(Where().x, x, 0.05f);
        return Where().z;
    }

    // It is 2 long, and fills a lane.
    LevelData::Node& AddRegion(const std::string& name, const char* type, const Vec3& position)
    {
        // Centred on the position: one placed at z = 2 reaches from 1 to 3.
        return m_yard.Entity(name, type, position)
            .Set("Type", "Box")
            .Set("Size", Vec3{ 3, 6, 2 })
            .Set("TriggeredBy", "Aldren");
    }

    // It plays a sound of its own name when he enters.
    void AddTripwire(const std::string& name, const char* onDash, const Vec3& position)
    {
        AddRegion(name, "EventRegion", position)
            .Set("OnFlitstrideThroughType", onDash)
            .Set("StartActive", true)
            .SetItems("Event", { "PlaySFX" })
            .SetItems("SFXName", { name });
    }

    Location m_yard;
};

TEST_F(HeroDashScene, ItNeedsLeaveAndARestAndNothingHitsHimOnTheWay)
{
    Enter(m_yard.Floor(20, 60).Hero({}));
    PlayerFlitstride::Enabled = false;
    // Without leave he does not move at all, rather than only a part of the way.
    EXPECT_EQ(DashAt(0), 0);
    PlayerFlitstride::Enabled = true;
    Hero().m_permissions.m_run = false;
    EXPECT_EQ(DashAt(0), 0);
    Hero().m_permissions = {};

    Press(VK_LCONTROL);
    EXPECT_TRUE(PlayerFlitstride::IsDashing());
    EXPECT_FALSE(Hero().m_pModel->m_visible);
    // Struck while he is hidden and still at his start; the health is compared after the landing.
    Strike(MakeHit(50));
    TakePicture("hero_takes_off");
    EXPECT_EQ(Where().z, 0);
    Run(0.36f);
    TakePicture("hero_lands");
    EXPECT_NEAR(Where().z, 8, 0.01f);
    EXPECT_TRUE(Hero().m_pModel->m_visible);
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth);
    EXPECT_EQ(CountHeard("Play_Flitstride"), 1);

    Press(VK_LCONTROL);
    // He has only just landed, and the rest is not over.
    EXPECT_FALSE(PlayerFlitstride::IsDashing());
    Run(0.8f);
    PlayerFlitstride::Distance = 5;
    Hold('S');
    Press(VK_LCONTROL);
    // Let go right after the press, so the direction is the one held at the start: 5 back from 8
    // gives 3.
    Release('S');
    Run(0.5f);
    EXPECT_NEAR(Where().z, 3, 0.1f);
    // 8 and then 5. The attempts that were refused add nothing.
    EXPECT_NEAR(PlayerStats::Get().m_dashDistance, 13, 0.01f);
}

TEST_F(HeroDashScene, ItCrossesLowCoverAndStopsAtWalls)
{
    m_yard.Floor(40, 40).Hero({});
    m_yard.Wall({ 0, 0, 4 }, { 3, 1, 1 }).Wall({ 5, 0, 4.5f }, { 3, 3, 1 });
    m_yard.Wall({ 10, 0, 8 }, { 3, 1, 3 }).Wall({ 15, 0, 1.5f }, { 3, 3, 1 });
    Enter(m_yard);
    PlayerFlitstride::Enabled = true;
    // The low wall from 3.5 to 4.5 lies wholly within the 8, so he passes it.
    EXPECT_NEAR(DashAt(0), 8, 0.01f);
    // Too high to cross, with its face at z = 4: he stops about 0.4 before it.
    EXPECT_NEAR(DashAt(5), 3.6f, 0.06f);
    EXPECT_NEAR(DashAt(10), 6.15f, 0.06f); // he does not land on it
    EXPECT_FALSE(WasHeard("Play_Flitstride_Refused"));
    // The wall begins at z = 1, which leaves too little room, so the dash is refused with a sound.
    // None of the shorter dashes before made that sound.
    EXPECT_EQ(DashAt(15), 0);
    EXPECT_TRUE(WasHeard("Play_Flitstride_Refused"));
}

TEST_F(HeroDashScene, DeathOrHisEndCutsItShort)
{
    m_yard.Floor(20, 40).Hero({});
    Enter(m_yard);
    PlayerFlitstride::Enabled = true;
    Press(VK_LCONTROL);
    // Removes him in the middle of the dash, which must not go on without him.
    KillEntity(false, "Aldren");
    EXPECT_FALSE(PlayerFlitstride::IsDashing());
    Run(0.5f);

    CreateEntity("Aldren");
    Step();
    Press(VK_LCONTROL);
    ASSERT_TRUE(PlayerFlitstride::IsDashing());
    // This time he stays but dies on the way: he must be visible again and not arrive anywhere.
    Hero().m_health = 0;
    Run(0.5f);
    EXPECT_TRUE(Hero().m_dead && Hero().m_pModel->m_visible);
    EXPECT_EQ(Where().z, 0);
}

TEST_F(HeroDashScene, RegionsOnTheWayHaveTheirSay)
{
    m_yard.Floor(40, 40).Hero({});
    AddTripwire("Always", "ALWAYS_TRIGGER", { 0, 0, 2 });
    AddTripwire("Never", "NEVER_TRIGGER", { 0, 0, 5 });
    AddTripwire("Interrupt", "INTERRUPT_AND_TRIGGER", { 5, 0, 4.9f });
    AddTripwire("Beyond", "ALWAYS_TRIGGER", { 5, 0, 7 });
    AddTripwire("Before", "ALWAYS_TRIGGER", { 10, 0, 2 });
    AddTripwire("Disallow", "DISALLOW_FLITSTRIDE", { 10, 0, 5 });
    AddRegion("NoDash", "Region_NoFlitstride", { 15, 0, 6.1f });
    Enter(m_yard);
    PlayerFlitstride::Enabled = true;

    EXPECT_NEAR(DashAt(0), 8, 0.01f);
    // The region begins at 3.9, so he is stopped just inside it and never reaches the one beyond.
    EXPECT_NEAR(DashAt(5), 4, 0.01f);
    // One such region anywhere on the way refuses the whole dash, so the region before it stays
    // silent too.
    EXPECT_EQ(DashAt(10), 0);
    // The region begins at 5.1, and he lands just short of it.
    EXPECT_NEAR(DashAt(15), 5, 0.01f);
    for (const auto& [region, count] : { std::pair("Always", 1),
                                         { "Never", 0 },
                                         { "Interrupt", 1 },
                                         { "Beyond", 0 },
                                         { "Before", 0 },
                                         { "Disallow", 0 } })
        EXPECT_EQ(CountHeard(region), count) << region;
    // The four lanes together: 8 + 4 + 0 + 5.
    EXPECT_NEAR(PlayerStats::Get().m_dashDistance, 17, 0.05f);
}

TEST_F(HeroDashScene, TheRegionThatHeStartsInIsLeftOnceAndOnlyWhenHeReallyGoes)
{
    m_yard.Floor(40, 40).Hero({ 0, 0, -5 });
    // 20 wide and 2 deep about the origin, so both lanes used here start inside it.
    LevelData::Node& start = AddEventRegion(m_yard.m_level, "Start", {}, { 20, 3, 2 });
    AddEvent(start, "ON_ENTER", "PlaySFX").Set("SFXName", "In");
    AddEvent(start, "ON_EXIT", "PlaySFX").Set("SFXName", "Out");
    AddEvent(start, "ON_INSIDE", "PlaySFX").Set("SFXName", "Still in");
    AddTripwire("Disallow", "DISALLOW_FLITSTRIDE", { 5, 0, 5 });
    Enter(m_yard);
    PutAt({});
    int framesInside[2];
    // First with dashing switched off, then with a dash that is tried and refused. Both must count
    // the same number of frames inside.
    for (const bool mayTry : { false, true })
    {
        PlayerFlitstride::Enabled = mayTry;
        const int before = CountHeard("Still in");
        EXPECT_EQ(DashAt(5), 0);
        framesInside[mayTry] = CountHeard("Still in") - before;
    }
    EXPECT_EQ(framesInside[false], framesInside[true]) << "the way that is tried out is no frame";
    EXPECT_EQ(std::pair(CountHeard("In"), CountHeard("Out")), std::pair(1, 0));
    EXPECT_NEAR(DashAt(0), 8, 0.01f);
    // Only the real dash has left the region, and it did so once.
    EXPECT_EQ(std::pair(CountHeard("In"), CountHeard("Out")), std::pair(1, 1));
}

TEST_F(HeroDashScene, AGapIsCrossedOnlyIntoARegionThatInvitesHim)
{
    // The floor ends at z = 3.1, and the far side reaches from 6 to 12 with its top at y = -1.
    m_yard.Floor(20, 6.2f).Hero({});
    AddTerrain(m_yard.m_pack, m_yard.m_level, "FarSide", "tiles", { 20, 1, 6 }, { 0, -2, 9 });
    AddRegion("Landing", "Region_FlitstrideTo", { 5, 0, 7.5f });
    Enter(m_yard);
    PlayerFlitstride::Enabled = true;
    EXPECT_NEAR(DashAt(0), 3, 0.01f);
    // The region covers z from 6.5 to 8.5, so the full 8 ends within it and the gap is crossed.
    EXPECT_NEAR(DashAt(5), 8, 0.01f);
    EXPECT_NEAR(Where().y, -1, 0.01f);
}

TEST_F(HeroDashScene, FromANavigationGridHeLandsOnlyOnOne)
{
    m_yard.Floor(40, 40).Hero({}).Wall({ 3, 0, 3 }, { 2, 1, 0.5f });
    AddNavigation(m_yard.m_pack, m_yard.m_level, "world/yard", { { -6, -1, -6 }, { 6, 2.5f, 6 }, {} });
    Enter(m_yard);
    PlayerFlitstride::Enabled = true;
    // The grid ends at z = 6, so the full distance would land outside it, and he stops near its
    // border.
    EXPECT_NEAR(DashAt(0), 5.7f, 0.35f);
    EXPECT_NEAR(DashAt(3), 5.7f, 0.35f); // over what is cut out of it
    // This lane starts beside the grid, which then does not shorten the dash.
    EXPECT_NEAR(DashAt(12), 8, 0.01f);
}

TEST_F(HeroDashScene, ATimelineThatTakesHimInTheSameFrameComesFirst)
{
    AddRegion("Scene", "Region_GameEvent", {}).Set("GameEvent", "Take");
    Enter(m_yard.Floor(20, 40).Hero({ 0, 0, -5 }));
    GameEventManager::Register("Take",
                               [](const char*, CeScreen*)
                               {
                                   Hero().EnterTimelineControl();
                                   Hero().m_timeline.m_active = true;
                               });
    PlayerFlitstride::Enabled = true;
    // Set directly, so that he enters the region in the same frame that sees the key.
    Hero().m_worldMatrix = MatrixIdentity;
    Press(VK_LCONTROL);
    Run(0.5f);
    EXPECT_TRUE(Hero().m_timeline.m_active);
    // The timeline has him, so the dash must not have carried him off.
    EXPECT_EQ(Where().z, 0);
}
