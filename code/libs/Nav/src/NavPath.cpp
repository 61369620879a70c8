/*
 * Plans a route over the navigation grids and steers its owner along it. PlanRoute fills m_route
 * through NavMgr::PlotRoute, adds the exact goal and sets m_currentIndex to 0. Update then jumps
 * ahead to the furthest point in view, moves the index on as points are reached and gives back a
 * direction. Route changes are built in the lists of g_navScratch, so a caller must not keep
 * anything of its own there. With m_flying set, heights are computed again after a plan and after
 * each jump ahead.
 */
#include "Nav/NavPath.h"

#include "AI/AIGeometry.h"
#include "Nav/src/NavLocal.h"
#include "Physics/SpPortalMgr.h"
#include "gfx/GfxUtils.h"

#include <cfloat>

// PlanRoute sets it for forced and unforced plans alike and leaves it set even when no route is
// found. As long as it is set, unforced requests are turned away.
bool NavPlanToken;

namespace
{
constexpr float SightHeight = 0.5f;

// Sums the legs between neighbouring points. With `last` at or before `first` there is no leg and
// the result is 0, which PlanRouteWithin relies on when it passes -1 in its first round.
float MeasureRoute(const NavRoute& route, int first, int last)
{
    float length = 0;
    for (int i = first; i < last; ++i)
        length += Distance(route[i].m_position, route[i + 1].m_position);
    return length;
}

// Of the points that pass the test, which is asked only about those that would win; -1 when none does.
template<class Test>
int FindNearestIndex(const NavRoute& route, const Vec3& point, Test test)
{
    int nearest = -1;
    float nearestSquared = FLT_MAX;
    for (int i = 0; i < route.GetCount(); ++i)
    {
        const float squared = (route[i].m_position - point).LengthSquared();
        // Strictly nearer, so of two points equally far away the earlier one stays.
        if (squared < nearestSquared && test(route[i]))
        {
            nearestSquared = squared;
            nearest = i;
        }
    }
    return nearest;
}

int FindNearestIndex(const NavRoute& route, const Vec3& point)
{
    return FindNearestIndex(route, point, [](const NavRoutePoint&) { return true; });
}

// Puts the cells of a line in place of the points from `first` up to, but without, `end`.
void ReplaceByLine(NavRoute* route, int first, int end, const NavPointList& line, NavData* grid)
{
    // The points before and after the gap are read from the old list while the new one grows.
    // `route` must therefore be another list than this scratch one.
    NavRoute& rebuilt = g_navScratch.m_route;
    rebuilt.RemoveAll();
    for (int i = 0; i < first; ++i)
        *rebuilt.Add() = (*route)[i];
    AppendPoints(&rebuilt, line, grid);
    for (int i = end; i < route->GetCount(); ++i)
        *rebuilt.Add() = (*route)[i];
    NavPath::CopyNodeList(route, rebuilt);
}

// Joins a point straight to the furthest later one of its grid that it can.
void TakeShortcutFrom(NavRoute* route, int from)
{
    NavPointList& line = g_navScratch.m_lineCells;
    const NavRoutePoint start = (*route)[from];
    // Tried from the far end, so the first line that can be walked skips the most points. If none
    // can, the route stays as it was.
    for (int to = route->GetCount() - 1; to > from; --to)
    {
        line.RemoveAll();
        if ((*route)[to].m_pGrid == start.m_pGrid &&
            start.m_pGrid->IsLineWalkable(start.m_position, (*route)[to].m_position, &line))
        {
            ReplaceByLine(route, from, to + 1, line, start.m_pGrid);
            return;
        }
    }
}

struct Room
{
    float m_ground;
    float m_ceiling;
};

// Both heights are 0 for a point without a grid or outside it. ComputeFlightHeights takes that as
// no room at all and holds the point down to the ground.
Room GetRoomAt(const NavRoutePoint& point)
{
    NavCell cell;
    if (!point.m_pGrid || !point.m_pGrid->WorldToCell(point.m_position, &cell))
        return {};
    return { point.m_pGrid->GetCellHeight(cell), point.m_pGrid->GetCeilingHeight(cell) };
}

// Spreads the change evenly by index, not by distance, and leaves both ends alone. Heights 1 at
// index 2 and 3 at index 6 give 1.5 at index 3.
void InterpolateHeights(NavRoute& route, int first, int last)
{
    const float from = route[first].m_position.y;
    const float to = route[last].m_position.y;
    for (int i = first + 1; i < last; ++i)
        route[i].m_position.y = from + (i - first) * (to - from) / (last - first);
}
}

