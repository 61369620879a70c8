/*
 * Saves and restores what a checkpoint needs, as named variables in the persistent chunk of the
 * current mission. While the mission runs, AddTriggeredRegion collects regions; SaveCheckpoint
 * appends them to the chunk and requests a save. SaveCheckpointState adds the places of the player
 * and companions, sound, objective, spell and render info, and so runs before it in
 * SaveCheckpointAt. RestoreCheckpoint reads the same variables back, skipping or replacing with a
 * default what is missing. InitCheckpoints must have set up the region list before it is used.
 */
#include "Audio/AudioManager.h"
#include "Base/Utils.h"
#include "GameAudio/MusicConductor.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/LegIK.h"
#include "GameUtils/OnScreenText.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionLocal.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "Region/CheckpointRegion.h"
#include "Region/RegionMgr.h"
#include "RenderMgr/RenderMgrComms.h"

#include <cstring>
#include <optional>
#include <utility>

namespace
{
constexpr float NoticeSeconds = 3;
constexpr std::int32_t DefaultRenderInfo = -1;

// The variables of a checkpoint, in the chunk of its mission.
constexpr char HasCheckpointName[] = "Checkpoint";
// The lists are saved as a count and numbered names, such as RegionTriggered_0. Saved chunks are
// loaded by name, so changing one of these constants cuts the link to existing saves.
constexpr char RegionCount[] = "NumRegions";
constexpr char RegionStem[] = "RegionTriggered_";
constexpr char PlayerPlace[] = "PlayerLocation";
constexpr char CompanionCount[] = "NumCompanions";
constexpr char CompanionNameStem[] = "CompanionName_";
constexpr char CompanionPlaceStem[] = "CompanionMatrix_";
constexpr char RespawnMusic[] = "MusicRespawnEvent";
constexpr char RestartMusic[] = "MusicRestartEvent";
constexpr char ResetSound[] = "AudioResetEvent";
constexpr char Objective[] = "CurrentObjectiveText";
constexpr char SelectedSpell[] = "SelectedSpell";
constexpr char RenderInfoId[] = "RenderInfoID";
constexpr char RenderInfoName[] = "RenderInfoName";

struct TriggeredRegion
{
    // The size of a saved string, so what fits here is saved whole.
    char m_name[PersistentDataChunk::StringSize];
};
PooledList<TriggeredRegion> s_triggered; // since the last checkpoint

// Callers check for null and then skip the chunk's part of their work.
PersistentDataChunk* GetCurrentChunk()
{
    return MissionMgr::GetChunkByName(LevelMgr::GetMissionName());
}

void Write(PersistentDataChunk& chunk, const char* name, std::int32_t value)
{
    // Adding a name that exists gives its index again, so a later checkpoint overwrites the
    // earlier value.
    chunk.SetS32(chunk.AddS32(name), value);
}

void Write(PersistentDataChunk& chunk, const char* name, const char* text)
{
    chunk.SetString(chunk.AddString(name), text);
}

// Tells a missing variable from a stored 0, which callers without that need merge with
// value_or(0).
std::optional<std::int32_t> ReadNumber(const PersistentDataChunk& chunk, const char* name)
{
    std::int32_t value;
    return chunk.GetS32(chunk.Find(name), &value) ? std::optional(value) : std::nullopt;
}

// Calls visit(index, text) for the items of a saved list, up to the first that is missing. Returns how many.
template<class Visit>
int ForEachText(const PersistentDataChunk& chunk, const char* countName, const char* stem, Visit visit)
{
    const std::int32_t count = ReadNumber(chunk, countName).value_or(0);
    int index = 0;
    // The count comes from the save and is not relied on alone: a missing text ends the loop too,
    // and a negative count gives no round at all.
    for (const char* text; index < count && (text = chunk.GetString(chunk.Find(NumberedName(stem, index))));)
        visit(index++, text);
    return index;
}

// That of the locator, or else where the character stands.
void WritePlace(PersistentDataChunk& chunk, const char* name, const CheckpointLocation& locator,
                const CharacterBody* character)
{
    // With neither a locator nor a character nothing is written, and a place already in the chunk
    // stays.
    if (locator.m_found)
        chunk.SetMat44(chunk.AddMat44(name),
                       MissionMgr::MakeSpawnMatrix(locator.m_position, locator.m_rotation));
    else if (character)
        chunk.SetMat44(chunk.AddMat44(name), character->m_worldMatrix);
}

bool RestorePlace(const PersistentDataChunk& chunk, const char* name, CharacterBody* character)
{
    // Writes straight into the character's matrix. GetMat44 leaves it alone when it fails, so a
    // false answer means that the character has not moved.
    return character && chunk.GetMat44(chunk.Find(name), &character->m_worldMatrix);
}

void SaveCompanions(PersistentDataChunk& chunk, CheckpointRegion& region)
{
    // Entries of an earlier, longer list may remain in the chunk, but they lie beyond this count
    // and are not read.
    Write(chunk, CompanionCount, region.m_lstCompanionStarts.GetCount());
    int index = 0;
    for (const CompanionStart& start : region.m_lstCompanionStarts)
    {
        const char* name = start.m_companion.GetText();
        Write(chunk, NumberedName(CompanionNameStem, index), name);
        // The index moves on here, after the name and the place have both used it.
        WritePlace(chunk, NumberedName(CompanionPlaceStem, index++), start, EntityRef<NPC>::Find(name).Get());
    }
}

void RestoreCompanions(const PersistentDataChunk& chunk)
{
    ForEachText(chunk, CompanionCount, CompanionNameStem,
                [&](int index, const char* name)
                {
                    const auto companion = EntityRef<NPC>::Find(name);
                    // Ends the work for this companion only: one that is absent or has no saved
                    // place does not stop the others.
                    if (!RestorePlace(chunk, NumberedName(CompanionPlaceStem, index), companion.Get()))
                        return;
                    if (Grimcloak2* soldier = EntityRef<Grimcloak2>(companion.GetHandle()).Get())
                        soldier->SetFacingDirection(soldier->GetForward());
                });
}

void RestoreSound(const PersistentDataChunk& chunk, bool isRetry)
{
    // In these three variables 0 means no event. The respawn event is set first, so that a retry
    // posts it below as the current one.
    if (const std::int32_t event = ReadNumber(chunk, RespawnMusic).value_or(0))
        MusicConductor::SetCurrentMusicEvent(event);
    if (const std::int32_t event = ReadNumber(chunk, RestartMusic).value_or(0); event && isRetry)
    {
        MusicConductor::PostMusicEvent(MusicConductor::GetCurrentMusicEvent()); // new music empties the queue
        MusicConductor::QueueEvent(event);
    }
    if (const std::int32_t event = ReadNumber(chunk, ResetSound).value_or(0))
        AudioManager::PostEventWithCallback(nullptr, AudioManager::GetGlobalObject(), event);
}

// The id is the index of a name in this run of the program, so the name goes with it.
void SaveRenderInfo(PersistentDataChunk& chunk)
{
    const std::int32_t id = RenderMgrComms::GetCurrentRenderInfo();
    const char* name = GameDB::GetDataMgr().GetName(id);
    Write(chunk, RenderInfoId, id);
    Write(chunk, RenderInfoName, name ? name : "");
}

void RestoreRenderInfo(const PersistentDataChunk& chunk)
{
    std::optional<std::int32_t> id = ReadNumber(chunk, RenderInfoId);
    const char* name = chunk.GetString(chunk.Find(RenderInfoName));
    // A saved text holds at most 63 characters. A name of 62 or fewer is therefore whole and is
    // looked up, an empty one gives the default, and one of 63 may be cut, so the saved id is used
    // instead. With neither name nor id the render info stays as it is.
    if (name && strlen(name) < PersistentDataChunk::StringSize - 1) // else it may have been cut
        id = *name ? GameDB::GetDataMgr().FindName(name) : DefaultRenderInfo;
    if (id)
        RenderMgrComms::SetCurentRenderInfo(*id, 0);
}
}

