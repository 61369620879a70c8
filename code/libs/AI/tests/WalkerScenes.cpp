/*
 * Plays small scenes with walkers and checks what comes of them: places, senses, squads, tethers,
 * cover and the pixels of debug views. A test describes a location, enters it, spawns its walkers,
 * lets frames run and then looks at the state. Walls and regions have to be described before the
 * location is entered, except for regions that are created by hand later. Debug views are drawn by
 * an Overlay, which has to live while the picture is taken.
 */
#include "AI/tests/Walker.h"

#include "AI/BallisticArc.h"
#include "AI/PathFollower.h"
#include "AI/SensorInputMgr.h"
#include "Entity/AnimPhysObj.h"
#include "GameUtils/GameUtils.h"
#include "Nav/GameCoverMgr.h"
#include "PathMgr/Path.h"
#include "PathMgr/PathMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/CoverRegion.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <set>

namespace
{
// Calls a function in the entity pass of every frame, which is when debug views are drawn.
struct Overlay
{
    GDBHandle m_handle;
    EntityCallbacks m_callbacks;
    std::function<void()> m_draw;

    // The manager gets the address of this object, so an overlay must stay where it was made.
    explicit Overlay(std::function<void()> draw) : m_draw(std::move(draw))
    {
        m_callbacks = { .m_pOwner = this,
                        .m_pfnUpdate = [](void* owner) { static_cast<Overlay*>(owner)->m_draw(); } };
        EntityMgr::Add(&m_handle, &m_callbacks);
    }
    // An overlay declared after the things that its function captures goes before them, so the
    // function is not called on dead references.
    ~Overlay() { EntityMgr::Delete(&m_handle); }
};

class WalkerScene : public SceneTest
{
protected:
    void TearDown() override
    {
        // These settings are shared by all tests. TearDown also runs when an ASSERT has cut a test
        // short.
        NavMgr::GetDebugSettings() = {};
        SceneTest::TearDown();
    }

    // Enters the yard at the end, so whatever should shape its navigation and cover must be in it
    // before the call. The floor reaches from -10 to 10 along x and z.
    static void EnterYard(Location& yard, const Vec3& hero)
    {
        yard.Floor(20, 20).Hero(hero);
        AddNavigation(yard.m_pack, yard.m_level, "yard", { { -10, -1, -10 }, { 10, 2.5f, 10 }, hero });
        Enter(yard);
    }

    // A box of 50 round the origin takes in the whole yard of 20 by 20.
    static std::vector<const GameCoverPoint*> GetCoverPoints()
    {
        std::vector<const GameCoverPoint*> points;
        GridBoxIterator entries;
        for (auto* entry = GameCoverMgr::GetPointHash().BeginBoxQuery({}, 50, &entries); entry;
             entry = entries.Next())
            points.push_back(static_cast<GameCoverPoint*>(entry->m_pData));
        return points;
    }

    static int CountCoverNear(const Vec3& place, float radius)
    {
        return std::ranges::count_if(GetCoverPoints(), [&](const GameCoverPoint* point)
                                     { return Distance(point->m_position, place) < radius; });
    }

    static bool IsOnFreeGround(const Walker* walker)
    {
        return NavMgr::FindNavDataAt(CELL_ANY, walker->GetPosition(), 0.1f) != nullptr;
    }
};
}

