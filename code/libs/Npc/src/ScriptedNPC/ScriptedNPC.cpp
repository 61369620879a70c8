/*
 * Drives a soldier through steps read from level data. Start takes a share in the sequence table
 * and enters step 0. Each frame the ordinary soldier update runs first, then the sensors, then
 * UpdateSequence, which asks whether a sensor or the step's own exit condition calls for a
 * reaction. PerformAction carries that reaction out, usually through EnterStep, which turns the
 * new step into a request or changes a setting. Targets chosen by steps outlive them, because
 * later steps compare against the same score and count.
 */
#include "ScriptedNPC.h"

#include "BossBattles/FlitstrideLocations.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/DialogueController.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "Spells/HitMessage.h"

#include <utility>

namespace
{
// False, and the outputs untouched, for "None" and what has gone.
bool FindPlace(const NameKey& name, Vec3* position, GDBHandle* entity)
{
    if (name.IsNone() || !FindEntityHandle(entity, name.GetText()))
        return false;
    *position = GameDB::GetEntry(entity)->m_transform.GetTranslation();
    return true;
}
}

// ---- He is made, started and ended

bool Grimcloak2::CreateScripted(const NamedData* node, GDBHandle* out)
{
    ScriptedNPC* const self = AllocEntity<ScriptedNPC>("Entity:ScriptedNPC");
    self->Construct(*node, ScriptedNPC::Destroy);
    ++g_scriptedNpcCount;
    self->SetType(GC2_TYPE_SCRIPTED);
    self->m_noTether = true;
    self->m_targetable.m_isTargetable = false;
    self->m_pfnOnHit = ScriptedNPC::OnHit;
    self->m_startSequence = node->GetText("StartSequence");
    self->m_sensors.Init(self->m_handle);

    // Update calls the saved function every frame, so the soldier's own behaviour goes on beneath
    // the sequence. This has to follow Construct, or there would be no soldier update to save.
    self->m_pfnUpdateSoldier = std::exchange(self->m_callbacks.m_pfnUpdate, ScriptedNPC::Update);
    // The locators of his sequence may come after him.
    self->m_callbacks.m_pfnPostLoad = [](void* npc) { static_cast<ScriptedNPC*>(npc)->Start(true); };
    return FinishEntity(self, out);
}

void ScriptedNPC::Start(bool isLoading)
{
    // Both the post-load callback and every Update come here; the first call wins, so the
    // sequences are acquired once for each Release.
    if (std::exchange(m_isStarted, true))
        return;
    SequenceManager::Acquire(isLoading);
    SetSequence(m_startSequence);
    EnterStep(0);
}

void ScriptedNPC::Destroy(void* npc)
{
    ScriptedNPC* const self = static_cast<ScriptedNPC*>(npc);
    // One who is destroyed before he started holds no share, and releasing it anyway would upset
    // the user count.
    if (self->m_isStarted)
        SequenceManager::Release();
    --g_scriptedNpcCount;
    self->Shutdown();
}

void ScriptedNPC::Update(void* npc)
{
    ScriptedNPC* const self = static_cast<ScriptedNPC*>(npc);
    // Nothing may touch him after Destroy, so the frame ends here.
    if (self->m_deletePending)
        return Destroy(self);
    self->Start(false); // when he was made later than the location
    self->m_pfnUpdateSoldier(self);
    self->m_sensors.Update();
    self->UpdateSequence();
}

