/*
 * Runs a brazier that the player's spells can blow up and that may light itself again. Create
 * fills the record from its level data, registers it as a target, gives it a body and a flame, and
 * installs Update. Update first works through the waiting hits, which lower m_health and may lead
 * to Explode, and then acts on the seconds passed since m_explodeTime. Health at or below zero
 * marks the exploded state, in which Update runs the recharge and throws the pickup, until Relight
 * fills the health again.
 */
#include "Entity/ExplodingBrazier.h"

#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "Entity/Pickup.h"
#include "Entity/src/Props/PropParts.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/Player.h"
#include "Player/PlayerStats.h"
#include "Spells/AreaDamage.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <utility>

namespace
{
// In seconds. An explosion handled in the current Update has 0 seconds behind it, so its pickup
// comes in a later one.
constexpr float PickupDelay = 0.1f;

GDBHandle CreateEffect(const ExplodingBrazier& brazier, const char* key)
{
    GDBHandle effect;
    CreateEntityFromNode(FindEffectNode(brazier.m_pNode->GetText(key)), brazier.m_matrix, &effect);
    return effect;
}

float GetDamage(const HitMessage& hit)
{
    if (hit.m_senderType != PLAYER_ON_FOOT || hit.m_mode != HIT_DIRECT)
        return 0;
    switch (hit.m_spellType)
    {
    case SPELL_TORPEX:
    case SPELL_IGNIVEX:
    case SPELL_SAXIFEX:
        // A full load of health, so one such hit is enough even just after Relight.
        return ExplodingBrazier::FullHealth;
    case SPELL_DOLORIX:
        return 35;
    default:
        return 0;
    }
}

void PutOut(ExplodingBrazier& brazier)
{
    // A blended flame keeps running and only moves to blend 1, its burnt-out end. Recharge brings
    // it back to 0, so this kind needs no second effect.
    if (brazier.m_blendsFlame)
    {
        if (GameEffect* const flame = brazier.m_flame.Get())
            flame->SetBlend(1);
        return;
    }
    StopGameEffect(brazier.m_flame.GetHandle());
    // Without a recharge time the flame just stops, and no burnt-out effect takes its place.
    if (brazier.m_rechargeTime <= 0)
        return;
    // The burnt-out effect is made when first needed. Later explosions restart it as long as the
    // reference still resolves.
    if (GameEffect* const burntOut = brazier.m_burntOut.Get())
        burntOut->Start();
    else
        brazier.m_burntOut = CreateEffect(brazier, "BurntOutEffect");
}

void Explode(ExplodingBrazier& brazier, SpellType spell)
{
    brazier.m_health = 0;
    brazier.m_explodeTime = g_gameClock.m_totalSeconds;
    brazier.m_pBody->m_queryEnabled = false;
    PutOut(brazier);
    CreateEffect(brazier, "ExplodeEffect");

    ++PlayerStats::Get().m_braziersExploded;
    if (MissionMgr::IsChallengeMode())
        MissionMgr::CountSpellEvent(SPELL_EVENT_HIT, spell);
    ApplyAreaDamage({ .m_centre = brazier.m_matrix.GetTranslation(),
                      .m_radius = brazier.m_burstRadius,
                      .m_coreRadius = brazier.m_burstRadius,
                      .m_damage = brazier.m_coreDamage,
                      .m_flags = SPELL_FLAG_KNOCK_DOWN },
                    TargetCategory::Good, &brazier.m_handle);
}

void ProcessHits(ExplodingBrazier& brazier)
{
    // Takes messages until none is left, even once the brazier is out. The health test comes
    // first, so those left over after the fatal hit change nothing and Explode runs once. For
    // example, 35 damage on 30 health gives -5, and Explode sets that to 0.
    for (HitMessage hit; ReceiveHit(&brazier.m_handle, &hit);)
        if (brazier.m_health > 0 && (brazier.m_health -= GetDamage(hit)) <= 0)
            Explode(brazier, hit.m_spellType);
}

void Recharge(ExplodingBrazier& brazier, float secondsLeft)
{
    // The clamp holds the blend at 1 until the last second and then fades it: 5 seconds left give
    // 1, 0.4 give 0.4, and 0 gives 0 just before Relight.
    if (GameEffect* const flame = brazier.m_blendsFlame ? brazier.m_flame.Get() : nullptr)
        flame->SetBlend(std::clamp(secondsLeft, 0.0f, 1.0f));
    if (secondsLeft <= 0)
        brazier.Relight();
}

// To where its own data puts it.
void ThrowPickup(const ExplodingBrazier& brazier, const char* name)
{
    const NamedData* const node = LevelMgr::FindActiveNamedData(name);
    if (!node)
        return;
    GDBHandle handle;
    if (!EntityFactory::Create(node, &handle))
        FATAL("%s cannot make pickup %s", brazier.m_pNode->GetText("Name"), name);
    if (Pickup* const pickup = EntityRef<Pickup>(handle).Get())
        pickup->Launch(brazier.m_matrix.GetTranslation(), ReadPlacement(*node).GetTranslation());
}

void Update(void* owner)
{
    ExplodingBrazier& brazier = *static_cast<ExplodingBrazier*>(owner);
    ProcessHits(brazier);
    // Must follow ProcessHits, since Explode sets m_explodeTime. Taken earlier, it would measure
    // from the previous explosion, and a fresh one could recharge and throw its pickup at once.
    const float secondsOut = g_gameClock.m_totalSeconds - brazier.m_explodeTime;
    if (brazier.m_health <= 0 && brazier.m_rechargeTime > 0)
        Recharge(brazier, brazier.m_rechargeTime - secondsOut);
    // Health is tested again because Recharge may just have relit the brazier, in which case the
    // pickup waits for another explosion. The exchange takes the name away as it is used, and
    // Relight does not restore it, so a second explosion throws nothing.
    if (brazier.m_health <= 0 && *brazier.m_pPickup && secondsOut > PickupDelay)
        ThrowPickup(brazier, std::exchange(brazier.m_pPickup, ""));
}

void Term(void* data)
{
    ExplodingBrazier* const brazier = static_cast<ExplodingBrazier*>(data);
    PhysicsMgr::DestroyBVHObj(brazier->m_pBody);
    TargetMgr::UnregisterTarget(&brazier->m_handle);
    // The references may no longer resolve, or may never have been set, as with m_burntOut before
    // a first explosion. FreeEntity comes last because the steps before it read the record.
    for (const EntityRef<GameEffect>& effect : { brazier->m_flame, brazier->m_burntOut })
        if (effect.Get())
            effect.Get()->Term();
    FreeEntity(brazier);
}

void OfferAsTarget(ExplodingBrazier& brazier)
{
    // The target points into the brazier's own record, for its health and its matrix, so Term has
    // to unregister it before the record is freed.
    brazier.m_target = {
        .m_pOwner = &brazier,
        .m_pHealth = &brazier.m_health,
        .m_pTransform = &brazier.m_matrix,
        .m_visibility = 0,
        .m_isLockable = false,
        .m_pfnGetAimPoint = GetOwnerPosition<ExplodingBrazier>,
        .m_pfnOnHitScored = [](void*, const GDBHandle* victim, std::int32_t, std::uint32_t flags)
        { PlayerStats::CountDefeat(victim, SPELL_NONE, flags); },
    };
    TargetMgr::RegisterTarget(&brazier.m_handle, &brazier.m_target, TargetCategory::Evil);
}

void CreateBody(ExplodingBrazier& brazier)
{
    BVHObj* const body = brazier.m_pBody = PhysicsMgr::CreateBVHObj("ExplodeBrazier", false);
    body->m_owner = brazier.m_handle;
    body->m_collisionGroup = COLLISION_GROUP_BRAZIER;
    body->m_collisionMask = COLLISION_NOT_GROUND;
    body->m_simulationEnabled = body->m_horizontalOnly = false;
    body->m_exclusionGroup = static_cast<std::int32_t>(brazier.m_handle.m_id);
    body->SetShape(PRIM_SPHERE, &brazier.m_collisionRadius);
    body->MoveTo(brazier.m_matrix);
}
}

