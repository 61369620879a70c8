#pragma once

#include "Base/Math.h"

#include <string>

class LevelData;
class PackWriter;

// The part of a location that one navigation grid covers.
struct NavArea
{
    Vec3 m_low; // corners of a box. Of floors above each other, the grid takes the highest within it
    Vec3 m_high;
    Vec3 m_start; // what cannot be walked to from here, such as the top of a wall, is left out
    float m_cellSize = 0.5f;
};

// Surveys the collision of all terrain that the pack and its level data have so far, and writes a "NAVG:"
// grid and the "COVER:" points on it, both under that name:
//
//     AddNavigation(pack, level, "world/yard", { { -10, -1, -10 }, { 10, 3, 10 }, heroPosition });
//
// A cell is walkable where a person has room to stand on it. Cover is what is higher than 0.8 and lower than
// 1.35. Throws std::runtime_error when no cell of the area is walkable.
void AddNavigation(PackWriter& pack, const LevelData& level, const std::string& name, const NavArea& area);

// Lets routes cross between two grids where they touch.
void AddNavJoin(LevelData& level, const std::string& name, const Vec3& position, const std::string& grid0,
                const std::string& grid1);
