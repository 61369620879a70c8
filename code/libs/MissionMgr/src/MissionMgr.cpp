/*
 * Runs the missions of the current location and turns their outcome into requests.
 * InitLevelMission reads the mission's name from the location's data, and CreateMission runs the
 * matching script, whose registration adds a handle and a callback table to the list here.
 * Updates, saving and queries then go out through that list. Completion and failure come back in,
 * consult the story nodes and end in g_missionRequests or CompleteMission. Init must run before
 * anything registers, and Shutdown terminates the missions while the lists still exist.
 */
#include "MissionMgr/MissionMgr.h"

#include "Base/Utils.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionLocal.h"
#include "MissionMgr/Mission.h"
#include "Missions/Scripts.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Region/EventRecord.h"
#include "Spells/SpellType.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstring>
#include <iterator>

MissionRequests g_missionRequests;
MissionData g_missionData;

namespace
{
struct MissionPrompt
{
    NameKey m_text;
    float m_length; // in seconds, as the next
    float m_frequency;
};

// Either function may be null, and CreateMission then leaves out that step.
struct ScriptEntry
{
    void (*m_pfnRegister)();
    void (*m_pfnStart)();
};

template<class Script>
constexpr ScriptEntry Started = { Script::Register, Script::Start };
template<class Script>
constexpr ScriptEntry Unstarted = { Script::Register, nullptr };

void AllowShortDash()
{
    // CreateMission switches the dash off before it runs a script, so this lasts until the next
    // mission is created at the latest.
    PlayerFlitstride::Enabled = true;
    PlayerFlitstride::Distance = 5;
}

// In the order of g_missionNames.
constexpr ScriptEntry Scripts[] = {
    {},
    Started<Mission03>,
    Started<Mission03_2>,
    Started<Mission04A>,
    Started<Mission04B>,
    Started<MissionGR1>,
    Started<MissionGR1_2>,
    Started<MissionGR3>,
    Started<Mission06>,
    Started<Mission06B>,
    Started<Mission07A>,
    Started<Mission07B>,
    Started<Mission07C>,
    Started<Mission08A>,
    Started<Mission09>,
    Started<Mission09B>,
    Started<Mission10A>,
    Started<Mission10A2>,
    Unstarted<Mission10B>,
    Unstarted<Mission10C>,
    Unstarted<Mission10D>,
    Started<Mission11>,
    Started<Mission11B>,
    Started<Mission12>,
    Started<Mission12B_1>,
    Started<Mission13A>,
    Started<Mission13B>,
    Started<Mission14>,
    { Mission15::Register, AllowShortDash },
    Unstarted<Mission16B>,
    Started<MissionScriptedTest>,
    Started<MissionBT>,
    Started<MissionPlayVideo>,
};
// Catches a missing or surplus entry, but not a wrong order, which would start another mission's
// script.
static_assert(std::size(Scripts) == MissionMgr::MissionCount);

constexpr MissionEventEntry Events[] = {
    { "VideoPlayer", MissionMgr::OnVideoPlayerEvent },
    { ChallengeResultEvent, MissionMgr::OnChallengeResultEvent },
};

PooledList<RegisteredMission> s_missions;
PooledList<MissionPrompt> s_prompts; // of the current location
float s_promptDuration;
float s_promptFrequency;

// A mission may unregister itself meanwhile.
void CallAll(void (*MissionCallbacks::*slot)(void*))
{
    for (const RegisteredMission& mission : s_missions)
        if (const MissionCallbacks* callbacks = mission.m_pCallbacks; callbacks->*slot)
            (callbacks->*slot)(callbacks->m_pOwner);
}

// The first mission that has the callback decides, even if it answers false or null; the later
// ones are not asked. If none has it, the result is value-initialised, so false or null. The two
// packs are deduced apart, so the slot's parameter types need not match the arguments' exactly.
template<class Result, class... Params, class... Args>
Result AskFirst(Result (*MissionCallbacks::*slot)(void*, Params...), const Args&... args)
{
    for (const RegisteredMission& mission : s_missions)
        if (const MissionCallbacks* callbacks = mission.m_pCallbacks; callbacks->*slot)
            return (callbacks->*slot)(callbacks->m_pOwner, args...);
    return {};
}

// The default key adds no condition, since a node that matches the type has a "Type" already.
const NamedData* FindLevelNode(const char* type, const NameKey& key = "Type")
{
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
        if (node->StringEquals("Type", type) && node->Has(key))
            return node;
    return nullptr;
}

const char* ReadLevelMissionName()
{
    const NameKey key = NameKey::MakeIndexed("MissionName", 0);
    // Only the first such node counts; if its text is empty, the name comes from the data's path
    // instead.
    if (const NamedData* node = FindLevelNode("MissionData", key); node && *node->GetText(key))
        return node->GetText(key);
    const char* dataName = LevelMgr::GetActiveMissionDataName();
    const char* slash = dataName ? strrchr(dataName, '/') : nullptr;
    // "a/b/m03" gives "m03", while a name without a slash gives the empty string.
    return slash ? slash + 1 : "";
}

void EnterStoryNode(const NameKey& mission)
{
    const StoryNode* node;
    // All films share one mission name, so their story node is found by the film, which
    // RequestVideo has stored beforehand.
    if (mission == MissionMgr::VideoMission)
        node = MissionMgr::FindStoryNode(GetVideoToPlay());
    else
    {
        node = MissionMgr::FindStoryNodeOfMission(mission);
        g_missionData.m_inPlace = node && node->m_kind == STORY_MISSION_IN_PLACE;
        if (MissionMgr::IsChallengeMode())
        {
            // Needs m_inPlace from the lines above.
            MissionMgr::ShowChallengeTimer(g_missionData.m_inPlace, false);
            g_gameSettings.UpdateAimAssistFlags();
        }
    }
    // A mission or film outside the story leaves the current node as it was.
    if (node)
        MissionMgr::SetCurrentStoryNode(node);
}
}