void InitCheckpoints()
{
    s_triggered.Init("MissionMgr::m_lstTriggeredRegions", HEAP_MAIN, 8);
}

void ShutdownCheckpoints()
{
    s_triggered.Reset();
}

bool MissionMgr::HasCheckpoint()
{
    // Set by SaveCheckpoint, and read back from the chunk by RestoreTriggeredRegions.
    return g_missionData.m_hasCheckpoint;
}

// Used for the saved places too, so the matrix in the chunk is already the pose frame and
// RestorePlace can copy it as it is.
Matrix44 MissionMgr::MakeSpawnMatrix(const Vec3& position, const Quat& rotation)
{
    Matrix44 locator;
    MatrixFromQuatPos(&locator, rotation, position);
    return GetPoseFrame(locator);
}

void MissionMgr::AddTriggeredRegion(const NameKey& name)
{
    // Some go on being entered until they have done their work, and the save has no room for each time.
    for (const TriggeredRegion& listed : s_triggered)
        if (strncmp(listed.m_name, name.GetText(), sizeof listed.m_name - 1) == 0)
            return;
    CopyText(s_triggered.AddBack()->m_name, name.GetText());
}

void MissionMgr::SaveCheckpoint(bool showNotice)
{
    // Works without a chunk as well: the flag, the progress and the save request still go through,
    // but the regions are dropped.
    g_missionData.m_hasCheckpoint = true;
    if (AdvanceFurthestProgress(NameHash(LevelMgr::GetMissionName())))
        SaveMgr::CopySettings();
    if (PersistentDataChunk* chunk = GetCurrentChunk())
    {
        Write(*chunk, HasCheckpointName, 1);
        // The empty visitor is there for the return value, the number of regions already saved.
        // With two in the chunk and three new ones, the new ones become 2, 3 and 4 and the count
        // ends at 5.
        int count = ForEachText(*chunk, RegionCount, RegionStem, [](int, const char*) {});
        for (const TriggeredRegion& region : s_triggered)
        {
            Write(*chunk, NumberedName(RegionStem, count++), region.m_name);
            Write(*chunk, RegionCount, count);
        }
    }
    // They are in the chunk now; kept here, they would be appended again at the next checkpoint.
    s_triggered.RemoveAll();
    // A request that is carried out elsewhere, by which time the chunk is filled.
    g_missionRequests.m_saveNow = true;
    if (showNotice)
        OnScreenText::ShowObjective(OnScreenText::CHECKPOINT, "TCR_XB3_CHKPT", NoticeSeconds);
}

