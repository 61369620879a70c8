#pragma once

#include "Base/Math.h"
#include "ceFrontEnd/CeObject.h"

namespace CeMath
{
// From a at 0 to b at 1.
inline float Blend(float a, float b, float t)
{
    return a + (b - a) * t;
}
inline Vec3 Blend(const Vec3& a, const Vec3& b, float t)
{
    return a + (b - a) * t;
}
Vec4 Blend(const Vec4& a, const Vec4& b, float t);
Quat Blend(const Quat& a, const Quat& b, float t);
CeTransform Blend(const CeTransform& a, const CeTransform& b, float t);

// About x, then y, then z, in radians.
Quat FromEuler(const Vec3& angles);
Vec3 ToEuler(const Quat& rotation);

Matrix44 ToMatrix(const CeTransform& transform);
CeTransform ToTransform(const Matrix44& matrix); // without its scale, shear and mirroring
Matrix44 Invert(const Matrix44& matrix);         // the identity for one without an inverse

// A time above the length, less as many lengths as bring it down to that.
float WrapTime(float time, float length);
}