PooledList<RegisteredMission>& GetRegisteredMissions()
{
    return s_missions;
}

void MissionMgr::Init()
{
    s_missions.Init("MissionMgr:m_lstMissions", HEAP_MAIN, 64, 32);
    s_prompts.Init("MissionMgr::m_lstPrompts", HEAP_MAIN, 32);
    InitSaveCallbacks();
    InitCheckpoints();
    g_missionData = {};
    g_missionRequests = {};
    g_missionRequests.m_helpOn = true;
    // These hold until a location brings its own; one without a "MissionPrompts" node keeps the
    // values of the last that had it.
    s_promptDuration = 4;
    s_promptFrequency = 15;
    ResetObjective();
    ShuffleGeneralHints();
    GameEventManager::Register(Events[0].m_pName, Events[0].m_pfnHandler); // the other with the results
    InitStoryFlow();
    ResetChallengeState();
}

void MissionMgr::Shutdown()
{
    // Has to come first: a terminating mission calls UnregisterMission, which needs the list that
    // is reset at the end.
    if (!s_missions.IsEmpty())
        GameDB::TerminateMissions();
    // The event manager may be gone by now, and its tables with it.
    if (GameEventManager::IsInitialised())
        GameEventManager::UnregisterTable(Events);
    CloseTimerScreen();
    ShutdownStoryFlow();
    ShutdownCheckpoints();
    ShutdownSaveCallbacks();
    s_prompts.Reset();
    s_missions.Reset();
}

void MissionMgr::Update()
{
    // Missions go first, so an objective they change in this update is what ExpireObjective sees.
    CallAll(&MissionCallbacks::m_pfnUpdate);
    ExpireObjective();
    if (IsChallengeMode())
        UpdateChapterChallenge();
}

void MissionMgr::LateUpdate()
{
    CallAll(&MissionCallbacks::m_pfnLateUpdate);
}

