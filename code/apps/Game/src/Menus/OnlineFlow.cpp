/*
 * Tracks whether the online state is settled. Init enters START, which counts as unresolved;
 * GoOffline moves to OFFLINE from whatever state is current, while RefreshOnlineState does so only
 * if the state is not ONLINE.
 */
#include "Game/OnlineFlow.h"

#include "GameSys/StateMachine.h"

namespace
{
enum State
{
    START = 0,
    ONLINE = 4,
    OFFLINE = 5,
    STATE_COUNT,
};

constexpr StateFunction States[STATE_COUNT] = {}; // being there is all they do
StateMachine s_flow;
}

void OnlineFlow::Init()
{
    s_flow = {};
    s_flow.m_pOwner = &s_flow;
    s_flow.m_currentState = -1;
    s_flow.m_stateCount = STATE_COUNT;
    s_flow.m_pStates = States;
    s_flow.SetState(START);
}

void OnlineFlow::Shutdown()
{
    s_flow = {};
}

void OnlineFlow::Update()
{
    s_flow.Update();
}

void OnlineFlow::GoOffline()
{
    s_flow.SetState(OFFLINE);
}

void OnlineFlow::RefreshOnlineState()
{
    if (s_flow.m_currentState != ONLINE)
        GoOffline();
}

bool OnlineFlow::IsResolved()
{
    return s_flow.m_currentState == ONLINE || s_flow.m_currentState == OFFLINE;
}
