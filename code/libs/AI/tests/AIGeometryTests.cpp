/*
 * Checks the AI geometry helpers for aiming, turning, view cones, grid walks and thrown arcs
 * against positions and angles worked out by hand. The tests share no state: each hands plain
 * vectors, matrices or an arc to a helper and compares the result, which often comes back through
 * an out parameter or a matrix changed in place. Many expected directions come from PointAtAngles,
 * which takes an origin, a distance, a yaw and a pitch in degrees. The grid walk is the one test
 * that loads a map, drawn as a small picture.
 */
#include "AI/AIGeometry.h"

#include "AI/BallisticArc.h"
#include "Nav/tests/NavTest.h"

#include <cmath>

namespace
{
class AIGeometry : public NavTest
{
};
}

TEST_F(AIGeometry, AShotMeetsItsTargetAlsoOneAtRest)
{
    const Vec3 toTarget = { 3, 1, 20 };
    Vec3 direction;
    ASSERT_TRUE(ComputeInterceptDirection({}, {}, toTarget, 15, &direction));
    EXPECT_TRUE(IsAt(direction, toTarget.Normalized()));

    // The shot also carries the shooter's own velocity. Seen from the target it must move straight
    // along toTarget, or it would pass beside it. The last target comes in at 30, twice the speed
    // of the shot, and can still be met.
    const Vec3 own = { 1, 0, 2 };
    for (const Vec3& velocity : { Vec3{ 6, 0, 0 }, Vec3{ -4, 1, 9 }, Vec3{ 0, 0, -30 } })
    {
        ASSERT_TRUE(ComputeInterceptDirection(own, velocity, toTarget, 15, &direction));
        const Vec3 closing = own + direction * 15 - velocity;
        EXPECT_TRUE(IsAt(closing.Normalized(), toTarget.Normalized())) << velocity.z;
    }
    // A target fleeing at 16 outruns the shot. At 15 the shot can match its motion but the gap
    // never closes, and at 40 across the sideways part alone is more than 15.
    EXPECT_FALSE(ComputeInterceptDirection({}, { 0, 0, 16 }, toTarget, 15, &direction));
    EXPECT_FALSE(ComputeInterceptDirection({}, { 0, 0, 15 }, toTarget, 15, &direction));
    EXPECT_FALSE(ComputeInterceptDirection({}, { 40, 0, 0 }, toTarget, 15, &direction));
}

TEST_F(AIGeometry, TurnsAreLimitedAndTellTheirSteps)
{
    // Height is ignored, so (1, 5, 1) is a yaw of 45. The rate scales the turn, -45 * 0.5 = -22.5,
    // and the limit cuts 180 to 60. A tiny angle or a direction straight up needs no step, and
    // then the result is true.
    const struct
    {
        Vec3 direction;
        float rate;
        float step;
    } cases[] = { { { 1, 5, 1 }, 1, 45 },
                  { { -1, 0, 1 }, 0.5f, -22.5f },
                  { { 0, 0, -1 }, 1, 60 },
                  { { 0.001f, 0, 1 }, 1, 0 },
                  { { 0, 1, 0 }, 1, 0 } };
    for (const auto& c : cases)
    {
        Matrix44 place = MatrixIdentity;
        place.SetTranslation({ 1, 2, 3 });
        // Starts at a value no case expects, so a step that is left unwritten shows up.
        float step = 99;
        EXPECT_EQ(YawMatrixTowards(c.direction, &place, 60, &step, c.rate), c.step == 0);
        EXPECT_NEAR(step, c.step, 0.01f);
        EXPECT_TRUE(IsAt(place.TransformPoint({ 0, 0, 1 }), PointAtAngles({ 1, 2, 3 }, 1, c.step, 0)));
    }

    Matrix44 place = MatrixIdentity;
    const Vec3 wanted = PointAtAngles({}, 1, -100, 35);
    // Yaw and pitch turn in the same call: 100 / 20 takes five calls and 35 / 5 takes seven, so
    // seven return false and the eighth finds nothing left to do.
    int calls = 0;
    while (!TurnMatrixTowards(wanted, &place, 20, 5, nullptr, nullptr, 1) && calls < 20)
        ++calls;
    EXPECT_EQ(calls, 7);
    EXPECT_TRUE(IsAt(place.GetRow(2), wanted));

    // A roll about the own z axis leaves row 2 alone, so taking it out must give back the old row
    // 1.
    Matrix44 roll = MatrixIdentity;
    MatrixSetRotationZ(&roll, 2);
    Matrix44 rolled = roll * place;
    MakeMatrixUpright(&rolled);
    EXPECT_TRUE(IsAt(rolled.GetRow(1), place.GetRow(1)));
}

