/*
 * Turns what a character should be doing into parameters, flags and states of its animation tree.
 * Methods such as SetLocoMode and PlayHitReaction record what is wanted, and Update carries it out
 * each frame, passing from aim and parameters to whole-body requests and then to the blended
 * layers. Animation events answer through registered flags and callbacks, which end what was
 * begun. Where the animations lack a state, several waits are marked as finished at once, so that
 * nobody hangs on an event that cannot come. Init has to run first, because it binds the names to
 * the indices used everywhere else; UpdateTurning is called separately, with the matrix it may
 * rotate.
 */
#include "Npc/src/Grimcloak2/GrimcloakMoveTree.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "GameSys/GameTimer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <string_view>
#include <utility>

// Indexed by Layer: BindNames stores each index under the same position, so the order must match
// the enum.
const char* const GrimcloakMoveTree::LayerNames[] = {
    "GcTorpexAddMoveTree",   "GrimcloakSaxifexMoveTree",   "GrimcloakGetHitMoveTree",
    "GrimcloakCastMoveTree", "GrimcloakCastCoverMoveTree",
};

// In the order of the Value enum, for the same reason.
const char* const GrimcloakMoveTree::ValueNames[] = {
    "Banking",
    "Speed",
    "Strafe_Angle",
    "StrafePose",
    "Turn_LeftRight",
    "AimDir_LR",
    "AimDir_DU",
    "LocoLayerWeight",
    "CombatIdleTorpexLayerWeight",
    "TorpexArmPoseLayerWeight",
    "TorpexAddLayerWeight",
    "DolorixLayerWeight",
    "DisarmisLayerWeight",
    "SaxifexLayerWeight",
    "GetHitLayerWeight",
    "HandLayerWeight",
    "CastLayerWeight",
    "CastCoverLayerWeight",
    "RelaxedStrafe",
    "CoverFacing_LeftRight",
    "StaggeredTurn",
    "bRunAndCast",
    "SpecialRelaxReadyBlend",
};

// In the order of the Flag enum. The rolls, the four Torpex flags and the four hit directions must
// also stay adjacent, since Raise is called with the first of a group and an offset.
const char* const GrimcloakMoveTree::FlagNames[] = {
    "bIdle",
    "bReadyIdle",
    "bTurnOnSpot",
    "bJogging",
    "bSprinting",
    "bRunUnderFire",
    "bStrafing",
    "bRollLeft",
    "bRollForward",
    "bRollRight",
    "bFlitstride",
    "bLowCoverAimOut",
    "bLowCoverAimReturn",
    "bLowCoverLeftToRight",
    "bLowCoverRightToLeft",
    "bLowCoverOutOf",
    "bHighCoverAimOut",
    "bHighCoverAimReturn",
    "bTorpex01",
    "bTorpex02",
    "bTorpex03",
    "bTorpex04",
    "bSaxifexCast",
    "bCancelIgnivex",
    "bReseravoOutof",
    "bGetHitFront",
    "bGetHitBack",
    "bGetHitLeft",
    "bGetHitRight",
};

