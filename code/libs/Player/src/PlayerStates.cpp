/*
 * Holds what the hero does in each of his states, and the table by which the state machine calls
 * them. Hero::UpdateState drives it: the machine calls Run, which hands the phase to the state's
 * function, and that sets the step, facing and animation or asks for another state through
 * SetState. Requests from outside, such as StartSetExplosive and TriggerFCAAnimation, leave their
 * data in the player for a state to pick up. Times within a state are read from m_stateTime, which
 * Run resets on entry.
 */
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerStats.h"
#include "Player/src/Hero.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
// A state that ends leaves the frame's step to the next one, which begins in the same frame.
using HeroState = void (*)(Hero& hero, StatePhase phase);

// He drops whatever he was doing.
void Interrupt(Hero& hero, const char* animation)
{
    hero.m_casting.Cancel(hero);
    hero.m_movement.Stop(hero);
    hero.SetFacingDirection(hero.GetForward());
    hero.m_animation.PlayBody(hero, animation);
}

void BeginPush(Hero& hero)
{
    // The push is used up here, so that it cannot act on a later hit. Without a level direction he
    // is driven backwards.
    hero.m_movement.m_heading = GetLevelDirection(std::exchange(hero.m_push, {}), -hero.m_facing);
}

// Hard at first, and dying away.
void Push(Hero& hero, float distance, float seconds)
{
    const auto wayLeft = [&](float time)
    {
        const float share = std::max(1 - time / seconds, 0.0f);
        return distance * share * share;
    };
    const float time = hero.m_stateTime;
    // Takes the difference of two points on the curve, so the steps add up to the distance at any
    // frame rate. For 1 metre in 0.3 seconds, frames of 0.1 give about 0.56, 0.33 and 0.11.
    hero.m_movement.m_step = hero.m_movement.m_heading * (wayLeft(time) - wayLeft(time + GetFrameSeconds()));
}

void PlayChaseAnimation(Hero& hero)
{
    const NameKey name = std::exchange(hero.m_chase.m_pendingAnimation, {});
    if (!*name.GetText())
        return;
    // A negative blend means that the name is no stumble, and it is played as an ordinary
    // animation.
    if (const float blend = MissionMgr::GetStumbleBlend(name); blend >= 0)
        hero.m_movement.Stumble(blend);
    else
        hero.m_animation.Request(hero, name.GetText());
}

void StateMove(Hero& hero, StatePhase phase)
{
    if (phase != STATE_UPDATE)
        return;
    if (hero.m_orders.m_cover && PlayerCoverMotion::IsInReach(hero))
    {
        // Cover begins in this same frame, and the same order also means leaving it: left set, one
        // press could do both.
        hero.m_orders.m_cover = false;
        return hero.SetState(PLR_STATE_COVER2);
    }
    // Comes before Walk, so that a stumble slows him in this very frame.
    PlayChaseAnimation(hero);
    hero.m_movement.Walk(hero);
}

void StateSniper(Hero& hero, StatePhase phase)
{
    if (phase == STATE_ENTER)
        hero.m_movement.Stop(hero);
    else if (phase == STATE_UPDATE && hero.m_orders.m_taken)
        hero.m_facing = GetPlayerFlatOrientation().GetRow(2);
}

void StateGetHit(Hero& hero, StatePhase phase)
{
    constexpr float Seconds = 0.6f;
    constexpr float PushDistance = 1;
    // In a chase a hit must not stop him: he stumbles and goes straight back to moving, and the
    // push is thrown away.
    if (phase == STATE_ENTER && hero.m_orders.m_inChase)
    {
        hero.m_push = {};
        hero.m_casting.Cancel(hero);
        hero.m_movement.Stumble(MissionMgr::GetStumbleBlend("Stumble"));
        hero.SetState(PLR_STATE_MOVE);
    }
    else if (phase == STATE_ENTER)
    {
        Interrupt(hero, "GetHit");
        BeginPush(hero);
    }
    else if (phase == STATE_UPDATE && hero.m_stateTime >= Seconds)
        hero.SetState(PLR_STATE_MOVE);
    else if (phase == STATE_UPDATE)
        Push(hero, PushDistance, Seconds / 2);
}

