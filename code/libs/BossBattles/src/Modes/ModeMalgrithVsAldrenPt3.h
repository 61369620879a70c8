#pragma once

#include "BossBattles/src/Behaviours/BehaviourBossAnimate.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFacePlayer.h"
#include "BossBattles/src/Behaviours/BehaviourBossFaceTarget.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideArc.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideIn.h"
#include "BossBattles/src/Behaviours/BehaviourBossGlowWand.h"
#include "BossBattles/src/Behaviours/BehaviourFloatToLocation.h"
#include "BossBattles/src/Behaviours/BehaviourTimeLine.h"
#include "BossBattles/src/BossMode.h"
#include "MA3Steps.h"

#include "Base/PooledList.h"

#include <variant>

// The third part of the last duel, over walkways that break. In each frame the most urgent step that may
// begin replaces the one that runs, if that allows it; without any he hovers and waits. The fight takes his
// health from one value down to another, and ends in the finish region.
class ModeMalgrithVsAldrenPt3 : public BossMode
{
public:
    ModeMalgrithVsAldrenPt3();
    ~ModeMalgrithVsAldrenPt3() override { m_lstWalkways.Reset(); }

    const char* GetName() const override { return "MalgrithVsAldrenPt3"; }
    void Enter(const BossSettings& settings) override;
    void Update(BossPhase phase) override;
    void UpdateStandalone(BossPhase phase) override;
    void Exit() override;

private:
    static constexpr int MaxSteps = 32;
    using Step = std::variant<MA3BehaviourBase, MA3SlowMo, MA3Destroy, MA3TriggeredDestruction, MA3Flank,
                              MA3Guard, MA3QTEControl, MA3Taunt, MA3FlyToTaunt>;
    struct StepClass;
    static const StepClass StepClasses[];

    // ---- Steps
    void ReadSteps(const BossSettings& settings);
    MA3BehaviourBase& GetStep(int index);
    MA3BehaviourBase* PickStep();
    void StartStep();
    void EndStep();
    void ChangeState(int state, MA3BehaviourBase* step);
    void CheckFinish();
    template<class StepType>
    StepType& Get() const // the step that runs, of the class that its state is for
    {
        return static_cast<StepType&>(*m_pStep);
    }

    // ---- What states share
    void BuildWalkwayList();
    void ResumeHover(); // to the nearest walkway
    void ChooseEscapeWalkway();
    void ShowBoss();
    void SetVulnerable(bool vulnerable);
    void TakeDamage(float damage);
    bool TakeHit(); // whether a spell has hit him since the last call
    void ShowHit(float weight);
    void UpdateHitReaction();
    void UpdateGlow();
    void QueueTauntLine();
    void AddDeflection(float priority);
    void UpdateDeflection(int fewer = 0);
    void ResetDeflection(int cycles);
    void SetUpCast(BossSpellUse use, const char* animation, int casts);
    void AddHover(int channel = 1) { AddBehaviour(&m_float, 2, channel); }
    void DebugDraw();

    // ---- The states; each gets the phases of its own
    using StateFunction = void (ModeMalgrithVsAldrenPt3::*)(BossPhase phase);
    static StateFunction GetStateFunction(int state);
    void RunState(BossPhase phase);
    void GoToPlace(BossPhase phase);
    Vec3 GetPlaceOfStep();
    void AttackInSlowMotion(BossPhase phase);
    void DestroyWalkways(BossPhase phase);
    void Recover(BossPhase phase);
    void Escape(BossPhase phase);
    void FlankHero(BossPhase phase);
    void BeginFlank();
    void UpdateFlank();
    void UpdateFlankTaunt();
    void UpdateFlankAttack();
    void UpdateRage();
    void Guard(BossPhase phase);
    void Wait(BossPhase phase);
    void PlayQTE(BossPhase phase);
    void TauntOnPath(BossPhase phase);
    void FlyToPath(BossPhase phase);
    void FlyAlongPath(BossPhase phase);
    void FlyUnseen(BossPhase phase, MA3State nextState);
    void TauntAfterFlight(BossPhase phase);

    BehaviourFloatToLocation m_float;
    BehaviourBossFacePlayer m_facePlayer;
    BehaviourBossFaceTarget m_faceTarget;
    BehaviourBossGlowWand m_feetGlow;
    BehaviourBossGlowWand m_wandGlow;
    BehaviourBossFlitstrideIn m_appear;
    BehaviourBossFlitstrideArc m_escapeArc;
    BehaviourBossFlitstrideArc m_approachArc;
    BehaviourBossCastSpell m_cast;
    BehaviourBossAnimate m_deflect; // also the animation of his recovery
    BehaviourBossAnimate m_guardTaunt;
    BehaviourBossAnimate m_flankTaunt;
    BehaviourTimeLine m_movie;
    SpellSettingsSet m_spells;

    Step m_steps[MaxSteps];
    int m_stepCount = 0;
    MA3BehaviourBase* m_pStep = nullptr;
    PooledList<Vec3> m_lstWalkways; // their places
    Vec3 m_walkway = {};            // where he hovers next

    // Settings
    const char* m_pFeetEffect = nullptr;
    const char* m_pChaseEffect = nullptr; // while he flies unseen
    const char* m_pFinishRegion = nullptr;
    float m_startHealth = 0;
    float m_endHealth = 0;
    float m_closedDamageScale = 0;

    // Times of the game clock
    float m_stepTime = 0;
    float m_attackTime = 0;
    float m_tauntTime = 0;
    float m_deflectEnd = 0;
    float m_hitFadeTime = 0;
    float m_nextHitTime = 0; // that shows
    float m_hitPauseEnd = 0;
    float m_flightGlowEnd = 0;
    float m_flankStart = 0;

    float m_previousHealth = 0;
    bool m_wasHurt = false; // since the last update
    int m_destroyed = 0;    // walkways
    bool m_guardWasHit = false;
    bool m_tauntArmed = false;
    float m_rage = 0; // 0 to 1
};