namespace
{
constexpr std::int32_t NoHitAnim = -1;

// By quadrant.
constexpr const char* SmallHits[] = { "hit_small_front", "hit_small_back", "hit_small_left",
                                      "hit_small_right" };
// The first entry is also the pose in which the hit layer rests while its weight is zero.
constexpr const char* PushHits[] = { "hit_push_front", "hit_push_back", "hit_push_left", "hit_push_right" };
// Played on the whole body, not on the hit layer. PlaysBigHit compares these names with the
// current state, and a knock back uses the first.
constexpr const char* BigHits[] = { "hit_medium_front", "hit_medium_back", "hit_medium_left",
                                    "hit_medium_right" };

constexpr const char* LocoModeNames[] = {
    nullptr,
    "GC2_MOVETREE_LOCO_IDLE",
    "GC2_MOVETREE_LOCO_READYIDLE",
    "GC2_MOVETREE_LOCO_WALK",
    "GC2_MOVETREE_LOCO_RUN",
    "GC2_MOVETREE_LOCO_SPRINT",
    "GC2_MOVETREE_LOCO_RUNUNDERFIRE",
    "GC2_MOVETREE_LOCO_STRAFE",
    "GC2_MOVETREE_LOCO_ROLL_LEFT",
    "GC2_MOVETREE_LOCO_ROLL_FORWARD",
    "GC2_MOVETREE_LOCO_ROLL_RIGHT",
    "GC2_MOVETREE_LOWCOVER_INTO",
    "GC2_MOVETREE_LOWCOVER_AIMOUT",
    "GC2_MOVETREE_LOWCOVER_AIMOUTRETURN",
    "GC2_MOVETREE_LOWCOVER_TURN",
    "GC2_MOVETREE_LOWCOVER_IDLE",
    "GC2_MOVETREE_HIGHCOVER_INTO",
    "GC2_MOVETREE_HIGHCOVER_AIMOUT",
    "GC2_MOVETREE_HIGHCOVER_AIMOUTRETURN",
    "GC2_MOVETREE_HIGHCOVER_IDLE",
    "GC2_MOVETREE_LOCO_FLITSTRIDE",
};
// Guards the length only; a reordered enum would still compile with wrong names.
static_assert(std::size(LocoModeNames) == GC2_MOVETREE_LOCO_FLITSTRIDE + 1);

// The weights and blends move by so much in each frame, but not while the game is paused.
float PerFrame(float amount)
{
    return g_gameClock.m_scaledStepSeconds > 0 ? amount : 0;
}

// The clamp makes weights land exactly on 0 or 1, which the tests for a weight of zero rely on.
void Shift(float* weight, float amount)
{
    *weight = std::clamp(*weight + PerFrame(amount), 0.0f, 1.0f);
}

// Covers a share of the remaining gap: from 0 towards 1 with 0.1 it gives 0.1, 0.19, 0.271. It
// closes in on the target without landing on it.
void Near(float* value, float target, float share)
{
    *value += (target - *value) * PerFrame(share);
}

void SetTarget(SmoothedValue* value, float target)
{
    value->m_target = std::clamp(target, value->m_min, value->m_max);
}

// Moves by elapsed game time, unlike Shift and Near, which move by a fixed amount per frame.
float Advance(SmoothedValue* value, float target)
{
    SetTarget(value, target);
    value->Update(g_gameClock.m_scaledStepSeconds);
    return value->m_current;
}

bool IsWalking(GC2_MOVETREE_LOCO mode)
{
    return mode == GC2_MOVETREE_LOCO_WALK || mode == GC2_MOVETREE_LOCO_RUN ||
           mode == GC2_MOVETREE_LOCO_RUNUNDERFIRE || mode == GC2_MOVETREE_LOCO_STRAFE;
}

// Of a cast in the direction that the aim value names: 0.5 is ahead, and each eighth 45 degrees.
const char* GetCastState(GC2_MOVETREE_LOCO mode, float aim)
{
    if (!IsWalking(mode))
        return "Stand_01";
    // Half of an eighth, or 22.5 degrees to either side. An aim of 0.6 is 0.1 from ahead, too far,
    // but 0.025 from 0.625, so it gives Walk_Right_45.
    constexpr float Half = 0.0625f;
    const auto isNear = [aim](float centre) { return std::fabs(aim - centre) <= Half; };
    if (isNear(0.5f))
        return "Walk";
    if (isNear(0.625f))
        return "Walk_Right_45";
    if (isNear(0.375f))
        return "Walk_Left_45";
    // The side sectors are wider than the others, from 67.5 to 135 degrees. An aim of 0.8 is still
    // to the right, while 0.9 counts as behind.
    if (aim > 0.6875f && aim < 0.875f)
        return "Walk_Right_90";
    return aim > 0.125f && aim < 0.3125f ? "Walk_Left_90" : "Walk_180";
}
}

// A null object is allowed: the names then bind to -1, and Write, Raise, Play and ForceLayer do
// nothing.
void GrimcloakMoveTree::Init(AnimObj* animation)
{
    m_pAnimObj = animation;
    m_strafePose = RandFloat(0, 1);
    BindNames();
    if (!animation)
        return;
    animation->ForceState(-1, "Idle");
    // Needs the layer indices from BindNames.
    ForceLayer(LAYER_TORPEX_ADD, "Torpex_01");
    ListenToEvents();
}

// An index below zero stands for something absent. Code that tests a layer for >= 0 thereby also
// knows that the animation object exists.
void GrimcloakMoveTree::BindNames()
{
    for (int i = 0; i < LAYER_COUNT; ++i)
        m_layers[i] = m_pAnimObj ? m_pAnimObj->GetLayerIndex(LayerNames[i]) : -1;
    for (int i = 0; i < VALUE_COUNT; ++i)
        m_values[i] = m_pAnimObj ? m_pAnimObj->GetParamIndex(ValueNames[i]) : -1;
    for (int i = 0; i < FLAG_COUNT; ++i)
        m_flags[i] = m_pAnimObj ? m_pAnimObj->GetParamIndex(FlagNames[i]) : -1;
}

