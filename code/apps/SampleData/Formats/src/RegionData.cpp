/*
 * Adds box regions to a level as nodes, and hangs events on them through chained calls.
 * DefineRegion sets what all regions share, and AddRegion also has them created immediately.
 * EventRegionData starts from such a node and adds numbered events to it.
 */
#include "SampleData/Formats/RegionData.h"

LevelData::Node& DefineRegion(LevelData& level, const std::string& name, const char* type,
                              const RegionBox& box)
{
    // The given position is the middle of the box's floor, while the node wants its centre: a
    // floor at height 2 and a size of 4 give 4.
    return level.Add(name)
        .Set("EntityType", type)
        .Set("Type", "Box")
        .Set("TriggeredBy", "Aldren")
        .Set("Position", box.m_position + WorldUp * (box.m_size.y / 2))
        .Set("Size", box.m_size);
}

LevelData::Node& AddRegion(LevelData& level, const std::string& name, const char* type, const RegionBox& box)
{
    return DefineRegion(level, name, type, box).Set("Creation", "Immediate");
}

EventRegionData::EventRegionData(LevelData& level, const std::string& name, const RegionBox& box)
    : m_node(AddRegion(level, name, "EventRegion", box).Set("StartActive", true))
{
}

EventRegionData& EventRegionData::AddEvent(const char* trigger, const char* action, const std::string& target)
{
    // Advances before any field is set, so the fields of a new event do not fall under the
    // previous number.
    ++m_last;
    With("Event", action).With("EventAction", trigger).With("OneShot", true);
    return target.empty() ? *this : With("TargetEntity", target);
}

EventRegionData& EventRegionData::OnEnter(const char* action, const std::string& target)
{
    return AddEvent("ON_ENTER", action, target);
}

EventRegionData& EventRegionData::AfterSpells(int count, const char* action, const std::string& target)
{
    // The event has to be added first, so that the spell conditions belong to it.
    AddEvent("ON_SPELL", action, target);
    return With("NumSpells", count).With("SpellScaleHard", 1.0f).With("ValidSpells", "ANY_PLAYER");
}
