/*
 * Runs a boss fight as a list of steps that the settings name, of which at most one is active.
 * Enter builds the steps and the walkway list; each update then handles hits and glow, clamps his
 * health, lets a step of higher priority take over, runs the state and tests for the finish.
 * ChangeState is the one way from step to step, so that leaving and entering stay paired. The
 * later helpers serve the states: walkway choice, vulnerability, hit display, deflection and
 * casting. Exit leaves the current state before it clears what that state may use.
 */
#include "ModeMalgrithVsAldrenPt3.h"

#include "BossBattles/FightGeometry.h"
#include "BossModes.h"
#include "Camera/CameraMgr.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "LevelMgr/LevelMgr.h"
#include "Region/RegionMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cfloat>
#include <cstring>
#include <utility>

namespace
{
constexpr float HurtWeight = 0.25f; // of the animation that shows it
constexpr float HurtStep = 0.1f;
constexpr float HurtSeconds = 0.5f;
constexpr float DeflectSeconds = 0.25f; // after the last spell that came near
constexpr int DeflectCycles = 6;
constexpr float EscapeReach = 20;
// About 41 degrees to either side of the view direction.
constexpr float EscapeViewCosine = 0.75f;

}

ModeMalgrithVsAldrenPt3::ModeMalgrithVsAldrenPt3()
{
    m_lstWalkways.Init("MalgrithVsAldrenPt3::m_lstWalkways", HEAP_MISSION, 16);
}

// ---- Steps

struct ModeMalgrithVsAldrenPt3::StepClass
{
    const char* m_pName;
    MA3State m_kind;
    bool m_once;
    bool m_interruptible;
    // Builds the step's class inside the given slot and returns it as its base.
    MA3BehaviourBase& (*m_pfnMake)(Step& step);

    template<class Class>
    static MA3BehaviourBase& Make(Step& step)
    {
        // emplace destroys what the slot held, so a pointer to the old step is dead afterwards.
        return step.emplace<Class>();
    }
};

// Maps the names used in the settings to a state, two flags and a class. Two names share
// MA3_GO_TO_DESTROY but build different classes, so the state alone does not tell which step is
// running.
const ModeMalgrithVsAldrenPt3::StepClass ModeMalgrithVsAldrenPt3::StepClasses[] = {
    { "SlowMoAtTJunction", MA3_GO_TO_SLOW_MOTION, true, true, StepClass::Make<MA3SlowMo> },
    { "DestroyFromBeginning", MA3_GO_TO_DESTROY, true, false, StepClass::Make<MA3Destroy> },
    { "TriggeredDestruction", MA3_GO_TO_DESTROY, true, false, StepClass::Make<MA3TriggeredDestruction> },
    { "Flank", MA3_GO_TO_FLANK, false, true, StepClass::Make<MA3Flank> },
    { "Guard", MA3_GO_TO_GUARD, false, true, StepClass::Make<MA3Guard> },
    { "QTEControl", MA3_QTE, false, false, StepClass::Make<MA3QTEControl> },
    { "Taunt", MA3_GO_TO_TAUNT, false, true, StepClass::Make<MA3Taunt> },
    { "FlyToTaunt", MA3_FLY_TO_PATH, false, true, StepClass::Make<MA3FlyToTaunt> },
};

MA3BehaviourBase& ModeMalgrithVsAldrenPt3::GetStep(int index)
{
    // Each class a slot can hold must derive from MA3BehaviourBase, or this does not compile.
    return std::visit([](auto& step) -> MA3BehaviourBase& { return step; }, m_steps[index]);
}

