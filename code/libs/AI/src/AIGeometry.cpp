#include "AI/AIGeometry.h"

#include <cmath>
#include <numbers>

static constexpr float ToRadians = std::numbers::pi_v<float> / 180;

bool IsWallNormal(const Vec3& normal, float tolerance)
{
    const float angle = std::acos(normal.y) / ToRadians;
    return angle > 90 - tolerance && angle < 90 + tolerance;
}

bool ArePointsInLine(const Vec3& a, const Vec3& b, const Vec3& c, float threshold)
{
    return (a - b).Normalized().Dot((c - b).Normalized()) > threshold;
}

void PlacePointOnSphere(const Vec3& centre, float radius, float angle1, float angle2, Vec3* out)
{
    const float yaw = angle1 * ToRadians;
    const float pitch = angle2 * ToRadians;
    const Vec3 direction = { std::cos(pitch) * std::sin(yaw), std::sin(pitch),
                             std::cos(pitch) * std::cos(yaw) };
    *out = centre + direction * radius;
}
