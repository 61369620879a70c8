// Two convex shapes are apart when their shadows on some axis are: most tests here try the axes that can be.
#include "Physics/Intersect.h"

#include <algorithm>
#include <cmath>

namespace
{
// Half the length of the box's shadow. It grows with the length of the axis, as does the distance
// it is compared with, so the axis need not have length 1.
float GetExtent(const OrientedBox& box, const Vec3& axis)
{
    return box.m_axes.Project(axis).Abs().Dot(box.m_half);
}

// Along an axis of length 1.
float GetExtent(const Cylinder& cylinder, const Vec3& axis)
{
    // The cross product's length is the sine of the angle. At a cosine of 0.6, a half height of 5
    // and a radius of 2 reach 3 + 1.6 = 4.6.
    const float cosine = std::fabs(axis.Dot(cylinder.m_axis));
    return cosine * cylinder.m_halfHeight + axis.Cross(cylinder.m_axis).Length() * cylinder.m_radius;
}

Vec3 UnitOrZero(const Vec3& v)
{
    // Too short a vector becomes zero instead of being divided by almost nothing. As an axis it
    // then compares 0 > 0 and separates nothing.
    const float square = v.LengthSquared();
    return square > FLT_MIN ? v * (1 / std::sqrt(square)) : Vec3{};
}

// True when the axis separates them; an axis without a length does not.
bool CylinderBoxAxis(const Cylinder& cylinder, const Box& box, const Vec3& anyLength)
{
    const Vec3 axis = UnitOrZero(anyLength);
    return std::fabs(axis.Dot(box.m_centre - cylinder.m_centre)) >
           axis.Abs().Dot(box.m_half) + GetExtent(cylinder, axis);
}

// Of a box around the origin.
bool TriangleMeetsBox(const Vec3 (&vertices)[3], const Vec3& half)
{
    const auto separates = [&](const Vec3& axis)
    {
        // From a braced list, minmax returns copies, so low and high outlive the temporaries.
        const auto [low, high] =
            std::minmax({ axis.Dot(vertices[0]), axis.Dot(vertices[1]), axis.Dot(vertices[2]) });
        const float extent = axis.Abs().Dot(half);
        return low > extent || high < -extent;
    };
    // Thirteen axes can part a triangle and a box: the box's three, the triangle's normal, and
    // each edge crossed with each box axis. An edge parallel to a box axis gives a zero axis,
    // which separates nothing.
    const Vec3 edges[3] = { vertices[1] - vertices[0], vertices[2] - vertices[1], vertices[0] - vertices[2] };
    for (int i = 0; i < 3; ++i)
        if (separates(Matrix33Identity[i]))
            return false;
    if (separates(edges[0].Cross(edges[1])))
        return false;
    for (const Vec3& edge : edges)
        for (int i = 0; i < 3; ++i)
            if (separates(edge.Cross(Matrix33Identity[i])))
                return false;
    return true;
}
}

bool Intersect::AABBOverlap(const Box& a, const Box& b)
{
    // Strict, so boxes that merely touch do not overlap: half sizes of 1 at a distance of 2 give 2
    // < 2. OBBOverlap counts the same pair as overlapping.
    const Vec3 distance = (a.m_centre - b.m_centre).Abs();
    const Vec3 reach = a.m_half + b.m_half;
    return distance.x < reach.x && distance.y < reach.y && distance.z < reach.z;
}

bool Intersect::SphereAABB(const Vec3& centre, float radius, const Box& box)
{
    // The way from the nearest point of the box to the centre, zero along an axis where the centre
    // lies within the box. With half sizes of 1, a centre at {4, 5, 0} from the box's gives {3, 4,
    // 0}, so a radius of 5 just touches.
    const Vec3 beyond = Vec3::Max((centre - box.m_centre).Abs() - box.m_half, {});
    return beyond.LengthSquared() <= radius * radius;
}

