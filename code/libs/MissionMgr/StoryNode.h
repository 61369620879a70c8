#pragma once

#include "Base/Names.h"

#include <cstdint>

enum StoryNodeKind : std::int32_t
{
    STORY_MISSION = 0,
    STORY_MISSION_CONTINUED = 1, // the player's statistics run on
    STORY_VIDEO = 2,
    STORY_END = 3,
    STORY_MISSION_IN_PLACE = 4, // in the location as it stands
    STORY_MISSION_RESTARTED = 5,
};

// A step of the story.
struct StoryNode
{
    static constexpr int MaxMissions = 3;

    struct FurtherMission
    {
        NameKey m_mission;
        NameKey m_location;
    };

    std::int32_t m_nameHash;
    int m_missionCount; // 1, or 3 that are played in any order
    std::int32_t m_missionHash;
    std::int32_t m_locationHash;
    NameKey m_name; // the mission's, or the video's id
    NameKey m_mission;
    NameKey m_location;
    StoryNodeKind m_kind;
    FurtherMission m_further[MaxMissions - 1] = {};

    // From 0 on.
    const NameKey& GetMission(int index) const { return index ? m_further[index - 1].m_mission : m_mission; }
    const NameKey& GetLocation(int index) const
    {
        return index ? m_further[index - 1].m_location : m_location;
    }
};
