/*
 * Finds the point of a convex shape that lies farthest along a direction, with one function per
 * shape. A caller asks GetSupportFunction once for the shape and then calls what it returns, which
 * is null for a shape without a function here.
 */
#include "Physics/src/Geometry/Convex.h"

#include <cmath>

namespace
{
// Without a branch: nobody can foretell the signs.
float Towards(float direction, float extent)
{
    return std::copysign(extent, direction + 0.0f); // the sum makes 0 of -0
}

// The direction must have unit length, or the point leaves the surface.
Vec3 SupportSphere(const ConvexShape& sphere, const Vec3& direction)
{
    return sphere.m_centre + direction * sphere.m_pDimensions[0];
}

Vec3 SupportBox(const ConvexShape& box, const Vec3& direction)
{
    const Vec3 local = box.m_axes.Project(direction);
    const float* const half = box.m_pDimensions;
    const Vec3 corner =
        box.m_centre + box.m_axes.Transform({ Towards(local.x, half[0]), Towards(local.y, half[1]),
                                              Towards(local.z, half[2]) });
    // Covers the box and its copy moved back by m_motion: the copy reaches farther when the
    // direction opposes the motion.
    return direction.Dot(box.m_motion) < 0 ? corner - box.m_motion : corner;
}

Vec3 SupportCylinder(const ConvexShape& cylinder, const Vec3& direction)
{
    constexpr float AlongAxis = 0.0001f;
    const Vec3 local = cylinder.m_axes.Project(direction);
    const float radius = cylinder.m_pDimensions[0];
    const float across = std::sqrt(local.x * local.x + local.y * local.y);
    // Close to the axis every rim point is about as far, and dividing by across would fail, so a
    // fixed one serves.
    Vec3 rim = across < AlongAxis ? Vec3{ radius, 0, 0 } : local * (radius / across);
    rim.z = Towards(local.z, cylinder.m_pDimensions[1]);
    return cylinder.m_centre + cylinder.m_axes.Transform(rim);
}

Vec3 SupportTriangle(const ConvexShape& triangle, const Vec3& direction)
{
    // The dimensions of a triangle are its three vertices in a row, used without centre or axes.
    const Vec3* const vertices = reinterpret_cast<const Vec3*>(triangle.m_pDimensions);
    const Vec3 reach = { vertices[0].Dot(direction), vertices[1].Dot(direction), vertices[2].Dot(direction) };
    if (reach.z >= reach.x && reach.z >= reach.y)
        return vertices[2];
    return reach.y >= reach.x ? vertices[1] : vertices[0];
}
}

SupportFunction GetSupportFunction(PrimShape shape)
{
    switch (shape)
    {
    case PRIM_SPHERE:
        return SupportSphere;
    case PRIM_BOX:
        return SupportBox;
    case PRIM_CYLINDER:
        return SupportCylinder;
    case PRIM_TRIANGLE:
        return SupportTriangle;
    }
    return nullptr;
}
