#pragma once

#include "Npc/WalkingCreature.h"

enum BIGSPIDER_STATE : std::int32_t
{
    BIGSPIDER_STATE_IDLE,
    BIGSPIDER_STATE_IDLE_COMBAT_ENTRY, // waits for an enemy, and comes out along a path of its own
    BIGSPIDER_STATE_COMBAT,
    BIGSPIDER_STATE_COUNT,
};

// A spider as high as a man's hip, on nobody's side. It stalks its victim and stays a few steps away from
// him. It has no attack, and spells do nothing to it.
struct BigSpider : WalkingCreature
{
    static constexpr int Kind = NPC_BIG_SPIDER;

    static bool Create(const NamedData* node, GDBHandle* out);

    BIGSPIDER_STATE GetState() const { return static_cast<BIGSPIDER_STATE>(m_states.m_currentState); }

private:
    enum Action
    {
        Stand,
        Walk,
        Stalk,
        Bite, // never: it has no attack
        ActionCount,
    };

    static const StateFunction States[BIGSPIDER_STATE_COUNT];

    BIGSPIDER_STATE ReadStartState(const NamedData& node);
    static void Destroy(void* spider);
    static void Update(void* spider);
    static void DebugDraw(void* spider);

    void StateIdle(StatePhase phase);
    void StateIdleCombatEntry(StatePhase phase);
    void StateCombat(StatePhase phase);

    void HangOnPath(bool on);
    void ChooseSpot();
    void UpdateAnimation();

    NameKey m_entryPathName;
    bool m_entryStarted = false;

    Action m_action = Stand;
    float m_pace = 0; // 0 to 1

    SquadGoal m_leaderGoal = {};
    PositionSelectorSettings m_spotSettings;
    PositionSelector m_spotSelector;
    SelectorResult m_spotResult = SelectorResult::NoSpot;
};
