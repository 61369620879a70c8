#pragma once

#include "Entity/GameEffect.h"
#include "Npc/ActionClock.h"
#include "Npc/NPC.h"

enum SESSITH_STATE : std::int32_t
{
    SESSITH_STATE_COMBAT,
    SESSITH_STATE_AMBIENT, // strikes at the air now and then; never entered
    SESSITH_STATE_DYING,
    SESSITH_STATE_COUNT,
};

// A giant snake. It stays where it lies, sways its head from one place to another, and strikes at the hero,
// wherever he is. It can only be hit on its head. The one that the Gloomshard conjures glows, and its strikes
// do no harm.
struct Sessith : NPC
{
    static constexpr int Kind = NPC_SESSITH;

    static bool Create(const NamedData* node, GDBHandle* out);

    SESSITH_STATE GetState() const { return static_cast<SESSITH_STATE>(m_states.m_currentState); }

private:
    enum Action
    {
        ACTION_IDLE,
        ACTION_STRIKE,
    };
    // What its head does: the places that it sways to come first.
    enum Move
    {
        MOVE_TOP_CENTRE = 1,
        MOVE_STRIKE = 6,
        MOVE_COUNT,
    };
    // Of the conjured one.
    enum Glow
    {
        GLOW_NECK_UPPER,
        GLOW_NECK_BASE = 3,
        GLOW_TAIL,
        GLOW_EYES,
        GLOW_COUNT,
    };

    static const StateFunction States[SESSITH_STATE_COUNT];

    void ReadAttributes(const NamedData& node);
    void InitHead(const NamedData& node);
    static void Destroy(void* snake);
    static void Update(void* snake);
    static void PostAnimUpdate(void* snake);
    static void HandleMessage(NPC* snake, HitMessage* hit);
    static bool GetHeadPosition(void* snake, Vec3* out);

    void StateCombat(StatePhase phase);
    void StateAmbient(StatePhase phase);
    void StateDying(StatePhase phase);

    void ChooseAction();
    void UpdateAction();
    void StrikeHero() const;
    void Animate();

    void InitGlows(const NamedData& node);
    void FindConjurer();
    void PlaceGlows();
    void PulseGlows();

    struct
    {
        bool m_diesWithoutHealth;
        float m_attackDamage;
        float m_attackProbability; // percent
        float m_swaySeconds;       // to the next place, and up to so much more
        float m_swaySecondsRange;
    } m_attributes = {};

    ActionClock m_actions;
    int m_place = MOVE_TOP_CENTRE; // which it sways to
    float m_secondsToSway = 0;

    int m_bodyPose = 0; // how the rest of it lies
    int m_move = MOVE_TOP_CENTRE;
    bool m_striking = false; // until its animation says that it is over
    bool m_hitMoment = false;
    bool m_getHitRequest = false;
    bool m_getHitActive = false;

    std::int32_t m_headBone = -1;
    Matrix44 m_headMatrix = MatrixIdentity;
    bool m_killReported = false;
    bool m_removeRequest = false;

    bool m_isConjured = false;
    NameKey m_conjurerName; // until the first update: the location may make it later
    GDBHandle m_conjurer;
    const NamedData* m_pDeathEffect = nullptr;
    GameEffect m_glows[GLOW_COUNT] = {};
    std::int32_t m_glowBones[GLOW_EYES] = {};
    float m_pulsePhase = 0;
};
