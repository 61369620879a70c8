#pragma once

#include "Physics/CollisionTypes.h"
#include "Physics/Intersect.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

// Slow and plain answers, found in other ways than the physics finds them.

using Corners = std::array<Vec3, 3>;

// Where the segment's two ends lie on different sides of the plane, and it passes inside all three edges.
inline std::optional<float> CrossFromFront(const Corners& t, const Vec3& start, const Vec3& delta)
{
    const Vec3 normal = (t[1] - t[0]).Cross(t[2] - t[0]);
    const float before = normal.Dot(start - t[0]);
    const float after = normal.Dot(start + delta - t[0]);
    if (before <= 0 || after > 0)
        return {};
    for (int i = 0; i < 3; ++i)
        if ((t[i] - start).Cross(t[(i + 1) % 3] - start).Dot(delta) > 0)
            return {};
    return before / (before - after);
}

inline float GetDistance(const Corners& t, const Vec3& point)
{
    const Vec3 normal = (t[1] - t[0]).Cross(t[2] - t[0]).Normalized();
    float toEdges = FLT_MAX;
    bool isAbove = true;
    for (int i = 0; i < 3; ++i)
    {
        const Vec3 edge = t[(i + 1) % 3] - t[i];
        const float along = std::clamp(edge.Dot(point - t[i]) / edge.LengthSquared(), 0.0f, 1.0f);
        toEdges = std::min(toEdges, Distance(t[i] + edge * along, point));
        isAbove &= edge.Cross(point - t[i]).Dot(normal) >= 0;
    }
    return isAbove ? std::fabs(normal.Dot(point - t[0])) : toEdges;
}

// Whether anything is left of the triangle when the box's six planes have cut it.
inline bool SurvivesClipping(const Corners& t, const OrientedBox& box)
{
    std::vector<Vec3> polygon(t.begin(), t.end());
    for (int plane = 0; plane < 6; ++plane)
    {
        const Vec3 outward = box.m_axes[plane / 2] * (plane % 2 ? 1 : -1);
        const auto getHeight = [&](const Vec3& v)
        { return outward.Dot(v - box.m_centre) - box.m_half[plane / 2]; };
        std::vector<Vec3> kept;
        for (std::size_t i = 0; i < polygon.size(); ++i)
        {
            const Vec3& a = polygon[i];
            const Vec3& b = polygon[(i + 1) % polygon.size()];
            if (getHeight(a) <= 0)
                kept.push_back(a);
            if ((getHeight(a) <= 0) != (getHeight(b) <= 0))
                kept.push_back(a + (b - a) * (getHeight(a) / (getHeight(a) - getHeight(b))));
        }
        polygon = kept;
    }
    return !polygon.empty();
}

// A sphere, box or cylinder, known only by its nearest point to any other.
struct Solid
{
    PrimShape m_shape;
    Vec3 m_dimensions;
    Matrix44 m_world;

    Vec3 GetNearest(const Vec3& point) const
    {
        Vec3 local = Matrix33::AxesOf(m_world).Project(point - m_world.GetTranslation());
        const auto limit = [](const Vec3& v, float length)
        { return v * std::min(1.0f, length / v.Length()); };
        if (m_shape == PRIM_SPHERE)
            local = limit(local, m_dimensions.x);
        else if (m_shape == PRIM_BOX)
            local = Vec3::Min(Vec3::Max(local, -m_dimensions), m_dimensions);
        else
            local = limit({ local.x, local.y, 0 }, m_dimensions.x) +
                    Vec3{ 0, 0, std::clamp(local.z, -m_dimensions.y, m_dimensions.y) };
        return m_world.TransformPoint(local);
    }
    float GetDistance(const Vec3& point) const { return Distance(GetNearest(point), point); }

    // Going to and fro between two convex shapes ends at their nearest points.
    float GetDistance(const Solid& other) const
    {
        Vec3 point = m_world.GetTranslation();
        for (int i = 0; i < 400; ++i)
            if (const Vec3 next = GetNearest(other.GetNearest(point));
                Distance(std::exchange(point, next), next) < 1e-6f)
                break;
        return other.GetDistance(point);
    }
};