bool Intersect::SphereOBB(const Vec3& centre, float radius, const OrientedBox& box)
{
    // In the box's own frame it is an axis-aligned box around the origin. The radius carries over
    // unchanged only because the axes have length 1 and are perpendicular.
    return SphereAABB(box.m_axes.Project(centre - box.m_centre), radius, { {}, box.m_half });
}

bool Intersect::OBBAABB(const OrientedBox& a, const Box& b)
{
    return OBBOverlap(a, { b.m_centre, Matrix33Identity, b.m_half });
}

bool Intersect::OBBOverlap(const OrientedBox& a, const OrientedBox& b)
{
    const Vec3 offset = b.m_centre - a.m_centre;
    const auto separates = [&](const Vec3& axis)
    { return std::fabs(axis.Dot(offset)) > GetExtent(a, axis) + GetExtent(b, axis); };
    for (int i = 0; i < 3; ++i)
        if (separates(a.m_axes[i]) || separates(b.m_axes[i]))
            return false;
    // Face axes alone miss boxes that pass each other edge to edge. Parallel edges give a zero
    // axis here, and the face axes decide for them.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (separates(a.m_axes[i].Cross(b.m_axes[j])))
                return false;
    return true;
}

bool Intersect::CylinderAABB(const Cylinder& cylinder, const Box& box)
{
    const Vec3 offset = box.m_centre - cylinder.m_centre;
    // Points from the cylinder's axis straight towards the box's centre. It is zero when that
    // centre lies on the axis, and the tests built on it then separate nothing.
    const Vec3 radial = UnitOrZero(offset - cylinder.m_axis * offset.Dot(cylinder.m_axis));
    const auto separates = [&](const Vec3& axis) { return CylinderBoxAxis(cylinder, box, axis); };
    if (separates(cylinder.m_axis) || separates(radial))
        return false;
    // A round side has no fixed set of edges, so the axis, the radial direction and their cross
    // product stand in for them. One separating axis proves a gap; true means that none of the
    // fourteen tried here found one.
    for (int i = 0; i < 3; ++i)
    {
        const Vec3& edge = Matrix33Identity[i];
        if (separates(edge) || separates(cylinder.m_axis.Cross(edge)) || separates(radial.Cross(edge)) ||
            separates(cylinder.m_axis.Cross(radial).Cross(edge)))
            return false;
    }
    return true;
}

bool Intersect::CylinderOBB(const Cylinder& cylinder, const OrientedBox& box)
{
    // Turning into the box's frame keeps lengths, so radius and half height stay as they are.
    const Cylinder local = { box.m_axes.Project(cylinder.m_centre - box.m_centre),
                             box.m_axes.Project(cylinder.m_axis), cylinder.m_radius, cylinder.m_halfHeight };
    return CylinderAABB(local, { {}, box.m_half });
}

bool Intersect::SphereCylinder(const Vec3& centre, float radius, const Cylinder& cylinder)
{
    const Vec3 offset = centre - cylinder.m_centre;
    const float along = offset.Dot(cylinder.m_axis);
    const Vec3 radial = offset - cylinder.m_axis * along;
    const float reach = cylinder.m_radius + radius;
    // Tests the cylinder's axis and the radial direction. What passes can still miss only past the
    // rim of an end.
    if (std::fabs(along) - radius > cylinder.m_halfHeight || radial.LengthSquared() > reach * reach)
        return false;
    // On the axis there is no radial direction to find a rim point with, and the end test above
    // has already settled it.
    if (radial.LengthSquared() < FLT_MIN)
        return true;

    // The rim point nearest to the sphere's centre, relative to the cylinder's centre. With radii
    // and half height 1 and the sphere 1.8 along and 1.8 out, the rim is at (1, 1): the projection
    // 2.55 exceeds 1 + 1.41, so they are apart, though both tests above passed.
    const Vec3 rim = UnitOrZero(radial) * cylinder.m_radius +
                     cylinder.m_axis * std::copysign(cylinder.m_halfHeight, along);
    const Vec3 axis = UnitOrZero(offset - rim);
    return std::fabs(offset.Dot(axis)) <= radius + GetExtent(cylinder, axis);
}

