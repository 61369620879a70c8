/*
 * Checks routes that cross several grids, then the path and the steering that guide an owner. The
 * first tests link neighbouring grids by joins and read back the grids crossed or the reason of a
 * failure. The next plan on a single grid and follow, measure, limit or raise the route, and the
 * last look at the direction that steering gives a member. Owners are known by a pointer to their
 * matrix, so a test moves one by changing that matrix and then updating. Marked cells need
 * NavMgr::Update before the next plot, and a second unforced plan needs EntityMgr::Update.
 */
#include "Nav/NavJoin.h"
#include "Nav/tests/NavTest.h"
#include "SampleData/Formats/PortalData.h"

namespace
{
// Three grids of 4 x 4 in a row along x, and a fourth that lies beside all of them.
class NavJoins : public NavTest
{
protected:
    void SetUp() override
    {
        NavTest::SetUp();
        m_pWest = &LoadGrid(OpenGrid(4, { 0, 0, 0 }), "west");
        m_pMiddle = &LoadGrid(OpenGrid(4, { 4, 0, 0 }), "middle");
        LoadGrid(OpenGrid(4, { 8, 0, 0 }), "east");
        LoadGrid(OpenGrid(12, { 0, 0, 4 }), "north");
    }

    // The positions used lie midway between the border cells of two grids, such as x = 3.5 between
    // the last column of west at 3 and the first of middle at 4.
    NavJoin* Join(const char* grid0, const char* grid1, const Vec3& position)
    {
        return Make<NavJoin>(
            (std::string(grid0) + grid1).c_str(), [&](LevelData::Node& node)
            { node.Set("Position", position).Set("NavigationMesh0", grid0).Set("NavigationMesh1", grid1); });
    }

    // The grids that the route crosses, then the reason of a failure.
    static std::string Plot(Vec3 a = { 0, 0, 0 }, Vec3 b = { 11, 0, 0 })
    {
        NavRoute route;
        NavPath::InitNodeList(&route, HEAP_MAIN, false);
        // Stays empty unless the plot fails, so the text of a success ends with the space after
        // the last grid.
        const char* reason = "";
        NavMgr::PlotRoute(&a, CELL_ANY, CELL_ANY, &b, &route, nullptr, &reason);
        std::string text;
        for (int i = 0; i < route.GetCount(); ++i)
        {
            // Skips the first five characters of the stored name, which leaves the short name
            // given to LoadGrid.
            if (i == 0 || route[i].m_pGrid != route[i - 1].m_pGrid)
                text += std::string(route[i].m_pGrid->m_pName + 5) + " ";
            // A diagonal step is 1.41 long and passes, while a single missing point makes a gap of
            // 2. The first point is measured from the start, and steps from grid to grid count as
            // well.
            EXPECT_LT(Distance(route[i].m_position, i ? route[i - 1].m_position : a), 1.5f)
                << "a leap in " << text;
        }
        route.Reset();
        return text + reason;
    }

    NavData* m_pWest;
    NavData* m_pMiddle;
};

class NavPaths : public NavTest
{
protected:
    void Begin(const std::vector<std::string>& picture, const Vec3& position, bool flying = false)
    {
        m_pGrid = &LoadGrid(DrawGrid(picture));
        m_place.SetTranslation(position);
        // The path keeps reading the owner's position through this pointer, so m_place has to
        // outlive it.
        m_path.Init(&m_place, {}, 0.3f, CELL_OUTSIDE, flying);
    }
    void TearDown() override
    {
        // The path lets go before the base class takes down what SetUp has built.
        m_path.Release();
        NavTest::TearDown();
    }

    NavData* m_pGrid;
    Matrix44 m_place = MatrixIdentity;
    NavPath m_path;
};

// The wall in column 3 leaves a gap only in the last row, so the way from one side to the other
// leads down and up again.
const std::vector<std::string> Hairpin = { "0..#...", "...#...", "...#...", "...#...", "......." };

class Steering : public NavTest
{
protected:
    struct Member
    {
        GDBHandle m_handle;
        Matrix44 m_place = MatrixIdentity;
        SteeringOwner m_owner;
    };

