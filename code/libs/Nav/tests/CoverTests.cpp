/*
 * Tests the hash of positions, the loading and registering of stored cover points, and the
 * creation of new ones from a grid and ray casts. CoverPoints writes blocks into packs, loads them
 * and runs the steps of a mission start. CoverCreation swaps the global ray callbacks for simple
 * formulas over s_wall, so a test shapes its wall by setting that one struct. The last test puts
 * the real callbacks back and casts against a mesh.
 */
#include "Nav/GameCoverCreation.h"
#include "Nav/tests/NavTest.h"
#include "Physics/PolySoup.h"
#include "SampleData/Formats/CollisionMeshData.h"

#include <cmath>
#include <cstring>

namespace
{
// Keeps the order in which the map gives its entries, which the tests compare as well. The extra
// Next checks that a finished query stays finished.
std::vector<Vec3> Query(const PointHashMap& map, const Vec3& centre, float radius)
{
    std::vector<Vec3> found;
    GridBoxIterator entries;
    for (auto* entry = map.BeginBoxQuery(centre, radius, &entries); entry; entry = entries.Next())
        found.push_back(entry->m_position);
    EXPECT_EQ(entries.Next(), nullptr);
    return found;
}

class CoverPoints : public NavTest
{
protected:
    // Overwrites one 32-bit word of the finished block, counted from its start. By default that is
    // word 0 with the 2 it already holds, so the block stays intact.
    void LoadPoints(const char* name, const std::vector<Vec3>& positions, std::uint32_t word = 0,
                    std::uint32_t value = 2)
    {
        std::vector<GameCoverPoint> points;
        for (const Vec3& position : positions)
            points.push_back({ .m_position = position });
        PackWriter pack;
        DataBlock& data = pack.Add(RESTYPE_COVER, name);
        WriteCoverPoints(data, points);
        data[Place<std::uint32_t>() + word] = value;
        Load(pack);
    }

    // The hash has to be built before the active points can go into it.
    static void BeginMission()
    {
        GameCoverMgr::RegisterPoints();
        GameCoverMgr::DeactivateBlockedPoints();
        GameCoverMgr::BuildPointHash();
        GameCoverMgr::InsertActivePoints();
    }

    // Numbers run on from one loaded block to the next: after a block of two points, the first of
    // the second block is number 2.
    static GameCoverPoint* FindPoint(int number)
    {
        GDBHandle handle;
        GameDB::Find(("ENT:GameCoverPointsData_" + std::to_string(number)).c_str(), &handle);
        return static_cast<GameCoverPoint*>(GameDB::GetData(&handle));
    }
};

// One flat wall, whose foot goes through (1, 0, 2), above a floor.
struct Wall
{
    float m_height = 1;
    float m_leanDegrees = 0;
    float m_turnDegrees = 0;
    float m_endX = 99; // it reaches from the far left to here
    float m_floor = 0;
} s_wall;

// Meets the ray with the plane through (1, 0, 2). From (1, 0.5, 1) along (0, 0, 2) an upright wall
// gives a fraction of 0.5 and a hit at z = 2. Beyond its height or its end the wall is missed,
// though normal and hit are still written.
bool CastAtWall(const GameCoverCreationContext&, const Vec3& origin, const Vec3& ray, Vec3* normal, Vec3* hit)
{
    const float lean = s_wall.m_leanDegrees * DegreesToRadians;
    *normal =
        RotateAboutVertical({ 0, std::sin(lean), -std::cos(lean) }, s_wall.m_turnDegrees * DegreesToRadians);
    const float fraction = normal->Dot(Vec3{ 1, 0, 2 } - origin) / normal->Dot(ray);
    *hit = origin + ray * fraction;
    return fraction >= 0 && fraction <= 1 && hit->y <= s_wall.m_height && hit->x <= s_wall.m_endX;
}

bool CastAtFloor(const GameCoverCreationContext&, const Vec3& origin, const Vec3& ray, Vec3* normal,
                 Vec3* hit)
{
    *normal = WorldUp;
    *hit = { origin.x, s_wall.m_floor, origin.z };
    // Counts as a hit when the ray ends at or below the floor, so it fits only rays that start
    // above it and go down.
    return origin.y + ray.y <= s_wall.m_floor;
}

class CoverCreation : public NavTest
{
protected:
    void SetUp() override
    {
        NavTest::SetUp();
        s_wall = {};
        g_coverCallbacks.m_pfnRayCast = CastAtWall;
        // Without a ground cast unless a test sets one.
        g_coverCallbacks.m_pfnGroundRayCast = nullptr;
        m_points.Init("Test", HEAP_MAIN, 8);
        // The third row is blocked, which makes (1, 2) the wall cell that Create faces from (1,
        // 1).
        m_context = { .m_pOutput = &m_points, .m_pGrid = &LoadGrid(DrawGrid({ "...", "...", "###" })) };
    }
    void TearDown() override
    {
        m_points.Reset();
        g_coverCallbacks = m_formerCallbacks;
        NavTest::TearDown();
    }

