/*
 * Takes the six planes of a view frustum from a matrix and sorts boxes and spheres against them as
 * inside, outside or crossing. Normals point outwards, so a positive distance lies beyond a plane,
 * and one tested plane with the whole shape beyond it settles the answer. The sphere test needs
 * normals of length 1, as FrustumFromMatrix makes them.
 */
#include "Physics/Intersect.h"

#include <cmath>

void Intersect::FrustumFromMatrix(const Matrix44& viewProjection, FrustumPlane planes[6])
{
    const auto column = [&](int c, int row) { return viewProjection.m[row][c]; };
    for (int i = 0; i < 6; ++i)
    {
        // The planes come in pairs for x, y and z: i = 2 keeps points with w + y >= 0, i = 3 those
        // with w - y >= 0.
        const float sign = i % 2 ? -1.0f : 1.0f;
        float p[4];
        for (int row = 0; row < 4; ++row)
            p[row] = column(3, row) + sign * column(i / 2, row);
        const float scale = -1 / std::sqrt(p[0] * p[0] + p[1] * p[1] + p[2] * p[2]);
        planes[i] = { { p[0] * scale, p[1] * scale, p[2] * scale }, p[3] * scale };
    }
}

FrustumResult Intersect::FrustumAABB(const FrustumPlane planes[6], const Box& box)
{
    constexpr std::uint8_t all[6] = { 1, 1, 1, 1, 1, 1 };
    return FrustumAABBMasked(planes, box, all);
}

FrustumResult Intersect::FrustumAABBMasked(const FrustumPlane planes[6], const Box& box,
                                           const std::uint8_t mask[6])
{
    FrustumResult result = FRUSTUM_INSIDE;
    for (int i = 0; i < 6; ++i)
    {
        // With planes left out, FRUSTUM_INSIDE speaks only for those that were tested.
        if (!mask[i])
            continue;
        const FrustumPlane& plane = planes[i];
        // Towards the corner that lies furthest inside.
        const Vec3 inward = { plane.m_normal.x >= 0 ? -box.m_half.x : box.m_half.x,
                              plane.m_normal.y >= 0 ? -box.m_half.y : box.m_half.y,
                              plane.m_normal.z >= 0 ? -box.m_half.z : box.m_half.z };
        if (plane.m_normal.Dot(box.m_centre + inward) + plane.m_distance > 0)
            return FRUSTUM_OUTSIDE;
        // For the plane x = 10 and a box from 7 to 11, the two corners give -3 and 1, so it
        // crosses.
        if (plane.m_normal.Dot(box.m_centre - inward) + plane.m_distance > 0)
            result = FRUSTUM_CROSSING;
    }
    return result;
}

FrustumResult Intersect::FrustumSphere(const FrustumPlane planes[6], const Vec3& centre, float radius)
{
    FrustumResult result = FRUSTUM_INSIDE;
    for (int i = 0; i < 6; ++i)
    {
        const float distance = planes[i].m_normal.Dot(centre) + planes[i].m_distance;
        if (radius < distance)
            return FRUSTUM_OUTSIDE;
        // Squaring drops the sign: with radius 2, a distance of -1 crosses while -3 stays inside.
        if (radius * radius >= distance * distance)
            result = FRUSTUM_CROSSING;
    }
    return result;
}