// The listeners keep pointers to this object and its members, so it must stay at the same address
// while they are registered.
void GrimcloakMoveTree::ListenToEvents()
{
    // An event that changes two flags has a row for each.
    const struct
    {
        const char* m_event;
        bool* m_flag;
        bool m_value;
    } flagEvents[] = {
        { "Dodge_Start", &m_dodging, true },
        { "Dodge_Start", &m_torpexCasting, false },
        { "Dodge_End", &m_dodging, false },
        { "Disarmis_End", &m_disarmisCasting, false },
        { "Saxifex_End", &m_saxifexCasting, false },
        { "Ignivex_End", &m_ignivexActive, false },
        { "Dolorix_End", &m_dolorixCasting, false },
        { "Flitstride_End", &m_flitstrideTriggered, false },
        { "Turn_Begin", &m_turning, true },
        { "Turn_Begin", &m_turnOnSpot, false },
        { "Turn_End", &m_turning, false },
        { "Turn_End", &m_turnOnSpot, false },
        { "Cover_Into_Start", &m_coverTransition, true },
        { "Cover_Into_Start", &m_coverEntering, true },
        { "Cover_Into_End", &m_coverIntoEnded, true },
        { "Cover_Into_End", &m_coverTransition, false },
        { "Cover_Outof_End", &m_coverEntering, false },
        { "Cover_Outof_End", &m_coverTransition, false },
        { "Cover_AimOut_End", &m_aimOutEnded, true },
        { "Cover_AimReturn_End", &m_aimReturnEnded, true },
        { "Cast_Create", &m_castRequest, false },
        { "Cast_End", &m_castRequest, false },
        { "Petrified_FallOver_Done", &m_petrifiedFallOverDone, true },
        { "Petrified_Done", &m_petrifiedDone, true },
        { "Saxifex_Shock_Start", &m_shockRequest, false },
        { "Saxifex_Shock_End", &m_shockEnded, true },
        { "Generic_Event", &m_genericEvent, true },
    };
    for (const auto& event : flagEvents)
        m_pAnimObj->ListenTo(event.m_event, event.m_flag, event.m_value);

    AnimCommonInfo* const info = m_pAnimObj->m_pCommonInfo;
    // Without common info the simple flags above still work, but the callbacks below are not
    // registered.
    if (!info)
        return;
    using MoveTree = GrimcloakMoveTree;
    const auto listen = [&](const char* event, AnimCommonInfo::EventCallback callback)
    { info->AddEventCallback(event, callback, this); };
    // Drops the layer at once, where the end of a cast would let it fade.
    listen("Dodge_Start",
           [](void* data, const char*, const char*) { static_cast<MoveTree*>(data)->m_torpexAddWeight = 0; });
    listen("Aegisca_Active",
           [](void* data, const char*, const char*)
           {
               MoveTree& tree = *static_cast<MoveTree*>(data);
               // The shield goes up only if it was still being raised. If Petrify has cancelled it
               // in the meantime, this event leaves it down.
               tree.m_shieldActive = std::exchange(tree.m_shieldRaising, false);
           });
    listen("GetHit_Start",
           [](void* data, const char* id, const char*)
           {
               if (id)
                   static_cast<MoveTree*>(data)->m_hitAnimId = atoi(id);
           });
    // That of an animation which the running one has replaced comes late.
    listen("GetHit_End",
           [](void* data, const char* id, const char*)
           {
               // With reaction 7 running, an end from 5 is ignored. An end without an id is taken
               // to be for the current one.
               MoveTree& tree = *static_cast<MoveTree*>(data);
               if (!id || atoi(id) == tree.m_hitAnimId)
                   tree.EndHitReaction();
           });
    listen("Cover_Turn_Begin",
           [](void* data, const char*, const char*)
           {
               MoveTree& tree = *static_cast<MoveTree*>(data);
               // Swaps 0 and 1 as the turn starts, not when it ends.
               tree.m_coverSide = 1 - tree.m_coverSide;
           });
}

void GrimcloakMoveTree::Write(Value value, float number) const
{
    if (m_pAnimObj)
        m_pAnimObj->SetParamValue(m_values[value], number);
}

void GrimcloakMoveTree::Raise(Flag flag) const
{
    // Writes the bits of integer 1 into the float parameter; 1.0f would have a different bit
    // pattern. A lasting mode, such as jogging, raises its flag anew in each frame.
    if (m_pAnimObj)
        m_pAnimObj->SetParamValue(m_flags[flag], std::bit_cast<float>(1)); // a flag is the integer
}

// Tells a state that does not exist from one whose request was merely refused, so that callers
// wait only for what can happen.
bool GrimcloakMoveTree::CanPlay(const char* state) const
{
    return m_pAnimObj && m_pAnimObj->GetStateIndex(-1, state) >= 0;
}

bool GrimcloakMoveTree::Play(const char* state, float milliseconds) const
{
    return m_pAnimObj && m_pAnimObj->RequestState(-1, state, milliseconds, 0);
}

// Switches without a blend. Several callers do so while the layer's weight is zero, where the jump
// cannot be seen.
void GrimcloakMoveTree::ForceLayer(Layer layer, const char* state) const
{
    if (m_layers[layer] >= 0)
        m_pAnimObj->ForceState(m_layers[layer], state);
}

void GrimcloakMoveTree::Update(const Matrix44& world)
{
    // Has to precede UpdateCastLayers, which picks its state from the smoothed aim.
    UpdateAim(world);
    UpdateParams(world);
    UpdateRequests();
    UpdateTorpexLayers();
    UpdateSpellLayers();
    UpdateCastLayers();
    UpdateHitLayer();
    Write(VALUE_HAND_WEIGHT, 1);
}

