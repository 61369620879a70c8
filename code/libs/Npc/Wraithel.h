#pragma once

#include "Entity/GameEffect.h"
#include "Npc/BankedTurn.h"
#include "Npc/FlyingCreature.h"

#include <array>

// Turns a wraith, and tells its move trees what it does. While it kisses or is knocked back, actions wait.
struct WraithelAnim : BankedTurn
{
    enum Action
    {
        Idle,
        Flying,
        Strafing,
        ActionCount,
    };

    Vec3 m_strafeDirection = {};
    bool m_kissRequest = false;
    bool m_kissEndRequest = false;
    bool m_kissIntoEnded = true; // its mouth is where it wants to be
    bool m_knockBackRequest = false;

    void Init(AnimObj* animation); // which may be null
    void SetAction(Action action);
    Action GetAction() const { return m_action; }
    bool IsKnockedBack() const { return m_knockBackRequest || m_knockBackActive; }
    void Update(const Matrix44& transform);

private:
    void StartKiss();
    void StartKnockBack();

    AnimObj* m_pAnimObj = nullptr;
    Action m_action = Idle;
    bool m_kissActive = false;
    bool m_knockBackActive = false;
    bool m_knockBackEnded = true;
};

enum WRAITHEL_STATE : std::int32_t
{
    WRAITHEL_STATE_IDLE,
    WRAITHEL_STATE_COMBAT,
    WRAITHEL_STATE_KNOCKBACK, // never entered: nothing knocks it back
    WRAITHEL_STATE_RETREAT_AND_DIE,
    WRAITHEL_STATE_SMALL_KISS,
    WRAITHEL_STATE_COUNT,
};

enum WraithelAction : std::int32_t
{
    WRAITHEL_ACTION_IDLE,
    WRAITHEL_ACTION_WAIT,
    WRAITHEL_ACTION_MOVE_TO_ATTACK,
    WRAITHEL_ACTION_COUNT,
};

// A floating wraith. It keeps its distance, then flies in and drains its victim with a kiss. Only Wardlight
// hurts it; defeated, it flies away.
struct Wraithel : FlyingCreature
{
    static constexpr int Kind = NPC_WRAITHEL;

    static bool Create(const NamedData* node, GDBHandle* out);
    // For whoever sent it: it flies to its exit, and is gone there.
    void Retreat();

    WRAITHEL_STATE GetState() const { return static_cast<WRAITHEL_STATE>(m_states.m_currentState); }

private:
    static const StateFunction States[WRAITHEL_STATE_COUNT];

    void ReadAttributes(const NamedData& node);
    void InitSelectors();
    static void Destroy(void* wraithel);
    static void Update(void* wraithel);
    static void Think(void* wraithel);
    static void PostAnimUpdate(void* wraithel);
    static void DebugDraw(void* wraithel);
    static void OnHit(NPC* wraithel, HitMessage* hit);

    void StateIdle(StatePhase phase);
    void StateCombat(StatePhase phase);
    void StateKnockback(StatePhase phase);
    void StateRetreatAndDie(StatePhase phase);
    void StateSmallKiss(StatePhase phase);

    void UpdateIdle();
    void UpdateCombat();
    void UpdateSmallKiss();

    void ChooseAction();
    bool StartAction(int action);
    bool StartAttack();
    void StopActions();
    void UpdateWait();
    void UpdateAttack();

    void FlyTowards(const Vec3& direction, float turnRate, float acceleration, float maximumSpeed);
    void FightAgain(WraithelAction first);
    void PlaceKissEffect();
    void Drift();
    void ShowItself(bool on);
    void RefreshKissInput();

    struct
    {
        float m_attackDamage;
        float m_chanceOfAttack;  // percent
        float m_minWaitDistance; // from its victim
        float m_xpKill;
        const NamedData* m_pGetHitEffect; // null: none, as the next
        const NamedData* m_pAppearEffect;
    } m_attributes = {};

    WraithelAnim m_anim;
    Vec3 m_headPosition = {};
    std::int32_t m_headBone = -1;
    float m_lastHitTime = 0;

    PositionSelectorSettings m_waitSettings;
    PositionSelector m_waitSelector;
    SelectorResult m_waitResult = SelectorResult::NoSpot;
    PositionSelectorSettings m_attackSettings;
    PositionSelector m_attackSelector;
    SelectorResult m_attackResult = SelectorResult::NoSpot;

    GameEffect m_kissEffect = {};
    GDBHandle m_effectEntity; // the last that it made; it goes along
    GDBHandle m_kissInput;
    float m_kissStartTime = 0;
    float m_kissDuration = 0;
    float m_lastKissDamageTime = 0;
    Vec3 m_driftSpot = {};
};
