#include "Physics/Intersect.h"

void Intersect::BoxCorners(const Matrix44& matrix, const Box& box, Vec3 out[8])
{
    for (int i = 0; i < 8; ++i)
    {
        const Vec3 side = { i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f };
        out[i] = matrix.TransformPoint(box.m_centre + box.m_half.Scaled(side));
    }
}

void Intersect::TransformAABB(const Matrix44& matrix, const Box& in, Box* out)
{
    // Along each axis of the world, the outermost corner is the one where all three edges add up.
    const Matrix33 reach = { matrix.GetRow(0).Abs(), matrix.GetRow(1).Abs(), matrix.GetRow(2).Abs() };
    *out = { matrix.TransformPoint(in.m_centre), reach.Transform(in.m_half.Abs()) };
}

OrientedBox Intersect::MakeOBB(const Matrix44& matrix, const Box& local)
{
    return { matrix.TransformPoint(local.m_centre), Matrix33::AxesOf(matrix), local.m_half };
}

Vec3 Intersect::ClosestPointOnAABB(const Box& box, const Vec3& point)
{
    return Vec3::Min(Vec3::Max(point, box.GetMin()), box.GetMax());
}
