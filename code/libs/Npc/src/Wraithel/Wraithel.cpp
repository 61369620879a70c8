/*
 * Builds a flying creature from its level data, hooks it into the per-frame callbacks and takes
 * its hits. Update senses, runs the state functions, then the animation and the flight, while
 * Think stores the answers of the two spot selectors for those states to read. PostAnimUpdate
 * keeps the head position that the kiss is placed by. A state asks for removal through
 * m_removeRequest, which Update answers with Destroy.
 */
#include "Npc/Wraithel.h"

#include "AI/AIGeometry.h"
#include "AI/SensorInputMgr.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <iterator>

namespace
{
// OnHit ignores a hit that comes exactly this long after the last one; it has to come later.
constexpr float SecondsBetweenHits = 3;
}

bool Wraithel::Create(const NamedData* node, GDBHandle* out)
{
    // Destroy does not count down, so a number is not given twice; DebugDraw prints it to tell the
    // creatures apart.
    static std::int32_t s_count;
    Wraithel* const self = AllocEntity<Wraithel>("Entity:Wraithel");
    self->m_index = s_count++;
    // Has to come before InitSelectors and the appear effect, since both take their values from
    // m_attributes.
    self->ReadAttributes(*node);
    const NamedData* const attributes = FindAttributes(*node);
    self->Init(*node, { .m_type = NPC_WRAITHEL,
                        .m_agentRadius = 0.75f,
                        .m_bodySize = { 0.75f, 0.5f, 0.75f },
                        .m_health = ReadSetting(attributes, "Health", 100),
                        .m_pfnDestination = RouteDestination,
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_NPC,
                        .m_collisionMask = COLLISION_NOT_WALL | COLLISION_CREATURE,
                        .m_pSoundKind = "Creature",
                        .m_pfnMove = [](NPC* npc)
                        { static_cast<Wraithel*>(npc)->m_anim.Turn(&npc->m_worldMatrix); } });
    self->m_pathTurnsBody = false; // it banks into the bends
    self->m_fliesOneWayPathOnce = true;
    self->m_pfnOnHit = OnHit;
    // One whole interval before zero, so that the first hit counts as soon as the game clock has
    // passed 0.
    self->m_lastHitTime = -SecondsBetweenHits;
    self->StartStates(States, WRAITHEL_STATE_IDLE);
    self->InitFlying(*node, ReadSetting(attributes, "AcquireTargetDist", 50),
                     ReadSetting(attributes, "KeepTargetDist", 75));
    self->InitSelectors();

    self->m_anim.Init(self->m_pAnimObj);
    self->m_anim.m_facing = self->GetForward();
    self->m_headPosition = self->GetPosition();
    // The figure may be missing; the index is then -1, and PostAnimUpdate passes that on to
    // GetBoneMatrix.
    self->m_headBone = self->m_pAnimObj ? self->m_pAnimObj->GetBoneIndex("Head") : -1;

    self->m_kissEffect.InitFromNode(MatrixIdentity, LevelMgr::FindActiveNamedData("VFX_Wraithel_Kiss"));
    CreateEntityFromNode(self->m_attributes.m_pAppearEffect, self->m_worldMatrix, &self->m_effectEntity);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    self->m_friend.m_pfnThink = Think;
    self->RegisterFriend([](void* data, bool)
                         { return static_cast<Wraithel*>(data)->GetState() != WRAITHEL_STATE_IDLE; },
                         GetTarget);
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Wraithel"));
    // This callback says yes in the combat state alone, so also no during a kiss, while the one
    // for RegisterFriend says yes in each state but idle.
    self->RegisterSquadMember(0.75f, GetTarget,
                              [](void* data)
                              { return static_cast<Wraithel*>(data)->GetState() == WRAITHEL_STATE_COMBAT; });
    return FinishEntity(self, out);
}