// The first step is always that in which he waits.
void ModeMalgrithVsAldrenPt3::ReadSteps(const BossSettings& settings)
{
    m_steps[0].emplace<MA3BehaviourBase>();
    m_stepCount = 1;
    m_pFinishRegion = nullptr;
    MA3Reader in(settings);
    while (!in.IsAtEnd())
    {
        if (in.IsNext("FinishModeRegion"))
            m_pFinishRegion = in.TakeText();
        else if (!in.IsNext("BehaviourType"))
            in.Skip();
        else
        {
            // Tested before the name is looked up, so with a full list even an unknown name is
            // fatal. The waiting step takes one of the MaxSteps slots.
            if (m_stepCount == MaxSteps)
                FATAL("Can't have more than %d behaviours", MaxSteps);
            const char* const name = in.TakeText();
            const auto found = std::ranges::find_if(StepClasses, [name](const StepClass& stepClass)
                                                    { return name && strcmp(stepClass.m_pName, name) == 0; });
            if (found == std::end(StepClasses))
            {
                // An unknown name is not an error: it takes no slot and reading goes on.
                in.Skip();
                continue;
            }
            MA3BehaviourBase& step = found->m_pfnMake(m_steps[m_stepCount++]);
            // The table's values are copied into the step, so PickStep and StartStep need not look
            // at the table again.
            step.m_pName = found->m_pName;
            step.m_kind = found->m_kind;
            step.m_once = found->m_once;
            step.m_interruptible = found->m_interruptible;
            // The step reads from the same reader, and the loop goes on from wherever it leaves
            // off.
            step.ReadSettings(in);
        }
    }
}

// Of those of the same priority the first wins, and none replaces another.
MA3BehaviourBase* ModeMalgrithVsAldrenPt3::PickStep()
{
    // Such a step gives way only after EndStep has cleared m_pStep, whatever the priority of the
    // others.
    if (m_pStep && !m_pStep->m_interruptible)
        return nullptr;
    const bool isLow = m_pContext->m_pBoss->m_health <= m_endHealth;
    MA3BehaviourBase* choice = nullptr;
    // With no step running, -1 lets even priority 0 start. With one of priority 5 running,
    // candidates of 5, 7 and 7 lead to the first 7.
    float priority = m_pStep ? m_pStep->m_priority : -1;
    for (int i = 0; i < m_stepCount; ++i)
    {
        MA3BehaviourBase& step = GetStep(i);
        // A step whose condition is neither Good nor Low fits any health. IsReady comes last, so
        // it is asked only of steps that could still win.
        if (step.m_used || &step == m_pStep || step.m_priority <= priority ||
            step.m_condition == (isLow ? MA3Health::Good : MA3Health::Low) || !step.IsReady(*m_pContext))
            continue;
        choice = &step;
        priority = step.m_priority;
    }
    if (choice && choice->m_once)
        choice->m_used = true;
    return choice;
}

void ModeMalgrithVsAldrenPt3::ChangeState(int state, MA3BehaviourBase* step)
{
    // The old state must leave while m_state and m_pStep still describe it; the new one enters
    // once both are replaced.
    RunState(BOSS_LEAVE);
    m_state = state;
    m_pStep = step;
    RunState(BOSS_ENTER);
}

void ModeMalgrithVsAldrenPt3::StartStep()
{
    MA3BehaviourBase* const step = PickStep();
    if (!step)
        return;
    // Entering may call EndStep and clear m_pStep, which is why the local pointer is used below.
    ChangeState(step->m_kind, step);
    step->ActivateRegions(MA3Moment::Start); // it may have ended already
}

void ModeMalgrithVsAldrenPt3::EndStep()
{
    // Without a step the priority to beat drops back to -1, so the next StartStep can pick one of
    // any priority from 0 up.
    ChangeState(MA3_NONE, nullptr);
}

void ModeMalgrithVsAldrenPt3::CheckFinish()
{
    BossEntity& boss = *m_pContext->m_pBoss;
    // If the settings name no region, this check does not finish the mode, however low his health.
    if (boss.m_health > m_endHealth || !m_pFinishRegion || !RegionMgr::IsInRegion(m_pFinishRegion))
        return;
    m_status = BossModeStatus::Finished;
    boss.m_invulnerable = true; // nobody holds him at that health any more
}

// ---- The mode

