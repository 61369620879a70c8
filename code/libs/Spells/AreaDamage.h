#pragma once

#include "AI/TargetMgr.h"
#include "Spells/SpellType.h"

struct AreaDamageRequest
{
    SpellType m_spellType = SPELL_IGNIVEX;
    Vec3 m_centre = {};
    float m_radius = 0;
    float m_coreRadius = 0; // the reach of the full damage
    float m_rimFactor = 1;  // the share of the damage that is left at the radius
    float m_damage = 0;
    float m_shieldPercent = 100;    // of the damage
    float m_impulsePercent = 100;   // of the impulse that breaks things just as far as the blast reaches
    std::uint32_t m_flags = 0;      // SpellFlags
    std::int32_t m_senderType = -1; // -1: the source's kind, while it exists
};

// Sends one area hit to each entity that has a body within the radius, whatever its side, and to the source
// too, which may be null. Walls give no shelter; a shield against that side takes its owner's hit. Main
// thread.
void ApplyAreaDamage(const AreaDamageRequest& request, TargetCategory side, const GDBHandle* source);
