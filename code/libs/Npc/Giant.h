#pragma once

#include "Entity/AnimatedObject.h"
#include "Entity/SpellCastingTarget.h"
#include "Npc/WalkingCreature.h"

#include <array>
#include <cfloat>

struct LiveSpell;
struct Path;

enum GiantState : std::int32_t
{
    GIANT_STATE_IDLE,
    GIANT_STATE_ATTACK_MELEE,
    GIANT_STATE_ATTACK_RANGED,
    GIANT_STATE_TRAVELING,
    GIANT_STATE_RAGE_TRAVELING,
    GIANT_STATE_RAGE, // he roars, and can be calmed
    GIANT_STATE_FALLING,
    GIANT_STATE_ATTACK_STOMP,
    GIANT_STATE_ATTACK_STOMP_ADVANCE,
    GIANT_STATE_TAUNT,
    GIANT_STATE_IGNORANT_CHARGE,
    GIANT_STATE_COUNT,
};

enum GiantSwing : std::int32_t // of his club
{
    GIANT_SWING_NONE,
    GIANT_SWING_VERTICAL,
    GIANT_SWING_HORIZONTAL,
};

enum GiantHitFlags : std::uint32_t // of his club's hits, beside those of spells
{
    GIANT_HIT_VERTICAL = 0x4000000,
    GIANT_HIT_HORIZONTAL = 0x8000000,
};

// A giant with a club. A mission has him walk and attack; by himself he only stomps, at a hero who comes
// close or gets behind him. Hits from afar make him angry: he charges to the end of his path and roars there,
// and then the slowing spell calms him for good. Only Kill ends him.
struct Giant : WalkingCreature
{
    static constexpr int Kind = NPC_GIANT;

    // For his mission to read; it may write the last two.
    float m_angerHealth = 0; // 0: he is angry
    float m_maxAngerHealth = 0;
    bool m_isCalm = false;
    bool m_hasFallen = false;       // onto the ground, and lies there for a moment
    std::int32_t m_actionCount = 0; // rocks taken up since he last set out
    float m_clubAttackDistance = 0;
    float m_stompAttackDistance = 0;
    float m_stompDistance = 0; // of now; it begins as the last
    bool m_attackAgainEnabled = true;

    static bool Create(const NamedData* node, GDBHandle* out);

    GiantState GetState() const { return static_cast<GiantState>(m_states.m_currentState); }
    bool IsRaging() const;
    bool IsAngry() const; // but does not rage yet
    bool IsBusy() const;  // his rock is in his hand or in the air, or he pauses after an action
    bool CanAttackAgain() const;
    bool HasPath() const; // which he has not walked to its end

    // Orders. One who falls heeds none.
    void StartClubAttack() { ChangeState(GIANT_STATE_ATTACK_MELEE); }
    void StartRockThrow() { ChangeState(GIANT_STATE_ATTACK_RANGED); }
    void StartStomp() { ChangeState(GIANT_STATE_ATTACK_STOMP); }
    void StartTaunt() { ChangeState(GIANT_STATE_TAUNT); }
    void StopAction() { ChangeState(GIANT_STATE_IDLE); }
    void StartDisarmed(); // he roars where he is
    // Once, to its end. Nothing for null.
    void FollowPath(Path* path) { WalkAlong(path, GIANT_STATE_TRAVELING); }
    void StartIgnorantCharge(Path* path) { WalkAlong(path, GIANT_STATE_IGNORANT_CHARGE); }
    void Kill(bool toHisLeft); // he falls to that side, and is gone

private:
    enum Action
    {
        Stand,
        Walk,
        SwingDown,
        Sweep,
        Stomp,
        Roar,
        QuickRoar,
        FallRight,
        FallLeft,
        Throw,
        Charge,
        ActionCount,
    };

    struct Cues // from his animation, since the last frame
    {
        static constexpr int BothSides = -1;

        bool m_strikes = false;
        int m_side = BothSides; // that the blow meets: 0 his right, 1 his left
        bool m_warns = false;   // that his club comes down
        bool m_hasRoared = false;
        bool m_grabs = false;
        bool m_throws = false;
        bool m_isDead = false;
    };

    static const StateFunction States[GIANT_STATE_COUNT];

    void ReadSettings(const NamedData& node);
    void ListenToAnimation();
    void CreateBodyParts();
    static void Destroy(void* giant);
    static void Update(void* giant);
    static void PostAnimUpdate(void* giant);
    static void OnHit(NPC* giant, HitMessage* hit);

    void ChangeState(GiantState state);
    void WalkAlong(Path* path, GiantState state);
    void StateIdle(StatePhase phase);
    void StateAttackMelee(StatePhase phase);
    void StateAttackRanged(StatePhase phase);
    void StateTraveling(StatePhase phase);
    void StateRageTraveling(StatePhase phase);
    void StateRage(StatePhase phase);
    void StateFalling(StatePhase phase);
    void StateAttackStomp(StatePhase phase);
    void StateAttackStompAdvance(StatePhase phase);
    void StateTaunt(StatePhase phase);
    void StateIgnorantCharge(StatePhase phase);

    void Animate();
    void ResumePath();
    void PausePath();
    bool IsAtPathEnd() const;
    void Rest(float scale = 1);
    void PlacePoints();
    void SetBodyPartsTargetable(bool on);
    bool IsInvulnerable() const;
    bool IsHeroInStompRange() const;
    void StrikeWithClub() const;
    void StompOnHero() const;

    void TakeUpRock();
    void AimRock() const;
    void UpdateRock();
    void LetGoOfRock();
    static void ShowRockBurst(const LiveSpell& rock);
    Matrix44 GetRockTransform() const;

    float m_clubAttackDamage = 0;
    float m_disarmDuration = 0;
    float m_minPause = 0;
    float m_maxPause = 0;
    float m_invulnerableDuration = 0;
    std::int32_t m_actionsBeforeAdvance = 0;
    NameKey m_stompEffect;
    NameKey m_rockPickupEffect;

    Action m_action = Stand;
    GiantSwing m_swing = GIANT_SWING_NONE;
    Cues m_cues;
    bool m_hitsGlanceOff = false; // while he strikes
    bool m_fallsLeft = false;
    float m_pauseEnd = 0;                 // on the game clock, under its time scale, as the next
    float m_invulnerableStart = -FLT_MAX; // a moment after a blow: others may follow it

    std::array<EntityRef<SpellCastingTarget>, 4> m_bodyParts;
    Vec3 m_top = {};
    Vec3 m_chest = {};
    Matrix44 m_hand = MatrixIdentity; // the left one
    Matrix44 m_foot = MatrixIdentity; // the right one
    GDBHandle m_rockSpell;
    EntityRef<AnimatedObject> m_rock;
    Vec3 m_rockSpin = {}; // radians
};