void ScriptedNPC::OnHit(NPC* npc, HitMessage* hit)
{
    ScriptedNPC& self = *static_cast<ScriptedNPC*>(npc);
    switch (self.GetState())
    {
    case GC2_STATE_DEAD:
    case GC2_STATE_PETRIFIED:
    case GC2_STATE_DISFLITSTRIDE:
    case GC2_STATE_PRE_FLITSTRIDE:
    case GC2_STATE_FLITSTRIDE:
        return;
    default:
        break;
    }
    if (self.m_actions.m_current == GC2_ACTION_HOPFLITSTRIDE_TO_COVER || hit->m_senderSide == self.m_category)
        return;
    self.m_hit.m_direction = hit->m_impulse;
    self.m_hit.m_thisFrame = true;
    self.m_movement.PlayHitReaction(
        HitReaction::Small,
        static_cast<std::int32_t>(GetDirectionQuadrant(hit->m_impulse, self.m_worldMatrix)), false);
    DialogueController::PlayReactionLine("SML", &self.m_handle);
}

// ---- His sequence

// One that does not exist leaves him at what he does, and without his senses.
void ScriptedNPC::SetSequence(const NameKey& name)
{
    const StateSequence* const sequence = SequenceManager::FindSequence(name);
    if (!sequence)
        return m_sensors.DisableAll();
    // Setting the sequence he already has does not bind the sensors again.
    if (std::exchange(m_pSequence, sequence) != sequence)
        sequence->BindSensors(&m_sensors);
}

void ScriptedNPC::EnterStep(int index)
{
    m_stepIndex = index;
    // Without a sequence m_pStep stays null, and UpdateSequence then does nothing.
    if (!m_pSequence)
        return;
    m_pStep = &m_pSequence->GetStep(index);
    // With bounds of 2 and 5 the step ends between 2 and 5 seconds from now. Only the timed exit
    // conditions read this value.
    m_stepEnd = ScaledNow() + RandFloat(m_pStep->m_minSeconds, m_pStep->m_maxSeconds);
    const NameKey& name = m_pStep->m_name;
    Vec3 position;
    GDBHandle locator;
    switch (m_pStep->m_kind)
    {
    case SequenceStateKind::None:
    case SequenceStateKind::Idle:
        RequestIdle();
        break;
    case SequenceStateKind::PlayAnimation:
        RequestPlayAnimation(name, m_pStep->m_flag);
        break;
    case SequenceStateKind::PlayTimeline:
        RequestPlayTimeline(name);
        break;
    case SequenceStateKind::FlitstrideToSpecificLocation:
        // When the locator is gone no request is made, so a step with exit condition None ends as
        // soon as he is not busy.
        if (FindPlace(name, &position, &locator))
            RequestFlitstrideToLocation(position);
        break;
    case SequenceStateKind::FlitstrideToLocationInGroup:
        if (const FlitstrideLocationGroup* const group = FlitstrideLocationGroup::Find(name))
            RequestFlitstrideToLocation(group->GetRandomPosition());
        break;
    case SequenceStateKind::MoveToLocation:
        if (FindPlace(name, &position, &locator))
            RequestMoveToPos(position);
        break;
    case SequenceStateKind::CastSpell:
        RequestCastSpell(m_pStep->m_spell);
        break;
    case SequenceStateKind::Aegisca:
        RequestAegisca();
        break;
    case SequenceStateKind::SetTarget:
        // The first candidate is always taken and starts the count and the score afresh for the
        // alternatives that follow.
        m_candidateCount = 1;
        m_bestScore = GetTargetScore(name);
        ChooseTarget(name);
        break;
    case SequenceStateKind::SetAlternativeTarget:
        // Each candidate ends up equally likely. With three, the second replaces the first by 1/2
        // and the third replaces the holder by 1/3, so the first survives with 1/2 * 2/3 = 1/3.
        if (RandChance(1.0f / static_cast<float>(++m_candidateCount)))
            ChooseTarget(name);
        break;
    case SequenceStateKind::SetNearestTarget:
        // A target 4 units away scores 0.25 and beats one at 10 units with 0.1. On a tie the later
        // one wins, even when both score 0.
        if (const float score = GetTargetScore(name); score >= m_bestScore)
        {
            m_bestScore = score;
            ChooseTarget(name);
        }
        break;
    case SequenceStateKind::SetTurnRate:
        m_movement.m_turnRate = m_pStep->m_turnRate;
        break;
    case SequenceStateKind::AllowIdleAegiscaTurn:
        m_movement.m_autoFacing = m_pStep->m_flag;
        break;
    }
}