void ModeMalgrithVsAldrenPt3::Enter(const BossSettings& settings)
{
    for (BossBehaviour* const behaviour : std::initializer_list<BossBehaviour*>{
             &m_float, &m_facePlayer, &m_faceTarget, &m_feetGlow, &m_wandGlow, &m_appear, &m_escapeArc,
             &m_approachArc, &m_cast, &m_deflect, &m_guardTaunt, &m_flankTaunt, &m_movie })
        behaviour->Init(m_pContext);
    m_spells.Read(settings);
    m_pContext->LiftFeet(); // he is in the air also while he does not float
    m_pContext->BlendToState(BOSS_LAYER_MOTION, "Idle");

    m_pFeetEffect = settings.GetText("FeetVFX");
    m_pChaseEffect = settings.GetText("ChaseVFX");
    m_startHealth = settings.GetFloat("StartHealth");
    m_endHealth = settings.GetFloat("EndHealth");
    m_closedDamageScale = settings.GetFloat("InvulnerableDamageScalar");
    m_state = MA3_NONE;
    // Must be cleared before ReadSteps, which destroys the steps it could point to.
    m_pStep = nullptr;
    // If the name is missing or finds no entity, m_walkway keeps the value it had.
    if (const char* const walkway = settings.GetText("StartingWalkway"))
        if (const GDBHandle entity = EntityRef<void>::Find(walkway).GetHandle(); !entity.IsNone())
            m_walkway = GameDB::GetEntry(&entity)->m_transform.GetTranslation();
    BuildWalkwayList();
    ReadSteps(settings);

    m_hitFadeTime = ScaledNow();
    // Times of 0 lie in the past: no pause holds back the first hit and no flight glow is shown.
    m_nextHitTime = m_hitPauseEnd = m_flightGlowEnd = m_rage = 0;
    // Starts equal to his health, so that the first update does not take a difference for a hit.
    m_previousHealth = m_pContext->m_pBoss->m_health;
    m_feetGlow.Enter();
    m_wandGlow.Enter();
    m_wandGlow.m_place = BehaviourBossGlowWand::WAND_TIP;
    m_pContext->m_deflectsFront = true;

    m_pContext->ShowHealthBar("CHP_MIS_MAL");
}

void ModeMalgrithVsAldrenPt3::Exit()
{
    // Comes first, while the behaviours and walkways that the state may use are still there.
    RunState(BOSS_LEAVE);
    ClearBehaviours();
    m_lstWalkways.RemoveAll();
    m_feetGlow.Exit();
    m_wandGlow.Exit();
    SetVulnerable(true);
    m_pContext->m_acceptsTrackPlacement = true;
    m_pContext->LowerFeet();
    m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, 0, HurtStep);
}

void ModeMalgrithVsAldrenPt3::Update(BossPhase phase)
{
    // The other phases go straight to the state; the work below is done once per update.
    if (phase != BOSS_UPDATE)
        return RunState(phase);
    UpdateHitReaction();
    if (DebugDisplay)
        DebugDraw();
    UpdateGlow();
    float& health = m_pContext->m_pBoss->m_health;
    // std::clamp needs its upper bound to be no less than the lower, which the max ensures. With a
    // start of 50 and an end of 80, both bounds are 80.
    health = std::clamp(health, m_endHealth, std::max(m_startHealth, m_endHealth));
    // The exact comparison works because the clamp yields m_endHealth itself. A step meant for
    // good health ends here even if it is not interruptible, and StartStep can replace it in the
    // same update.
    if (health == m_endHealth && m_pStep && m_pStep->m_condition == MA3Health::Good)
        EndStep();
    StartStep();
    RunState(BOSS_UPDATE);
    CheckFinish();
}

void ModeMalgrithVsAldrenPt3::UpdateStandalone(BossPhase)
{
    UpdateGlow();
}

void ModeMalgrithVsAldrenPt3::DebugDraw()
{
    const float health = m_pContext->m_pBoss->m_health;
    PlaceDebugText(100, 100, 0xFFC8C8C8, 14);
    GfxFont::Printf("Boss Health %2.2f (%s), Rage = %2.0f%%", health, health > m_endHealth ? "Good" : "Low",
                    m_rage * 100);
    for (int i = 0; i < m_stepCount; ++i)
    {
        const MA3BehaviourBase& step = GetStep(i);
        // White marks the running step and dark grey one that is used up.
        const std::uint32_t colour = &step == m_pStep ? 0xFFFFFFFF : step.m_used ? 0xFF323232 : 0xFF6464FF;
        PlaceDebugText(100, 120 + 14 * i, colour, 14);
        GfxFont::Printf("%s %2.2f %s", step.m_pName, step.m_priority,
                        step.m_condition == MA3Health::Low    ? "(Low)"
                        : step.m_condition == MA3Health::Good ? "(Good)"
                                                              : " ");
    }
}

