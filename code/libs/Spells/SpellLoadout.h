#pragma once

#include "Spells/SpellType.h"

struct NameKey;

struct SpellSlot
{
    SpellType m_type = SPELL_NONE;
    std::int32_t m_descriptor = 0;
};

// The spells that the hero can choose from, one of each type. The shield has no slot. Names are those of
// descriptors.
struct SpellLoadout
{
    static constexpr int MaxSlots = 11;

    SpellSlot m_current; // the selected spell
    SpellSlot m_slots[MaxSlots];
    std::int32_t m_count = 0;
    std::int32_t m_currentSlot = 0;

    void Clear();
    bool HasSpell(SpellType type) const;

    // Gives that type another descriptor, or a slot while there is room. The first spell is selected.
    void SetSpell(SpellType type, int descriptor);
    void SetSpellByName(SpellType type, const NameKey& name);
    void AddSpell(SpellType type, const NameKey& name, bool select = false); // nothing when the type is there
    void RemoveSpell(SpellType type);
    void SelectSpell(SpellType type, bool quiet); // nothing when absent; unless quiet, the choice is shown
    void GiveAllPlayerSpells();
};
