/*
 * Checks the contact test for spheres, boxes and cylinders against answers found in other ways.
 * Random boxes are compared with an exact separating axis calculation, shapes in line with depths
 * known in advance, and meaningless input must simply give no contact. The tests go through
 * Penetrate, which turns the result into an optional; its normal is the way A has to move to get
 * clear of B.
 */
#include "Physics/src/Geometry/Convex.h"
#include "Physics/tests/PhysicsTest.h"
#include "Physics/tests/ReferenceShapes.h"

namespace
{
std::optional<ConvexContact> Penetrate(const Solid& a, const Solid& b,
                                       const ConvexDirections& directions = {})
{
    InitConvexDirections();
    ConvexContact contact;
    if (!ConvexContactTest(ConvexShape::Make(a.m_shape, &a.m_dimensions.x, a.m_world),
                           ConvexShape::Make(b.m_shape, &b.m_dimensions.x, b.m_world), directions, &contact))
        return {};
    return contact;
}

// How far box A must move along the direction until one of the fifteen axes separates the two; with a
// direction of zero, along the best of the axes. Below 0 when they are apart.
float GetSeparatingMove(const Solid& a, const Solid& b, const Vec3& direction = {})
{
    // Three face axes of each box and the nine cross products of their edges make up the fifteen.
    std::vector<Vec3> axes;
    for (int i = 0; i < 3; ++i)
    {
        axes.insert(axes.end(), { a.m_world.GetRow(i), b.m_world.GetRow(i) });
        for (int j = 0; j < 3; ++j)
            axes.push_back(a.m_world.GetRow(i).Cross(b.m_world.GetRow(j)).Normalized());
    }
    float least = FLT_MAX;
    for (const Vec3& line : axes)
        for (const Vec3& axis : { line, -line })
        {
            // The distance A must go along the axis is the reach of both boxes less the lead A
            // already has. For cubes of half size 0.5 with A at x = 0.9 that is 1 - 0.9 = 0.1
            // along +x, but 1.9 along -x, which is why both signs are tried.
            float overlap = axis.Dot(b.m_world.GetTranslation() - a.m_world.GetTranslation());
            for (const Solid* box : { &a, &b })
                overlap += Matrix33::AxesOf(box->m_world).Project(axis).Abs().Dot(box->m_dimensions);
            // A move along the direction gains only this share of its length along the axis, so
            // the overlap is divided by it. Axes that the move gains nothing on cannot separate
            // the boxes and are passed over.
            if (const float rate = direction.IsZero() ? 1 : axis.Dot(direction); rate > 1e-6f)
                least = std::min(least, overlap / rate);
        }
    return least;
}
}

TEST(ConvexContact, SamplesTheSphereAndTheHorizon)
{
    InitConvexDirections();
    EXPECT_EQ(GetConvexDirections(false).size(), 53u);
    EXPECT_EQ(GetConvexDirections(true).size(), 13u);
}

TEST(ConvexContact, AgreesWithSeparatingAxesForBoxes)
{
    Dice dice;
    int overlaps = 0;
    for (int i = 0; i < 3000; ++i)
    {
        // Odd rounds lie up to 200 from the origin, where floats are coarser, and have to meet the
        // same tolerances.
        const Vec3 place = dice.Within(i % 2 ? 200 : 1);
        const Solid a = { PRIM_BOX, dice.Size(0.1f, 1), At(place, dice.Rotation()) };
        const Solid b = { PRIM_BOX, dice.Size(0.1f, 1), At(place + dice.Within(1.3f), dice.Rotation()) };
        const std::optional<ConvexContact> contact = Penetrate(a, b);
        const float depth = GetSeparatingMove(a, b);
        // Pairs that barely touch or barely miss may go either way, so the answer is only checked
        // outside this band.
        if (depth < -1e-4f || depth > 0.011f)
        {
            ASSERT_EQ(contact.has_value(), depth > 0) << i << ": " << depth;
        }
        if (!contact)
            continue;

        ++overlaps;
        float bestSampled = FLT_MAX;
        if (overlaps % 8 == 0) // this takes its time
            for (const Vec3& direction : GetConvexDirections(false))
                bestSampled = std::min(bestSampled, GetSeparatingMove(a, b, -direction));
        // The depth found may not be worse than the best of the fixed sample directions, apart
        // from rounding.
        ASSERT_LE(contact->m_depth, bestSampled + 1e-3f) << i;
        Solid moved = a;
        moved.m_world.SetTranslation(place + contact->m_normal * contact->m_depth);
        // Moving A out by the contact's own normal and depth must leave the boxes apart or
        // overlapping by no more than the tolerance.
        ASSERT_LE(GetSeparatingMove(moved, b), 0.011f) << i;
        ASSERT_LE(a.GetDistance(contact->m_pointOnA), 2e-3f) << i;
        ASSERT_LE(b.GetDistance(contact->m_pointOnB), 2e-3f) << i;
    }
    // Guards against a test that passes because hardly any of the pairs met.
    EXPECT_GT(overlaps, 1000);
}

