/*
 * Checks grids one at a time: the bytes they are stored as, the refusal of damaged images, the
 * cells that points and lines fall on, the blocking of cells, and routes within a grid. The tests
 * draw or generate a plan, load it and compare the outcome with a picture, a list of cells or a
 * flood fill of their own. Marking changes at once whether a cell is walkable, but the stored ways
 * to the seeds follow only with NavMgr::Update, so a plot that should respect a new door needs
 * that call first.
 */
#include "Nav/tests/NavTest.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/NavSurvey.h"

#include <cmath>
#include <cstring>

namespace
{
class NavGrid : public NavTest
{
protected:
    // '#' for what is not walkable now.
    static std::vector<std::string> Show(const NavData& grid)
    {
        std::vector<std::string> picture(grid.m_rows);
        for (int row = 0; row < grid.m_rows; ++row)
            for (int column = 0; column < grid.m_columns; ++column)
                picture[row] += grid.IsCellWalkable({ column, row }) ? '.' : '#';
        return picture;
    }

    // The cells of a route within one grid, as "column,row" each.
    static std::string Plot(NavData& grid, const Vec3& a, const Vec3& b)
    {
        NavPointList points;
        points.Init("Test", HEAP_MAIN, 64);
        // Points left by a failed plot would follow the word, so an exact "none" also proves that
        // the list stayed empty.
        std::string text = grid.PlotLocalRoute(&points, a, b, nullptr) ? "" : "none";
        for (int i = 0; i < points.GetCount(); ++i)
            text += std::to_string(int(points[i].x)) + "," + std::to_string(int(points[i].z)) + " ";
        points.Reset();
        return text;
    }
};

template<class T>
T At(const std::vector<std::byte>& bytes, std::size_t offset)
{
    T value;
    // Copies the bytes because the offset need not be aligned for T. The index check covers only
    // the first byte, so the caller must leave room for a whole T.
    memcpy(&value, &bytes.at(offset), sizeof value);
    return value;
}
}

TEST_F(NavGrid, IsStoredBlockColumnByBlockColumnWithoutItsEmptyBlocks)
{
    NavGridPlan plan = DrawGrid({ "0.#^", "..#.", ".###", "####", "##.#" }, { 10, 1, 20 });
    plan.m_blockSize = 2;
    DataBlock written;
    WriteNavGrid(written, plan);
    const std::vector<std::byte>& bytes = written.GetBytes();

    // The table follows two floats for each of the 4 x 5 cells. With blocks of 2 x 2 cells the
    // plan needs 2 x 3 blocks, the last row of them half filled, hence 6 table entries.
    const std::size_t table = 2112 + 2 * 20 * 4;
    const std::size_t cells = table + 6 * 4;
    // Four of the six blocks hold a walkable cell and are stored, each with 4 cells of 2 bytes.
    ASSERT_EQ(bytes.size(), cells + 4 * 4 * 2);
    EXPECT_EQ(At<Vec3>(bytes, 4), (Vec3{ 10, 1, 20 }));
    EXPECT_EQ(At<int>(bytes, 68), 1);
    // The bounds reach half a cell beyond the outer centres: 10 - 0.5 = 9.5 and 10 + 3 + 0.5 =
    // 13.5 in x, 19.5 and 24.5 in z.
    EXPECT_EQ(At<Vec3>(bytes, 76), (Vec3{ 9.5f, 1, 19.5f }));
    EXPECT_EQ(At<Vec3>(bytes, 92), (Vec3{ 13.5f, 21, 24.5f }));
    EXPECT_EQ(At<float>(bytes, 124), 1);
    EXPECT_EQ((At<std::array<int, 7>>(bytes, 128)), (std::array{ 2, 2, 3, 4, 5, 0, 8 }));
    EXPECT_EQ(At<float>(bytes, 2112 + 3 * 4), 3);
    // The table runs row by row over the blocks, unlike the cells. The two zeros are the right
    // block of the middle row and the left block of the last, which have no walkable cell.
    EXPECT_EQ((At<std::array<int, 6>>(bytes, table)), (std::array{ 1, 1, 1, 0, 0, 1 }));
    using Words = std::array<std::uint16_t, 8>;
    // The second block stored is the one below the first, not the one beside it: of its four cells
    // only column 0, row 2 is walkable, and the other three hold 0x8000.
    EXPECT_EQ(At<Words>(bytes, cells), (Words{ 0, 3, 2, 6, 2, 0x8000, 0x8000, 0x8000 }));

    const NavData& grid = LoadGrid(plan);
    EXPECT_EQ(Show(grid), (std::vector<std::string>{ "..#.", "..#.", ".###", "####", "##.#" }));
    // Columns 2 to 3 of rows 2 to 3 are all blocked, so their block is not stored and there is no
    // cell to return.
    EXPECT_EQ(grid.GetCell({ 3, 3 }), nullptr);
    EXPECT_EQ(grid.GetCellCentre({ 3, 0 }), (Vec3{ 13, 3, 20 }));
}

