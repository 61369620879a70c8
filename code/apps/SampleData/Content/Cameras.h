#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/LevelData.h"

#include <cstdint>
#include <string>
#include <vector>

class PackWriter;

// The cameras and looks of the sample game. All are made when their location is loaded. Each function that
// returns a node has set the keys that its comment does not name: a key that is set twice keeps the first.

// What goes with the hero: "FollowCamera", "ShotCamera", the reticules and "HealthVignette".
void AddHeroView(PackWriter& pack, LevelData& level);

// Rides on the first line of points, and looks at the place on the second that is nearest to the hero. Both
// need as many points. Open: "Movement", "SplinePriority", the flags and the keys of a chase.
LevelData::Node& AddSplineCamera(LevelData& level, const std::string& name, const std::vector<Vec3>& track,
                                 const std::vector<Vec3>& targets, float blendSeconds = 0.8f);
// Flies to three metres from the entity, and stays for as long again.
LevelData::Node& AddZoomCamera(LevelData& level, const std::string& name, const std::string& target,
                               float seconds = 1);
LevelData::Node& AddDuelCamera(LevelData& level, const std::string& name);

// With grain and blur; it takes a quarter of a second either way. Open: "Priority", "OneShotDuration", the
// vignette's keys.
LevelData::Node& AddSlowMotion(LevelData& level, const std::string& name, float timeFactor);
// Turns the picture to shades of one colour, 0xRRGGBB, within half a second. Open: "DrivenByTimeLine".
LevelData::Node& AddColourLook(PackWriter& pack, LevelData& level, const std::string& name,
                               std::uint32_t colour, float amount = 1);
