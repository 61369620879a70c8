/*
 * Waits for a random time, then strafes from one random place around m_centre to the next without
 * waiting again, until m_movesLeft is used up or a way is blocked. Enter and Exit run Update's
 * entry and leaving phases by hand, so the strafe is switched off however the walk ends. Enter
 * does not reset m_movesLeft or the last angle; Init does.
 */
#include "BehaviourBossMoveAround.h"

#include "BossBattles/FightGeometry.h"
#include "GameSys/GameTimer.h"

#include <cmath>
#include <cstdlib>

namespace
{
constexpr Vec3 RayHeight = { 0, 0.2f, 0 };
constexpr float FullTurn = 2 * Pi;
constexpr float LongestWalk = 5; // seconds; something that the ray misses may hold him up
}

void BehaviourBossMoveAround::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_target = {};
    m_centre = {};
    m_minWait = 0.25f;
    m_maxWait = 1;
    m_maxRadius = 2;
    m_arrivalDistance = 1;
    m_movesLeft = 1;
    m_minAngleStep = Pi / 4;
    m_maxAngleStep = Pi / 2;
    m_hasAngle = false;
    m_direction = static_cast<Direction>(rand() % DIRECTION_COUNT);
}

void BehaviourBossMoveAround::Enter()
{
    m_state = Waiting;
    Update(BOSS_ENTER);
}

bool BehaviourBossMoveAround::Update(BossPhase phase)
{
    if (phase == BOSS_ENTER && m_state == Waiting)
        m_waitEnd = g_gameClock.m_totalSeconds + RandFloat(m_minWait, m_maxWait);
    if (phase == BOSS_ENTER && m_state == Walking)
        m_pContext->m_locomotion = BOSS_STRAFE;
    if (phase == BOSS_LEAVE && m_state == Walking)
        m_pContext->m_locomotion = BOSS_IDLE;
    if (phase != BOSS_UPDATE)
        return true;
    if (m_target.IsNone())
        return false;

    if (m_state == Waiting)
    {
        if (g_gameClock.m_totalSeconds <= m_waitEnd)
            return true;
        if (!ChooseDestination())
            return false;
        SetState(Walking);
        return true;
    }
    const Vec3 way = m_destination - m_pContext->GetPosition();
    const bool isOver = way.Length() < m_arrivalDistance || g_gameClock.m_totalSeconds > m_walkEnd;
    // The count goes down first, so with one move left no further place is chosen. Running out of
    // time counts as an arrival.
    if (isOver && (--m_movesLeft <= 0 || !ChooseDestination()))
        return false;
    // ChooseDestination may just have changed the destination, so the way is taken anew.
    m_pContext->m_moveDirection = (m_destination - m_pContext->GetPosition()).Normalized();
    m_pContext->UpdateStrafeBlend();
    return true;
}

bool BehaviourBossMoveAround::ChooseDestination()
{
    if (m_direction == ANY_ANGLE || !m_hasAngle)
        m_angle = RandFloat(0, FullTurn);
    else
    {
        const float step = RandFloat(m_minAngleStep, m_maxAngleStep);
        // Adding a full turn less the step turns the other way without a negative angle, which
        // fmod would keep: from 1 with a step of 0.8 it is 6.48, and so 0.2.
        m_angle = std::fmod(m_angle + (m_direction == LEFTWARDS ? step : FullTurn - step), FullTurn);
    }
    m_hasAngle = true;
    m_walkEnd = g_gameClock.m_totalSeconds + LongestWalk;
    m_destination = m_centre + RotateAboutVertical({ 0, 0, RandFloat(1, m_maxRadius) }, m_angle);
    return HasClearLine(m_pContext->GetPosition() + RayHeight, m_destination + RayHeight);
}