    GameCoverPoint* Create()
    {
        // Emptied first, because a point left from an earlier call would keep a new one from being
        // made beside it.
        m_points.RemoveAll();
        return GameCoverCreation::CreateCoverPoint(m_context, { 1, 1 }, { 1, 2 });
    }

    // Taken when the fixture is constructed, so before SetUp replaces the callbacks. They are
    // global and would otherwise reach into other tests.
    const GameCoverCallbacks m_formerCallbacks = g_coverCallbacks;
    PooledList<GameCoverPoint> m_points;
    GameCoverCreationContext m_context;
};
}

TEST_F(CoverPoints, TheHashKnowsEachPositionOnceAndDropsItsLastHalfCell)
{
    PointHashMap map;
    EXPECT_TRUE(Query(map, {}, 50).empty());
    // Gives 3, 1 and 3 cells, which reach from -15 to 15 in x, -5 to 5 in y and -5 to 25 in z.
    map.Init({ -10, 0, 0 }, 10, { 30, 10, 30 }, HEAP_MAIN);
    const Vec3 a = { 0, 0, 1 };
    const Vec3 b = { 0, 0, std::nextafter(1.0f, 2.0f) };
    const Vec3 c = { -14, 0, 24.9f };
    const Vec3 d = { 9, 0, 0 };
    // The second `a` is a duplicate. The last three lie outside: z = 25 and y = 5 are exactly on
    // the upper edge, which no longer belongs to the map, while 24.9 still does.
    for (const Vec3& position : { a, b, a, c, d, Vec3{ 0, 0, 25 }, Vec3{ 0, 5, 0 }, Vec3{ 1e30f, 0, 0 } })
        map.Insert(position, nullptr);
    // Cells come in order of x and then z, and within a cell the latest entry first, hence b
    // before a.
    EXPECT_EQ(Query(map, {}, 1000), (std::vector{ c, b, a, d }));
    EXPECT_EQ(Query(map, {}, 6), (std::vector{ b, a }));
    // A radius of 6 reaches 4.9 and stays in the middle column of cells; 6.2 reaches 5.06, crosses
    // the edge at x = 5 and so brings in the whole next cell with d at x = 9.
    EXPECT_EQ(Query(map, {}, 6.2f), (std::vector{ b, a, d }));
    // Far outside the map, the query falls back to the nearest corner cell, where d is.
    EXPECT_EQ(Query(map, { 99, 99, -99 }, 0), (std::vector{ d }));

    map.Remove(b);
    map.Remove({ 0, 0, 2 });
    EXPECT_TRUE(map.Contains(a));
    EXPECT_FALSE(map.Contains(b));
    map.Clear();
}

