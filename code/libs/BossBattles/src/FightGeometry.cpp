/*
 * Answers questions of space for the fights, by tests against static and dynamic obstacles, the
 * target's aim point and the navigation grid. IsCorridorClear is a row of parallel HasClearLine
 * tests. Where data is lacking there is a fallback: FLT_MAX for the distance, blocked for the box,
 * the point's own height for the ground.
 */
#include "BossBattles/FightGeometry.h"

#include "AI/TargetMgr.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysIntersect.h"

#include <algorithm>
#include <cfloat>

namespace
{
constexpr std::uint32_t Obstacles = PHYS_STATIC | PHYS_DYNAMIC;
}

float DistanceToTarget(const Vec3& point, const GDBHandle& target)
{
    Vec3 aimPoint;
    return TargetMgr::GetTargetAimPoint(&target, &aimPoint) ? Distance(point, aimPoint) : FLT_MAX;
}

bool HasClearLine(const Vec3& start, const Vec3& end, float* blockedDistance, float radius)
{
    RayQueryResult hit;
    const Vec3 way = end - start;
    if (!(radius > 0 ? PhysIntersect::ThickRayTest(&hit, start, way, CELL_ANY, Obstacles, {},
                                                   TRIANGLE_SKIP_NONE, radius)
                     : PhysIntersect::RayTest(&hit, start, way, CELL_ANY, Obstacles)))
        return true;
    // Measured from the obstacle to the end, not from the start.
    if (blockedDistance)
        *blockedDistance = Distance(hit.m_point, end);
    return false;
}

bool IsCorridorClear(const Vec3& from, const Vec3& to, float rayRadius, float halfWidth)
{
    Vec3 side = WorldUp.Cross(to - from);
    // The cross product is zero when the points coincide or one lies straight above the other.
    // There is no side to spread the rays to, and the corridor counts as blocked.
    if (side.IsZero())
        return false;
    side.Normalize();
    // Four rays for each unit of half width, at least one a side, and one in the middle. A half
    // width of 1.5 gives 6 a side, 13 in all, 0.25 apart.
    const int raysPerSide = std::max(1, static_cast<int>(halfWidth * 4));
    for (int i = -raysPerSide; i <= raysPerSide; ++i)
    {
        const Vec3 offset = side * (halfWidth * static_cast<float>(i) / static_cast<float>(raysPerSide));
        if (!HasClearLine(from + offset, to + offset, nullptr, rayRadius))
            return false;
    }
    return true;
}

bool IsBoxBlocked(const Vec3& from, const Vec3& to, float width, float height)
{
    VolumeQueryResult* const result = PhysIntersect::AllocVolumeResult();
    if (!result)
        return true;
    const Vec3 way = to - from;
    // The sizes are halved about the midpoint, so the box's third axis reaches just from one point
    // to the other.
    const bool isBlocked =
        PhysIntersect::BoxQueryType(result, Obstacles,
                                    { Lerp(from, to, 0.5f), Matrix33::AxesOf(MakeFrame(way.Normalized())),
                                      Vec3{ width, height, way.Length() } * 0.5f });
    PhysIntersect::FreeVolumeResult(result);
    return isBlocked;
}

float GroundHeightAt(const Vec3& point, int cell)
{
    const NavData* const grid = NavMgr::FindNavDataNear(point, cell);
    NavCell place;
    return grid && grid->WorldToCell(point, &place) ? grid->GetCellHeight(place) : point.y;
}
