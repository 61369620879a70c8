/*
 * Keeps the list of loaded grids, finds the one that suits a point, and plots routes between
 * points. The stream callbacks enter grids and take them out, so Init has to run before any is
 * loaded. PlotRoute moves both ends onto grids, then plots within one grid or goes over the joins.
 * Update floods the grids whose blockers have changed; until then routes follow older codes,
 * though their steps are tested against the current bits. Plots share the scratch lists and must
 * not nest.
 */
#include "Nav/NavMgr.h"

#include "Base/CommsMessageData.h"
#include "Base/StreamMgr.h"
#include "Nav/NavJoin.h"
#include "Nav/NavPath.h"
#include "Nav/src/NavLocal.h"
#include "Physics/SpPortalMgr.h"

#include <algorithm>
#include <cfloat>
#include <cstring>

NavScratch g_navScratch;

namespace
{
PooledList<NavData*> s_grids;
PooledList<std::uint32_t> s_users;
PooledList<NavGridProjection> s_projections;
NavDebugSettings s_debug;

// Height is left out; the cell searches judge it.
bool IsWithinBounds(const NavData& grid, const Vec3& point)
{
    return point.x >= grid.m_boundsMin.x && point.x <= grid.m_boundsMax.x && point.z >= grid.m_boundsMin.z &&
           point.z <= grid.m_boundsMax.z;
}

// A grid that is outside, in the same portal cell, or asked for with CELL_ANY counts without a
// query. Otherwise its cell must be among the list for portalCell.
bool IsSeenFrom(const NavData& grid, int portalCell)
{
    const int own = grid.m_handle.m_pEntry->m_cells[0].m_cell;
    if (own == CELL_OUTSIDE || own == portalCell || portalCell == CELL_ANY)
        return true;
    CellQueryList* const cells = SpPortalMgr::GetCellAndNeighbours(portalCell);
    // Taken before the list is freed, as the cells are read from it.
    const bool isNeighbour = std::ranges::count(cells->GetCells(), own) > 0;
    SpPortalMgr::FreeCellList(cells);
    return isNeighbour;
}

// Of the cells that `findCell` offers, one of each grid, the nearest within the limit; else no grid.
template<class FindCell>
NavRoutePoint FindNearestOffer(int portalCell, const Vec3& point, float limit, FindCell findCell)
{
    NavRoutePoint nearest = {};
    for (NavData* grid : s_grids)
    {
        NavCell cell;
        // The bounds come first, being cheaper than a portal query or a cell search.
        if (!IsWithinBounds(*grid, point) || !IsSeenFrom(*grid, portalCell) || !findCell(*grid, &cell))
            continue;
        const Vec3 centre = grid->GetCellCentre(cell);
        // The limit shrinks with each find: from 5, offers at 3, 4 and 2 leave 3, then 3, then 2.
        // An offer exactly at the limit is turned down.
        if (const float distance = Distance(centre, point); distance < limit)
        {
            limit = distance;
            nearest = { grid, centre };
        }
    }
    return nearest;
}

// Moves `a` and `b` to the cell centres found for them, and they stay moved if a later stage
// fails. Both are sought without the mask, which counts only for the plot.
const char* PlotOrGiveReason(Vec3* a, int cellA, int cellB, Vec3* b, NavRoute* out,
                             const NavBlockerMask* mask)
{
    NavData* gridA;
    NavData* gridB;
    if (!NavMgr::FindNearestNavPoint(cellA, a, &gridA))
        return "StartPt";
    if (!NavMgr::FindNearestNavPoint(cellB, b, &gridB))
        return "EndPt";
    if (gridA != gridB)
        return PlotRouteOverJoins({ gridA, *a }, { gridB, *b }, out, mask);
    return PlotLeg(gridA, *a, *b, out, mask) ? nullptr : "PlotAB";
}

void DrawGrids()
{
    int index = 0;
    for (const NavData* grid : s_grids)
    {
        // -1 selects all grids.
        if (s_debug.m_gridIndex == -1 || s_debug.m_gridIndex == index)
        {
            DrawNavCells(*grid, s_debug.m_mode == NavDrawMode::Solid, s_debug.m_atCeiling);
            // The cast turns a negative index into a huge one, so -1 draws no arrows.
            if (static_cast<std::uint32_t>(s_debug.m_seedIndex) < grid->m_seedCount)
                DrawNavFlow(*grid, s_debug.m_seedIndex);
        }
        ++index;
    }
}
}

