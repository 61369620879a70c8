/*
 * Connects pairs of grids at a point and plots routes that cross several of them. Create looks up
 * a cell in both named grids and enters the join in both runtime lists; Disconnect undoes that.
 * PlotRouteOverJoins adds the two route ends as temporary nodes, runs a Dijkstra search over the
 * joins, and has each grid on the way plot its own leg. The node lists are shared, so
 * InitJoinSearch must come first and one search must end before the next begins.
 */
#include "Nav/NavJoin.h"

#include "Entity/EntityRecord.h"
#include "Nav/src/NavLocal.h"

#include <cfloat>

namespace
{
// Also holds the addresses of two locals of PlotRouteOverJoins, so its content is good only during
// that call. Search empties it first.
PooledList<NavJoin*> s_nodes;
PooledList<NavJoin*> s_legs; // the nodes that the route passes, without its start

// Fails if the grid is not found, or if it has no usable cell within 7 cells of the position.
bool FindEnd(const char* gridName, const Vec3& position, NavJoin::End* out)
{
    constexpr int RingCount = 8;
    NavData* const grid = GameDB::FindData<NavData>(RESTYPE_NAVMESHGRID, gridName);
    if (!grid)
        return false;
    NavCell cell;
    if (!grid->FindNearestUsableCell(position, RingCount, nullptr, false, &cell))
        return false;
    *out = { grid, cell, grid->GetCellCentre(cell) };
    return true;
}

// A route end lies in one grid, so the second end has none and Search skips it.
NavJoin MakeSearchNode(const NavRoutePoint& point, float distance)
{
    return { .m_position = point.m_position,
             .m_ends = { { .m_pGrid = point.m_pGrid, .m_point = point.m_position } },
             .m_search = { .m_open = true, .m_distance = distance } };
}

// Reads both grids unchecked. Joins in a grid's list have both, since Create enters a join only
// with two ends and Disconnect takes it out of both lists.
bool IsPassable(const NavJoin& join)
{
    return join.m_enabled && join.m_ends[0].m_pGrid->IsCellWalkable(join.m_ends[0].m_cell) &&
           join.m_ends[1].m_pGrid->IsCellWalkable(join.m_ends[1].m_cell);
}

// A join is in the lists of both its grids. The first pass closes them all, so that m_open tells
// the second which ones it has already added; in a single pass a join would be reset and added
// again at its second grid. Impassable joins stay closed, and Relax ignores them.
void OpenPassableJoins()
{
    for (NavData* grid : NavMgr::GetGrids())
        for (NavJoin* join : grid->m_pRuntime->m_lstJoins)
            join->m_search = { .m_open = false, .m_distance = FLT_MAX };
    for (NavData* grid : NavMgr::GetGrids())
        for (NavJoin* join : grid->m_pRuntime->m_lstJoins)
            if (!join->m_search.m_open && IsPassable(*join))
            {
                join->m_search.m_open = true;
                s_nodes.PushFront(join);
            }
}

// There are few joins, so a scan does. Null when none that is open has been reached.
NavJoin* FindNearestOpenNode()
{
    NavJoin* nearest = nullptr;
    for (NavJoin* node : s_nodes)
        if (node->m_search.m_open &&
            node->m_search.m_distance < (nearest ? nearest->m_search.m_distance : FLT_MAX))
            nearest = node;
    return nearest;
}

void Relax(NavJoin* from, NavData* grid, NavJoin* to)
{
    // Straight distances stand in for the ways inside a grid. A node at 10 offers a join 5 away
    // 15, which replaces 18 but not 12.
    const float distance = from->m_search.m_distance + Distance(from->m_position, to->m_position);
    if (to->m_search.m_open && distance < to->m_search.m_distance)
        to->m_search = { true, distance, from, grid };
}

bool Search(NavJoin* start, NavJoin* goal)
{
    s_nodes.RemoveAll();
    s_nodes.PushFront(start);
    s_nodes.PushFront(goal);
    OpenPassableJoins();
    while (NavJoin* const node = FindNearestOpenNode())
    {
        // The goal counts when it is the nearest open node, not when first reached, as a shorter
        // way may still turn up until then.
        if (node == goal)
            return true;
        node->m_search.m_open = false;
        for (const NavJoin::End& end : node->m_ends)
        {
            if (!end.m_pGrid)
                continue;
            for (NavJoin* join : end.m_pGrid->m_pRuntime->m_lstJoins)
                Relax(node, end.m_pGrid, join);
            // The goal is in no grid's list, so it has to be offered separately.
            if (end.m_pGrid == goal->m_ends[0].m_pGrid)
                Relax(node, end.m_pGrid, goal);
        }
    }
    return false;
}

const Vec3& GetPointIn(const NavJoin& node, const NavData* grid)
{
    return node.m_ends[node.m_ends[0].m_pGrid == grid ? 0 : 1].m_point;
}
}

