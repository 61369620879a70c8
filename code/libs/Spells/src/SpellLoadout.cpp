/*
 * Keeps a list of spells, one slot for each type, and a copy of the chosen slot in m_current.
 * Because it is a copy, SetSpell and RemoveSpell have to renew it when its slot changes.
 * Selections made with the quiet flag do not bring up the brief screen.
 */
#include "Spells/SpellLoadout.h"

#include "GameUtils/StaticTables.h"
#include "Spells/SpellSelect.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cstdio>

namespace
{
// -1 without one.
int FindSlot(const SpellLoadout& loadout, SpellType type)
{
    for (int slot = 0; slot < loadout.m_count; ++slot)
        if (loadout.m_slots[slot].m_type == type)
            return slot;
    return -1;
}
}

void SpellLoadout::Clear()
{
    *this = {};
}

bool SpellLoadout::HasSpell(SpellType type) const
{
    return FindSlot(*this, type) >= 0;
}

void SpellLoadout::SetSpell(SpellType type, int descriptor)
{
    int slot = FindSlot(*this, type);
    if (slot < 0)
    {
        // A full loadout ignores a new type, but still takes another descriptor for one that it
        // has.
        if (m_count == MaxSlots)
            return;
        slot = m_count++;
    }
    m_slots[slot] = { type, descriptor };
    if (m_current.m_type == type || m_current.m_type == SPELL_NONE)
        SelectSpell(type, true);
}

void SpellLoadout::SetSpellByName(SpellType type, const NameKey& name)
{
    // A name that is not found is stored as the descriptor -1.
    SetSpell(type, SpellsMgr::FindSpellData(name, type));
}

void SpellLoadout::AddSpell(SpellType type, const NameKey& name, bool select)
{
    if (HasSpell(type))
        return;
    SetSpellByName(type, name);
    if (select)
        SelectSpell(type, true);
}

void SpellLoadout::RemoveSpell(SpellType type)
{
    const int slot = FindSlot(*this, type);
    if (slot < 0)
        return;
    // Closes the gap in order: removing B from A, B, C leaves A, C and an emptied last slot.
    std::copy(m_slots + slot + 1, m_slots + m_count, m_slots + slot);
    m_slots[--m_count] = {};
    if (m_current.m_type == type)
        m_current = m_slots[0];
    // Slots behind the removed one have moved, so the index is looked up anew; an empty loadout
    // gets 0.
    m_currentSlot = std::max(FindSlot(*this, m_current.m_type), 0);
}

void SpellLoadout::SelectSpell(SpellType type, bool quiet)
{
    const int slot = FindSlot(*this, type);
    if (slot < 0)
        return;
    m_currentSlot = slot;
    m_current = m_slots[slot];
    if (!quiet)
        SpellSelect::ShowScreen(this);
}

void SpellLoadout::GiveAllPlayerSpells()
{
    for (const SpellType type :
         { SPELL_TORPEX, SPELL_DISARMIS, SPELL_IGNIVEX, SPELL_TARDIVIA, SPELL_DOLORIX, SPELL_SAXIFEX })
    {
        char name[64];
        snprintf(name, sizeof name, "%s_Aldren", g_spellNames[type].GetText());
        SetSpellByName(type, name);
    }
}
