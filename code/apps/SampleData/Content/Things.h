#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/LevelData.h"

#include <cstdint>
#include <string>

class PackWriter;
struct RenderSettings;

// What the sample locations are furnished with. Lengths are metres, y points up; a thing stands on its
// position. Each function also writes the mesh of its thing into the location's pack, which must have the
// surfaces (Surfaces.h).

// Draws the mesh of that name, which is in the pack already, as it lies in the world.
LevelData::Node& PlaceTerrain(LevelData& level, const std::string& name, const std::string& cell);

// Floors and walls: solid boxes that never move. In a location with portal data they name their cell.
void AddTerrain(PackWriter& pack, LevelData& level, const std::string& name, const std::string& surface,
                const Vec3& size, const Vec3& position, const std::string& cell = {});

// A box somewhere in the room, turned by so many degrees.
void AddProp(PackWriter& pack, LevelData& level, const std::string& name, const std::string& surface,
             const Vec3& size, const Vec3& position, float degrees = 0);

void AddBall(PackWriter& pack, LevelData& level, const std::string& name, float radius, const Vec3& position);
void AddFence(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& size,
              const Vec3& position, float degrees = 0);

// A basin full of water. A location shows the water of one.
void AddBasin(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& size,
              const Vec3& position);

// The light of the sky: render parameters, as the game's own files have them. What they do not name is as in
// a program that was just started.
void AddDaylight(PackWriter& pack, LevelData& level, const std::string& parameters);
std::string DescribeRenderSettings(const RenderSettings& settings); // as render parameters

// Colours are 0xRRGGBB.
void AddLamp(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range);
// Shines downwards.
void AddSpot(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range);
// Lies along x.
void AddTube(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range, float length);

// He knows only his first spell, unless his node is given others.
LevelData::Node& AddPlayer(PackWriter& pack, LevelData& level, const Vec3& position, float degrees = 0);
// As the story has him: with his six spells and his shield.
void AddTrainedPlayer(PackWriter& pack, LevelData& level, const Vec3& position);

// Where a mission lets the player begin, and which way he faces.
void AddStart(LevelData& level, const std::string& name, const Vec3& position, float degrees = 0);
