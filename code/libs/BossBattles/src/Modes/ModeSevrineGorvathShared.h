#pragma once

#include "BossBattles/src/Behaviours/BehaviourBossAnimate.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFacePlayer.h"
#include "BossBattles/src/Behaviours/BehaviourBossFaceTarget.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideArc.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideFly.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideIn.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideOut.h"
#include "BossBattles/src/Behaviours/BehaviourBossGlowWand.h"
#include "BossBattles/src/Behaviours/BehaviourBossMoveAround.h"
#include "BossBattles/src/Behaviours/BehaviourTimeLine.h"
#include "BossBattles/src/BossAttackSettings.h"
#include "BossBattles/src/BossLocationList.h"
#include "BossBattles/src/FlitstrideSettingsArray.h"
#include "BossBattles/src/ModeStateSequence.h"

// The duels with Sevrine and with Gorvath. A script leads them by orders, the sub-modes: most of these only
// store settings, the others play a piece of the fight and finish with it. "ChooseSequence" is the heart: the
// boss picks a place, and a "BossStateSequence" of the level data that suits it and the moment.
class ModeSevrineGorvathShared : public BossMode
{
public:
    void Init(BossContext* context) override;
    void Enter(const BossSettings& settings) override;
    void Update(BossPhase phase) override;
    void UpdateStandalone(BossPhase phase) override;
    void Exit() override;
    void SaveState(const char* keyPrefix, PersistentDataChunk* chunk) override;
    void LoadState(const char* keyPrefix, const PersistentDataChunk* chunk) override;

protected:
    enum Villain
    {
        SEVRINE,
        GORVATH,
    };
    explicit ModeSevrineGorvathShared(Villain villain) : m_villain(villain) {}

    virtual void StartSubMode(const BossSettings& settings);
    void FinishSubMode(); // at the next update

private:
    enum State
    {
        CHOOSE_SEQUENCE,
        RUN_SEQUENCE,
        // Those that a sequence may name.
        FLITSTRIDE_FLY,
        FLITSTRIDE_ATTACK,
        FLITSTRIDE_SITE_TO_SITE,
        FLITSTRIDE_FORWARD,
        FLITSTRIDE_BACKWARD,
        ATTACK,
        ATTACK_LIGHT,
        ATTACK_MEDIUM,
        ATTACK_LARGE,
        ATTACK_MULTI_1,
        ATTACK_MULTI_2,
        ATTACK_MULTI_3,
        ATTACK_WALK,
        ATTACK_POTION,
        ATTACK_COVER,
        TAUNT,
        SIDE_STEP,
        SIDE_STEP_LEFT,
        SIDE_STEP_LEFT_BIG,
        SIDE_STEP_RIGHT,
        SIDE_STEP_RIGHT_BIG,
        STRAFE,
        FINISH,
        // What interrupts it.
        BIG_HIT,
        BLOCK,
        REPEL,
        FALL,
        // He vanishes, and appears elsewhere.
        HOP_OUT,
        HOP_MOVE,
        HOP_IN,
        QTE_CHOOSE,
        QTE_OUT,
        QTE_IN,
        QTE_SCENE,
        QTE_OUTCOME,
        NOTHING, // until the next order
    };
    static const EnumTable::Entry SequenceStates[];

    enum Sting // a scene that is played once in a game
    {
        FIRST_TAUNT,
        SECOND_TAUNT,
        FIRST_HIT,
        STING_COUNT,
    };

    // A state of a sequence returns to it; called from elsewhere, its end is that of the sub-mode.
    void Gosub(State state);
    void Return();
    void EndSubMode();

    // ---- Orders
    struct SubMode;
    static const SubMode SubModes[];
    void ReadGlobals(const BossSettings& settings);
    void ReadSpells(const BossSettings& settings);
    void ReadFlight(const BossSettings& settings);
    void ReadArc(const BossSettings& settings);
    void ReadStage(const BossSettings& settings);
    void ReadFilters(const BossSettings& settings);
    void ReadQTE(const BossSettings& settings);
    void ReadVulnerable(const BossSettings& settings);
    void ReadAttack(const BossSettings& settings);
    void RefuseOrder(const BossSettings& settings);

    // ---- Sequences and places
    void ChooseSequence(BossPhase phase);
    void RunSequence(BossPhase phase);
    void CollectCandidates();
    bool ChooseLocation();
    Vec3 GetLocation() const;

    // ---- What interrupts the fight
    bool IsHit() const { return m_pContext->m_lastHitSpell != -1; }
    bool IsDashing() const;
    bool IsBeaten() const; // his last stage is over
    bool TakeFirstHitSting();
    void CheckFall();
    bool PlaySting(Sting sting);
    void SaveStings(const char* keyPrefix, PersistentDataChunk* chunk) const;
    void UpdateGlow();

