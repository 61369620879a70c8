/*
 * Runs a snake that sways between six places, strikes at the player and can be hit at its head.
 * Each frame the state function chooses a move, and Animate passes it to the animation graph.
 * Animation events report back through flags that the states read: the moment a strike lands, its
 * end, and the span of a get-hit reaction. After the animation has run, the physics body and the
 * glows follow the head bone. Hits lower the health and may lead to the dying state, which asks
 * for removal; Update carries that out last.
 */
#include "Npc/Sessith.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Creature.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <utility>

namespace
{
// Both tables share one index, so "CotRoom" at 2 leads to "cot_room_pose". The first name is null
// because ReadBodyPose never compares index 0, its answer for a text that matches none.
constexpr const char* BodyPoses[] = { nullptr,           "BookshelfRoom",   "CotRoom",
                                      "GloomshardPose1", "GloomshardPose2", "GloomshardPose3" };
constexpr const char* BodyPoseStates[] = { "base_pose",        "bookshelf_room_pose", "cot_room_pose",
                                           "gloomshard_pose1", "gloomshard_pose2",    "gloomshard_pose3" };
static_assert(std::size(BodyPoseStates) == std::size(BodyPoses));
constexpr int PlaceCount = 6;

int ReadBodyPose(const NamedData& node)
{
    int pose = std::size(BodyPoses) - 1;
    while (pose > 0 && !node.StringEquals("LowerBodyPose", BodyPoses[pose]))
        --pose;
    return pose;
}

// Its scales stop most spells.
float GetHarm(const HitMessage& hit)
{
    // A result of 0 makes HandleMessage ignore the hit altogether. A spell that is not listed
    // takes a single point, so a health of 100 lasts for a hundred of them.
    switch (hit.m_spellType)
    {
    case SPELL_TORPEX:
    case SPELL_DISARMIS:
    case SPELL_DOLORIX:
    case SPELL_TARDIVIA:
        return hit.m_bodyDamage;
    case SPELL_PIXLETBANE:
    case SPELL_GLOOM_DUST:
    case SPELL_STRANGULO_GAS:
        return 0;
    default:
        return 1;
    }
}
}

const StateFunction Sessith::States[] = {
    RunState<&Sessith::StateCombat>,
    RunState<&Sessith::StateAmbient>,
    RunState<&Sessith::StateDying>,
};

// ---- Set-up

bool Sessith::Create(const NamedData* node, GDBHandle* out)
{
    Sessith* const self = AllocEntity<Sessith>("Entity:Sessith");
    // Comes before Init, because the body size depends on m_isConjured.
    self->ReadAttributes(*node);
    self->Init(*node,
               { .m_type = NPC_SESSITH,
                 .m_agentRadius = 0.5f,
                 .m_bodySize = self->m_isConjured ? Vec3{ 0.2f, 0.2f, 0.3f } : Vec3{ 0.1f, 0.1f, 0.1f },
                 .m_health = ReadSetting(FindAttributes(*node), "Health", 100),
                 .m_pfnDestroy = Destroy,
                 .m_collisionGroup = COLLISION_GROUP_SESSITH,
                 .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_CREATURE,
                 .m_pSoundKind = "Creature" });
    self->m_pfnOnHit = HandleMessage;
    self->m_bodyPose = ReadBodyPose(*node);
    self->InitHead(*node);
    self->StartStates(States, SESSITH_STATE_COMBAT);
    if (self->m_isConjured)
        self->InitGlows(*node);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    self->m_targetable.m_pfnGetTopPoint = self->m_targetable.m_pfnGetAimPoint = GetHeadPosition;
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Sessith"));
    if (self->m_isConjured)
    {
        self->m_targetable.m_pTransform = &self->m_headMatrix;
        self->m_targetable.m_isTargetable = false;
    }
    return FinishEntity(self, out);
}

