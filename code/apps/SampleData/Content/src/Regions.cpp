/*
 * Adds trigger boxes, checkpoints and switches to a level as nodes with their properties set.
 * AddEventRegion and AddCheckpoint build on AddRegion, and AddEvent then hangs numbered events on
 * a region, one for each call.
 */
#include "SampleData/Content/Regions.h"

LevelData::Node& AddRegion(LevelData& level, const std::string& name, const char* type, const Vec3& position,
                           const Vec3& size)
{
    // A little into the floor, so that his feet are inside too.
    constexpr float Sunk = 0.1f;
    // Callers give the middle of the box's foot, the node wants its centre. For a height of 2 the
    // centre is 0.9 up, so the box spans -0.1 to 1.9.
    return level.Add(name)
        .Set("EntityType", type)
        .Set("Creation", "Immediate")
        .Set("Type", "Box")
        .Set("Position", position + WorldUp * (size.y / 2 - Sunk))
        .Set("Size", size)
        .Set("TriggeredBy", "Aldren")
        .Set("StartEnabled", true);
}

LevelData::Node& AddEventRegion(LevelData& level, const std::string& name, const Vec3& position,
                                const Vec3& size)
{
    return AddRegion(level, name, "EventRegion", position, size).Set("StartActive", true);
}

RegionEvent AddEvent(LevelData::Node& region, const char* when, const std::string& action,
                     const std::string& target)
{
    // Looks for the first index without an Event, so calls for one region number themselves: after
    // 0 and 1 comes 2.
    RegionEvent event = { region, 0 };
    while (region.Has(NameKey::MakeIndexed("Event", event.m_index)))
        ++event.m_index;
    event.Set("EventAction", when).Set("Event", action);
    // Without a target the property is left out altogether.
    if (!target.empty())
        event.Set("TargetEntity", target);
    return event;
}

LevelData::Node& AddCheckpoint(LevelData& level, const std::string& name, const Vec3& position,
                               const Vec3& size)
{
    // The spawn is a node of its own, which the region finds by this name.
    level.Add(name + "Spawn").SetPlace(position, 180); // he faces away from a spawn locator's forward
    return AddRegion(level, name, "Region_Checkpoint", position, size)
        .Set("PlayerSpawnLocation", name + "Spawn");
}

LevelData::Node& AddSwitch(LevelData& level, const std::string& name, const Vec3& position, int uses)
{
    return level.Add(name)
        .Set("EntityType", "Switch")
        .Set("Creation", "Immediate")
        .Set("Position", position)
        .Set("Proximity", 1.5f)
        .Set("UseCount", uses);
}
