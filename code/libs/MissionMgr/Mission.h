#pragma once

#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameSys/StateMachine.h"
#include "ceFrontEnd/GameEventManager.h"

#include <cstdint>
#include <span>

struct EventRecord;
struct Grimcloak2;

// How the manager drives a script. Empty slots are null.
struct MissionCallbacks
{
    void* m_pOwner = nullptr;
    void (*m_pfnUpdate)(void* owner) = nullptr;
    void (*m_pfnLateUpdate)(void* owner) = nullptr;
    bool (*m_pfnIsComplete)(void* owner) = nullptr;
    const char* (*m_pfnGetStateName)(void* owner) = nullptr;
    void (*m_pfnSaveState)(void* owner) = nullptr;
    void (*m_pfnLoadState)(void* owner) = nullptr; // after every load, when the entities are there
    void (*m_pfnSkip)(void* owner) = nullptr;
    bool (*m_pfnTriggerMissionComplete)(void* owner) = nullptr;
    bool (*m_pfnQuery)(void* owner, const EventRecord& query) = nullptr;
    // Text ids that outlive the mission; ten of them count.
    std::span<const char* const> (*m_pfnGetHintTexts)(void* owner) = nullptr;
};

// What most scripts' states begin with. Each script adds its own, new ones last: saves have their numbers.
// Look at each comparison by order then, such as `>= GR1_STATE_TUNNEL`: the new state may belong in between.
enum MissionState : std::int32_t
{
    MISSION_DISABLED = 0,
    MISSION_COMPLETED = 1,
    MISSION_ENTRY = 2,
};

// What a script is made of. Its tables are static.
struct MissionScript
{
    const char* m_pEntityName;
    std::span<const StateFunction> m_states = {};
    std::span<const char* const> m_stateNames = {};
    std::span<const MissionEventEntry> m_events = {};
    std::int32_t m_completedState = MISSION_COMPLETED;
    GameDB::TerminateFunction m_pfnTerminate = nullptr; // null: MissionCommon::Terminate, which others call
};

// What the static record of every script begins with. It is the owner of its states and its callbacks, and an
// entity from Register until the location's entities end.
struct MissionRecord
{
    static constexpr int Kind = KIND_MISSION;

    StateMachine m_states = {};
    GDBHandle m_handle;
    MissionCallbacks m_callbacks;
    const MissionScript* m_pScript = nullptr;
    int m_missionIndex = 0; // names its chunk

    // In the disabled state. MissionCommon updates it, and tells its state, unless the callbacks do.
    void Register(const MissionScript& script, const MissionCallbacks& callbacks);
};

// What many scripts do alike. The owner is their MissionRecord.
class MissionCommon
{
public:
    static void Update(void* owner);
    static bool IsComplete(void* owner);
    static const char* GetStateName(void* owner);
    static void SaveState(void* owner);
    static void LoadState(void* owner);
    static void Skip(void* owner);
    static bool TriggerComplete(void* owner); // the same, as the complete trigger
    static void Terminate(void* owner);

    static int StateCompleted(void* owner, std::int32_t phase);
    static int StateFail(void* owner, std::int32_t phase); // once the objective's text is gone

    // Nothing without such a locator.
    static void MoveToCoverAtLocator(Grimcloak2* soldier, const NameKey& locator);
    // The same, and for scripted ones only. Our own scripts use SendTo.
    static void MoveToLocator(const NameKey& locator, Grimcloak2* soldier);
};
