#include "Npc/PathFollowNPC.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"

#include <algorithm>

namespace
{
constexpr float Ease = 0.1f;         // of what is left, in each frame
constexpr float FullBankingStep = 4; // degrees of yaw in a frame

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

void HoverControl::UpdateTurning()
{
    if (!m_turning)
        return;
    const float limit = m_turnRate * g_gameClock.m_scaledStepSeconds;
    float yaw = 0;
    TurnMatrixTowards(m_facing, m_pTransform, limit, limit, &yaw, nullptr, Ease);
    MakeMatrixUpright(m_pTransform);
    m_bankingTarget = std::clamp(0.5f + yaw / (2 * FullBankingStep), 0.0f, 1.0f);
    m_banking += (m_bankingTarget - m_banking) * Ease;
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