// ---- Walkways

void ModeMalgrithVsAldrenPt3::BuildWalkwayList()
{
    // Entering the mode again would otherwise list every walkway twice.
    m_lstWalkways.RemoveAll();
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
        if (Vec3 place;
            node->StringEquals("EntityType", "DestructableCover") && node->GetVector("Position", &place))
            m_lstWalkways.PushBack(place);
    if (m_lstWalkways.GetCount() == 0)
        FATAL("No walkway list");
}

// Sends him to float at the walkway nearest to where he is now, which also becomes m_walkway. Of
// two at the same distance the earlier in the list wins.
void ModeMalgrithVsAldrenPt3::ResumeHover()
{
    const Vec3 place = m_pContext->GetPosition();
    float nearest = FLT_MAX;
    for (const Vec3& walkway : m_lstWalkways)
        if (const float distance = Distance(walkway, place); distance < nearest)
        {
            nearest = distance;
            m_walkway = walkway;
        }
    m_float.StartFromBossPosition();
    m_float.m_mode = BehaviourFloatToLocation::TO_POINT;
    m_float.m_destination = m_walkway;
    m_float.m_pAnimation = nullptr;
}

// The farthest from the hero of those that he sees.
void ModeMalgrithVsAldrenPt3::ChooseEscapeWalkway()
{
    Vec3 hero;
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    // Without a camera or an aim point the previous walkway stays chosen, as it does when none
    // below qualifies.
    if (!camera || !m_pContext->HasTarget() ||
        !TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &hero))
        return;
    float farthest = 0;
    for (const Vec3& walkway : m_lstWalkways)
    {
        const Vec3 way = walkway - hero;
        const float distance = way.Length();
        // As farthest starts at 0, a walkway exactly at the hero's place is dropped here before
        // Normalized would get a vector without length. Of walkways in view at 8, 15 and 25, the
        // one at 15 wins, since 25 is out of reach.
        if (distance <= farthest || distance > EscapeReach ||
            camera->GetRow(2).Dot(way.Normalized()) < EscapeViewCosine)
            continue;
        farthest = distance;
        m_walkway = walkway;
    }
}

// ---- What states share

void ModeMalgrithVsAldrenPt3::ShowBoss()
{
    m_pContext->m_pBoss->UpdateCollisionBody();
    m_pContext->Show();
}

// Open, he takes full damage and does not deflect from the front; closed, he deflects and damage
// is scaled by m_closedDamageScale. Both cases clear m_invulnerable, so closed is not the same as
// invulnerable.
void ModeMalgrithVsAldrenPt3::SetVulnerable(bool vulnerable)
{
    m_pContext->m_deflectsFront = !vulnerable;
    m_pContext->m_pBoss->m_damageMultiplier = vulnerable ? 1 : m_closedDamageScale;
    m_pContext->m_pBoss->m_invulnerable = false;
}

void ModeMalgrithVsAldrenPt3::TakeDamage(float damage)
{
    BossEntity& boss = *m_pContext->m_pBoss;
    // Stops at m_endHealth: with health 30, an end of 25 and damage 10, he is left with 25.
    // UpdateHitReaction later sees the loss by comparing health.
    boss.m_health = std::max(boss.m_health - damage, m_endHealth);
    DialogueController::PlayReactionLine("LRG", &boss.m_handle);
}

bool ModeMalgrithVsAldrenPt3::TakeHit()
{
    // Reading the hit also consumes it: a second call returns false until another spell is
    // recorded.
    return std::exchange(m_pContext->m_lastHitSpell, -1) != -1;
}

void ModeMalgrithVsAldrenPt3::ShowHit(float weight)
{
    m_pContext->BlendToState(BOSS_LAYER_GET_HIT, "GetHit");
    // Until this time passes, further hits prolong the reaction but do not restart its animation.
    m_nextHitTime = m_hitFadeTime = ScaledNow() + HurtSeconds;
    m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, weight, HurtStep);
}