TEST_F(AIGeometry, ConesStripsAndSegments)
{
    const Vec3 forward = { 0, 0, 1 };
    EXPECT_TRUE(IsInViewCone(PointAtAngles({}, 5, 44, 0), {}, forward, 90));
    EXPECT_FALSE(IsInViewCone(PointAtAngles({}, 5, 0, 46), {}, forward, 90));
    EXPECT_FALSE(IsInViewCone({}, {}, forward, 360));

    // The random directions lie on the rim of the cone, at the full 30 from the axis, not spread
    // within it.
    const Vec3 axis = PointAtAngles({}, 1, 70, 20);
    for (int i = 0; i < 10; ++i)
        EXPECT_NEAR(AngleBetween(RandomDirectionInCone(axis, 30), axis), 30, 0.01f);
    // A third of 90 degrees is 30. Blending the vectors in a straight line would give about 26.6.
    EXPECT_TRUE(
        IsAt(InterpolateFacingDirection(forward, { 1, 0, 0 }, 1 / 3.0f), PointAtAngles({}, 1, 30, 0)));

    const Vec3 end = { 0, 0, 10 };
    EXPECT_TRUE(IsPointInSegmentStrip({ 1.4f, 9, -0.4f }, {}, end, 1, 0.5f));
    EXPECT_FALSE(IsPointInSegmentStrip({ -1.6f, 0, 5 }, {}, end, 1, 0.5f));
    EXPECT_FALSE(IsPointInSegmentStrip({ 0, 0, 10.6f }, {}, end, 1, 0.5f));
    for (const auto& [z, closest] : { std::pair{ -3.0f, 0.0f }, { 4.0f, 4.0f }, { 12.0f, 10.0f } })
        EXPECT_TRUE(IsAt(ClosestPointOnSegment({}, end, { 2, 1, z }), { 0, 0, closest }));
}

TEST_F(AIGeometry, AGridWalkSeesEveryCellThatItTouchesButItsFirst)
{
    LoadGrid(DrawGrid({ ".....", "..#..", "....." }));
    // The wall cell covers 1.5 to 2.5 in x and 0.5 to 1.5 in z. At x = 2.5 the line to 0.85 has
    // reached z = 0.53 and touches it, while the line to 0.75 is at 0.47 and misses.
    const struct
    {
        Vec3 a;
        Vec3 b;
        bool blocked;
    } cases[] = {
        { { 0, 0, 1 }, { 4, 0, 1 }, true },     { { 0, 0, 1 }, { 1.4f, 0, 1 }, false },
        { { 4, 0, 1 }, { 2.4f, 0, 1 }, true },  { { 2, 0, 1 }, { 2, 0, 2 }, false },
        { { 0, 0, 0 }, { 4, 0, 0.85f }, true }, { { 0, 0, 0 }, { 4, 0, 0.75f }, false },
        { { 0, 0, 1 }, { 9, 0, 1 }, false },    { { 1.5f, 0, 0 }, { 1.5f, 0, 2 }, true },
        { { 1, 0, 1 }, { 1, 3, 1 }, false },
    };
    for (const auto& c : cases)
        EXPECT_EQ(NavGridSegmentBlocked(c.a, c.b, 0.5f, nullptr), c.blocked) << &c - cases;
}

TEST_F(AIGeometry, AnArcPassesThroughItsTargetOrFallsShort)
{
    const Vec3 start = { 1, 1, 1 };
    const Vec3 target = { 7, 3, 9 };
    // The target is 6 and 8 away on the ground, so 10 in all. Divided by the horizontal speed,
    // that is the time of flight.
    const auto flyToTarget = [&](BallisticArc& arc)
    { return arc.Advance(10 / (arc.m_speed * std::cos(arc.m_angle * DegreesToRadians))); };
    BallisticArc arc;
    EXPECT_TRUE(arc.Init(target, start, 200, 60));
    EXPECT_EQ(arc.m_angle, 60);
    EXPECT_TRUE(IsAt(flyToTarget(arc), target));
    // The target is 2 higher at a distance of 10, a slope of 11.3 degrees, so no speed will do at
    // 5. The angle gives way instead, and the flatter of the two solutions is taken.
    EXPECT_TRUE(arc.Init(target, start, 14, 5));
    EXPECT_EQ(arc.m_speed, 14);
    EXPECT_LT(arc.m_angle, 45);
    EXPECT_TRUE(IsAt(flyToTarget(arc), target));
    // Too slow for any angle: the wanted angle is kept and the arc can still be flown.
    EXPECT_FALSE(arc.Init(target, start, 6, 40));
    EXPECT_EQ(arc.m_angle, 40);
    EXPECT_LT(flyToTarget(arc).y, 0);
}
