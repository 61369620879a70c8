#include "MissionMgr/StoryFlow.h"

#include "Base/PooledList.h"
#include "MissionMgr/MissionMgr.h"

#include <cstring>

namespace
{
PooledList<StoryNode> s_nodes;
NameTable s_locations; // in the story's order
NameKey s_current;     // name of the current step

void AddNode(const char* name, const char* mission, const char* location, StoryNodeKind kind)
{
    s_nodes.PushBack({ NameHash(name), 1, NameHash(mission), NameHash(location), NameKey(name),
                       NameKey(mission), NameKey(location), kind });
    if (s_locations.Find(location) < 0)
        s_locations.Insert(location, s_locations.GetNextFreeIndex());
}

const char* GetNeighbour(const char* location, int step)
{
    const int index = location ? s_locations.Find(location) : -1;
    return index < 0 || index + step < 0 ? nullptr : s_locations.GetText(index + step);
}
}

void StoryFlow::Init()
{
    s_nodes.Init("MissionMgr::MissionNodeFlow", HEAP_MAIN, 33);
    s_locations.Init("MissionMgr::LocationFlow", HEAP_MAIN, 1024, 1024, 1024, 1024);
    s_current = {};

    AddNode("mis_10a_brackenhallvarious_pt1", "mis_10a_brackenhallvarious_pt1", "hc_battle_1", STORY_MISSION);
    AddNode("CS11", "missionplayvideo", "hc_viaduct_court_dam_boss_1", STORY_VIDEO);
    AddNode("mis_10_c_velsa_gorvath", "mis_10_c_velsa_gorvath", "hc_viaduct_court_dam_boss_1", STORY_MISSION);
}

void StoryFlow::Shutdown()
{
    s_nodes.Reset();
    s_locations.Free();
}

const StoryNode* MissionMgr::GetFirstStoryNode()
{
    return s_nodes.GetFirst();
}

const StoryNode* MissionMgr::GetNextStoryNode(const StoryNode* node)
{
    return s_nodes.GetNext(const_cast<StoryNode*>(node));
}

const StoryNode* MissionMgr::FindStoryNode(const char* name)
{
    const int hash = NameHash(name);
    for (const StoryNode& node : s_nodes)
        if (node.m_nameHash == hash)
            return &node;
    return nullptr;
}

const StoryNode* MissionMgr::FindStoryNodeOfMission(const NameKey& mission)
{
    const int hash = NameHash(mission.GetText());
    for (const StoryNode& node : s_nodes)
        if (node.m_missionHash == hash)
            return &node;
    return nullptr;
}

const StoryNode* MissionMgr::GetCurrentStoryNode()
{
    return FindStoryNode(s_current.GetText());
}

const NameKey& MissionMgr::GetCurrentStoryName()
{
    return s_current;
}

void MissionMgr::SetCurrentStoryNode(const StoryNode* node)
{
    s_current = node->m_name;
}

const char* MissionMgr::GetNextMissionName(const char* location)
{
    return GetNeighbour(location, 1);
}

const char* MissionMgr::GetPreviousMissionName(const char* location)
{
    return GetNeighbour(location, -1);
}

void MissionMgr::RunFlowAction(const StoryNode* node)
{
    switch (node->m_kind)
    {
    case STORY_MISSION:
    case STORY_MISSION_CONTINUED:
    case STORY_VIDEO:
    case STORY_MISSION_RESTARTED:
        RequestMission(node->m_location.GetText(), node->m_mission.GetText(), true);
        break;
    case STORY_MISSION_IN_PLACE:
        RequestMission(node->m_location.GetText(), node->m_mission.GetText(), false);
        break;
    case STORY_END:
        g_missionRequests.m_endOfGame = true;
        break;
    }
}