// Two games are played in one test, so that anything the first leaves behind after Leave would
// disturb the second.
TEST_F(WalkerScene, CrossesFromRoomToRoomOnceTheDoorIsOpen)
{
    const Vec3 start = { -6, 0, -12 };
    const Vec3 goal = { 6, 0, 12 };
    for (int game = 0; game < 2; ++game)
    {
        Location rooms;
        rooms.Floor(16, 32).Hero({ 0, 0, -14 });
        // The walls end at x = -2 and x = 2, which leaves an opening 4 wide for the gate.
        rooms.Wall({ -5, 0, 0 }, { 6, 3, 0.4f }).Wall({ 5, 0, 0 }, { 6, 3, 0.4f });
        AddGate(rooms.m_pack, rooms.m_level, "Gate", {});
        // These two leave gaps at opposite sides, the first at x from 2 to 8, the second at x from
        // -8 to -2. The way therefore bends twice and is about 33 long, which takes 11 seconds at
        // a speed of 3.
        rooms.Wall({ -3, 0, -7 }, { 10, 1.5f, 0.4f }).Wall({ 3, 0, 7 }, { 10, 3, 0.4f });
        // The two grids meet at z = 2, beyond the gate at z = 0, and are connected by the join
        // alone.
        AddNavigation(rooms.m_pack, rooms.m_level, "south", { { -8, -1, -16 }, { 8, 2.5f, 2 }, start });
        AddNavigation(rooms.m_pack, rooms.m_level, "north", { { -8, -1, 2 }, { 8, 2.5f, 16 }, goal });
        AddNavJoin(rooms.m_level, "Doorway", { 0, 0, 2 }, "south", "north");
        Enter(rooms);

        Walker* const walker = Walker::Spawn("Walker", start);
        walker->m_goal = goal;
        Run(2);
        // The comparison can be exact: without a route Walk is not called, so nothing has moved
        // him.
        EXPECT_EQ(walker->GetPosition(), start);

        Find<AnimPhysObj>("Gate")->OpenDoor();
        ASSERT_TRUE(RunUntil([&] { return walker->m_path.m_hasRoute; }, 3));
        Step();
        if (game == 0)
        {
            NavMgr::GetDebugSettings() = { .m_mode = NavDrawMode::Wireframe, .m_seedIndex = 0 };
            const Overlay route([&] { walker->m_path.DebugDraw(); });
            // For example (40, 120, 60) counts, as 120 exceeds both 100 and 100, but (40, 100, 60)
            // does not.
            const auto isGridGreen = [](int red, int green, int blue)
            { return green > red + 60 && green > blue + 40; };
            EXPECT_GT(TakePicture("navigation grids").GetShare(isGridGreen), 0.01f);
            NavMgr::GetDebugSettings() = {};
        }
        bool wasInDoorway = false;
        // Leaving free ground ends the run too, and the distance to the goal then shows the
        // failure.
        const auto hasArrived = [&]
        {
            // Gathered over the frames, since he is in the doorway for a moment only. The gate
            // stands at the origin, so the length of his position is his distance from it.
            wasInDoorway |= walker->GetPosition().Length() < 1.2f;
            return !walker->m_goal || !IsOnFreeGround(walker);
        };
        EXPECT_TRUE(RunUntil(hasArrived, 16));
        EXPECT_LT(Distance(walker->GetPosition(), goal), 0.3f);
        EXPECT_TRUE(wasInDoorway);
        Leave();
    }
}

TEST_F(WalkerScene, ASquadThatSeesTheHeroTakesPlacesAroundHim)
{
    // The squad lists its members by these names, and the walkers are spawned under the same ones.
    const std::vector<std::string> names = { "Anton", "Berta", "Caesar", "Dora" };
    const Vec3 heroPlace = { 0, 0, -4 };
    Location yard;
    // The second wall spans x from 4.5 to 9.5 at z = 6. The line from the last guard at (8, 9) to
    // the hero at (0, -4) crosses it at about x = 6.2, so he sees nothing.
    yard.Wall({ -2.5f, 0, -1 }, { 3, 3, 0.4f }).Wall({ 7, 0, 6 }, { 5, 3, 0.4f });
    yard.Entity("Guards", "Squad").SetItems("Member", names);
    EnterYard(yard, heroPlace);

    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    std::vector<Walker*> guards;
    for (const Vec3& place : { Vec3{ 0, 0, 9 }, Vec3{ 1.5f, 0, 8 }, Vec3{ 3, 0, 9 }, Vec3{ 8, 0, 9 } })
    {
        // The index is worked out before the guard is added, so the first one gets names[0].
        Walker* const guard = guards.emplace_back(Walker::Spawn(names[guards.size()].c_str(), place));
        // Unturned they would look along +z, away from the hero.
        MatrixSetRotationY(&guard->m_place, 180 * DegreesToRadians);
        guard->m_hunts = true;
        guard->m_member.m_corridorWidth = 0.5f;
        // This replaces the whole struct, but ChooseSpot sets the centre and the squad anew in
        // each frame.
        guard->m_wishes = {
            .m_minDistance = 3, .m_maxDistance = 7, .m_sightMode = SightMode::SeesCentre, .m_maxCandidates = 3
        };
    }
    const Walker* const screened = guards.back();
    // Taken out of the list because the checks below hold only for guards who see the hero.
    guards.pop_back();

    Run(10);
    Squad* const squad = Find<Squad>("Guards");
    EXPECT_TRUE(squad->IsInCombat());
    EXPECT_FALSE(screened->HasTarget());
    for (const Walker* guard : guards)
    {
        const Vec3 place = guard->GetPosition();
        EXPECT_EQ(guard->m_pSquad, squad);
        EXPECT_FALSE(guard->m_goal.has_value());
        // 5 give or take 2 is the range from 3 to 7 of the wishes.
        EXPECT_NEAR(Distance(place, heroPlace), 5, 2);
        EXPECT_TRUE(guard->m_sensor.HasLineOfSightToTarget(hero->m_handle));
        // The least distance of 2 matches two spacing radii of 1.
        for (const Walker* other : guards)
            EXPECT_TRUE(other == guard || Distance(other->GetPosition(), place) >= 2);
    }
    guards[0]->m_selector.SearchNewPosition(false);
    const Overlay views(
        [&]
        {
            squad->DebugDraw();
            guards[0]->m_sensor.DebugDraw();
            guards[0]->m_selector.DebugDraw();
            guards[0]->m_selector.m_grid.DebugDraw();
        });
    TakePicture("squad");
}