void Sessith::ReadAttributes(const NamedData& node)
{
    const NamedData* const set = FindAttributes(node);
    // Without an attribute set it never counts as conjured, whatever its type says.
    m_isConjured = set && node.StringEquals("SessithType", "GloomshardSnake");
    // The clamp keeps both weights in ChooseAction from going negative; the default of 30 gives 70
    // and 30.
    m_attributes = { .m_diesWithoutHealth = set && set->StringEquals("Termination", "ZeroHealth"),
                     .m_attackDamage = ReadSetting(set, "AttackDamage", 10),
                     .m_attackProbability = std::clamp(ReadSetting(set, "AttackProb", 30), 0.0f, 100.0f),
                     .m_swaySeconds = ReadSetting(set, "CombatPosIntStart", 4),
                     .m_swaySecondsRange = ReadSetting(set, "CombatPosIntRange", 3) };
}

void Sessith::InitHead(const NamedData& node)
{
    // Gives GetHeadPosition a sensible answer until the first PostAnimUpdate has read the bone.
    m_headMatrix = m_worldMatrix;
    if (!m_pAnimObj)
        return;
    const char* const name = node.GetText("HeadName");
    m_headBone = m_pAnimObj->GetBoneIndex(name);
    if (m_headBone < 0)
        LogHook("Sessith: unable to find the head bone %s\n", name);
    m_pAnimObj->ForceState(0, "base_pose");
    m_pAnimObj->ForceState(1, "Idle_tc");
    m_pAnimObj->ListenTo("Strike_End", &m_striking, false);
    m_pAnimObj->ListenTo("MeleeAttack_Hit", &m_hitMoment);
    m_pAnimObj->ListenTo("GetHit_Start", &m_getHitActive);
    m_pAnimObj->ListenTo("GetHit_End", &m_getHitActive, false);
}

void Sessith::Destroy(void* data)
{
    Sessith* const self = static_cast<Sessith*>(data);
    for (GameEffect& glow : self->m_glows)
        glow.Term();
    self->Shutdown();
}

// ---- The frame

void Sessith::Update(void* data)
{
    Sessith* const self = static_cast<Sessith*>(data);
    self->FindConjurer();
    self->NPC::Update();
    self->m_states.Update();
    self->Animate();
    // Comes last, since nothing may use the object once it is destroyed. The states have to run
    // before Animate, so that the move shown is the one chosen in this frame.
    if (self->m_removeRequest)
        Destroy(self);
}

void Sessith::Animate()
{
    constexpr const char* Moves[] = { "bTopLeft",      "bTopCenter",   "bTopRight", "bBottomLeft",
                                      "bBottomCenter", "bBottomRight", "bStrike" };
    static_assert(std::size(Moves) == MOVE_COUNT);
    if (!m_pAnimObj)
        return;
    m_pAnimObj->ForceState(-1, BodyPoseStates[m_bodyPose]);
    // The six places come first, so a value of m_place serves directly as a move: 4 raises
    // "bBottomCenter". The strike comes after them.
    m_pAnimObj->SetParamFlag(Moves[m_move]);
    // Taken back as it is read, so the flag is raised for one frame per request.
    if (std::exchange(m_getHitRequest, false))
        m_pAnimObj->SetParamFlag("bGetHit");
    for (const char* layer : { "PoseLayerWeight", "MainLayerWeight" })
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex(layer), 1);
}

// Spells find the body where its head is.
void Sessith::PostAnimUpdate(void* data)
{
    Sessith* const self = static_cast<Sessith*>(data);
    self->UpdateMovement();
    // The bone has its final place only after the animation update. The body is moved from this
    // matrix, so it has to be fetched first.
    self->m_headMatrix = self->GetBoneMatrix(self->m_headBone);
    self->m_pBody->MoveTo(self->m_headMatrix);
    if (!self->m_isConjured)
        return;
    self->PlaceGlows();
    self->PulseGlows();
}

bool Sessith::GetHeadPosition(void* data, Vec3* out)
{
    *out = static_cast<Sessith*>(data)->m_headMatrix.GetTranslation();
    return true;
}

// ---- States

void Sessith::StateCombat(StatePhase phase)
{
    // Entering or leaving ends the running action, so that combat starts with a fresh choice, and
    // forgets a hit moment left over from a strike made in another state.
    if (phase != STATE_UPDATE)
    {
        m_actions.End();
        m_hitMoment = false;
        return;
    }
    // The moment is consumed even by a conjured one, which strikes without doing harm here.
    if (std::exchange(m_hitMoment, false) && !m_isConjured)
        StrikeHero();
    m_secondsToSway -= g_gameClock.m_scaledStepSeconds;
    // With the default settings of 4 and 3, the next change of place comes after 4 to 7 seconds.
    // The same place may be drawn again.
    if (m_secondsToSway < 0)
    {
        m_place = rand() % PlaceCount;
        m_secondsToSway = m_attributes.m_swaySeconds + RandFloat(0, m_attributes.m_swaySecondsRange);
    }
    if (m_actions.IsOver())
        ChooseAction();
    UpdateAction();
}