TEST_F(NavGrid, ASurveyKeepsWhatAPersonCanWalkTo)
{
    PackWriter pack;
    CollisionMeshData()
        .AddBox({ 6, -0.5f, 2 }, { 12, 1, 4 })
        .AddBox({ 2.5f, 0.1f, 1 }, { 1, 0.2f, 2 })      // a step
        .AddBox({ 2.5f, 3.1f, 3 }, { 1, 0.2f, 2 })      // a roof above the area
        .AddQuad({ 5, 0, 0 }, { 0, 0, 2 }, { 4, 2, 0 }) // a ramp
        .AddBox({ 10.5f, 1.9f, 2 }, { 3, 0.2f, 4 })     // the stage that it leads to
        .Write(pack, "stage");
    LevelData level;
    level.Add("Stage")
        .Set("EntityType", "Terrain")
        .Set("Position", Vec3{ 100, 0, 0 })
        .SetText("CollisionMesh", "stage");
    // The area is given in world coordinates: x runs from 100 to 112 where the mesh, moved by its
    // entity's position, has 0 to 12.
    AddNavigation(pack, level, "stage", { { 100, -1, 0 }, { 112, 2.5f, 4 }, { 100, 0, 0 }, 1 });
    NavGridImage image(*pack.Find(RESTYPE_NAVMESHGRID, "stage"));
    const NavData& grid = image.Get();

    std::vector<std::string> picture = Show(grid);
    // Compares only the 12 x 4 cells of the floor. A smaller grid would be filled up with empty
    // rows or null characters and still fail.
    picture.resize(4);
    for (std::string& row : picture)
        row.resize(12);
    EXPECT_EQ(picture,
              (std::vector<std::string>{ "............", "............", ".....####...", ".........#.." }));
    EXPECT_NEAR(grid.GetCellHeight({ 2, 0 }), 0.2f, 0.001f);
    // The centre of column 6 lies at x = 6.5 of the mesh, 1.5 along a ramp that rises 2 over a
    // length of 4: 1.5 * 2 / 4 = 0.75.
    EXPECT_NEAR(grid.GetCellHeight({ 6, 0 }), 0.75f, 0.001f);
    EXPECT_NEAR(grid.GetCellHeight({ 11, 3 }), 2, 0.001f);
    // The underside of the roof: its centre at 3.1 less half its thickness of 0.2.
    EXPECT_NEAR(grid.GetCeilingHeight({ 2, 3 }), 3, 0.001f);
}

TEST_F(NavGrid, LeavesOutAnImageThatIsDamaged)
{
    // Each case spoils one word of an otherwise valid image. The offsets are among those that the
    // storage test reads; ~0u at 140 is -1 when read as an int, as that test does.
    const struct
    {
        std::size_t offset;
        std::uint32_t value;
    } cases[] = { { 68, 5 }, { 124, 0 }, { 128, 0 }, { 128, 64 }, { 132, 1 }, { 136, 9000 }, { 140, ~0u } };
    for (const auto& c : cases)
    {
        PackWriter pack;
        DataBlock& data = pack.Add(RESTYPE_NAVMESHGRID, "ground");
        WriteNavGrid(data, OpenGrid(6));
        data[Place<std::uint32_t>{ static_cast<std::uint32_t>(c.offset) }] = c.value;
        Load(pack);
        EXPECT_TRUE(NavMgr::GetGrids().IsEmpty()) << c.offset;
        // Unloads even though no grid should be there, so that one wrongly accepted image does not
        // make the later cases fail too.
        UnloadAll();
    }
}

