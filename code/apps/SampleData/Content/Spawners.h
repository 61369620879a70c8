#pragma once

#include "SampleData/Formats/LevelData.h"

#include <string>
#include <vector>

// One who comes from a template: a node without a "Creation", such as DefineSoldier's.
struct SentMember
{
    std::string m_template;
    Vec3 m_position;
    float m_degrees = 180;
};

struct SentWave
{
    std::vector<SentMember> m_members;
    float m_delay = 0;  // seconds to the first
    int m_initial = -1; // come together; -1: all
    int m_maximum = -1; // alive at once; -1: any number
    float m_rate = 1;   // seconds from one to the next
    // Templates of those who come when it is beaten, at their places.
    std::vector<std::string> m_followers = {};
};

// A "Spawner2" that sends these waves one after the other. It is made at once, unless its "Creation" is
// changed.
LevelData::Node& AddSpawner(LevelData& level, const std::string& name, const std::vector<SentWave>& waves);

// Helps that squad while it fights. The templates must have the "Creation" "ByReinforcementSpawner"; those
// who fly come at the second places.
LevelData::Node& AddReinforcements(LevelData& level, const std::string& name, const std::string& squad,
                                   const std::vector<std::string>& templates,
                                   const std::vector<Vec3>& groundPlaces,
                                   const std::vector<Vec3>& airPlaces = {});
