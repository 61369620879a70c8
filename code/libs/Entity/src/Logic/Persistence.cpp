// The command that keeps the state of entities in a chunk of the saved game, each under its own name. What
// comes back from a save file may be anything.
#include "BossBattles/BossEntity.h"
#include "Camera/CameraMgr.h"
#include "Camera/FollowCamera.h"
#include "Entity/DestructableCover.h"
#include "Entity/LogicCommands.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "LogicLine.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/Player.h"
#include "gfx/GfxFont.h"

#include <cstdint>
#include <cstring>

namespace
{
bool s_committed = true; // from a "Reset" to the next "Commit", what was saved is not to be restored

void RefuseOtherKinds(const char* name, int kind)
{
    if (kind != PLAYER_ON_FOOT) // timers have the player's kind, and are passed over
        FATAL("Can't save state of object called %s", name);
}

// A cover that has gone since an earlier save must not come back in the stage that it had then.
void SaveAbsence(PersistentDataChunk& chunk, const char* name)
{
    // No stage count exceeds this, so the test in RestoreEntity fails and the cover is ended.
    constexpr std::int32_t PastAllStages = INT32_MAX;
    const NamedData* const node = LevelMgr::FindActiveNamedData(name);
    // Uses Find and not AddS32: no variable is made for a cover that was not saved before.
    // RestoreEntity ends a cover without a number as well.
    if (node && node->StringEquals("EntityType", "DestructableCover"))
        chunk.SetS32(chunk.Find(name), PastAllStages);
}

// The tests must keep the order and the variable types of RestoreEntity, which has to read back
// under the same name what was written here.
void SaveEntity(PersistentDataChunk& chunk, const char* name)
{
    GDBHandle entity;
    int kind;
    if (!FindEntity(name, &entity, &kind))
        return SaveAbsence(chunk, name);
    if (const LogicController* const script = EntityRef<LogicController>(entity).Get())
        chunk.SetS32(chunk.AddS32(name), script->m_currentLine);
    else if (const DestructableCover* const cover = EntityRef<DestructableCover>(entity).Get())
        chunk.SetS32(chunk.AddS32(name), cover->m_currentStage);
    else if (const Player* const player = kind == PLAYER_ON_FOOT ? EntityRef<Player>(entity).Get() : nullptr)
        chunk.SetMat44(chunk.AddMat44(name), player->m_worldMatrix);
    else if (BossEntity* const boss = EntityRef<BossEntity>(entity).Get())
        boss->SaveState(&chunk, name);
    else if (kind == FollowCamera::Kind)
        chunk.SetS32(chunk.AddS32(name), CameraMgr::GetActiveCameraType());
    else
        RefuseOtherKinds(name, kind);
}

// By way of the cut-scene camera, so that the saved one starts afresh.
void RestoreCamera(CameraType type)
{
    CameraContext* const interim = CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    CameraMgr::DeactivateByType(type);
    CameraMgr::ActivateByType(type);
    // The interim camera goes last, when the saved type has been activated again.
    CameraMgr::DeactivateContext(interim);
}

void RestoreEntity(const PersistentDataChunk& chunk, const char* name)
{
    GDBHandle entity;
    int kind;
    if (!FindEntity(name, &entity, &kind))
        return;
    // Looked up before the kind of entity is known; a boss reads its own state by name instead.
    const int variable = chunk.Find(name);
    std::int32_t number = 0;
    const bool hasNumber = chunk.GetS32(variable, &number);

    if (LogicController* const script = EntityRef<LogicController>(entity).Get())
    {
        // RunLine checks the range, so a bad number stops the script. A good one enters the line
        // afresh, and a wait starts over. A script that restores itself to its own "Save" line
        // goes on with the line after it, because Restore returns NEXT_NOW.
        if (hasNumber)
            script->RunLine(number);
    }
    else if (DestructableCover* const cover = EntityRef<DestructableCover>(entity).Get())
    {
        // With 3 stages the numbers up to 2 lead to a stage; 3 and more, as the mark from
        // SaveAbsence, end the cover.
        if (hasNumber && number < cover->m_stageCount)
            cover->GoToStage(number);
        else
            cover->End(); // it was gone, or going, when the game was saved
    }
    else if (Player* const player = kind == PLAYER_ON_FOOT ? EntityRef<Player>(entity).Get() : nullptr)
        chunk.GetMat44(variable, &player->m_worldMatrix);
    else if (BossEntity* const boss = EntityRef<BossEntity>(entity).Get())
        boss->RestoreState(&chunk, name);
    else if (kind == FollowCamera::Kind)
    {
        // The number is the type of camera that was active at the save, not a state of this
        // entity.
        if (hasNumber)
            RestoreCamera(static_cast<CameraType>(number));
    }
    else
        RefuseOtherKinds(name, kind);
}

// Just the chunk name and the mode count as arguments. The entities that follow are named
// "PersistentEntity", so ParseCommands passes over them without taking them for commands.
struct PersistenceLine : LogicLine
{
    static constexpr int MaxEntities = 20;

