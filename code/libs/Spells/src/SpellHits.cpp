/*
 * Works out what follows when a spell strikes: MakeDirectHit fills the message for a single
 * victim, and Detonate plays the impact effect and applies the blast. Both report a deflected
 * spell as SPELL_AEGISCA through GetHitType. Count keeps such spells, and those not cast by a
 * hero, out of the scores. The entity tests sort victims by the kind that GameDB gives for their
 * handle.
 */
#include "SpellHits.h"

#include "Entity/ExplodingBrazier.h"
#include "Entity/SpellCastingTarget.h"
#include "Entity/Terrain.h"
#include "GameDB/EntityKind.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/Player.h"
#include "SpellEffects.h"
#include "Spells/AreaDamage.h"

namespace
{
constexpr float BlastRimFactor = 0.25f;

SpellType GetHitType(const LiveSpell& spell)
{
    return spell.m_flags & SPELL_FLAG_DEFLECTED ? SPELL_AEGISCA : spell.m_type;
}

void Count(SpellEventKind event, const LiveSpell& spell)
{
    if (IsHeroKind(spell.m_casterKind) && !(spell.m_flags & SPELL_FLAG_DEFLECTED))
        MissionMgr::CountSpellEvent(event, spell.m_type);
}
}

int GetEntityKind(const GDBHandle& entity)
{
    int kind = -1;
    GameDB::GetData(&entity, nullptr, &kind);
    return kind;
}

bool IsCharacter(const GDBHandle& entity)
{
    const int kind = GetEntityKind(entity);
    return IsHeroKind(kind) || IsNPCKind(kind) || kind == SpellCastingTarget::Kind;
}

bool IsScenery(const GDBHandle& entity)
{
    // An entity that is gone has the kind -1 and is not scenery.
    return entity.IsNone() || GetEntityKind(entity) == Terrain::Kind;
}

HitMessage MakeDirectHit(const LiveSpell& spell, const SpellShot& shot)
{
    const SpellDescriptor& tuning = *spell.m_pDescriptor;
    // With a charge of 1 and a bonus of 0.5 the factor is 1.5, so a damage of 20 becomes 30.
    // Impulse, duration and the blast of Detonate are not raised by it.
    const float chargeFactor = 1 + spell.m_charge * tuning.m_chargeBonus;
    HitMessage hit;
    hit.m_point = shot.m_position;
    // Points back against the flight of the shot, while the impulse goes along with it.
    hit.m_direction = -shot.m_heading;
    hit.m_impulse = shot.m_heading;
    hit.m_bodyDamage = tuning.m_damage * chargeFactor;
    hit.m_headDamage = tuning.m_headDamage * chargeFactor;
    hit.m_shieldDamage = tuning.m_shieldDamage * chargeFactor;
    hit.m_impulseStrength = tuning.m_impulse;
    hit.m_duration = tuning.m_duration;
    // Where the shot started, which may no longer be where the caster stands.
    hit.m_senderPosition = shot.m_origin;
    hit.m_sender = spell.m_caster;
    hit.m_senderType = spell.m_casterKind;
    hit.m_senderSide = spell.m_side;
    hit.m_spellType = GetHitType(spell);
    hit.m_flags = spell.m_flags | (shot.m_bounces > 0 ? SPELL_FLAG_RICOCHET : 0u);
    return hit;
}

void Detonate(const LiveSpell& spell, const Vec3& point, const Vec3& normal)
{
    const SpellDescriptor& tuning = *spell.m_pDescriptor;
    SpellEffects::PlayOnce(tuning.m_impactEffect, MakeFacing(point, normal));
    // Without a blast radius the effect alone is shown.
    if (tuning.m_blastRadius <= 0)
        return;
    ApplyAreaDamage({ .m_spellType = GetHitType(spell),
                      .m_centre = point,
                      .m_radius = tuning.m_blastRadius,
                      .m_coreRadius = tuning.m_coreRadius,
                      .m_rimFactor = BlastRimFactor,
                      .m_damage = tuning.m_blastDamage,
                      .m_flags = spell.m_flags,
                      .m_senderType = spell.m_casterKind },
                    spell.m_side, &spell.m_caster);
}

void CountShotFired(const LiveSpell& spell)
{
    Count(SPELL_EVENT_SHOT, spell);
}

void CountDirectHit(const LiveSpell& spell, const GDBHandle& victim)
{
    TargetCategory side;
    // A brazier counts itself, when it goes off.
    if (TargetMgr::GetTargetCategory(&victim, &side) && side == TargetCategory::Evil &&
        GetEntityKind(victim) != ExplodingBrazier::Kind)
        Count(SPELL_EVENT_HIT, spell);
}