bool Intersect::SphereTriangle(const Vec3& centre, float radius, const Triangle& triangle)
{
    const float square = radius * radius;
    // Signed height above the plane, whose points satisfy normal.Dot(p) == m_distance.
    const float height = triangle.m_normal.Dot(centre) - triangle.m_distance;
    if (height * height > square)
        return false;
    for (int i = 0; i < 3; ++i)
    {
        const Vec3 offset = centre - triangle.m_vertices[i];
        // Clamping to the edge covers the corners too. It needs m_edges of length 1, so that along
        // is a true distance.
        const float along = std::clamp(offset.Dot(triangle.m_edges[i]), 0.0f, triangle.m_edgeLengths[i]);
        if ((offset - triangle.m_edges[i] * along).LengthSquared() <= square)
            return true;
    }

    // Seen along the axis that the triangle faces most.
    const Vec3 facing = triangle.m_normal.Abs();
    // Dropping the largest component of the normal keeps the flattened triangle from collapsing to
    // a line. A normal of {0, 0.6, 0.8} drops z and keeps x and y.
    const int dropped = facing.x > facing.y ? (facing.x > facing.z ? 0 : 2) : (facing.y > facing.z ? 1 : 2);
    const Vec3 points[4] = { centre - triangle.m_normal * height, triangle.m_vertices[0],
                             triangle.m_vertices[1], triangle.m_vertices[2] };
    float flat[4][2];
    for (int i = 0; i < 4; ++i)
    {
        flat[i][0] = points[i][(dropped + 1) % 3];
        flat[i][1] = points[i][(dropped + 2) % 3];
    }
    return PointInTriangle2D(flat[0], flat[1], flat[2], flat[3]);
}

bool Intersect::PointInTriangle2D(const float point[2], const float a[2], const float b[2], const float c[2])
{
    constexpr float SmallestArea = 1e-6f;
    const auto getArea = [](const float* p, const float* q, const float* r)
    { return (q[0] - p[0]) * (r[1] - p[1]) - (q[1] - p[1]) * (r[0] - p[0]); };
    // Twice the signed area, negative for clockwise corners. A sliver has no dependable sign, so
    // its bounding rectangle decides instead.
    const float area = getArea(a, b, c);
    if (std::fabs(area) <= SmallestArea)
    {
        const auto inRange = [&](int i) {
            return point[i] >= std::min({ a[i], b[i], c[i] }) && point[i] <= std::max({ a[i], b[i], c[i] });
        };
        return inRange(0) && inRange(1);
    }
    // The sign lets either winding pass, which matters as flattening can reverse it. For (0, 0),
    // (4, 0), (0, 4) and the point (1, 1) the parts are 4, 8 and 4, none negative; a point on an
    // edge gives 0 and counts as inside.
    const float sign = std::copysign(1.0f, area);
    return sign * getArea(a, b, point) >= 0 && sign * getArea(b, c, point) >= 0 &&
           sign * getArea(c, a, point) >= 0;
}

bool Intersect::TriangleAABB(const Triangle& triangle, const Box& box)
{
    // TriangleMeetsBox expects the box around the origin, so the triangle is moved instead.
    const auto local = [&](int i) { return triangle.m_vertices[i] - box.m_centre; };
    return TriangleMeetsBox({ local(0), local(1), local(2) }, box.m_half);
}

bool Intersect::TriangleOBB(const Triangle& triangle, const OrientedBox& box)
{
    // Also turned into the box's frame, where the box's axes are the unit axes that the test uses.
    const auto local = [&](int i) { return box.m_axes.Project(triangle.m_vertices[i] - box.m_centre); };
    return TriangleMeetsBox({ local(0), local(1), local(2) }, box.m_half);
}
