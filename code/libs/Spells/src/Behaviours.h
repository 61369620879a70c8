#pragma once

#include "Spells/LiveSpell.h"

inline constexpr float TimeTolerance = 1e-4f; // sums of frame times miss a round time by so little

extern const SpellOps BoltOps;
extern const SpellOps StreamOps;
extern const SpellOps ShieldOps;
extern const SpellOps ThrownOps;
extern const SpellOps GlowOps;

// What sets a type of spell apart, beside its descriptors.
struct SpellTraits
{
    const SpellOps* m_pOps = nullptr; // null: nobody casts it
    std::int32_t m_kind = -1;         // EntityKind
    std::uint32_t m_flags = 0;        // that each of its casts has
    // The names of the stimuli by which NPCs notice it; null when they do not.
    const char* m_pSoundInput = nullptr;
    const char* m_pVisualInput = nullptr;
};
SpellTraits GetSpellTraits(SpellType type);

constexpr bool IsThrown(SpellType type)
{
    return type >= SPELL_VOLATILE_FLASK && type <= SPELL_GIANT_ROCK;
}

// Slots that several behaviours have.
SustainResult SustainNothing(LiveSpell& spell, float charge);
void ReleaseByLaunching(LiveSpell& spell);
void PlaceNoEffects(LiveSpell& spell);

// The terminate callback of all spells in the database: frees one at once, with the effects that it shows.
void TerminateSpell(void* spell);
