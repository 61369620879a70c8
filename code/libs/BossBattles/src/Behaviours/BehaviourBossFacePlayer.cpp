/*
 * Keeps the boss turned toward his target's aim point, but sets a new facing only while the target
 * is outside the cone and for half a second after.
 */
#include "BehaviourBossFacePlayer.h"

#include "GameSys/GameTimer.h"

#include <cfloat>
#include <cmath>

namespace
{
constexpr float TurnRate = 180;
constexpr float TurnSeconds = 0.5f;
}

void BehaviourBossFacePlayer::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_coneCosine = 1;
    context->m_turnRate = TurnRate;
}

void BehaviourBossFacePlayer::SetConeAngle(float degrees)
{
    m_coneCosine = std::cos(degrees * DegreesToRadians);
}

bool BehaviourBossFacePlayer::Update(BossPhase phase)
{
    Vec3 way;
    if (phase != BOSS_UPDATE || !m_pContext->HasTarget() ||
        !TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &way))
        return true;
    way -= m_pContext->GetPosition();
    if (way.LengthSquared() <= FLT_MIN)
        return true;
    way.Normalize();
    const float now = g_gameClock.m_scaledTotalSeconds;
    // The dot product stands for the angle between them: with a cone of 60 degrees the limit is
    // 0.5, and a target 70 degrees off gives about 0.34.
    if (m_pContext->m_pBoss->GetForward().Dot(way) < m_coneCosine)
        m_turnUntil = now + TurnSeconds;
    if (m_turnUntil > now)
        m_pContext->m_facing = way;
    return true;
}
