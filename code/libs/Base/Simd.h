/*
 * Wraps SSE registers for vectors, quaternions and matrices: Load brings a value in, the helpers
 * work on all four lanes at once, and Store writes the result back. Loads and stores accept any
 * alignment.
 */
#pragma once

// Four floats at a time, for the loops that take most of a frame. All processors that can run the game have
// SSE2.

#include "Base/Math.h"

#include <emmintrin.h>

namespace Simd
{
using Float4 = __m128;

inline Float4 Splat(float value)
{
    return _mm_set1_ps(value);
}
inline Float4 Load(const Vec4& v)
{
    return _mm_loadu_ps(&v.x);
}
inline Float4 Load(const Quat& q)
{
    return _mm_loadu_ps(&q.x);
}
inline Float4 Load(const Vec3& v, float w = 0)
{
    return _mm_setr_ps(v.x, v.y, v.z, w);
}
inline void Store(Vec4* out, Float4 v)
{
    _mm_storeu_ps(&out->x, v);
}
inline void Store(Quat* out, Float4 v)
{
    _mm_storeu_ps(&out->x, v);
}

template<int X, int Y, int Z, int W>
Float4 Swizzle(Float4 v)
{
    // The macro takes the highest lane first, hence the reversed order: 1, 2, 0, 3 turns (a, b, c,
    // d) into (b, c, a, d).
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(W, Z, Y, X));
}
template<int I>
Float4 Lane(Float4 v)
{
    return Swizzle<I, I, I, I>(v);
}
inline Float4 Abs(Float4 v)
{
    // -0.0f has only the sign bit set, which is cleared here: -2 becomes 2.
    return _mm_andnot_ps(Splat(-0.0f), v);
}
inline Float4 Lerp(Float4 a, Float4 b, float t)
{
    return a + (b - a) * Splat(t);
}

struct Rows
{
    Float4 x, y, z, position;

    Float4 TransformDirection(Float4 v) const { return Lane<0>(v) * x + Lane<1>(v) * y + Lane<2>(v) * z; }
    Float4 TransformPoint(Float4 v) const { return TransformDirection(v) + position; }
    // Both are taken as affine.
    Rows operator*(const Rows& right) const
    {
        // Vectors are rows, so the product applies the left transform first, then `right`. Only
        // the position takes up the translation of `right`; directions must not move.
        return { right.TransformDirection(x), right.TransformDirection(y), right.TransformDirection(z),
                 right.TransformPoint(position) };
    }
};
inline Rows Load(const Matrix44& matrix)
{
    return { _mm_loadu_ps(matrix.m[0]), _mm_loadu_ps(matrix.m[1]), _mm_loadu_ps(matrix.m[2]),
             _mm_loadu_ps(matrix.m[3]) };
}
inline void Store(Matrix44* out, const Rows& rows)
{
    _mm_storeu_ps(out->m[0], rows.x);
    _mm_storeu_ps(out->m[1], rows.y);
    _mm_storeu_ps(out->m[2], rows.z);
    _mm_storeu_ps(out->m[3], rows.position);
}
}