void GrimcloakMoveTree::UpdateAim(const Matrix44& world)
{
    // Going from 0.95 to 0.05 would be a jump of 0.9, so the old value is held until the target
    // comes back within reach.
    constexpr float LargestJump = 0.85f;
    const Vec3 forward = world.GetRow(2);
    const Vec3 right = world.GetRow(0);
    // Keeps only the part of the aim in the plane of forward and right. If nothing is left, as
    // with an aim straight up, he aims ahead.
    Vec3 aim = forward * m_aimVector.Dot(forward) + right * m_aimVector.Dot(right);
    aim = aim.IsZero() ? forward : aim.Normalized();
    const float turn = std::clamp(AngleBetween(forward, aim), 0.0f, 180.0f) / 180;
    const float side = aim.Dot(right) > 0 ? 1 : -1;
    // Maps the angle to 0.5 ahead, 0.75 for 90 degrees right and 0.25 for 90 degrees left.
    const float value = std::clamp((1 + side * turn) / 2, 0.0f, 1.0f);
    // A target that passes behind him does not swing his arm all the way round.
    if (std::fabs(m_aimLRRaw - value) < LargestJump)
        m_aimLRRaw = value;
    Write(VALUE_AIM_LR, Advance(&m_aimLR, m_aimLRRaw));
    Write(VALUE_AIM_DU, Advance(&m_aimDU, m_aimDURaw));
}

// Half stands for moving straight ahead, and 90 degrees to the right gives 0.75. Without a level
// movement direction the parameter keeps its last value.
void GrimcloakMoveTree::UpdateStrafeAngle(const Matrix44& world)
{
    const Vec3 way = GetLevelDirection(m_moveDir, {});
    const Vec3 forward = GetLevelDirection(world.GetRow(2), {});
    if (way.IsZero() || forward.IsZero())
        return;
    const float side = way.Dot(world.GetRow(0)) < 0 ? -1 : 1;
    const float angle = side * AngleBetween(way, forward);
    Write(VALUE_STRAFE_ANGLE, Advance(&m_strafeAngle, angle / 360 + 0.5f));
}

void GrimcloakMoveTree::UpdateParams(const Matrix44& world)
{
    constexpr float Smoothing = 0.1f;
    // The speed target comes from SetLocoMode and the banking target from UpdateTurning; both are
    // eased here.
    Near(&m_speed, m_speedTarget, Smoothing);
    Near(&m_banking, m_bankingTarget, Smoothing);
    Near(&m_relaxReadyBlend, m_relaxReadyBlendTarget, Smoothing);

    Write(VALUE_RELAXED_STRAFE, m_relaxedStrafe);
    Write(VALUE_STRAFE_POSE, m_strafePose);
    Write(VALUE_LOCO_WEIGHT, 1);
    Write(VALUE_SPEED, m_speed);
    Write(VALUE_BANKING, m_banking);
    Write(VALUE_RELAX_READY_BLEND, m_relaxReadyBlend);
    UpdateStrafeAngle(world);
    Write(VALUE_TURN_LEFT_RIGHT, m_turnLeftRight);
    Write(VALUE_COVER_FACING, m_coverSide);
    // Raised in every frame outside cover, not just on leaving it.
    if (!m_inCover)
        Raise(FLAG_LOW_COVER_OUT_OF);
}

