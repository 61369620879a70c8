/*
 * Runs a small flying enemy from its set-up to its removal. Each update senses targets, times the
 * pixletbane effect, picks a tether and runs the current state, then updates the animation and the
 * flight. Idle and combat lead to each other as a target enters or leaves the tether, and a stun
 * ends in combat. Hits drain health until the dead state, which hurts those nearby and asks for
 * removal. Update carries out that request as its last step.
 */
#include "Npc/Pixlet.h"

#include "AI/Squad.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr float TurnRate = 720;
constexpr float PixletbaneSeconds = 10;
constexpr float DeathRadius = 2;

void ShowEffect(const char* effect, const Matrix44& place)
{
    CreateEntityFromNode(LevelMgr::FindActiveNamedData(effect), place, nullptr);
}
}

// Listed in the same order as the state names in DebugDraw, which are looked up by state number.
const StateFunction Pixlet::States[] = {
    RunState<&Pixlet::StateIdle>,
    RunState<&Pixlet::StateCombat>,
    RunState<&Pixlet::StateStunned>,
    RunState<&Pixlet::StateDead>,
};

// ---- Set-up

bool Pixlet::Create(const NamedData* node, GDBHandle* out)
{
    static std::int32_t s_count;
    Pixlet* const self = AllocEntity<Pixlet>("Entity:Pixlet");
    self->m_index = s_count++;
    self->ReadAttributes(*node);
    const NamedData* const attributes = FindAttributes(*node);
    self->Init(*node, { .m_type = NPC_PIXLET,
                        .m_agentRadius = 0.25f,
                        .m_bodySize = { 0.2f, 0.2f, 0.2f },
                        .m_health = ReadSetting(attributes, "Health", 20),
                        .m_pfnDestination = GetMoveDestination,
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_PIXLET,
                        .m_collisionMask = COLLISION_NOT_WALL | COLLISION_CREATURE | COLLISION_NO_SPELLS,
                        .m_pSoundKind = "Creature",
                        .m_pfnMove = [](NPC* npc)
                        { static_cast<Pixlet*>(npc)->m_anim.Turn(&npc->m_worldMatrix); } });
    // The move callback turns the body through m_anim, so the path must leave its rotation alone.
    self->m_pathTurnsBody = false;
    self->m_pfnOnHit = OnMessage;
    self->StartStates(States, PIXLET_STATE_IDLE);
    self->InitFlying(*node, ReadSetting(attributes, "AcquireTargetDist", 50),
                     ReadSetting(attributes, "KeepTargetDist", 75));
    self->m_sensor.m_useLineOfSight = true;
    self->InitSelector();
    self->m_anim.Init(self->m_pAnimObj);
    self->CreateHitVolume();

    self->m_getHitEffect.InitFromNode(self->m_worldMatrix,
                                      LevelMgr::FindActiveNamedData("VFX_Pixlet_GetHit"));
    self->m_idleEffect.InitFromNode(self->m_worldMatrix, LevelMgr::FindActiveNamedData("VFX_Pixlet_Idle"));
    // Both effects are made in advance and held stopped; StateIdle starts the idle one and
    // StartPixletbane the other.
    self->m_getHitEffect.Stop(true);
    self->m_idleEffect.Stop(true);
    ShowEffect("VFX_Pixlet_Emerge", self->m_worldMatrix);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    self->m_friend.m_pfnThink = Think;
    // A stunned Pixlet still passes the first callback's test, but the second gives out a target
    // in combat only.
    self->RegisterFriend(
        [](void* data, bool)
        {
            const PIXLET_STATE state = static_cast<Pixlet*>(data)->GetState();
            return state == PIXLET_STATE_COMBAT || state == PIXLET_STATE_STUNNED;
        },
        [](void* data, GDBHandle* out)
        { return static_cast<Pixlet*>(data)->GetState() == PIXLET_STATE_COMBAT && GetTarget(data, out); });
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Pixlet"));
    self->m_targetable.m_isTargetable = std::strcmp(node->GetText("Targetable", "FALSE"), "FALSE") != 0;
    self->RegisterSquadMember(0.5f, GetTarget, nullptr);
    return FinishEntity(self, out);
}

