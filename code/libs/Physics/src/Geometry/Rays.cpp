/*
 * Tests one ray against a box, a sphere, a cylinder or a triangle and gives the hit as a multiple
 * of the direction passed in. Both box tests share one slab routine, and the cylinder test falls
 * back on the sphere test when the ray runs level with its caps. No test limits how far the ray
 * goes, and some give a negative distance, so the caller checks the range.
 */
#include "Physics/Intersect.h"

#include <algorithm>
#include <cmath>
#include <xmmintrin.h>

namespace
{
// How far beside a triangle, in its own coordinates, a ray still hits: no ray slips between neighbours.
constexpr float EdgeTolerance = 1e-5f;

// Against a box whose centre lies at the offset from the start. `entryAxis` stays for a start inside.
bool RaySlabs(const Vec3& offset, const Vec3& delta, const Vec3& half, float* t, int* entryAxis)
{
    // Starting just above 0 rejects a box behind the start, whose exit is negative, and gives a
    // start inside the box a tiny positive distance.
    float entry = FLT_MIN;
    float exit = FLT_MAX;
    for (int axis = 0; axis < 3; ++axis)
    {
        // Along an axis where the ray hardly moves there is nothing to divide by, so the start
        // must already lie between the two faces.
        if (!(std::fabs(delta[axis]) > FLT_EPSILON))
        {
            if (!(std::fabs(offset[axis]) <= half[axis]))
                return false;
            continue;
        }
        // With offset 5, half 1 and delta 2 the faces are met at 3 and 2, so this axis is entered
        // at 2 and left at 3.
        const float first = (offset[axis] + half[axis]) / delta[axis];
        const float second = (offset[axis] - half[axis]) / delta[axis];
        if (std::min(first, second) > entry)
        {
            entry = std::min(first, second);
            *entryAxis = axis;
        }
        exit = std::min(std::max(first, second), exit);
        if (!(entry <= exit))
            return false;
    }
    *t = entry;
    return true;
}

// Four vectors side by side.
struct Vec3x4
{
    __m128 x;
    __m128 y;
    __m128 z;

    static Vec3x4 Repeat(const Vec3& v) { return { _mm_set1_ps(v.x), _mm_set1_ps(v.y), _mm_set1_ps(v.z) }; }
    // Transposes the same corner of four triangles, so that lane i belongs to triangle i. All four
    // floats of each Vec4 are read, and w is dropped.
    static Vec3x4 Gather(const Vec4* const vertices[4][3], int corner)
    {
        const auto load = [&](int triangle) { return _mm_loadu_ps(&vertices[triangle][corner]->x); };
        __m128 x = load(0), y = load(1), z = load(2), w = load(3);
        _MM_TRANSPOSE4_PS(x, y, z, w);
        return { x, y, z };
    }
    Vec3x4 operator-(const Vec3x4& v) const { return { x - v.x, y - v.y, z - v.z }; }
    __m128 Dot(const Vec3x4& v) const { return x * v.x + y * v.y + z * v.z; }
    Vec3x4 Cross(const Vec3x4& v) const
    {
        return { y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x };
    }
};
}

bool Intersect::RayAABB(const Vec3& start, const Vec3& delta, const Box& box, float* t)
{
    int axis;
    return RaySlabs(box.m_centre - start, delta, box.m_half, t, &axis);
}

bool Intersect::RayOBB(const Vec3& start, const Vec3& direction, const OrientedBox& box, float* t,
                       Vec3* normal)
{
    const Vec3 local = box.m_axes.Project(direction);
    int axis = -1;
    if (!RaySlabs(box.m_axes.Project(box.m_centre - start), local, box.m_half, t, &axis))
        return false;
    // A ray moving along the positive axis enters through the negative face. Without an entry axis
    // the start was inside, and the normal just opposes the ray.
    if (normal)
        *normal = axis < 0 ? -direction : local[axis] > 0 ? -box.m_axes[axis] : box.m_axes[axis];
    return true;
}

// Needs a unit direction. A sphere of radius 1 whose centre is 5 ahead gives closest 5, half a
// chord of 1 and a distance of 4. A start inside gives a negative distance, as the entry lies
// behind it.
bool Intersect::RaySphere(const Vec3& start, const Vec3& direction, const Vec3& centre, float radius,
                          float* t, Vec3* normal)
{
    const Vec3 offset = centre - start;
    const float closest = offset.Dot(direction);
    const float halfChordSquare = radius * radius - (offset - direction * closest).LengthSquared();
    if (radius * radius < offset.LengthSquared() && (closest < 0 || halfChordSquare < 0))
        return false;
    *t = closest - std::sqrt(std::max(halfChordSquare, 0.0f));
    if (normal)
        *normal = (direction * *t - offset).Normalized();
    return true;
}

