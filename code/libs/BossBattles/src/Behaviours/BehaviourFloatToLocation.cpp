/*
 * A hidden location moves first, by the rule of the current mode, and Bob then draws the boss a
 * small share of the way towards that location plus a slow sway. He therefore trails behind it,
 * and in most modes it is the location's arrival that ends the behaviour, not his own. Update
 * passes on the mode's answer, false once it is finished, but bobs in that frame too.
 */
#include "BehaviourFloatToLocation.h"

#include "AnimMgr/AnimObj.h"
#include "BossBattles/FightGeometry.h"
#include "GameSys/GameTimer.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr Vec3 FirstBobPhases = { 87, 187, 285 };
constexpr Vec3 BobRates = { 60, 40, 60 }; // degrees a second
constexpr float ShareOfWay = 0.02f;       // that he makes in a frame
constexpr float Smoothing = 0.1f;
constexpr float BlendMilliseconds = 500;
constexpr float ArrivalDistance = 1;
constexpr float SearchStep = 0.1f;
constexpr float EaseShare = 0.25f;
constexpr float EaseEnd = 0.01f;

// The result is a share of the spline's length. If no place is found it is 0 and place keeps its
// old value, so a caller that reads place must fill it first.
float FindFraction(const BezierSpline& spline, const Vec3& point, Vec3* place)
{
    SplinePos found;
    if (!spline.GetClosestSplinePosition(point, &found))
        return 0;
    *place = found.m_point;
    return spline.GetDistanceAt(found.m_segment, found.m_t) / spline.m_totalLength;
}
}

void BehaviourFloatToLocation::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_mode = STAY;
    m_hasLocation = false;
    m_finishesAtEnd = true;
    m_speed = 1;
    m_keepAwayDistance = 0;
    m_bobPhases = FirstBobPhases;
    m_bobAmplitudes = { 0.5f, 0.1f, 0.5f };
    m_pAnimation = nullptr;
    m_stepLimit = 0.1f;
    m_smoothedStep = {};
}

void BehaviourFloatToLocation::StartFromBossPosition()
{
    m_location = m_pContext->GetPosition();
    m_hasLocation = true;
}

void BehaviourFloatToLocation::SetTauntAnimation()
{
    m_pAnimation = "Taunt1";
    m_layer = BOSS_LAYER_MOTION;
}

void BehaviourFloatToLocation::StartSplineBackAndForth(const EntityRef<BezierSpline>& spline)
{
    m_spline = spline;
    m_fraction = 0;
    m_mode = TO_AND_FRO;
    m_direction = 1;
    m_finishesAtEnd = false;
}

void BehaviourFloatToLocation::StartFollowTarget(const EntityRef<BezierSpline>& spline)
{
    m_spline = spline;
    m_mode = IN_SIGHT;
    Vec3 aimPoint;
    Vec3 place;
    m_fraction = TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &aimPoint)
                     ? FindFraction(GetSpline(), aimPoint, &place)
                     : 0.5f;
}

void BehaviourFloatToLocation::SnapToSpline(const Vec3& point)
{
    m_fraction = FindFraction(GetSpline(), point, &m_location);
}

const BezierSpline& BehaviourFloatToLocation::GetSpline() const
{
    const BezierSpline* const spline = m_spline.Get();
    if (!spline)
        FATAL("Missing Spline");
    return *spline;
}

void BehaviourFloatToLocation::Enter()
{
    // The flag stays set, so a later Enter keeps the location and he floats back to it from
    // wherever he is by then.
    if (!m_hasLocation)
        StartFromBossPosition();
    // What he is at goes on: he comes back to this after each parry.
    if (AnimObj* const animation = m_pAnimation ? m_pContext->m_pAnimObj : nullptr)
        animation->RequestState(m_pContext->m_layers[m_layer].m_layer, m_pAnimation, BlendMilliseconds, 0);
    m_searchOffset = 0;
    m_pContext->LiftFeet();
}

void BehaviourFloatToLocation::Exit()
{
    m_pContext->LowerFeet();
}

bool BehaviourFloatToLocation::Update(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return true;
    const bool goesOn = MoveLocation();
    Bob();
    return goesOn;
}

bool BehaviourFloatToLocation::MoveLocation()
{
    switch (m_mode)
    {
    case TO_POINT:
        return MoveToPoint();
    case TO_AND_FRO:
        return MoveToAndFro();
    case IN_SIGHT:
        return MoveIntoSight();
    case EASE_ALONG:
        return EaseAlong();
    default:
        return true;
    }
}

