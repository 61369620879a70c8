#pragma once

#include "AI/TargetSensor.h"
#include "Base/Math.h"
#include "Camera/BezierSpline.h"

#include <array>

struct AnimObj;
struct BossEntity;

enum BossLocomotion : std::int32_t
{
    BOSS_IDLE = 0,
    BOSS_WALK = 1,
    BOSS_READY_IDLE = 2,
    BOSS_STRAFE = 3,
    BOSS_RUN = 4,
};

enum BossLayerId : std::int32_t
{
    BOSS_LAYER_MOTION,
    BOSS_LAYER_SPELL_CAST,
    BOSS_LAYER_HAND,
    BOSS_LAYER_HEAD,
    BOSS_LAYER_GET_HIT,
    BOSS_LAYER_ABSORB,
    BOSS_LAYER_COUNT,
};

// A layer of the boss's animation. Its weight goes to the target by so much in each frame in which time
// passes.
struct BossLayer
{
    float m_target = 0;
    float m_step = 0;
    float m_weight = 0;
    std::int32_t m_weightParam = -1;
    std::int32_t m_layer = -1;
};

// An event of the boss's animation, remembered for a moment.
struct BossAnimEvent
{
    float m_time = 0; // on the game clock, unscaled
    const char* m_pName = nullptr;
};

// What a boss's modes and behaviours share, and read and write as they like.
struct BossContext
{
    BossEntity* m_pBoss = nullptr;
    AnimObj* m_pAnimObj = nullptr; // may be null

    // Movement. They place the boss by his own m_worldMatrix.
    Vec3 m_facing = {};     // which he turns towards
    float m_turnRate = 360; // degrees a second
    Vec3 m_moveDirection = {};
    float m_strafe = 0;
    BossLocomotion m_locomotion = BOSS_IDLE;
    BossLocomotion m_previousLocomotion = BOSS_IDLE;
    SplinePos m_splinePosition = {};
    bool m_onSpline = false; // the former is valid

    // Animation
    std::array<BossAnimEvent, 4> m_events = {};
    std::int32_t m_nextEvent = 0;
    std::array<BossLayer, BOSS_LAYER_COUNT> m_layers = {};

    // Bones, renewed before the mode's update; his own matrix where he has no such bone.
    Matrix44 m_wandTip = MatrixIdentity;
    Matrix44 m_head = MatrixIdentity;
    Matrix44 m_leftHand = MatrixIdentity;
    std::int32_t m_wandCell = -1;

    // The fight
    TargetTrack m_target; // of this frame
    bool m_playerInCover = false;
    float m_range = 0; // for IsTargetInRange
    float m_incomingSpellRadius = 1.5f;
    std::int32_t m_lastHitSpell = -1; // a SpellType
    bool m_deflectsFront = false;
    bool m_acceptsTrackPlacement = true;
    bool m_removeRequest = false;
    std::int32_t m_hidden = 0; // see Hide

    bool HasTarget() const { return m_target.m_mode == TrackMode::Target; }

    // An event lasts a tenth of a second.
    bool HasAnimEvent(const char* name) const;
    void ClearAnimEvent(const char* name);
    bool ConsumeAnimEvent(const char* name);

    void ForceAnimState(BossLayerId layer, const char* state);
    void RequestAnimState(BossLayerId layer, float blendSeconds, const char* state); // forced when refused
    bool SetAnimFlag(const char* name); // false without such a parameter
    void SetAnimSpeed(float rate);
    void UpdateStrafeBlend();

    // By the target's aim point. False without one.
    bool IsTargetNear() const;     // within 4
    bool IsTargetVeryNear() const; // within 2
    bool IsTargetInRange() const;

    bool IsSpellIncoming() const;
    std::int32_t GetIncomingSpellType() const; // -1 when none is

    // While he is hidden nobody sees, hits or targets him. Each Hide needs a Show; ShowAll makes up for those
    // that are missing, when a mode is left.
    void Hide();
    void Show();
    void ShowAll();
    bool IsHidden() const { return m_hidden > 0; }
};
