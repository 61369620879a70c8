#pragma once

#include "Base/Names.h"
#include "Spells/SpellType.h"

struct NamedData;

// The tuning of one spell as one kind of caster casts it, from a node of level data whose "Type" is "Spell".
// Its texts last as long as that node. Angles are degrees.
struct SpellDescriptor
{
    static constexpr int MaxPerType = 32; // all thrown things count as one type
    static constexpr int MaxVolley = 8;

    NameKey m_name;
    SpellType m_type;
    std::int32_t m_kind; // only soldiers read it

    // Flight
    float m_speed;
    float m_acceleration; // 0: at full speed at once, else from rest
    float m_range;
    float m_shotInterval; // of a stream
    std::int32_t m_ricochets;
    std::int32_t m_maxTargets; // of a volley
    float m_airHeight;         // a thrown thing that bursts higher above the ground does so in the air

    // A direct hit
    float m_damage;
    float m_headDamage;
    float m_shieldDamage;
    float m_impulse;
    bool m_knockDown;
    float m_duration; // of a petrification, a launched light or a shield (0: until it is dropped)

    // An area hit at the impact
    float m_blastRadius; // 0: none
    float m_coreRadius;
    float m_blastDamage;

    // Casting
    float m_castTime;
    float m_chargeTime;
    float m_chargeBonus; // the share by which a full charge raises the damage
    float m_reIncantTime;
    float m_maxShots; // that heat it fully, and after which a stream ends; 0: any number
    float m_cooldown;
    float m_cooldownDelay;
    float m_minSpread;
    float m_maxSpread;
    bool m_shotCamera;

    // Of a shield, a shootable thing or a light
    float m_radius;
    float m_strength;
    float m_deflectTime;
    bool m_shootable;

    // Names of "BySpell" effects, and of a sound event; empty for none.
    NameKey m_heldEffect;
    NameKey m_activeEffect;
    NameKey m_impactEffect;
    NameKey m_incantEvent;

    void Read(const NamedData& node, SpellType type);
};
