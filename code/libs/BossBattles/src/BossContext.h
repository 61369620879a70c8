#pragma once

#include "AI/TargetSensor.h"
#include "Base/Math.h"
#include "Camera/BezierSpline.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/Ragdoll.h"
#include "Physics/CollisionTypes.h"
#include "Spells/SpellType.h"

#include <array>

struct AnimObj;
struct BossEntity;
struct BVHObj;
struct IncomingSpell;

enum BossLocomotion : std::int32_t
{
    BOSS_IDLE = 0,
    BOSS_WALK = 1,
    BOSS_READY_IDLE = 2,
    BOSS_STRAFE = 3,
    BOSS_RUN = 4,
    BOSS_LOCOMOTION_COUNT,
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

// Where a boss is on his way, for those who follow one.
struct BossSplinePlace
{
    EntityRef<BezierSpline> m_spline;
    bool m_isValid = false; // as the rest
    float m_u = 0;
    SplinePos m_position = {};
    Vec3 m_tangent = {};
};

// What a boss's modes and behaviours share, and read and write as they like.
struct BossContext
{
    static constexpr float UsualTurnRate = 360; // degrees a second
    static constexpr float UsualSpellRadius = 1.5f;
    static constexpr std::uint32_t BodyMask =
        COLLISION_NOT_GROUND | COLLISION_NOT_WALL | COLLISION_CREATURE | COLLISION_NOT_COVER;

    BossEntity* m_pBoss = nullptr;
    AnimObj* m_pAnimObj = nullptr; // may be null
    BVHObj* m_pHead = nullptr;     // a hit on it counts more
    Ragdoll m_limbs;               // hit in place of his upright body while he lies

    // Movement. They place the boss by his own m_worldMatrix.
    Vec3 m_facing = {}; // which he turns towards
    float m_turnRate = UsualTurnRate;
    Vec3 m_moveDirection = {};
    float m_strafe = 0;
    BossLocomotion m_locomotion = BOSS_IDLE;
    BossLocomotion m_previousLocomotion = BOSS_IDLE;
    BossSplinePlace m_splinePlace;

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
    float m_incomingSpellRadius = UsualSpellRadius;
    std::int32_t m_lastHitSpell = -1; // a SpellType
    bool m_deflectsFront = false;
    bool m_acceptsTrackPlacement = true;
    bool m_removeRequest = false;

    void Init(BossEntity* boss);

    Vec3 GetPosition() const;
    bool HasTarget() const { return m_target.m_mode == TrackMode::Target; }

    // An event lasts a tenth of a second.
    bool HasAnimEvent(const char* name) const;
    void ClearAnimEvent(const char* name);
    bool ConsumeAnimEvent(const char* name);
    void ClearAnimEvents() { m_events = {}; }

    // Without that layer the first does nothing. The second begins the state that he is in anew: ask it once,
    // and not in each frame. Without the layer it asks the first one, and a boss with a single move tree
    // that.
    void ForceAnimState(BossLayerId layer, const char* state);
    void RequestAnimState(BossLayerId layer, float blendSeconds, const char* state);
    // The same, over half a second, for a boss that has the layer. Nothing for null.
    void BlendToState(BossLayerId layer, const char* state);
    void FadeLayer(BossLayerId layer, float weight, float step) // see BossLayer
    {
        m_layers[layer].m_target = weight;
        m_layers[layer].m_step = step;
    }
    bool SetAnimFlag(const char* name); // false without such a parameter
    void SetAnimSpeed(float rate);
    void UpdateStrafeBlend();

    // By the target's aim point. False without one.
    bool IsTargetNear() const;     // within 4
    bool IsTargetVeryNear() const; // within 2
    bool IsTargetInRange() const;

    bool FindIncomingSpell(IncomingSpell* out) const;
    bool IsSpellIncoming() const;
    SpellType GetIncomingSpellType() const; // SPELL_NONE when none is
    bool IsAboutToBeHit();                  // one is closer than that

    void ShowHealthBar(const char* nameId) const; // his own; the text lasts as long

    // A movie, for which the hero leaves his cover. False without one of that name.
    bool PlayScene(const char* movie) const;

    // While he is hidden nobody sees or hits him, nor aims at him unless he keeps that. Show gives back all
    // that was taken, however often he was hidden; the boss himself does so when a mode is left.
    void Hide(bool staysTargetable = false);
    void Show();
    bool IsHidden() const { return m_hidden; }

    void UpdateHitBodies(); // from his pose

    // Meanwhile his feet look for no ground below him. Each Lift needs a Lower.
    void LiftFeet();
    void LowerFeet();

private:
    void SetPresence(bool present);
    void ChooseHitBodies();

    bool m_hidden = false;
    bool m_lies = false;
    bool m_targetableTaken = false;
    std::int32_t m_feetLifted = 0;
};