// The transform is kept by pointer and read again by later calls, so it must outlive the path.
void NavPath::Init(const Matrix44* ownerTransform, const GDBHandle& owner, float arrivalRadius, int cell,
                   bool flying)
{
    *this = { .m_pOwnerTransform = ownerTransform,
              .m_owner = owner,
              .m_flying = flying,
              .m_arrivalRadius = arrivalRadius,
              .m_cell = cell };
    InitNodeList(&m_route, HEAP_MISSION, false);
}

void NavPath::Release()
{
    Reset();
    m_route.Reset();
}

// Leaves the owner, the radius and the cell as they are, so a new plan can follow at once.
void NavPath::Reset()
{
    ClearNodeList(&m_route);
    m_currentIndex = m_nearestIndex = -1;
    m_hasRoute = false;
    m_target = {};
}

// A refusal because of NavPlanToken leaves the present route going. A failed plot does not: by
// then the old route has been dropped.
bool NavPath::PlanRoute(const Vec3& target, bool force, const char** reason)
{
    if (NavPlanToken && !force)
    {
        if (reason)
            *reason = "AlreadyFrame";
        return false;
    }
    NavPlanToken = true;

    const Vec3 goal = target; // it may be a point of the route that goes now
    const Vec3 position = m_pOwnerTransform->GetTranslation();
    const int goalCell = SpPortalMgr::GetCellOfPoint(goal, CELL_ANY);
    m_cell = SpPortalMgr::GetCellOfPoint(position, CELL_ANY);
    Reset();
    // PlotRoute takes both ends by address and may move them, so it gets copies and m_target keeps
    // the goal as it was asked for.
    Vec3 from = position;
    Vec3 to = goal;
    if (!NavMgr::PlotRoute(&from, m_cell, goalCell, &to, &m_route, m_pBlockerMask, reason))
    {
        Reset();
        return false;
    }

    m_target = goal;
    // The exact goal closes the route, so there is at least this one point and index 0 is valid.
    AppendPoint(&m_route, goal, NavMgr::FindNavDataNear(goal, goalCell));
    if (m_flying)
        ComputeFlightHeights(&m_route, position.y, goal.y);
    m_currentIndex = 0;
    m_hasRoute = true;
    return true;
}

bool NavPath::PlanRouteWithin(const Vec3& target, NavRoute* route, const Vec3& start, int startCell,
                              int targetCell, float maxLength)
{
    constexpr int ShortcutStride = 10;
    Vec3 from = start;
    Vec3 to = target;
    ClearNodeList(route);
    // No route is shorter than the straight line, so this cheap test can spare the plotting.
    if (Distance(from, to) > maxLength || !NavMgr::PlotRoute(&from, startCell, targetCell, &to, route))
        return false;
    for (int i = 0; i < route->GetCount(); i += ShortcutStride)
    {
        TakeShortcutFrom(route, i);
        // Shortcuts from here on leave the points before i alone, so this part of the length is
        // final and can end the work early. At i = 10 it measures points 0 to 9.
        if (MeasureRoute(*route, 0, i - 1) > maxLength)
            return false;
    }
    return MeasureRoute(*route, 0, route->GetCount() - 1) <= maxLength;
}

