/*
 * Judges cover by casting three parallel level rays, through the middle of a probe and half its
 * width to either side, against walls that can give cover. One set of functions classes a place as
 * usable cover or says why not, follows cover that is already held as the probe moves, or just
 * reports which rays hit. CastRay feeds them all and differs only in the mode passed on to
 * CoverRayProbe, which decides what a ray goes through. The global tweaks supply heights and
 * switch on the drawing of rays.
 */
#include "GameUtils/CoverProbes.h"

#include "Base/CommsMessageData.h"
#include "GameUtils/DebugShapes.h"
#include "Nav/GameCoverCreation.h"
#include "Physics/PhysIntersect.h"
#include "Region/RegionMgr.h"

#include <array>
#include <cfloat>

CoverTweaks g_coverTweaks;

namespace
{
constexpr float AlignedCosine = 0.9f;

enum RayIndex
{
    CENTRE,
    LEFT,
    RIGHT,
    RAY_COUNT,
};
// ARGB, in the order of RayIndex: green for the centre, red for the left, blue for the right.
constexpr std::uint32_t RayColours[RAY_COUNT] = { 0xFF00FF00, 0xFFFF0000, 0xFF0000FF };

// A vector with almost no length comes back as it is, which avoids a division by zero.
Vec3 NormalisedOrZero(const Vec3& v)
{
    return v.LengthSquared() > FLT_MIN ? v.Normalized() : v;
}

float GetLevelDistance(const Vec3& a, const Vec3& b)
{
    return Flattened(a - b).Length();
}

// Inside a balcony's cover, up is the second row of its matrix. If that is tilted, the side rays
// start at different heights, though the rays themselves stay level.
Vec3 GetUp(const Vec3& position)
{
    Matrix44 balcony;
    return RegionMgr::FindBalconyCover(position, &balcony, nullptr) ? balcony.GetRow(1) : WorldUp;
}

bool CastRay(const CoverProbe& probe, const Vec3& up, int index, CoverRayMode mode, CoverRayHit* hit)
{
    const Vec3 side = NormalisedOrZero(probe.m_direction.Cross(up)) * probe.m_halfWidth;
    const Vec3 start = probe.m_position + (index == CENTRE ? Vec3() : index == LEFT ? -side : side);
    const Vec3 ray = NormalisedOrZero(Flattened(probe.m_direction)) * probe.m_length;
    const bool found = CoverRayProbe(start, ray, probe.m_cell, mode, hit);
    if (g_coverTweaks.m_drawProbes || g_coverTweaks.m_drawHits)
    {
        DrawDebugLine(start, start + ray, RayColours[index]);
        if (found)
            DebugDrawCube(hit->m_point, 0.05f, RayColours[index]);
    }
    return found;
}
}

void InitCoverTweaks()
{
    for (bool* value : { &g_coverTweaks.m_drawProbes, &g_coverTweaks.m_drawHits })
        MessageHandlerTable::Register(TweakBool, value);
    for (float* value : { &g_coverTweaks.m_probeHeight, &g_coverTweaks.m_coverHeight,
                          &g_coverSettings.m_lowProbeHeight, &g_coverSettings.m_highProbeHeight })
        MessageHandlerTable::Register(TweakFloat, value);
}

bool CoverRayProbe(const Vec3& start, const Vec3& ray, int cell, CoverRayMode mode, CoverRayHit* out)
{
    constexpr PhysFilter Walls = PhysFilter::Except(COLLISION_INTANGIBLE | COLLISION_NOT_GROUND |
                                                    COLLISION_NO_AIM | COLLISION_NOT_COVER);
    // Leaning goes through cover hints but still stops at triangles that let shots pass, so that
    // EvaluateCoverPosition can answer PassesShots. Solid goes through those too and finds what
    // lies behind them.
    std::uint32_t passed = TRIANGLE_NO_BODIES;
    if (mode != CoverRayMode::Bodily)
        passed |= TRIANGLE_COVER_HINT;
    if (mode == CoverRayMode::Solid)
        passed |= TRIANGLE_NO_SHOTS;

    RayQueryResult hit;
    if (!PhysIntersect::RayTest(&hit, start, ray, cell, PHYS_ANY, Walls, passed))
        return false;
    *out = { hit.m_point, hit.m_normal, (hit.m_triangleFlags & TRIANGLE_NO_SHOTS) != 0 };
    return true;
}

