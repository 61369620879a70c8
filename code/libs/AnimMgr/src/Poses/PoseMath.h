#pragma once

// The arithmetic that runs for every bone, four numbers at a time.

#include "AnimMgr/AnimOutput.h"
#include "Base/Simd.h"

namespace PoseMath
{
using namespace Simd;

// Four rotations, a component in each vector: together they cost no more than one would.
struct FourQuats
{
    Float4 x, y, z, w;

    FourQuats operator+(const FourQuats& q) const { return { x + q.x, y + q.y, z + q.z, w + q.w }; }
    FourQuats operator-(const FourQuats& q) const { return { x - q.x, y - q.y, z - q.z, w - q.w }; }
    FourQuats operator*(Float4 factors) const
    {
        return { x * factors, y * factors, z * factors, w * factors };
    }
    Float4 Dot(const FourQuats& q) const { return (x * q.x + y * q.y) + (z * q.z + w * q.w); }
};
inline FourQuats Select(Float4 mask, const FourQuats& chosen, const FourQuats& other)
{
    const auto select = [mask](Float4 a, Float4 b)
    { return _mm_or_ps(_mm_and_ps(mask, a), _mm_andnot_ps(mask, b)); };
    return { select(chosen.x, other.x), select(chosen.y, other.y), select(chosen.z, other.z),
             select(chosen.w, other.w) };
}
inline FourQuats LoadFour(const Quat (&quats)[4])
{
    FourQuats four = { Load(quats[0]), Load(quats[1]), Load(quats[2]), Load(quats[3]) };
    _MM_TRANSPOSE4_PS(four.x, four.y, four.z, four.w);
    return four;
}
inline void StoreFour(Quat (&out)[4], FourQuats four)
{
    _MM_TRANSPOSE4_PS(four.x, four.y, four.z, four.w);
    Store(&out[0], four.x);
    Store(&out[1], four.y);
    Store(&out[2], four.z);
    Store(&out[3], four.w);
}

// For rotations that lie 10 degrees or more apart. The cosine is that of half the angle.
FourQuats BlendAlongArcs(const FourQuats& from, const FourQuats& to, Float4 cosine, Float4 t);

// Each as PoseQuatBlend does. Always inline: to pass the eight vectors costs as much as the work on them.
[[gnu::always_inline]] inline FourQuats BlendQuats(const FourQuats& from, const FourQuats& to, Float4 t)
{
    constexpr float Cosine5Degrees = 0.9961947f;
    const Float4 dot = from.Dot(to);
    const Float4 sign = _mm_or_ps(_mm_and_ps(dot, Splat(-0.0f)), Splat(1));
    const FourQuats start = from * sign; // from here the arc is the shorter one
    const FourQuats line = start + (to - start) * t;
    const FourQuats blend = line * (Splat(1) / _mm_sqrt_ps(line.Dot(line)));

    const Float4 cosine = dot * sign;
    const Float4 isFar = _mm_cmple_ps(cosine, Splat(Cosine5Degrees));
    return _mm_movemask_ps(isFar) == 0 ? blend : Select(isFar, BlendAlongArcs(start, to, cosine, t), blend);
}

inline Rows GetRotationRows(const Quat& rotation)
{
    const Float4 q = Load(rotation);
    const Float4 twice = q + q;
    const Float4 a = Lane<0>(q) * twice; // xx, xy, xz, xw, each doubled
    const Float4 b = Lane<1>(q) * twice;
    const Float4 c = Lane<2>(q) * twice;
    return {
        Float4{ 1, 0, 0, 0 } + Swizzle<1, 0, 3, 2>(b) * Float4{ -1, 1, -1, 0 } +
            Swizzle<2, 3, 0, 1>(c) * Float4{ -1, 1, 1, 0 },
        Float4{ 0, 1, 0, 0 } + Swizzle<1, 0, 3, 2>(a) * Float4{ 1, -1, 1, 0 } +
            Swizzle<3, 2, 1, 0>(c) * Float4{ -1, -1, 1, 0 },
        Float4{ 0, 0, 1, 0 } + Swizzle<2, 3, 0, 1>(a) * Float4{ 1, -1, -1, 0 } +
            Swizzle<3, 2, 1, 0>(b) * Float4{ 1, 1, -1, 0 },
        Float4{ 0, 0, 0, 1 },
    };
}

Rows GetStretchedRows(const BoneLocal& local);

// Stretch and rotation of a bone, without its translation.
inline Rows GetLocalRows(const BoneLocal& local)
{
    const bool unscaled = (_mm_movemask_ps(_mm_cmpneq_ps(Load(local.m_scale), Splat(1))) & 7) == 0;
    return unscaled ? GetRotationRows(local.m_rotation) : GetStretchedRows(local);
}

// The Hamilton product: the rotation b, then a.
inline Quat operator*(const Quat& a, const Quat& b)
{
    return QuatMultiply(b, a);
}
inline Quat Conjugate(const Quat& q)
{
    return { -q.x, -q.y, -q.z, q.w };
}
inline Vec3 Rotate(const Quat& q, const Vec3& v)
{
    const Vec3 axis = { q.x, q.y, q.z };
    return v + axis.Cross(axis.Cross(v) + v * q.w) * 2;
}

// Of a matrix whose fourth column counts as (0, 0, 0, 1). False, and out untouched, when there is none.
bool InvertAffine(Matrix44* out, const Matrix44& matrix);
// The rotation that takes one direction onto another. False when either is zero, or when they are less than a
// tenth of a degree apart.
bool GetTurn(Matrix44* out, Vec3 from, Vec3 to);
}
