#pragma once

#include "SampleData/Content/Person.h"
#include "SampleData/Formats/LevelData.h"

#include <string>
#include <vector>

// Those who are about in a location besides the hero. The pack must have the surfaces.

// A character of that entity type. Its move tree walks while "bWalk" or "bJogging" is set, talks, panics, and
// holds the poses of the story's figures.
LevelData::Node& AddCharacter(PackWriter& pack, LevelData& level, const std::string& name, const char* type,
                              const PersonLook& look, const Vec3& position, float degrees = 0);

// Stands about, and talks to another who stands 1.5 to 2 in front of it.
LevelData::Node& AddBystander(PackWriter& pack, LevelData& level, const std::string& name,
                              const PersonLook& look, const Vec3& position, float degrees = 0);
// Walks to and fro through those points.
LevelData::Node& AddWalker(PackWriter& pack, LevelData& level, const std::string& name,
                           const PersonLook& look, const std::vector<Vec3>& points);
// Leads the way through those points, and waits when the hero is further off than the tether. At the last
// point she is gone.
LevelData::Node& AddGuide(PackWriter& pack, LevelData& level, const std::string& name, const PersonLook& look,
                          const std::vector<Vec3>& points, float tether);
