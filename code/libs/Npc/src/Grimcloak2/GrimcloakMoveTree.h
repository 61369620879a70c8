#pragma once

#include "AnimMgr/SmoothedValue.h"
#include "Base/Math.h"

#include <array>

struct AnimObj;

enum GC2_MOVETREE_LOCO : std::int32_t
{
    GC2_MOVETREE_LOCO_NONE = 0,
    GC2_MOVETREE_LOCO_IDLE = 1,
    GC2_MOVETREE_LOCO_READYIDLE = 2,
    GC2_MOVETREE_LOCO_WALK = 3,
    GC2_MOVETREE_LOCO_RUN = 4,
    GC2_MOVETREE_LOCO_SPRINT = 5,
    GC2_MOVETREE_LOCO_RUNUNDERFIRE = 6,
    GC2_MOVETREE_LOCO_STRAFE = 7,
    GC2_MOVETREE_LOCO_ROLL_LEFT = 8,
    GC2_MOVETREE_LOCO_ROLL_FORWARD = 9,
    GC2_MOVETREE_LOCO_ROLL_RIGHT = 10,
    GC2_MOVETREE_LOWCOVER_INTO = 11,
    GC2_MOVETREE_LOWCOVER_AIMOUT = 12,
    GC2_MOVETREE_LOWCOVER_AIMOUTRETURN = 13,
    GC2_MOVETREE_LOWCOVER_TURN = 14,
    GC2_MOVETREE_LOWCOVER_IDLE = 15,
    GC2_MOVETREE_HIGHCOVER_INTO = 16,
    GC2_MOVETREE_HIGHCOVER_AIMOUT = 17,
    GC2_MOVETREE_HIGHCOVER_AIMOUTRETURN = 18,
    GC2_MOVETREE_HIGHCOVER_IDLE = 19,
    GC2_MOVETREE_LOCO_FLITSTRIDE = 20,
};

enum class HitReaction
{
    Small,     // over what he is doing
    Big,       // with his whole body
    Staggered, // the same, turning
};

// What a soldier wants of his animations, and what they have told back. His logic writes wishes here, in each
// frame Update makes parameters and states of them, and animation events set the flags that he waits for. It
// takes a missing animation object, and one without some of the names. Main thread.
struct GrimcloakMoveTree
{
    static constexpr float ReadySeconds = 5; // for which he stays alert after a cast or a hit

    AnimObj* m_pAnimObj = nullptr;

    // Locomotion
    Vec3 m_facingDir = { 0, 0, 1 };
    bool m_turning = false;
    bool m_turnOnSpot = false;
    float m_turnLeftRight = 0.5f;
    GC2_MOVETREE_LOCO m_locoMode = GC2_MOVETREE_LOCO_IDLE;
    Vec3 m_moveDir = {}; // of a strafe
    float m_speed = 0;
    float m_speedTarget = 0; // 0: he walks or stands; 1: he runs
    SmoothedValue m_strafeAngle = { 0, 1, 0, 0, 1, 1, 1 };
    float m_strafePose = 0; // differs from one soldier to the next
    float m_banking = 0.5f;
    float m_bankingTarget = 0.5f;
    float m_bankingScale = 1;
    float m_relaxReadyBlend = 0;
    float m_relaxReadyBlendTarget = 0;
    float m_turnRate = 45; // degrees a second
    float m_readyTime = 0; // seconds left
    bool m_dodging = false;
    bool m_flitstrideTriggered = false;
    bool m_autoFacing = true;
    bool m_relaxedStrafe = false;
    bool m_genericEvent = false;