    Member& Add(const Vec3& position)
    {
        Member& member = m_members.emplace_back();
        member.m_handle.m_id = static_cast<std::uint32_t>(m_members.size());
        member.m_place.SetTranslation(position);
        member.m_owner.Init(&member, &member.m_place, 1);
        member.m_owner.m_goal = position + Vec3{ 0, 0, 4 };
        SteeringMgr::AddMember(&member.m_handle, &member.m_owner);
        return member;
    }

    static Vec3 Steer(Member& member)
    {
        SteeringMgr::Update(&member.m_handle);
        return member.m_owner.m_steeringDirection;
    }

    // A list, because SteeringMgr holds pointers to the handles and owners, and adding a member
    // must not move the earlier ones.
    std::list<Member> m_members;
};
}

TEST_F(NavJoins, TakeTheShortestWayThatIsOpen)
{
    EXPECT_EQ(Plot(), "NoneFound");
    Join("west", "north", { 1, 0, 3.5f });
    Join("east", "north", { 10, 0, 3.5f });
    EXPECT_EQ(Plot(), "west north east ");
    Join("middle", "west", { 3.5f, 0, 1 });
    NavJoin* const last = Join("middle", "east", { 7.5f, 0, 1 });
    // Measured in straight lines from join to join, the way through middle is 3.6 + 4 + 3.6 = 11.3
    // long and the one through north 3.6 + 9 + 3.6 = 16.3.
    EXPECT_EQ(Plot(), "west middle east ");

    // Shuts the cell of west that lies at the join to middle.
    m_pWest->MarkRectCells({ 3, 0, 1 }, { 3, 0, 1 }, false);
    NavMgr::Update();
    EXPECT_EQ(Plot(), "west north east ");
    m_pWest->MarkRectCells({ 3, 0, 1 }, { 3, 0, 1 }, true);
    NavMgr::Update();
    // Takes effect at the next plot without an update. The cell of west was opened again first, so
    // only the join can be the cause of the detour.
    last->m_enabled = false;
    EXPECT_EQ(Plot(), "west north east ");
}

TEST_F(NavJoins, TellWhyThereIsNoRoute)
{
    Join("west", "middle", { 3.5f, 0, 1 });
    // A join to a grid that does not exist, or one far from both of its grids, is still created
    // but leads nowhere.
    EXPECT_NE(Join("middle", "nowhere", { 7.5f, 0, 1 }), nullptr);
    EXPECT_NE(Join("east", "west", { 30, 0, 1 }), nullptr);
    EXPECT_EQ(Plot(), "NoneFound");
    EXPECT_EQ(Plot({ 0, 5.5f, 0 }), "StartPt");
    EXPECT_EQ(Plot({ 0, 0, 0 }, { 12, 0, 0 }), "EndPt");

    Join("middle", "east", { 7.5f, 0, 1 });
    // Shuts all four rows of one column, which parts middle between its two joins. The joins still
    // link the grids, so the failure shows only when the way within middle is plotted, and the
    // points in west stay in the route. With both ends in middle the reason is another one.
    m_pMiddle->MarkRectCells({ 6, 0, 0 }, { 6, 0, 3 }, false);
    NavMgr::Update();
    EXPECT_EQ(Plot(), "west PlotNavRouteFromAToB");
    EXPECT_EQ(Plot({ 4, 0, 0 }, { 7, 0, 0 }), "PlotAB");

    NavMgr::EndLevel();
    // The end of the level opens the marked cells: x = 6 is column 2 of a grid that starts at 4.
    EXPECT_TRUE(m_pMiddle->IsCellWalkable({ 2, 0 }));
}

TEST_F(NavJoins, AJoinAndItsGridsMayGoInEitherOrder)
{
    // Here the join goes before its grids; below, the grids go first and the join must still end
    // cleanly after them.
    GameDB::Terminate(&Join("west", "middle", { 3.5f, 0, 1 })->m_handle);
    EXPECT_EQ(Plot({ 0, 0, 0 }, { 5, 0, 0 }), "NoneFound");

    NavJoin* const join = Join("west", "north", { 1, 0, 3.5f });
    UnloadLatest();
    EXPECT_EQ(Plot({ 0, 0, 0 }, { 5, 0, 0 }), "NoneFound");
    UnloadAll();
    GameDB::Terminate(&join->m_handle);
}