void Pixlet::ReadAttributes(const NamedData& node)
{
    const NamedData* const set = FindAttributes(node);
    // The chance is held within 0 to 100 because ChooseAction compares it with a roll of 0 to 99:
    // at 0 the roll never succeeds, at 100 it always does.
    m_attributes = { .m_attackDamage = ReadSetting(set, "AttackDamage", 10),
                     .m_deathDamage = ReadSetting(set, "DeathDamage", 20),
                     .m_chanceOfAttack = std::clamp(ReadSetting(set, "ChanceOfAttack", 20), 0.0f, 100.0f),
                     .m_xpKill = ReadSetting(set, "XpKill", 5) };
}

void Pixlet::InitSelector()
{
    // This tether is the starting choice; ChooseTether renews it on each update while the Pixlet
    // is in a squad.
    m_selectorSettings = { .m_minDistance = 2,
                           .m_maxDistance = 3.5f,
                           .m_rechooseEnabled = true,
                           .m_rechooseBase = 0.5f,
                           .m_rechooseRange = 3,
                           .m_maxCandidates = 3,
                           .m_minOwnerDistance = 0.15f,
                           .m_pTether = &m_tether,
                           .m_behindCheck = true };
    m_selector.Init(&m_agent, &m_selectorSettings, m_handle, { 5, 5, 1, 3, 0.5f, 0.75f, 1 });
    m_selector.m_pOwnerTransform = &m_worldMatrix;
}

// Spells find this one, everything else the body.
void Pixlet::CreateHitVolume()
{
    m_pHitVolume = PhysicsMgr::CreateBVHObj("PixletHitVolume", false);
    // Bears the Pixlet's own handle, so whatever finds the volume is led to the Pixlet.
    m_pHitVolume->m_owner = m_handle;
    m_pHitVolume->m_collisionGroup = COLLISION_GROUP_PIXLET;
    m_pHitVolume->m_collisionMask = COLLISION_NOT_WALL;
    m_pHitVolume->m_simulationEnabled = false; // it lies within the body, and would push it
    m_pHitVolume->SetMass(BVHObj::InfiniteMass);
    // The shape is given the address of the half extents, which PlaceHitVolume fills in next and
    // writes again after each animation update.
    m_pHitVolume->SetShape(PRIM_BOX, &m_hitHalfExtents.x);
    PlaceHitVolume();
}

// Pixletbane makes the Pixlet easier to hit: the box grows from 0.15 to 0.4 across. It is raised
// by its half size, so its bottom stays at the Pixlet's position whichever size is in use.
void Pixlet::PlaceHitVolume()
{
    const float size = m_pixletbaneActive ? 0.2f : 0.075f;
    m_hitHalfExtents = { size, size, size };
    // The extents have just been written, so the radius must be worked out again to match them.
    m_pHitVolume->ComputeBoundingRadius();
    Matrix44 place = m_worldMatrix;
    place.SetTranslation(GetPosition() + WorldUp * size);
    m_pHitVolume->MoveTo(place);
}

// The Pixlet's own parts are released first, while the object they belong to is still whole;
// Shutdown comes last.
void Pixlet::Destroy(void* data)
{
    Pixlet* const self = static_cast<Pixlet*>(data);
    PhysicsMgr::DestroyBVHObj(self->m_pHitVolume);
    self->m_getHitEffect.Term();
    self->m_idleEffect.Term();
    self->m_selector.Release();
    self->Shutdown();
}

// ---- The frame

void Pixlet::Update(void* data)
{
    Pixlet* const self = static_cast<Pixlet*>(data);
    // Sensing comes first so that the tether choice and the states work with this frame's target.
    self->Sense({ &self->m_selectorSettings });
    self->UpdatePixletbane();
    self->ChooseTether();
    self->m_states.Update();
    self->m_anim.Update(self->m_worldMatrix);
    // A stunned Pixlet is not moved by its flight.
    if (self->GetState() != PIXLET_STATE_STUNNED)
        self->m_flight.Move(self);
    // The states only ask for removal; destroying the Pixlet here, after everything else, means no
    // step of the update runs on a dead object.
    if (self->m_removeRequest)
        Destroy(self);
}