// `from` when no point is in view; else the list holds the cells on the way to the point.
int NavPath::FindFurthestVisiblePoint(int from, NavPointList* lineCells) const
{
    const Vec3 position = m_pOwnerTransform->GetTranslation();
    const NavData* const grid = NavMgr::FindNavDataNear(position, m_cell);
    for (int i = m_route.GetCount() - 1; grid && i > from; --i)
    {
        const NavRoutePoint& point = m_route[i];
        lineCells->RemoveAll();
        // A point on another grid is passed over, because the walk runs on the owner's grid alone.
        if (point.m_pGrid == grid &&
            grid->IsLineWalkable(position, point.m_position, lineCells, m_pBlockerMask) &&
            !NavGridSegmentBlocked(position, point.m_position, SightHeight, grid))
            return i;
    }
    return from;
}

void NavPath::LookAhead()
{
    NavPointList& line = g_navScratch.m_lineCells;
    const int visible = FindFurthestVisiblePoint(m_currentIndex, &line);
    if (visible == m_currentIndex)
        return;
    // The visible point itself is kept and follows the new cells. With 7 visible and a line of 4
    // cells, points 0 to 6 give way to 4 new ones and the old point 7 is now at index 4. The owner
    // heads straight for it; the cells before it serve to measure how far along he is.
    ReplaceByLine(&m_route, 0, visible, line, m_route[visible].m_pGrid);
    m_currentIndex = line.GetCount();
    if (m_flying)
        ComputeFlightHeights(&m_route, m_pOwnerTransform->GetTranslation().y, m_target.y);
}

NavPathStatus NavPath::Update(int cell, Vec3* direction)
{
    *direction = {};
    m_cell = cell;
    // Also the answer when nothing was planned or the last plan failed, so Arrived alone does not
    // prove that the goal was reached.
    if (!m_hasRoute)
        return NavPathStatus::Arrived;
    if (m_currentIndex < 0 || m_currentIndex >= m_route.GetCount())
    {
        Reset();
        return NavPathStatus::Invalid;
    }

    const Vec3 position = m_pOwnerTransform->GetTranslation();
    LookAhead();
    m_nearestIndex = FindNearestIndex(m_route, position); // after the points have been numbered anew
    // Here the index moves by one point at most. With 5 points, reaching the one at index 4 makes
    // it 5, which equals the count and ends the route.
    if (Distance(position, m_route[m_currentIndex].m_position) < m_arrivalRadius &&
        ++m_currentIndex == m_route.GetCount())
    {
        Reset();
        return NavPathStatus::Arrived;
    }

    // Exactly on the point there is no way to normalize, so row 2 of the owner's transform serves
    // as the direction.
    const Vec3 way = m_route[m_currentIndex].m_position - position;
    *direction = way.IsZero() ? m_pOwnerTransform->GetRow(2) : way.Normalized();
    return NavPathStatus::Moving;
}

bool NavPath::GetTarget(Vec3* out) const
{
    if (m_hasRoute)
        *out = m_target;
    return m_hasRoute;
}

bool NavPath::GetCurrentPoint(Vec3* out) const
{
    if (!m_hasRoute || m_currentIndex < 0 || m_currentIndex >= m_route.GetCount())
        return false;
    *out = m_route[m_currentIndex].m_position;
    return true;
}

// True means that the point lies further along the route than the owner, so false covers both a
// point behind him and a failure. The distance is added to `*length`, which the caller must have
// set.
bool NavPath::GetRouteDistanceTo(const Vec3& point, float* length) const
{
    const NavData* const grid = NavMgr::FindNavDataNear(point, m_cell);
    if (!grid)
        return false;
    // Route points that can be walked to from `point` come first; failing that, the nearest of all
    // is taken, so only an empty route leaves no index.
    int index = FindNearestIndex(m_route, point,
                                 [&](const NavRoutePoint& candidate)
                                 { return grid->IsLineWalkable(point, candidate.m_position); });
    if (index < 0)
        index = FindNearestIndex(m_route, point);
    if (index < 0)
        return false;

    // Between a plan and the next Update m_nearestIndex is -1: no length is added then, and any
    // index found counts as ahead.
    const int own = m_nearestIndex < m_route.GetCount() ? m_nearestIndex : m_currentIndex;
    if (length && own >= 0 && own < m_route.GetCount())
        *length += MeasureRoute(m_route, std::min(own, index), std::max(own, index));
    return m_nearestIndex < index;
}

