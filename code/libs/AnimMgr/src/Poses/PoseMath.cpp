/*
 * Blends rotations four at a time, builds the rows of stretched bones, inverts affine matrices and
 * finds the turn between two directions. PoseQuatBlend goes through the header's BlendQuats, which
 * calls on BlendAlongArcs when some lane's rotations lie far apart; that takes its angles and
 * sines from the two series here. The two functions that can fail write their result only on
 * success.
 */
#include "AnimMgr/src/Poses/PoseMath.h"

#include <algorithm>
#include <cmath>

using namespace PoseMath;

// The series of sin(2 pi u), after the angles were folded into a quarter turn to either side of 0.
static inline Float4 FastSine(Float4 angles)
{
    constexpr float Series[] = { -0.012031586f, 0.10422916f, -0.7181223f, 3.8199525f, -15.094643f,
                                 42.058693f,    -76.70586f,  81.60525f,   -41.3417f,  6.2831855f };
    const Float4 turns = Abs(angles - Splat(Pi / 2)) * Splat(-1 / (2 * Pi));
    // Rounding drops whole turns. An angle of 0 gives -0.25 turns and u = 0; Pi / 2 gives 0 turns
    // and u = 0.25, the peak of the sine.
    const Float4 u = Abs(_mm_cvtepi32_ps(_mm_cvtps_epi32(turns)) - turns - Splat(0.5f)) - Splat(0.25f);
    const Float4 square = u * u;
    Float4 sum = Splat(0);
#pragma GCC unroll 16
    for (const float factor : Series)
        sum = sum * square + Splat(factor);
    return sum * u;
}

// Of cosines from 0 to 1, to the last digits of a float. No polynomial could follow the root near 1.
static inline Float4 FastArcCosine(Float4 cosines)
{
    constexpr float Factors[] = { -0.0012624911f, 0.0066700901f, -0.0170881256f, 0.0308918810f,
                                  -0.0501743046f, 0.0889789874f, -0.2145988016f, 1.5707963050f };
    Float4 sum = Splat(0);
#pragma GCC unroll 16
    for (const float factor : Factors)
        sum = sum * cosines + Splat(factor);
    return sum * _mm_sqrt_ps(Splat(1) - cosines);
}

FourQuats PoseMath::BlendAlongArcs(const FourQuats& from, const FourQuats& to, Float4 cosine, Float4 t)
{
    const Float4 angle = FastArcCosine(cosine);
    // The sine is 0 where two rotations coincide, so a lane may hold infinity or NaN here;
    // BlendQuats takes its straight blend for such lanes.
    const Float4 scale = Splat(1) / FastSine(angle);
    return from * (FastSine((Splat(1) - t) * angle) * scale) + to * (FastSine(t * angle) * scale);
}

Rows PoseMath::GetStretchedRows(const BoneLocal& local)
{
    Rows scaled = GetRotationRows(local.m_stretchRotation);
    scaled.x *= Splat(local.m_scale.x);
    scaled.y *= Splat(local.m_scale.y);
    scaled.z *= Splat(local.m_scale.z);
    // Vectors are rows, so the factors act from left to right: turn into the axes of the stretch,
    // scale along them, turn back, then rotate the bone.
    return GetRotationRows(Conjugate(local.m_stretchRotation)) * scaled * GetRotationRows(local.m_rotation);
}

bool PoseMath::InvertAffine(Matrix44* out, const Matrix44& matrix)
{
    const Vec3 x = matrix.GetRow(0), y = matrix.GetRow(1), z = matrix.GetRow(2);
    const float scale = 1 / x.Dot(y.Cross(z));
    if (!std::isfinite(scale))
        return false;
    Matrix44 inverse = MatrixIdentity;
    inverse.SetRow(0, y.Cross(z) * scale);
    inverse.SetRow(1, z.Cross(x) * scale);
    inverse.SetRow(2, x.Cross(y) * scale);
    // The cross products belong in the columns: x times the first is then the determinant times
    // scale, or 1, while y and z give 0.
    MatrixTranspose3x3(inverse, &inverse);
    inverse.SetTranslation(-inverse.TransformDirection(matrix.GetTranslation()));
    *out = inverse;
    return true;
}

bool PoseMath::GetTurn(Matrix44* out, Vec3 from, Vec3 to)
{
    constexpr float CosineOfLeastTurn = 0.99999845f;
    if (!(from.Normalize() > 0 && to.Normalize() > 0))
        return false;
    const float cosine = std::max(from.Dot(to), -1.0f);
    if (!(cosine < CosineOfLeastTurn))
        return false;
    // Nearly equal directions have returned above, so a tiny cross product can only mean opposite
    // ones.
    Vec3 axis = from.Cross(to);
    if (axis.LengthSquared() < 1e-10f) // opposite: any axis across them will do
        axis = from.Cross(std::fabs(from.x) < 0.5f ? Vec3{ 1, 0, 0 } : Vec3{ 0, 1, 0 });
    MatrixFromQuat(out, QuatFromAxisAngle(axis.Normalized(), std::acos(cosine)));
    return true;
}

// At t = 0 the result may be -a, the same rotation, as BlendQuats flips a towards b.
Quat PoseQuatBlend(const Quat& a, const Quat& b, float t)
{
    const Quat from[4] = { a, a, a, a };
    const Quat to[4] = { b, b, b, b };
    Quat blend[4];
    StoreFour(blend, BlendQuats(LoadFour(from), LoadFour(to), Splat(t)));
    return blend[0];
}
