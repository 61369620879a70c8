/*
 * Records a state change at once, but leaves the exit and enter calls to the next Update.
 */
#include "GameSys/StateMachine.h"

#include "GameSys/GameTimer.h"

void StateMachine::SetState(std::int32_t state)
{
    // Later calls keep the first origin: from 1, setting 2 then 3 exits 1 and enters 3.
    if (!m_changePending)
    {
        m_previousState = m_currentState;
        m_changePending = 1;
        m_changeTime = g_gameClock.m_totalSeconds;
    }
    m_currentState = state;
}

void StateMachine::Update()
{
    const auto call = [this](std::int32_t state, StatePhase phase)
    {
        if (state >= 0 && state < m_stateCount && m_pStates[state])
            m_pStates[state](m_pOwner, phase);
    };
    if (m_changePending)
    {
        m_changePending = 0;
        call(m_previousState, STATE_EXIT);
        call(m_currentState, STATE_ENTER);
        // A handler asked for another change, which the next Update carries out.
        if (m_changePending)
            return;
    }
    call(m_currentState, STATE_UPDATE);
}
