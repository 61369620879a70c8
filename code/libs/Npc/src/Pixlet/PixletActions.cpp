/*
 * Chooses and carries out what a Pixlet does in combat: bite, fly to another spot, jitter in place
 * or rest. StateCombat calls ChooseAction when an action is over, then the update of the current
 * one. A start method returns false if its action cannot begin, and the next in order is tried.
 * The actions share one route, one flight and the animation requests, which EndAllActions clears
 * between them.
 */
#include "AI/AIGeometry.h"
#include "AI/Squad.h"
#include "GameUtils/GameGeometry.h"
#include "Npc/Pixlet.h"

#include <cfloat>
#include <cmath>

namespace
{
constexpr float AttackReach = 1.5f;
constexpr float BodyReach = 0.75f;
constexpr float NearSpot = 2.5f;
constexpr float JitterRadius = 0.15f;
}

// Of its foot; or it is at the body, which lets it come no nearer.
bool Pixlet::IsInReach() const
{
    // Measured to the line from foot to top, so height does not count against it: 0.5 from the
    // head of a target 2 tall, the foot is over 1.5 away, but the Pixlet is in reach.
    const Vec3 nearest = ClosestPointOnSegment(m_currentTarget.m_position, GetTargetTop(), GetPosition());
    return m_currentTarget.m_distance <= AttackReach || Distance(nearest, GetPosition()) <= BodyReach;
}

void Pixlet::ChooseAction()
{
    constexpr PIXLET_ACTION Order[] = { PIXLET_ACTION_ATTACK, PIXLET_ACTION_WAIT, PIXLET_ACTION_IDLE_JITTER,
                                        PIXLET_ACTION_IDLE };
    // Gives up the old route and attacker's place before a new action may claim its own.
    EndAllActions();
    // In reach it tries to attack without a roll, even under pixletbane. Otherwise a chance of 20
    // succeeds on rolls 0 to 19.
    const bool attacks = IsInReach() || (!m_pixletbaneActive && rand() % 100 < m_attributes.m_chanceOfAttack);
    // Without an attack the search begins at the second entry. Idle accepts unconditionally, which
    // keeps the index within the array.
    for (int i = attacks ? 0 : 1; !StartAction(Order[i]); ++i) // the last always starts
        ;
}

bool Pixlet::StartAction(int action)
{
    switch (action)
    {
    case PIXLET_ACTION_IDLE:
        m_flight.Brake();
        // Only idle is given a length, between 0.5 and 3; the other actions run until their own
        // updates end them.
        m_actions.Start(action, RandFloat(0.5f, 3));
        return true;
    case PIXLET_ACTION_WAIT:
        if (!StartWaitAction())
            return false;
        break;
    case PIXLET_ACTION_ATTACK:
        if (!StartAttackAction())
            return false;
        break;
    case PIXLET_ACTION_IDLE_JITTER:
        if (!StartJitterAction())
            return false;
        break;
    }
    m_actions.Start(action);
    return true;
}

// Also called where this Pixlet may hold no attacker's place, as on entering combat.
void Pixlet::EndAllActions()
{
    m_navPath.Reset();
    m_anim.m_bite = {};
    if (m_pSquad)
        m_pSquad->RemoveAttacker(&m_handle);
    m_flight.Halt();
    m_actions.End();
}

void Pixlet::UpdateIdleAction()
{
    m_anim.m_facing = ComputeFacing();
    m_anim.m_action = PixletAnim::Idle;
    // Rest is cut short as soon as there is something to bite or the selector reports anything but
    // a lack of spots.
    if (IsInReach() || m_selectorResult != SelectorResult::NoSpot)
        m_actions.End();
}

// ---- To another place about the target

bool Pixlet::StartWaitAction()
{
    if (!PlanToSpot(&m_selector, &m_selectorResult))
        return false;
    // A spot within 2.5 is reached by strafing with the eyes on the target; a farther one by
    // flying nose first. Pixletbane rules out the strafe.
    m_waitsNear = !m_pixletbaneActive && Distance(m_selector.m_spot, GetPosition()) <= NearSpot;
    m_anim.m_longStrafe.m_requested = m_waitsNear;
    return true;
}

void Pixlet::UpdateWaitAction()
{
    const bool strafes = m_anim.m_longStrafe.IsOn(); // to its end, wherever the spot is by then
    Vec3 way;
    if ((!strafes && m_selectorResult != SelectorResult::KeepSpot) ||
        m_navPath.Update(GetCell(), &way) != NavPathStatus::Moving)
    {
        // If the route ends during a strafe, the Pixlet brakes but keeps the action until the
        // animation is over.
        m_flight.Brake();
        if (!strafes)
            m_actions.End();
        return;
    }
    if (m_waitsNear)
    {
        m_anim.m_flightDirection = way;
        m_anim.m_facing = ComputeFacing();
    }
    else
    {
        m_anim.m_action = PixletAnim::Flying;
        m_anim.m_facing = way;
    }
    // Pixletbane replaces the near and far flight values alike.
    if (m_pixletbaneActive)
        m_flight.Fly(way, 10, 1);
    else
        m_flight.Fly(way, m_waitsNear ? 30 : 15, m_waitsNear ? 4 : 10);
}

// ---- The bite

