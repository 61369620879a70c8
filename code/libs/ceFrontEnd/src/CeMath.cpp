/*
 * Blends transforms, converts them between quaternions, Euler angles and matrices, and wraps a
 * time into a loop. A transform is blended as rotation and position apart, through the overloads
 * for each. Euler angles pass through a matrix both ways.
 */
#include "ceFrontEnd/CeMath.h"

#include <cmath>

Vec4 CeMath::Blend(const Vec4& a, const Vec4& b, float t)
{
    return { Blend(a.x, b.x, t), Blend(a.y, b.y, t), Blend(a.z, b.z, t), Blend(a.w, b.w, t) };
}

Quat CeMath::Blend(const Quat& a, const Quat& b, float t)
{
    Quat result;
    QuatSlerp(b, a, &result, t);
    return result;
}

CeTransform CeMath::Blend(const CeTransform& a, const CeTransform& b, float t)
{
    return { Blend(a.m_rotation, b.m_rotation, t), Blend(a.m_position, b.m_position, t) };
}

Quat CeMath::FromEuler(const Vec3& angles)
{
    Matrix44 matrix = MatrixIdentity;
    MatrixSetRotationXYZ(&matrix, angles.x, angles.y, angles.z);
    Quat rotation;
    QuatFromMatrix(matrix, &rotation);
    return rotation;
}

Vec3 CeMath::ToEuler(const Quat& rotation)
{
    Vec3 angles;
    MatrixGetRotationXYZ(ToMatrix({ rotation, {} }), &angles.z, &angles.x, &angles.y);
    return angles;
}

Matrix44 CeMath::ToMatrix(const CeTransform& transform)
{
    Matrix44 matrix;
    MatrixFromQuatPos(&matrix, transform.m_rotation, transform.m_position);
    return matrix;
}

CeTransform CeMath::ToTransform(const Matrix44& matrix)
{
    // The rows are rebuilt from the direction of row 2 and the plane it spans with row 1, so scale
    // and shear are dropped and the quaternion is taken from unit axes at right angles.
    const Vec3 forward = matrix.GetRow(2).Normalized();
    const Vec3 right = matrix.GetRow(1).Cross(forward).Normalized();
    Matrix44 frame = MatrixIdentity;
    frame.SetRow(0, right);
    frame.SetRow(1, forward.Cross(right));
    frame.SetRow(2, forward);

    CeTransform transform = { QuatIdentity, matrix.GetTranslation() };
    QuatFromMatrix(frame, &transform.m_rotation);
    return transform;
}

Matrix44 CeMath::Invert(const Matrix44& matrix)
{
    Matrix44 inverse = MatrixIdentity;
    MatrixInverse(&inverse, matrix);
    return inverse;
}

float CeMath::WrapTime(float time, float length)
{
    // The end itself is kept and not turned into 0: with length 4, a time of 4 stays 4, 9 gives 1
    // and 8 gives 4. The length must be above 0, as fmod by 0 gives no number.
    if (time <= length)
        return time;
    const float rest = std::fmod(time, length);
    return rest > 0 ? rest : length;
}
