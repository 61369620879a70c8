// How a soldier comes and goes: he vanishes in a burst of sparks, and appears in another.
#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cmath>
#include <utility>

namespace
{
constexpr float HideDelay = 0.5f; // after the take-off effect has begun

namespace HopTimes // in seconds from its start
{
// The order of these times matters: he must be hidden before he departs, or he would be seen
// gliding along the path. The landing effect starts half a second before he arrives, so that he
// appears in the midst of it.
constexpr float Hide = 0.4f;
constexpr float Depart = 0.5f;
constexpr float LandingEffect = 1.5f;
constexpr float Arrive = 2;
constexpr float End = 2.5f;
}

bool IsByMagic(const Soldier& soldier)
{
    return soldier.m_leave.m_mode == DisflitstrideMode::ForGoodByMagic;
}

// The start time is on the scaled clock, so leaving slows down with the game. Clearing the
// take-off handle is what lets Leave start that effect, as it does so only while the handle is
// none.
void StartLeaving(Soldier& soldier)
{
    constexpr float MagicSeconds = 0.7f;
    soldier.DropEverything();
    soldier.TargetOff();
    soldier.m_leave.m_startTime = g_gameClock.m_scaledTotalSeconds;
    soldier.m_leave.m_delay = IsByMagic(soldier) ? MagicSeconds : 0;
    soldier.m_leave.m_takeOffEffect = {};
    soldier.m_leave.m_magicEffect =
        IsByMagic(soldier) ? StartFlitstrideEffect("Flitstride_Magic", soldier.m_hipsMatrix) : GDBHandle();
}

// Runs on every update and passes through its stages by time. By magic, the take-off effect begins
// after 0.7 seconds and he is hidden after 1.2; otherwise it begins at once and he is hidden after
// 0.5. Then he waits, unseen, for the effect to end.
void Leave(Soldier& soldier)
{
    constexpr float LongestEffect = 4;
    auto& leave = soldier.m_leave;
    const Matrix44 place =
        IsByMagic(soldier) ? MakeTranslation(soldier.m_hipsMatrix.GetTranslation()) : soldier.m_worldMatrix;
    const float seconds = g_gameClock.m_scaledTotalSeconds - leave.m_startTime;
    SetGameEffectTransform(leave.m_magicEffect, soldier.m_hipsMatrix);
    if (seconds <= leave.m_delay)
        return;
    if (leave.m_takeOffEffect.IsNone())
        leave.m_takeOffEffect = StartFlitstrideEffect("Flitstride_Take_Off", place);
    SetGameEffectTransform(leave.m_takeOffEffect, place);
    if (seconds <= leave.m_delay + HideDelay)
        return;

    soldier.SetCollisionEnabled(false);
    // His animation runs on: the effect follows his hips.
    soldier.ForEachModel([](RenderMgrModel& model) { model.m_visible = false; });
    // The steps from here on are repeated while the take-off effect plays. The exchange leaves
    // none behind, so the effect isn't stopped twice by the same handle.
    StopGameEffect(std::exchange(leave.m_magicEffect, {}));
    // The limit of 4 seconds counts from the start of leaving, not of the effect, and keeps an
    // effect that never ends from holding him here.
    if (IsGameEffectPlaying(leave.m_takeOffEffect) && seconds <= LongestEffect)
        return;
    StopGameEffect(std::exchange(leave.m_takeOffEffect, {}));
    soldier.SetState(leave.m_mode == DisflitstrideMode::ToReturn ? GC2_STATE_PRE_FLITSTRIDE : GC2_STATE_DEAD);
}

// A zero position means that no arrival point was given, and he lands where he is. The collision
// body is brought along after the matrix has been set, since it doesn't move by itself.
void GoToArrivalPoint(Soldier& soldier)
{
    if (soldier.m_arrive.m_position.IsZero())
        return;
    soldier.m_worldMatrix.SetTranslation(soldier.m_arrive.m_position);
    soldier.UpdateCollisionBody();
}

// Two kinds end here: None and LandFromScripted go straight to idle, and Land never gets to finish
// them. The other two begin a timed landing, without collision until its delay is over.
void StartLanding(Soldier& soldier)
{
    constexpr float EffectReach = 0.5f;
    auto& arrive = soldier.m_arrive;
    soldier.DropEverything();
    switch (arrive.m_kind)
    {
    case FlitstrideKind::None:
        return soldier.SetState(GC2_STATE_IDLE);
    case FlitstrideKind::LandFromScripted:
    {
        Matrix44 place = soldier.m_worldMatrix;
        place.SetTranslation(soldier.GetPosition() + soldier.GetForward() * EffectReach);
        arrive.m_effect = StartFlitstrideEffect("Flitstride_Landing_From_Scripted_Trail", place);
        return soldier.SetState(GC2_STATE_IDLE);
    }
    case FlitstrideKind::Land:
    case FlitstrideKind::Walking:
        arrive.m_startTime = g_gameClock.m_scaledTotalSeconds;
        arrive.m_landed = false;
        // He is moved before the effect is started, as the effect takes its place from his matrix.
        GoToArrivalPoint(soldier);
        arrive.m_effect = StartFlitstrideEffect("Flitstride_Landing", soldier.m_worldMatrix);
        soldier.SetCollisionEnabled(false);
        soldier.MakeMovable();
        soldier.m_movement.m_flitstrideTriggered = false; // a hit may have cut the last landing short
        soldier.m_movement.SetLocoMode(GC2_MOVETREE_LOCO_FLITSTRIDE);
    }
}

void Land(Soldier& soldier)
{
    constexpr float LongestLanding = 6;
    const float seconds = g_gameClock.m_scaledTotalSeconds - soldier.m_arrive.m_startTime;
    if (seconds <= soldier.m_arrive.m_delay)
        return;
    // Read before he is shown. An update that finds his animation object off doesn't end the
    // landing, however much time has passed.
    const bool beginsToLand = soldier.m_pAnimObj && !soldier.m_pAnimObj->m_enabled;
    soldier.SetVisible(true);
    soldier.SetCollisionEnabled(true);
    // While the landing is flagged as triggered he waits for it, but for less than 6 seconds. That
    // time includes the delay: with a delay of 2 at most 4 are left.
    if (beginsToLand || (soldier.m_movement.m_flitstrideTriggered && seconds < LongestLanding))
        return;
    soldier.SetState(soldier.MayFight() && !soldier.IsScripted() ? GC2_STATE_COMBAT : GC2_STATE_IDLE);
    soldier.m_movement.Stand(GC2_MOVETREE_LOCO_READYIDLE);
    soldier.m_arrive.m_landed = true;
}

bool IsPlayerAt(const Vec3& position)
{
    constexpr float Room = 0.5f;
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    return player && Distance(player->m_worldMatrix.GetTranslation(), position) <= Room;
}
}