TEST_F(NavGrid, CountsPointsJustBelowItsOriginAsCellZero)
{
    const NavData& grid = LoadGrid(OpenGrid(4));
    // The limits fit x + 0.5 cut towards zero: -1.49 gives -0.99 and so cell 0, while -1.5 gives
    // -1 and is outside. Cell 0 thus takes in 2 units and each other cell 1. Neither 1e30 nor NAN
    // has a defined conversion to int, so they must be caught before one.
    const struct
    {
        float x;
        int column; // -1: outside
    } cases[] = { { -1.5f, -1 }, { -1.49f, 0 }, { 0.49f, 0 },  { 0.5f, 1 },
                  { 3.49f, 3 },  { 3.5f, -1 },  { 1e30f, -1 }, { NAN, -1 } };
    for (const auto& c : cases)
    {
        NavCell cell;
        EXPECT_EQ(grid.WorldToCell({ c.x, 0, 0 }, &cell) ? cell.m_column : -1, c.column) << c.x;
    }
}

TEST_F(NavGrid, FindsTheNearestUsableCellRingByRing)
{
    const NavData& grid = LoadGrid(DrawGrid({ "#.#####", ".#.####", "#.#####", "####^.#" }));
    const struct
    {
        Vec3 point;
        // The point's own cell counts as the first ring. From column 6, row 0 the cell at column
        // 5, row 3 is three rows away, so it takes 4 rings to find it.
        int rings;
        NavCell found;
    } cases[] = {
        { { 1, 0, 1 }, 2, { 1, 0 } },    // of equals the top one
        { { 1.1f, 0, 1 }, 2, { 2, 1 } }, // the nearest of its ring
        { { 4, 0, 3 }, 2, { 5, 3 } },    // its own cell lies too high
        { { 4, 1.5f, 3 }, 2, { 4, 3 } }, { { 6, 0, 0 }, 3, { -1, -1 } }, { { 6, 0, 0 }, 4, { 5, 3 } },
    };
    for (const auto& c : cases)
    {
        // Stays at -1, -1 when nothing is found, which is what the case with too few rings
        // expects.
        NavCell cell = { -1, -1 };
        grid.FindNearestUsableCell(c.point, c.rings, nullptr, false, &cell);
        EXPECT_EQ(cell, c.found) << c.point.x << " " << c.rings;
    }
}

TEST_F(NavGrid, LinesCutNoCornersAndPassOnlyTheBlockersOfTheirMask)
{
    NavData& grid = LoadGrid(DrawGrid({ ".#...", ".....", "....." }));
    // The diagonal from (0, 0) to (1, 1) would brush the blocked cell (1, 0).
    EXPECT_FALSE(grid.WalkLine({ 0, 0 }, { 2, 2 }));
    EXPECT_TRUE(grid.WalkLine({ 0, 1 }, { 4, 2 }));
    EXPECT_TRUE(grid.WalkLine({ 1, 0 }, { 1, 2 })) << "a blocked start moves aside";
    EXPECT_FALSE(grid.WalkLine({ 0, 1 }, { 5, 1 }));

    // Shuts the whole of column 2; the part of the rectangle beyond the grid is cut off.
    grid.MarkRectCells({ 2, 0, -9 }, { 2, 0, 9 }, false);
    const std::uint8_t bytes[] = { 0, 0, 1, 0, 1, 1 };
    NavBlockerMask mask = { &grid, { 1, 0 }, 2, 3, bytes };
    EXPECT_FALSE(grid.WalkLine({ 0, 1 }, { 4, 1 }));
    // The mask opens the blocked cell (2, 1) but not (2, 2). Nor does it open (1, 0), which was a
    // wall from the start and not a blocker marked later.
    EXPECT_TRUE(grid.WalkLine({ 0, 1 }, { 4, 1 }, nullptr, &mask));
    EXPECT_FALSE(grid.WalkLine({ 0, 2 }, { 4, 2 }, nullptr, &mask));
    EXPECT_FALSE(grid.IsCellUsable({ 1, 0 }, &mask, true));
    // A mask counts only for the grid that it names, so the line that has just passed fails again.
    mask.m_pGrid = nullptr;
    EXPECT_FALSE(grid.WalkLine({ 0, 1 }, { 4, 1 }, nullptr, &mask));
}

