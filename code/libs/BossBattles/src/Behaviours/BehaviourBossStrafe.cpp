/*
 * Alternates between an idle pause and a step to a random side, each with its own random end time.
 * Entering a state draws that time, and BOSS_UPDATE watches it. The motion itself is left to the
 * animation; this code ends a step early at the end of its cycle or when MayGoOn objects.
 */
#include "BehaviourBossStrafe.h"

#include "BossBattles/FightGeometry.h"
#include "GameSys/GameTimer.h"

namespace
{
constexpr Vec3 RayHeight = { 0, 0.2f, 0 };
}

void BehaviourBossStrafe::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_target = {};
    m_minPause = 0.25f;
    m_maxPause = 1;
    m_minStep = 0.5f;
    m_maxStep = 2;
}

void BehaviourBossStrafe::Enter()
{
    m_state = Pausing;
    Update(BOSS_ENTER);
}

bool BehaviourBossStrafe::Update(BossPhase phase)
{
    const float now = g_gameClock.m_totalSeconds;
    if (phase == BOSS_ENTER)
    {
        m_endTime =
            now + (m_state == Pausing ? RandFloat(m_minPause, m_maxPause) : RandFloat(m_minStep, m_maxStep));
        if (m_state == Pausing)
            m_pContext->BlendToState(BOSS_LAYER_MOTION, "Idle");
    }
    if (phase != BOSS_UPDATE)
        return true;

    Vec3 aimPoint;
    if (!TargetMgr::GetTargetAimPoint(&m_target, &aimPoint))
        return false;
    if (m_state == Pausing)
    {
        if (now <= m_endTime)
            return true;
        m_goesRight = RandChance(0.5f);
        m_pContext->BlendToState(BOSS_LAYER_MOTION, m_goesRight ? "StrafeRight" : "StrafeLeft");
        SetState(Stepping);
        return true;
    }
    const Vec3 right = WorldUp.Cross(aimPoint - m_pContext->GetPosition());
    // The target is straight above or below him, or in the same place, so there is no side to step
    // to.
    if (right.IsZero())
        return false;
    if (now > m_endTime || m_pContext->ConsumeAnimEvent("CycleFinished") ||
        !MayGoOn(right.Normalized() * (m_goesRight ? 1 : -1), aimPoint))
        SetState(Pausing);
    return true;
}

// Not into a wall, nor behind one.
bool BehaviourBossStrafe::MayGoOn(const Vec3& side, const Vec3& aimPoint) const
{
    const Vec3 from = m_pContext->GetPosition() + RayHeight;
    const Vec3 to = from + side;
    // Sight is asked for only if he has it now, so one who is already hidden may still step out.
    // The side has length 1, so the test looks that far ahead.
    return HasClearLine(from, to) && (!HasClearLine(aimPoint, from) || HasClearLine(aimPoint, to));
}
