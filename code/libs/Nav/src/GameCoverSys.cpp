/*
 * Finds walls that give cover by casting rays from a base point. FindCoverAtHeight tries a list of
 * directions; for each, ProbeWall looks for a flat upright wall, and ProbeHighCover looks again
 * higher up to tell low cover from high. The nearest low wall is turned into a point by
 * FillCoverPoint. Apart from the settings, callbacks and trace lists it shares with
 * GameCoverCreation, the code keeps no state, and results travel in a CoverWall that the caller
 * clears first.
 */
#include "Nav/GameCoverCreation.h"

#include "Physics/PolySoup.h"

#include <cfloat>
#include <cmath>

namespace
{
// Allows directions to differ by about 26 degrees.
constexpr float AlignedCosine = 0.9f;

struct RayHit
{
    bool m_found;
    Vec3 m_point;
    Vec3 m_normal;
};

// `ray` carries the reach as well as the direction: nothing beyond its end is found.
RayHit CastRay(const GameCoverCreationContext& context, const Vec3& origin, const Vec3& ray)
{
    RayHit hit = {};
    hit.m_found = g_coverCallbacks.m_pfnRayCast(context, origin, ray, &hit.m_normal, &hit.m_point);
    return hit;
}

// Whether the two outer rays meet the same flat wall as the one between them.
WallProbeResult CheckOuterRays(const RayHit& left, const RayHit& centre, const RayHit& right)
{
    const int hitCount = left.m_found + centre.m_found + right.m_found;
    // One or two hits mean an edge or a gap. That must stay distinct from no hit at all, which
    // ProbeHighCover reads as open space above a low wall.
    if (hitCount < 3)
        return hitCount == 0 ? WallProbeResult::NoIntersect : WallProbeResult::NotAllIntersect;
    // Measures the angle at the left hit. With hits 0.5 apart sideways, a centre 0.1 out of line
    // gives a cosine of 0.98 and passes; 0.3 out of line gives 0.86 and fails.
    if (!GameCoverSys::ArePointsAligned(centre.m_point, left.m_point, right.m_point, AlignedCosine))
        return WallProbeResult::NotAlignedRays;
    // Fails only when both outer normals turn away from the centre's; one that agrees is enough.
    if (left.m_normal.Dot(centre.m_normal) <= AlignedCosine &&
        right.m_normal.Dot(centre.m_normal) <= AlignedCosine)
        return WallProbeResult::NotAlignedNormals;
    return WallProbeResult::Valid;
}

// Accepts low cover only: a wall that goes on up to the high probe height is turned down, even
// though ProbeHighCover succeeds on it.
bool FindLowWall(const Vec3& direction, const GameCoverCreationContext& context, const Vec3& base,
                 float height, float length, CoverWall* wall)
{
    constexpr float HeadOnCosine = 0.95f;
    const float halfWidth = g_coverSettings.m_probeHalfWidth;
    if (GameCoverSys::ProbeWall(direction, base + WorldUp * height, context, length, halfWidth, wall) !=
        WallProbeResult::Valid)
        return false;
    // The wall must be met within about 18 degrees of head on, whichever way its normal points.
    // ProbeHighCover fills in m_type, so it has to stand before the test of it.
    const bool isLowWall = std::abs(direction.Dot(wall->m_normal)) >= HeadOnCosine &&
                           GameCoverSys::ProbeHighCover(base, context, direction, length, halfWidth, wall) &&
                           wall->m_type == CoverType::Low;
    if (GameCoverCreation::IsTracing())
    {
        GameCoverTrace& trace = GameCoverCreation::GetTrace();
        (isLowWall ? trace.m_lstIntersections : trace.m_lstInvalidIntersections).PushBack(wall->m_hit);
    }
    return isLowWall;
}
}