// What his whole body is to play. A state that his animations lack is over at once: nobody waits for its end.
void GrimcloakMoveTree::UpdateRequests()
{
    // The order of these blocks is their priority. Petrify sets both the request, used up here,
    // and m_petrified, which then stops everything further down.
    if (m_petrifyRequest)
    {
        Play(m_petrifiedStanding ? "Petrified" : "PetrifiedCrouched", 100);
        m_petrifyRequest = m_turning = false;
        LeaveCoverPose();
    }
    if (m_petrified)
        return;

    // A shock that arrives during a hit stays requested and starts once the hit is over.
    if (m_shockRequest && !m_bigHit && !m_knockBack && !m_hitLayerActive)
    {
        // Again in each frame, until it has begun.
        m_shockEnded = !CanPlay("SaxifexShock");
        // The Saxifex_Shock_Start event normally clears the request. If the state is missing, the
        // shock counts as ended right away.
        m_shockRequest = !m_shockEnded;
        Play("SaxifexShock", 100);
        m_ignivexActive = m_ignivexSignalRequest = m_turning = false;
        LeaveCoverPose();
    }

    if (m_ignivexActive)
    {
        if (m_ignivexSignalRequest)
        {
            Play("Ignivex_Signal", 200);
            m_ignivexSignalRequest = m_turning = false;
            LeaveCoverPose();
        }
        if (m_ignivexCastRequest)
        {
            // Stays active until Ignivex_End, or stops here if there is no cast state to send that
            // event.
            m_ignivexActive = CanPlay("Ignivex_Cast");
            Play("Ignivex_Cast", 200);
            m_ignivexCastRequest = false;
        }
    }
    else
        Raise(FLAG_CANCEL_IGNIVEX);

    if (m_reseravoActive && !m_reseravoFinish)
    {
        // Asked for again each frame until the request is accepted. A missing state also clears
        // it, so the entry is not tried forever.
        if (m_reseravoInto && (Play("Reseravo_Into", 200) || !CanPlay("Reseravo_Into")))
            m_turning = m_reseravoInto = false;
    }
    else
    {
        Raise(FLAG_RESERAVO_OUT_OF);
        // Finishing waits until the cast request is cleared, which the Cast_Create and Cast_End
        // events do.
        if (!m_castRequest && m_reseravoFinish)
            m_reseravoActive = false;
    }

    if (m_shieldRequest && !m_ignivexActive)
    {
        // No Aegisca_Active event can come from a missing state, so this does the same handover as
        // its callback.
        if (!CanPlay("Aegisca_Casting"))
            m_shieldActive = std::exchange(m_shieldRaising, false);
        Play("Aegisca_Casting", 200);
        m_shieldRequest = m_turning = false;
        LeaveCoverPose();
    }

    m_readyTime = std::max(m_readyTime - g_gameClock.m_scaledStepSeconds, 0.0f);
    // A shield or an Ignivex holds the whole body, so locomotion must not compete with it.
    if (!m_shieldActive && !m_shieldRaising && !m_ignivexActive)
        UpdateLocomotion();
}

void GrimcloakMoveTree::UpdateLocomotion()
{
    // Repeats the request until Cover_Into_End sets m_coverIntoEnded. If the animation is missing,
    // the entry is marked as ended here instead.
    const auto goInto = [this](const char* cover)
    {
        m_turning = false;
        if (!CanPlay(cover))
            m_coverIntoEnded = true;
        else if (!m_coverIntoEnded)
            Play(cover, 200);
    };
    switch (m_locoMode)
    {
    case GC2_MOVETREE_LOCO_IDLE:
    case GC2_MOVETREE_LOCO_READYIDLE:
        // The ready stance lasts for a while after a cast, a hit or a flitstride, until
        // m_readyTime runs out.
        Raise(m_readyTime > 0 ? FLAG_READY_IDLE : FLAG_IDLE);
        if (m_turnOnSpot)
            Raise(FLAG_TURN_ON_SPOT);
        break;
    case GC2_MOVETREE_LOCO_WALK:
    case GC2_MOVETREE_LOCO_RUN:
        return Raise(FLAG_JOGGING); // the speed tells the two apart
    case GC2_MOVETREE_LOCO_SPRINT:
        return Raise(FLAG_SPRINTING);
    case GC2_MOVETREE_LOCO_RUNUNDERFIRE:
        return Raise(FLAG_RUN_UNDER_FIRE);
    case GC2_MOVETREE_LOCO_STRAFE:
        return Raise(FLAG_STRAFING);
    case GC2_MOVETREE_LOCO_ROLL_LEFT:
    case GC2_MOVETREE_LOCO_ROLL_FORWARD:
    case GC2_MOVETREE_LOCO_ROLL_RIGHT:
        // Modes and flags run in the same order, left, forward, right: a forward roll has offset 1
        // and raises bRollForward.
        return Raise(FLAG_ROLL_LEFT, m_locoMode - GC2_MOVETREE_LOCO_ROLL_LEFT);
    case GC2_MOVETREE_LOWCOVER_INTO:
        return goInto("Into_LowCover");
    case GC2_MOVETREE_LOWCOVER_AIMOUT:
        return Raise(FLAG_LOW_COVER_AIM_OUT);
    case GC2_MOVETREE_LOWCOVER_AIMOUTRETURN:
        return Raise(FLAG_LOW_COVER_AIM_RETURN);
    case GC2_MOVETREE_LOWCOVER_TURN:
        return Raise(m_coverSide > 0.5f ? FLAG_LOW_COVER_RIGHT_TO_LEFT : FLAG_LOW_COVER_LEFT_TO_RIGHT);
    case GC2_MOVETREE_HIGHCOVER_INTO:
        return goInto("Into_HighCover");
    case GC2_MOVETREE_HIGHCOVER_AIMOUT:
        return Raise(FLAG_HIGH_COVER_AIM_OUT);
    case GC2_MOVETREE_HIGHCOVER_AIMOUTRETURN:
        return Raise(FLAG_HIGH_COVER_AIM_RETURN);
    case GC2_MOVETREE_LOCO_FLITSTRIDE:
        // Once in each landing, and not before he is seen: a hidden figure forgets what is asked of it.
        if (m_flags[FLAG_FLITSTRIDE] >= 0 && !m_flitstrideTriggered && m_pAnimObj->m_enabled)
        {
            Raise(FLAG_FLITSTRIDE);
            // Blocks a repeat until the Flitstride_End event clears it.
            m_flitstrideTriggered = true;
        }
        break;
    case GC2_MOVETREE_LOCO_NONE:
    case GC2_MOVETREE_LOWCOVER_IDLE:
    case GC2_MOVETREE_HIGHCOVER_IDLE:
        break;
    }
}