TEST_F(NavJoins, OfGridsAboveEachOtherTheNearerIsMeant)
{
    // The floors are 3 apart, so the choice changes at 1.5. At 1.6 the floors are 1.6 and 1.4
    // away, and a reach of 1 finds neither.
    NavData* const upstairs = &LoadGrid(OpenGrid(4, { 0, 3, 0 }), "upstairs");
    EXPECT_EQ(NavMgr::FindNavDataAt(CELL_OUTSIDE, { 1, 1.4f, 1 }, 2), m_pWest);
    EXPECT_EQ(NavMgr::FindNavDataAt(CELL_OUTSIDE, { 1, 1.6f, 1 }, 2), upstairs);
    EXPECT_EQ(NavMgr::FindNavDataAt(CELL_OUTSIDE, { 1, 1.6f, 1 }, 1), nullptr);
}

TEST_F(NavJoins, AGridInAPortalCellIsSeenFromThereAndFromItsNeighbours)
{
    // The callbacks have to be registered before the pack is loaded, or its portals would not
    // reach SpPortalMgr.
    StreamMgr::RegisterLoadCallback(RESTYPE_PORTAL, SpPortalMgr::OnPortalLoad);
    StreamMgr::RegisterUnloadCallback(RESTYPE_PORTAL, SpPortalMgr::OnPortalUnload);
    PackWriter pack;
    PortalData()
        .AddOpening("a", "b", {}, { 2, 3, 0 })
        .AddOpening("b", "c", {}, { 2, 3, 0 })
        .Write(pack, "rooms");
    Load(pack);
    // West is put in the first of three rooms in a row. It is seen from there and from the second,
    // but not from the third, which is two openings away.
    SpPortalMgr::AddObject(&m_pWest->m_handle, 0, MatrixIdentity);
    for (const int cell : { 0, 1, 2, CELL_ANY })
    {
        EXPECT_EQ(NavMgr::FindNavDataNear({ 1, 0, 1 }, cell), cell == 2 ? nullptr : m_pWest);
        EXPECT_EQ(NavMgr::FindNavDataNear({ 5, 0, 1 }, cell), m_pMiddle) << "it is in no cell";
    }
}

TEST_F(NavPaths, OnePlanAFrameUnlessItIsForced)
{
    Begin(Hairpin, { 0, 0, 0 });
    const char* reason = "";
    EXPECT_TRUE(m_path.PlanRoute({ 6, 0, 0 }));
    EXPECT_FALSE(m_path.PlanRoute({ 5, 0, 0 }, false, &reason));
    EXPECT_STREQ(reason, "AlreadyFrame");
    // The refused plan leaves the earlier route in place, whereas the forced one below does run
    // and drops that route when it fails.
    EXPECT_TRUE(m_path.m_hasRoute);
    EXPECT_FALSE(m_path.PlanRoute({ 50, 0, 0 }, true, &reason));
    EXPECT_STREQ(reason, "EndPt");
    EXPECT_FALSE(m_path.m_hasRoute);
    // Begins a new frame; without it the next unforced plan would be refused as well.
    EntityMgr::Update();
    EXPECT_TRUE(m_path.PlanRoute({ 5, 0, 0 }));
}

