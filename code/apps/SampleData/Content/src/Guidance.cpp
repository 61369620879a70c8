/*
 * Places the regions of a level that speak to the player or react to where he goes. The functions
 * take a RegionBox, add one region for it and then set the properties that tell the kinds apart.
 * The texts share AddText, and AddAdvice builds on AddTip, so a change to either reaches the
 * functions above it.
 */
#include "SampleData/Content/Guidance.h"

namespace
{
LevelData::Node& AddText(LevelData& level, const char* type, const char* text, const RegionBox& box)
{
    // The name joins type and text: "Help" and "Jump" give "Help:Jump", so the same text in two
    // places gives the same name twice.
    return AddRegion(level, std::string(type) + ":" + text, "Region_ObjectiveText", box)
        .Set("ObjectiveText", text)
        .Set("TextType", type);
}
}

LevelData::Node& AddRegion(LevelData& level, const std::string& name, const char* type, const RegionBox& box)
{
    return AddRegion(level, name, type, box.m_position, box.m_size);
}

LevelData::Node& AddTip(LevelData& level, const char* text, const RegionBox& box)
{
    constexpr float AsLongAsItTakes = 600;
    return AddText(level, "Help", text, box).Set("KillOnExit", true).Set("TimeToDisplay", AsLongAsItTakes);
}

LevelData::Node& AddAdvice(LevelData& level, const char* text, const RegionBox& box)
{
    // AddTip has already set TimeToDisplay to 600, so here the value is changed.
    return AddTip(level, text, box).Change("TimeToDisplay", 12.0f);
}

void AddObjective(LevelData& level, const char* text, const RegionBox& box)
{
    AddText(level, "Objective", text, box).SetText("TriggerOnce", "true");
}

LevelData::Node& AddConversation(LevelData& level, const std::string& dialogue, const RegionBox& box)
{
    return AddRegion(level, "Talk:" + dialogue, "Region_TriggerDialogue", box)
        .SetText("TriggerOnce", "true")
        .Set("EnterConversation", dialogue)
        .Set("ActorsMaxDistance", 15.0f)
        .Set("Timeout", 5.0f);
}

void AddCheckpointOnce(LevelData& level, const std::string& name, const RegionBox& box)
{
    AddCheckpoint(level, name, box.m_position, box.m_size).SetText("TriggerOnce", "true");
}

void AddPitfall(LevelData& level, const std::string& name, const RegionBox& box)
{
    AddEvent(AddEventRegion(level, name, box.m_position, box.m_size), "ON_ENTER", "MissionFailImmediate");
}

LevelData::Node& AddRemoval(LevelData& level, const std::string& name, const RegionBox& box,
                            const std::vector<std::string>& entities)
{
    // The two lists run in parallel: three entities need "Entity" three times, and no entities
    // leave both empty.
    return AddRegion(level, name, "Region_KillObjects", box)
        .SetItems("ObjectType", std::vector<std::string>(entities.size(), "Entity"))
        .SetItems("ObjectToKill", entities);
}