TEST_F(WalkerScene, ATetherHoldsAHunterUntilItsRegionGoes)
{
    Location yard;
    // Covers x from 3.8 to 6.8 and z from -3 to 3, which are the bounds checked below.
    AddRegion(yard.m_level, "Post", "Region_None", { 5.3f, -1, 0 }, { 3, 4, 6 });
    AddRegion(yard.m_level, "Ball", "Region_None", { -5, 0, 0 }).Change("Type", "Sphere");
    EnterYard(yard, {});
    AIRegion tether;
    // All three must fail: a sphere, and two names under which this test adds no region.
    EXPECT_FALSE(FindAIRegion("Ball", &tether) || FindAIRegion("Floor", &tether) ||
                 FindAIRegion("None", &tether));
    // An ASSERT, because the hunter is going to use this tether.
    ASSERT_TRUE(FindAIRegion("Post", &tether));

    Walker* const hunter = Walker::Spawn("Hunter", { -3, 0, -8 });
    hunter->m_hunts = true;
    hunter->m_wishes = { .m_minDistance = 3, .m_maxDistance = 7, .m_pTether = &tether };
    Run(6);
    EXPECT_FALSE(hunter->m_goal.has_value());
    EXPECT_NEAR(hunter->GetPosition().x, 5.3f, 1.5f);
    EXPECT_NEAR(hunter->GetPosition().z, 0, 3);

    // Lies 5 from the hero, within the wished 3 to 7, but outside the post. Only the tether rules
    // it out, so it becomes valid when the region goes.
    const Vec3 beyond = { -5, 0, 0 };
    EXPECT_FALSE(hunter->m_selector.IsPositionValid(beyond));
    KillEntity(false, "Post");
    EXPECT_TRUE(hunter->m_selector.IsPositionValid(beyond));
    // His wishes point to the local tether, so he must go before it does.
    hunter->Remove();
}

TEST_F(WalkerScene, TheHerosSprintIsHeardBehindOnesBack)
{
    Location yard;
    EnterYard(yard, { 0, 0, -8 });
    SensorInputMgr::SetEnabled(true);
    // He looks along +z while the hero is behind him, about 10.4 away and thus well within his
    // range of 20. It is the angle that hides the hero.
    Walker* const guard = Walker::Spawn("Guard", { 3, 0, 2 });
    // Needed even though he is not meant to walk: his sensor is updated in ChooseSpot.
    guard->m_hunts = true;
    Run(0.5f);
    // Shows that the standing hero goes unnoticed, so what follows is due to the sprint.
    EXPECT_EQ(guard->m_sensor.m_pCurrent, nullptr);
    Hold('W');
    Hold(VK_SPACE);
    EXPECT_TRUE(RunUntil([&] { return guard->m_sensor.m_stimulusTrack.m_mode == TrackMode::Stimulus; }, 2));
    // Hearing fills the stimulus track and does not make the hero a target.
    EXPECT_FALSE(guard->HasTarget());
}

TEST_F(WalkerScene, ThoseWhoseWaysCrossKeepOutOfEachOthersWay)
{
    Location yard;
    EnterYard(yard, { 9, 0, -9 });
    std::vector<Walker*> walkers;
    for (int i = 0; i < 6; ++i)
    {
        // They start 60 degrees apart at distances from 6 to 8, so they reach the middle shortly
        // after one another.
        Walker* const walker =
            walkers.emplace_back(Walker::Spawn("Walker", PointAtAngles({}, 6 + 0.4f * i, 60.0f * i, 0)));
        // The opposite side, so all the straight ways cross at the origin.
        walker->m_goal = -walker->GetPosition();
    }
    float closest = FLT_MAX;
    // The smallest distance is gathered in every frame, as at the end they stand apart again.
    const auto haveArrived = [&]
    {
        for (const Walker* walker : walkers)
            for (const Walker* other : walkers)
                if (other != walker)
                    closest = std::min(closest, Distance(walker->GetPosition(), other->GetPosition()));
        return std::ranges::none_of(walkers, [](const Walker* walker) { return walker->m_goal.has_value(); });
    };
    EXPECT_TRUE(RunUntil(haveArrived, 15));
    EXPECT_GT(closest, 0.5f);
}

