#include "SampleData/Content/Guidance.h"

namespace
{
LevelData::Node& AddText(LevelData& level, const char* type, const char* text, const RegionBox& box)
{
    return AddRegion(level, std::string(type) + ":" + text, "Region_ObjectiveText", box)
        .Set("ObjectiveText", text)
        .Set("TextType", type);
}
}

void AddTip(LevelData& level, const char* text, const RegionBox& box)
{
    AddText(level, "Help", text, box).Set("KillOnExit", true).Set("TimeToDisplay", 30.0f);
}

void AddObjective(LevelData& level, const char* text, const RegionBox& box)
{
    AddText(level, "Objective", text, box).SetText("TriggerOnce", "true");
}

void AddConversation(LevelData& level, const std::string& dialogue, const RegionBox& box)
{
    AddRegion(level, "Talk:" + dialogue, "Region_TriggerDialogue", box)
        .SetText("TriggerOnce", "true")
        .Set("EnterConversation", dialogue)
        .Set("ActorsMaxDistance", 15.0f)
        .Set("Timeout", 5.0f);
}

void AddCheckpoint(LevelData& level, const std::string& name, const RegionBox& box)
{
    level.Add(name + "Place").SetPlace(box.m_position, 180); // he appears with his back to where it points
    AddRegion(level, name, "Region_Checkpoint", box)
        .Set("StartEnabled", true)
        .SetText("TriggerOnce", "true")
        .Set("PlayerSpawnLocation", name + "Place");
}

void AddPitfall(LevelData& level, const std::string& name, const RegionBox& box)
{
    EventRegionData(level, name, box).OnEnter("MissionFailImmediate");
}

void AddGoal(LevelData& level, const std::string& name, const RegionBox& box)
{
    EventRegionData(level, name, box).OnEnter("MissionComplete");
}
