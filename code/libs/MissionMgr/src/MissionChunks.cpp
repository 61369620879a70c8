/*
 * Ties missions and sub-missions to their chunks of persistent data and keeps the global variables
 * that go with a save. Names are looked up in two tables, either directly or by hash, and the
 * index found leads to the chunk. Other code joins in through a list of save callbacks, which are
 * called when the global variables are added and when the completion flags are read back.
 * InitSaveCallbacks must come before the first callback is added.
 */
#include "GameUtils/StaticTables.h"
#include "MissionLocal.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/PersistentDataMgr.h"

namespace
{
constexpr char CompletionStem[] = "MissionCompletion_";

// Holds the pointers only, so a callback table must outlive its stay in the list.
PooledList<const MissionSaveCallbacks*> s_saveCallbacks;

void CallAll(void (*MissionSaveCallbacks::*slot)(void*))
{
    for (const MissionSaveCallbacks* callbacks : s_saveCallbacks)
        if (callbacks->*slot)
            (callbacks->*slot)(callbacks->m_pOwner);
}

// The table's length when it is absent.
int FindByHash(std::span<const NameKey> table, std::int32_t hash)
{
    std::size_t index = 0;
    while (index < table.size() && NameHash(table[index].GetText()) != hash)
        ++index;
    return static_cast<int>(index);
}

PersistentDataChunk* GetChunk(std::span<const NameKey> table, std::size_t index)
{
    // The length that FindByHash returns for an absent name ends here as null, and so does a
    // negative index, which becomes a huge size_t.
    return index < table.size() ? PersistentDataMgr::FindOrAddChunk(NameHash(table[index].GetText()))
                                : nullptr;
}
}

int MissionMgr::GetMissionIndex(const NameKey& name)
{
    for (int index = 0; index < MissionCount && !name.IsNone(); ++index)
        if (g_missionNames[index] == name)
            return index;
    return MissionCount;
}

int MissionMgr::FindMissionIndexByHash(std::int32_t hash)
{
    return FindByHash(g_missionNames, hash);
}

int MissionMgr::FindSubMissionIndexByHash(std::int32_t hash)
{
    return FindByHash(g_missionNodeNames, hash);
}

PersistentDataChunk* MissionMgr::GetMissionChunk(int index)
{
    return GetChunk(g_missionNames, index);
}

PersistentDataChunk* MissionMgr::GetSubMissionChunk(int index)
{
    return GetChunk(g_missionNodeNames, index);
}

PersistentDataChunk* MissionMgr::GetChunkByName(const char* name)
{
    if (!name || !*name)
        return nullptr;
    const std::int32_t hash = NameHash(name);
    // Missions go before sub-missions. A name from either table gets its chunk added if there was
    // none; null means that neither table has it.
    PersistentDataChunk* chunk = GetMissionChunk(FindMissionIndexByHash(hash));
    return chunk ? chunk : GetSubMissionChunk(FindSubMissionIndexByHash(hash));
}

void MissionMgr::ClearMissionChunks()
{
    for (const StoryNode* node = GetFirstStoryNode(); node; node = GetNextStoryNode(node))
        if (node->m_kind == STORY_MISSION || node->m_kind == STORY_MISSION_IN_PLACE)
            PersistentDataMgr::RemoveChunk(PersistentDataMgr::FindChunk(node->m_missionHash));
    // The location's own mission need not have a story node, so the loop may have passed it by.
    PersistentDataMgr::RemoveChunk(GetChunkByName(g_missionData.m_levelMission));
}

void InitSaveCallbacks()
{
    s_saveCallbacks.Init("MissionMgr::m_lstSaveCallbacks", HEAP_MAIN, 8);
}

void ShutdownSaveCallbacks()
{
    s_saveCallbacks.Reset();
}

void MissionMgr::AddSaveCallback(const MissionSaveCallbacks* callbacks)
{
    s_saveCallbacks.PushBack(callbacks);
}

void MissionMgr::RemoveSaveCallback(const MissionSaveCallbacks* callbacks)
{
    for (const MissionSaveCallbacks*& listed : s_saveCallbacks)
        if (listed == callbacks)
            return s_saveCallbacks.Remove(&listed);
}

void MissionMgr::AddGlobalVariables()
{
    PersistentDataChunk* global = PersistentDataMgr::GetGlobalChunk();
    global->AddString("LastSaveCheckpoint");
    for (const NameKey& subMission : g_missionNodeNames)
    {
        // The prefix takes 10 characters and the terminator one, which leaves 21 for the
        // sub-mission's name; the rest would be cut off.
        char name[32];
        snprintf(name, sizeof name, "Completed_%s", subMission.GetText());
        global->AddS32(name);
    }
    KeepRequestedVideo();
    CallAll(&MissionSaveCallbacks::m_pfnAddVariables);
}

void WriteCompletionFlags()
{
    PersistentDataChunk* global = PersistentDataMgr::GetGlobalChunk();
    // Slots 0 to 2 are stored as MissionCompletion_1 to MissionCompletion_3; ReadCompletionFlags
    // has to count the same way.
    for (int i = 0; i < MissionData::MaxSubMissions; ++i)
        global->SetS32(global->AddS32(NumberedName(CompletionStem, i + 1)),
                       g_missionData.m_subMissionDone[i]);
}

void MissionMgr::ReadCompletionFlags()
{
    const PersistentDataChunk* global = PersistentDataMgr::GetGlobalChunk();
    for (int i = 0; i < MissionData::MaxSubMissions; ++i)
        global->GetS32(global->Find(NumberedName(CompletionStem, i + 1)), &g_missionData.m_subMissionDone[i]);
    // Runs after the flags are read, so that the callbacks already see the restored values.
    CallAll(&MissionSaveCallbacks::m_pfnRestore);
}
