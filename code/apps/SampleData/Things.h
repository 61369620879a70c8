#pragma once

#include "Base/Math.h"

#include <cstdint>
#include <string>

class LevelData;
class PackWriter;

// What the sample locations are furnished with. Lengths are metres, y points up; a thing stands on its
// position. Each function also writes the resources that its thing needs into the location's pack.

// Floors and walls: boxes that never move.
void AddTerrain(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& size,
                const Vec3& position);

// A box somewhere in the room, turned by so many degrees.
void AddProp(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& size,
             const Vec3& position, float degrees = 0);

// Colours are 0xRRGGBB.
void AddLamp(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range);

void AddPlayer(LevelData& level, const Vec3& position, float degrees = 0);

// Where a mission lets the player begin.
void AddStart(LevelData& level, const std::string& name, const Vec3& position, float degrees = 0);