TEST_F(NavGrid, AQuadCoversItsHullInAnyOrderAlsoWhereItSticksOut)
{
    NavData& grid = LoadGrid(OpenGrid(5));
    // A diamond round (3, 3). Its corners at x = 5 and z = 5 lie outside a grid whose last cell is
    // 4.
    const Vec3 corners[] = { { 3, 0, 1 }, { 5, 0, 3 }, { 3, 0, 5 }, { 1, 0, 3 } };
    int order[] = { 0, 1, 2, 3 };
    // The order starts sorted, so all 24 permutations are tried, also those in which the sides
    // cross.
    do
    {
        const Vec3 quad[] = { corners[order[0]], corners[order[1]], corners[order[2]], corners[order[3]] };
        grid.MarkQuadCells(quad, false);
        ASSERT_EQ(Show(grid), (std::vector<std::string>{ ".....", "...#.", "..###", ".####", "..###" }));
        // Must open exactly the cells that were shut, or the next round would start with
        // leftovers.
        grid.MarkQuadCells(quad, true);
        ASSERT_EQ(Show(grid), std::vector<std::string>(5, "....."));
    } while (std::next_permutation(order, order + 4));
}

TEST_F(NavGrid, JoinsTheWaysOfBothEndsWhereTheySeeEachOther)
{
    NavData& grid = LoadGrid(DrawGrid({ ".#.#1", ".#.#.", ".0.##" }));
    // Three parts in a row: the way from the start as far as (0, 2), the straight line from there
    // to (2, 2), and the way of the goal in reverse. The cells where the parts meet therefore
    // appear twice. One row higher the wall at (1, 1) still hides the two ways from each other.
    EXPECT_EQ(Plot(grid, { 0, 0, 0 }, { 2, 0, 0 }), "0,0 0,1 0,2 0,2 1,2 2,2 2,2 2,1 2,0 ");
    EXPECT_EQ(Plot(grid, { 0, 0, 1 }, { 0, 0, 1 }), "0,1 0,1 0,1 ");
    EXPECT_EQ(Plot(grid, { 4, 0, 1 }, { 4, 0, 0 }), "4,1 4,1 4,0 4,0 ") << "by the one seed that both reach";
    // The ends reach different seeds, so there is no common way to join.
    EXPECT_EQ(Plot(grid, { 0, 0, 0 }, { 4, 0, 0 }), "none");
}

TEST_F(NavGrid, RoutesGoRoundADoorFromTheNextUpdateUntilTheLevelEnds)
{
    NavData& grid = LoadGrid(DrawGrid({ "0..", ".#.", "..." }));
    grid.MarkRectCells({ 1, 0, 0 }, { 1, 0, 0 }, false);
    // The stored way still leads through the door that has just been shut, so the plot fails
    // rather than going round.
    EXPECT_EQ(Plot(grid, { 2, 0, 0 }, { 0, 0, 0 }), "none");
    NavMgr::Update();
    EXPECT_EQ(Plot(grid, { 2, 0, 0 }, { 0, 0, 0 }), "2,0 2,1 2,2 1,2 0,2 0,2 0,1 0,0 0,0 ");

    NavMgr::EndLevel();
    NavMgr::BeginLevel();
    NavMgr::Update();
    // The step leads straight to the left again, through the cell where the door stood.
    EXPECT_EQ(NavData::GetStepToSeed(*grid.GetCell({ 2, 0 }), 0), (NavCell{ -1, 0 }));
}

TEST_F(NavGrid, NoRouteSlipsThroughADoorThatStandsAslant)
{
    NavData& grid = LoadGrid(OpenGrid(6));
    // The corners coincide in pairs, so the quad is a line without any width from (0, 5) to (5,
    // 0). The plot fails only if the marked cells leave no gap along the whole diagonal.
    const Vec3 door[] = { { 0, 0, 5 }, { 0, 0, 5 }, { 5, 0, 0 }, { 5, 0, 0 } };
    grid.MarkQuadCells(door, false);
    NavMgr::Update();
    EXPECT_EQ(Plot(grid, { 5, 0, 5 }, { 0, 0, 0 }), "none");
}