// Offsets are degrees from `direction`. Of hits at 0.8, 0.6 and 0.6 the second is kept, as an
// equal distance does not replace it. With m_stopAtFirst the order of the offsets decides instead.
// `out` is untouched when nothing is found.
bool GameCoverSys::FindCoverAtHeight(const Vec3& direction, const GameCoverCreationContext& context,
                                     const Vec3& base, float height, float probeLength,
                                     std::span<const float> offsets, float wallOffset, GameCoverPoint* out)
{
    constexpr float StraightAhead[] = { 0 };
    const float baseAngle = std::atan2(direction.z, direction.x) * RadiansToDegrees;
    float nearest = FLT_MAX;
    for (const float offset : offsets.empty() ? StraightAhead : offsets)
    {
        const float angle = (baseAngle + offset) * DegreesToRadians;
        const Vec3 probeDirection = { std::cos(angle), 0, std::sin(angle) };
        // Cleared for each direction, because a low wall leaves m_openSides as it finds it.
        CoverWall wall = {};
        if (!FindLowWall(probeDirection, context, base, height, probeLength, &wall) ||
            Distance(wall.m_hit, base) >= nearest)
            continue;
        nearest = Distance(wall.m_hit, base);
        FillCoverPoint(wall, wallOffset, base, out);
        out->m_basePosition = base;
        out->m_probeDirection = probeDirection;
        out->m_probeLength = probeLength;
        if (context.m_stopAtFirst)
            break;
    }
    return nearest < FLT_MAX;
}

// Casts level rays, so `length` is a horizontal reach. Unless m_singleRay is set, two more run
// parallel to the centre one, `halfWidth` to either side, and all three must meet one flat wall.
// `out` is written only for a Valid result.
WallProbeResult GameCoverSys::ProbeWall(const Vec3& direction, const Vec3& start,
                                        const GameCoverCreationContext& context, float length,
                                        float halfWidth, CoverWall* out)
{
    const Vec3 level = Flattened(direction);
    const Vec3 ray = level.IsZero() ? level : level.Normalized() * length;
    const RayHit centre = CastRay(context, start, ray);
    const Vec3 normal = Flattened(centre.m_normal).Normalized();
    Vec3 tangent = WorldUp.Cross(normal);
    if (!context.m_singleRay)
    {
        const Vec3 side = WorldUp.Cross(direction) * halfWidth;
        const RayHit left = CastRay(context, start - side, ray);
        const RayHit right = CastRay(context, start + side, ray);
        if (const WallProbeResult result = CheckOuterRays(left, centre, right);
            result != WallProbeResult::Valid)
            return result;
        tangent = (right.m_point - left.m_point).Normalized();
    }
    // Matters with m_singleRay; otherwise the check of the outer rays has already demanded three
    // hits.
    if (!centre.m_found)
        return WallProbeResult::NoIntersect;
    // Uses the normal as it was hit, since the flattened one has lost the slope.
    if (!IsWallVertical(centre.m_normal, context.m_verticalTolerance))
        return WallProbeResult::NotVertical;
    out->m_hit = centre.m_point;
    out->m_normal = normal;
    out->m_tangent = tangent;
    return WallProbeResult::Valid;
}

// Probes the same direction from the high probe height and sets the type of `wall`. False means
// neither kind: the upper part is ragged, slanted or belongs to another wall.
bool GameCoverSys::ProbeHighCover(const Vec3& base, const GameCoverCreationContext& context,
                                  const Vec3& direction, float length, float halfWidth, CoverWall* wall)
{
    constexpr float SameWallDistance = 0.2f;
    constexpr float OpenSideOffset = 0.75f;
    constexpr float OpenSideLength = 2;
    CoverWall high = {};
    const Vec3 start = base + WorldUp * g_coverSettings.m_highProbeHeight;
    const WallProbeResult result = ProbeWall(direction, start, context, length, halfWidth, &high);
    // All rays pass over the top, so the wall ends below the high probe height.
    if (result == WallProbeResult::NoIntersect)
    {
        wall->m_type = CoverType::Low;
        return true;
    }
    // With the lower hit 1.00 away, an upper one at 1.15 is the same wall, while one at 1.25 is
    // not.
    if (result != WallProbeResult::Valid ||
        Flattened(high.m_hit - wall->m_hit).Length() >= SameWallDistance ||
        wall->m_normal.Dot(high.m_normal) <= AlignedCosine)
        return false;

    // If the upper part juts out, it becomes the wall, so that the point keeps clear of it; the
    // hit goes back down to the low probe height. The copy replaces the whole struct, so type and
    // open sides must be set after it.
    if (Flattened(high.m_hit - base).Length() < Flattened(wall->m_hit - base).Length())
    {
        *wall = high;
        wall->m_hit.y = base.y + g_coverSettings.m_lowProbeHeight;
    }
    wall->m_type = CoverType::High;
    wall->m_openSides = ProbeOpenSides(base, context, direction, OpenSideOffset, OpenSideLength);
    return true;
}

