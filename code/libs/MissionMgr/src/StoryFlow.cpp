#include "Base/PooledList.h"
#include "MissionLocal.h"
#include "Player/PlayerStats.h"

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
    s_locations.FindOrAdd(location);
}

void AddStoryNode(const char* mission, const char* location)
{
    AddNode(mission, mission, location, STORY_MISSION);
}

void AddVideoNode(const char* video, const char* location)
{
    AddNode(video, MissionMgr::VideoMission, location, STORY_VIDEO);
}

const char* GetNeighbour(const char* location, int step)
{
    const int index = location ? s_locations.Find(location) : -1;
    return index < 0 ? nullptr : s_locations.GetText(index + step);
}
}

void InitStoryFlow()
{
    s_nodes.Init("MissionMgr::MissionNodeFlow", HEAP_MAIN, 33);
    s_locations.Init("MissionMgr::LocationFlow", HEAP_MAIN, 1024, 1024, 1024, 1024);
    s_current = {};
    MissionMgr::BuildStoryFlow();
}

void ShutdownStoryFlow()
{
    s_nodes.Reset();
    s_locations.Free();
}

void MissionMgr::BuildStoryFlow()
{
    AddStoryNode("mis_10a_brackenhallvarious_pt1", "hc_battle_1");
    AddVideoNode("CS11", "hc_viaduct_court_dam_boss_1");
    AddStoryNode("mis_10_c_velsa_gorvath", "hc_viaduct_court_dam_boss_1");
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
        for (int index = 0; index < node.m_missionCount; ++index)
            if (NameHash(node.GetMission(index).GetText()) == hash)
                return &node;
    return nullptr;
}

const StoryNode* MissionMgr::FindFlowStartNode(const char* mission)
{
    const StoryNode* node = FindStoryNodeOfMission(mission);
    const StoryNode* before = node ? s_nodes.GetPrevious(const_cast<StoryNode*>(node)) : nullptr;
    const bool leadsIn =
        before && before->m_kind == STORY_VIDEO && before->m_locationHash == node->m_locationHash;
    return leadsIn ? before : node;
}

const StoryNode* MissionMgr::FindMissionNodeAtOrBefore(const char* name)
{
    const StoryNode* mission = nullptr;
    bool isMet = false;
    for (const StoryNode& node : s_nodes)
    {
        if (node.m_kind == STORY_MISSION)
            mission = &node;
        isMet = isMet || strcmp(node.m_name.GetText(), name) == 0;
        if (isMet && mission)
            return mission;
    }
    return nullptr;
}

bool MissionMgr::ResolveFlowNode(const char** mission, const char** location)
{
    const StoryNode* node = FindStoryNodeOfMission(*mission);
    if (!node || (node->m_kind != STORY_MISSION_IN_PLACE && node->m_kind != STORY_MISSION_RESTARTED))
        return false;
    const StoryNode* first = FindMissionNodeAtOrBefore(*mission);
    if (!first)
        return false;
    *mission = first->m_mission.GetText();
    *location = first->m_location.GetText();
    return true;
}

const char* MissionMgr::GetMissionAfterVideo()
{
    const StoryNode* node = FindStoryNode(GetVideoToPlay());
    while (node && (node = GetNextStoryNode(node)))
        if (node->m_kind != STORY_VIDEO)
            return node->m_mission.GetText();
    return "";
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
    const char* location = node->m_location.GetText();
    switch (node->m_kind)
    {
    case STORY_MISSION:
        PlayerStats::Get().m_deaths = 0;
        PlayerStats::WriteToSaveData();
        [[fallthrough]];
    case STORY_MISSION_CONTINUED:
    case STORY_MISSION_RESTARTED:
        RequestMission(location, node->m_mission.GetText(), true);
        break;
    case STORY_MISSION_IN_PLACE:
        RequestMission(location, node->m_mission.GetText(), false);
        break;
    case STORY_VIDEO:
        RequestVideo(location, node->m_name.GetText(), true);
        break;
    case STORY_END:
        g_missionRequests.m_endOfGame = true;
        break;
    }
}
