#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/LevelData.h"

#include <initializer_list>
#include <string>

class PackWriter;

// The things of the sample game that move, break and shoot. Each stands on its position, and brings its
// meshes and effects into the location's pack, which must have the surfaces (Surfaces.h). Each returns the
// node of its entity, for further keys.

inline constexpr float CrateSize = 0.9f;

// Six panels: a shot knocks one out, a blast parts them all.
LevelData::Node& AddCrate(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position,
                          float degrees = 0);
// It stays whole, and rolls.
LevelData::Node& AddBarrel(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position);

// Two leaves across an opening of 3 m along x, which swing either way. Its posts are terrain: add it before
// the navigation.
LevelData::Node& AddGate(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position,
                         float degrees = 0);

// A low wall of 3 m along x. So many hits make a breach in it, and as many again leave rubble that stops
// nobody.
LevelData::Node& AddBreakableWall(PackWriter& pack, LevelData& level, const std::string& name,
                                  const Vec3& position, float degrees = 0, int hits = 3);

// Its fire lies at this height, hurts within 4 m when it is set off, and burns again after 8 seconds.
inline constexpr float BrazierHeight = 1.25f;
LevelData::Node& AddBrazier(PackWriter& pack, LevelData& level, const std::string& name,
                            const Vec3& position);

// An orb above a pillar that shoots at the entity of that name every two seconds, and misses twice at first.
inline constexpr float TurretHeight = 2.1f;
LevelData::Node& AddTurret(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position,
                           const std::string& target, const char* spell = "Dolorix");

// Both hold the item that the record of that name describes. A chest opens towards -z.
LevelData::Node& AddChest(PackWriter& pack, LevelData& level, const std::string& name, const char* item,
                          const Vec3& position, float degrees = 0);
// It floats above its position, and is taken by whoever comes near.
LevelData::Node& AddPickup(PackWriter& pack, LevelData& level, const std::string& name, const char* item,
                           const Vec3& position);
// Pickups in a row, each a step further on.
void AddFinds(PackWriter& pack, LevelData& level, std::initializer_list<const char*> items, const Vec3& first,
              const Vec3& step);
