/*
 * Decides whether one mesh triangle touches a convex body, running the cheap heading and bounding
 * sphere tests ahead of the full convex test.
 */
#include "Physics/src/Contacts/MeshContacts.h"

#include <cmath>

bool MeshContactQuery::TestTriangle(const Triangle& triangle, const PolySoupBatch* frame,
                                    ConvexContact* out) const
{
    if (m_heading.Dot(triangle.m_normal) > 0 ||
        !Intersect::SphereTriangle(m_shape.m_centre, m_boundingRadius, triangle))
        return false;

    // With a zero front no direction is refused, since its dot product with each of them is 0.
    ConvexDirections directions = { m_horizontalOnly, m_horizontalOnly ? Vec3{} : triangle.m_normal };

    // The directions turn with a mesh, so that a turned wall pushes straight out; but sideways stays
    // sideways.
    constexpr float Upright = 0.9999f;
    // Declared out here because directions may point at it until the contact test has run.
    Matrix33 axes;
    if (frame)
    {
        const Matrix44& world = frame->m_world;
        axes = { world.GetRow(0).Normalized(), world.GetRow(1).Normalized(), world.GetRow(2).Normalized() };
        if (!m_horizontalOnly || std::fabs(axes.m_y.y) > Upright)
            directions.m_pAxes = &axes;
    }
    return ConvexContactTest(m_shape, ConvexShape::MakeTriangle(triangle.m_vertices), directions, out);
}