void NavPath::DebugDraw() const
{
    constexpr std::uint32_t RouteColour = 0xFFFFFF00;
    constexpr std::uint32_t CurrentColour = 0xFFFF0000;
    const Vec3 position = m_pOwnerTransform->GetTranslation();
    GfxDebugDraw debug;
    debug->DrawSphere(position, 0.15f, RouteColour);
    for (int i = 0; i < m_route.GetCount(); ++i)
        debug->DrawBox(m_route[i].m_position, { 0.05f, 0.05f, 0.05f }, RouteColour, true);

    Vec3 current;
    if (!GetCurrentPoint(&current))
        return;
    debug->DrawBox(current, { 0.1f, 0.1f, 0.1f }, CurrentColour);
    debug->DrawSphere(current, m_arrivalRadius, CurrentColour, true);
    const Vec3 lift = WorldUp * SightHeight;
    const SegmentSides sides = GetSegmentSidePoints(position + lift, current + lift, 0.5f);
    debug->DrawLine(sides.m_left + sides.m_delta, sides.m_left, CurrentColour);
    debug->DrawLine(sides.m_right + sides.m_delta, sides.m_right, CurrentColour);
}

void NavPath::InitNodeList(NavRoute* route, MemHeapId heap, bool preallocate)
{
    route->Init("NavPath:PathNodeList", heap, 256);
    if (preallocate)
        route->Reserve(1);
}

// The destination is emptied before the source is read, so the two must be different lists.
void NavPath::CopyNodeList(NavRoute* destination, const NavRoute& source)
{
    ClearNodeList(destination);
    for (int i = 0; i < source.GetCount(); ++i)
        *destination->Add() = source[i];
}

// Draws a straight line of heights from start to goal, presses it down under low ceilings and then
// smooths the jumps. With flat ground at 0 and five points at height 3, a ceiling of 3 over the
// middle one caps it at 1.25. The drop is spread back to the start and the climb on to the end: 3,
// 2.125, 1.25, 2.125, 3.
void NavPath::ComputeFlightHeights(NavRoute* points, float startHeight, float targetHeight)
{
    constexpr float Headroom = 1.75f;
    constexpr float LargestStep = 0.5f;
    NavRoute& route = *points;
    const int last = route.GetCount() - 1;
    if (last < 1)
        return;

    // Until the end, heights are those above the ground. The goal may lie off the grid: it takes the ground
    // of the point before it.
    const float goalGround = GetRoomAt(route[last - 1]).m_ground;
    route[0].m_position.y = startHeight - GetRoomAt(route[0]).m_ground;
    route[last].m_position.y = targetHeight - goalGround;
    InterpolateHeights(route, 0, last);

    int anchor = -1; // where the latest climb begins
    for (int i = 0; i <= last; ++i)
    {
        const Room space = GetRoomAt(route[i]);
        float& height = route[i].m_position.y;
        height = std::min(height, std::max(0.0f, space.m_ceiling - space.m_ground - Headroom));
        const float rise = i > 0 ? height - route[i - 1].m_position.y : 0;
        if (rise < -LargestStep)
            InterpolateHeights(route, std::max(anchor, 0), i);
        else if (rise > LargestStep)
            anchor = i - 1;
    }
    if (anchor >= 0)
        InterpolateHeights(route, anchor, last);

    // Back to world heights. The last point gets the same ground that was taken from it above, or
    // it would miss the height of the goal.
    for (int i = 0; i < last; ++i)
        route[i].m_position.y += GetRoomAt(route[i]).m_ground;
    route[last].m_position.y += goalGround;
}
