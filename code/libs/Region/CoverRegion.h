#pragma once

#include "Base/Math.h"

struct GameCoverPoint;

// A box that makes cover points of its own.
struct CoverRegion
{
    // The points of all cover regions, in the order of the regions and of their lists.
    static void ForEachPoint(void (*visit)(GameCoverPoint& point));
};

// Whether the box of any cover region, enlarged by that factor, holds the point.
bool IsPointInCoverRegion(const Vec3& point, float factor);