void Wraithel::ReadAttributes(const NamedData& node)
{
    const NamedData* const set = FindAttributes(node);
    // ChooseAction uses the chance and 100 minus the chance as weights, and the clamp keeps both
    // from falling below 0. A chance of 130 becomes 100 and leaves a weight of 0 for waiting.
    m_attributes = {
        .m_attackDamage = ReadSetting(set, "AttackDamage", 10),
        .m_chanceOfAttack = std::clamp(ReadSetting(set, "ChanceOfAttack", 20), 0.0f, 100.0f),
        .m_minWaitDistance = std::clamp(ReadSetting(set, "MinWaitDistance", 4), 0.0f, 10.0f),
        .m_xpKill = ReadSetting(set, "XpKill", 10),
        .m_pGetHitEffect = LevelMgr::FindActiveNamedData("VFX_Wraithel_GetHit"),
        .m_pAppearEffect = LevelMgr::FindActiveNamedData("VFX_Wraithel_Appear"),
    };
}

void Wraithel::InitSelectors()
{
    // The waiting ring reaches from the minimum to twice that: 4 to 8 by default. UpdateWait
    // compares with the outer edge too.
    m_waitSettings = { .m_minDistance = m_attributes.m_minWaitDistance,
                       .m_maxDistance = 2 * m_attributes.m_minWaitDistance,
                       .m_rechooseEnabled = true,
                       .m_rechooseBase = 1,
                       .m_rechooseRange = 2,
                       .m_maxCandidates = 10,
                       .m_minOwnerDistance = 0.75f,
                       .m_pTether = &m_tether };
    // The selector gets the address of these settings, and StateSmallKiss changes rechoosing,
    // candidates and owner distance in place while the game runs.
    m_attackSettings = { .m_minDistance = 2,
                         .m_maxDistance = 3.75f,
                         .m_rechooseBase = 0.5f,
                         .m_rechooseRange = 0.5f,
                         .m_pTether = &m_tether };
    m_waitSelector.Init(&m_agent, &m_waitSettings, m_handle, { 10, 10, 0, 1, 1, 1, 2.5f });
    m_attackSelector.Init(&m_agent, &m_attackSettings, m_handle, { 10, 10, 0, 1, 0.75f, 0.75f, 2.5f });
}

// What this class holds goes first, then Shutdown ends the common part. Update calls this as its
// last step, so that it does not touch the creature afterwards.
void Wraithel::Destroy(void* data)
{
    Wraithel* const self = static_cast<Wraithel*>(data);
    self->m_kissEffect.Term();
    self->m_waitSelector.Release();
    self->m_attackSelector.Release();
    SensorInputMgr::DestroyVisualInput(&self->m_kissInput);
    self->Shutdown();
}

void Wraithel::Update(void* data)
{
    Wraithel* const self = static_cast<Wraithel*>(data);
    self->Sense({ &self->m_waitSettings, &self->m_attackSettings });
    // The appear effect and the effect of a hit share this one handle, so the body carries along
    // whichever was stored last.
    SetGameEffectTransform(self->m_effectEntity, self->m_worldMatrix);
    self->m_states.Update();
    // After the states and before the flight: a request or a speed that a state has just set takes
    // effect in the same frame. In knockback the flight does not move the body at all.
    self->m_anim.Update(self->m_worldMatrix);
    if (self->GetState() != WRAITHEL_STATE_KNOCKBACK)
        self->m_flight.Move(self);
    if (self->m_removeRequest)
        Destroy(self);
}

// The results stay in members until the next call. UpdateWait and UpdateAttack compare them, and
// StartAction and StartAttack hand their addresses to PlanToSpot.
void Wraithel::Think(void* data)
{
    Wraithel* const self = static_cast<Wraithel*>(data);
    self->m_waitResult = self->m_waitSelector.Update(self->GetCell());
    self->m_attackResult = self->m_attackSelector.Update(self->GetCell());
}

// RefreshKissInput and PlaceKissEffect run earlier in the frame, within Update, and so work with
// the head position from the previous call.
void Wraithel::PostAnimUpdate(void* data)
{
    Wraithel* const self = static_cast<Wraithel*>(data);
    self->UpdateMovement();
    self->m_headPosition = self->GetBoneMatrix(self->m_headBone).GetTranslation();
}

