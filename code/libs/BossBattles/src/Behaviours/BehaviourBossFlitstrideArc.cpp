/*
 * Takes the boss to his destination in a hidden flight, or sends just the effect, on a clock that
 * starts at 0 in Enter. Enter fixes the start, the arc's apex and the flight time, so the
 * destination and the spline settings must be set before it. GetPlace maps a share of the flight
 * to a place, and both kinds move the effect through Travel. Leaving ends the effect and returns
 * him to the ground, also when the flight is cut short.
 */
#include "BehaviourBossFlitstrideArc.h"

#include "GameSys/GameTimer.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float VanishTime = 0.4f;
constexpr float TravelTime = 0.5f; // when that begins
constexpr float ShortestFlight = 0.25f;
constexpr float LandingEffectLead = 0.25f;
constexpr float LongestLanding = 0.5f;
constexpr float LengthPerHeight = 4;
constexpr float LeastHeight = 3; // unless the limit is lower
constexpr float EffectHeight = 1;
constexpr Vec3 Tangent = { 0, 6, 0 };

float EaseByCosine(float x)
{
    return (1 - std::cos(Pi * x)) / 2;
}

// Twice eased, from one place to the next.
Vec3 Bend(const Vec3& from, const Vec3& fromTangent, const Vec3& to, const Vec3& toTangent, float share)
{
    // A share of 0 gives the first place and 1 the second whatever the tangents, so two bends that
    // share a place join there.
    return Lerp(from + fromTangent * share, to + toTangent * (share - 1), EaseByCosine(EaseByCosine(share)));
}
}

void BehaviourBossFlitstrideArc::Init(BossContext* context)
{
    BossFlitstride::Init(context);
    m_kind = WHOLE;
    m_speed = 6;
    m_maxHeight = 3;
    m_scatter = 0.75f;
    m_box.reset();
    m_followsSpline = false;
    m_splineLength = 0;
    m_startTangent = Tangent;
    // Pointing down, it keeps the last part of the path above the destination, since its factor in
    // Bend runs from -1 to 0.
    m_endTangent = -Tangent;
    m_pTakeOffAnimation = "Walk";
    m_takeOffAnimationSpeed = 0.9f;
    m_pLandingAnimation = "Idle";
}

void BehaviourBossFlitstrideArc::Enter()
{
    m_start = m_pContext->GetPosition();
    if (!m_followsSpline)
        ChooseApex();
    else if (m_splineLength > 0)
        m_length = m_splineLength;
    else
        FATAL("BehaviourBossFlitstrideArc::Enter - spline path length has not been set up!\n");
    m_flightSeconds = std::max(m_length / m_speed, ShortestFlight);
    m_time = 0;
    m_hasVanished = m_isLandingShown = m_hasLanded = false;
    m_state = m_kind;
    Update(BOSS_ENTER);
}

void BehaviourBossFlitstrideArc::ChooseApex()
{
    const Vec3 way = m_destination - m_start;
    m_length = way.Length();
    m_apexTangent = way * 0.5f;
    const Vec3 middle = m_start + m_apexTangent;
    // With m_maxHeight at 10, a flight of 12 rises 6; at the default of 3 every flight rises 3.
    m_apex = middle + WorldUp * std::min(m_length / LengthPerHeight + LeastHeight, m_maxHeight);
    if (m_scatter == 0)
        return;
    // Each try swerves less. For a length of 12 and a scatter of 0.75 the reach is 9, 6.75, 4.5,
    // 2.25 and 0, and the last is kept even outside the box.
    for (float share = 1; share >= 0; share -= 0.25f)
    {
        const float reach = m_scatter * m_length * share;
        m_apex.x = middle.x + RandFloat(-1, 1) * reach;
        m_apex.z = middle.z + RandFloat(-1, 1) * reach;
        if (!m_box || Intersect::SphereOBB(m_apex, 0, *m_box))
            return;
    }
}

Vec3 BehaviourBossFlitstrideArc::GetPlace(float share) const
{
    if (m_followsSpline)
        return GetSplinePlace(share);
    return share < 0.5f ? Bend(m_start, m_startTangent, m_apex, m_apexTangent, 2 * share)
                        : Bend(m_apex, m_apexTangent, m_destination, m_endTangent, 2 * share - 1);
}