    // Hits
    SmoothedValue m_getHitWeight = { 0, 1, 0, 0, 0.1f, 0.5f, 0 };
    std::int32_t m_hitQuadrant = 0; // 0 front, 1 back, 2 left, 3 right
    std::int32_t m_hitAnimId = -1;
    bool m_hitLayerActive = false;
    bool m_bigHit = false;
    bool m_staggeredTurn = false;
    bool m_hitPending = false;
    bool m_hitPush = false;
    bool m_knockBack = false;
    bool m_petrifyRequest = false;
    bool m_petrified = false;
    bool m_petrifiedStanding = false;
    bool m_petrifiedDone = false;
    bool m_petrifiedFallOverDone = false;
    bool m_shockRequest = false;
    bool m_shockEnded = false;

    // Aim and casts
    Vec3 m_aimVector = {}; // a direction; zero: ahead
    SmoothedValue m_aimLR = { 0, 1, 0.5f, 0, 3, 3, 0 };
    float m_aimLRRaw = 0.5f;
    SmoothedValue m_aimDU = { 0, 1, 0.5f, 0, 3, 3, 0 };
    float m_aimDURaw = 0.5f;
    bool m_castRequest = false; // until the animation has come to the shot
    bool m_torpexCasting = false;
    std::int32_t m_torpexCastIndex = 3;
    float m_torpexAddWeight = 0;
    float m_armPoseTarget = 0;
    float m_armPoseWeight = 0;
    float m_combatIdleTarget = 0;
    float m_combatIdleWeight = 0;
    std::int64_t m_torpexCastStart = 0; // milliseconds
    std::int64_t m_torpexCastLength = 400;
    float m_dolorixWeight = 0;
    bool m_dolorixCasting = false;
    float m_disarmisWeight = 0;
    bool m_disarmisCasting = false;
    float m_saxifexWeight = 0;
    bool m_saxifexCasting = false;
    bool m_saxifexCastTrigger = false;
    bool m_ignivexSignalRequest = false;
    bool m_ignivexCastRequest = false;
    bool m_ignivexActive = false;
    bool m_reseravoActive = false;
    bool m_reseravoInto = false;
    bool m_reseravoFinish = false;
    SmoothedValue m_castWeight = { 0, 1, 0, 0, 0.2f, 0.2f, 0 };
    SmoothedValue m_castCoverWeight = { 0, 1, 0, 0, 0.1f, 0.1f, 0 };
    bool m_castHold = false;
    bool m_shieldRequest = false;
    bool m_shieldRaising = false;
    bool m_shieldActive = false;

    // Cover
    bool m_inCover = false; // wanted
    bool m_coverIntoEnded = false;
    bool m_coverEntering = false; // in a cover pose
    bool m_coverTransition = false;
    bool m_aimOutEnded = false;
    bool m_aimReturnEnded = false;
    float m_coverSide = 0;

    void Init(AnimObj* animation); // which may be null
    void Update(const Matrix44& world);
    void UpdateTurning(Matrix44* world); // from the NPC's turning hook

    bool CanTurn() const;
    bool IsCoverPose() const { return m_inCover || m_coverEntering || m_coverTransition; }
    void SetLocoMode(GC2_MOVETREE_LOCO mode);
    void Stand(GC2_MOVETREE_LOCO mode = GC2_MOVETREE_LOCO_IDLE)
    {
        m_locoMode = mode;
        m_speedTarget = 0;
    }
    const char* GetLocoModeName() const;

