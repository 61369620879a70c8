/*
 * Turns the wishes of the state functions into animation states. They set request flags, Update
 * acts on one of them per call, and the animation's end events set the flags that the states wait
 * for. Without a figure those end flags are set at the start of a move, so that nothing waits
 * forever.
 */
#include "Npc/Wraithel.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"

void WraithelAnim::Init(AnimObj* animation)
{
    m_pAnimObj = animation;
    m_fullBankingStep = 2;
    if (!animation)
        return;
    animation->ForceState(-1, "Idle");
    // The animation gets the addresses of these members, so this object has to stay in place while
    // it listens.
    animation->ListenTo("KO_End", &m_knockBackEnded);
    animation->ListenTo("SmallKissInto_End", &m_kissIntoEnded);
}

// Ignored during a knockback or kiss, so callers may set their action each frame without breaking
// into either.
void WraithelAnim::SetAction(Action action)
{
    if (!IsKnockedBack() && !m_kissRequest && !m_kissActive)
        m_action = action;
}

void WraithelAnim::StartKnockBack()
{
    m_knockBackRequest = false;
    m_knockBackActive = true;
    m_knockBackEnded = !m_pAnimObj; // nobody else would end it
    if (m_pAnimObj)
        m_pAnimObj->ForceState(-1, "KnockBack");
}

void WraithelAnim::StartKiss()
{
    constexpr float BlendMilliseconds = 200;
    m_kissRequest = m_kissEndRequest = false;
    m_kissActive = true;
    m_kissIntoEnded = !m_pAnimObj;
    if (m_pAnimObj)
        for (const char* layer : { "WraithelMoveTree", "WraithelGetHitMoveTree" })
            m_pAnimObj->RequestState(m_pAnimObj->GetLayerIndex(layer), "SmallKissInto", BlendMilliseconds, 0);
}

void WraithelAnim::Update(const Matrix44& transform)
{
    if (m_pAnimObj)
    {
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("LocoLayerWeight"), 1);
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("Banking"), m_banking);
        // The bearing in degrees becomes a share of a full turn: 90 gives 0.25.
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("Strafe"),
                                  GetBearing(m_strafeDirection, transform.GetRow(2), transform.GetRow(0)) /
                                      360);
    }

    // One branch per call: a kiss requested together with a knockback starts in a later call at
    // the earliest. The movement flag is set only when neither is active.
    if (m_knockBackRequest && !m_knockBackActive)
        StartKnockBack();
    else if (m_kissRequest && !m_kissActive)
        StartKiss();
    else if (m_kissActive && m_kissEndRequest)
    {
        m_kissActive = m_kissEndRequest = m_kissRequest = false;
        m_kissIntoEnded = true;
    }
    else if (m_knockBackActive && m_knockBackEnded)
        m_knockBackActive = m_knockBackRequest = false;
    else if (m_pAnimObj && !m_kissActive && !m_knockBackActive)
        m_pAnimObj->SetParamFlag(m_action == Strafing ? "bStrafe" : m_action == Flying ? "bFlying" : "bIdle");
}
