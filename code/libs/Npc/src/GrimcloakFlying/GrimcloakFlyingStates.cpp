/*
 * Runs the enemy through waiting, chase and death. While he waits he is hidden, until there is a
 * path and a target that moves; the chase then puts him on the path. There, timed actions choose
 * his place relative to the target and set the acceleration, while bursts of shots alternate with
 * pauses. If the path or the target is lost he goes back to waiting, from where a new chase can
 * begin. Death plays out its animation and an effect before it asks Update to remove him.
 */
#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/GrimcloakFlying.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

#include <cstdlib>

namespace
{
int FindTorpex()
{
    return SpellsMgr::FindSpellData("Torpex_Grimcloak", SPELL_TORPEX);
}

// Of a burst, and of the pause after it.
float DrawAttackPhase()
{
    return RandFloat(0.5f, 3);
}
}

// The state machine gets this as a bare table, so the order has to be that of the state numbers.
const StateFunction GrimcloakFlying::States[] = {
    RunState<&GrimcloakFlying::StateIdle>,
    RunState<&GrimcloakFlying::StateCombat>,
    RunState<&GrimcloakFlying::StateDead>,
};

// Both must hold: the player is in the sidecar, and he is the one being tracked.
bool GrimcloakFlying::IsTargetVehiclePlayer() const
{
    GDBHandle hero;
    return PlayerMgr::GetCurrentPlayer(&hero, PLAYER_SIDECAR) && hero.m_id == m_currentTarget.m_handle.m_id;
}

// One type flies at a fixed speed, the other by the target's. A target at 20 gives limits of 10
// and 40 and an acceleration of 8. For a target at rest the last limits stay, which keeps 0 out of
// the acceleration that KeepStation divides by.
void GrimcloakFlying::SetSpeedLimits()
{
    if (!m_settings.m_sevenMarwicksType)
    {
        m_flight.m_maximumSpeed = m_flight.m_minimumSpeed = m_settings.m_movementSpeed;
        m_flight.m_accelerationMagnitude = 0.5f;
    }
    else if (const float speed = m_currentTarget.m_velocity.Length(); speed > 0)
    {
        m_flight.m_maximumSpeed = 2 * speed;
        m_flight.m_minimumSpeed = 0.5f * speed;
        m_flight.m_accelerationMagnitude = 0.4f * speed;
    }
}

// Hits, the wand light and the take-off effect all go by m_isShown. The body's effect comes back
// only if its definition has it on by default.
void GrimcloakFlying::Show(bool on)
{
    m_isShown = on;
    SetVisible(on);
    if (!on)
        m_bodyEffect.Stop(true);
    else if (m_bodyEffect.m_ownDefinition.Has(GAME_EFFECT_ON_BY_DEFAULT))
        m_bodyEffect.Start();
}

// ---- Waiting

void GrimcloakFlying::StateIdle(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        m_displacement = {};
        return Show(false);
    }
    if (phase == STATE_EXIT)
    {
        // He may just have been put down at another place, so the cloth must not swing after him
        // from the old one.
        if (m_pAnimObj)
            m_pAnimObj->SettleCloth();
        return;
    }
    // A moving turret need not wait for a target that moves.
    if (!m_currentTarget.m_hasVelocity && !m_isMovingTurret)
        return;
    // Before the change of state, because on entry the chase takes its first speed from these
    // limits.
    SetSpeedLimits();
    // Looked up again in each frame, so he goes on waiting for as long as the path does not exist.
    Path* const path = EntityRef<Path>::Find(m_pathName.GetText()).Get();
    if (!path)
        return;
    if (m_flyingStart != FlyingStart::Here)
        PlaceAtStart(*path);
    // The chase falls back to waiting when no path is being followed, so this has to come before
    // SetState.
    FollowPath(path, PathType::Looping, false, PathStartDirection::Forwards);
    m_states.SetState(GRIMCLOAK_FLYING_STATE_COMBAT);
}

// On his path, out of the hero's sight.
void GrimcloakFlying::PlaceAtStart(const Path& path)
{
    // Counts from the path point nearest to the target: 60 back along the path, or 50 onward.
    int index = path.FindNearestPoint(m_currentTarget.m_position);
    if (m_flyingStart == FlyingStart::Behind)
        path.FindIndexAtDistance(index, &index, 60, -1);
    else
        path.FindIndexAtDistance(index, &index, 50, 1);
    // Takes over the whole transform, so that he faces the way the target does; the position is
    // then replaced by that of the path point.
    if (const TargetEntry* target = TargetMgr::FindTarget(&m_currentTarget.m_handle))
        m_worldMatrix = *target->m_pTargetable->m_pTransform;
    if (path.HasIndex(index))
        m_worldMatrix.SetTranslation(path.m_pPoints[index].m_position);
}

// ---- The chase