TEST_F(NavGrid, OnRandomGridsARouteExistsExactlyWhereASeedReachesBothEnds)
{
    constexpr int Size = 24;
    int routeCount = 0;
    for (int round = 0; round < 60; ++round)
    {
        NavGridPlan plan = RandomGrid(Size, 0.1f + 0.005f * round, 1 + round % 9);
        // Reads the plan by reference, so once doors are shut it no longer picks their cells. At
        // least one cell must stay walkable or it would not return.
        const auto pickFree = [&]
        {
            for (;;)
                if (const NavCell cell = { rand() % Size, rand() % Size }; plan.IsWalkable(cell))
                    return cell;
        };
        plan.m_seeds.resize(1 + round % 4);
        std::ranges::generate(plan.m_seeds, pickFree);
        NavData& grid = LoadGrid(plan);

        // Doors, shut after the ways were stored.
        for (int i = 0; i < round % 20; ++i)
            if (const NavCell cell = pickFree(); !std::ranges::count(plan.m_seeds, cell))
            {
                // The plan is kept in step with the grid, because it serves as the reference for
                // the fill and for the checks of each step.
                plan[cell].m_walkable = false;
                grid.MarkRectCells(plan.GetCentre(cell), plan.GetCentre(cell), false);
            }
        NavMgr::Update();

        int area[Size][Size] = {};
        // Numbers the cells that a seed reaches by steps to the four sides; 0 means that no seed
        // does. Seeds in the same area share the number of the first. The walkable test comes
        // first, as it also stops the fill at the edge before the array is indexed.
        const auto fill = [&](const auto& self, NavCell cell, int number) -> void
        {
            if (!plan.IsWalkable(cell) || area[cell.m_row][cell.m_column])
                return;
            area[cell.m_row][cell.m_column] = number;
            for (int i = 0; i < 4; ++i)
                self(self, cell + NavSteps[i], number);
        };
        for (int i = 0; i < std::ssize(plan.m_seeds); ++i)
            fill(fill, plan.m_seeds[i], i + 1);

        NavRoute route;
        NavPath::InitNodeList(&route, HEAP_MAIN, false);
        for (int pair = 0; pair < 40; ++pair)
        {
            const NavCell from = pickFree();
            const NavCell to = pickFree();
            Vec3 a = plan.GetCentre(from);
            Vec3 b = plan.GetCentre(to);
            route.RemoveAll();
            const int areaOfA = area[from.m_row][from.m_column];
            const bool found = NavMgr::PlotRoute(&a, CELL_ANY, CELL_ANY, &b, &route);
            ASSERT_EQ(found, areaOfA != 0 && areaOfA == area[to.m_row][to.m_column]) << round << " " << pair;
            routeCount += found;
            NavCell previous = from;
            for (int i = 0; i < route.GetCount(); ++i)
            {
                NavCell cell;
                grid.WorldToCell(route[i].m_position, &cell);
                // Consecutive points may share a cell or move to one of its eight neighbours. On a
                // diagonal step both cells beside it must be walkable too, so no corner is cut.
                ASSERT_LE(std::max(abs(cell.m_column - previous.m_column), abs(cell.m_row - previous.m_row)),
                          1);
                ASSERT_TRUE(plan.IsWalkable(cell) && plan.IsWalkable({ cell.m_column, previous.m_row }) &&
                            plan.IsWalkable({ previous.m_column, cell.m_row }));
                previous = cell;
            }
            // After a failed plot the route must be empty, which leaves previous at the start.
            ASSERT_EQ(previous, found ? to : from);
        }
        route.Reset();
        UnloadAll();
    }
    // Of the 60 * 40 = 2400 pairs, more than 1000 must have a route and more than 100 must have
    // none, so that neither outcome goes untested.
    EXPECT_GT(routeCount, 1000);
    EXPECT_LT(routeCount, 2300);
}