    // ---- States
    void RunState(BossPhase phase);
    void Fly(BossPhase phase);
    void FlyAndCast(BossPhase phase);
    void Hop(BossPhase phase);
    bool ChooseHop(Vec3* out) const;
    bool FindPlaceAround(const Vec3& centre, float minRadius, float maxRadius, Vec3* out) const;
    bool FindPlaceAhead(float minDistance, float maxDistance, Vec3* out) const; // towards the target
    void Attack(BossPhase phase);
    void StartAttack();
    bool PrepareSpell(const Vec3& targetPoint, bool isInSight);
    void Taunt(BossPhase phase);
    void BigHit(BossPhase phase);
    void SideStep(BossPhase phase);
    const char* ChooseSideStep() const; // null when there is no room
    void Strafe(BossPhase phase);
    void Block(BossPhase phase);
    void Repel(BossPhase phase);
    void Fall(BossPhase phase);
    void HopOut(BossPhase phase);
    void HopMove(BossPhase phase);
    void HopIn(BossPhase phase);
    void ChooseQTE(BossPhase phase);
    void LeaveForQTE(BossPhase phase);
    void AppearForQTE(BossPhase phase);
    void PlayQTE(BossPhase phase);
    void EndQTE(BossPhase phase);

    void SetBody(BossBehaviour* behaviour) { SetBehaviour(behaviour, 2, 1); }
    void FaceHero() { AddBehaviour(&m_facePlayer, 2, 0); }
    void Play(const char* animation); // once, in place of all else
    void ReturnWhenOver(const BossBehaviour& behaviour);
    bool CheckRepel(); // true when the hero is so near that he repels him
    static void Drop(const BehaviourBossCastSpell& cast);

    const Villain m_villain;

    BehaviourBossCastSpell m_cast;
    BehaviourBossCastSpell m_repel;
    BehaviourBossCastSpell m_block;
    BehaviourBossFlitstrideIn m_appear;
    BehaviourBossFlitstrideOut m_vanish;
    BehaviourBossFlitstrideFly m_flight;
    BehaviourBossFlitstrideArc m_arc;
    BehaviourBossFacePlayer m_facePlayer;
    BehaviourBossFaceTarget m_faceTarget;
    BehaviourBossMoveAround m_moveAround;
    BehaviourBossAnimate m_animate;
    BehaviourTimeLine m_scene;
    BehaviourBossGlowWand m_glow;

    SpellSettingsSet m_spells;
    BossAttackSettings m_attack; // as the orders for attacks draw it
    float m_blockSeconds = 1;
    float m_safeBlockSeconds = 1; // after the last spell that came
    float m_floorSeconds = 3;
    std::int32_t m_groundRepeats = 0; // of sequences at one place, while nobody hits him

    FlitstrideSettingsArray m_locationRules;
    NameKey m_locationGroup;
    NameKey m_location; // where he is, or flies to
    std::int32_t m_locationIndex = -1;
    float m_arcHeight = 3;
    float m_minArcSpeed = 5;
    float m_maxArcSpeed = 8;
    EntityRef<BaseRegion> m_flyingRegion;

    ModeStateSequence m_sequence;
    const char* m_pStage = "State1";
    bool m_filtersStage = true;
    bool m_filtersCover = true;
    bool m_filtersDistance = true;
    bool m_staysHere = false; // for the next sequence
    std::int32_t m_repeats = 0;
    float m_firstHealth = 0; // of this sequence
    bool m_wasHit = false;   // during it
    std::int32_t m_hits = 0; // since the filters were set

    static constexpr int StackSize = 5;
    State m_stack[StackSize] = {};
    int m_stackCount = 0;

    const char* m_stings[STING_COUNT] = {}; // movies; null: none
    bool m_stingsTried[STING_COUNT] = {};
    bool m_tauntStingTried = false; // since the filters were set
    std::int32_t m_saveChunk = 0;   // in which he was last saved or restored
    char m_savePrefix[128] = {};

    enum
    {
        HIT_UNSEEN,
        HIT_COMING,
        HIT_SEEN, // for good
    } m_firstHit = HIT_UNSEEN;
    float m_lastCastTime = 0; // of the hero, in real time

    bool m_falls = false;    // for good
    float m_blockEnd = 0;    // UnscaledNow
    float m_safeEnd = 0;     // UnscaledNow
    float m_floorEnd = 0;    // UnscaledNow
    float m_repelEnd = 0;    // ScaledNow
    float m_farRepelEnd = 0; // ScaledNow; once the hero has gone

    BossLocationList m_qtePlaces;
    BossLocation* m_pQTE = nullptr;
    QTEDamage m_qteDamage;
};