void StateDead(Hero& hero, StatePhase phase)
{
    constexpr float SecondsUntilFailure = 2; // whatever the time scale
    if (phase == STATE_ENTER)
    {
        hero.m_health = 0;
        hero.m_dead = true;
        // Entry marks the failure at once, but the mission manager is told two seconds later, by
        // the unscaled clock. The exchange comes last in that condition, so the flag is set when
        // the time is up and the report goes out once.
        hero.m_missionFailed = true;
        ++PlayerStats::Get().m_deaths;
        Interrupt(hero, "Death");
        hero.SetTimedMode(false);
        hero.PostSound("Play_Player_Death");
    }
    else if (phase == STATE_UPDATE &&
             g_gameClock.m_totalSeconds - hero.m_state.m_changeTime >= SecondsUntilFailure &&
             !std::exchange(hero.m_failureReported, true))
        MissionMgr::TriggerMissionFailed();
}

void StateKnockedDown(Hero& hero, StatePhase phase)
{
    constexpr float PushDistance = 2;
    // He slides until 0.5 seconds, lies until 1.2, gets up and is free again at 2.0.
    constexpr float Fallen = 0.5f;
    constexpr float Rising = Fallen + 0.7f;
    constexpr float Risen = Rising + 0.8f;
    if (phase == STATE_ENTER)
    {
        Interrupt(hero, "KnockDown");
        BeginPush(hero);
        // Set after Interrupt, which would turn him back to where he was looking, and after
        // BeginPush, which finds the heading.
        hero.m_facing = -hero.m_movement.m_heading; // he falls on his back
        hero.m_knockDownPhase = KNOCK_DOWN_FALL;
    }
    else if (phase == STATE_EXIT)
        hero.m_knockDownPhase = KNOCK_DOWN_NONE;
    else if (hero.m_stateTime < Fallen)
        Push(hero, PushDistance, Fallen);
    else if (hero.m_stateTime < Rising)
        hero.m_knockDownPhase = KNOCK_DOWN_LIE;
    else if (hero.m_stateTime >= Risen)
        hero.SetState(PLR_STATE_MOVE);
    else if (std::exchange(hero.m_knockDownPhase, KNOCK_DOWN_RISE) != KNOCK_DOWN_RISE)
        hero.m_animation.PlayBody(hero, "GetUp");
}

void StateCover(Hero& hero, StatePhase phase)
{
    // Leaving for any reason withdraws the wish for cover, so that it does not outlast the state.
    if (phase == STATE_ENTER)
        hero.m_coverMotion.Enter(hero);
    else if (phase == STATE_UPDATE)
        hero.m_coverMotion.Update(hero);
    else
        hero.m_cover.m_wanted = false;
}

// PlayerFlitstride does the rest.
void StateFlitstride(Hero& hero, StatePhase phase)
{
    if (phase == STATE_UPDATE && !hero.IsDashing())
        hero.SetState(PLR_STATE_MOVE);
}

void CarryCharge(Hero& hero)
{
    constexpr float SinkSpeed = 0.5f;
    // Once placed, the charge sinks below the wand by half a metre a second; until then it stays
    // at the wand.
    if (hero.m_explosive.m_placed)
        hero.m_chargeDepth += SinkSpeed * GetFrameSeconds();
    Matrix44 place = hero.m_wandMatrix;
    place.SetTranslation(place.GetTranslation() - WorldUp * hero.m_chargeDepth);
    SetGameEffectTransform(hero.m_explosive.m_heldEffect, place);
}

