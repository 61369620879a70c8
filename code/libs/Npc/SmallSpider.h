#pragma once

#include "Npc/WalkingCreature.h"

enum SMALLSPIDER_STATE : std::int32_t
{
    SMALLSPIDER_STATE_IDLE,
    SMALLSPIDER_STATE_COMBAT,
    SMALLSPIDER_STATE_DEAD,
    SMALLSPIDER_STATE_COUNT,
};

// What its move tree can do.
enum SMALLSPIDER_ACTION : std::int32_t
{
    SMALLSPIDER_ACTION_IDLE,
    SMALLSPIDER_ACTION_WALK,
    SMALLSPIDER_ACTION_RUN,
    SMALLSPIDER_ACTION_WALK_BACK,
    SMALLSPIDER_ACTION_TURN_LEFT,
    SMALLSPIDER_ACTION_TURN_RIGHT,
    SMALLSPIDER_ACTION_MELEE_ATTACK,
    SMALLSPIDER_ACTION_MELEE_ATTACK_2, // the same
    SMALLSPIDER_ACTION_JUMP_ATTACK,
    SMALLSPIDER_ACTION_JUMP_ATTACK_HIT,
    SMALLSPIDER_ACTION_KO,
    SMALLSPIDER_ACTION_GET_UP,
    SMALLSPIDER_ACTION_DEAD,
    SMALLSPIDER_ACTION_COUNT,
};

// A spider that comes in swarms. It runs at its victim, leaps at him once, and bites until one of them is
// dead.
struct SmallSpider : WalkingCreature
{
    static constexpr int Kind = NPC_SMALL_SPIDER;

    static bool Create(const NamedData* node, GDBHandle* out);

    SMALLSPIDER_STATE GetState() const { return static_cast<SMALLSPIDER_STATE>(m_states.m_currentState); }

private:
    // One in each fight, when it first comes near.
    enum class Leap
    {
        Ahead,
        TakingOff,
        Flying,
        Struck,
        Over,
    };

    static const StateFunction States[SMALLSPIDER_STATE_COUNT];

    void ListenToAnimation();
    static void Destroy(void* spider);
    static void Update(void* spider);
    static void DebugDraw(void* spider);
    static void OnHit(NPC* spider, HitMessage* hit);

    void StateIdle(StatePhase phase);
    void StateCombat(StatePhase phase);
    void StateDead(StatePhase phase);

    void UpdateCombat();
    bool IsInReach(float range) const;
    void Chase();
    void Bite();
    void StartLeap();
    void UpdateLeap();
    void Strike();
    void UpdateAnimation();

    float m_attackDamage = 0;
    float m_xpKill = 0;

    SMALLSPIDER_ACTION m_action = SMALLSPIDER_ACTION_IDLE;
    bool m_jumpAttacking = false; // in the air, as its animation says
    float m_spitValue = 0;        // above 0 it spits; nothing makes it do so

    Leap m_leap = Leap::Ahead;
    float m_leapTime = 0;
    float m_nextPlanTime = 0;
    float m_nextBiteTime = 0;
};