bool Intersect::RayCylinder(const Vec3& start, const Vec3& direction, const Cylinder& cylinder, float* t,
                            Vec3* normal)
{
    constexpr float Parallel = 1e-6f;
    const Vec3& axis = cylinder.m_axis;
    const float height = (start - cylinder.m_centre).Dot(axis);
    const float climb = direction.Dot(axis);
    const Vec3 radial = start - cylinder.m_centre - axis * height;
    const Vec3 across = direction - axis * climb;
    const float radiusSquare = cylinder.m_radius * cylinder.m_radius;
    const auto hit = [&](float where, const Vec3& facing)
    {
        *t = where;
        if (normal)
            *normal = facing;
        return true;
    };

    // Level with the caps only a circle around the axis is left to hit; radial is measured from
    // the axis, hence the centre at the origin.
    if (std::fabs(climb) <= Parallel)
    {
        float where;
        Vec3 outward;
        return std::fabs(height) <= cylinder.m_halfHeight &&
               RaySphere(radial, across, {}, cylinder.m_radius, &where, &outward) &&
               hit(where, radial.LengthSquared() < radiusSquare ? -outward : outward);
    }

    const auto [nearCap, farCap] =
        std::minmax({ (-cylinder.m_halfHeight - height) / climb, (cylinder.m_halfHeight - height) / climb });
    // Past this test farCap is at least 0 and at least nearCap, which std::clamp below needs of
    // its bounds.
    if (farCap < 0)
        return false;
    const float acrossSquare = across.LengthSquared();
    if (acrossSquare <= Parallel)
        return radial.LengthSquared() <= radiusSquare && hit(nearCap, -direction);

    const auto getDistanceSquare = [&](float where) { return (radial + across * where).LengthSquared(); };
    const float closest = -radial.Dot(across) / acrossSquare;
    if (getDistanceSquare(std::clamp(closest, std::max(nearCap, 0.0f), farCap)) > radiusSquare)
        return false;
    const float side =
        closest - std::sqrt(std::max(radiusSquare - getDistanceSquare(closest), 0.0f) / acrossSquare);
    // The later entry is the hit: with the near cap at 5 and the side at 3.3, the ray is already
    // within the radius when it reaches the cap.
    if (side <= nearCap)
        return hit(nearCap, climb > 0 ? -axis : axis);
    return hit(side, (radial + across * side).Normalized());
}

bool Intersect::RayTriangle(const Vec3& start, const Vec3& direction, const Vec3 vertices[3], float* t,
                            Vec3* normal)
{
    const Vec3 first = vertices[1] - vertices[0];
    const Vec3 second = vertices[2] - vertices[0];
    const Vec3 front = first.Cross(second);
    // Positive only when the ray runs against the front, so back faces, edge-on rays and triangles
    // without area go before the division.
    const float approach = -direction.Dot(front);
    if (!(approach > 0))
        return false;
    const Vec3 offset = start - vertices[0];
    const Vec3 swept = offset.Cross(direction);
    const float u = second.Dot(swept) / approach;
    const float v = -first.Dot(swept) / approach;
    if (!(u >= -EdgeTolerance && v >= -EdgeTolerance && u + v <= 1 + EdgeTolerance))
        return false;
    *t = offset.Dot(front) / approach;
    if (normal)
        *normal = front.Normalized();
    return true;
}

// Does the single test with one triangle per lane; bit i of the result marks a hit on triangle i.
// t is written for misses too, so it counts only where the bit is set.
int Intersect::RayTriangle4(const Vec3& start, const Vec3& direction, const Vec4* const vertices[4][3],
                            float t[4])
{
    const Vec3x4 origin = Vec3x4::Gather(vertices, 0);
    const Vec3x4 first = Vec3x4::Gather(vertices, 1) - origin;
    const Vec3x4 second = Vec3x4::Gather(vertices, 2) - origin;
    const Vec3x4 ray = Vec3x4::Repeat(direction);
    const Vec3x4 front = first.Cross(second);
    const __m128 approach = -ray.Dot(front);
    const Vec3x4 offset = Vec3x4::Repeat(start) - origin;
    const Vec3x4 swept = offset.Cross(ray);
    const __m128 u = second.Dot(swept) / approach;
    const __m128 v = -first.Dot(swept) / approach;
    _mm_storeu_ps(t, offset.Dot(front) / approach);

    const __m128 least = _mm_set1_ps(-EdgeTolerance);
    return _mm_movemask_ps(_mm_cmpgt_ps(approach, _mm_setzero_ps())) &
           _mm_movemask_ps(_mm_cmpge_ps(u, least)) & _mm_movemask_ps(_mm_cmpge_ps(v, least)) &
           _mm_movemask_ps(_mm_cmple_ps(u + v, _mm_set1_ps(1 + EdgeTolerance)));
}