void GrimcloakFlying::StateCombat(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        // Midway between the limits: with 10 and 40 he starts at 25. Against any other target he
        // starts at 12.
        m_flight.m_speed =
            IsTargetVehiclePlayer() ? (m_flight.m_maximumSpeed + m_flight.m_minimumSpeed) / 2 : 12;
        if (m_movingTurretAttack)
            StartAttack();
        Show(true);
    }
    else if (phase == STATE_EXIT)
        m_attackEnabled = false;
    else
    {
        constexpr float LostDistance = 300;
        SetSpeedLimits();
        UpdateAction();
        UpdateAttack();
        // Distance ends the chase only for a hero in the sidecar. Others end it only through the
        // loss of the path.
        const bool isLost = IsTargetVehiclePlayer() && m_currentTarget.m_distance > LostDistance;
        if (isLost || !m_followingPath) // it has been taken away
        {
            StopFollowingPath();
            m_states.SetState(GRIMCLOAK_FLYING_STATE_IDLE);
        }
    }
}

void GrimcloakFlying::UpdateAction()
{
    if (m_actions.IsOver())
        ChooseAction();
    m_flight.m_direction = GetForward();
    // Idle and flying past have no case here, so the acceleration stays as the last action left
    // it.
    switch (m_actions.m_action)
    {
    case GRIMCLOAK_FLYING_ACTION_LEVEL:
        return KeepStation(-3, 3);
    case GRIMCLOAK_FLYING_ACTION_BEHIND:
        return KeepStation(-12, -8);
    case GRIMCLOAK_FLYING_ACTION_AHEAD:
        return KeepStation(10, 16);
    }
}

// A target outside the sidecar is flown past. If the chosen action cannot start, idle takes its
// place, which StartAction never refuses.
void GrimcloakFlying::ChooseAction()
{
    const int action = IsTargetVehiclePlayer() ? PickWeighted(m_actionChances) : GRIMCLOAK_FLYING_ACTION_PAST;
    if (!StartAction(action))
        StartAction(GRIMCLOAK_FLYING_ACTION_IDLE);
}

// Refuses the actions that hold a place beside the target if its velocity is not known. Idle is
// kept short, so that something better is tried again soon.
bool GrimcloakFlying::StartAction(int action)
{
    const bool keepsStation =
        action != GRIMCLOAK_FLYING_ACTION_IDLE && action != GRIMCLOAK_FLYING_ACTION_PAST;
    if (keepsStation && !m_currentTarget.m_hasVelocity)
        return false;
    m_actions.Start(action, action == GRIMCLOAK_FLYING_ACTION_IDLE ? RandFloat(1, 2) : RandFloat(2, 7));
    return true;
}

// So far ahead of the target, as it flies; drawn anew in each frame.
void GrimcloakFlying::KeepStation(float low, float high)
{
    constexpr float Tolerance = 0.05f;
    const float targetSpeed = m_currentTarget.m_velocity.Length();
    if (!m_currentTarget.m_hasVelocity)
        return;
    // How far he is ahead along the target's flight, less the distance drawn. At 5 ahead with 12
    // drawn it is -7, so he has to catch up. A target at rest gives no line to measure along, so
    // the error is 0.
    const float error =
        targetSpeed > 0
            ? (GetPosition() - m_currentTarget.m_position).Dot(m_currentTarget.m_velocity) / targetSpeed -
                  RandFloat(low, high)
            : 0;
    const float faster = m_flight.m_speed - targetSpeed;
    const float magnitude = m_flight.m_accelerationMagnitude;
    // The stretch on which he loses his difference in speed, v * v / 2a. Being 12 faster with an
    // acceleration of 8 takes 144 / 16 = 9.
    const float brakingDistance = faster * faster / (2 * magnitude);
    float wanted = m_flight.m_acceleration;
    if (error < -Tolerance)
    {
        // Too far back, but closing in: with 7 to go and 9 needed he brakes now. When 8 faster he
        // needs only 4 and speeds up, or keeps the acceleration he has if it is already positive.
        // The branch below is the mirror image.
        if (faster > 0 && brakingDistance >= -error)
            wanted = -magnitude;
        else if (m_flight.m_acceleration <= 0)
            wanted = magnitude;
    }
    else if (error > Tolerance)
    {
        if (faster < 0 && brakingDistance >= error)
            wanted = magnitude;
        else if (m_flight.m_acceleration >= 0)
            wanted = -magnitude;
    }
    else
        wanted = 0;
    m_flight.m_acceleration = wanted;
}

// ---- Bursts of shots

void GrimcloakFlying::StartAttack()
{
    // Counting from now makes the first shot wait for the full interval.
    m_attackEnabled = m_bursting = true;
    m_attackPhaseLeft = DrawAttackPhase();
    m_lastShotTime = g_gameClock.m_totalSeconds;
}

