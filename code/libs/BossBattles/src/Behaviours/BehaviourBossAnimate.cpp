/*
 * Plays one animation on a layer and waits for its end, either by counting finished cycles or by a
 * clock. Enter starts it, and later updates return true until the run is over.
 */
#include "BehaviourBossAnimate.h"

#include "GameSys/GameTimer.h"

void BehaviourBossAnimate::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_kind = COUNTED;
    m_pAnimation = nullptr;
    m_cycles = 1;
    m_seconds = 0;
}

void BehaviourBossAnimate::Enter()
{
    m_state = m_kind;
    Update(BOSS_ENTER);
}

bool BehaviourBossAnimate::Update(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_pContext->BlendToState(m_layer, m_pAnimation);
        m_pContext->ClearAnimEvents();
        m_endTime = g_gameClock.m_totalSeconds + m_seconds;
    }
    if (phase == BOSS_LEAVE)
        m_cycles = -1;
    if (phase != BOSS_UPDATE)
        return true;

    // Only a consumed event counts down: from 2, the first leaves 1 and goes on, the second leaves
    // 0 and ends.
    if (m_state == COUNTED)
        return !(m_pContext->ConsumeAnimEvent("CycleFinished") ||
                 m_pContext->ConsumeAnimEvent("CastFinished")) ||
               --m_cycles >= 1;
    if (g_gameClock.m_totalSeconds <= m_endTime)
        return true;
    m_pContext->SetAnimFlag("bStopCycle");
    return !m_pContext->ConsumeAnimEvent("CycleFinished");
}
