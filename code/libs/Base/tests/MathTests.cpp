/*
 * Pins down the conventions and edge cases of the math functions. Vectors are rows, so a product
 * of matrices or quaternions applies its left factor first. Several tests make a round trip: they
 * compose a matrix from known parts, take it apart or invert it, and compare the outcome through
 * the ExpectNear helpers. The tables favour inputs where a plain formula would divide by zero,
 * lose a sign or leave its range.
 */
#include "Base/Math.h"

#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>

namespace
{
constexpr float HalfPi = 1.57079633f;

void ExpectNear(const Vec3& a, const Vec3& b)
{
    EXPECT_LT((a - b).Length(), 1e-5f)
        << a.x << " " << a.y << " " << a.z << ", not " << b.x << " " << b.y << " " << b.z;
}

void ExpectNear(const Matrix44& a, const Matrix44& b, float tolerance)
{
    // The running index splits into row and column, so 6 is row 1, column 2.
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(a.m[i / 4][i % 4], b.m[i / 4][i % 4], tolerance) << i / 4 << "," << i % 4;
}

Quat RandomQuat()
{
    const Vec3 axis = Vec3{ RandFloat(-1, 1), RandFloat(-1, 1), RandFloat(-1, 1) }.Normalized();
    return QuatFromAxisAngle(axis, RandFloat(-3, 3));
}
}

TEST(Math, RotationsAgree)
{
    const Vec3 x = { 1, 0, 0 };
    const Vec3 z = { 0, 0, 1 };
    Matrix44 matrix;
    MatrixFromQuat(&matrix, QuatFromAxisAngle(z, HalfPi));
    ExpectNear(matrix.TransformDirection(x), { 0, 1, 0 });
    Matrix44 same = MatrixIdentity;
    MatrixSetRotationZ(&same, HalfPi);
    ExpectNear(same, matrix, 1e-6f);
    MatrixRotationX(&same, HalfPi);
    ExpectNear(same.TransformDirection({ 0, 1, 0 }), z);

    Vec3 v = x;
    // This function turns the other way: with the same axis and angle the matrix above takes x to
    // +y, while this takes it to -y.
    Vec3::RotateAroundAxis(z, &v, HalfPi);
    ExpectNear(v, { 0, -1, 0 });

    const Quat first = QuatFromAxisAngle(x, 0.5f);
    const Quat second = QuatFromAxisAngle(z, 1.1f);
    Matrix44 firstMatrix;
    Matrix44 secondMatrix;
    MatrixFromQuat(&firstMatrix, first);
    MatrixFromQuat(&secondMatrix, second);
    // The turns are about different axes, so swapped factors would give another rotation and fail
    // here.
    MatrixFromQuat(&matrix, QuatMultiply(first, second));
    ExpectNear(matrix, firstMatrix * secondMatrix, 1e-6f);
}

TEST(Math, RotatesBetweenDirectionsThatHardlyDiffer)
{
    for (int i = 0; i < 100; ++i)
    {
        const Vec3 from = Vec3{ std::sin(i * 0.1f), 0.3f, std::cos(i * 0.1f) }.Normalized();
        // The directions end up at most about 0.0002 apart. The cosine of that angle is within
        // 2e-8 of 1, closer than the next float below 1, so an angle taken from the dot product
        // would be lost.
        const Vec3 to = (from + Vec3{ 0.0002f, 0, 0 }).Normalized();
        Matrix44 matrix;
        MatrixRotationBetween(&matrix, from, to);
        EXPECT_LT((matrix.TransformDirection(from) - to).Length(), 0.001f) << i;
    }
}

