/*
 * Builds, links, clears and draws the points of cover regions. A build clears the old points, puts
 * its own callbacks into the global g_coverCallbacks, scans the navigation grids under the box and
 * registers what was found. Linking is a separate pass, because it searches the points of other
 * regions and so needs them to be built first. Clearing also cuts the links that lead here from
 * elsewhere.
 */
#include "GameUtils/DebugShapes.h"
#include "Nav/GameCoverCreation.h"
#include "Nav/GameCoverMgr.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/SpPortalMgr.h"
#include "Region/CoverRegion.h"
#include "Region/src/RegionLocal.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>
#include <utility>

namespace
{
template<class Visit>
void ForEachCoverRegion(Visit visit)
{
    for (RegionRecord* const region : GetRegionList(REGIONS_COVER))
        if (!region->m_removed)
            visit(static_cast<CoverRegion&>(*region));
}

bool CoverRayTest(const GameCoverCreationContext&, const Vec3& origin, const Vec3& ray, Vec3* normal,
                  Vec3* hit)
{
    RayQueryResult result;
    // The ray starts in the portal cell of its origin and is tested against static geometry. On a
    // miss the outputs stay untouched.
    if (!PhysIntersect::RayTest(&result, origin, ray, SpPortalMgr::GetCellOfPoint(origin), PHYS_STATIC))
        return false;
    if (normal)
        *normal = result.m_normal;
    if (hit)
        *hit = result.m_point;
    return true;
}

bool IsNearOwnPoint(const GameCoverCreationContext& context, const Vec3& position, float radius)
{
    // A spot in a REGIONS_NO_COVER_AI region counts as near a point, which keeps cover from being
    // made there.
    return RegionMgr::FindRegionAt(REGIONS_NO_COVER_AI, position) ||
           GameCoverCreation::IsNearExistingPoint(context, position, radius);
}

// The search takes in the lists of other cover regions too, so that overlapping boxes don't both
// place a point at the same spot.
bool IsNearRegionPoint(const GameCoverCreationContext&, const Vec3& position, float radius)
{
    return FindRegionIf<CoverRegion>(
        REGIONS_COVER, [&](CoverRegion& region)
        { return IsNearOwnPoint({ .m_pOutput = &region.m_lstCoverPoints }, position, radius); });
}

// The cells under the box, and a margin. Nothing unless the whole box lies on the grid.
void ScanGrid(CoverRegion& region, const NavData& grid)
{
    constexpr int Margin = 2;
    Vec3 corners[8];
    Intersect::BoxCorners(region.m_transform, { {}, region.m_size * 0.5f }, corners);
    Bounds bounds;
    for (const Vec3& corner : corners)
        bounds.Add(corner);
    NavCell first;
    NavCell last;
    if (!grid.WorldToCell(bounds.m_min, &first) || !grid.WorldToCell(bounds.m_max, &last))
        return;
    // The margin is cut off at the edges of the grid: with 100 columns, a last column of 98
    // becomes 99, not 100.
    first = { std::max(first.m_column - Margin, 0), std::max(first.m_row - Margin, 0) };
    last = { std::min<int>(last.m_column + Margin, grid.m_columns - 1),
             std::min<int>(last.m_row + Margin, grid.m_rows - 1) };
    GameCoverCreation::CreateCoverPoints({ .m_pOutput = &region.m_lstCoverPoints, .m_pGrid = &grid }, first,
                                         last);
}

// The nearest point that lies along the same wall, a gap away.
GameCoverPoint* FindLinkPoint(CoverRegion& linked, const GameCoverPoint& from)
{
    // A cosine of 0.9 lets the two facings differ by about 26 degrees.
    constexpr float MinFacingCosine = 0.9f;
    constexpr float MaxDepthOffset = 0.25f;
    constexpr float MinGap = 1;
    constexpr float MaxGap = 10;

    GameCoverPoint* best = nullptr;
    float bestGap = FLT_MAX;
    for (GameCoverPoint& point : linked.m_lstCoverPoints)
    {
        const Vec3 offset = point.m_position - from.m_position;
        // The offset is split into a part along the wall and one through it. With matching
        // facings, a point 3 to the side and 0.1 deeper fits; one 0.5 deeper is refused as lying
        // off this wall.
        const float gap = std::abs(from.m_sideAxis.Dot(offset));
        if (from.m_facing.Dot(point.m_facing) >= MinFacingCosine &&
            std::abs(from.m_facing.Dot(offset)) <= MaxDepthOffset && gap >= MinGap && gap <= MaxGap &&
            gap < bestGap)
        {
            best = &point;
            bestGap = gap;
        }
    }
    return best;
}

void DrawPoint(const GameCoverPoint& point)
{
    // By its open sides.
    constexpr std::uint32_t Colours[] = { 0xFFFF0000, 0xFFFF8000, 0xFFFF0000, 0xFF00FF00 };
    constexpr float RunHeights[] = { 0.1f, -0.1f };
    constexpr float LinkHeights[] = { 0.7f, 0.6f };

    // The mask keeps the index within the four colours.
    const std::uint32_t colour = Colours[point.m_openSides & 3];
    DebugDrawCube(point.m_position, 0.1f, colour);
    const auto drawLine = [&](const GameCoverPoint* other, float height)
    {
        if (other)
            DrawDebugLine(point.m_position + WorldUp * height, other->m_position + WorldUp * height, colour);
    };
    for (int side = 0; side < 2; ++side)
    {
        drawLine(point.m_pRunNeighbours[side], RunHeights[side]);
        drawLine(point.m_pLinkNeighbours[side], LinkHeights[side]);
    }
}
}