bool ScriptedNPC::PerformAction(const SequenceReaction& reaction)
{
    switch (reaction.m_action)
    {
    case SequenceAction::Next:
        // The old request is cleared before the new step is entered; the other way round would
        // wipe out what that step has just asked for.
        ClearScriptedRequest();
        EnterStep(m_stepIndex + 1);
        return true;
    case SequenceAction::Goto:
        ClearScriptedRequest();
        EnterStep(reaction.m_step);
        return true;
    case SequenceAction::GotoSequence:
        // The sequence is not restarted from within itself. The false result also keeps the sensor
        // from being marked as current.
        if (m_pSequence->m_name == reaction.m_sequence)
            return false;
        ClearScriptedRequest();
        SetSequence(reaction.m_sequence);
        EnterStep(0);
        return true;
    case SequenceAction::EndSequence:
        m_sensors.ClearCurrentMarks();
        return true;
    }
    return false; // level data knows a word that is none of these
}

void ScriptedNPC::UpdateSequence()
{
    if (!m_pStep)
        return;
    // The spell is meant for the chosen target, so when he senses another one the step is left at
    // once, whatever its exit condition says.
    if (m_pStep->m_kind == SequenceStateKind::CastSpell && m_sensed.m_handle.m_id != m_chosenTarget.m_id)
    {
        PerformAction(m_pStep->m_reaction);
        return;
    }
    ScriptSensors::Trigger trigger;
    // A sensor that is already current has had its reaction; without this test it would repeat it
    // every frame while it triggers.
    if (m_sensors.ChooseBest(&trigger) && !trigger.m_isCurrent)
    {
        ScriptSensors::Sensor* const sensor = m_sensors.FindSensor(trigger.m_name);
        const auto* const reaction = static_cast<const SequenceReaction*>(sensor->m_pUserValue);
        if (reaction && PerformAction(*reaction))
        {
            // The marks are cleared first, so that this sensor alone is left as the current one.
            m_sensors.ClearCurrentMarks();
            sensor->m_isCurrent = true;
        }
    }
    // This judges the step in force now, which may be the one that a sensor has just entered.
    if (HasStepEnded())
        PerformAction(m_pStep->m_reaction);
}

bool ScriptedNPC::HasStepEnded() const
{
    switch (m_pStep->m_exit)
    {
    case SequenceExitCondition::None:
        return !IsScriptedRequestBusy();
    case SequenceExitCondition::Time:
    case SequenceExitCondition::RandomTime:
        return ScaledNow() > m_stepEnd;
    // Never and Event are not ended here; a sensor's reaction can still leave such a step.
    default:
        return false;
    }
}

void ScriptedNPC::ChooseTarget(const NameKey& name)
{
    Vec3 position;
    // Emptied first, so that "None" or a missing entity drops the earlier target instead of
    // keeping it.
    m_chosenTarget = {};
    FindPlace(name, &position, &m_chosenTarget);
    SetForcedTarget(&m_chosenTarget);
}

// The nearer, the better; 0 for one that he cannot see.
float ScriptedNPC::GetTargetScore(const NameKey& name) const
{
    constexpr Vec3 ToEye = { 0, 1.5f, 0 };
    Vec3 position;
    GDBHandle target;
    // A target at his very position would make the division below divide by zero.
    if (!FindPlace(name, &position, &target) || position == GetPosition())
        return 0;
    const bool isVisible = TargetMgr::HasLineOfSight(GetPosition() + ToEye, position + ToEye, GetCell(),
                                                     TargetMgr::FindTarget(&target));
    return isVisible ? 1 / Distance(position, GetPosition()) : 0;
}
