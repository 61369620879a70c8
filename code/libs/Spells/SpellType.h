/*
 * Numbers the spells from 0 without gaps, so that a type can index arrays of SPELL_COUNT elements,
 * such as the heat in SpellCastControl.
 */
#pragma once

#include <cstdint>

struct NameKey;

// The index in g_spellNames.
enum SpellType : std::int32_t
{
    SPELL_NONE = -1,
    SPELL_TORPEX = 0,
    SPELL_DISARMIS,
    SPELL_HOVRIN,
    SPELL_IGNIVEX,
    SPELL_DOLORIX,
    SPELL_BAFFLEX,
    SPELL_TARDIVIA,
    SPELL_SAXIFEX,
    SPELL_FOUR_POINTS,
    SPELL_GLIMMEN,
    SPELL_WARDLIGHT,
    SPELL_WRAITHEL_KNOCKBACK,
    SPELL_UNVEILA,
    SPELL_AEGISCA,
    SPELL_RESERAVO,
    SPELL_SNAKEWHIP,
    SPELL_VOLATILE_FLASK,
    SPELL_PIXLETBANE,
    SPELL_GLOOM_DUST,
    SPELL_STRANGULO_GAS,
    SPELL_GIANT_ROCK,
    SPELL_MELEE,
    SPELL_NON_INTERACTIVE,
    SPELL_POISON,
    SPELL_COUNT,
    // One past the last valid index: like SPELL_NONE, it must not be used to index a table.
    SPELL_ANY = SPELL_COUNT, // for queries
};

// SPELL_MELEE for a name that is no spell's.
SpellType SpellTypeByName(const NameKey& name);