void GrimcloakMoveTree::UpdateTorpexLayers()
{
    constexpr float Share = 0.2f;
    constexpr float Snap = 0.000797f;
    // Near alone would not arrive, and the test for a zero weight below needs it to. From 1 to 0
    // the snap comes after 32 unpaused frames.
    const auto follow = [](float* weight, float target)
    {
        Near(weight, target, Share);
        if (std::fabs(*weight - target) < Snap)
            *weight = target;
    };

    if (m_torpexCasting)
    {
        Shift(&m_torpexAddWeight, 0.2f);
        // A Torpex cast runs out by the clock, although Dodge_Start can cut it short. The weight
        // rises in about 5 frames and falls in about 15.
        m_torpexCasting = g_gameClock.m_scaledTotalMilliseconds - m_torpexCastStart <= m_torpexCastLength;
    }
    else
    {
        Shift(&m_torpexAddWeight, -0.07f);
        m_armPoseTarget = m_combatIdleTarget = 0;
    }
    follow(&m_armPoseWeight, m_armPoseTarget);
    follow(&m_combatIdleWeight, m_combatIdleTarget);
    // With both layers faded out, the pose can be reset unseen and the cycle of four casts starts
    // over.
    if (m_torpexAddWeight == 0 && m_combatIdleWeight == 0)
    {
        ForceLayer(LAYER_TORPEX_ADD, "Torpex_01");
        m_torpexCastIndex = 3; // the next is the first
    }
    Raise(FLAG_TORPEX_1, m_torpexCastIndex);
    Write(VALUE_COMBAT_IDLE_WEIGHT, m_combatIdleWeight);
    Write(VALUE_ARM_POSE_WEIGHT, m_armPoseWeight);
    Write(VALUE_TORPEX_ADD_WEIGHT, m_torpexAddWeight);
}

void GrimcloakMoveTree::UpdateSpellLayers()
{
    // Dolorix and Disarmis come in fast, within 3 frames, and fade out slowly. Saxifex takes about
    // 15 frames either way.
    Shift(&m_dolorixWeight, m_dolorixCasting ? 0.4f : -0.1f);
    Write(VALUE_DOLORIX_WEIGHT, m_dolorixWeight);
    Shift(&m_disarmisWeight, m_disarmisCasting ? 0.4f : -0.07f);
    Write(VALUE_DISARMIS_WEIGHT, m_disarmisWeight);
    Shift(&m_saxifexWeight, m_saxifexCasting ? 0.07f : -0.07f);
    Write(VALUE_SAXIFEX_WEIGHT, m_saxifexWeight);
    // StartSaxifexSignal clears the trigger, so the signal is held until the trigger is set.
    if (m_saxifexCasting && m_saxifexCastTrigger)
        Raise(FLAG_SAXIFEX_CAST);
}

void GrimcloakMoveTree::UpdateCastLayers()
{
    constexpr float BlendMilliseconds = 400;
    // Relies on the high cover modes being contiguous in the enum.
    const bool isHighCover =
        m_locoMode >= GC2_MOVETREE_HIGHCOVER_INTO && m_locoMode <= GC2_MOVETREE_HIGHCOVER_IDLE;
    // The cover pose changes only while its layer is invisible, so a cast in progress does not
    // jump between low and high.
    if (m_castCoverWeight.m_current == 0)
        ForceLayer(LAYER_CAST_COVER, isHighCover ? "HighCover_Shoot" : "LowCover_Shoot");

    // The two layers share one hold: m_inCover decides which of them rises, while the other fades
    // out.
    Write(VALUE_CAST_WEIGHT, Advance(&m_castWeight, m_castHold && !m_inCover));
    Write(VALUE_CAST_COVER_WEIGHT, Advance(&m_castCoverWeight, m_castHold && m_inCover));
    const char* const state = GetCastState(m_locoMode, m_aimLR.m_current);
    // An invisible layer takes the new direction at once. A visible one blends to it, as the aim
    // may move to another sector in mid-cast.
    if (m_castWeight.m_current == 0)
        ForceLayer(LAYER_CAST, state);
    else if (m_layers[LAYER_CAST] >= 0)
        m_pAnimObj->RequestState(m_layers[LAYER_CAST], state, BlendMilliseconds, 0);
    if (m_locoMode == GC2_MOVETREE_LOCO_RUN || m_locoMode == GC2_MOVETREE_LOCO_RUNUNDERFIRE)
        Write(VALUE_RUN_AND_CAST, 1);
}