// A hit counts only if it is SPELL_WARDLIGHT, the creature is alive and not in knockback, and the
// pause is over. A hit that is turned down does not restart the pause.
void Wraithel::OnHit(NPC* npc, HitMessage* hit)
{
    Wraithel* const self = static_cast<Wraithel*>(npc);
    const float now = g_gameClock.m_totalSeconds;
    if (hit->m_spellType != SPELL_WARDLIGHT || self->GetState() == WRAITHEL_STATE_KNOCKBACK ||
        self->m_health <= 0 || now - self->m_lastHitTime <= SecondsBetweenHits)
        return;
    self->m_lastHitTime = now;

    const Vec3 towardsSender = hit->m_senderPosition - self->GetPosition();
    // A sender at the very same spot gives no direction to normalize, so the creature keeps its
    // own.
    self->m_anim.m_facing = towardsSender.IsZero() ? self->GetForward() : towardsSender.Normalized();
    TurnMatrixTowards(self->m_anim.m_facing, &self->m_worldMatrix, 360, 360, nullptr, nullptr, 1);

    self->m_health = std::max(self->m_health - hit->m_bodyDamage, 0.0f);
    CreateEntityFromNode(self->m_attributes.m_pGetHitEffect, self->m_worldMatrix, &self->m_effectEntity);
    // The kill is awarded once, because the health test above turns down hits on a creature at 0.
    // A survivor goes back to combat and waits first, unless it is idle with its exit path
    // started.
    if (self->m_health <= 0)
    {
        self->AwardKill(*hit, static_cast<int>(self->m_attributes.m_xpKill));
        self->m_states.SetState(WRAITHEL_STATE_RETREAT_AND_DIE);
    }
    else if (self->GetState() != WRAITHEL_STATE_IDLE || !self->m_exitPathStarted)
        self->FightAgain(WRAITHEL_ACTION_WAIT);
}

// Leaves without a defeat: health stays as it is and no kill is awarded. The effect gets no
// handle, so Update does not move it along.
void Wraithel::Retreat()
{
    CreateEntityFromNode(m_attributes.m_pGetHitEffect, m_worldMatrix, nullptr);
    m_states.SetState(WRAITHEL_STATE_RETREAT_AND_DIE);
}

void Wraithel::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "COMBAT", "KNOCKBACK", "RETREAT_AND_DIE", "SMALL_KISS" };
    // Checks the number of names only; their order has to be kept in step with the enum by hand.
    static_assert(std::size(StateNames) == WRAITHEL_STATE_COUNT);
    constexpr const char* ActionNames[] = { "IDLE", "WAIT", "MOVE_TO_ATTACK" };
    static_assert(std::size(ActionNames) == WRAITHEL_ACTION_COUNT);
    constexpr const char* AnimNames[] = { "IDLE", "FLYING", "STRAFING" };
    static_assert(std::size(AnimNames) == WraithelAnim::ActionCount);
    Wraithel* const self = static_cast<Wraithel*>(data);
    if (!self->DrawDebugViews(self->m_index, { &self->m_waitSelector, &self->m_attackSelector }))
        return;
    int line = 0;
    self->PrintDebugLine(&line, "%d State: %s", self->m_index, StateNames[self->GetState()]);
    self->PrintDebugLine(&line, "WRAITHEL_ACTION_%s", ActionNames[self->m_actions.m_action]);
    self->PrintDebugLine(&line, "Movetree: WL_MOVETREE_ACTION_%s", AnimNames[self->m_anim.GetAction()]);
    self->PrintDebugLine(&line, self->m_anim.IsKnockedBack() ? "Doing knockback!" : "Not doing knockback.");
    self->PrintDebugLine(&line, "Health: %2.2f", self->m_health);
    self->PrintDebugLine(&line, "Speed: %2.2f Acc: %2.2f", self->m_flight.m_speed,
                         self->m_flight.m_acceleration);
}
