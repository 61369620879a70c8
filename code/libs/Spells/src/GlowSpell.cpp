// Lights and unlocks: they strike nothing.
#include "Behaviours.h"
#include "Entity/GameEffect.h"
#include "SpellEffects.h"

namespace
{
bool IsUnlocking(const LiveSpell& spell)
{
    return spell.m_type == SPELL_RESERAVO && spell.m_phase == SPELL_HELD;
}

Matrix44 GetEffectPlace(const LiveSpell& spell)
{
    const float ownRadius = spell.m_pDescriptor->m_radius;
    // The effect is made for the descriptor's radius, so a light of radius 6 with a descriptor of
    // 4 is drawn at 1.5. Until it arrives, or without a radius to divide by, it keeps its own
    // size.
    const float scale = spell.m_light.m_hasArrived && ownRadius > 0 ? spell.m_light.m_radius / ownRadius : 1;
    Matrix44 place = MatrixIdentity;
    for (int axis = 0; axis < 3; ++axis)
        place.m[axis][axis] = scale;
    place.SetTranslation(IsUnlocking(spell) ? spell.m_targetPoint : spell.GetPosition());
    return place;
}

void ShowActiveEffect(LiveSpell& spell)
{
    // Unlocking calls this again with each placing of effects, so an effect that already runs must
    // not be started twice.
    if (spell.m_activeEffect.IsNone())
        spell.m_activeEffect =
            SpellEffects::Start(spell.m_pDescriptor->m_activeEffect, GetEffectPlace(spell));
}

// When its target has gone, it flies on to where that was.
void FollowTarget(LiveSpell& spell)
{
    const GDBHandle& target = spell.m_light.m_target;
    Matrix44 place;
    // The aim point is preferred, then the origin of the target's transform. When neither is found
    // the last target point stays.
    if (!TargetMgr::GetTargetAimPoint(&target, &spell.m_targetPoint) && GameDB::GetTransform(&target, &place))
        spell.m_targetPoint = place.GetTranslation();
}

void Fly(LiveSpell& spell, float seconds)
{
    FollowTarget(spell);
    const float step = spell.m_pDescriptor->m_speed * seconds;
    Vec3 direction = spell.m_targetPoint - spell.GetPosition();
    const float distance = direction.Normalize();
    // A light that would reach or pass its target in this step is put right on it: at speed 12 and
    // 1/30 second, anything within 0.4. Without speed it arrives at once.
    spell.m_light.m_hasArrived = distance <= step || spell.m_pDescriptor->m_speed <= 0;
    spell.m_direction = direction;
    spell.m_transform.SetTranslation(spell.m_light.m_hasArrived ? spell.m_targetPoint
                                                                : spell.GetPosition() + direction * step);
}

void PutOut(LiveSpell& spell)
{
    // Cancelling ends only a held glow, as the flag in GlowOps is false; a light that was launched
    // goes on.
    spell.Cancel();
}

void Update(LiveSpell& spell, float seconds)
{
    if (spell.m_phase != SPELL_ACTIVE)
        return;
    if (!spell.m_light.m_hasArrived)
        Fly(spell, seconds);
    else if ((spell.m_light.m_secondsLeft -= seconds) <= 0)
        spell.End();
}

void PlaceEffects(LiveSpell& spell)
{
    // A held unlock shows its active effect before any launch, at the target point. Once it has
    // ended it is no longer held, so the effect is not started anew.
    if (IsUnlocking(spell))
        ShowActiveEffect(spell);
    GameEffect::Place(spell.m_activeEffect, GetEffectPlace(spell));
}
}

const SpellOps GlowOps = { false, ShowActiveEffect, SustainNothing, PutOut, Update, PlaceEffects };
