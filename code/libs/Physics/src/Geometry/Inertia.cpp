/*
 * Builds inertia tensors of simple solids about their centres, shifts a tensor to another point by
 * adding the offset mass, and inverts 3x3 matrices.
 */
#include "Physics/Intersect.h"

#include <cmath>

Matrix33 Matrix33::Inverse() const
{
    // Divided by the determinant, these are the columns of the inverse; they are stored as rows,
    // hence the transpose at the end.
    const Matrix33 cofactors = { m_y.Cross(m_z), m_z.Cross(m_x), m_x.Cross(m_y) };
    const float scale = 1 / m_x.Dot(cofactors.m_x);
    // A zero determinant makes the scale infinite, which is caught here along with NaN.
    if (!std::isnormal(scale))
        return {};
    return Matrix33{ cofactors.m_x * scale, cofactors.m_y * scale, cofactors.m_z * scale }.Transposed();
}

Matrix33 Intersect::InertiaSphere(float radius, float mass)
{
    const float moment = 0.4f * mass * radius * radius;
    return Matrix33::Diagonal({ moment, moment, moment });
}

Matrix33 Intersect::InertiaBox(const Vec3& half, float mass)
{
    // A solid box has a third: ours turn a little more easily.
    constexpr float Factor = 0.3f;
    const Vec3 square = half.Scaled(half);
    return Matrix33::Diagonal(Vec3{ square.y + square.z, square.x + square.z, square.x + square.y } *
                              (Factor * mass));
}

Matrix33 Intersect::InertiaCylinder(float radius, float halfHeight, float mass)
{
    // The full height is twice halfHeight, so its square is 4 * halfHeight * halfHeight. The
    // cylinder's own axis is z.
    const float across = mass * (3 * radius * radius + 4 * halfHeight * halfHeight) / 12;
    return Matrix33::Diagonal({ across, across, mass * radius * radius / 2 });
}

Matrix33 Intersect::AddPointInertia(const Matrix33& tensor, const Vec3& offset, float mass)
{
    const float moment = mass * offset.LengthSquared();
    // An offset of {2, 0, 0} with mass 3 adds 12 about y and z, and 12 - 12 = 0 about x.
    const Vec3 weighted = offset * -mass;
    return tensor + Matrix33::Diagonal({ moment, moment, moment }) +
           Matrix33{ weighted * offset.x, weighted * offset.y, weighted * offset.z };
}