    struct Mode
    {
        const char* m_pName;
        const char* m_pDescription;
        LogicResult (PersistenceLine::*m_pfnRun)() const;
    };

    const char* m_pChunkName;
    // Must stay declared after m_pChunkName, as members are set in this order and the hash reads
    // that text.
    std::int32_t m_chunkId;
    const Mode& m_mode;
    LogicNames m_entities;

    explicit PersistenceLine(const LogicArguments& in)
        : LogicLine(in, 2), m_pChunkName(in.GetText(1)), m_chunkId(NameHash(m_pChunkName)),
          m_mode(FindMode(in.GetText(2))), m_entities(in, 3, "PersistentEntity")
    {
        if (m_entities.GetCount() > MaxEntities)
            FATAL("Persistence used more than %d slots", MaxEntities);
    }

    static const Mode& FindMode(const char* name)
    {
        // Static, because each line keeps a reference to its entry for as long as it lives.
        static constexpr Mode Modes[] = {
            { "RestoreFromSave", "Restore From Save", &PersistenceLine::Restore }, // also for other texts
            { "Save", "Save", &PersistenceLine::Save },
            { "Reset", "Reset", &PersistenceLine::Reset },
            { "Commit", "Commit", &PersistenceLine::Commit },
            { "PauseIfSaveAvailable", "Pause if save Available", &PersistenceLine::PauseIfSaved },
        };
        for (const Mode& mode : Modes)
            if (strcmp(mode.m_pName, name) == 0)
                return mode;
        return Modes[0];
    }

    LogicResult Restore() const
    {
        PersistentDataChunk* const chunk = PersistentDataMgr::FindChunk(m_chunkId);
        // The flag is shared by all chunks and scripts: after a "Reset" of one chunk, a restore of
        // any other drops that chunk too, until a "Commit". Without a chunk, as in a new game, the
        // entities stay as they are.
        if (!s_committed)
            PersistentDataMgr::RemoveChunk(chunk);
        else if (chunk)
            for (int i = 0; i < m_entities.GetCount(); ++i)
                RestoreEntity(*chunk, m_entities[i]);
        return LogicResult::NEXT_NOW;
    }

    LogicResult Save() const
    {
        PersistentDataChunk* const chunk = PersistentDataMgr::FindOrAddChunk(m_chunkId);
        // Checked before any entity is written, since SaveEntity needs the chunk.
        if (!chunk)
            FATAL("Save has failed for %s", m_pChunkName);
        for (int i = 0; i < m_entities.GetCount(); ++i)
            SaveEntity(*chunk, m_entities[i]);
        return LogicResult::NEXT_NOW;
    }

    LogicResult Reset() const
    {
        // Forgets the saved state but leaves the entities themselves untouched.
        PersistentDataMgr::RemoveChunk(PersistentDataMgr::FindChunk(m_chunkId));
        s_committed = false;
        return LogicResult::NEXT_NOW;
    }

    LogicResult Commit() const
    {
        // Set before the checkpoint, so that from here on Restore applies chunks again.
        s_committed = true;
        MissionMgr::SaveCheckpoint(true);
        return LogicResult::NEXT_NOW;
    }

    LogicResult PauseIfSaved() const
    {
        // With a saved chunk the script stands still on the line after this one, already entered;
        // without one it runs on in the same frame. The flag s_committed plays no part here.
        return PersistentDataMgr::FindChunk(m_chunkId) ? LogicResult::NEXT_AND_PAUSE : LogicResult::NEXT_NOW;
    }

    LogicResult Update() override { return (this->*m_mode.m_pfnRun)(); }
    void Describe(bool) const override { GfxFont::Printf("%s %s", m_mode.m_pDescription, m_pChunkName); }
};
}

LogicCommands::Parser LogicCommands::Persistence = ParseLine<PersistenceLine>;