// One who leads a squad's attack may leave its region.
void Pixlet::ChooseTether()
{
    // Outside a squad the selector keeps the tether it already has.
    if (!m_pSquad)
        return;
    const SquadMember* const member = m_pSquad->FindMember(&m_handle);
    const bool isFree = member && member->m_offensive && m_pSquad->m_type == SquadType::HoldAndAttack;
    // A null tether frees only the choice of spots. StateCombat still tests the target against
    // m_tether, so the fight ends when the target leaves the region.
    m_selectorSettings.m_pTether = isFree ? nullptr : &m_tether;
}

void Pixlet::Think(void* data)
{
    Pixlet* const self = static_cast<Pixlet*>(data);
    // The result is stored for the combat actions, which read it to learn whether a spot is to be
    // had or kept.
    self->m_selectorResult = self->m_selector.Update(self->GetCell());
}

void Pixlet::PostAnimUpdate(void* data)
{
    Pixlet* const self = static_cast<Pixlet*>(data);
    self->UpdateMovement();
    // Placed after the movement, so that the volume matches where the body has ended up in this
    // frame.
    self->PlaceHitVolume();
}

// Only a running wait action steers by the planned route; in all other cases the default
// destination applies.
bool Pixlet::GetMoveDestination(void* data, Vec3* out)
{
    const ActionClock& actions = static_cast<Pixlet*>(data)->m_actions;
    const bool fliesToSpot = actions.m_running && actions.m_action == PIXLET_ACTION_WAIT;
    return fliesToSpot ? RouteDestination(data, out) : DefaultMoveDestination(data, out);
}

// ---- States

void Pixlet::StateIdle(StatePhase phase)
{
    if (phase == STATE_UPDATE)
    {
        m_idleEffect.SetPosition(GetPosition());
        // Combat gives up a target outside the tether, so idle must not accept one there, or the
        // two states would alternate.
        const bool seesEnemy = HasTarget() && m_tether.ContainsPoint(m_currentTarget.m_position);
        if (FlyUntilFight(seesEnemy, 20, 2.5f))
            m_states.SetState(PIXLET_STATE_COMBAT);
        // Without a path it faces the way it already does, which amounts to no turn.
        m_anim.m_facing = m_followingPath ? GetPathFacing() : GetForward();
        return;
    }
    // Entering and leaving share the lines below. Entering switches body collision off and the
    // idle effect on, and leaving reverses both.
    const bool begins = phase == STATE_ENTER;
    StartIdle();
    StopFollowingPath();
    SetBodyCollision(!begins);
    m_anim.m_action = PixletAnim::Idle;
    m_anim.m_turnRate = TurnRate;
    if (begins)
        m_idleEffect.Start();
    else
        m_idleEffect.Stop(true);
}

void Pixlet::StateCombat(StatePhase phase)
{
    // Entering and leaving both clear up, so no route or attacker's place in the squad outlasts
    // the fight.
    if (phase != STATE_UPDATE)
        return EndAllActions();
    if (m_currentTarget.m_mode == TrackMode::None || !m_tether.ContainsPoint(m_currentTarget.m_position))
        return m_states.SetState(PIXLET_STATE_IDLE);
    // A queued action goes first; a fresh choice is made only if there is none or it cannot start.
    if (m_actions.IsOver())
        if (const int queued = m_actions.TakeQueued(); queued == ActionClock::None || !StartAction(queued))
            ChooseAction();
    // An action started just above gets its first update in this same frame.
    switch (m_actions.m_action)
    {
    case PIXLET_ACTION_IDLE:
        return UpdateIdleAction();
    case PIXLET_ACTION_WAIT:
        return UpdateWaitAction();
    case PIXLET_ACTION_ATTACK:
        return UpdateAttackAction();
    case PIXLET_ACTION_IDLE_JITTER:
        return UpdateJitterAction();
    }
}

