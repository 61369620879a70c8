/*
 * Moves a point along a spline with limited acceleration and lets m_position glide after it. Each
 * update measures how near the target is, which switches between Following and Stopped. While
 * following, Advance works out the new m_u and PlaceOnSpline publishes it in the context; Glide
 * then moves the position, and the boss too if m_movesBoss is set. A negative m_u means that the
 * place is not known yet, and Advance then looks for the one nearest to m_position.
 */
#include "BehaviourBossFollowSpline.h"

#include "GameSys/GameTimer.h"

#include <algorithm>

namespace
{
constexpr float EndOfWay = 0.99f;
constexpr float GlideShare = 0.75f; // of what is left, in each frame
constexpr float SmallestGlideSquared = 0.0004f;

// Gives the share of the spline's length that lies before the nearest place: 15 along a spline of
// 60 is 0.25. If no place is found, it is the start.
float FindU(const BezierSpline& spline, const Vec3& point)
{
    SplinePos place;
    return spline.GetClosestSplinePosition(point, &place)
               ? spline.GetDistanceAt(place.m_segment, place.m_t) / spline.m_totalLength
               : 0;
}
}

void BehaviourBossFollowSpline::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_maxSpeed = 3;
    m_acceleration = 5;
    m_stopDistance = 2;
    m_leadDistance = 8;
    m_facesAlongSpline = m_flies = m_measuresAlongSpline = m_glides = false;
    m_movesBoss = m_drivesBoss = true;
    m_speed = 0;
    m_u = m_targetU = -1;
    m_position = context->GetPosition();
    m_state = Idle;
}

void BehaviourBossFollowSpline::SetSpline(const EntityRef<BezierSpline>& spline)
{
    m_spline = spline;
    m_u = -1;
    // Emptied first, so that it becomes valid again only if Advance could resolve the new spline.
    m_pContext->m_splinePlace = {};
    Advance();
    if (!m_pContext->m_splinePlace.m_isValid)
        FATAL("Spline data is invalid!\n");
}

void BehaviourBossFollowSpline::Enter()
{
    if (!m_spline.Get())
        FATAL("BehaviourBossFollowSpline::Enter - No spline specified to follow!");
    m_u = m_targetU = -1;
    m_position = m_pContext->GetPosition();
    m_facing = {};
    Advance();
    if (m_movesBoss)
        m_pContext->LiftFeet();
    Run();
}

void BehaviourBossFollowSpline::Exit()
{
    if (m_movesBoss)
        m_pContext->LowerFeet();
    m_state = Idle;
}

bool BehaviourBossFollowSpline::Update(BossPhase phase)
{
    Vec3 aimPoint;
    if (phase != BOSS_UPDATE || !m_pContext->HasTarget() ||
        !TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &aimPoint))
        return true;

    const bool isClose = IsTargetClose(aimPoint);
    if (m_state == Stopped && !isClose)
        Run();
    else if (m_state == Following && isClose)
    {
        Halt();
        m_state = Stopped;
    }
    else if (m_state == Following)
    {
        Advance();
        m_facing = m_facesAlongSpline ? m_tangent : (aimPoint - m_position).Normalized();
        if (m_drivesBoss)
            m_pContext->m_facing = m_facing;
        m_glides = true;
    }
    // Also while stopped, so that the position still catches up with the last place on the spline.
    Glide();
    if (m_u < EndOfWay)
        return true;
    Halt();
    m_state = Done;
    return false;
}

void BehaviourBossFollowSpline::Run()
{
    if (m_drivesBoss)
    {
        m_pContext->ForceAnimState(BOSS_LAYER_MOTION, m_flies ? "Flight_Cycle" : "Run");
        if (!m_flies)
            m_pContext->m_locomotion = BOSS_RUN; // or his move tree would leave that state again
    }
    m_state = Following;
    m_speed = 0;
}

void BehaviourBossFollowSpline::Halt()
{
    if (m_drivesBoss)
        m_pContext->m_locomotion = BOSS_IDLE;
}

bool BehaviourBossFollowSpline::IsTargetClose(const Vec3& aimPoint)
{
    const BezierSpline* const spline = m_spline.Get();
    if (m_measuresAlongSpline && spline)
    {
        m_targetU = FindU(*spline, aimPoint);
        m_targetDistance = spline->GetDistanceBetween(m_u, m_targetU);
        // Ahead of the target the distance counts as negative. With m_stopDistance at -3, being 4
        // ahead gives -4 and stops it; once the target has closed up to 2, -2 lets it run again.
        if (m_stopDistance < 0 && m_u > m_targetU)
            m_targetDistance = -m_targetDistance;
    }
    else
        m_targetDistance = Distance(aimPoint, m_position);
    return m_targetDistance <= m_stopDistance;
}

void BehaviourBossFollowSpline::Advance()
{
    const BezierSpline* const spline = m_spline.Get();
    if (!spline)
        return;
    if (m_u < 0)
        return PlaceOnSpline(*spline, FindU(*spline, m_position));
    const float seconds = g_gameClock.m_scaledStepSeconds;
    const float change = m_acceleration * seconds;
    // The speed changes by at most this frame's share of the acceleration, up or down: from 0
    // towards 3 at 5 a second, a frame of 0.1 seconds gives 0.5.
    m_speed = std::clamp(m_speed + std::clamp(m_maxSpeed - m_speed, -change, change), 0.0f,
                         std::max(m_maxSpeed, 0.0f));
    Vec3 point;
    float u = spline->AdjustTimeByDistance(&point, m_u, m_speed * seconds);
    // m_targetU stays -1 until distances are measured along the spline, so without that nothing is
    // pulled along here. With the target 12 ahead and a lead of 8, it jumps 4.
    if (m_targetU > u)
        u = spline->AdjustTimeByDistance(
            &point, u, std::max(spline->GetDistanceBetween(u, m_targetU) - m_leadDistance, 0.0f));
    PlaceOnSpline(*spline, u);
}

void BehaviourBossFollowSpline::PlaceOnSpline(const BezierSpline& spline, float u)
{
    BossSplinePlace& place = m_pContext->m_splinePlace;
    place = { .m_spline = m_spline, .m_isValid = true, .m_u = u };
    spline.GetPositionOnSpline(u, &place.m_position);
    place.m_tangent = spline.GetPointTangent(place.m_position.m_segment, place.m_position.m_t);
    m_u = u;
    m_splinePoint = place.m_position.m_point;
    m_tangent = place.m_tangent;
}

void BehaviourBossFollowSpline::Glide()
{
    if (m_glides)
    {
        const Vec3 step = (m_splinePoint - m_position) * GlideShare;
        // Three quarters of the rest go in each frame, and a step of 0.02 or less snaps to the
        // goal: 1 away becomes 0.25, 0.0625, 0.016, then 0.
        m_glides = step.LengthSquared() > SmallestGlideSquared;
        m_position = m_glides ? m_position + step : m_splinePoint;
    }
    if (m_movesBoss)
        m_pContext->m_pBoss->m_worldMatrix.SetTranslation(m_position);
}