TEST_F(CoverPoints, AreNamedHashedAndFreeAgainInEachMission)
{
    LoadGrid(OpenGrid(30, { 40, 0, 0 }));
    LoadPoints("first", { { 1, 0, 1 }, { 50, 0, 1 } });
    LoadPoints("second", { { 45, 0, 12 } });
    for (int mission = 0; mission < 2; ++mission)
    {
        BeginMission();
        ASSERT_NE(FindPoint(2), nullptr);
        EXPECT_EQ(FindPoint(2)->m_position, (Vec3{ 45, 0, 12 }));
        EXPECT_TRUE(FindPoint(1)->m_reservedBy.IsNone());
        EXPECT_EQ(Query(GameCoverMgr::GetPointHash(), {}, 100).size(), 3u);
        // Left reserved on purpose: the second round checks that registering frees the point
        // again.
        FindPoint(1)->m_reservedBy.m_id = 7;
        GameDB::TerminateAllEntities();
        GameCoverMgr::UnregisterPoints();
    }
    BeginMission();
    // Unloading in the middle of a mission must take the block's point out of both the database
    // and the hash, leaving the two of the first block.
    UnloadLatest();
    EXPECT_EQ(FindPoint(2), nullptr);
    EXPECT_EQ(Query(GameCoverMgr::GetPointHash(), {}, 100).size(), 2u);
}

TEST_F(CoverPoints, AreStoredAsRecordsOf176Bytes)
{
    const GameCoverPoint point = { .m_position = { 1, 2, 3 } };
    DataBlock data;
    WriteCoverPoints(data, { &point, 1 });
    // Four words of header and 44 words of record, as 176 / 4 = 44.
    std::array<std::int32_t, 4 + 44> words;
    ASSERT_EQ(data.GetBytes().size(), sizeof words);
    memcpy(words.data(), data.GetBytes().data(), sizeof words);
    std::array<std::int32_t, 4 + 44> expected = { 2, 1, 1, 176, -1, 0, 0x3F800000, 0x40000000, 0x40400000 };
    // Offsets are in bytes from the start of the record: 88 is word 22 of it and word 26 of the
    // block. Words not named are expected to be 0.
    for (const auto& [offset, value] :
         { std::pair{ 88, 3 }, { 112, 2 }, { 156, -1 }, { 160, -1 }, { 164, 1 }, { 168, -1 } })
        expected[4 + offset / 4] = value;
    EXPECT_EQ(words, expected);
}

TEST_F(CoverPoints, ABlockOfAnotherVersionOrADamagedOneHasNone)
{
    // Each case spoils one of the four header words; word 3, for one, holds the record size of 176
    // and becomes 8 or 400. Then not even the first point may appear.
    for (const auto& [word, value] : { std::pair{ 0, 1 }, { 1, 0 }, { 2, 3 }, { 3, 8 }, { 3, 400 } })
    {
        LoadPoints("points", { { 1, 0, 1 }, { 2, 0, 1 } }, word, value);
        BeginMission();
        EXPECT_EQ(FindPoint(0), nullptr) << word;
        UnloadAll();
    }
}

TEST_F(CoverCreation, FacesTheBlockedNeighbourThatHasAFreeOneOpposite)
{
    // Cells are column, then row. In the first picture both (1, 0) and (2, 1) are blocked with a
    // free cell opposite, and (1, 0) wins. In the third, (1, 0) and (1, 2) block each other, so
    // (2, 1) is left. Blocked corners do not count, and (-1, -1) means that the cell was not
    // touched.
    const struct
    {
        std::vector<std::string> picture;
        NavCell facing;
    } cases[] = {
        { { ".#.", "..#", "..." }, { 1, 0 } },   { { "...", "#..", ".#." }, { 1, 2 } },
        { { ".#.", "..#", ".#." }, { 2, 1 } },   { { "...", "#..", "..." }, { 0, 1 } },
        { { ".#.", "#.#", ".#." }, { -1, -1 } }, { { "#.#", "...", "#.#" }, { -1, -1 } },
    };
    for (const auto& c : cases)
    {
        m_context.m_pGrid = &LoadGrid(DrawGrid(c.picture), "sample");
        NavCell facing = { -1, -1 };
        GameCoverCreation::FindFacingCell(m_context, { 1, 1 }, &facing);
        EXPECT_EQ(facing, c.facing);
        UnloadLatest();
    }
}