bool ExplodingBrazier::Create(const NamedData* node, GDBHandle* out)
{
    ExplodingBrazier* const brazier = AllocEntity<ExplodingBrazier>("Entity:ExplodingBrazier");
    EntityFactory::AddEntity(node, brazier, &brazier->m_handle, Kind, Term);
    brazier->m_pNode = node;
    brazier->m_matrix = ReadPlacement(*node);
    brazier->m_collisionRadius = node->GetFloatDefault("CollisionRadius", 0.3f);
    brazier->m_coreDamage = node->GetFloatDefault("CoreDamage", 100);
    brazier->m_coreRadius = node->GetFloatDefault("CoreRadius", 5);
    brazier->m_burstRadius = node->GetFloatDefault("BurstRadius", 10);
    brazier->m_rechargeTime = node->GetFloat("RechargeTime");
    brazier->m_blendsFlame = node->GetBool("UseBlendedFlameVFX");
    if (!node->GetStringOrNull("Pickup").IsNone())
        brazier->m_pPickup = node->GetText("Pickup");

    // The helpers from here on read the handle, matrix, radius and node set above, so they cannot
    // move up.
    OfferAsTarget(*brazier);
    CreateBody(*brazier);
    SpPortalMgr::UpdateObject(&brazier->m_handle, brazier->m_matrix);
    brazier->m_flame = CreateEffect(*brazier, "FlameEffect");
    brazier->m_callbacks.m_pfnUpdate = Update;
    return FinishEntity(brazier, out);
}

void ExplodingBrazier::Relight()
{
    m_health = FullHealth;
    m_pBody->m_queryEnabled = true;
    // Recharge has already faded a blended flame back to 0 by the time it calls this, so there is
    // no effect to swap.
    if (m_blendsFlame)
        return;
    StopGameEffect(m_burntOut.GetHandle());
    if (GameEffect* const flame = m_flame.Get())
        flame->Start();
}
