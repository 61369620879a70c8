/*
 * Raises a shield around its caster and lets it stand between him and other sides' attacks. Shots
 * may be sent back shortly after the raising; otherwise shots and blasts wear the shield down
 * until it breaks and tells its owner. Blows that came by the mailbox take a path of their own,
 * where a broken shield lets the blow through. All paths add to the same damage sum, so hits of
 * different sorts wear it down together.
 */
#include "ShieldSpell.h"

#include "Behaviours.h"
#include "Entity/GameEffect.h"
#include "GameUtils/Difficulty.h"
#include "Player/PlayerStats.h"
#include "SpellEffects.h"
#include "SpellHits.h"
#include "Spells/SpellsMgr.h"

namespace
{
constexpr float CentreHeight = 1;

Matrix44 GetPlace(const LiveSpell& shield)
{
    return MakeTranslation(ShieldSpell::GetCentre(shield));
}

// False when nothing is left of it.
bool Outlasts(LiveSpell& shield, const HitMessage& hit)
{
    const float factor =
        IsHeroKind(shield.m_casterKind) ? GetDifficultySettings().m_playerShieldDamageMultiplier : 1;
    // Asking also adds the damage, so call this once for each hit. Reaching the strength exactly
    // is enough to break: at 70 of 100, a hit of 20 with a factor of 1.5 leaves nothing.
    shield.m_shield.m_damageTaken += hit.m_shieldDamage * factor;
    return shield.m_shield.m_damageTaken < shield.m_pDescriptor->m_strength;
}

void Break(LiveSpell& shield)
{
    // Tells a break from an ordinary end; the caster's control reads it and fills the shield's
    // heat.
    shield.m_shield.m_broken = true;
    shield.End();
    SpellEffects::PlayOnce(shield.m_pDescriptor->m_impactEffect, GetPlace(shield));
}

// Works on its own copy of the hit. The damage is zeroed, since the shield took it, but point,
// direction and impulse stay for the owner's reaction. Of the flags only a knock-down can go out,
// after a dispel.
void TellOwner(const LiveSpell& shield, HitMessage hit, bool isDispelled)
{
    hit.m_mode = HIT_DIRECT;
    hit.m_spellType = SPELL_AEGISCA;
    hit.m_bodyDamage = hit.m_headDamage = hit.m_shieldDamage = 0;
    hit.m_flags = isDispelled ? SPELL_FLAG_KNOCK_DOWN : 0u;
    EventSys::Send(&shield.m_caster, &hit);
}

void Raise(LiveSpell& shield)
{
    shield.m_activeEffect = SpellEffects::Start(shield.m_pDescriptor->m_activeEffect, GetPlace(shield));
}

void Update(LiveSpell& shield, float)
{
    const float duration = shield.m_pDescriptor->m_duration;
    // A duration of 0 or less sets no limit.
    if (duration > 0 && shield.m_activeSeconds >= duration)
        shield.End();
}

void PlaceEffects(LiveSpell& shield)
{
    GameEffect::Place(shield.m_activeEffect, GetPlace(shield));
}
}

const SpellOps ShieldOps = { true, Raise, SustainNothing, ReleaseByLaunching, Update, PlaceEffects };

LiveSpell* ShieldSpell::FindAgainst(const GDBHandle& owner, TargetCategory attacker)
{
    // A shield that is still held protects nobody, and one of the attacker's own side does not
    // stop him.
    for (LiveSpell& spell : SpellsMgr::GetSpells())
        if (spell.m_type == SPELL_AEGISCA && spell.m_phase == SPELL_ACTIVE && spell.m_side != attacker &&
            IsSameEntity(spell.m_caster, owner))
            return &spell;
    return nullptr;
}

Vec3 ShieldSpell::GetCentre(const LiveSpell& shield)
{
    return shield.m_casterPosition + WorldUp * CentreHeight;
}

bool ShieldSpell::Deflect(const LiveSpell& shield, const LiveSpell& spell, const SpellShot& shot)
{
    // With a window of 0.3, a shot that comes 0.2 seconds after the raising is sent back, and one
    // at 0.4 is not. Only two types can be.
    const float window = shield.m_pDescriptor->m_deflectTime;
    if ((spell.m_type != SPELL_TORPEX && spell.m_type != SPELL_DOLORIX) || window <= 0 ||
        shield.m_activeSeconds > window)
        return false;

    // One unit back along the shot's path serves as the aim if its caster has no aim point.
    Vec3 aimPoint = shot.m_position - shot.m_heading;
    TargetMgr::GetTargetAimPoint(&spell.m_caster, &aimPoint);
    const Matrix44 launch = MakeFacing(shot.m_position, (aimPoint - shot.m_position).Normalized());
    GDBHandle returned;
    // What flies back is a new spell with the same descriptor. It belongs to the shield's caster
    // and his side, so it counts against the one who shot.
    SpellsMgr::Cast(spell.m_type, &returned, spell.m_descriptor,
                    { .m_caster = shield.m_caster,
                      .m_casterKind = shield.m_casterKind,
                      .m_side = shield.m_side,
                      .m_aim = { .m_pLaunchMatrix = &launch },
                      .m_flags = SPELL_FLAG_DEFLECTED });
    SpellsMgr::LaunchSpell(&returned);
    SpellsMgr::ReleaseSpell(&returned); // of a stream only this shot
    if (IsHeroKind(shield.m_casterKind))
        ++PlayerStats::Get().m_deflected;
    return true;
}

void ShieldSpell::TakeHit(LiveSpell& shield, const HitMessage& hit)
{
    // A dispel breaks the shield whatever strength is left, and its damage is not added.
    const bool isDispelled = hit.m_spellType == SPELL_DISARMIS;
    if (!isDispelled && Outlasts(shield, hit))
        return;
    Break(shield);
    TellOwner(shield, hit, isDispelled);
    if (isDispelled && IsHeroKind(hit.m_senderType))
        ++PlayerStats::Get().m_shieldsDispelled;
}

bool SpellsMgr::AbsorbHit(const GDBHandle* owner, const HitMessage& hit)
{
    LiveSpell* const shield = ShieldSpell::FindAgainst(*owner, hit.m_senderSide);
    if (!shield || hit.m_shieldDamage <= 0)
        return false;
    if (Outlasts(*shield, hit))
        return true;
    // The owner is not told here: the answer is false, so he deals with the blow itself, in full.
    Break(*shield);
    return false;
}
