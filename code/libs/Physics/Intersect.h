#pragma once

#include "Base/Math.h"
#include "Physics/Matrix33.h"

#include <cfloat>
#include <cstdint>

// Along the axes of the world.
struct Box
{
    Vec3 m_centre;
    Vec3 m_half;

    static constexpr Box FromCorners(const Vec3& low, const Vec3& high)
    {
        const Vec3 half = (high - low) * 0.5f;
        return { low + half, half };
    }
    constexpr Vec3 GetMin() const { return m_centre - m_half; }
    constexpr Vec3 GetMax() const { return m_centre + m_half; }
};

// A box by its corners, which grows around what is added to it.
struct Bounds
{
    Vec3 m_min = { FLT_MAX, FLT_MAX, FLT_MAX };
    Vec3 m_max = { -FLT_MAX, -FLT_MAX, -FLT_MAX };

    constexpr void Add(const Vec3& point) { *this = { Vec3::Min(m_min, point), Vec3::Max(m_max, point) }; }
    constexpr void Add(const Box& box)
    {
        Add(box.GetMin());
        Add(box.GetMax());
    }
    constexpr bool IsEmpty() const { return m_min.x > m_max.x; }
    constexpr bool Contains(const Bounds& inner) const
    {
        return Vec3::Min(inner.m_min, m_min) == m_min && Vec3::Max(inner.m_max, m_max) == m_max;
    }
    constexpr Box GetBox() const { return IsEmpty() ? Box{} : Box::FromCorners(m_min, m_max); }
};

struct OrientedBox
{
    Vec3 m_centre;
    Matrix33 m_axes; // of length 1
    Vec3 m_half;
};

struct Cylinder
{
    Vec3 m_centre;
    Vec3 m_axis; // of length 1
    float m_radius;
    float m_halfHeight;
};

// Made by PolySoup::MakeTriangle.
struct Triangle
{
    Vec3 m_vertices[3];
    Vec3 m_edges[3]; // of length 1, from each vertex to the next
    float m_edgeLengths[3];
    Vec3 m_normal;    // along (v1 - v0) x (v2 - v0)
    float m_distance; // normal . v0
};

struct FrustumPlane
{
    Vec3 m_normal;    // out of the frustum
    float m_distance; // a point p is outside when normal . p + distance is above 0
};

enum FrustumResult : std::int32_t
{
    FRUSTUM_INSIDE = 0,
    FRUSTUM_OUTSIDE = 1,
    FRUSTUM_CROSSING = 2,
};

// Geometric tests. They keep no state: any thread may call.
class Intersect
{
public:
    // The planes are left, right, bottom, top, near and far.
    static void FrustumFromMatrix(const Matrix44& viewProjection, FrustumPlane planes[6]);
    static FrustumResult FrustumAABB(const FrustumPlane planes[6], const Box& box);
    // Against the planes whose byte is set.
    static FrustumResult FrustumAABBMasked(const FrustumPlane planes[6], const Box& box,
                                           const std::uint8_t mask[6]);
    static FrustumResult FrustumSphere(const FrustumPlane planes[6], const Vec3& centre, float radius);

    static void BoxCorners(const Matrix44& matrix, const Box& box, Vec3 out[8]);
    // The box around the transformed box.
    static void TransformAABB(const Matrix44& matrix, const Box& in, Box* out);
    static OrientedBox MakeOBB(const Matrix44& matrix, const Box& local);
    static Vec3 ClosestPointOnAABB(const Box& box, const Vec3& point);

    // Whether two shapes overlap. Those that only touch do, except in the first test.
    static bool AABBOverlap(const Box& a, const Box& b);
    static bool SphereAABB(const Vec3& centre, float radius, const Box& box);
    static bool SphereOBB(const Vec3& centre, float radius, const OrientedBox& box);
    static bool OBBAABB(const OrientedBox& a, const Box& b);
    static bool OBBOverlap(const OrientedBox& a, const OrientedBox& b);
    // These three may also say yes where a shape lies just beside the cylinder's rim.
    static bool CylinderAABB(const Cylinder& cylinder, const Box& box);
    static bool CylinderOBB(const Cylinder& cylinder, const OrientedBox& box);
    static bool SphereCylinder(const Vec3& centre, float radius, const Cylinder& cylinder);
    static bool SphereTriangle(const Vec3& centre, float radius, const Triangle& triangle);
    static bool TriangleAABB(const Triangle& triangle, const Box& box);
    static bool TriangleOBB(const Triangle& triangle, const OrientedBox& box);
    static bool PointInTriangle2D(const float point[2], const float a[2], const float b[2], const float c[2]);

    // Rays have no end. A hit lies at start + direction * t; a miss leaves the outputs untouched. From
    // inside, a box is hit at a t just above 0, a sphere or cylinder at one below 0.
    static bool RayAABB(const Vec3& start, const Vec3& delta, const Box& box, float* t);
    // These three want a direction of length 1.
    static bool RayOBB(const Vec3& start, const Vec3& direction, const OrientedBox& box, float* t,
                       Vec3* normal = nullptr);
    static bool RaySphere(const Vec3& start, const Vec3& direction, const Vec3& centre, float radius,
                          float* t, Vec3* normal = nullptr);
    static bool RayCylinder(const Vec3& start, const Vec3& direction, const Cylinder& cylinder, float* t,
                            Vec3* normal = nullptr);
    // The front only, but also behind the start.
    static bool RayTriangle(const Vec3& start, const Vec3& direction, const Vec3 vertices[3], float* t,
                            Vec3* normal = nullptr);
    // The same against four triangles at once: bit i of the result tells whether t[i] is a hit.
    static int RayTriangle4(const Vec3& start, const Vec3& direction, const Vec4* const vertices[4][3],
                            float t[4]);

    // Inertia tensors about the centre. A cylinder lies along z.
    static Matrix33 InertiaSphere(float radius, float mass);
    static Matrix33 InertiaBox(const Vec3& half, float mass);
    static Matrix33 InertiaCylinder(float radius, float halfHeight, float mass);
    static Matrix33 AddPointInertia(const Matrix33& tensor, const Vec3& offset, float mass);
};
