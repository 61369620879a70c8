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
    std::int32_t m_nameHash;
    std::uint32_t m_missionCount; // of the hashes from m_missionHash on that count
    std::int32_t m_missionHash;
    std::int32_t m_locationHash;
    NameKey m_name; // the mission's, or the video's id
    NameKey m_mission;
    NameKey m_location;
    StoryNodeKind m_kind;
};