    bool RequestStateByName(const char* state); // false when he is in it, or it is unknown
    void PlayHitReaction(HitReaction kind, std::int32_t quadrant, bool push);
    void PlayKnockBack();
    void ResetForKnockOut();
    void Petrify(bool standing); // for good
    void StartCastAnim();
    void StartSaxifexSignal();

private:
    // Those of the names below that the animations know; -1: they lack it.
    enum Layer
    {
        LAYER_TORPEX_ADD,
        LAYER_SAXIFEX,
        LAYER_GET_HIT,
        LAYER_CAST,
        LAYER_CAST_COVER,
        LAYER_COUNT,
    };
    enum Value
    {
        VALUE_BANKING,
        VALUE_SPEED,
        VALUE_STRAFE_ANGLE,
        VALUE_STRAFE_POSE,
        VALUE_TURN_LEFT_RIGHT,
        VALUE_AIM_LR,
        VALUE_AIM_DU,
        VALUE_LOCO_WEIGHT,
        VALUE_COMBAT_IDLE_WEIGHT,
        VALUE_ARM_POSE_WEIGHT,
        VALUE_TORPEX_ADD_WEIGHT,
        VALUE_DOLORIX_WEIGHT,
        VALUE_DISARMIS_WEIGHT,
        VALUE_SAXIFEX_WEIGHT,
        VALUE_GET_HIT_WEIGHT,
        VALUE_HAND_WEIGHT,
        VALUE_CAST_WEIGHT,
        VALUE_CAST_COVER_WEIGHT,
        VALUE_RELAXED_STRAFE,
        VALUE_COVER_FACING,
        VALUE_STAGGERED_TURN,
        VALUE_RUN_AND_CAST,
        VALUE_RELAX_READY_BLEND,
        VALUE_COUNT,
    };
    enum Flag
    {
        FLAG_IDLE,
        FLAG_READY_IDLE,
        FLAG_TURN_ON_SPOT,
        FLAG_JOGGING,
        FLAG_SPRINTING,
        FLAG_RUN_UNDER_FIRE,
        FLAG_STRAFING,
        FLAG_ROLL_LEFT,
        FLAG_ROLL_FORWARD,
        FLAG_ROLL_RIGHT,
        FLAG_FLITSTRIDE,
        FLAG_LOW_COVER_AIM_OUT,
        FLAG_LOW_COVER_AIM_RETURN,
        FLAG_LOW_COVER_LEFT_TO_RIGHT,
        FLAG_LOW_COVER_RIGHT_TO_LEFT,
        FLAG_LOW_COVER_OUT_OF,
        FLAG_HIGH_COVER_AIM_OUT,
        FLAG_HIGH_COVER_AIM_RETURN,
        FLAG_TORPEX_1, // and the next three, by m_torpexCastIndex
        FLAG_TORPEX_2,
        FLAG_TORPEX_3,
        FLAG_TORPEX_4,
        FLAG_SAXIFEX_CAST,
        FLAG_CANCEL_IGNIVEX,
        FLAG_RESERAVO_OUT_OF,
        FLAG_GET_HIT_FRONT, // and the next three, by m_hitQuadrant
        FLAG_GET_HIT_BACK,
        FLAG_GET_HIT_LEFT,
        FLAG_GET_HIT_RIGHT,
        FLAG_COUNT,
    };
    static const char* const LayerNames[LAYER_COUNT];
    static const char* const ValueNames[VALUE_COUNT];
    static const char* const FlagNames[FLAG_COUNT];

    void BindNames();
    void ListenToEvents();
    void Write(Value value, float number) const;
    void Raise(Flag flag) const;
    void Raise(Flag first, std::int32_t offset) const { Raise(static_cast<Flag>(first + offset)); }
    bool CanPlay(const char* state) const; // with his whole body
    bool Play(const char* state, float milliseconds) const;
    void ForceLayer(Layer layer, const char* state) const;
    void EndHitReaction();
    bool PlaysBigHit() const;
    void LeaveCoverPose() { m_coverEntering = m_coverTransition = false; }

    void UpdateAim(const Matrix44& world);
    void UpdateStrafeAngle(const Matrix44& world);
    void UpdateParams(const Matrix44& world);
    void UpdateRequests();
    void UpdateLocomotion();
    void UpdateTorpexLayers();
    void UpdateSpellLayers();
    void UpdateCastLayers();
    void UpdateHitLayer();

    std::array<std::int32_t, LAYER_COUNT> m_layers = {};
    std::array<std::int32_t, VALUE_COUNT> m_values = {};
    std::array<std::int32_t, FLAG_COUNT> m_flags = {};
};