// Visits the points of the other cover regions as well, not just this one's.
void CoverRegion::ForEachPoint(void (*visit)(GameCoverPoint& point))
{
    ForEachCoverRegion(
        [visit](CoverRegion& region)
        {
            for (GameCoverPoint& point : region.m_lstCoverPoints)
                visit(point);
        });
}

void CoverRegion::BuildCoverPoints()
{
    ClearCoverPoints();
    // The callbacks are global, so the former ones must be put back after the scan. A return in
    // between would leave these in place for the next user.
    const GameCoverCallbacks former =
        std::exchange(g_coverCallbacks, { CoverRayTest, nullptr, IsNearRegionPoint, IsNearOwnPoint });
    for (const NavData* const grid : NavMgr::GetGrids())
        ScanGrid(*this, *grid);
    g_coverCallbacks = former;

    // Numbers that begin outside ASCII, so that no name of level data is hidden by one.
    constexpr int OutsideAscii = 140;
    int number = 0;
    for (GameCoverPoint& point : m_lstCoverPoints)
    {
        char name[16];
        snprintf(name, sizeof name, "%d", number++);
        // The first digit moves up by 140: '0', which is 48, becomes byte 188, and point 12 gets
        // byte 189 followed by "2".
        name[0] = static_cast<char>(name[0] + OutsideAscii);
        point.Register(name);
    }
}

void CoverRegion::ClearCoverPoints()
{
    if (m_lstCoverPoints.IsEmpty())
        return;
    for (GameCoverPoint& point : m_lstCoverPoints)
    {
        GameCoverMgr::GetPointHash().Remove(point.m_position);
        point.Unregister();
    }
    m_lstCoverPoints.RemoveAll();
    // Points of other regions may still link to those just taken off. Such links are told by the
    // handle at their far end, which is none.
    ForEachPoint(
        [](GameCoverPoint& point)
        {
            for (Ptr32<GameCoverPoint>& link : point.m_pLinkNeighbours)
                if (link && link->m_handle.IsNone())
                    link = nullptr;
        });
}

void CoverRegion::ResolveLinks()
{
    ForEachCoverRegion([](CoverRegion& region) { region.LinkToRegions(); });
}

void CoverRegion::LinkToRegions()
{
    for (const NameKey& name : m_linkedNames)
    {
        CoverRegion* const linked = name.IsNone() ? nullptr : RegionMgr::FindRegion<CoverRegion>(name);
        if (!linked)
            continue;
        for (GameCoverPoint& point : m_lstCoverPoints)
        {
            // Side 0 lies along m_sideAxis and side 1 against it; the centre of the linked region
            // decides which one applies.
            const int side =
                point.m_sideAxis.Dot(linked->m_transform.GetTranslation() - point.m_position) > 0 ? 0 : 1;
            // Only a point without a run neighbour on that side, the end of its run, gets a link.
            // If nothing fits, a link made for an earlier name stays; if something does, it
            // replaces that link.
            if (GameCoverPoint* const next =
                    point.m_pRunNeighbours[side] ? nullptr : FindLinkPoint(*linked, point))
                point.m_pLinkNeighbours[side] = next;
        }
    }
}

void CoverRegion::DebugDraw() const
{
    if (HideDebugView)
        return;
    for (const GameCoverPoint& point : const_cast<CoverRegion*>(this)->m_lstCoverPoints)
        DrawPoint(point);

    const Vec3 half = m_size * 0.5f;
    DebugDrawBall(m_transform.TransformPoint(half), 0.25f, 0xFFFF0000);
    DebugDrawBall(m_transform.TransformPoint(-half), 0.25f, 0xFF00FF00);
    GfxDebugDraw()->DrawBox({}, half, m_lstCoverPoints.IsEmpty() ? 0x80800000 : 0x80000080, true,
                            &m_transform);
    GfxUtils::DrawBoxLocked({}, half, 0xFF000000, &m_transform);

    if (!PlaceDebugText(m_transform.GetTranslation() + WorldUp * half.y))
        return;
    GfxFont::Printf("Region: %s\n", m_name.GetText());
    // A region with props whose hit points are used up shows as deactivated; one without props
    // shows neither line.
    if (m_clutterCount > 0 && m_hitPoints > 0)
        GfxFont::Printf("HitPoints: %0.1f\n", m_hitPoints);
    else if (m_clutterCount > 0)
        GfxFont::Printf("Deactivated\n");
    if (m_ignivexOnly)
        GfxFont::Printf("IgnivexOnly\n");
}
