/*
 * Walks a follower along short paths and checks where it stands, which way it faces and what each
 * step reports. Follow must come before Walk, since it ties the follower to m_place and gives it
 * the path by handle. Walk then hands over a copy of the placement and stores the result back in
 * m_place, so successive calls go on from where the last one ended. Time stands still unless a
 * test passes it, which matters for the pauses alone.
 */
#include "AI/PathFollower.h"

#include "Nav/tests/NavTest.h"
#include "PathMgr/Path.h"
#include "SampleData/Formats/PathData.h"

namespace
{
using enum PathFollowResult;

class PathFollowing : public NavTest
{
protected:
    // Straight along z from 0 to 10.
    const Path* MakeWay(const std::function<void(LevelData::Node&)>& describe = [](LevelData::Node&) {})
    {
        return Make<Path>("Way",
                          [&](LevelData::Node& node)
                          {
                              DescribePath(node, { { 0, 0, 0 }, { 0, 0, 5 }, { 0, 0, 10 } });
                              describe(node);
                          });
    }

    // Starting over with Init lets one test use the same follower for several paths or types.
    void Follow(const Path* path, PathType type, PathStartDirection direction = PathStartDirection::ByFacing)
    {
        m_follower.Init(&m_place);
        m_follower.SetPath(type, direction, true, path->m_handle);
    }

    PathFollowResult Walk(float distance)
    {
        Matrix44 placement = m_place;
        const PathFollowResult result = m_follower.Update(distance, &placement);
        m_place = placement;
        return result;
    }
    float GetZ() const { return m_place.GetTranslation().z; }

    Matrix44 m_place = MatrixIdentity;
    PathFollower m_follower;
};
}

TEST_F(PathFollowing, EachTypeHasItsOwnWayAtTheEnd)
{
    const Path* const way = MakeWay();
    // From 4 a walk of 9 goes 3 beyond the end at 10. One way stops there, and the type parsed
    // from an empty name comes back to 7. The loop walks 19 to 23, which passes the end twice and
    // leaves 3.
    const struct
    {
        const char* type;
        PathFollowResult result;
        float z;
        int direction;
    } cases[] = { { "OneWayPath", Ended, 10, 1 }, { "", Turned, 7, -1 }, { "LoopingPath", Moved, 3, 1 } };
    for (const auto& c : cases)
    {
        m_place = MatrixIdentity;
        Follow(way, ParsePathType(c.type));
        EXPECT_EQ(Walk(4), Moved);
        EXPECT_NEAR(GetZ(), 4, 0.01f);
        EXPECT_NEAR(m_follower.GetSpeedFactor(), 0.4f, 0.01f);
        EXPECT_EQ(Walk(c.result == Moved ? 19 : 9), c.result);
        EXPECT_NEAR(GetZ(), c.z, 0.01f) << c.type;
        EXPECT_TRUE(IsAt(m_place.GetRow(2), { 0, 0, float(c.direction) })) << c.type;
    }
}

TEST_F(PathFollowing, StartsTheWayItFacesUnlessTold)
{
    const Path* const way = MakeWay();
    // The angle is in radians: 2 is more than a quarter turn, so the forward axis points back
    // along z and the start by facing gives -1.
    MatrixRotationY(&m_place, 2);
    m_place.SetTranslation({ 0, 0, 5 });
    Follow(way, PathType::OneWay);
    EXPECT_EQ(m_follower.m_direction, -1);
    Follow(way, PathType::OneWay, PathStartDirection::Forwards);
    EXPECT_EQ(m_follower.m_direction, 1);

    // The follower looks its path up again on each update, so one that has ended is noticed at the
    // next step.
    GameDB::Terminate(&way->m_handle);
    EXPECT_FATAL(Walk(1), "Missing path");
}

TEST_F(PathFollowing, WaitsOnceAtAPauseAndAtATurn)
{
    Follow(MakeWay([](LevelData::Node& node) { DescribePause(node, 1, 1), DescribePause(node, 2, 2); }),
           PathType::PingPong);
    // A new entry starts when waiting begins, so a second wait at the same pause would make a
    // third entry.
    std::vector<std::pair<float, int>> waits; // where, and for how many steps
    PathFollowResult result = Moved;
    // The limit of 200 steps ends the test if the turn is never reported.
    for (int step = 0; step < 200 && result != Turned; ++step)
    {
        const bool waited = result == Waiting;
        result = Walk(0.25f);
        PassTime(0.25f);
        if (result == Waiting && !waited)
            waits.emplace_back(GetZ(), 0);
        if (result == Waiting)
            ++waits.back().second;
    }
    ASSERT_EQ(waits.size(), 2u);
    // A pause may begin a little before its point, hence the wide tolerances.
    EXPECT_NEAR(waits[0].first, 4.5f, 0.6f);
    EXPECT_NEAR(waits[1].first, 9.8f, 0.21f);
    // With steps of 0.25 a pause of 1 lasts four steps and one of 2 lasts eight. In both, one step
    // fewer is reported as waiting.
    EXPECT_EQ(std::pair(waits[0].second, waits[1].second), std::pair(3, 7));
    EXPECT_EQ(m_follower.m_direction, -1);
    // The switch holds him wherever he is, without a pause on the path.
    m_follower.m_paused = true;
    EXPECT_EQ(Walk(1), Waiting);
}

TEST_F(PathFollowing, KeepsItsOwnOffsetAndStaysUprightOnASlope)
{
    const Path* const ramp = Make<Path>("Ramp",
                                        [](LevelData::Node& node)
                                        {
                                            DescribePath(node, { { 0, 0, 0 }, { 0, 10, 20 } });
                                            node.Set("MaxOffset", Vec3{ 1, 0, 0 });
                                        });
    Follow(ramp, PathType::OneWay);
    // The offset is chosen within MaxOffset to either side, so the test reads it back instead of
    // expecting a number.
    const float offset = m_follower.m_offset.x;
    EXPECT_TRUE(offset != 0 && std::abs(offset) <= 1);
    // Four walks of 4 make 16 on a ramp about 22.4 long, so the end plays no part. The heading
    // stays level although the way climbs.
    for (int i = 0; i < 4; ++i)
    {
        Walk(4);
        EXPECT_NEAR(m_place.GetTranslation().x, offset, 0.001f);
        EXPECT_TRUE(IsAt(m_place.GetRow(1), WorldUp));
        EXPECT_TRUE(IsAt(m_place.GetRow(2), { 0, 0, 1 }));
    }
}

TEST_F(PathFollowing, StaysAtAPathWithoutALength)
{
    // Both points are the same, so the curve has no length.
    const Path* const dot = Make<Path>(
        "Dot",
        [](LevelData::Node& node) {
            DescribeBezier(node, { {}, {} }, {});
        },
        Path::CreateBezier);
    // These two types carry the distance left over at an end further along the path. With a length
    // of zero it would never be used up, yet the step must finish and put him on the point.
    for (const PathType type : { PathType::Looping, PathType::PingPong })
    {
        m_place.SetTranslation({ 1, 0, 0 });
        Follow(dot, type);
        EXPECT_EQ(Walk(5), Moved);
        EXPECT_TRUE(IsAt(m_place.GetTranslation(), {}));
    }
}