void StateSetExplosive(Hero& hero, StatePhase phase)
{
    constexpr float LeastSeconds = 1;
    if (phase == STATE_ENTER)
    {
        Interrupt(hero, "SetExplosive");
        // Has to follow Interrupt, which sets the facing to his present forward.
        hero.SetFacingDirection(hero.m_explosive.m_place.GetTranslation() - hero.GetPosition());
        // Ends an effect left from an earlier charge before its handle is overwritten below.
        hero.StopHeldCharge();
        hero.m_explosive.m_placed = false;
        hero.m_explosive.m_heldEffect = hero.CreateEffect(hero.m_pNode->GetText("ChargeEffect"), false);
        hero.m_chargeDepth = 0;
    }
    else if (phase == STATE_UPDATE && hero.m_permissions.m_move && hero.m_stateTime >= LeastSeconds)
        hero.SetState(PLR_STATE_MOVE);
    else if (phase == STATE_UPDATE)
        CarryCharge(hero);
}

// Scripts and tracks move him, or nothing does.
void StateStill(Hero& hero, StatePhase phase)
{
    if (phase == STATE_ENTER)
        hero.m_movement.Stop(hero);
}

template<HeroState State>
int Run(void* owner, std::int32_t phase)
{
    Hero& hero = Hero::Of(owner);
    // Reset before the state's own function runs, so that its entry already sees 0.
    if (phase == STATE_ENTER)
        hero.m_stateTime = 0;
    State(hero, static_cast<StatePhase>(phase));
    return 0;
}

constexpr auto States = []
{
    // Filled by index, so the order of the enum does not matter here; a state not named below
    // keeps an empty entry.
    std::array<StateFunction, PLR_STATE_COUNT> states = {};
    states[PLR_STATE_MOVE] = Run<StateMove>;
    states[PLR_STATE_SNIPER] = Run<StateSniper>;
    states[PLR_STATE_GETHIT] = Run<StateGetHit>;
    states[PLR_STATE_DEAD] = Run<StateDead>;
    states[PLR_STATE_KNOCKED_DOWN] = Run<StateKnockedDown>;
    states[PLR_STATE_COVER2] = Run<StateCover>;
    states[PLR_STATE_FLITSTRIDE] = Run<StateFlitstride>;
    states[PLR_STATE_RIDE] = Run<StateStill>;
    states[PLR_STATE_SET_EXPLOSIVE] = Run<StateSetExplosive>;
    states[PLR_STATE_PAIN_GRAB] = Run<StateStill>;
    return states;
}();
}

void Hero::InitStates()
{
    m_state = { this, -1, -1, 0, 0, PLR_STATE_COUNT, States.data() };
    SetState(PLR_STATE_MOVE);
}

void Hero::UpdateState()
{
    // A change takes effect at once, so that he answers in the frame of the order.
    constexpr int MostChanges = 3;
    // The first update runs the present state, and up to three more carry out changes that it or
    // its successors ask for. The limit keeps two states that hand over to each other from looping
    // forever; a change still pending waits for the next frame.
    m_state.Update();
    for (int i = 0; i < MostChanges && m_state.m_changePending; ++i)
        m_state.Update();
    m_stateTime += GetFrameSeconds();
}

void Player::SetState(int state)
{
    // Death is final: no later request leads out of it. In the sidecar every other state becomes
    // riding, so a hit there does not throw him out of his seat.
    if (GetState() != PLR_STATE_DEAD)
        m_state.SetState(m_kind == PLAYER_SIDECAR && state != PLR_STATE_DEAD ? PLR_STATE_RIDE : state);
}

void Player::SetAction(int index)
{
    // Asking for the same action again keeps its start time but still resets the blend.
    if (index != m_action.m_index)
        m_action.m_startTime = g_gameClock.m_totalSeconds;
    m_action.m_index = index;
    m_action.m_blend = 0;
}

void Player::StartSetExplosive(const Matrix44& place)
{
    // Stored first, as the state turns him towards this place on entry.
    m_explosive.m_place = place;
    SetState(PLR_STATE_SET_EXPLOSIVE);
}

void Player::StopHeldCharge()
{
    // The handle is emptied as it is killed, so a second call does not reach for the old effect.
    KillEntityByHandle(std::exchange(m_explosive.m_heldEffect, {}));
}

void Player::TriggerFCAAnimation(const NameKey& name)
{
    // The first request wins, and later ones are dropped until the moving state has taken it.
    if (!*m_chase.m_pendingAnimation.GetText())
        m_chase.m_pendingAnimation = name;
}
