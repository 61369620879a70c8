#pragma once

#include "Spells/HitMessage.h"
#include "Spells/LiveSpell.h"

// What shots, blasts and shields have in common when something is struck.

inline bool IsSameEntity(const GDBHandle& a, const GDBHandle& b)
{
    return !a.IsNone() && a.m_id == b.m_id;
}

int GetEntityKind(const GDBHandle& entity); // -1 when it is gone
bool IsCharacter(const GDBHandle& entity);
bool IsScenery(const GDBHandle& entity); // none, or terrain

// The hit of that shot where it is now, on nothing in particular.
HitMessage MakeDirectHit(const LiveSpell& spell, const SpellShot& shot);
// The spell's impact effect and its blast. The effect faces along the normal.
void Detonate(const LiveSpell& spell, const Vec3& point, const Vec3& normal);

// For the scores of challenges; only the hero's own spells count.
void CountShotFired(const LiveSpell& spell);
void CountDirectHit(const LiveSpell& spell, const GDBHandle& victim);