// The stun lasts as long as the animation's stun reads as on. It then goes to combat without
// checking for a target, since combat itself falls back to idle if there is none.
void Pixlet::StateStunned(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        m_anim.m_stun.m_requested = true;
        m_anim.m_stunDirection = {};
        m_flight.Halt();
        m_useDisplacement = false;
    }
    else if (phase == STATE_UPDATE && !m_anim.m_stun.IsOn())
        m_states.SetState(PIXLET_STATE_COMBAT);
}

void Pixlet::StateDead(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        ShowEffect("VFX_Pixlet_Dead", m_worldMatrix);
        DealDeathDamage();
        m_flight.Halt();
    }
    // False on entry and true from the first update, so the effect and the damage come before the
    // removal.
    m_removeRequest = phase == STATE_UPDATE;
}

// Every good target closer than 2 takes the full damage, with no fall-off; one at exactly 2 is
// spared.
void Pixlet::DealDeathDamage() const
{
    for (const TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Good))
        if (Distance(target.m_pTargetable->GetPosition(), GetPosition()) < DeathRadius)
            SendMeleeHit(target.m_handle, m_attributes.m_deathDamage, 0, m_category);
}

// ---- Hits

void Pixlet::OnMessage(NPC* npc, HitMessage* hit)
{
    Pixlet* const self = static_cast<Pixlet*>(npc);
    // A second pixletbane hit while the first still works does not restart its time.
    if (hit->m_spellType == SPELL_PIXLETBANE && !self->m_pixletbaneActive)
        self->StartPixletbane();
    self->m_health = std::max(self->m_health - hit->m_bodyDamage, 0.0f);
    // The state test keeps a dead Pixlet from being awarded twice. With 5 health left, a hit of 8
    // leaves 0, pays out and sets the dead state; a further hit stops here.
    if (self->m_health > 0 || self->GetState() == PIXLET_STATE_DEAD)
        return;
    // The cast drops any fraction: 5.9 pays 5.
    self->AwardKill(*hit, static_cast<int>(self->m_attributes.m_xpKill));
    self->m_states.SetState(PIXLET_STATE_DEAD);
}

void Pixlet::StartPixletbane()
{
    m_pixletbaneActive = m_anim.m_pixletbane = true;
    m_pixletbaneTime = g_gameClock.m_totalSeconds;
    // A bite under way is broken off. Until the effect ends, ChooseAction makes no random attacks,
    // though it still tries one when the target is in reach.
    if (m_actions.m_action == PIXLET_ACTION_ATTACK)
        m_actions.End();
    m_getHitEffect.Start();
}

void Pixlet::UpdatePixletbane()
{
    if (!m_pixletbaneActive)
        return;
    m_getHitEffect.SetPosition(GetPosition());
    // At 9.9 seconds the effect goes on; at 10 it ends and the hit box shrinks at its next
    // placing.
    if (g_gameClock.m_totalSeconds - m_pixletbaneTime < PixletbaneSeconds)
        return;
    m_pixletbaneActive = m_anim.m_pixletbane = false;
    m_getHitEffect.Stop(true);
}

void Pixlet::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "COMBAT", "STUNNED", "DEAD" };
    // This checks the number of names, not their order, which must be kept in step with the enum
    // by hand.
    static_assert(std::size(StateNames) == PIXLET_STATE_COUNT);
    constexpr const char* ActionNames[] = { "IDLE", "WAIT", "ATTACK", "IDLE_JITTER" };
    static_assert(std::size(ActionNames) == PIXLET_ACTION_COUNT);
    Pixlet* const self = static_cast<Pixlet*>(data);
    if (!self->DrawDebugViews(self->m_index, { &self->m_selector }))
        return;
    int line = 0;
    self->PrintDebugLine(&line, "%d State: %s", self->m_index, StateNames[self->GetState()]);
    self->PrintDebugLine(&line, "PIXLET_ACTION_%s", ActionNames[self->m_actions.m_action]);
    if (self->m_pAnimObj)
        self->PrintDebugLine(&line, "Anim: %s", self->m_pAnimObj->GetCurrentStateName(-1));
    self->PrintDebugLine(&line, "Health: %2.2f", self->m_health);
    self->PrintDebugLine(&line, "Speed: %2.2f Acc: %2.2f", self->m_flight.m_speed,
                         self->m_flight.m_acceleration);
}
