// Routes within one grid: the ways to the seeds, and how two of them are joined.
#include "Nav/NavData.h"

#include "Nav/src/NavLocal.h"

#include <algorithm>
#include <climits>

// Spreads breadth first from the seed's cell and gives each cell it reaches the code of the step
// that leads back. A code takes 3 bits, so seed 2 uses bits 6 to 8. NAV_CELL_FLOODED must be clear
// beforehand, since cells that carry it are passed over.
void NavData::FloodSeed(int seed, MemHeapId queueHeap)
{
    NavCell seedCell;
    WorldToCell(m_seeds[seed].m_position, &seedCell);
    std::uint16_t* const seedWord = GetCell(seedCell);
    if (!seedWord)
        return;
    *seedWord |= NAV_CELL_FLOODED;

    PooledList<NavCell> queue;
    queue.Init("NavData: nav list queue", queueHeap, 256);
    queue.PushBack(seedCell);
    const int shift = 3 * seed;
    // `reached` points into the queue, so its entry is removed only after the last use.
    while (NavCell* const reached = queue.GetFirst())
    {
        for (int code = 0; code < 8; ++code)
        {
            // Subtracted, so that adding the same step at the neighbour leads back to `reached`.
            const NavCell neighbour = *reached - NavSteps[code];
            std::uint16_t* const word = GetCell(neighbour);
            if (!word || *word & NAV_CELL_FLOODED || !CanStep(*reached, neighbour, nullptr))
                continue;
            *word = (*word & ~(7 << shift)) | code << shift | NAV_CELL_FLOODED;
            queue.PushBack(neighbour);
        }
        queue.Remove(reached);
    }
    queue.Reset();
}

void NavData::FloodAllSeeds(MemHeapId queueHeap)
{
    for (std::uint32_t seed = 0; seed < m_seedCount; ++seed)
    {
        // The seeds share one flooded bit, so it has to be cleared before each of them.
        ClearCellBits(NAV_CELL_FLOODED);
        FloodSeed(seed, queueHeap);
    }
    m_refloodRequested = false;
}

// Follows the codes from cell to cell. The way is gathered in m_routeToPoint and appended at the
// end, so a failure leaves `out` as it was.
bool NavData::RouteToSeed(const Vec3& start, NavPointList* out, int seed, const NavBlockerMask* mask)
{
    constexpr int RingCount = 5;
    constexpr int MaxPoints = 2000; // ends the circles that old codes may make, too
    NavCell cell;
    NavCell goal;
    if (!FindNearestUsableCell(start, RingCount, mask, false, &cell) ||
        !FindNearestUsableCell(m_seeds[seed].m_position, RingCount, mask, false, &goal))
        return false;

    NavPointList& way = m_pRuntime->m_routeToPoint;
    way.RemoveAll();
    *way.Add() = GetCellCentre(cell);
    while (cell != goal)
    {
        // Cells that a door has cut off keep their old codes, which may lead between two of its cells.
        const NavCell next = cell + GetStepToSeed(*GetCell(cell), seed);
        if (!CanStep(cell, next, mask) || way.GetCount() == MaxPoints)
            return false;
        cell = next;
        *way.Add() = GetCellCentre(cell);
    }
    AppendPoints(out, way);
    return true;
}

// Plots both ends to each seed and keeps the seed with the fewest points in total: 30 + 20 beats
// 40 + 25, and a tie keeps the earlier seed. Appends to `out`, and leaves it alone if no seed can
// be reached from both ends.
bool NavData::PlotLocalRoute(NavPointList* out, const Vec3& a, const Vec3& b, const NavBlockerMask* mask)
{
    const NavPointList* fromA = nullptr;
    const NavPointList* fromB = nullptr;
    int shortest = INT_MAX;
    for (std::uint32_t seed = 0; seed < m_seedCount; ++seed)
    {
        NavPointList& wayA = m_pRuntime->m_routesA[seed];
        NavPointList& wayB = m_pRuntime->m_routesB[seed];
        wayA.RemoveAll();
        wayB.RemoveAll();
        if (RouteToSeed(a, &wayA, seed, mask) && RouteToSeed(b, &wayB, seed, mask) &&
            wayA.GetCount() + wayB.GetCount() < shortest)
        {
            shortest = wayA.GetCount() + wayB.GetCount();
            fromA = &wayA;
            fromB = &wayB;
        }
    }
    if (!fromA)
        return false;

    // Both ends walk towards the seed in step until they see each other, or else meet there.
    NavPointList& line = m_pRuntime->m_lineOfSight;
    int indexB = 0;
    // If A has 10 points, B has 6 and they see each other at index 3, the route is A0 to A3, the
    // line, then B3 to B0. Without sight it is A0 to A9, then B5 to B0.
    for (int indexA = 0; indexA < fromA->GetCount(); ++indexA)
    {
        *out->Add() = (*fromA)[indexA];
        indexB = std::min(indexA, fromB->GetCount() - 1);
        // A failed walk leaves its points behind, so the list is emptied for each try.
        line.RemoveAll();
        if (IsLineWalkable((*fromA)[indexA], (*fromB)[indexB], &line, mask))
        {
            AppendPoints(out, line);
            break;
        }
        indexB = fromB->GetCount() - 1;
    }
    for (; indexB >= 0; --indexB)
        *out->Add() = (*fromB)[indexB];
    return true;
}