TEST(Math, QuatFromMatrixUndoesMatrixFromQuat)
{
    // No turn, a half turn about each axis, and a turn whose two largest components are equal. In
    // all but the first w is zero or small, so the result cannot be had by dividing by w.
    const Quat cases[] = {
        { 0, 0, 0, 1 }, { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { .1f, .7f, .7f, .1f }
    };
    for (const Quat& c : cases)
    {
        Matrix44 matrix;
        MatrixFromQuat(&matrix, c);
        Quat q;
        QuatFromMatrix(matrix, &q);
        // A quaternion and its negative describe the same rotation, but their dot product is -1.
        // Asking for +1 therefore fixes the sign too, even for half turns, where w is 0 and gives
        // no hint.
        EXPECT_NEAR(q.x * c.x + q.y * c.y + q.z * c.z + q.w * c.w, 1, 1e-5f)
            << c.x << " " << c.y << " " << c.z;
    }
}

TEST(Math, SlerpTakesTheShorterArc)
{
    const Quat from = QuatFromAxisAngle({ 0, 0, 1 }, 0.2f);
    const Quat to = QuatFromAxisAngle({ 0, 0, 1 }, 1.2f);
    Quat q;
    // The second argument is the start and the first the target. The target is negated, which
    // leaves its rotation alone but would send a plain blend the long way round. A quarter of the
    // way from 0.2 to 1.2 is 0.2 + 0.25 * 1.0 = 0.45, read back as twice the half angle.
    QuatSlerp({ -to.x, -to.y, -to.z, -to.w }, from, &q, 0.25f);
    EXPECT_NEAR(2 * std::atan2(q.z, q.w), 0.45f, 1e-5f);
    // Both ends are the same rotation with opposite signs. Once the sign is flipped the angle
    // between them is zero, and so is its sine, which must not end up as a divisor.
    QuatSlerp({ -to.x, -to.y, -to.z, -to.w }, to, &q, 0.3f);
    EXPECT_NEAR(q.z, to.z, 1e-6f);
}

TEST(Math, InvertsMatrices)
{
    Matrix44 matrix;
    MatrixFromQuatPos(&matrix, QuatFromAxisAngle({ 0.6f, 0, 0.8f }, 0.7f), { 3, 4, 5 });
    Matrix44 inverse;
    MatrixInvertOrthonormal(&inverse, matrix);
    ExpectNear(matrix * inverse, MatrixIdentity, 1e-5f);

    // The last column is not 0, 0, 0, 1, so the product below is no longer affine and needs the
    // general inverse instead of the orthonormal one.
    const Matrix44 projection = { { { 2, 0, 0, 0 }, { 0, 3, 0, 0 }, { 0, 0, 1.01f, 1 }, { 0, 0, -1, 0 } } };
    ASSERT_TRUE(MatrixInverse(&inverse, matrix * projection));
    ExpectNear(matrix * projection * inverse, MatrixIdentity, 1e-5f);

    // The second row of the next matrix is twice the first, so it has no inverse. MatrixInverse
    // must then return false and leave its output as it was.
    const Matrix44 before = inverse;
    EXPECT_FALSE(MatrixInverse(
        &inverse, Matrix44{ { { 1, 2, 0, 0 }, { 2, 4, 0, 0 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } }));
    EXPECT_EQ(inverse, before);
}

TEST(Math, KeyTracksBlendUnlessStepped)
{
    const KeyTrackKey keys[] = {
        { QuatIdentity, { 0, 0, 0 }, 0, 10, 0 },
        { QuatIdentity, { 8, 0, 0 }, 0, 20, 0 },
        { QuatIdentity, { 9, 0, 0 }, 0, 30, 1 },
    };
    // Time 0 to 1 spans all the gaps between keys. With three keys, 0.125 * 2 = 0.25 lies a
    // quarter into the first gap: x is 0.25 * 8 = 2 and the value 10 + 0.25 * 10 = 12.5. At 0.75
    // the sample is in the second gap, whose end key has the step flag, so the key before it
    // holds. A single key answers for whatever time is asked.
    const struct
    {
        int count;
        float t;
        float x;
        float value;
        bool stepped;
    } cases[] = {
        { 3, 0.125f, 2, 12.5f, false },
        { 3, 0.75f, 8, 20, true }, // holds until the next key is reached
        { 3, 1, 9, 30, false },
        { 1, 0.5f, 0, 10, false },
    };
    for (const auto& c : cases)
    {
        KeyTrackSample sample;
        SampleKeyTrack(&sample, keys, c.count, c.t);
        EXPECT_EQ(sample.m_position.x, c.x) << c.count << " " << c.t;
        EXPECT_EQ(sample.m_value, c.value) << c.count << " " << c.t;
        EXPECT_EQ(sample.m_stepped, c.stepped) << c.count << " " << c.t;
    }
}

TEST(Math, RandomNumbersReachBothEnds)
{
    EXPECT_EQ(RandInt(2, 5), 5); // the high end comes first
    bool seen[4] = {};
    // Both ends are included, so the four slots stand for 2 to 5. The odds that 200 even draws
    // miss a given slot are 0.75 to the 200th power, practically none.
    for (int i = 0; i < 200; ++i)
        seen[RandIntBetween(2, 5) - 2] = true;
    EXPECT_TRUE(seen[0] && seen[1] && seen[2] && seen[3]);
    // An off-by-one comparison would show only when the generator hits an extreme value, hence the
    // many draws.
    for (int i = 0; i < 100000; ++i)
    {
        EXPECT_FALSE(RandChance(0));
        EXPECT_TRUE(RandChance(1));
    }
}

TEST(Math, DecomposedMatricesComposeAgain)
{
    // Equal scales leave the stretch axes undetermined, zeros flatten the matrix, and the negative
    // one mirrors it.
    const Vec3 scales[] = { { 2, 2, 2 },  { 1, 1, 3 }, { 2, 5, 5 }, { 1, 2, 3 },
                            { -1, 1, 1 }, { 1, 2, 0 }, { 0, 0, 4 }, { 0, 0, 0 } };
    srand(1);
    for (const Vec3& scale : scales)
        for (int i = 0; i < 50; ++i)
        {
            // Stretched along turned axes, then rotated and moved.
            Matrix44 axes;
            MatrixFromQuat(&axes, RandomQuat());
            Matrix44 axesBack;
            MatrixTranspose(&axesBack, axes);
            Matrix44 stretch = MatrixIdentity;
            stretch.m[0][0] = scale.x;
            stretch.m[1][1] = scale.y;
            stretch.m[2][2] = scale.z;
            Matrix44 rotation;
            MatrixFromQuatPos(&rotation, RandomQuat(), { 7, 8, 9 });
            const Matrix44 matrix = axesBack * stretch * axes * rotation;

            AffineParts parts;
            // The parts are put together again and compared as a whole, because they need not
            // equal the ones used above. Mirroring one axis, for example, is the same as negating
            // all three and adding a half turn, so it can come back as a negative sign with a
            // different rotation.
            DecomposeMatrix(matrix, &parts);
            // The stretch axes can be renamed in 24 ways, the turns of a cube onto itself, without
            // changing the matrix. The nearest of these is at most 62.8 degrees from no turn, and
            // the cosine of half that is 0.854, hence the bound of 0.85 on w below.
            MatrixFromQuat(&axes, parts.m_stretchRotation);
            MatrixTranspose(&axesBack, axes);
            stretch.m[0][0] = parts.m_scale.x * parts.m_sign;
            stretch.m[1][1] = parts.m_scale.y * parts.m_sign;
            stretch.m[2][2] = parts.m_scale.z * parts.m_sign;
            MatrixFromQuatPos(&rotation, parts.m_rotation,
                              { parts.m_translation.x, parts.m_translation.y, parts.m_translation.z });
            ExpectNear(axesBack * stretch * axes * rotation, matrix, 2e-5f);
            if (scale.x * scale.y * scale.z != 0) // a flat matrix has no handedness
            {
                EXPECT_EQ(parts.m_sign < 0, scale.x < 0);
            }
            // No turn of the axes is further from none than half of a cube's symmetry.
            EXPECT_GT(parts.m_stretchRotation.w, 0.85f);
            // Stops at the first failing case and names it, instead of repeating the failure for
            // hundreds of matrices.
            ASSERT_FALSE(HasFailure()) << scale.x << " " << scale.y << " " << scale.z << " " << i;
        }

    AffineParts parts;
    // Already stretched along the coordinate axes, so the scales must keep their places and
    // neither rotation may turn anything.
    const Matrix44 stretched = { { { 2, 0, 0, 0 }, { 0, 3, 0, 0 }, { 0, 0, 4, 0 }, { 0, 0, 0, 1 } } };
    DecomposeMatrix(stretched, &parts);
    EXPECT_EQ(parts.m_scale.y, 3);
    EXPECT_NEAR(parts.m_stretchRotation.w, 1, 1e-6f);
    EXPECT_NEAR(parts.m_rotation.w, 1, 1e-6f);
}

TEST(Math, EulerAnglesComeBackFromTheirMatrix)
{
    // With y at a quarter turn, x and z turn about the same axis and only their difference
    // survives: 0.25 - 0.5 = -0.25. It is all reported as z, and x reads as 0.
    const struct
    {
        Vec3 angles;
        Vec3 read;
    } cases[] = {
        { { 0.1f, 0.2f, 0.3f }, { 0.1f, 0.2f, 0.3f } },
        { { -2, -1, 3 }, { -2, -1, 3 } },
        { { 0.5f, 1.57079637f, 0.25f }, { 0, 1.57079637f, -0.25f } }, // two turns about one axis
    };
    for (const auto& c : cases)
    {
        Matrix44 matrix = MatrixIdentity, x, y, z = MatrixIdentity;
        MatrixSetRotationXYZ(&matrix, c.angles.x, c.angles.y, c.angles.z);
        MatrixRotationX(&x, c.angles.x);
        MatrixRotationY(&y, c.angles.y);
        MatrixSetRotationZ(&z, c.angles.z);
        for (int row = 0; row < 3; ++row)
            EXPECT_LT(((x * y * z).GetRow(row) - matrix.GetRow(row)).Length(), 1e-6f);

        // This element is the sine of the y angle, apart from its sign. In the last case the
        // factor pushes it just beyond 1, where an unclamped arcsine would give NaN.
        matrix.m[0][2] *= 1.000001f; // as rows are after normalising
        Vec3 read;
        // The angles come out in the order z, x, y, although the setter takes them as x, y, z.
        MatrixGetRotationXYZ(matrix, &read.z, &read.x, &read.y);
        EXPECT_LT((read - c.read).Length(), 1e-5f);
    }
}

TEST(Math, PacksDirectionsIntoTwoBytes)
{
    // The first byte follows the turn about y, about 64 steps to a quarter: 255 for +x, 192 for
    // +z, 64 for -z. The second is 64 for a level direction. Input need not have unit length, and
    // the zero vector has a fixed result too.
    const struct
    {
        Vec3 direction;
        int first, second;
    } cases[] = {
        { { 0, 0, 1 }, 192, 64 }, { { 0, 0, -1 }, 64, 64 }, { { 3, 0, 0 }, 255, 64 }, { {}, 192, 127 }
    };
    for (const auto& c : cases)
    {
        std::uint8_t vertex[16] = {};
        PackVertexDirectionA(vertex, c.direction.x, c.direction.y, c.direction.z);
        // Written after A but before the checks, so B must leave bytes 14 and 15 alone.
        PackVertexDirectionB(vertex, 0, -1, 0);
        EXPECT_EQ(vertex[14], c.first);
        EXPECT_EQ(vertex[15], c.second);
        EXPECT_EQ(vertex[13], 1);
    }
}