bool BehaviourFloatToLocation::MoveToPoint()
{
    Vec3 way = m_destination - m_location;
    const float step = m_speed * g_gameClock.m_scaledStepSeconds;
    // A step longer than the way would overshoot, so it lands exactly. The zero test covers a
    // stopped clock, when the step is 0 and there is no direction to normalize.
    if (way.IsZero() || step > way.Length())
    {
        m_location = m_destination;
        return !m_finishesAtEnd;
    }
    if (m_keepAwayDistance > 0 && m_pContext->HasTarget())
    {
        Vec3 aimPoint;
        // The location waits, without finishing, while the target is too near it or has no aim
        // point.
        if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &aimPoint) ||
            Distance(aimPoint, m_location) < m_keepAwayDistance)
            return true;
    }
    m_location += way.Normalized() * step;
    return true;
}

bool BehaviourFloatToLocation::MoveToAndFro()
{
    const BezierSpline& spline = GetSpline();
    m_location = spline.GetPositionAt(m_fraction);
    // With 4 seconds for the spline, a step of 0.02 seconds adds 0.005. Without a duration the
    // whole length is crossed in one frame.
    m_fraction += m_direction * (m_splineSeconds > 0 ? g_gameClock.m_scaledStepSeconds / m_splineSeconds : 1);
    if (m_fraction >= 1)
    {
        m_fraction = 1;
        m_direction = m_finishesAtEnd ? 0 : -1;
        // The location is at the end before he is. With the direction at 0 it stays there, and
        // this is asked again in each frame until he is within ArrivalDistance.
        return !m_finishesAtEnd ||
               Distance(m_pContext->GetPosition(), spline.GetPositionAt(1)) >= ArrivalDistance;
    }
    if (m_fraction < 0)
    {
        m_fraction = 0;
        m_direction = 1;
    }
    return true;
}

// From the nearest place on the spline he looks further and further to either side, a step in each frame.
bool BehaviourFloatToLocation::MoveIntoSight()
{
    Vec3 aimPoint;
    if (!m_pContext->HasTarget())
        return false;
    if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &aimPoint))
        return true;
    const BezierSpline& spline = GetSpline();
    Vec3 nearest = m_location;
    const float fraction = FindFraction(spline, aimPoint, &nearest);
    const auto tryPlace = [&](float u)
    {
        if (u < 0 || u > 1 || !HasClearLine(spline.GetPositionAt(u), aimPoint))
            return false;
        m_fraction = u;
        m_location = spline.GetPositionAt(u);
        return true;
    };
    if (tryPlace(fraction))
        m_searchOffset = 0;
    else if (m_searchOffset == 0 ||
             !(tryPlace(fraction + m_searchOffset) || tryPlace(fraction - m_searchOffset)))
    {
        // If the nearest place is 0.3 and blocked, the next frame tries 0.4 and 0.2, the one after
        // 0.5 and 0.1. A clear place keeps its offset and is tried again in the next frame; until
        // one is found the location stays put.
        m_searchOffset += SearchStep;
        if (m_searchOffset > 1)
            m_searchOffset = 0;
    }
    return true;
}

bool BehaviourFloatToLocation::EaseAlong()
{
    const float rest = m_targetFraction - m_fraction;
    // From 0 towards 1 it goes 0.25, 0.4375 and so on, which alone would only creep up on the
    // target. The last hundredth is taken whole, so that the fraction can reach the 1 that ends
    // the behaviour.
    m_fraction = std::clamp(m_fraction + (rest < EaseEnd ? rest : rest * EaseShare), 0.0f, 1.0f);
    m_location = GetSpline().GetPositionAt(m_fraction);
    return !m_finishesAtEnd || m_fraction < 1;
}

void BehaviourFloatToLocation::Bob()
{
    const float seconds = g_gameClock.m_scaledStepSeconds;
    // The share of the way below is per frame and not scaled by time, so he would drift on while
    // the clock stands still.
    if (seconds == 0)
        return;
    m_bobPhases += BobRates * seconds;
    const auto getSine = [this](int axis) { return std::sin(m_bobPhases[axis] * DegreesToRadians); };
    // The added 1 keeps the vertical sway at or above the location: with an amplitude of 0.1 it
    // runs from 0 to 0.2.
    const Vec3 bob = Vec3{ getSine(0), getSine(1) + 1, getSine(2) }.Scaled(m_bobAmplitudes);
    // At 2% a frame, a limit of 0.1 takes hold once he is more than 5 units away; nearer than that
    // he slows down smoothly.
    Vec3 step = (m_location + bob - m_pContext->GetPosition()) * ShareOfWay;
    if (step.Length() > m_stepLimit)
        step = step.Normalized() * m_stepLimit;
    m_pContext->m_pBoss->m_worldMatrix.SetTranslation(m_pContext->GetPosition() + step);
    m_smoothedStep += (step - m_smoothedStep) * Smoothing;
}