TEST(ConvexContact, PartsShapesThatAreLinedUpExactly)
{
    const Vec3 half = { 0.5f, 0.5f, 0.5f };
    for (const PrimShape shapeA : { PRIM_SPHERE, PRIM_BOX, PRIM_CYLINDER })
        for (const PrimShape shapeB : { PRIM_SPHERE, PRIM_BOX, PRIM_CYLINDER })
            for (const Vec3& axis : { Vec3{ 1, 0, 0 }, Vec3{ -1, 0, 0 }, Vec3{ 0, 1, 0 }, Vec3{ 0, 0, 1 } })
            {
                SCOPED_TRACE(testing::Message() << shapeA << shapeB << ' ' << axis.x << axis.y << axis.z);
                const Solid b = { shapeB, half, MatrixIdentity };
                // The shapes reach 0.5 each along the axis, so centres 0.9 apart overlap by 0.1,
                // and at 1.005 there is a gap of 0.005.
                const std::optional<ConvexContact> contact = Penetrate({ shapeA, half, At(axis * 0.9f) }, b);
                ASSERT_TRUE(contact);
                EXPECT_NEAR(contact->m_depth, 0.1f, 0.011f);
                EXPECT_TRUE(IsNear(contact->m_normal, axis));
                EXPECT_FALSE(Penetrate({ shapeA, half, At(axis * 1.005f) }, b));
                // With both centres in one place their offset gives no direction to start from,
                // yet a contact must come out.
                EXPECT_TRUE(Penetrate({ shapeA, half, MatrixIdentity }, b));
            }
    EXPECT_FALSE(Penetrate({ PRIM_BOX, half, At({ 0, 1, 0 }) }, { PRIM_BOX, half, MatrixIdentity }))
        << "they only touch";
}

TEST(ConvexContact, KeepsToTheDirectionsThatItIsGiven)
{
    // The boxes overlap by 2 - 1.5 = 0.5 in x but only by 2 - 1.9 = 0.1 in y, so up is the
    // shortest way out until the directions rule it out.
    const Solid upper = { PRIM_BOX, { 1, 1, 1 }, At({ 1.5f, 1.9f, 0 }) };
    const Solid lower = { PRIM_BOX, { 1, 1, 1 }, MatrixIdentity };
    EXPECT_TRUE(IsNear(Penetrate(upper, lower)->m_normal, { 0, 1, 0 }));
    EXPECT_TRUE(IsNear(Penetrate(upper, lower, { .m_horizontalOnly = true })->m_normal, { 1, 0, 0 }));
    // A front that points down excludes the upward normal, though it would be the shortest.
    EXPECT_LE(Penetrate(upper, lower, { .m_front = { 0, -1, 0 } })->m_normal.y, 0);
}

TEST(ConvexContact, EndsWithoutAContactOnShapesWithoutMeaning)
{
    const Solid box = { PRIM_BOX, { 1, 1, 1 }, MatrixIdentity };
    for (const PrimShape shape : { PRIM_SPHERE, PRIM_BOX, PRIM_CYLINDER })
    {
        EXPECT_FALSE(Penetrate({ shape, { 1, 1, 1 }, At({ NAN, 0, 0 }) }, box));
        EXPECT_FALSE(Penetrate({ shape, { 1, 1, 1 }, At({ INFINITY, 0, 0 }) }, box));
        // Two shapes of no size in the same place have no depth to report.
        EXPECT_FALSE(Penetrate({ shape, {}, MatrixIdentity }, { shape, {}, MatrixIdentity }));
    }
    EXPECT_FALSE(Penetrate({ static_cast<PrimShape>(9), { 1, 1, 1 }, MatrixIdentity }, box));
}