void GrimcloakFlying::UpdateAttack()
{
    const float seconds = g_gameClock.m_scaledStepSeconds;
    if (!m_attackEnabled)
        return;
    if (m_bursting)
    {
        // One timer serves both burst and pause. In the frame in which a burst ends, the step is
        // taken off the new pause as well: 0.01 left and a step of 0.03 end the burst, and a pause
        // of 1 starts at 0.97.
        m_attackPhaseLeft -= seconds;
        m_bursting = m_attackPhaseLeft >= 0;
        if (m_bursting)
            return ShootInTurn();
        m_attackPhaseLeft = DrawAttackPhase();
    }
    m_attackPhaseLeft -= seconds;
    if (m_attackPhaseLeft <= 0)
    {
        // The first shot can come only in the next frame, as ShootInTurn is called from the branch
        // above.
        m_bursting = true;
        m_attackPhaseLeft = DrawAttackPhase();
    }
}

void GrimcloakFlying::ShootInTurn()
{
    constexpr float SecondsBetweenShots = 0.35f;
    // Against the sidecar, range does not matter. Otherwise the target must be nearer than the
    // spell reaches.
    const bool isInRange = IsTargetVehiclePlayer() ||
                           SpellsMgr::GetSpellRange(FindTorpex(), SPELL_TORPEX) > m_currentTarget.m_distance;
    if (!isInRange || g_gameClock.m_totalSeconds - m_lastShotTime < SecondsBetweenShots)
        return;
    FireShot();
    m_lastShotTime = g_gameClock.m_totalSeconds;
}

void GrimcloakFlying::FireShot()
{
    const Vec3 direction = ComputeAim();
    m_castControl.Cast(
        { .m_type = SPELL_TORPEX,
          .m_descriptor = FindTorpex(),
          .m_aim = { &m_worldMatrix, &m_wandMatrix, &direction, &m_currentTarget.m_position } });
}

// At where the target will be, and more or less well.
Vec3 GrimcloakFlying::ComputeAim() const
{
    constexpr float ScatterAngle = 2;
    // His own speed is added to that of the spell, for the intercept below.
    const float speed = SpellsMgr::GetSpellSpeed(SPELL_TORPEX, FindTorpex()) + m_velocity.Length();
    // Aims half a unit above the target's position, moved on by one frame of its flight.
    const Vec3 toTarget = m_currentTarget.m_position + WorldUp * 0.5f +
                          m_currentTarget.m_velocity * g_gameClock.m_scaledStepSeconds -
                          m_wandMatrix.GetTranslation();
    // The straight line is put in first, as a starting value for the call that works out the lead.
    Vec3 direction = toTarget.Normalized();
    ComputeInterceptDirection(m_velocity, m_currentTarget.m_velocity, toTarget, speed, &direction);
    // Accuracy is a percentage: at 10 about nine aims in ten are scattered, at 100 none. The draw
    // is new at each call, so the aim passed on after physics can differ from that of the cast.
    return m_settings.m_accuracy < RandFloat(0, 100) ? RandomDirectionInCone(direction, ScatterAngle)
                                                     : direction;
}

// ---- Death

void GrimcloakFlying::StateDead(StatePhase phase)
{
    constexpr float HideSeconds = 0.2f;
    if (phase == STATE_ENTER)
    {
        // Relies on the four deaths standing next to each other in the enumeration, beginning with
        // DeathFront.
        m_anim.m_reaction =
            static_cast<GrimcloakFlyingAnim::Reaction>(GrimcloakFlyingAnim::DeathFront + rand() % 4);
        // Without this the lower limit of the chase would remain in force while he slows down.
        m_flight.m_minimumSpeed = 0;
        m_carriesLight = false;
        if (m_settings.m_sevenMarwicksType)
            m_flight.m_acceleration = -20; // along his path
        else
            StopFollowingPath();
    }
    if (phase != STATE_UPDATE)
        return;
    m_flight.m_direction = GetForward();
    // Set from the start if there is no model, so in that case the wait is over at once.
    if (!m_anim.m_deathEnded)
        return;
    const float now = g_gameClock.m_totalSeconds;
    // True only the first time, so the effect is created once. Later frames hide him after 0.2
    // seconds while it plays, and ask for his removal when it no longer does.
    if (!std::exchange(m_takeOffStarted, true))
    {
        const NameKey effect = GetFlitstrideEffectName(FlitstrideEffectKind::Flying);
        CreateEntityFromNode(LevelMgr::FindActiveNamedData(effect), m_worldMatrix, &m_takeOffEffect);
        m_hideTime = now + HideSeconds;
    }
    else if (!IsGameEffectPlaying(m_takeOffEffect))
        m_removeRequest = true;
    else if (m_isShown && now >= m_hideTime)
        Show(false);
}