int GameCoverSys::ProbeOpenSides(const Vec3& base, const GameCoverCreationContext& context,
                                 const Vec3& direction, float sideOffset, float length)
{
    const auto isFreeAhead = [&](const Vec3& place, float height, float probeLength)
    {
        CoverWall ignored;
        return ProbeWall(direction, place + WorldUp * height, context, probeLength,
                         g_coverSettings.m_probeHalfWidth, &ignored) == WallProbeResult::NoIntersect;
    };
    // A side is open when nothing blocks the step sideways at the height of the base and, from
    // there, all rays ahead miss at both heights. A partial or slanted hit counts as closed.
    const auto isOpen = [&](const Vec3& step, float lowLength)
    {
        return !CastRay(context, base, step).m_found &&
               isFreeAhead(base + step, g_coverSettings.m_lowProbeHeight, lowLength) &&
               isFreeAhead(base + step, g_coverSettings.m_highProbeHeight, length);
    };
    const Vec3 step = WorldUp.Cross(direction).Normalized() * sideOffset;
    return (isOpen(step, length) ? COVER_OPEN_ALONG_SIDE_AXIS : 0) |
           (isOpen(-step, g_coverSettings.m_openSideLowProbeLength) ? COVER_OPEN_AGAINST_SIDE_AXIS : 0);
}

// The facing points into the wall and the position stands off from it. A hit at (3, 0.6, 5) with
// normal (-1, 0, 0), offset 0.25 and a base height of 0 gives position (2.75, 0, 5) and facing (1,
// 0, 0).
void GameCoverSys::FillCoverPoint(const CoverWall& wall, float wallOffset, const Vec3& base,
                                  GameCoverPoint* out)
{
    out->m_facing = wall.m_normal.IsZero() ? Vec3{} : -wall.m_normal.Normalized();
    out->m_position = wall.m_hit + wall.m_normal * wallOffset;
    out->m_position.y = base.y;
    out->m_coverType = wall.m_type;
    out->m_kind = wall.m_type == CoverType::Low ? GameCoverPoint::LowKind : GameCoverPoint::HighKind;
    out->m_openSides = wall.m_openSides;
    Matrix44 frame;
    MatrixFromForward(&frame, out->m_facing);
    out->m_sideAxis = frame.GetRow(0);
}

bool GameCoverSys::IsWallVertical(const Vec3& normal, float tolerance)
{
    // Turns away floors and ceilings, and also NaN or a length slightly over 1, for which acos has
    // no answer.
    if (!(std::abs(normal.y) < 1))
        return false;
    // A normal.y of 0.1 gives 84.3 degrees, so the wall leans by 5.7 and needs a tolerance above
    // that.
    return std::abs(std::acos(normal.y) * RadiansToDegrees - 90) < tolerance;
}

// Compares the directions from `b` to the other two points, so it is the angle at `b` that counts.
bool GameCoverSys::ArePointsAligned(const Vec3& a, const Vec3& b, const Vec3& c, float threshold)
{
    return (a - b).Normalized().Dot((c - b).Normalized()) > threshold;
}

// Without a collision object every ray misses. `normal` and `hit` may be null and are left alone
// on a miss; the hit is found from the fraction of the ray travelled, so 0.25 of a ray 2 long lies
// 0.5 from the origin.
bool GameCoverSys::DefaultRayCast(const GameCoverCreationContext& context, const Vec3& origin,
                                  const Vec3& ray, Vec3* normal, Vec3* hit)
{
    PolySoupHit found;
    if (!context.m_pCollisionObject || !context.m_pCollisionObject->RayCastDir(origin, ray, &found))
        return false;
    if (normal)
        *normal = found.m_normal;
    if (hit)
        *hit = origin + ray * found.m_fraction;
    return true;
}