Vec3 BehaviourBossFlitstrideArc::GetSplinePlace(float share) const
{
    const BezierSpline* const spline = m_pContext->m_splinePlace.m_spline.Get();
    SplinePos start;
    SplinePos end;
    if (!spline || !spline->GetClosestSplinePosition(m_start, &start) ||
        !spline->GetClosestSplinePosition(m_destination, &end))
        return Lerp(m_start, m_destination, share);
    const float from = spline->GetDistanceAt(start.m_segment, start.m_t);
    const float to = spline->GetDistanceAt(end.m_segment, end.m_t);
    // The ends may lie either way round: from 30 back to 10 on a spline of 40, half way is 20, a
    // share of 0.5.
    return spline->GetPositionAt(std::lerp(from, to, share) / spline->m_totalLength);
}

bool BehaviourBossFlitstrideArc::Update(BossPhase phase)
{
    if (phase == BOSS_LEAVE)
    {
        ReturnToGround();
        EndEffect(TRAVELLING);
        if (m_state == WHOLE)
            m_pContext->SetAnimSpeed(1);
    }
    if (phase == BOSS_ENTER)
    {
        if (m_state == WHOLE)
            TakeOff();
        PlayEffect(TRAVELLING, "Flitstride_Travelling_Side");
    }
    if (phase != BOSS_UPDATE)
        return true;
    if (m_state == WHOLE)
        return UpdateWhole();
    // Tested before the division, so a travel time of 0 finishes at once.
    if (m_time >= m_travelSeconds)
        return Finish();
    Travel(m_time / m_travelSeconds);
    m_time += g_gameClock.m_scaledStepSeconds;
    return true;
}

void BehaviourBossFlitstrideArc::TakeOff()
{
    PlayEffect(TAKE_OFF, "Flitstride_Take_Off_Side");
    if (m_pTakeOffAnimation)
    {
        m_pContext->BlendToState(BOSS_LAYER_MOTION, m_pTakeOffAnimation);
        m_pContext->SetAnimSpeed(m_takeOffAnimationSpeed);
    }
    LeaveGround();
}

void BehaviourBossFlitstrideArc::Travel(float share)
{
    const Vec3 place = GetPlace(share);
    PlaceEffect(TRAVELLING, m_followsSpline ? place : place + WorldUp * EffectHeight);
    // On a spline the hidden boss goes along with the effect; in an arc he is moved only on
    // landing.
    if (m_followsSpline && m_hasVanished)
        MoveBoss(place);
}

bool BehaviourBossFlitstrideArc::UpdateWhole()
{
    // With a flight of 2 seconds he vanishes after 0.4, the effect travels from 0.5, the landing
    // effect shows after 2.25, he lands at 2.5, and all is over soon after 3 at the latest. The
    // steps are separate tests with marks, so one long frame can take several and none happens
    // twice.
    const float landTime = TravelTime + m_flightSeconds;
    if (!m_hasVanished && m_time > VanishTime)
    {
        Vanish();
        m_hasVanished = true;
    }
    if (!m_isLandingShown && m_time > landTime - LandingEffectLead)
    {
        PlayEffect(LANDING, "Flitstride_Landing_Side", GetPlace(1));
        m_isLandingShown = true;
    }
    if (m_time > TravelTime && m_time < landTime)
        Travel((m_time - TravelTime) / m_flightSeconds);
    if (!m_hasLanded && m_time >= landTime)
    {
        MoveBoss(GetPlace(1));
        Appear();
        m_pContext->m_pBoss->m_targetable.m_isTargetable = true;
        m_hasLanded = true;
        if (!m_pLandingAnimation)
            return Finish();
        m_pContext->ForceAnimState(BOSS_LAYER_MOTION, m_pLandingAnimation);
    }
    // The event counts only once he has landed; the time limit ends the wait when none comes.
    if ((m_hasLanded && m_pContext->HasAnimEvent("FlitstrideFinished")) || m_time > landTime + LongestLanding)
        return Finish();
    m_time += g_gameClock.m_scaledStepSeconds;
    return true;
}
