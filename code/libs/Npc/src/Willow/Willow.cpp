/*
 * Runs a rooted willow that strikes at those who enter its regions or hit it hard enough. Create
 * stores only region names; the first Update has FindRegions turn them into the boxes that
 * StateIdle watches and DealHits searches. The animation sets m_hitMoment and m_attackEnded, and
 * StateAttack uses these up to time the damage and the return to idle.
 */
#include "Npc/Willow.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameGeometry.h"
#include "Npc/Creature.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Region/BaseRegion.h"
#include "Spells/HitMessage.h"

#include <utility>

// The null entry holds the place of a state without a function, so that the ones after it keep
// their numbers.
const StateFunction Willow::States[] = {
    RunState<&Willow::StateIdle>,
    RunState<&Willow::StateAttack>,
    nullptr,
    RunState<&Willow::StateRemove>,
};

// ---- Set-up

bool Willow::Create(const NamedData* node, GDBHandle* out)
{
    Willow* const self = AllocEntity<Willow>("Entity:Willow");
    self->Init(*node, { .m_type = NPC_WILLOW,
                        .m_bodySize = { 1.5f, 3.5f, 1.5f },
                        .m_mass = BVHObj::InfiniteMass,
                        .m_health = ReadSetting(FindAttributes(*node), "Health", 300),
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_WILLOW,
                        .m_pSoundKind = "Creature" });
    self->m_pfnOnHit = OnMessage;
    self->StartStates(States, WILLOW_STATE_IDLE);
    if (self->m_pAnimObj)
    {
        self->m_pAnimObj->ForceState(-1, "Idle");
        self->m_pAnimObj->ListenTo("MeleeAttack_End", &self->m_attackEnded);
        self->m_pAnimObj->ListenTo("MeleeAttack_Hit", &self->m_hitMoment);
    }
    self->m_lstRegionNames.Init("Willow:TriggerRegions_LST", HEAP_MISSION, 8);
    self->m_lstBoxes.Init("Willow:TriggerRegions_LST", HEAP_MISSION, 8);
    // Only the names are kept for now, so a region may be created after the willow and still be
    // found at its first update.
    for (int i = 0; i < CountItems(*node, "Region"); ++i)
        self->m_lstRegionNames.PushBack(node->GetStringOrNull(NameKey::MakeIndexed("Region", i)));

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = [](void* data) // it never moves
    { static_cast<Willow*>(data)->UpdateCollisionBody(); };
    // The still state counts here as well as the attack; the squad callback below accepts the
    // attack only.
    self->RegisterFriend(
        [](void* data, bool)
        {
            const WILLOW_STATE state = static_cast<Willow*>(data)->GetState();
            return state == WILLOW_STATE_ATTACK || state == WILLOW_STATE_STILL;
        },
        nullptr);
    self->RegisterSquadMember(1.5f, nullptr,
                              [](void* data)
                              { return static_cast<Willow*>(data)->GetState() == WILLOW_STATE_ATTACK; });
    return FinishEntity(self, out);
}

void Willow::FindRegions()
{
    for (const NameKey& name : m_lstRegionNames)
        if (const BaseRegion* const region = EntityRef<BaseRegion>::Find(name.GetText()).Get())
            m_lstBoxes.PushBack(region->GetBox());
    // Emptying the list makes later calls do nothing. A name whose region wasn't found is dropped
    // with the rest and not tried again.
    m_lstRegionNames.RemoveAll();
}

void Willow::Destroy(void* data)
{
    Willow* const self = static_cast<Willow*>(data);
    self->m_lstRegionNames.Reset();
    self->m_lstBoxes.Reset();
    self->Shutdown();
}

// ---- The frame

void Willow::Update(void* data)
{
    Willow* const self = static_cast<Willow*>(data);
    // Comes before the states, so that StateIdle has its boxes from the first frame on.
    self->FindRegions();
    // The base class has to be named, because the static Update declared here hides its function.
    self->NPC::Update();
    self->m_states.Update();
    self->Animate();
    if (self->m_removeRequest)
        Destroy(self);
}

void Willow::Animate()
{
    if (!m_pAnimObj)
        return;
    m_pAnimObj->SetParamFlag(GetState() == WILLOW_STATE_ATTACK ? "bMeleeAttack" : "bIdle");
    m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("LocoLayerWeight"), 1);
}

void Willow::OnMessage(NPC* npc, HitMessage* hit)
{
    constexpr float Patience = 20;
    Willow* const self = static_cast<Willow*>(npc);
    // Strictly more than 20 is needed: a hit of 20 is ignored, one of 21 provokes it. During an
    // attack, hits change nothing here.
    if (self->GetState() == WILLOW_STATE_IDLE && hit->m_bodyDamage > Patience)
        self->m_states.SetState(WILLOW_STATE_ATTACK);
}

// ---- States

void Willow::StateIdle(StatePhase phase)
{
    if (phase != STATE_UPDATE)
        return;
    // One occupied box is enough. Each is passed as a range of one, and the first that is blocked
    // ends the search.
    for (const OrientedBox& box : m_lstBoxes)
        if (IsAnyBoxBlocked({ &box, 1 }))
            return m_states.SetState(WILLOW_STATE_ATTACK);
}

void Willow::StateAttack(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        // An event left from an earlier attack would otherwise deal damage on the first update.
        m_hitMoment = false;
        m_attackEnded = !m_pAnimObj; // nobody else would end it
    }
    if (phase != STATE_UPDATE)
        return;
    // The hit is handled before the end, so if both events arrive in one frame the damage is still
    // dealt.
    if (std::exchange(m_hitMoment, false))
        DealHits();
    if (std::exchange(m_attackEnded, false))
        m_states.SetState(WILLOW_STATE_IDLE);
}

void Willow::StateRemove(StatePhase phase)
{
    // Entry sets the request to false, so the removal comes with the first update in this state.
    m_removeRequest = phase == STATE_UPDATE;
}

// Once for each box that somebody stands in.
void Willow::DealHits()
{
    constexpr float Damage = 50;
    for (const OrientedBox& box : m_lstBoxes)
    {
        // A new result for each box, so somebody standing where two boxes overlap is hit twice,
        // for 100 in all.
        VolumeQueryResult found;
        PhysIntersect::BoxQueryType(&found, PHYS_BVH, box, COLLISION_CHARACTER);
        // Objects without an owner have nobody to send the hit to, and the willow's own body may
        // lie in the box, so both are passed over.
        for (const VolumeQueryHit& hit : found.GetHits())
            if (const GDBHandle& owner = hit.m_pObject->m_owner;
                !owner.IsNone() && owner.m_id != m_handle.m_id)
                SendMeleeHit(owner, Damage, SPELL_FLAG_KNOCK_DOWN, TargetCategory::Wild);
    }
}