// Only lowers the weight's target, so the layer fades out. It leaves m_hitPending alone; callers
// that also want a waiting hit dropped clear that themselves.
void GrimcloakMoveTree::EndHitReaction()
{
    SetTarget(&m_getHitWeight, 0);
    m_bigHit = m_hitLayerActive = m_knockBack = false;
    m_hitAnimId = NoHitAnim;
}

// A pending state counts as playing, because a big hit that has just been requested is not yet the
// current state.
bool GrimcloakMoveTree::PlaysBigHit() const
{
    return m_pAnimObj &&
           (m_pAnimObj->HasPendingState() ||
            std::ranges::any_of(BigHits, [state = std::string_view(m_pAnimObj->GetCurrentStateName(-1))](
                                             const char* hit) { return state == hit; }));
}

void GrimcloakMoveTree::UpdateHitLayer()
{
    constexpr float SmallHitBlend = 100;
    constexpr float BigHitBlend = 200;
    m_getHitWeight.Update(g_gameClock.m_scaledStepSeconds);
    // Its end goes unheard when a small one, begun right before it, has taken the id.
    if (m_bigHit && !m_hitPending && !PlaysBigHit())
        EndHitReaction();
    if (m_knockBack) // in each frame, until it has ended
    {
        // A missing state ends the knock back here; otherwise GetHit_End does. A waiting hit is
        // left pending meanwhile.
        m_knockBack = CanPlay(BigHits[0]);
        Play(BigHits[0], BigHitBlend);
    }
    else if (std::exchange(m_hitPending, false))
    {
        const std::int32_t layer = m_layers[LAYER_GET_HIT];
        // A refused request clears both flags, so the figure is not left stuck in a reaction that
        // never began.
        if (m_bigHit)
            m_bigHit = m_hitLayerActive = Play(BigHits[m_hitQuadrant], BigHitBlend);
        else if (m_hitLayerActive)
            Raise(FLAG_GET_HIT_FRONT, m_hitQuadrant);
        else if (layer >= 0)
        {
            m_pAnimObj->RequestState(layer, (m_hitPush ? PushHits : SmallHits)[m_hitQuadrant], SmallHitBlend,
                                     0);
            m_hitLayerActive = true;
        }
    }
    Write(VALUE_STAGGERED_TURN, m_staggeredTurn);
    Write(VALUE_GET_HIT_WEIGHT, m_getHitWeight.m_current);
    if (m_getHitWeight.m_current == 0)
        ForceLayer(LAYER_GET_HIT, PushHits[0]);
}

// Turns the figure towards m_facingDir in one of two ways. One who stands idle gets a turn
// animation and his matrix is left alone; otherwise the matrix itself is rotated by a limited step
// per frame.
void GrimcloakMoveTree::UpdateTurning(Matrix44* world)
{
    constexpr float SmallestTurn = 15; // degrees, on the spot
    if (!CanTurn())
        return;
    const bool isBusy = m_shieldActive || m_shieldRaising || m_castHold || IsCoverPose();
    const bool stands = m_locoMode == GC2_MOVETREE_LOCO_IDLE || m_locoMode == GC2_MOVETREE_LOCO_READYIDLE;
    // Anything but a free, idle stand cancels a requested turn on the spot.
    if (isBusy || !stands)
        m_turnOnSpot = false;
    else if (m_flags[FLAG_TURN_ON_SPOT] >= 0) // one who stands turns by his steps alone
    {
        if (m_turning)
            return;
        // Turning a copy by up to 180 degrees measures the whole angle without moving the figure.
        Matrix44 turned = *world;
        float angle = 0;
        YawMatrixTowards(m_facingDir, &turned, 180, &angle, 1);
        m_turnOnSpot = std::fabs(angle) > SmallestTurn;
        // Maps -180 to 180 degrees onto 0 to 1: 90 becomes 0.75. Turns of 15 degrees or less are
        // not made.
        if (m_turnOnSpot)
            m_turnLeftRight = std::clamp((angle / 180 + 1) / 2, 0.0f, 1.0f);
        return;
    }
    if (m_turning)
        return;
    float step = 0;
    YawMatrixTowards(m_facingDir, world, m_turnRate * g_gameClock.m_scaledStepSeconds, &step, 1);
    // Half means upright. A step of half m_bankingScale leans to 0.75, and steps beyond the scale
    // are clamped.
    m_bankingTarget = std::clamp(0.5f + 0.5f * step / m_bankingScale, 0.0f, 1.0f);
}

bool GrimcloakMoveTree::CanTurn() const
{
    // In cover he may turn only until the entry has ended. Outside, he must wait for
    // Cover_Outof_End, which clears m_coverEntering.
    return !m_dodging && (m_inCover ? !m_coverIntoEnded : !m_coverEntering);
}

