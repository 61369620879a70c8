#pragma once

#include "Spells/HitMessage.h"
#include "Spells/LiveSpell.h"

// A sphere around its caster that takes the shots and blasts of the other sides in his place.
class ShieldSpell
{
public:
    // His raised shield, unless it is of that side; else null.
    static LiveSpell* FindAgainst(const GDBHandle& owner, TargetCategory attacker);
    static Vec3 GetCentre(const LiveSpell& shield);

    // Just after it was raised, it sends light shots back. False when it does not.
    static bool Deflect(const LiveSpell& shield, const LiveSpell& spell, const SpellShot& shot);
    // It may break, and then tells its owner.
    static void TakeHit(LiveSpell& shield, const HitMessage& hit);
};