void MissionMgr::InitLevelMission()
{
    s_prompts.RemoveAll(); // their texts may have gone with the last location
    if (const NamedData* prompts = FindLevelNode("MissionPrompts"))
        LoadPrompts(*prompts);
    CopyText(g_missionData.m_levelMission, ReadLevelMissionName());
    // Lowers the stored name in place, so later readers of m_levelMission get lower case too. The
    // prompts are loaded by now, before any script runs.
    CreateMission(_strlwr(g_missionData.m_levelMission));
}

void MissionMgr::LoadPrompts(const NamedData& node)
{
    // Fields with the same index make up one prompt. They are appended, so the caller has to empty
    // the list first.
    for (int i = 0, count = CountItems(node, "StringID"); i < count; ++i)
        s_prompts.PushBack({ node.GetStringOrNull(NameKey::MakeIndexed("StringID", i)),
                             node.GetFloat(NameKey::MakeIndexed("Length", i)),
                             node.GetFloat(NameKey::MakeIndexed("Frequency", i)) });
    s_promptDuration = node.GetFloat("DefaultDuration");
    s_promptFrequency = node.GetFloat("DefaultFrequency");
}

void MissionMgr::CreateMission(const NameKey& name)
{
    PlayerFlitstride::Enabled = false;
    HideObjectiveText();
    // Stored before the script registers, because MissionRecord::Register copies it. An unknown
    // name gives MissionCount, and then no script runs.
    const int index = g_missionData.m_createdIndex = GetMissionIndex(name);
    if (index < MissionCount)
        for (const auto step : { Scripts[index].m_pfnRegister, Scripts[index].m_pfnStart })
            if (step)
                step();
    EnterStoryNode(name);
    g_missionData.m_completed = false;
}

void MissionMgr::RegisterMission(const GDBHandle* handle, const MissionCallbacks* callbacks)
{
    // Stores both pointers as they are; what they point to must stay valid until
    // UnregisterMission.
    s_missions.PushBack({ handle, callbacks });
}

void MissionMgr::UnregisterMission(const GDBHandle* handle)
{
    for (RegisteredMission& mission : s_missions)
        if (mission.m_pHandle->m_id == handle->m_id)
            return s_missions.Remove(&mission);
}

void WritePlayerStats()
{
    if (Player* player = PlayerMgr::GetCurrentPlayer(); player && player->m_callbacks.m_pfnWriteStats)
        player->m_callbacks.m_pfnWriteStats(player->m_callbacks.m_pOwner);
}

bool MissionMgr::ReplacePlayer(const NameKey& name)
{
    // Checked before anything is touched, so a failed call leaves the present player as he is.
    if (!LevelMgr::FindActiveNamedData(name.GetText()))
        return false;
    if (Player* const former = PlayerMgr::GetFirstPlayer())
    {
        // Written while the former player still exists; the new one reads the stats below, and so
        // they carry over.
        WritePlayerStats();
        // A copy, since the handle is a member of the player who is about to be terminated.
        const GDBHandle handle = former->m_handle;
        PlayerMgr::RemovePlayer(handle);
        CeFrontEndMgr::UnlinkGameObject(former);
        GameDB::Terminate(&handle);
    }
    CreateEntity(name);
    if (Player* const hero = PlayerMgr::GetFirstPlayer(); hero && hero->m_callbacks.m_pfnReadStats)
        hero->m_callbacks.m_pfnReadStats(hero->m_callbacks.m_pOwner);
    return true;
}

void MissionMgr::RequestMission(const char* location, const char* mission, bool fresh)
{
    MissionRequests& requests = g_missionRequests;
    // A fresh start needs a reload only if a location has already named its mission; with an empty
    // name the request is taken as a plain one.
    requests.m_reload = fresh && !NameKey(g_missionData.m_levelMission).IsNone();
    if (requests.m_reload)
    {
        ClearMissionChunks();
        ClearObjectiveText();
        OnScreenText::SetObjective(0);
        // Before the caching below, so that the cached data has the player's latest stats.
        WritePlayerStats();
        SaveMgr::CachePersistentData(false);
    }
    // Null or empty means the current location, as when a film is requested from within a mission.
    CopyText(requests.m_location, location && *location ? location : LevelMgr::GetLocationName());
    CopyText(requests.m_mission, mission);
    requests.m_pending = true;
}