void GrimcloakMoveTree::SetLocoMode(GC2_MOVETREE_LOCO mode)
{
    m_locoMode = mode;
    if (mode == GC2_MOVETREE_LOCO_FLITSTRIDE)
    {
        m_readyTime = ReadySeconds;
        m_turning = false;
        LeaveCoverPose();
    }
    else
        m_speedTarget = mode >= GC2_MOVETREE_LOCO_RUN && mode <= GC2_MOVETREE_LOCO_RUNUNDERFIRE;
}

const char* GrimcloakMoveTree::GetLocoModeName() const
{
    const bool hasName = m_locoMode > GC2_MOVETREE_LOCO_NONE && m_locoMode <= GC2_MOVETREE_LOCO_FLITSTRIDE;
    return hasName ? LocoModeNames[m_locoMode] : "Unrecognised LocoType!";
}

bool GrimcloakMoveTree::RequestStateByName(const char* state)
{
    // A refused request changes nothing, so a running turn or cover pose goes on.
    if (!Play(state, 200))
        return false;
    m_turning = false;
    LeaveCoverPose();
    return true;
}

// The quadrant indexes the hit tables: 0 front, 1 back, 2 left, 3 right. The hit is only recorded
// here, and UpdateHitLayer plays it. Until then a bigger hit may replace a small one, but not the
// reverse.
void GrimcloakMoveTree::PlayHitReaction(HitReaction kind, std::int32_t quadrant, bool push)
{
    m_readyTime = ReadySeconds;
    // A big hit that has already started lets nothing interrupt it, though even an ignored hit
    // renews the ready stance.
    if (!m_hitPending && m_bigHit)
        return;
    // A dodge shuts out small hits but not the larger kinds.
    if (!m_hitPending && !m_dodging && kind == HitReaction::Small)
    {
        SetTarget(&m_getHitWeight, 1);
        m_hitPush = push;
        m_hitQuadrant = quadrant;
        m_hitPending = true;
        m_staggeredTurn = false;
    }
    else if (!m_bigHit && kind != HitReaction::Small)
    {
        m_hitQuadrant = quadrant;
        m_bigHit = m_hitPending = true;
        m_staggeredTurn = kind == HitReaction::Staggered;
        m_hitPush = push;
        m_ignivexActive = m_turning = false;
        LeaveCoverPose();
        // The big hit takes the whole body, so the layer fades. Forgetting the id keeps the late
        // end of a small reaction from ending this one.
        SetTarget(&m_getHitWeight, 0);
        m_hitAnimId = NoHitAnim;
    }
}

// Gives way to a hit or a dodge. The flag set here makes UpdateHitLayer request the animation each
// frame until the end is heard.
void GrimcloakMoveTree::PlayKnockBack()
{
    if (m_hitPending || m_bigHit || m_dodging)
        return;
    m_knockBack = true;
    m_ignivexActive = m_turning = false;
    LeaveCoverPose();
}

void GrimcloakMoveTree::ResetForKnockOut()
{
    EndHitReaction(); // its own end will not be heard
    m_turning = m_ignivexActive = m_torpexCasting = m_hitPending = m_shockRequest = false;
    // Set to zero directly, so no arm pose fades out over the knocked-out body.
    m_torpexAddWeight = m_combatIdleWeight = m_armPoseWeight = 0;
    LeaveCoverPose();
}

// UpdateRequests plays the pose once. Casts, shield and waiting hits are cancelled here, since the
// early return there no longer deals with them.
void GrimcloakMoveTree::Petrify(bool standing)
{
    m_petrifyRequest = m_petrified = true;
    m_petrifiedStanding = standing;
    EndHitReaction();
    m_hitPending = m_torpexCasting = m_dolorixCasting = m_shieldActive = m_shieldRaising = m_disarmisCasting =
        m_saxifexCasting = m_ignivexActive = m_castHold = false;
    m_torpexAddWeight = m_dolorixWeight = m_disarmisWeight = m_saxifexWeight = m_armPoseTarget =
        m_armPoseWeight = m_combatIdleTarget = m_combatIdleWeight = 0;
}

void GrimcloakMoveTree::StartCastAnim()
{
    m_torpexCasting = m_castRequest = true;
    m_torpexCastStart = g_gameClock.m_scaledTotalMilliseconds;
    // Cycles through four casts; the resting value 3 wraps to 0.
    m_torpexCastIndex = (m_torpexCastIndex + 1) % 4;
    // The arm pose layer is used only outside cover.
    m_armPoseTarget = m_inCover ? 0 : 1;
    m_combatIdleTarget = 0;
    m_readyTime = ReadySeconds;
}

void GrimcloakMoveTree::StartSaxifexSignal()
{
    m_saxifexCasting = m_castRequest = true;
    // Holds the signal pose: UpdateSpellLayers raises the cast flag only after this becomes true
    // again.
    m_saxifexCastTrigger = false;
    m_readyTime = ReadySeconds;
    ForceLayer(LAYER_SAXIFEX, "SaxifexSignal");
}
