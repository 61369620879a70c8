#pragma once

#include "Base/Math.h"

#include <cstdint>

struct Box
{
    Vec3 m_centre;
    Vec3 m_half;
};

struct FrustumPlane
{
    Vec3 m_normal; // out of the frustum
    float m_unused;
    float m_distance; // a point p is outside when normal . p + distance is above 0
};

enum FrustumResult : std::int32_t
{
    FRUSTUM_INSIDE = 0,
    FRUSTUM_OUTSIDE = 1,
    FRUSTUM_CROSSING = 2,
};

class Intersect
{
public:
    static void FrustumFromMatrix(const Matrix44& viewProjection, FrustumPlane planes[6]);
    static FrustumResult FrustumAABB(const FrustumPlane planes[6], const Box& box);
    // Against the planes whose byte is set.
    static FrustumResult FrustumAABBMasked(const FrustumPlane planes[6], const Box& box,
                                           const std::uint8_t mask[6]);
    static FrustumResult FrustumSphere(const FrustumPlane planes[6], const Vec3& centre, float radius);

    // The box around the transformed box.
    static void TransformAABB(const Matrix44& matrix, const Box& in, Box* out);
};
