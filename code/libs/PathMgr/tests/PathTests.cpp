/*
 * Checks path creation and queries on small paths along one axis, where the expected numbers can
 * be worked out by hand. The fixture describes a node in level data and has the path made from it,
 * with Path::CreateBezier for the Bezier kind.
 */
#include "PathMgr/Path.h"

#include "Nav/tests/NavTest.h"
#include "SampleData/Formats/PathData.h"

#include <cmath>

namespace
{
class Paths : public NavTest
{
protected:
    Path* MakePath(const std::vector<Vec3>& points, float stepInterval = 1)
    {
        return Make<Path>("Way", [&](LevelData::Node& node) { DescribePath(node, points, stepInterval); });
    }
    Path* MakeBezier(const std::vector<Vec3>& points, const Vec3& handle = { 0, 0, 5 })
    {
        return Make<Path>(
            "Way", [&](LevelData::Node& node) { DescribeBezier(node, points, handle); }, Path::CreateBezier);
    }
};
}

TEST_F(Paths, AreThinnedToTheirStepButKeepTheirEndsAndPauses)
{
    const Path& path =
        *Make<Path>("Way",
                    [](LevelData::Node& node)
                    {
                        // The third point is within the merging distance of the second and is
                        // dropped, so the pause of point 3 ends up on the third control point
                        // kept.
                        DescribePath(node, { { 0, 0, 0 }, { 0, 0, 4.3f }, { 0, 0.01f, 4.3f }, { 0, 0, 10 } });
                        DescribePause(node, 1, 2);
                        DescribePause(node, 3, 3);
                    });
    EXPECT_EQ(path.m_controlPointCount, 3);
    EXPECT_NEAR(path.m_pointCount, 11, 1);
    std::vector<float> pauses;
    for (int i = 0; i < path.m_pointCount; ++i)
    {
        const PathPoint& point = path.m_pPoints[i];
        EXPECT_NEAR(point.m_progress, point.m_position.z / 10, 0.001f);
        EXPECT_TRUE(IsAt(point.m_frame.m_forward, { 0, 0, 1 }, 0.01f));
        // Kept samples may lie one fine step farther apart than the interval of 1.
        EXPECT_LT(Distance(point.m_position, path.m_pPoints[std::max(i - 1, 0)].m_position), 1.25f);
        if (point.m_pause > 0)
            pauses.insert(pauses.end(), { point.m_position.z, point.m_pause });
    }
    // Pairs of place and duration: each pause sits on exactly one sample.
    EXPECT_EQ(pauses, (std::vector<float>{ 4.3f, 2, 10, 3 }));
    EXPECT_EQ(path.m_pPoints[0].m_position, Vec3());
}

TEST_F(Paths, RollWithTheirControlPointsWhenTold)
{
    const Path& path = *Make<Path>("Way",
                                   [](LevelData::Node& node)
                                   {
                                       DescribePath(node, { { 0, 0, 0 }, { 0, 0, 10 } });
                                       node.Set("LocalSpace", "UseLiveformRot")
                                           .Set(NameKey::MakeIndexed("Rotation", 1),
                                                QuatFromAxisAngle({ 0, 0, 1 }, 90 * DegreesToRadians));
                                   });
    // Up turns from y to -x, a quarter turn about the path's direction, between the two ends.
    EXPECT_TRUE(IsAt(path.GetPoints().front().m_frame.m_up, { 0, 1, 0 }));
    EXPECT_TRUE(IsAt(path.GetPoints().back().m_frame.m_up, { -1, 0, 0 }));
}

TEST_F(Paths, AnswerWhereAndHowFar)
{
    const Path& path = *MakeBezier({ { 0, 0, 0 }, { 0, 0, 15 }, { 0, 0, 30 }, { 0, 0, 45 } });
    // Three segments of 15 samples and the end. Handles of 5, a third of the 15 between points,
    // space them evenly, so sample i lies at z = i.
    ASSERT_EQ(path.m_pointCount, 46);
    EXPECT_EQ(path.FindNearestPoint({ 3, 0, 20.2f }), 20);
    EXPECT_NEAR(path.DistanceTo({ 3, 4, 20 }), 5, 0.001f);
    for (const auto& [progress, z] : { std::pair{ -1.0f, 0.0f }, { 0.5f, 22.5f }, { 2.0f, 45.0f } })
        EXPECT_TRUE(IsAt(path.GetPointAtDistance(progress), { 0, 0, z }));
    // Five squared steps of 1 lie before the sample ahead of the nearest, out of 45: the root of 5
    // / 45 is 1 / 3.
    EXPECT_NEAR(path.GetProgressAtPoint({ 0, 0, 6 }), 1 / 3.0f, 0.001f);
    EXPECT_NEAR(path.GetProgressAtPoint({ 0, 0, 45 }), std::sqrt(44 / 45.0f), 0.001f);

    int index = -1;
    // Five steps of 1 are the first to reach 4.5, which leads from 10 down to 5.
    EXPECT_TRUE(path.FindIndexAtDistance(10, &index, 4.5f, -1));
    EXPECT_EQ(index, 5);
    EXPECT_FALSE(path.FindIndexAtDistance(40, &index, 10, 2));
    EXPECT_EQ(index, 45);
    EXPECT_FALSE(path.FindIndexAtDistance(0, &index, 1, -1));
    EXPECT_FALSE(path.FindIndexAtDistance(3, &index, 1, 0));
    // Sample 15 is the second of four control points, whose weight comes from 360 * 1 / 3 = 120.
    EXPECT_TRUE(IsAt(path.GetOffsetPoint(15, 0, 2), { 0, 2 * std::abs(3 * std::sin(120.0f)), 15 }));
}

TEST_F(Paths, AreNotMadeOfTooLittleAndLeaveNothingBehind)
{
    // No points, two that merge into one, no step interval, and a single Bezier point. Each fails
    // only after the entity was added, so the empty lists below show that it was taken out again.
    EXPECT_EQ(MakePath({}), nullptr);
    EXPECT_EQ(MakePath({ { 1, 0, 0 }, { 1, 0, 0 } }), nullptr);
    EXPECT_EQ(MakePath({ { 0, 0, 0 }, { 1, 0, 0 } }, 0), nullptr);
    EXPECT_EQ(MakeBezier({ { 1, 0, 0 } }), nullptr);
    EXPECT_TRUE(PathMgr::GetPaths().IsEmpty());
    EXPECT_TRUE(GameDB::GetEntries(RESTYPE_ENTITY).IsEmpty());

    // Far shorter than its interval, it still gets the minimum of two samples, and thinning keeps
    // both ends.
    const Path& shortOne = *MakePath({ { 0, 0, 0 }, { 0.1f, 0, 0 } }, 5);
    EXPECT_EQ(shortOne.GetPoints().back().m_position, (Vec3{ 0.1f, 0, 0 }));
    // A path of no length must not divide by it.
    const Path& dot = *MakeBezier({ {}, {} }, {});
    EXPECT_EQ(dot.GetPoints().back().m_progress, 0);
    EXPECT_EQ(dot.GetProgressAtPoint({}), 0);
    EXPECT_EQ(dot.GetPointAtDistance(0.5f), Vec3());
}