TEST_F(WalkerScene, CoverLiesAlongLowWallsAndRoundTheirCorners)
{
    const Vec3 low = { -2, 0, 0 };         // 6 x 0.6
    const Vec3 block = { 3.5f, 0, -2.5f }; // 2 x 2
    const Vec3 farWall = { 0, 0, 8.5f };   // in what would be the last half cell of the hash
    Location yard;
    yard.Wall(low, { 6, 1.1f, 0.6f }).Wall(block, { 2, 1, 2 }).Wall(farWall, { 4, 1.1f, 0.6f });
    // One wall is too high to look over and the other too low to hide behind. A point facing
    // either would fail one of the two sight checks below.
    yard.Wall({ 5, 0, 4 }, { 5, 3, 0.6f }).Wall({ -3, 0, -3 }, { 2, 0.5f, 0.6f });
    EnterYard(yard, { 0, 0, -6 });

    int beforeLowWall = 0;
    int atFarWall = 0;
    std::set<int> sidesOfBlock;
    for (const GameCoverPoint* const found : GetCoverPoints())
    {
        const GameCoverPoint& point = *found;
        const Vec3 place = point.m_position;
        // At 0.8 the wall must block the view within 0.3; at 1.35 the view must be free. A wall
        // 1.1 high satisfies both.
        EXPECT_FALSE(TargetMgr::HasLineOfSight(place + WorldUp * 0.8f,
                                               place + WorldUp * 0.8f + point.m_facing * 0.3f, CELL_ANY));
        EXPECT_TRUE(TargetMgr::HasLineOfSight(place + WorldUp * 1.35f,
                                              place + WorldUp * 1.35f + point.m_facing, CELL_ANY));
        // The wall's face is at z = -0.3 and its points stand 0.25 before it, hence -0.55. The
        // comparison adds 0 or 1.
        beforeLowWall += std::abs(place.z + 0.55f) < 0.01f;
        atFarWall += Distance(place, farWall) < 2.5f;
        if (Distance(place, block) < 2)
            sidesOfBlock.insert(std::lround(point.m_facing.x + 2 * point.m_facing.z));
    }
    EXPECT_NEAR(beforeLowWall, 6, 1);
    EXPECT_GE(atFarWall, 6);
    EXPECT_EQ(sidesOfBlock.size(), 4u);

    const Overlay points([] { GameCoverMgr::DebugDrawTouched({}, 20); });
    EXPECT_GT(
        TakePicture("cover points").GetShare([](int red, int green, int) { return red > 200 && green < 60; }),
        0.003f);
}

TEST_F(WalkerScene, ARoomHasCoverInTheCornersOfItsLowWalls)
{
    Location yard;
    // The room's walls are low where z is above 0 and 3 high where it is below, so two corners
    // should have cover and two none.
    yard.Wall({ 0, 0, 4 }, { 8.4f, 1.1f, 0.4f }).Wall({ 0, 0, -4 }, { 8.4f, 3, 0.4f });
    for (const float x : { -4.0f, 4.0f })
        yard.Wall({ x, 0, 2 }, { 0.4f, 1.1f, 4 }).Wall({ x, 0, -2 }, { 0.4f, 3, 4 });
    EnterYard(yard, {});
    // The inner faces of the side walls: 4 less half a thickness of 0.2.
    for (const float x : { -3.8f, 3.8f })
    {
        EXPECT_GT(CountCoverNear({ x, 0, 3.8f }, 1.6f), 1) << x;
        // The radius of 3 ends at z = -0.8, short of the low walls that begin at z = 0.
        EXPECT_EQ(CountCoverNear({ x, 0, -3.8f }, 3), 0) << x;
    }
    const Overlay points([] { GameCoverMgr::DebugDrawTouched({}, 20); });
    TakePicture("cover in a room");
}

