/*
 * Feeds a hovering body's pose, banking and movement to its animation. Init looks up the parameter
 * indices once and ApplyParameters writes the values through them; without an animation object
 * both leave the parameters alone.
 */
#include "Npc/PathFollowNPC.h"

#include "AnimMgr/AnimObj.h"

namespace
{
// The counter is shared by all callers, so bodies made in turn get different poses: about 1/3, 2/3
// and 1, then 0 again.
float TakeHoverPhase()
{
    static float s_phase;
    s_phase += 1.0f / 3;
    if (s_phase > 1)
        s_phase = 0;
    return s_phase;
}
}

void HoverControl::Init(AnimObj* animation, Matrix44* transform)
{
    *this = {};
    m_pAnimObj = animation;
    m_pTransform = transform;
    m_hoverPhase = TakeHoverPhase();
    if (!animation)
        return;
    FindParameters();
    animation->ForceState(animation->GetLayerIndex("GrimcloakLocoMoveTree"), "Idle");
}

void HoverControl::FindParameters()
{
    m_layerWeightParam = m_pAnimObj->GetParamIndex("LocoLayerWeight");
    m_hoverPoseParam = m_pAnimObj->GetParamIndex("HoverPose");
    m_bankingParam = m_pAnimObj->GetParamIndex("Banking");
}

void HoverControl::ApplyParameters() const
{
    if (!m_pAnimObj)
        return;
    m_pAnimObj->SetParamValue(m_layerWeightParam, 1);
    m_pAnimObj->SetParamValue(m_hoverPoseParam, m_hoverPhase);
    m_pAnimObj->SetParamValue(m_bankingParam, m_banking);
    m_pAnimObj->SetParamFlag(m_moving ? "bJogging" : "bIdle");
}
