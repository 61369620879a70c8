/*
 * Checks box and sphere tests against a view frustum with known edges, and the box that encloses a
 * turned one.
 */
#include "Physics/Intersect.h"
#include "tests/support/TestSupport.h"

// A camera at the origin that looks along z, 90 degrees wide and high, from 1 to 100.
static constexpr Matrix44 Projection = {
    { { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 101 / 99.0f, 1 }, { 0, 0, -200 / 99.0f, 0 } }
};

TEST(Intersect, TellsWhatAFrustumHolds)
{
    FrustumPlane planes[6];
    // The matrix takes z = 1 to a depth of -1 and z = 100 to 1, so the near plane has to be taken
    // at -w, not at 0.
    Intersect::FrustumFromMatrix(Projection, planes);

    const struct
    {
        // The size is a half extent for the box and the radius for the sphere. At z = 50 the view
        // ends at x = 50, so a centre there crosses and one at 60 is outside.
        Vec3 centre;
        float size;
        FrustumResult expected;
    } cases[] = {
        { { 0, 0, 50 }, 1, FRUSTUM_INSIDE },    { { 0, 0, -5 }, 1, FRUSTUM_OUTSIDE },
        { { 50, 0, 50 }, 1, FRUSTUM_CROSSING }, { { 60, 0, 50 }, 1, FRUSTUM_OUTSIDE },
        { { 0, -60, 50 }, 1, FRUSTUM_OUTSIDE }, { { 0, 0, 100 }, 1, FRUSTUM_CROSSING },
        { { 0, 0, 110 }, 1, FRUSTUM_OUTSIDE },  { { 0, 0, 50 }, 200, FRUSTUM_CROSSING },
    };
    for (const auto& c : cases)
    {
        const Box box = { c.centre, { c.size, c.size, c.size } };
        EXPECT_EQ(Intersect::FrustumAABB(planes, box), c.expected) << c.centre.x << ' ' << c.centre.z;
        EXPECT_EQ(Intersect::FrustumSphere(planes, c.centre, c.size), c.expected) << c.centre.x;
    }

    // Below the view, but only the planes of the mask count.
    constexpr std::uint8_t onlyRight[6] = { 0, 1, 0, 0, 0, 0 };
    EXPECT_EQ(Intersect::FrustumAABBMasked(planes, { { 0, -60, 50 }, { 1, 1, 1 } }, onlyRight),
              FRUSTUM_INSIDE);
}

TEST(Intersect, SpansATurnedBox)
{
    Matrix44 matrix = MatrixIdentity;
    // A quarter turn about z swaps the half sizes in x and y, from 1 and 2 to 2 and 1.
    MatrixSetRotationZ(&matrix, 1.5707963f);
    matrix.SetTranslation({ 10, 0, 0 });
    Box box;
    Intersect::TransformAABB(matrix, { { 0, 0, 0 }, { 1, 2, 3 } }, &box);
    EXPECT_NEAR(box.m_centre.x, 10, 1e-5f);
    EXPECT_NEAR(box.m_half.x, 2, 1e-5f);
    EXPECT_NEAR(box.m_half.y, 1, 1e-5f);
    EXPECT_NEAR(box.m_half.z, 3, 1e-5f);
}