void MissionMgr::SaveCheckpointState(const NameKey& checkpointRegion)
{
    CheckpointRegion* region = RegionMgr::FindRegion<CheckpointRegion>(checkpointRegion);
    // Without the region there is nothing to describe, so the chunk is not even looked up and the
    // earlier state stays.
    PersistentDataChunk* chunk = region ? GetCurrentChunk() : nullptr;
    if (!chunk)
        return;
    const Player* player = PlayerMgr::GetCurrentPlayer();
    WritePlace(*chunk, PlayerPlace, region->m_spawnLocation, player);
    SaveCompanions(*chunk, *region);
    Write(*chunk, RespawnMusic, region->m_respawnEventId);
    Write(*chunk, RestartMusic, region->m_restartStateEventId);
    Write(*chunk, ResetSound, region->m_audioResetEventId);
    Write(*chunk, Objective, OnScreenText::GetObjective());
    // Without a player 0 is saved, and the place is written only if the region has a locator.
    Write(*chunk, SelectedSpell, player ? player->m_loadout.m_current.m_type : 0);
    SaveRenderInfo(*chunk);
}

void MissionMgr::SaveCheckpointAt(const NameKey& checkpointRegion)
{
    SaveCheckpointState(checkpointRegion);
    SaveCheckpoint(true);
}

void MissionMgr::RestoreCheckpoint()
{
    // Goes first, as it also sets m_hasCheckpoint for the steps that follow.
    RestoreTriggeredRegions();
    ReadCompletionFlags();
    LoadMissionStates();
    RestoreCheckpointState();
}

void MissionMgr::RestoreTriggeredRegions()
{
    // The regions saved earlier stay in the chunk and are not listed again; SaveCheckpoint appends
    // behind them.
    s_triggered.RemoveAll();
    const PersistentDataChunk* chunk = GetCurrentChunk();
    g_missionData.m_hasCheckpoint = chunk && ReadNumber(*chunk, HasCheckpointName).value_or(0) != 0;
    if (chunk)
        ForEachText(*chunk, RegionCount, RegionStem,
                    [](int, const char* name)
                    {
                        // The file may name anything.
                        if (GDBHandle region;
                            FindEntityHandle(&region, name) && RegionMgr::FindBaseRegion(&region))
                            GameDB::Terminate(&region);
                    });
}

void MissionMgr::RestoreCheckpointState()
{
    // Taken before the chunk is looked for, so that the request does not linger for a later
    // restore when there is none.
    const bool isRetry = std::exchange(g_missionRequests.m_musicRestart, false);
    const PersistentDataChunk* chunk = GetCurrentChunk();
    if (!chunk)
        return;
    Player* player = PlayerMgr::GetCurrentPlayer();
    // The start locator is the fallback for a missing or refused place, unless the player is
    // marked to keep the present one.
    if (player && !RestorePlace(*chunk, PlayerPlace, player) && !player->m_keepsPlacement)
        player->PlaceAtStartLocator();
    RestoreCompanions(*chunk);
    RestoreSound(*chunk, isRetry);
    if (const auto objective = ReadNumber(*chunk, Objective))
        OnScreenText::SetObjective(*objective);
    // The spell is handed over as a wish in m_spellToSelect and is not selected here.
    if (const auto spell = ReadNumber(*chunk, SelectedSpell); spell && player)
        player->m_spellToSelect = *spell;
    RestoreRenderInfo(*chunk);
}
