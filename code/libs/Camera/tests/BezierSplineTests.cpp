/*
 * Builds splines from level nodes and checks how they measure, place and evaluate points along
 * themselves. MakeRail feeds most tests: a straight rail whose segments differ in length shows
 * that u counts distance, and a bent one tests the search for the closest place. The last tests
 * cover absent control points and the misuse that ends the program.
 */
#include "Camera/BezierSpline.h"

#include "Nav/tests/NavTest.h"
#include "SampleData/Formats/PathData.h"

namespace
{
class BezierSplines : public NavTest
{
protected:
    // The tilt goes to node 2 whatever the number of points, so lastTilt belongs to the last node
    // only when there are three.
    const BezierSpline& MakeRail(const std::vector<Vec3>& points, float lastTilt = 0)
    {
        return *Make<BezierSpline>("Rail",
                                   [&](LevelData::Node& node)
                                   {
                                       DescribeBezier(node, points, { 0, 0, 1 });
                                       node.Set(NameKey::MakeIndexed("Tilt", 2), lastTilt);
                                   });
    }
    const std::vector<Vec3> m_straight = { { 0, 0, 0 }, { 0, 0, 3 }, { 0, 0, 12 } };
};
}

TEST_F(BezierSplines, ShareOutTheirLengthAmongTheSegments)
{
    const BezierSpline& rail = MakeRail(m_straight, 10);
    EXPECT_NEAR(rail.m_totalLength, 12, 0.001f);
    // u is a share of the length, not of the segment count. The segments are 3 and 9 long, so u
    // 0.625 is 7.5 along, 4.5 into the second, which makes t 0.5.
    const struct
    {
        float u;
        int segment;
        float t;
        float z;
    } cases[] = { { 0, 0, 0, 0 }, { 0.125f, 0, 0.5f, 1.5f }, { 0.625f, 1, 0.5f, 7.5f }, { 1, 1, 1, 12 } };
    for (const auto& c : cases)
    {
        SplinePos place;
        rail.GetPositionOnSpline(c.u, &place);
        EXPECT_EQ(place.m_segment, c.segment);
        EXPECT_NEAR(place.m_t, c.t, 0.001f);
        EXPECT_TRUE(IsAt(place.m_point, { 0, 0, c.z }));
        EXPECT_TRUE(rail.GetNodeUserData(&place));
        EXPECT_NEAR(place.m_userValue, 10 * c.segment * c.t, 0.01f);
    }
    EXPECT_NEAR(rail.GetDistanceBetween(0.75f, 0.25f), 6, 0.001f);

    Vec3 point;
    // 0.125 of 12 is 1.5; 6 further is 7.5, or 0.625. The next two calls would land at -1 and 13
    // and are held at the ends.
    EXPECT_NEAR(rail.AdjustTimeByDistance(&point, 0.125f, 6), 0.625f, 0.001f);
    EXPECT_EQ(rail.AdjustTimeByDistance(&point, 0.5f, -7), 0);
    EXPECT_EQ(rail.AdjustTimeByDistance(&point, 0.5f, 7), 1);
    EXPECT_EQ(point, m_straight.back());
}

TEST_F(BezierSplines, FindTheirClosestPlace)
{
    const BezierSpline& rail = MakeRail({ { 0, 0, 0 }, { 2, 0, 4 }, { 0, 0, 8 } });
    SplinePos place;
    for (const float t : { 0.1f, 0.5f, 0.8f })
    {
        const Vec3 onIt = rail.EvaluateSegment(1, t);
        rail.GetClosestSplinePosition(onIt, &place);
        EXPECT_EQ(place.m_segment, 1);
        EXPECT_TRUE(IsAt(place.m_point, onIt, 0.01f)) << t;
        // Compares the tangent with the direction to a point slightly further along the same
        // segment.
        EXPECT_TRUE(IsAt(rail.GetPointTangent(1, t),
                         (rail.EvaluateSegment(1, t + 0.001f) - onIt).Normalized(), 0.01f));
    }
    rail.GetClosestSplinePosition({ 0, 5, 20 }, &place);
    EXPECT_EQ(place.m_t, 1);
    EXPECT_FALSE(rail.GetNodeUserData(&place));
}

TEST_F(BezierSplines, TakeMissingControlPointsAsZero)
{
    const BezierSpline& rail =
        *Make<BezierSpline>("Rail",
                            [](LevelData::Node& node)
                            {
                                node.Set(NameKey::MakeIndexed("Position", 0), Vec3{ 8, 0, 0 })
                                    .Set(NameKey::MakeIndexed("Position", 1), Vec3{ 0, 0, 8 });
                            });
    // At t 0.5 a cubic Bezier weighs its ends by 1/8 each. With both control points zero, 8 / 8
    // gives 1 on x and z.
    EXPECT_TRUE(IsAt(rail.EvaluateSegment(0, 0.5f), { 1, 0, 1 }));
}

TEST_F(BezierSplines, EndTheProgramWhenMisused)
{
    EXPECT_FATAL(MakeRail({}), "BezierSpline::Init - Spline Rail has no nodes!\n");
    // 33 nodes make 32 segments, one too many; 32 nodes make 31, which still passes.
    EXPECT_FATAL(MakeRail(std::vector<Vec3>(33)),
                 "BezierSpline::Evaluating a spline with too many segments! [32][32]\n");
    EXPECT_EQ(MakeRail(std::vector<Vec3>(32)).GetSegmentCount(), 31);
    const BezierSpline& rail = MakeRail(m_straight);
    EXPECT_FATAL(rail.EvaluateSegment(2, 0), "BezierSpline::Evaluating time past end node!\n");
    EXPECT_FATAL(rail.EvaluateSegment(-1, 0), "BezierSpline::Evaluating a spline with an invalid index!\n");
    EXPECT_THROW(rail.GetPositionAt(1.5f), FatalError);
}