TEST_F(WalkerScene, RegionsTakeTheLoadedCoverAwayOrPutTheirOwnInItsPlace)
{
    const Vec3 plain = { -6, 0, 0 };
    const Vec3 forbidden = {};
    const Vec3 breakable = { 6, 0, 0 };
    const Vec3 size = { 3, 1.1f, 0.5f };
    for (int game = 0; game < 2; ++game)
    {
        Location yard;
        yard.Wall(plain, size).Wall(forbidden, size).Wall(breakable, size);
        // Wider than the wall, so that it also holds the points that stand before it.
        AddRegion(yard.m_level, "Forbidden", "Region_NoCoverAI", forbidden - WorldUp, { 5, 4, 4 });
        AddRegion(yard.m_level, "Breakable", "Region_CoverRegion", breakable, size)
            .Set("ClutterHitPoints", 1.0f);
        // Made by CreateEntity further down, and not present when the game starts.
        for (const auto& [name, place] : { std::pair("Late", plain), { "Later", forbidden } })
            AddRegion(yard.m_level, name, "Region_CoverRegion", place, size)
                .Set("ClutterHitPoints", 1.0f)
                .Change("Creation", "Manual");
        EnterYard(yard, { 0, 0, -6 });

        EXPECT_GE(CountCoverNear(plain, 2.5f), 6);
        EXPECT_EQ(CountCoverNear(forbidden, 2.5f), 0);
        const int ownPoints = Find<CoverRegion>("Breakable")->m_lstCoverPoints.GetCount();
        EXPECT_GE(ownPoints, 6);
        // Equality shows that the region's own points replace the loaded ones and are not added to
        // them.
        EXPECT_EQ(CountCoverNear(breakable, 2.5f), ownPoints);
        Find<CoverRegion>("Breakable")->Destroy();
        // The loaded points do not come back, for the cover counts as destroyed.
        EXPECT_EQ(CountCoverNear(breakable, 2.5f), 0);

        // Another that comes or goes later works out anew which of the loaded points may be used.
        CreateEntity("Late");
        EXPECT_EQ(CountCoverNear(breakable, 2.5f), 0);
        EXPECT_EQ(CountCoverNear(plain, 2.5f), Find<CoverRegion>("Late")->m_lstCoverPoints.GetCount());
        // Breakable was destroyed before it is killed and Late was not. So the loaded points
        // return at the plain wall, while the other place stays bare.
        for (const char* region : { "Breakable", "Late" })
            KillEntity(false, region);
        CreateEntity("Later");
        EXPECT_EQ(CountCoverNear(breakable, 2.5f), 0);
        EXPECT_GE(CountCoverNear(plain, 2.5f), 6);
        // The next game expects cover at the breakable wall again, so its destruction must not
        // outlast this one.
        Leave();
    }
}

TEST_F(WalkerScene, PathsArcsAndSolidGridsCanBeShown)
{
    Location yard;
    yard.Wall({ -3, 0, 2 }, { 2, 1, 2 });
    LevelData::Node& way = yard.Entity("Way", "Path");
    DescribePath(way, { { 1, 1, -3 }, { 3, 1, 0 }, { 1, 2, 4 }, { 4, 1, 7 } });
    DescribePause(way, 1, 2);
    EnterYard(yard, { 0, 0, -6 });
    const Path& path = *Find<Path>("Way");
    PathMgr::GetDebugSwitches() = { true, true, true, true, true, true, true, true };
    Matrix44 place = MatrixIdentity;
    // The first point of the path, where the follower sets out.
    place.SetTranslation({ 1, 1, -3 });
    PathFollower follower;
    follower.Init(&place);
    follower.SetPath(PathType::OneWay, PathStartDirection::Forwards, true, path.m_handle);
    follower.Update(1.5f, &place);
    BallisticArc arc;
    arc.Init({ 4, 0, 0 }, { -4, 1, -2 }, 15, 40);
    NavMgr::GetDebugSettings().m_mode = NavDrawMode::Solid;

    const Overlay views(
        [&]
        {
            path.DebugDraw();
            follower.DebugDraw();
            arc.DebugDraw();
        });
    const ScreenPicture picture = TakePicture("path, arc and solid grid");
    // Solid cells fill areas, so a tenth of the picture can be asked for; thin lines get a far
    // smaller share.
    EXPECT_GT(picture.GetShare([](int red, int green, int) { return green > red + 100; }), 0.1f);
    // Looks for red and blue together: (200, 60, 180) counts, since the smaller of the two, 180,
    // is above 160.
    EXPECT_GT(
        picture.GetShare([](int red, int green, int blue) { return std::min(red, blue) > green + 100; }),
        0.001f);
}

TEST_F(WalkerScene, TheSampleLocationCanBeCrossed)
{
    // Without a location of its own, this test enters the sample one.
    Enter();
    const Vec3 goal = { -5, 0, 28 }; // through a doorway, and round a pillar of the next room
    Walker* const walker = Walker::Spawn("Walker", { -2, 0, 8 });
    walker->m_goal = goal;
    EXPECT_TRUE(RunUntil([&] { return !walker->m_goal; }, 20));
    // Needed besides the empty goal, which Walk also leaves behind when a path fails.
    EXPECT_LT(Distance(walker->GetPosition(), goal), 0.3f);
}