// The mode lasts for one departure. On exit it falls back to ForGood, so whoever wants him to
// return, or to leave by magic, must set it before each one.
int Soldier::StateDisflitstride(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    if (phase == STATE_ENTER)
        StartLeaving(soldier);
    else if (phase == STATE_UPDATE)
        Leave(soldier);
    else
    {
        soldier.m_leave.m_mode = DisflitstrideMode::ForGood;
        soldier.TargetOn();
    }
    return 0;
}

// Keeps him hidden at his arrival point until the player is more than half a metre away, so that
// he doesn't land inside him. With kind None there is no landing: he isn't hidden or moved, and
// goes to idle on the first update.
int Soldier::StatePreFlitstride(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    const bool justAppears = soldier.m_arrive.m_kind == FlitstrideKind::None;
    if (phase == STATE_ENTER && !justAppears)
    {
        GoToArrivalPoint(soldier);
        soldier.SetVisible(false);
        soldier.SetCollisionEnabled(false);
        soldier.TargetOff();
    }
    else if (phase == STATE_UPDATE && justAppears)
        soldier.SetState(GC2_STATE_IDLE);
    else if (phase == STATE_UPDATE && !IsPlayerAt(soldier.GetPosition()))
        soldier.SetState(GC2_STATE_FLITSTRIDE);
    else if (phase == STATE_EXIT)
    {
        soldier.SetCollisionEnabled(true);
        soldier.TargetOn();
    }
    if (justAppears)
        soldier.SetVisible(true);
    return 0;
}

int Soldier::StateFlitstride(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    if (phase == STATE_ENTER)
        StartLanding(soldier);
    else if (phase == STATE_UPDATE)
        Land(soldier);
    else
    {
        // Repeats what Land has done, because the state may be left before the landing is over.
        // Without it he could stay hidden or without collision.
        soldier.SetVisible(true);
        soldier.SetCollisionEnabled(true);
        soldier.MakeImmovable();
    }
    return 0;
}

// Also works when he is already leaving. The mode is changed first, so a departure under way that
// would have ended in a return now ends with him dead, and it isn't started over. ForGoodByMagic
// is kept.
void Grimcloak2::StartDisflitstride()
{
    Soldier& soldier = Soldier::Of(this);
    soldier.DropEverything();
    if (soldier.m_leave.m_mode == DisflitstrideMode::ToReturn) // he was only on his way elsewhere
        soldier.m_leave.m_mode = DisflitstrideMode::ForGood;
    if (GetState() != GC2_STATE_DISFLITSTRIDE && GetState() != GC2_STATE_DEAD)
        soldier.SetState(GC2_STATE_DISFLITSTRIDE);
}

// ---- The hop to a cover near by