TEST_F(NavPaths, LeadRoundAWallToTheVeryPoint)
{
    Begin(Hairpin, { 1, 0, 0 });
    const Vec3 goal = { 5.3f, 0, 0.4f };
    ASSERT_TRUE(m_path.PlanRoute(goal));
    Vec3 direction;
    float walked = 0;
    // Walks in steps of 0.05 until the path reports something other than Moving. The limit of 30
    // ends the loop if it never arrives.
    for (; m_path.Update(CELL_OUTSIDE, &direction) == NavPathStatus::Moving && walked < 30; walked += 0.05f)
    {
        m_place.SetTranslation(m_place.GetTranslation() + direction * 0.05f);
        ASSERT_NE(NavMgr::FindNavDataAt(CELL_ANY, m_place.GetTranslation(), 1), nullptr) << walked;
    }
    EXPECT_TRUE(IsAt(m_place.GetTranslation(), goal, 0.3f));
    // Straight lines by way of (2, 4) and (4, 4) add up to about 4.1 + 2 + 3.8 = 9.9. Along rows
    // and columns it would be 4 + 4.3 + 3.6 = 11.9, so the limit demands a straightened route.
    EXPECT_LT(walked, 10.5f);
    EXPECT_FALSE(m_path.GetTarget(&direction));
}

TEST_F(NavPaths, MeasureAlongTheRouteOnceTheOwnerIsOnIt)
{
    Begin({ "0#.", ".#.", ".#.", "..." }, { 0, 0, 0 });
    ASSERT_TRUE(m_path.PlanRoute({ 2, 0, 0 }));
    // Starts at 100 to show that the distance is added to the value and does not replace it.
    // Before the first update the call succeeds but adds nothing.
    float length = 100;
    EXPECT_TRUE(m_path.GetRouteDistanceTo({ 2, 0, 1 }, &length));
    EXPECT_EQ(length, 100);

    Vec3 direction;
    m_path.Update(CELL_OUTSIDE, &direction);
    EXPECT_TRUE(m_path.GetRouteDistanceTo({ 2, 0, 1 }, &length));
    // Three down, two across and two up to (2, 1) make 7.
    EXPECT_EQ(length, 107);

    // The look ahead renumbers the points.
    m_place.SetTranslation({ 2, 0, 3 });
    m_path.Update(CELL_OUTSIDE, &direction);
    EXPECT_TRUE(m_path.GetRouteDistanceTo({ 2, 0, 1 }, &length));
    // From the new place at (2, 3) only 2 remain, added to the 107.
    EXPECT_EQ(length, 109);
    EXPECT_FALSE(m_path.GetRouteDistanceTo({ 2, 0, 3 }, nullptr));
}

TEST_F(NavPaths, ALimitCountsAgainstTheStraightenedRoute)
{
    Begin({ ".#...", ".#...", ".#...", ".....", ".....", "....0" }, {});
    NavRoute& route = m_path.m_route;
    const auto fits = [&](const Vec3& a, const Vec3& b, float limit)
    { return NavPath::PlanRouteWithin(b, &route, a, CELL_ANY, CELL_ANY, limit); };
    // The ends are 2 apart, so no route can keep to 1.9. The way round the wall is 3 + 2 + 3 = 8,
    // which is over 7.9 too.
    EXPECT_FALSE(fits({}, { 2, 0, 0 }, 1.9f));
    EXPECT_FALSE(fits({}, { 2, 0, 0 }, 7.9f));
    EXPECT_TRUE(fits({}, { 2, 0, 0 }, 14));

    UnloadAll();
    NavGridPlan plan = RandomGrid(30, 0.1f, 6);
    plan.m_seeds = { { 15, 15 } };
    LoadGrid(plan);
    int shortenedCount = 0;
    for (float z = 0; z < 30; ++z)
    {
        Vec3 a = { 0, 0, z };
        Vec3 b = { 29, 0, 0 };
        route.RemoveAll();
        NavMgr::PlotRoute(&a, CELL_ANY, CELL_ANY, &b, &route);
        float plotted = 0;
        for (int i = 1; i < route.GetCount(); ++i)
            plotted += Distance(route[i - 1].m_position, route[i].m_position);
        // A route that fits in half a unit less than the plotted length must have been
        // straightened. Where the plot failed the limit is -0.5, so such rows are skipped.
        if (!fits(a, b, plotted - 0.5f))
            continue;
        ++shortenedCount;
        // The straightened route must still have a point at every cell or so, not only at its
        // bends.
        for (int i = 1; i < route.GetCount(); ++i)
            ASSERT_LT(Distance(route[i - 1].m_position, route[i].m_position), 1.5f);
        EXPECT_EQ(route[route.GetCount() - 1].m_position, b);
    }
    // Without a single shortened route the checks in the loop would have proved nothing.
    EXPECT_GT(shortenedCount, 0);
    EXPECT_FALSE(NavPlanToken);
}

