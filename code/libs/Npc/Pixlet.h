#pragma once

#include "Entity/GameEffect.h"
#include "Npc/BankedTurn.h"
#include "Npc/FlyingCreature.h"

// Turns a pest, and tells its move tree what it does. The moves that it asks for go on until they have ended,
// whatever the action.
struct PixletAnim : BankedTurn
{
    enum Action
    {
        Idle,
        Strafe,
        Flying,
    };

    struct Move
    {
        bool m_requested = false;
        bool m_playing = false;

        bool IsOn() const { return m_requested || m_playing; }
    };

    Action m_action = Idle;
    Vec3 m_flightDirection = {};
    bool m_pixletbane = false;
    Move m_bite;
    Move m_longStrafe;
    Move m_stun;
    Vec3 m_stunDirection = {};

    void Init(AnimObj* animation); // which may be null
    void Update(const Matrix44& transform);

private:
    void WriteBearings(const Matrix44& transform);
    bool Play(Move* move); // whether it goes on

    AnimObj* m_pAnimObj = nullptr;
};

enum PIXLET_STATE : std::int32_t
{
    PIXLET_STATE_IDLE,
    PIXLET_STATE_COMBAT,
    PIXLET_STATE_STUNNED, // never entered: nothing stuns it
    PIXLET_STATE_DEAD,
    PIXLET_STATE_COUNT,
};

enum PIXLET_ACTION : std::int32_t
{
    PIXLET_ACTION_IDLE,
    PIXLET_ACTION_WAIT,
    PIXLET_ACTION_ATTACK,
    PIXLET_ACTION_IDLE_JITTER,
    PIXLET_ACTION_COUNT,
};

// A small flying pest. It hovers about its victim and darts in to bite; when it dies, it bursts. Pixletbane
// slows it, and makes it easier to hit.
struct Pixlet : FlyingCreature
{
    static constexpr int Kind = NPC_PIXLET;

    static bool Create(const NamedData* node, GDBHandle* out);

    PIXLET_STATE GetState() const { return static_cast<PIXLET_STATE>(m_states.m_currentState); }

private:
    static const StateFunction States[PIXLET_STATE_COUNT];

    void ReadAttributes(const NamedData& node);
    void InitSelector();
    void CreateHitVolume();
    void PlaceHitVolume();
    static void Destroy(void* pixlet);
    static void Update(void* pixlet);
    static void Think(void* pixlet);
    static void PostAnimUpdate(void* pixlet);
    static void DebugDraw(void* pixlet);
    static void OnMessage(NPC* pixlet, HitMessage* hit);
    static bool GetMoveDestination(void* pixlet, Vec3* out);

    void StartPixletbane();
    void UpdatePixletbane();
    void ChooseTether();
    void DealDeathDamage() const;

    void StateIdle(StatePhase phase);
    void StateCombat(StatePhase phase);
    void StateStunned(StatePhase phase);
    void StateDead(StatePhase phase);

    void ChooseAction();
    bool StartAction(int action);
    void EndAllActions();
    void UpdateIdleAction();
    bool StartWaitAction();
    void UpdateWaitAction();
    bool StartAttackAction();
    void UpdateAttackAction();
    bool StartJitterAction();
    void UpdateJitterAction();

    bool IsInReach() const;
    bool PlanToAttackPoint();
    Vec3 ComputeFacing() const;

    struct
    {
        float m_attackDamage;
        float m_deathDamage;
        float m_chanceOfAttack; // percent
        float m_xpKill;
    } m_attributes = {};

    PixletAnim m_anim;
    BVHObj* m_pHitVolume = nullptr; // what spells hit
    Vec3 m_hitHalfExtents = {};
    GameEffect m_getHitEffect = {};
    GameEffect m_idleEffect = {};
    bool m_pixletbaneActive = false;
    float m_pixletbaneTime = 0;

    PositionSelectorSettings m_selectorSettings;
    PositionSelector m_selector;
    SelectorResult m_selectorResult = SelectorResult::NoSpot;

    bool m_waitsNear = false; // it strafes to a spot close by
    bool m_attackStruck = false;
    struct
    {
        Vec3 m_centre;
        Vec3 m_point;
        std::int32_t m_hopsLeft;
        float m_lastHopTime;
        bool m_pausing;
    } m_jitter = {};
};