bool MissionMgr::IsMissionComplete()
{
    return AskFirst(&MissionCallbacks::m_pfnIsComplete);
}

const char* MissionMgr::GetMissionStateName()
{
    return AskFirst(&MissionCallbacks::m_pfnGetStateName);
}

bool MissionMgr::QueryMission(const EventRecord& query)
{
    return AskFirst(&MissionCallbacks::m_pfnQuery, query);
}

bool MissionMgr::IsFCAMission()
{
    EventRecord query = {};
    query.m_action = "IsFCAMission";
    return QueryMission(query);
}

void MissionMgr::SaveMissionStates()
{
    CallAll(&MissionCallbacks::m_pfnSaveState);
}

void LoadMissionStates()
{
    CallAll(&MissionCallbacks::m_pfnLoadState);
}

bool MissionMgr::TriggerMissionComplete()
{
    bool canComplete = false;
    for (const RegisteredMission& mission : s_missions)
    {
        const MissionCallbacks& callbacks = *mission.m_pCallbacks;
        if (!callbacks.m_pfnTriggerMissionComplete || !callbacks.m_pfnIsComplete)
            continue;
        // Missions that are already complete are passed over. If the first is complete and the
        // second is not, the second is triggered and its answer returned; if all are complete, the
        // result is false.
        if (!callbacks.m_pfnIsComplete(callbacks.m_pOwner))
            return callbacks.m_pfnTriggerMissionComplete(callbacks.m_pOwner);
        canComplete = true;
    }
    // Fatal only if no mission has both callbacks, not if they are merely complete.
    if (!canComplete)
        FATAL("TriggerMissionComplete:: No mission found with valid m_pfnTriggerMissionComplete function!\n");
    return false;
}

void MissionMgr::TriggerMissionFailed()
{
    // A failure that comes after completion must not undo it; CreateMission clears the flag for
    // the next mission.
    if (g_missionData.m_completed)
        return;
    g_missionRequests.m_missionFailed = true;
    PlayerStats::WriteToSaveData();
    PauseChallengeTimer();
    CountSpellEvent(SPELL_EVENT_KNOCK_DOWN, SPELL_NONE);
}

void MissionMgr::OnMissionComplete(const GDBHandle* mission)
{
    // Without a handle the story is not consulted, and the mission completes with both flags
    // false.
    const StoryNode* node = mission ? GetCurrentStoryNode() : nullptr;
    const StoryNode* next = node ? GetNextStoryNode(node) : nullptr;
    const bool goesOnInPlace = next && next->m_kind == STORY_MISSION_IN_PLACE;
    // The location stays loaded for the next mission, so the old one has to be removed here. The
    // story nodes were looked up before, and the mission must not be used afterwards.
    if (goesOnInPlace)
        GameDB::Terminate(mission);
    CompleteMission(goesOnInPlace, next && next->m_kind == STORY_MISSION_RESTARTED);
}

void MissionMgr::OnVideoMissionDone()
{
    const StoryNode* node = GetCurrentStoryNode();
    // A film that is a step of the story completes like a mission.
    if (node && (node->m_kind == STORY_MISSION_CONTINUED || node->m_kind == STORY_VIDEO))
        CompleteMission(false, false);
    else
        g_missionRequests.m_loadSave = true; // back to the checkpoint that was taken before the film
}

float MissionMgr::GetStumbleBlend(const NameKey& name)
{
    constexpr const char* stumbles[] = { "StumbleLeft",     "Stumble",     "StumbleRight",
                                         "StumbleLeftSlow", "StumbleSlow", "StumbleRightSlow" };
    constexpr int count = std::size(stumbles);
    for (int i = 0; i < count; ++i)
        if (name == stumbles[i])
            return static_cast<float>(i) / (count - 1);
    return -1;
}
