/*
 * Decides what the creature does: each state is one function that is called with a phase. Idle
 * turns to combat once there is a target, and combat runs one action at a time, waiting or moving
 * to attack. An attack that reaches its spot becomes the kiss, which queues the next action and
 * returns to combat. Losing the target leads back to idle, and the retreat ends in a removal
 * request. The actions, the drift and the retreat share m_navPath, so each drops the old route
 * before it relies on its own.
 */
#include "AI/SensorInputMgr.h"
#include "AI/Squad.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Wraithel.h"
#include "Player/PlayerMgr.h"

namespace
{
constexpr float TurnRate = 180; // degrees a second, but for an attack
constexpr float SecondsBetweenBites = 0.25f;

}

// The state number picks the entry, so the order has to follow the WRAITHEL_STATE values.
const StateFunction Wraithel::States[] = {
    RunState<&Wraithel::StateIdle>,      RunState<&Wraithel::StateCombat>,
    RunState<&Wraithel::StateKnockback>, RunState<&Wraithel::StateRetreatAndDie>,
    RunState<&Wraithel::StateSmallKiss>,
};

// ---- Idle

void Wraithel::StateIdle(StatePhase phase)
{
    // Entering and leaving both run the lines below, so the path is dropped in either case.
    if (phase == STATE_UPDATE)
        return UpdateIdle();
    StopFollowingPath();
    StartIdle();
    m_anim.m_turnRate = TurnRate;
    m_anim.SetAction(WraithelAnim::Idle);
}

void Wraithel::UpdateIdle()
{
    if (FlyUntilFight(HasTarget(), 10, 3.5f))
        m_states.SetState(WRAITHEL_STATE_COMBAT);
    m_anim.SetAction(m_followingPath ? WraithelAnim::Flying : WraithelAnim::Idle);
    m_anim.m_facing = m_followingPath ? GetPathFacing() : GetForward();
}

// ---- Combat

void Wraithel::StateCombat(StatePhase phase)
{
    if (phase == STATE_UPDATE)
        return UpdateCombat();
    StopActions();
    // The sensor input lasts as long as the state. The kiss keeps its own in the same member.
    ShowItself(phase == STATE_ENTER);
}

void Wraithel::UpdateCombat()
{
    if (!HasTarget())
        return m_states.SetState(WRAITHEL_STATE_IDLE);
    RefreshKissInput();
    m_anim.m_facing = m_currentTarget.m_direction;
    // An action that FightAgain queued goes first. If there is none, or it cannot start, the
    // weights decide.
    if (m_actions.IsOver())
        if (const int queued = m_actions.TakeQueued(); queued == ActionClock::None || !StartAction(queued))
            ChooseAction();

    if (m_actions.m_action == WRAITHEL_ACTION_WAIT)
        return UpdateWait();
    if (m_actions.m_action == WRAITHEL_ACTION_MOVE_TO_ATTACK)
        return UpdateAttack();
    m_flight.Brake();
    m_anim.SetAction(WraithelAnim::Idle);
}

void Wraithel::FightAgain(WraithelAction first)
{
    // Entering combat calls StopActions, so m_actions.End has to leave the queued action alone, or
    // it would be lost before UpdateCombat takes it.
    m_actions.m_queued = first;
    m_states.SetState(WRAITHEL_STATE_COMBAT);
}

void Wraithel::ChooseAction()
{
    StopActions();
    const float chance = m_attributes.m_chanceOfAttack;
    // In the order of the actions: idle, wait, attack. A chance of 20 gives 0, 80 and 20. A
    // settled wait selector leaves only waiting, and a hero who casts SPELL_WARDLIGHT rules out
    // the attack.
    std::array<float, WRAITHEL_ACTION_COUNT> weights = { 0, 100 - chance, chance };
    if (m_waitSelector.IsSettled())
        weights = { 0, 100, 0 };
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (hero && hero->m_castControl.m_currentType == SPELL_WARDLIGHT)
        weights[WRAITHEL_ACTION_MOVE_TO_ATTACK] = 0;
    // Idle needs neither a route nor a place in the squad, so it starts even when the picked
    // action fails.
    if (!StartAction(PickWeighted(weights)))
        StartAction(WRAITHEL_ACTION_IDLE);
}

bool Wraithel::StartAction(int action)
{
    if (action == WRAITHEL_ACTION_WAIT && !PlanToSpot(&m_waitSelector, &m_waitResult))
        return false;
    if (action == WRAITHEL_ACTION_MOVE_TO_ATTACK && !StartAttack())
        return false;
    // Waiting and attacking have no time limit and run until StopActions ends them; idling ends by
    // itself after 0.5 to 1.5 seconds.
    m_actions.Start(action, action == WRAITHEL_ACTION_IDLE ? RandFloat(0.5f, 1.5f) : ActionClock::Endless);
    return true;
}