// Plots into the scratch list first, then copies each point together with its grid. A null `out`
// just asks whether there is a way.
bool PlotLeg(NavData* grid, const Vec3& from, const Vec3& to, NavRoute* out, const NavBlockerMask* mask)
{
    NavPointList& points = g_navScratch.m_plottedPoints;
    points.RemoveAll();
    if (!grid->PlotLocalRoute(&points, from, to, mask))
        return false;
    if (out)
        AppendPoints(out, points, grid);
    return true;
}

void NavMgr::Init()
{
    s_grids.Init("NavMgr: NavData array", HEAP_LOCATION, 1000);
    s_users.Init("NavMgr:user list", HEAP_LOCATION, 64, 32);
    s_projections.Init("NavMgr: grid proj array", HEAP_LOCATION, 64, 32);
    g_navScratch.m_plottedPoints.Init("NavMgr:points list", HEAP_LOCATION, 256);
    g_navScratch.m_rowSpans.Init("NavMgr::m_temporayConvPolygonData", HEAP_LOCATION, 16);
    InitJoinSearch();
    // Registered after the lists are set up, since a loaded grid goes straight into s_grids.
    StreamMgr::RegisterLoadCallback(RESTYPE_NAVMESHGRID, OnNavDataLoaded);
    StreamMgr::RegisterUnloadCallback(RESTYPE_NAVMESHGRID, OnNavDataUnloaded);

    // The handlers keep these addresses, which stay valid because s_debug is static.
    MessageHandlerTable::Register(SetDebugDrawMode, &s_debug.m_mode);
    MessageHandlerTable::Register(TweakBool, &s_debug.m_atCeiling);
    MessageHandlerTable::Register(TweakInt, &s_debug.m_gridIndex);
    MessageHandlerTable::Register(TweakInt, &s_debug.m_seedIndex);
}

void NavMgr::Shutdown()
{
    // First, so that no callback reaches the lists while they are taken down.
    StreamMgr::UnregisterLoadCallback(RESTYPE_NAVMESHGRID, OnNavDataLoaded);
    StreamMgr::UnregisterUnloadCallback(RESTYPE_NAVMESHGRID, OnNavDataUnloaded);
    // Needs s_grids, and so comes before its reset.
    for (NavData* grid : s_grids) // of packs that stay loaded
        grid->Shutdown();
    TermJoinSearch();
    g_navScratch.m_rowSpans.Reset();
    g_navScratch.m_plottedPoints.Reset();
    s_projections.Reset();
    s_users.Reset();
    s_grids.Reset();
}

// Pairs with EndLevel, which resets these two lists.
void NavMgr::BeginLevel()
{
    g_navScratch.m_lineCells.Init("NavMgr:Shared Link List", HEAP_MISSION, 200, 16);
    NavPath::InitNodeList(&g_navScratch.m_route, HEAP_MISSION, false);
}

void NavMgr::EndLevel()
{
    for (NavData* grid : s_grids)
    {
        // Joins live on the mission heap, while a grid may stay loaded; its list must not keep
        // pointers to them.
        while (NavJoin** join = grid->m_pRuntime->m_lstJoins.GetFirst())
            (*join)->Disconnect();
        grid->ClearCellBits(NAV_CELL_DYNAMIC_BLOCKER);
        grid->m_refloodRequested = true; // its ways still lead round them, and it may stay loaded
    }
    g_navScratch.m_lineCells.Reset();
    g_navScratch.m_route.Reset();
}

void NavMgr::Update()
{
    // However many marks a grid got since the last call, it is flooded once.
    for (NavData* grid : s_grids)
        if (grid->m_refloodRequested)
            grid->FloodAllSeeds();
    if (s_debug.m_mode != NavDrawMode::Off)
        DrawGrids();
}

PooledList<NavData*>& NavMgr::GetGrids()
{
    return s_grids;
}

