#pragma once

#include "SampleData/Formats/LevelData.h"

#include <string>

// The space of a region: a box that stands on its position.
struct RegionBox
{
    Vec3 m_position;
    Vec3 m_size;
};

// A region of that entity type, which the hero triggers. AddRegion has it made with the location;
// DefineRegion leaves that to a script.
LevelData::Node& DefineRegion(LevelData& level, const std::string& name, const char* type,
                              const RegionBox& box);
LevelData::Node& AddRegion(LevelData& level, const std::string& name, const char* type, const RegionBox& box);

// An event region that is active from the start. Each of its events fires once:
//
//     EventRegionData(level, "Door", box).OnEnter("Activate", "Lamp").AfterSpells(3, "LogicMessage",
//     "Script");
class EventRegionData
{
public:
    EventRegionData(LevelData& level, const std::string& name, const RegionBox& box);

    EventRegionData& OnEnter(const char* action, const std::string& target = {});
    EventRegionData& AfterSpells(int count, const char* action,
                                 const std::string& target = {}); // of the hero

    // A parameter of the last event.
    template<class Value>
    EventRegionData& With(const char* key, const Value& value)
    {
        m_node.Set(NameKey::MakeIndexed(key, m_last), value);
        return *this;
    }

private:
    EventRegionData& AddEvent(const char* trigger, const char* action, const std::string& target);

    LevelData::Node& m_node;
    int m_last = -1;
};
