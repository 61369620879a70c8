/*
 * Starts the take-off effect and the animation together, hides the boss when m_vanishDelay has run
 * out, and then waits for the animation's event or the end of the effect, whichever comes first.
 */
#include "BehaviourBossFlitstrideOut.h"

#include "GameSys/GameTimer.h"

void BehaviourBossFlitstrideOut::Init(BossContext* context)
{
    BossFlitstride::Init(context);
    m_vanishDelay = 0.4f;
    m_pAnimation = "Idle";
}

void BehaviourBossFlitstrideOut::Enter()
{
    m_state = TakingOff;
    m_timer = m_vanishDelay;
    PlayEffect(TAKE_OFF, "Flitstride_Take_Off");
    m_pContext->BlendToState(BOSS_LAYER_MOTION, m_pAnimation);
}

bool BehaviourBossFlitstrideOut::Update(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return true;
    if (m_state == Gone)
        return m_pContext->HasAnimEvent("FlitstrideFinished") || !IsEffectPlaying(TAKE_OFF) ? Finish() : true;
    m_timer -= g_gameClock.m_scaledStepSeconds;
    // A delay of zero or less hides him in the first update.
    if (m_timer <= 0)
    {
        Vanish();
        m_state = Gone;
    }
    return true;
}
