#pragma once

#include "Base/Math.h"

// Three rows: the axes of a frame, or a tensor. As with Matrix44, vectors are multiplied from the left.
struct Matrix33
{
    Vec3 m_x;
    Vec3 m_y;
    Vec3 m_z;

    static constexpr Matrix33 Diagonal(const Vec3& d)
    {
        return { { d.x, 0, 0 }, { 0, d.y, 0 }, { 0, 0, d.z } };
    }
    static constexpr Matrix33 AxesOf(const Matrix44& m) { return { m.GetRow(0), m.GetRow(1), m.GetRow(2) }; }

    constexpr const Vec3& operator[](int row) const { return row == 0 ? m_x : row == 1 ? m_y : m_z; }

    // Of a frame's axes: out of the frame, and into it.
    constexpr Vec3 Transform(const Vec3& v) const { return m_x * v.x + m_y * v.y + m_z * v.z; }
    constexpr Vec3 Project(const Vec3& v) const { return { m_x.Dot(v), m_y.Dot(v), m_z.Dot(v) }; }

    constexpr Matrix33 operator+(const Matrix33& m) const
    {
        return { m_x + m.m_x, m_y + m.m_y, m_z + m.m_z };
    }
    constexpr Matrix33 operator*(const Matrix33& m) const
    {
        return { m.Transform(m_x), m.Transform(m_y), m.Transform(m_z) };
    }
    constexpr Matrix33 Transposed() const
    {
        return { { m_x.x, m_y.x, m_z.x }, { m_x.y, m_y.y, m_z.y }, { m_x.z, m_y.z, m_z.z } };
    }
    // A tensor that is given in the frame of these axes, as seen from outside.
    constexpr Matrix33 Rotated(const Matrix33& axes) const { return axes.Transposed() * *this * axes; }

    // All zero when there is no inverse.
    Matrix33 Inverse() const;
};
inline constexpr Matrix33 Matrix33Identity = Matrix33::Diagonal({ 1, 1, 1 });