void ModeMalgrithVsAldrenPt3::UpdateHitReaction()
{
    const float now = ScaledNow();
    const float health = m_pContext->m_pBoss->m_health;
    m_wasHurt = false;
    // m_previousHealth is left alone during the pause, so health lost meanwhile counts as one hit
    // in the first update after it. If he falls from 80 to 70 in the pause, that update still
    // compares 70 with 80.
    if (now < m_hitPauseEnd)
        return;
    m_wasHurt = health < m_previousHealth;
    m_previousHealth = health;
    if (!m_wasHurt)
    {
        if (now > m_hitFadeTime)
            m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, 0, HurtStep);
        return;
    }
    if (now > m_nextHitTime)
        return ShowHit(HurtWeight);
    // A hit soon after the last one only keeps the layer up for another half second.
    m_hitFadeTime = now + HurtSeconds;
    m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, HurtWeight, HurtStep);
}

void ModeMalgrithVsAldrenPt3::UpdateGlow()
{
    // In flight one effect on the body replaces both the feet and the wand glow.
    const bool flies = ScaledNow() < m_flightGlowEnd;
    m_feetGlow.m_effectName = flies ? m_pChaseEffect : m_pFeetEffect;
    m_feetGlow.m_place = flies ? BehaviourBossGlowWand::BODY : BehaviourBossGlowWand::FEET;
    m_wandGlow.m_effectName = flies ? nullptr : "FX_Wand_Glow";
    m_feetGlow.Update(BOSS_UPDATE);
    m_wandGlow.Update(BOSS_UPDATE);
    // Reset after use, so a blend set elsewhere lasts for one update and must be set again to
    // persist.
    m_feetGlow.m_blend = 1;
}

void ModeMalgrithVsAldrenPt3::QueueTauntLine()
{
    DialogueController::QueueSimpleDialogue(
        DIALOGUE_COMBAT,
        { .m_events = { AK::SoundEngine::GetIDFromString("PH_Malgrith_Taunt_Aldren") },
          .m_eventCount = 1,
          .m_speaker = m_pContext->m_pBoss->m_handle.m_id },
        0);
}

// He parries what comes near, and is open for a moment afterwards.
void ModeMalgrithVsAldrenPt3::AddDeflection(float priority)
{
    // He begins closed; UpdateDeflection opens him once a parry has run its course.
    SetVulnerable(false);
    m_pContext->m_incomingSpellRadius = 1.5f;
    m_deflectEnd = 0;
    ResetDeflection(DeflectCycles);
    AddBehaviour(&m_deflect, priority, 2,
                 [](const BossContext& context) { return context.IsSpellIncoming(); });
}

void ModeMalgrithVsAldrenPt3::ResetDeflection(int cycles)
{
    // The reset comes first, and the animation and count are then set up for the next parry.
    ResetBehaviour(&m_deflect);
    m_deflect.m_kind = BehaviourBossAnimate::COUNTED;
    m_deflect.m_pAnimation = "Deflect";
    m_deflect.m_cycles = cycles;
}

void ModeMalgrithVsAldrenPt3::UpdateDeflection(int fewer)
{
    // Each update with a spell near moves the end on, so a parry outlasts the last spell by a
    // quarter of a second.
    if (m_pContext->IsSpellIncoming())
        m_deflectEnd = ScaledNow() + DeflectSeconds;
    if (IsBehaviourRunning(&m_deflect))
    {
        SetVulnerable(false);
        if (ScaledNow() <= m_deflectEnd)
            return;
        // The spells have stopped: the parry is armed again with the full count and he is left
        // open until the next one runs.
        ResetDeflection(DeflectCycles);
        m_pContext->BlendToState(BOSS_LAYER_MOTION, "Idle");
        SetVulnerable(true);
    }
    else if (IsBehaviourFinished(&m_deflect))
        ResetDeflection(DeflectCycles - fewer);
}

void ModeMalgrithVsAldrenPt3::SetUpCast(BossSpellUse use, const char* animation, int casts)
{
    // The cast gets the address of m_spells, which Enter has to have read before.
    m_cast.SetUp(use, &m_spells, animation);
    m_cast.m_maxCasts = casts;
}

BossMode* BossModes::MakeMalgrithVsAldrenPt3()
{
    return Make<ModeMalgrithVsAldrenPt3>();
}
