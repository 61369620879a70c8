#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

struct AnimPhysObj;
struct GameEffect;
struct Grimcloak2;
struct Spawner2;
enum class ScriptedHoldMode;

// A friend walks to a locked door and works on it with a spell, while the hero keeps him alive. Everyone and
// everything that its node names must be there when it is made, or come with the same load, and may go at any
// time. Without its unlocker or his marker it does not begin. Times are those of the unscaled clock. Main
// thread.
struct HackDoor
{
    static constexpr int Kind = KIND_HACK_DOOR;

    enum State : std::int32_t // only ever onwards
    {
        START,
        WALK,
        TURN,
        BEGIN_UNLOCKING,
        UNLOCKING,
        OPENED,
        COMPLETE,
        DONE,
    };

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    const NamedData* m_pNode = nullptr; // for what is read when it is needed
    Vec3 m_position = {};

    EntityRef<Grimcloak2> m_unlocker;
    EntityRef<Grimcloak2> m_watcher;
    GDBHandle m_marker; // where he stands; of any type
    EntityRef<AnimPhysObj> m_door;
    EntityRef<GameEffect> m_doorEffect;
    EntityRef<Spawner2> m_spawner;

    // For missions
    State m_state = START;
    bool m_hold = false; // without a spawner, the unlocked door waits for the release
    bool m_release = false;
    bool m_barShown = false;

    ScriptedHoldMode m_formerHoldMode = {}; // of the unlocker, who has it back when he begins

    float m_unlockTime = 0;
    float m_timeLeft = 0;
    float m_healthReference = 0; // less than that interrupts him
    bool m_interrupted = false;
    float m_interruptedAt = 0;
    int m_dialoguesPlayed = 0;
    bool m_opening = false;
    float m_openingSince = 0;
    float m_openedAt = 0;
    bool m_failed = false;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* hackDoor);

    float GetUnlockProgress() const; // from 0 towards 1 while he unlocks it, else 0
    void ShowHealthBar();            // the unlocker's, as the friend's; nothing without him
};
