#pragma once

#include "Npc/ActionClock.h"
#include "Npc/WalkingCreature.h"

enum TROLL_STATE : std::int32_t
{
    TROLL_STATE_IDLE,
    TROLL_STATE_COMBAT,
    TROLL_STATE_KO, // never entered, as the next: without health, it is gone at once
    TROLL_STATE_DEAD,
    TROLL_STATE_COUNT,
};

enum TROLL_ACTION : std::int32_t
{
    TROLL_ACTION_MOVE_TO_WAIT,
    TROLL_ACTION_WAIT,
    TROLL_ACTION_MOVE_TO_MELEE, // it has no blow, and only stands there
    TROLL_ACTION_MELEE_ATTACK,
    TROLL_ACTION_COUNT,
};

// A large slow creature that walks its round until it sees an enemy. Then it comes up to some steps from him,
// and stands facing him.
struct Troll : WalkingCreature
{
    static constexpr int Kind = NPC_TROLL;

    static bool Create(const NamedData* node, GDBHandle* out);

    TROLL_STATE GetState() const { return static_cast<TROLL_STATE>(m_states.m_currentState); }

private:
    // Places at one distance from its enemy.
    struct Ring
    {
        PositionSelectorSettings m_settings;
        PositionSelector m_selector;
        SelectorResult m_result = SelectorResult::NoSpot;
    };
    enum
    {
        StandOff,
        Melee, // it never goes to the places of these two
        Close,
        RingCount,
    };

    static const StateFunction States[TROLL_STATE_COUNT];

    void InitRings();
    static void Destroy(void* troll);
    static void Update(void* troll);
    static void DebugDraw(void* troll);
    static void OnMessage(NPC* troll, HitMessage* hit);

    void StateIdle(StatePhase phase);
    void StateCombat(StatePhase phase);
    void StateKo(StatePhase phase);
    void StateDead(StatePhase phase);

    void ChooseAction();
    void StopActions();
    void UpdateAction();

    float m_attackProbability = 0; // percent
    Ring m_rings[RingCount];
    ActionClock m_actions;
    bool m_walks = false;
};
