/*
 * Works out the ground rectangle a prop covers and marks its cells in the navigation grid. Measure
 * stores the corners, and SetBlocked uses them as stored, so the same area can be freed after the
 * prop has moved.
 */
#include "Entity/NavFootprint.h"

#include "Nav/NavMgr.h"
#include "Physics/Intersect.h"

#include <algorithm>

void NavFootprint::Measure(const Matrix44& world, const Box& box, int cell, float marginInCells)
{
    m_position = world.GetTranslation();
    m_cell = cell;
    const NavData* const grid = NavMgr::FindNavDataNear(m_position, cell, true);
    constexpr float MarginWithoutGrid = 0.5f;
    const float margin = grid ? marginInCells * grid->m_cellSize : MarginWithoutGrid;

    // The half size follows the matrix's scale but the margin does not: scale 2, half size 1 and
    // margin 0.5 reach 2.5, not 3.
    const auto getReach = [&](int axis)
    { return world.GetRow(axis) * box.m_half[axis] + world.GetRow(axis).Normalized() * margin; };
    const Vec3 centre = world.TransformPoint(Flattened(box.m_centre));
    const Vec3 right = getReach(0);
    const Vec3 forward = getReach(2);
    const Vec3 corners[] = { centre + right + forward, centre + right - forward, centre - right - forward,
                             centre - right + forward };
    std::ranges::copy(corners, m_corners);
    m_isMeasured = true;
}

void NavFootprint::SetBlocked(bool blocked) const
{
    // Does nothing before Measure or where no grid is found. The grid's flag has the opposite
    // sense, hence the negation.
    if (NavData* const grid = m_isMeasured ? NavMgr::FindNavDataNear(m_position, m_cell, true) : nullptr)
        grid->MarkQuadCells(m_corners, !blocked);
}
