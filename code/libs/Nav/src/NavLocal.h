#pragma once

#include "Base/PooledList.h"
#include "Nav/NavMgr.h"

struct NavJoin;

// What a loaded grid keeps beside its image. The point lists are valid until its next plot.
struct NavDataRuntime
{
    MemHeapId m_heap;
    PooledList<NavJoin*> m_lstJoins;
    NavPointList m_routeToPoint;
    NavPointList m_routesA[NavData::MaxSeeds];
    NavPointList m_routesB[NavData::MaxSeeds];
    NavPointList m_lineOfSight;
};

struct NavRowSpan
{
    std::int32_t m_firstColumn;
    std::int32_t m_lastColumn;
};

// Lists that keep their memory from call to call. Their users do not nest.
struct NavScratch
{
    NavPointList m_plottedPoints;
    IndexedPool<NavRowSpan> m_rowSpans;

    // These two exist between NavMgr::BeginLevel and EndLevel.
    NavPointList m_lineCells;
    NavRoute m_route;
};
extern NavScratch g_navScratch;

// The cells of a Bresenham line, one after the other. It has no end of its own.
class NavLineStepper
{
public:
    NavLineStepper(NavCell from, NavCell to)
    {
        const NavCell delta = to - from;
        const NavCell columnStep = { delta.m_column < 0 ? -1 : 1, 0 };
        const NavCell rowStep = { 0, delta.m_row < 0 ? -1 : 1 };
        const int columns = delta.m_column * columnStep.m_column;
        const int rows = delta.m_row * rowStep.m_row;
        m_alongColumns = columns >= rows;
        m_majorStep = m_alongColumns ? columnStep : rowStep;
        m_minorStep = m_alongColumns ? rowStep : columnStep;
        m_major = m_alongColumns ? columns : rows;
        m_minor = m_alongColumns ? rows : columns;
        m_error = -m_major;
        m_to = to;
    }

    // Judged along the longer axis alone.
    bool HasReachedEnd(NavCell cell) const
    {
        return m_alongColumns ? cell.m_column == m_to.m_column : cell.m_row == m_to.m_row;
    }

    NavCell Step(NavCell cell)
    {
        m_error += 2 * m_minor;
        if (m_error < 0)
            return cell + m_majorStep;
        m_error -= 2 * m_major;
        return cell + m_majorStep + m_minorStep;
    }

private:
    NavCell m_to;
    NavCell m_majorStep;
    NavCell m_minorStep;
    int m_major;
    int m_minor;
    int m_error;
    bool m_alongColumns;
};

inline void AppendPoints(NavPointList* out, const NavPointList& points)
{
    for (int i = 0; i < points.GetCount(); ++i)
        *out->Add() = points[i];
}

inline void AppendPoints(NavRoute* out, const NavPointList& points, NavData* grid)
{
    for (int i = 0; i < points.GetCount(); ++i)
        *out->Add() = { grid, points[i] };
}

// The search over the joins; see NavMgr::PlotRoute. Null on success, else the reason.
void InitJoinSearch();
void TermJoinSearch();
const char* PlotRouteOverJoins(const NavRoutePoint& a, const NavRoutePoint& b, NavRoute* out,
                               const NavBlockerMask* mask);
bool PlotLeg(NavData* grid, const Vec3& from, const Vec3& to, NavRoute* out, const NavBlockerMask* mask);

void DrawNavCells(const NavData& grid, bool solid, bool atCeiling);
void DrawNavFlow(const NavData& grid, int seed);