void Sessith::ChooseAction()
{
    const float chance = m_attributes.m_attackProbability;
    const int action = PickWeighted(std::array{ 100 - chance, chance });
    // Without an animation there is no "Strike_End" to wait for, so m_striking stays false and
    // UpdateAction ends the strike in the same frame.
    m_striking = action == ACTION_STRIKE && m_pAnimObj;
    // A strike has no time limit because the animation event ends it; the other action lasts 2 to
    // 3 seconds.
    m_actions.Start(action, action == ACTION_STRIKE ? ActionClock::Endless : RandFloat(2, 3));
}

void Sessith::UpdateAction()
{
    m_move = m_actions.m_action == ACTION_STRIKE ? static_cast<int>(MOVE_STRIKE) : m_place;
    if (m_actions.m_action == ACTION_STRIKE && !m_striking)
        m_actions.End();
}

void Sessith::StrikeHero() const
{
    // There may be no player at the moment the strike lands.
    if (const Player* const hero = PlayerMgr::GetCurrentPlayer())
        SendMeleeHit(hero->m_handle, m_attributes.m_attackDamage, 0, m_category);
}

void Sessith::StateAmbient(StatePhase)
{
    m_move = m_place;
    if (!m_actions.IsOver())
        return;
    // The action serves only as a timer here: every 5 to 8 seconds one strike is shown, and no hit
    // is sent.
    m_actions.Start(ACTION_STRIKE, RandFloat(5, 8));
    // Lasts for one frame, as the next call sets the move back to the place, which by then is the
    // new one.
    m_move = MOVE_STRIKE;
    m_place = rand() % PlaceCount;
}

// It is hidden at once, and gone when its glows have faded.
void Sessith::StateDying(StatePhase phase)
{
    constexpr float LongestFade = 5;
    if (phase == STATE_ENTER)
    {
        ForEachModel([](RenderMgrModel& model) { model.m_visible = false; });
        for (GameEffect& glow : m_glows)
            glow.Stop(true);
    }
    // The time limit keeps a glow that does not stop playing from holding the entity for ever:
    // after 5 seconds in this state it goes anyway.
    const bool glows = std::ranges::any_of(m_glows, &GameEffect::IsPlaying) &&
                       g_gameClock.m_totalSeconds - m_states.m_changeTime < LongestFade;
    // Entering the state never asks for removal, so the glows are first looked at on an update.
    m_removeRequest = phase == STATE_UPDATE && !glows;
}

// ---- Hits

void Sessith::HandleMessage(NPC* npc, HitMessage* hit)
{
    Sessith* const self = static_cast<Sessith*>(npc);
    const float harm = GetHarm(*hit);
    const bool byItsConjurer = self->m_isConjured && hit->m_senderType == NPC_GLOOMSHARD;
    if (harm <= 0 || byItsConjurer || self->GetState() == SESSITH_STATE_DYING)
        return;
    self->m_health = std::max(self->m_health - harm, 0.0f);
    // One that does not die without health stays at 0 and can be hit again, so the flag keeps the
    // death effect and the award to a single time.
    if (self->m_health <= 0 && !std::exchange(self->m_killReported, true))
    {
        CreateEntityFromNode(self->m_pDeathEffect, self->m_headMatrix, nullptr);
        self->AwardKill(*hit, 0);
        if (self->m_attributes.m_diesWithoutHealth)
            self->m_states.SetState(SESSITH_STATE_DYING);
    }
    // The request covers the time until Animate has passed it on, and the active flag the reaction
    // itself, so hits in quick succession do not restart it.
    if (!self->m_getHitRequest && !self->m_getHitActive)
    {
        self->m_getHitRequest = true;
        // With the timer at 0, the next combat update in which time passes picks a new place, so
        // it sways away from the hit.
        self->m_secondsToSway = 0;
    }
}
