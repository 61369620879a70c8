#pragma once

#include "Entity/GameEffect.h"
#include "GameAudio/DialogueController.h"
#include "Npc/ActionClock.h"
#include "Npc/Creature.h"
#include "Npc/FlightMotion.h"
#include "Spells/SpellCastControl.h"

#include <array>

// The animations of a soldier in flight: he points his wand at his target, and staggers and dies in the air.
struct GrimcloakFlyingAnim
{
    enum Reaction
    {
        Idle,
        HitReactFront,
        HitReactLeft,
        HitReactBack,
        HitReactRight,
        DeathFront,
        DeathBack,
        DeathLeft,
        DeathRight,
        ReactionCount,
    };

    Reaction m_reaction = Idle;
    bool m_hitEnded = false;
    bool m_deathEnded = false;

    void Init(AnimObj* animation); // which may be null
    void Update(const Matrix44& transform, const Vec3& targetDirection);

private:
    void UpdateAim(const Matrix44& transform, const Vec3& targetDirection);

    AnimObj* m_pAnimObj = nullptr;
    float m_aimLeftRight = 0.5f; // 0 to 1, as the next
    float m_aimDownUp = 0.5f;
    float m_wantedLeftRight = 0;
};

enum GRIMCLOAK_FLYING_STATE : std::int32_t
{
    GRIMCLOAK_FLYING_STATE_IDLE, // unseen, until there is somebody to chase
    GRIMCLOAK_FLYING_STATE_COMBAT,
    GRIMCLOAK_FLYING_STATE_DEAD,
    GRIMCLOAK_FLYING_STATE_COUNT,
};

enum GRIMCLOAK_FLYING_ACTION : std::int32_t
{
    GRIMCLOAK_FLYING_ACTION_IDLE,
    GRIMCLOAK_FLYING_ACTION_LEVEL,
    GRIMCLOAK_FLYING_ACTION_BEHIND,
    GRIMCLOAK_FLYING_ACTION_AHEAD,
    GRIMCLOAK_FLYING_ACTION_PAST,
    GRIMCLOAK_FLYING_ACTION_COUNT,
};

// A soldier of the chases. He flies along a path beside the hero's vehicle, and chooses how fast: level with
// it, behind or ahead. A moving turret flies past and fires, and nothing harms him; the hero's allies keep
// his speed and light his way.
struct GrimcloakFlying : Creature
{
    static constexpr int Kind = NPC_GRIMCLOAK_FLYING;

    static bool Create(const NamedData* node, GDBHandle* out);

    GRIMCLOAK_FLYING_STATE GetState() const
    {
        return static_cast<GRIMCLOAK_FLYING_STATE>(m_states.m_currentState);
    }

private:
    enum class FlyingStart
    {
        Here,
        Behind,
        Ahead,
    };

    static const StateFunction States[GRIMCLOAK_FLYING_STATE_COUNT];

    void ReadSettings(const NamedData& node);
    static void Destroy(void* flyer);
    static void Update(void* flyer);
    static void PostAnimUpdate(void* flyer);
    static void PostPhysicsUpdate(void* flyer);
    static void DebugDraw(void* flyer);
    static void HandleMessage(NPC* flyer, HitMessage* hit);

    void TrackTarget();
    bool IsTargetVehiclePlayer() const;
    void SetSpeedLimits();
    void PlaceAtStart(const Path& path);
    void Show(bool on);

    void StateIdle(StatePhase phase);
    void StateCombat(StatePhase phase);
    void StateDead(StatePhase phase);

    void UpdateAction();
    void ChooseAction();
    bool StartAction(int action);
    void KeepStation(float low, float high);

    void StartAttack();
    void UpdateAttack();
    void ShootInTurn();
    void FireShot();
    Vec3 ComputeAim() const;
    void ChooseHitReaction(const Vec3& direction);

    struct
    {
        float m_accuracy;         // percent
        bool m_sevenMarwicksType; // he fights on the hero's side
        float m_movementSpeed;
        float m_xpKill;
    } m_settings = {};
    bool m_isMovingTurret = false;
    bool m_movingTurretAttack = false;
    FlyingStart m_flyingStart = FlyingStart::Here;
    NameKey m_pathName;
    std::array<float, GRIMCLOAK_FLYING_ACTION_COUNT> m_actionChances = {}; // percent

    std::int32_t m_index = 0; // counts all flyers, for the debug views
    GrimcloakFlyingAnim m_anim;
    FlightMotion m_flight;
    ActionClock m_actions;
    DialogueEntityCallbacks m_speaker = {};
    SpellCastControl m_castControl;
    std::int32_t m_hipsBone = -1;
    std::int32_t m_wandBone = -1;
    Matrix44 m_wandMatrix = MatrixIdentity; // at its tip
    bool m_isShown = true;
    bool m_carriesLight = false;
    GDBHandle m_lightSpell;
    GameEffect m_bodyEffect = {};

    bool m_attackEnabled = false;
    bool m_bursting = false;     // else he pauses
    float m_attackPhaseLeft = 0; // seconds
    float m_lastShotTime = 0;

    bool m_takeOffStarted = false; // the effect in which a dead one vanishes
    GDBHandle m_takeOffEffect;
    float m_hideTime = 0;
};