bool NavJoin::Create(const NamedData* node, GDBHandle* out)
{
    NavJoin* const join = AllocEntity<NavJoin>("Entity:NavJoin");
    join->m_name = node->GetStringOrNull("Name");
    join->m_enabled = true;
    EntityFactory::AddEntity(node, join, &join->m_handle, Kind, Destroy);
    node->GetVector("Position", &join->m_position);

    End ends[2];
    // Both ends or none: if either is not found, the join still exists as an entity but enters no
    // list, and the search never meets it.
    if (FindEnd(node->GetText("NavigationMesh0"), join->m_position, &ends[0]) &&
        FindEnd(node->GetText("NavigationMesh1"), join->m_position, &ends[1]))
        for (int i = 0; i < 2; ++i)
        {
            join->m_ends[i] = ends[i];
            ends[i].m_pGrid->m_pRuntime->m_lstJoins.PushBack(join);
        }
    if (out)
        *out = join->m_handle;
    return true;
}

void NavJoin::Destroy(void* data)
{
    NavJoin* const join = static_cast<NavJoin*>(data);
    // Must precede the free, as the grids' lists point to the join.
    join->Disconnect();
    GameDB::Remove(&join->m_handle);
    MemMgr::Free(join, HEAP_MISSION);
}

void NavJoin::Disconnect()
{
    for (End& end : m_ends)
        if (NavData* const grid = std::exchange(end.m_pGrid, nullptr))
            for (NavJoin*& join : grid->m_pRuntime->m_lstJoins)
                if (join == this)
                    grid->m_pRuntime->m_lstJoins.Remove(&join);
}

void InitJoinSearch()
{
    s_nodes.Init("NavMgr:Dijkstra Nodes", HEAP_LOCATION, 128);
    s_legs.Init("NavMgr:navpath list", HEAP_LOCATION, 256);
}

void TermJoinSearch()
{
    s_nodes.Reset();
    s_legs.Reset();
}

// The search does not see the mask, which applies only while the legs are plotted. A leg it closes
// makes the whole plot fail rather than try other joins, and `out` then keeps the legs before it.
const char* PlotRouteOverJoins(const NavRoutePoint& a, const NavRoutePoint& b, NavRoute* out,
                               const NavBlockerMask* mask)
{
    NavJoin start = MakeSearchNode(a, 0);
    NavJoin goal = MakeSearchNode(b, FLT_MAX);
    if (!Search(&start, &goal))
        return "NoneFound";

    s_legs.RemoveAll();
    // Walks back from the goal and puts each node in front, so a way over joins J1 and J2 gives
    // J1, J2, goal: three legs, each across the grid noted in its later node.
    for (NavJoin* node = &goal; node != &start; node = node->m_search.m_pPrevious)
        s_legs.PushFront(node);
    for (const NavJoin* node : s_legs)
    {
        NavData* const grid = node->m_search.m_pCrossed;
        if (!PlotLeg(grid, GetPointIn(*node->m_search.m_pPrevious, grid), GetPointIn(*node, grid), out, mask))
            return "PlotNavRouteFromAToB";
    }
    return nullptr;
}
