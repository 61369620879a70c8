#pragma once

#include "SampleData/Content/Regions.h"

#include <string>
#include <vector>

// The space of a region: a box that stands on its position.
struct RegionBox
{
    Vec3 m_position;
    Vec3 m_size;
};
LevelData::Node& AddRegion(LevelData& level, const std::string& name, const char* type, const RegionBox& box);

// What leads the player through a location. Each acts when the hero enters its box. Texts are given by their
// ids (src/Screens/Texts.cpp).

// Shown while he is there, or until another takes its place. Its region is named "Help:<text>".
LevelData::Node& AddTip(LevelData& level, const char* text, const RegionBox& box);
// The same, but for a while only: advice that asks for no deed.
LevelData::Node& AddAdvice(LevelData& level, const char* text, const RegionBox& box);
void AddObjective(LevelData& level, const char* text, const RegionBox& box);
// Sounds.h has what they say.
LevelData::Node& AddConversation(LevelData& level, const std::string& dialogue, const RegionBox& box);

// After a defeat he stands at the foot of the box, facing along z. It is spent for good, whereas an
// AddCheckpoint (Regions.h) is there again after each retry.
void AddCheckpointOnce(LevelData& level, const std::string& name, const RegionBox& box);

void AddPitfall(LevelData& level, const std::string& name, const RegionBox& box); // the mission fails
// Takes those entities away.
LevelData::Node& AddRemoval(LevelData& level, const std::string& name, const RegionBox& box,
                            const std::vector<std::string>& entities);
