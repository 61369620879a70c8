#pragma once

#include <cstdint>

enum StatePhase : std::int32_t
{
    STATE_ENTER = 0,
    STATE_UPDATE = 1,
    STATE_EXIT = 2,
};

using StateFunction = int (*)(void* owner, std::int32_t phase);

// Embedded in entities, NPCs, the player, spells and missions. A requested change is carried out at the start
// of the next update, so a state never leaves while it is inside its own update. State -1 is no state; an
// index outside the table or an empty entry is skipped.
struct StateMachine
{
    void* m_pOwner;
    std::int32_t m_previousState;
    std::int32_t m_currentState; // the one last asked for: it may not have been entered yet
    std::int32_t m_changePending;
    float m_changeTime; // on the game clock, unscaled: of the last request
    std::int32_t m_stateCount;
    const StateFunction* m_pStates;

    std::int32_t GetRunningState() const { return m_changePending ? m_previousState : m_currentState; }
    void SetState(std::int32_t state);
    void Update();
};
