/*
 * Counts m_timer down through an optional take-off and the landing delay, then shows the boss and
 * either finishes or plays m_pAnimation until it is over. Entering a state starts its effect and
 * timer, and BOSS_UPDATE does the counting.
 */
#include "BehaviourBossFlitstrideIn.h"

#include "GameSys/GameTimer.h"

namespace
{
constexpr float TakeOffSeconds = 0.4f;
}

void BehaviourBossFlitstrideIn::Init(BossContext* context)
{
    BossFlitstride::Init(context);
    m_landingDelay = 0.6f;
    m_pAnimation = "Idle";
    m_moves = m_finishesOnLanding = m_vanishesFirst = false;
}

void BehaviourBossFlitstrideIn::Enter()
{
    m_state = m_vanishesFirst ? TakingOff : Landing;
    // Enter assigns the first state itself, so it has to run that state's entry by hand.
    Update(BOSS_ENTER);
}

bool BehaviourBossFlitstrideIn::Update(BossPhase phase)
{
    if (phase == BOSS_ENTER && m_state == TakingOff)
    {
        PlayEffect(TAKE_OFF, "Flitstride_Take_Off");
        m_timer = TakeOffSeconds;
    }
    else if (phase == BOSS_ENTER && m_state == Landing)
    {
        m_timer = m_landingDelay;
        Vanish(true);
        if (m_moves)
            MoveBoss(m_destination);
        PlayEffect(LANDING, "Flitstride_Landing");
    }
    else if (phase == BOSS_ENTER)
        m_pContext->ForceAnimState(BOSS_LAYER_MOTION, m_pAnimation);

    if (phase != BOSS_UPDATE)
        return true;
    // Whichever comes first ends it, so an animation without the event still finishes with the
    // landing effect.
    if (m_state == Landed)
        return m_pContext->HasAnimEvent("FlitstrideFinished") || !IsEffectPlaying(LANDING) ? Finish() : true;
    m_timer -= g_gameClock.m_scaledStepSeconds;
    if (m_timer > 0)
        return true;
    if (m_state == TakingOff)
        SetState(Landing);
    else
    {
        Appear();
        if (m_finishesOnLanding)
            return Finish();
        SetState(Landed);
    }
    return true;
}
