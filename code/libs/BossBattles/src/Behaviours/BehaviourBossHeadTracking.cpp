/*
 * Turns the direction to the target into two parameters of the move tree, and lets the current
 * values ease after the wanted ones. ChooseAngles sets the wanted pair in each update; when it
 * finds nothing to look at it leaves them alone, so the head keeps its last aim.
 */
#include "BehaviourBossHeadTracking.h"

#include "AnimMgr/AnimObj.h"

namespace
{
constexpr float ConeCosine = 0.6427876f; // of 50 degrees
constexpr float Share = 0.1f;            // of what is left, in each frame
}

void BehaviourBossHeadTracking::Enter()
{
    m_leftRight = m_upDown = m_wantedLeftRight = m_wantedUpDown = 0.5f;
    m_lookAt = {};
    m_pContext->FadeLayer(BOSS_LAYER_HEAD, 1, 0.4f);
    m_pContext->ForceAnimState(BOSS_LAYER_HEAD, "HeadTracking");
}

void BehaviourBossHeadTracking::Exit()
{
    m_pContext->FadeLayer(BOSS_LAYER_HEAD, 0, 0.07f);
}

bool BehaviourBossHeadTracking::Update(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return true;
    ChooseAngles();
    m_leftRight += (m_wantedLeftRight - m_leftRight) * Share;
    m_upDown += (m_wantedUpDown - m_upDown) * Share;
    if (AnimObj* const animation = m_pContext->m_pAnimObj)
    {
        animation->SetParamValue(animation->GetParamIndex("HeadTrk_LeftRight"), m_leftRight);
        animation->SetParamValue(animation->GetParamIndex("HeadTrk_UpDown"), m_upDown);
    }
    return true;
}

void BehaviourBossHeadTracking::ChooseAngles()
{
    Vec3 way = m_lookAt;
    // m_lookAt replaces the aim point, not the target: without a target handle it has no effect.
    if (m_pContext->m_target.m_handle.IsNone() ||
        (way.IsZero() && !TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &way)))
        return;
    way -= m_pContext->m_head.GetTranslation();
    if (way.IsZero())
        return;
    way.Normalize();
    const Matrix44& world = m_pContext->m_pBoss->m_worldMatrix;
    const bool isAhead = world.GetRow(2).Dot(way) >= ConeCosine;
    // A dot product from -1 to 1 becomes 0 to 1: 30 degrees to the side is 0.5, and so 0.75.
    // Outside the cone the head goes back to straight on.
    m_wantedLeftRight = isAhead ? (world.GetRow(0).Dot(way) + 1) / 2 : 0.5f;
    m_wantedUpDown = isAhead ? (world.GetRow(1).Dot(way) + 1) / 2 : 0.5f;
}
