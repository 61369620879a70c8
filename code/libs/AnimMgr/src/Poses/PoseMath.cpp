#include "AnimMgr/src/Poses/PoseMath.h"

#include <algorithm>
#include <cmath>

using namespace PoseMath;

// The series of sin(2 pi u), after the angles were folded into a quarter turn to either side of 0.
static Float4 FastSine(Float4 angles)
{
    constexpr float Series[] = { -0.012031586f, 0.10422916f, -0.7181223f, 3.8199525f, -15.094643f,
                                 42.058693f,    -76.70586f,  81.60525f,   -41.3417f,  6.2831855f };
    const Float4 turns = Abs(angles - Splat(Pi / 2)) * Splat(-1 / (2 * Pi));
    const Float4 u = Abs(_mm_cvtepi32_ps(_mm_cvtps_epi32(turns)) - turns - Splat(0.5f)) - Splat(0.25f);
    const Float4 square = u * u;
    Float4 sum = Splat(0);
    for (const float factor : Series)
        sum = sum * square + Splat(factor);
    return sum * u;
}

Float4 PoseMath::Slerp(Float4 a, Float4 b, float cosine, float t)
{
    const Float4 sines = FastSine(Float4{ 1 - t, t, 1, 1 } * Splat(std::acos(cosine)));
    return (Lane<0>(sines) * a + Lane<1>(sines) * b) / Lane<2>(sines);
}

Rows PoseMath::GetStretchedRows(const BoneLocal& local)
{
    Rows scaled = GetRotationRows(local.m_stretchRotation);
    scaled.x *= Splat(local.m_scale.x);
    scaled.y *= Splat(local.m_scale.y);
    scaled.z *= Splat(local.m_scale.z);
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
    Vec3 axis = from.Cross(to);
    if (axis.LengthSquared() < 1e-10f) // opposite: any axis across them will do
        axis = from.Cross(std::fabs(from.x) < 0.5f ? Vec3{ 1, 0, 0 } : Vec3{ 0, 1, 0 });
    MatrixFromQuat(out, QuatFromAxisAngle(axis.Normalized(), std::acos(cosine)));
    return true;
}

Quat PoseQuatBlend(const Quat& a, const Quat& b, float t)
{
    Quat blend;
    Store(&blend, BlendQuat(Load(a), Load(b), t));
    return blend;
}
