#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/LevelData.h"

#include <string>

// Unseen boxes that answer the hero. Each stands on its position, is switched on, and returns its node for
// further keys.

// Of any type, such as "Region_GameEvent".
LevelData::Node& AddRegion(LevelData& level, const std::string& name, const char* type, const Vec3& position,
                           const Vec3& size = { 2, 3, 2 });

// Give it its events:
//
//     AddEvent(AddEventRegion(level, "Exit", { 0, 0, 8 }), "ON_ENTER", "MissionComplete");
LevelData::Node& AddEventRegion(LevelData& level, const std::string& name, const Vec3& position,
                                const Vec3& size = { 2, 3, 2 });

// One event of a region, for its further keys.
struct RegionEvent
{
    LevelData::Node& m_region;
    int m_index;

    template<class Value>
    const RegionEvent& Set(const char* key, const Value& value) const
    {
        m_region.Set(NameKey::MakeIndexed(key, m_index), value);
        return *this;
    }
};
// When: "ON_ENTER", "ON_INSIDE", "ON_EXIT" or "ON_SPELLS". A message needs a target.
RegionEvent AddEvent(LevelData::Node& region, const char* when, const std::string& action,
                     const std::string& target = {});

// He begins again where it stands.
LevelData::Node& AddCheckpoint(LevelData& level, const std::string& name, const Vec3& position,
                               const Vec3& size = { 2, 3, 2 });

// Something to use within 1.5 m, so many times (0: for ever).
LevelData::Node& AddSwitch(LevelData& level, const std::string& name, const Vec3& position, int uses = 0);