TEST_F(NavPaths, FlyersSinkBeforeALowCeilingAndClimbAfterIt)
{
    Begin({ "......__......" }, { 0, 3, 0 }, true);
    ASSERT_TRUE(m_path.PlanRoute({ 13, 3, 0 }));
    const NavRoute& route = m_path.m_route;
    for (int i = 1; i < route.GetCount(); ++i)
    {
        const Vec3 point = route[i].m_position;
        // Between x = 0 and x = 6 the flyer has to sink from 3 to 0.25, and six steps of at most
        // 0.5 are just enough for those 2.75. The climb from 7 to 13 mirrors this.
        EXPECT_LE(std::abs(point.y - route[i - 1].m_position.y), 0.5f) << i;
        if (point.x == 6 || point.x == 7)
        {
            EXPECT_FLOAT_EQ(point.y, 0.25f);
        }
    }
    EXPECT_EQ(route[0].m_position.y, 3);
    EXPECT_EQ(route[route.GetCount() - 1].m_position.y, 3);
}

TEST_F(Steering, GoesRoundAnotherAndKeepsToTheSideItChose)
{
    LoadGrid(OpenGrid(12));
    Member& walker = Add({ 5, 0, 3 });
    Member& other = Add({ 4.9f, 0, 8 });
    // Still 5 away and beyond the walker's goal, the other does not turn it from the straight
    // line.
    EXPECT_TRUE(IsAt(Steer(walker), { 0, 0, 1 }));

    other.m_place.SetTranslation({ 4.9f, 0, 4.8f });
    // The other is now 1.8 ahead and slightly to the left, so the walker turns 30 degrees to the
    // right: sine 0.5, cosine 0.866.
    EXPECT_TRUE(IsAt(Steer(walker), { 0.5f, 0, 0.866f }));
    // Now the other stands slightly to the right, where a fresh choice would favour the left. The
    // walker must keep turning right, or it would waver between the sides.
    other.m_place.SetTranslation({ 5, 0, 4.95f });
    walker.m_place.SetTranslation({ 4.95f, 0, 3 });
    EXPECT_GT(Steer(walker).x, 0.4f);

    walker.m_owner.m_ignored = other.m_handle;
    EXPECT_TRUE(IsAt(Steer(walker), { 0, 0, 1 }));
    // Cleared first, so that only the removal can account for the straight direction below.
    walker.m_owner.m_ignored = {};
    SteeringMgr::RemoveMember(&other.m_handle);
    EXPECT_TRUE(IsAt(Steer(walker), { 0, 0, 1 }));
}

TEST_F(Steering, LeavesWhomItHasComeTooNearTo)
{
    constexpr float WideRadius = 2;
    LoadGrid(OpenGrid(12));
    Member& walker = Add({ 5, 0, 5 });
    Member& other = Add({ 5, 0, 5.6f });
    other.m_owner.m_radius = WideRadius;
    // The walker stands 0.6 from the other, well inside its radius of 2, with its goal beyond it.
    // One step along the direction must still increase the distance.
    const Vec3 next = walker.m_place.GetTranslation() + Steer(walker);
    EXPECT_TRUE(walker.m_owner.m_hasSteering);
    EXPECT_GT(Distance(next, other.m_place.GetTranslation()), 0.6f);
}

TEST_F(Steering, GivesUpInAPassageThatAnotherFills)
{
    // A passage one cell wide and eight long. With the other 1.5 ahead there is no room on either
    // side, so no direction is left.
    LoadGrid(DrawGrid(std::vector<std::string>(8, "#.#")));
    Member& walker = Add({ 1, 0, 1 });
    Add({ 1, 0, 2.5f });
    Steer(walker);
    EXPECT_FALSE(walker.m_owner.m_hasSteering);
}