// Gives back the route and the place among the squad's attackers together, so that a broken-off
// attack does not keep others from theirs.
void Wraithel::StopActions()
{
    m_navPath.Reset();
    if (m_pSquad)
        m_pSquad->RemoveAttacker(&m_handle);
    m_actions.End();
}

void Wraithel::UpdateWait()
{
    Vec3 way;
    // Ends the wait once the selector no longer keeps the spot or the route stops moving; the next
    // UpdateCombat then picks a new action.
    if (m_waitResult != SelectorResult::KeepSpot ||
        m_navPath.Update(GetCell(), &way) != NavPathStatus::Moving)
        return StopActions();

    // With a minimum of 4 the limit is 8. At 9 it flies and looks along its way; at 7 it strafes
    // and goes on facing the target, as UpdateCombat has set.
    if (m_currentTarget.m_distance > m_waitSettings.m_maxDistance)
    {
        m_anim.SetAction(WraithelAnim::Flying);
        m_anim.m_facing = way;
        m_flight.Fly(way, 10, 3.5f);
    }
    else
    {
        m_anim.SetAction(WraithelAnim::Strafing);
        m_anim.m_strafeDirection = way;
        m_flight.Fly(way, 6, 3);
    }
}

// From the spot that the selector has for it, or from where it is.
bool Wraithel::StartAttack()
{
    if (m_attackSelector.IsSettled() && !PlanToSpot(&m_attackSelector, &m_attackResult))
        return false;
    // Asked for after the route, so that a failed plan takes no place in the squad. If the squad
    // refuses, the new route is dropped again.
    const bool mayAttack = !m_pSquad || m_pSquad->AddAttacker(&m_handle);
    if (!mayAttack)
        m_navPath.Reset();
    return mayAttack;
}

void Wraithel::UpdateAttack()
{
    // The old route leads to the wrong spot by now. The place in the squad is given back and asked
    // for anew, so the restart can fail.
    if (m_attackResult == SelectorResult::NewSpot)
    {
        StopActions();
        if (!StartAction(WRAITHEL_ACTION_MOVE_TO_ATTACK))
            return;
    }
    Vec3 way;
    if (m_navPath.Update(GetCell(), &way) == NavPathStatus::Moving)
        return FlyTowards(way, 45, 5, 12);
    // Whatever is not Moving counts as being there, also when StartAttack planned no route. The
    // turn rate goes back up from the 45 of the approach.
    StopActions();
    m_anim.m_turnRate = TurnRate;
    m_states.SetState(WRAITHEL_STATE_SMALL_KISS);
}

// Along its route, and slower towards its end.
void Wraithel::FlyTowards(const Vec3& direction, float turnRate, float acceleration, float maximumSpeed)
{
    m_anim.m_turnRate = turnRate;
    m_anim.m_facing = direction;
    m_anim.SetAction(WraithelAnim::Flying);
    m_flight.Fly(direction, acceleration, maximumSpeed);
    // Has to follow Fly, so that braking has the last word near the end of the route.
    if (Distance(GetPosition(), m_navPath.m_target) < m_flight.GetBrakingDistance())
        m_flight.Brake();
}

// ---- The kiss

void Wraithel::StateSmallKiss(StatePhase phase)
{
    if (phase == STATE_UPDATE)
        return UpdateSmallKiss();
    const bool begins = phase == STATE_ENTER;
    m_attackSettings.m_rechooseEnabled = begins; // it drifts from place to place meanwhile
    m_attackSettings.m_maxCandidates = begins ? 5 : 1;
    m_attackSettings.m_minOwnerDistance = begins ? 0.75f : 0;
    StopActions();
    ShowItself(begins);
    if (!begins)
    {
        m_anim.m_kissEndRequest = true;
        m_kissEffect.Stop(true);
        return;
    }
    m_flight.Brake();
    m_anim.m_kissRequest = true;
    // The end of the last kiss left this true, and UpdateSmallKiss would take it to mean that the
    // new one is already past its beginning.
    m_anim.m_kissIntoEnded = false;
    // Placed before it starts, so that it does not begin where the last one was.
    PlaceKissEffect();
    m_kissEffect.Start();
    m_kissStartTime = UnscaledNow();
    m_lastKissDamageTime = 0; // it begins with a bite
    m_kissDuration = RandFloat(2, 3);
    m_driftSpot = {};
}

