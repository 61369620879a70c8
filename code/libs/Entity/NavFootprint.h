#pragma once

#include "Base/Math.h"

struct Box;

// The cells of the navigation grid under a prop, which it can block. Nothing happens before it is measured,
// nor where there is no grid.
class NavFootprint
{
public:
    // The box is in the prop's own frame. The margin around it is counted in cells of the grid.
    void Measure(const Matrix44& world, const Box& box, int cell, float marginInCells);
    void SetBlocked(bool blocked) const;

private:
    Vec3 m_corners[4] = {};
    Vec3 m_position = {};
    std::int32_t m_cell = -1;
    bool m_isMeasured = false;
};