TEST_F(CoverCreation, TakesOnlyLowUprightWallsThatItMeetsHeadOn)
{
    // The pairs close in on the limits: a lean between 14 and 16 degrees, a turn between 17 and
    // 19, and heights between 0.7 and 1.4.
    const struct
    {
        Wall wall;
        bool found;
    } cases[] = {
        { { .m_height = 0.7f }, false },    { { .m_height = 1.3f }, true },
        { { .m_height = 1.4f }, false },    { { .m_leanDegrees = 14 }, true },
        { { .m_leanDegrees = 16 }, false }, { { .m_turnDegrees = 17 }, true },
        { { .m_turnDegrees = 19 }, false },
    };
    m_context.m_angleSamples = 2; // straight ahead only
    for (const bool singleRay : { true, false })
        for (const auto& c : cases)
        {
            s_wall = c.wall;
            m_context.m_singleRay = singleRay;
            EXPECT_EQ(Create() != nullptr, c.found) << &c - cases << " " << singleRay;
        }
    // The loop ended with m_singleRay false, so several rays are cast here, and one of them passes
    // the end at x = 1.1.
    s_wall = { .m_endX = 1.1f };
    EXPECT_EQ(Create(), nullptr) << "one of the three rays goes past";
    s_wall = { .m_turnDegrees = 30 };
    m_context.m_angleSamples = 6;
    EXPECT_NE(Create(), nullptr) << "a direction between the first six meets it";
}

TEST_F(CoverCreation, PutsThePointBeforeTheWallOnTheGroundAndNoSecondBesideIt)
{
    s_wall.m_floor = -0.1f;
    g_coverCallbacks.m_pfnGroundRayCast = CastAtFloor;
    const GameCoverPoint* point = Create();
    ASSERT_NE(point, nullptr);
    // A quarter before the wall at z = 2, and at the height of the floor rather than of the grid.
    // The cell position below stays at the grid's own height.
    EXPECT_TRUE(IsAt(point->m_position, { 1, -0.1f, 1.75f }, 0.01f));
    EXPECT_TRUE(IsAt(point->m_facing, { 0, 0, 1 }));
    EXPECT_TRUE(IsAt(point->m_sideAxis, { 1, 0, 0 }));
    EXPECT_TRUE(IsAt(point->m_cellPosition, { 1, 0, 1 }));
    // Called directly and not through Create, so the first point is still in the list and stops
    // the second.
    EXPECT_EQ(GameCoverCreation::CreateCoverPoint(m_context, { 1, 1 }, { 1, 2 }), nullptr);

    s_wall.m_floor = -0.6f;
    EXPECT_EQ(Create(), nullptr);
}

TEST_F(CoverCreation, TellsTheSideOnWhichAHighWallEnds)
{
    s_wall = { .m_height = 3, .m_endX = 1.4f };
    CoverWall wall = { { 1, 0.8f, 2 }, { 0, 0, -1 } };
    ASSERT_TRUE(GameCoverSys::ProbeHighCover({ 1, 0, 1.2f }, m_context, { 0, 0, 1 }, 1.5f, 0.25f, &wall));
    EXPECT_EQ(wall.m_type, CoverType::High);
    // Facing along z, the side axis points along x, where the wall ends at 1.4. To the other side
    // it goes on, so only one flag is set.
    EXPECT_EQ(wall.m_openSides, COVER_OPEN_ALONG_SIDE_AXIS);
}

TEST_F(CoverCreation, ProbesTheMeshOfItsContextUnlessToldOtherwise)
{
    PackWriter pack;
    // Centre and size of each box: the floor's top is at -0.6 + 0.5 = -0.1 and the near face of
    // the wall at 2.2 - 0.2 = 2, the same places as with the simple wall and floor.
    CollisionMeshData()
        .AddBox({ 1, -0.6f, 1 }, { 9, 1, 9 })
        .AddBox({ 1, 0.5f, 2.2f }, { 3, 1, 0.4f })
        .Write(pack, "wall");
    DataBlock copy = *pack.Find(RESTYPE_POLYSOUP, "wall");
    PolySoup& mesh = copy[Place<PolySoup>()];
    mesh.Fixup();
    m_context.m_pCollisionObject = &mesh;
    // With the callbacks from before SetUp, the mesh in m_pCollisionObject is probed and s_wall
    // plays no part.
    g_coverCallbacks = m_formerCallbacks;
    const GameCoverPoint* point = Create();
    ASSERT_NE(point, nullptr);
    EXPECT_TRUE(IsAt(point->m_position, { 1, -0.1f, 1.75f }, 0.01f));
}