// Wants a walkable cell right at the point, with its height within the tolerance; nothing around
// it is searched. Null if no grid has one.
NavData* NavMgr::FindNavDataAt(int cell, const Vec3& point, float heightTolerance)
{
    const auto findCell = [&](const NavData& grid, NavCell* out)
    { return grid.GetWalkableCellAt(point, heightTolerance, out); };
    return FindNearestOffer(cell, point, FLT_MAX, findCell).m_pGrid;
}

// Looks up to 4 cells around the point in each grid and accepts a centre less than 5 units away.
// On failure neither `point` nor `gridOut` is written.
bool NavMgr::FindNearestNavPoint(int cell, Vec3* point, NavData** gridOut, bool ignoreDynamic)
{
    constexpr int RingCount = 5;
    constexpr float MaxDistance = 5;
    const auto findCell = [&](const NavData& grid, NavCell* out)
    { return grid.FindNearestUsableCell(*point, RingCount, nullptr, ignoreDynamic, out); };
    const NavRoutePoint nearest = FindNearestOffer(cell, *point, MaxDistance, findCell);
    if (!nearest.m_pGrid)
        return false;
    *point = nearest.m_position;
    if (gridOut)
        *gridOut = nearest.m_pGrid;
    return true;
}

NavData* NavMgr::FindNavDataNear(const Vec3& point, int cell, bool ignoreDynamic)
{
    // A copy, because the search moves its point. If it fails, `grid` stays null.
    Vec3 moved = point;
    NavData* grid = nullptr;
    FindNearestNavPoint(cell, &moved, &grid, ignoreDynamic);
    return grid;
}

bool NavMgr::PlotRoute(Vec3* a, int cellA, int cellB, Vec3* b, NavRoute* out, const NavBlockerMask* mask,
                       const char** reason)
{
    const char* const failure = PlotOrGiveReason(a, cellA, cellB, b, out, mask);
    // Written only on failure; after a success the caller's old value is still there.
    if (failure && reason)
        *reason = failure;
    return !failure;
}

void NavMgr::UnregisterUser(std::uint32_t entityId)
{
    for (std::uint32_t& user : s_users)
        if (user == entityId)
            s_users.Remove(&user);
}

const NavGridProjection* NavMgr::FindGridProjection(std::uint32_t entityId)
{
    for (const NavGridProjection& projection : s_projections)
        if (projection.m_entityId == entityId)
            return &projection;
    return nullptr;
}

NavDebugSettings& NavMgr::GetDebugSettings()
{
    return s_debug;
}

// `variable` must be the NavDrawMode that Init registered. A missing value or "No" turns drawing
// off, and an unknown word leaves the mode as it is.
void NavMgr::SetDebugDrawMode(const CommsMessageData& message, void* variable)
{
    NavDrawMode& mode = *static_cast<NavDrawMode*>(variable);
    const char* const value = message.GetString("Value");
    if (!value || strcmp(value, "No") == 0)
        mode = NavDrawMode::Off;
    else if (strcmp(value, "Wireframe") == 0)
        mode = NavDrawMode::Wireframe;
    else if (strcmp(value, "Solid") == 0)
        mode = NavDrawMode::Solid;
}

void NavMgr::OnNavDataLoaded(GDBResType, const char* name, void* data, int)
{
    NavData* const grid = static_cast<NavData*>(data);
    // Checked before Init, which follows the header's counts to place pointers. A grid that fails
    // is neither listed nor set up, so its unloading finds no match and skips Shutdown, which
    // needs the runtime.
    if (!data || !grid->FitsInto(GameDB::GetDataMgr().GetChunkSize(name)))
    {
        LogHook("NavMgr: %s is damaged\n", name);
        return;
    }
    s_grids.PushBack(grid);
    grid->Init(name, HEAP_LOCATION);
}

void NavMgr::OnNavDataUnloaded(GDBResType, const char*, void* data, int)
{
    for (NavData*& grid : s_grids)
        if (grid == data)
        {
            // While the grid is still listed, as `grid` refers to the list's own entry.
            grid->Shutdown();
            s_grids.Remove(&grid);
        }
}