void Soldier::StartHop(const Vec3& target)
{
    // The path bends to the left or right at random. The angle is that of the way back, turned by
    // a quarter: for a target straight along z the way back has the angle Pi, and the bend goes
    // along plus or minus x.
    const Vec3 back = GetLevelDirection(GetPosition() - target, GetForward());
    const float side = RandChance(0.5f) ? -Pi / 2 : Pi / 2;
    m_hop = { .m_start = GetPosition(),
              .m_target = target,
              .m_showTime = HopTimes::Arrive,
              .m_landingEffectTime = HopTimes::LandingEffect,
              .m_sideAngle = std::atan2(back.x, back.z) + side,
              .m_takeOffEffect = StartFlitstrideEffect("Flitstride_Take_Off_Side", m_worldMatrix),
              .m_travelEffect = StartFlitstrideEffect("Flitstride_Travelling_Side", m_worldMatrix),
              .m_isUnderWay = true };
    // From here to EndHop he has no collision, can't be targeted and doesn't count as landed. Each
    // hop therefore has to be closed by EndHop, even one that is broken off.
    m_arrive.m_landed = false;
    m_movement.Stand();
    SetCollisionEnabled(false);
    m_targetable.m_isTargetable = false;
}

// Progress runs from 0 at the start to 1 at the target, and the bulge vanishes at both ends.
// Halfway he is above the middle of the line, 3 metres up and 3 to the side.
Vec3 Soldier::GetHopPoint(float progress) const
{
    constexpr float Bulge = 3; // metres, up and to the side
    const float reach = Bulge * Smoothstep(std::sin(progress * Pi));
    return Lerp(m_hop.m_start, m_hop.m_target, Smoothstep(progress)) +
           Vec3{ std::sin(m_hop.m_sideAngle), 1, std::cos(m_hop.m_sideAngle) } * reach;
}

// Returns true once he has appeared, and until then moves the time on. It doesn't close the hop:
// the effects and the targetable flag are left to EndHop.
bool Soldier::UpdateHop()
{
    Hop& hop = m_hop;
    if (hop.m_seconds > HopTimes::Hide && hop.m_showTime != 0 && hop.m_seconds < hop.m_showTime)
        SetVisible(false);
    // Setting the time to zero marks the effect as started; otherwise each later update would
    // start another.
    if (hop.m_landingEffectTime != 0 && hop.m_seconds > hop.m_landingEffectTime)
    {
        Matrix44 place = m_worldMatrix;
        place.SetTranslation(GetHopPoint(1));
        hop.m_landingEffect = StartFlitstrideEffect("Flitstride_Landing_Side", place);
        hop.m_landingEffectTime = 0;
    }
    // At 1.25 seconds he has used 0.75 of the 1.5 seconds of travel, which is progress 0.5. Only
    // the matrix follows the path; the collision body stays behind until Appear.
    if (hop.m_seconds > HopTimes::Depart && hop.m_seconds < HopTimes::Arrive)
    {
        const Vec3 point =
            GetHopPoint((hop.m_seconds - HopTimes::Depart) / (HopTimes::Arrive - HopTimes::Depart));
        SetGameEffectTransform(hop.m_travelEffect, MakeTranslation(point));
        m_worldMatrix.SetTranslation(point);
    }
    if (hop.m_showTime != 0 && hop.m_seconds >= hop.m_showTime)
        Appear();
    if (hop.m_showTime == 0 || hop.m_seconds > HopTimes::End)
        return true;
    hop.m_seconds += g_gameClock.m_scaledStepSeconds;
    return false;
}

// At the hop's end.
void Soldier::Appear()
{
    // Set outright, because the last step of the journey falls short of the target by up to one
    // update.
    m_worldMatrix.SetTranslation(m_hop.m_target);
    UpdateCollisionBody();
    SetCollisionEnabled(true);
    SetVisible(true);
    if (m_pAnimObj)
        m_pAnimObj->SettleCloth();
    // Zero stands for having appeared. UpdateHop ends on it, and EndHop tells by it whether the
    // hop was cut short.
    m_hop.m_showTime = 0;
}

void Soldier::EndHop()
{
    // Clearing the flag as it is read makes a second call do nothing, so this may be called when
    // no hop is under way.
    if (!std::exchange(m_hop.m_isUnderWay, false))
        return;
    // A hop that is broken off still puts him at its target, so he is never left hidden in
    // mid-air. The state planned for afterwards is dropped, as something else has taken over.
    if (m_hop.m_showTime != 0) // he is kept from the rest of it
    {
        Appear();
        m_stateAfterHop = GC2_STATE_COUNT;
    }
    // Only the travel effect is stopped. The take-off and landing effects are let go by clearing
    // their handles.
    StopGameEffect(m_hop.m_travelEffect);
    m_hop.m_takeOffEffect = m_hop.m_travelEffect = m_hop.m_landingEffect = {};
    m_arrive.m_landed = true;
    m_targetable.m_isTargetable = true;
}