// The tests run from missing hits to the wall's slope, and the first that fails gives the status.
// `out` is written only for Usable and, its point alone, for Forbidden.
CoverStatus EvaluateCoverPosition(const CoverProbe& probe, CoverSurface* out, bool checkFacing,
                                  float tolerance)
{
    const Vec3 up = GetUp(probe.m_position);
    std::array<CoverRayHit, RAY_COUNT> hits;
    for (int i = 0; i < RAY_COUNT; ++i)
    {
        if (!CastRay(probe, up, i, CoverRayMode::Leaning, &hits[i]))
            return CoverStatus::Missed;
        if (hits[i].m_passesShots)
            return CoverStatus::PassesShots;
    }

    const auto& [centre, left, right] = hits;
    if (IsPointInNoCoverRegion(centre.m_point))
    {
        out->m_point = centre.m_point;
        return CoverStatus::Forbidden;
    }
    const Vec3 side = (right.m_point - left.m_point).Normalized();
    // The centre hit must lie nearly on the line from left to right, within about 26 degrees as
    // seen from the left hit. With side hits 1 apart, a centre midway may stand out by about 0.24.
    if (side.Dot((centre.m_point - left.m_point).Normalized()) <= AlignedCosine)
        return CoverStatus::NotInLine;
    // One side that faces as the centre does is enough, so the end of a wall that turns on one
    // side still passes.
    if (checkFacing && left.m_normal.Dot(centre.m_normal) <= AlignedCosine &&
        right.m_normal.Dot(centre.m_normal) <= AlignedCosine)
        return CoverStatus::Crooked;
    if (!GameCoverSys::IsWallVertical(centre.m_normal, tolerance))
        return CoverStatus::NotAWall;
    *out = { centre.m_point, Flattened(centre.m_normal).Normalized(), side };
    return CoverStatus::Usable;
}

CoverMove CheckCoverAtPosition(const CoverProbe& probe, CoverSurface* cover, bool checkFacing)
{
    if (Matrix44 balcony; RegionMgr::FindBalconyCover(probe.m_position, &balcony, nullptr))
        return CoverMove::Blocked;
    CoverProbe raised = probe;
    raised.m_position.y += g_coverTweaks.m_probeHeight;
    CoverSurface found;
    const CoverStatus status = EvaluateCoverPosition(raised, &found, checkFacing);
    // This shift counts only for Forbidden and Usable, the two results that fill in the found
    // point.
    const float shift = GetLevelDistance(found.m_point, cover->m_point);
    if (status == CoverStatus::Forbidden)
        return shift > 2 ? CoverMove::Blocked : CoverMove::None;
    if (status != CoverStatus::Usable)
        return CoverMove::Blocked;

    // Distances are level and start at the probe, so the height added to the raised copy does not
    // matter here.
    const bool formerIsNearer = GetLevelDistance(cover->m_point, probe.m_position) <=
                                GetLevelDistance(found.m_point, probe.m_position);
    CoverMove move;
    // With a shift of 0.25, cover continues if the found point is nearer than the former one and
    // is blocked otherwise. From 0.3 on, a nearer point gives None and leaves the cover alone.
    if (shift < 0.2f)
        move = !checkFacing || found.m_normal.Dot(cover->m_normal) > AlignedCosine ? CoverMove::Continues
                                                                                   : CoverMove::Blocked;
    else if (formerIsNearer)
        move = CoverMove::Blocked;
    else if (shift < 0.3f)
        move = CoverMove::Continues;
    else
        return CoverMove::None;
    if (formerIsNearer)
        return move;

    // When blocked by a turned wall, the cover keeps its former normal and only its point moves.
    // Its height comes from the unraised probe in either case.
    if (move == CoverMove::Continues)
        *cover = found;
    cover->m_point = { found.m_point.x, probe.m_position.y + g_coverTweaks.m_coverHeight, found.m_point.z };
    return move;
}

// True only when all three rays meet something; the first miss ends it.
bool CheckCoverClearance(const CoverProbe& probe)
{
    for (int i = 0; i < RAY_COUNT; ++i)
        if (CoverRayHit hit; !CastRay(probe, WorldUp, i, CoverRayMode::Bodily, &hit))
            return false;
    return true;
}

// A miss leaves its ray zeroed, so the count runs from 0 to 3. A null `up` has it looked up from
// the position.
CoverProbeResult ProbeCoverPoint(const CoverProbe& probe, const Vec3* up)
{
    const Vec3 axis = up ? *up : GetUp(probe.m_position);
    CoverProbeResult result = {};
    CoverProbeResult::Ray* const rays[RAY_COUNT] = { &result.m_centre, &result.m_left, &result.m_right };
    for (int i = 0; i < RAY_COUNT; ++i)
        if (CoverRayHit hit; CastRay(probe, axis, i, CoverRayMode::Solid, &hit))
        {
            *rays[i] = { true, hit.m_point };
            ++result.m_hitCount;
        }
    return result;
}

CoverPoint MakeCoverPoint(const Vec3& position, const Vec3& direction, float width, float height, int kind)
{
    const Matrix44 frame = MakeFrame(-direction.Normalized());
    // `height` is a world height, not an offset: from (1, 5, 2) along (0, 0, 1), width 0.5 and
    // height 3 give (1, 3, 2.5). The direction is not normalised here, so its length scales the
    // width.
    const Vec3 corner = { position.x + direction.x * width, height, position.z + direction.z * width };
    return { frame.GetRow(2), frame.GetRow(0), corner, corner, kind, position };
}

bool IsPointInNoCoverRegion(const Vec3& point)
{
    return RegionMgr::FindRegionAt(REGIONS_NO_COVER, point) != nullptr;
}

bool IsPointInNoCoverRegionAI(const Vec3& point)
{
    return RegionMgr::FindRegionAt(REGIONS_NO_COVER_AI, point) != nullptr;
}