void Wraithel::UpdateSmallKiss()
{
    if (!HasTarget())
        return m_states.SetState(WRAITHEL_STATE_IDLE);
    m_anim.m_facing = m_currentTarget.m_direction;
    PlaceKissEffect();
    Drift();

    const float seconds = UnscaledNow() - m_kissStartTime;
    // Breaks off early to attack again once the selector is settled without a commitment, but not
    // within the first half second.
    if (m_anim.m_kissIntoEnded && seconds > 0.5f && m_attackSelector.IsSettled() &&
        !m_attackSelector.m_commit)
        return FightAgain(WRAITHEL_ACTION_MOVE_TO_ATTACK);
    if (seconds > m_kissDuration)
        return FightAgain(WRAITHEL_ACTION_WAIT);
    if (UnscaledNow() - m_lastKissDamageTime > SecondsBetweenBites)
    {
        m_lastKissDamageTime = UnscaledNow();
        // Each bite deals its share of the attack damage: 10 over 2.5 seconds makes 1 per bite,
        // and about ten bites fit in. The duration is at least 2, so the division holds.
        SendMeleeHit(m_currentTarget.m_handle,
                     m_attributes.m_attackDamage * SecondsBetweenBites / m_kissDuration, 0, m_category);
    }
    RefreshKissInput();
}

// Slowly, to the place that the selector likes better, if any. A way to each is looked for once.
void Wraithel::Drift()
{
    Vec3 spot;
    Vec3 way;
    // The exchange below remembers the spot as it compares, so a route that could not be planned
    // is not tried again for the same spot. While NavPlanToken is set the exchange is not reached,
    // and the spot still counts as new in the next frame.
    const bool wantsAway =
        m_anim.m_kissIntoEnded && m_attackSelector.m_commit && m_attackSelector.GetPosition(&spot);
    if (!wantsAway)
        m_navPath.Reset();
    else if (!NavPlanToken && std::exchange(m_driftSpot, spot) != spot)
        m_navPath.PlanRoute(spot);
    // Standing still is the default; Fly overrules it while there is a route to follow.
    m_flight.Brake();
    if (m_navPath.m_hasRoute && m_navPath.Update(GetCell(), &way) == NavPathStatus::Moving)
        m_flight.Fly(way, 1, 1);
}

// To the senses of others.
void Wraithel::ShowItself(bool on)
{
    constexpr std::uint32_t Channels = 1;
    if (on)
        return SensorInputMgr::CreateVisualInput(&m_handle, &m_kissInput, "Sensor_WraithelKiss", Channels);
    SensorInputMgr::DestroyVisualInput(&m_kissInput);
    // Cleared because Destroy passes this handle to DestroyVisualInput once more.
    m_kissInput = {};
}

void Wraithel::RefreshKissInput()
{
    SensorInputMgr::UpdateVisualInput(&m_kissInput, m_headPosition, nullptr, nullptr, 1);
}

void Wraithel::PlaceKissEffect()
{
    const Vec3 mouth = GetTargetTop();
    // Points from the top of the target to the head. If both coincide there is no direction, and
    // the effect is only moved there.
    const Vec3 way = m_headPosition - mouth;
    m_kissEffect.SetTransform(way.IsZero() ? MakeTranslation(mouth) : MakeFrame(way.Normalized(), mouth));
}

// ---- Hit, and defeated

void Wraithel::StateKnockback(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        StopActions();
        m_useDisplacement = false;
        m_anim.m_knockBackRequest = true;
        SetBodyCollision(true);
    }
    else if (phase == STATE_EXIT)
    {
        SetBodyCollision(false);
        // A creature without health left goes to its retreat, whatever state was to follow.
        if (m_health <= 0)
            m_states.SetState(WRAITHEL_STATE_RETREAT_AND_DIE);
    }
    else if (!m_anim.IsKnockedBack())
        FightAgain(WRAITHEL_ACTION_WAIT);
}

void Wraithel::StateRetreatAndDie(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        Vec3 position;
        const NamedData* const exit = LevelMgr::FindActiveNamedData("WraithelExit");
        m_navPath.Reset();
        if (exit && exit->GetVector("Position", &position))
            m_navPath.PlanRoute(position, true); // several may leave at once
        return;
    }
    if (phase != STATE_UPDATE)
        return;
    Vec3 way;
    const NavPathStatus status = m_navPath.Update(GetCell(), &way);
    if (status == NavPathStatus::Moving)
        FlyTowards(way, TurnRate, 10, 3.5f);
    // Only arrival asks for removal, and Wraithel::Update carries it out in the same frame, after
    // the states have run.
    m_removeRequest = status == NavPathStatus::Arrived;
}