bool Pixlet::StartAttackAction()
{
    if (!HasTarget() || !m_tether.ContainsPoint(m_currentTarget.m_position))
        return false;
    if (!IsInReach() && !PlanToAttackPoint())
        return false;
    // The squad's place is asked for last, when nothing else can stop the attack. If it is
    // refused, the route just planned is dropped.
    if (m_pSquad && !m_pSquad->AddAttacker(&m_handle))
    {
        m_navPath.Reset();
        return false;
    }
    m_attackStruck = false;
    return true;
}

// Somewhere on the upper half of the target.
bool Pixlet::PlanToAttackPoint()
{
    const Vec3 foot = m_currentTarget.m_position;
    // With the foot at height 0 and the top at 2, the aim lies between 1 and 2.
    return m_navPath.PlanRoute(foot + WorldUp * ((GetTargetTop().y - foot.y) * RandFloat(0.5f, 1)));
}

void Pixlet::UpdateAttackAction()
{
    Vec3 way;
    if (m_attackStruck)
    {
        // The damage is sent once the bite's animation is over; reach is not tested again after
        // the bite has begun.
        if (m_anim.m_bite.IsOn())
            return;
        SendMeleeHit(m_currentTarget.m_handle, m_attributes.m_attackDamage, 0, m_category);
        EndAllActions();
        // StateCombat takes this up at its next update, so a bite is followed by a move to another
        // spot if one can be planned.
        m_actions.m_queued = PIXLET_ACTION_WAIT;
    }
    else if (IsInReach())
    {
        // Requests the bite and marks it as begun in one go, so later updates go to the branch
        // above.
        m_attackStruck = m_anim.m_bite.m_requested = true;
        m_anim.m_facing = ComputeFacing();
        m_navPath.Reset();
        m_flight.Halt();
    }
    else if (m_navPath.Update(GetCell(), &way) == NavPathStatus::Moving)
    {
        m_anim.m_action = PixletAnim::Flying;
        m_anim.m_facing = way;
        m_flight.Fly(way, 40, 8);
    }
    else if (!PlanToAttackPoint()) // it has moved on
        EndAllActions();
}

// ---- A few short hops on the spot

bool Pixlet::StartJitterAction()
{
    // Draws one to six hops and remembers the starting place as their centre.
    m_jitter = { .m_centre = GetPosition(),
                 .m_hopsLeft = rand() % 6 + 1,
                 .m_lastHopTime = g_gameClock.m_totalSeconds };
    return !m_pixletbaneActive &&
           PickRandomNearbyPosition(&m_jitter.m_point, m_jitter.m_centre, JitterRadius);
}

void Pixlet::UpdateJitterAction()
{
    constexpr float PauseSeconds = 0.3f;
    constexpr float Arrived = 0.1f;
    const float now = g_gameClock.m_totalSeconds;
    // Like idle, it gives way at once to a target in reach or a possible spot.
    if (IsInReach() || m_selectorResult != SelectorResult::NoSpot)
        return EndAllActions();
    if (m_jitter.m_pausing)
    {
        if (now - m_jitter.m_lastHopTime < PauseSeconds)
            return;
        // Each point is picked around the first centre, not the last point, so the hops do not add
        // up to a drift.
        if (!PickRandomNearbyPosition(&m_jitter.m_point, m_jitter.m_centre, JitterRadius))
            return EndAllActions();
        m_jitter.m_pausing = false;
    }

    const Vec3 way = m_jitter.m_point - GetPosition();
    if (way.Length() >= Arrived)
    {
        m_flight.Fly(way.Normalized(), 20, 2);
        m_anim.m_facing = ComputeFacing();
        m_anim.m_flightDirection = way.Normalized();
        m_anim.m_action = PixletAnim::Strafe;
    }
    else if (--m_jitter.m_hopsLeft > 0)
    {
        // With three hops, the first two arrivals pause here and the third goes on to the end of
        // the action.
        m_jitter.m_lastHopTime = now;
        m_jitter.m_pausing = true;
        m_flight.m_accelerationMagnitude = 10;
        m_flight.Brake();
        m_anim.m_action = PixletAnim::Idle;
    }
    else
    {
        EndAllActions();
        // Queues a rest, so the next step is not left to ChooseAction.
        m_actions.m_queued = PIXLET_ACTION_IDLE;
    }
}

// Towards the target's top; never upwards, and at most so far down.
Vec3 Pixlet::ComputeFacing() const
{
    constexpr float Steepest = 30 * DegreesToRadians;
    const Vec3 way = GetTargetTop() - GetPosition();
    // Exactly at the target's top there is no way left to normalise, so the tracked direction is
    // used.
    const Vec3 direction = way.IsZero() ? m_currentTarget.m_direction : way.Normalized();
    const Vec3 level = Flattened(direction);
    // Rounding can push y slightly past 1, for which asin has no result, hence the clamp.
    const float pitch = std::asin(std::clamp(direction.y, -1.0f, 1.0f));
    // Straight up or down there is no level part to normalise, so the direction is returned as it
    // is.
    if (level.Length() < FLT_MIN || (pitch <= 0 && pitch >= -Steepest))
        return direction;
    // Looking 20 degrees up becomes level. Looking 45 degrees down becomes 30: 0.866 along the
    // level direction and 0.5 downwards, still of length 1.
    return pitch > 0 ? level.Normalized()
                     : level.Normalized() * std::cos(Steepest) - WorldUp * std::sin(Steepest);
}
