// The values suit a hero of 300 health and soldiers of 100.
#include "SampleData/Content/Spells.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Sounds.h"
#include "SpellLooks.h"

#include <algorithm>
#include <map>

namespace
{
using Values = std::map<std::string, float>;

// One of a spell's three effects.
struct Look
{
    // Null stands for no effect at all: AddLook then defines nothing, as for the impact of Glimmen
    // and Reseravo, whose braces are left empty.
    const char* m_pEffect = nullptr;
    const char* m_pSound = nullptr;
    // Written only together with a start sound, so a silent look such as the held "spell_wand" of
    // Torpex never gets this default.
    const char* m_pStopSound = "Spell_RingOut"; // without any, its sound would be cut off
    bool m_vanishes = false;                    // its particles go when it is stopped
};

// One named variant of a spell. It becomes a level entry of its own, and states only what differs
// from the row of its type.
struct Caster
{
    const char* m_pName;
    // A key found here wins over the same key of the type; the keys that are not here are filled
    // in from there.
    Values m_values = {};     // in the place of the type's
    // A tint of its own costs three more effects, under the "_E_" names, since the colour is
    // stored with the effect and not with the descriptor.
    std::uint32_t m_tint = 0; // 0: the type's
    bool m_hasOwnLooks = false; // under his name, by which a script sees the spell
};

// One row of the table: a type of spell, its looks and numbers, and those who cast it. SpellWriter
// turns it into up to three effects for each set of looks and one descriptor for each caster.
struct Spell
{
    // Goes into the names of the effects, the entity type and the incantation's event, so a change
    // here renames all of these.
    const char* m_pType;
    std::uint32_t m_tint;
    Look m_held;
    Look m_active;
    // The only one of the three that is defined to play once; the held and the active look go on
    // until they are stopped.
    Look m_impact;
    Values m_values;
    std::vector<Caster> m_casters;
};

// Shared by the Torpex and the Aegisca of Grimcloak, so that his bolts and his shield match.
constexpr std::uint32_t EnemyGreen = 0xFF50FF40;
constexpr Look Rock = { .m_pEffect = "spell_rock", .m_vanishes = true };
// The table copies these maps while it is initialised. Globals of one file are initialised from
// top to bottom, so the maps have to stay above the table.
const Values Flask = { { "Speed", 14 },      { "Range", 40 },        { "KnockDown", 1 },
                       { "BlastRadius", 4 }, { "CoreRadius", 1.5f }, { "BlastDamage", 70 } };
const Values Called = { { "ReIncantTime", 1 } }; // by name each time: the foe hears what is coming
// Laid over Flask it changes two entries and leaves the rest: Speed 14, Range 40, BlastRadius 4
// and CoreRadius 1.5 stay, BlastDamage falls from 70 to 5 and KnockDown becomes false.
const Values Harmless = { { "BlastDamage", 5 }, { "KnockDown", 0 } };

// clang-format off
const Spell Spells[] = {
    { "Torpex", 0xFFFF3828, { "spell_wand" }, { "bolt", "Play_Torpex" },
      { "spell_splash", "Play_Torpex_Hit" },
      { { "Speed", 30 }, { "Damage", 15 }, { "Impulse", 25 } },
      { { "Torpex_Aldren", { { "Speed", 60 }, { "Range", 60 }, { "Damage", 25 }, { "HeadDamage", 50 },
                             { "Ricochets", 1 }, { "MaxShots", 8 }, { "Cooldown", 1 }, { "CooldownDelay", 0.4f },
                             { "MinSpread", 0.5f }, { "MaxSpread", 2.5f } } },
        { "Torpex_Companion", { { "Speed", 60 }, { "Range", 60 }, { "Damage", 3.5f } } },
        { "Torpex_Grimcloak", {}, EnemyGreen }, { "Torpex_Dallin" }, { "Torpex_Kestrin" },
        // A boss leads who runs only with a bolt that accelerates.
        { "Torpex_Gorvath", { { "Speed", 60 }, { "Acceleration", 600 }, { "Damage", 30 } } } } },

    { "Disarmis", 0xFFFFC830, { "spell_charge", "Play_SpellCharge", "Stop_SpellCharge" },
      { "spell_rings", "Play_Disarmis" }, { "spell_shock", "Play_Disarmis_Hit" },
      { { "Speed", 45 }, { "Acceleration", 80 }, { "Range", 40 }, { "Damage", 10 }, { "Impulse", 10 },
        { "MaxShots", 2 }, { "Cooldown", 2 }, { "CooldownDelay", 1 } },
      { { "Disarmis_Aldren", { { "ChargeTime", 1 }, { "ChargeBonus", 2 } } }, { "Disarmis_Grimcloak", Called } } },

    { "Ignivex", 0xFFFF8020, { "spell_wand" }, { "spell_fireball", "Play_Ignivex" },
      { "spell_fireburst", "Play_Ignivex_Hit" },
      { { "Speed", 40 }, { "Acceleration", 50 }, { "Range", 80 }, { "Damage", 60 }, { "Impulse", 30 },
        { "KnockDown", 1 }, { "BlastRadius", 3 }, { "CoreRadius", 1 }, { "BlastDamage", 60 },
        { "MaxShots", 1 }, { "Cooldown", 3 } },
      { { "Ignivex_Aldren" }, { "Ignivex_Grimcloak", Called }, { "Ignivex_Companion" }, { "Ignivex_Dallin" },
        { "Ignivex_Gloomshard" }, { "Ignivex_Kestrin" },
        { "Ignivex_Gorvath", { { "Speed", 24 }, { "Damage", 20 }, { "KnockDown", 0 },
                               { "BlastRadius", 2.5f }, { "BlastDamage", 30 } } } } },

    { "Dolorix", 0xFFD040FF, { "spell_wand" }, { "spell_needle", "Play_Dolorix" },
      { "spell_pop", "Play_Dolorix_Hit" },
      { { "Speed", 60 }, { "Acceleration", 120 }, { "Range", 40 }, { "Damage", 8 }, { "Impulse", 2 },
        { "MaxShots", 20 }, { "Cooldown", 2 }, { "CooldownDelay", 0.5f } },
      { { "Dolorix_Aldren", { { "MinSpread", 1 }, { "MaxSpread", 8 } } }, { "Dolorix_Grimcloak", { { "Damage", 4 } } },
        { "Dolorix_HeavyMG" }, { "Dolorix_Mobile_HMG" },
        { "Dolorix_Dallin" }, { "Dolorix_Gloomshard" }, { "Dolorix_Kestrin_Light" },
        { "Dolorix_Kestrin_Heavy" }, { "Dolorix_Gorvath", { { "Damage", 4 } } } } },

    { "Tardivia", 0xFF3350FF, { "spell_charge", "Play_SpellCharge", "Stop_SpellCharge" },
      { "spell_wisp", "Play_Tardivia" }, { "spell_bubble", "Play_Tardivia_Hit" },
      { { "Speed", 30 }, { "Acceleration", 30 }, { "Damage", 30 }, { "MaxTargets", 4 }, { "MaxShots", 1 },
        { "Cooldown", 3 } },
      { { "Tardivia_Aldren" }, { "Tardivia_TkQ_M08" } } },

    { "Saxifex", 0xFFD8F0E8, { "spell_wand" }, { "spell_lance", "Play_Saxifex" },
      { "spell_rubble", "Play_Saxifex_Hit" },
      { { "Speed", 120 }, { "Range", 200 }, { "Damage", 100 }, { "HeadDamage", 200 }, { "Duration", 4 },
        { "MaxShots", 1 }, { "Cooldown", 1.5f } },
      { { "Saxifex_Aldren" }, { "Saxifex_Grimcloak_Cheap", Called } } },

    { "Wardlight", 0xFFC8E8FF, { "spell_wand", "Play_Wardlight" },
      { "spell_veil", "Play_Wardlight_Wave" }, { "spell_gleam", "Play_Wardlight_Hit" },
      { { "Speed", 15 }, { "Range", 20 }, { "Damage", 5 }, { "ShotInterval", 0.15f } },
      { { "Wardlight_Aldren" } } },

    { "Aegisca", 0xFF50B0FF, { "spell_wand", "Play_Aegisca" },
      { "shield", "Play_AegiscaHold", "Stop_AegiscaHold" },
      { "spell_shatter", "Play_Aegisca_Hit" },
      { { "Radius", 1.2f }, { "Strength", 150 }, { "CastTime", 0.2f }, { "Cooldown", 3 } },
      { { "Aegisca_Aldren", { { "DeflectTime", 0.3f } } }, { "Aegisca_Grimcloak", {}, EnemyGreen },
        { .m_pName = "Aegisca_Kestrin", .m_hasOwnLooks = true } } },

    { "Glimmen", 0xFFE0ECFF, { "spell_wandlight", "Play_Glimmen" }, { "spell_light", "Play_Glimmen" }, {},
      { { "Speed", 15 }, { "Range", 60 }, { "Radius", 6 }, { "Duration", 30 } },
      { { "Glimmen_Aldren" }, { "GlimmenMaxima_Aldren" } } },

    { "Reseravo", 0xFFFFE080, { "spell_wand" }, { "spell_charge", "Play_Reseravo" }, {}, {},
      { { "Reseravo_Velmira" } } },

    { "VolatileFlask", 0xFFFF7020, { "spell_wand" }, { "spell_flask", "Play_Potion" },
      { "spell_blaze", "Play_VolatileFlask_Hit" }, Flask,
      { { "VolatileFlask_Grimcloak" }, { "VolatileFlask_Gloomshard" }, { "VolatileFlask_Kestrin" },
        { "VolatileFlask_CourtyardMortar" }, { "VolatileFlask_Aldren" } } },
    { "Pixletbane", 0xFF40E0D0, { "spell_wand" }, { "spell_flask", "Play_Potion" },
      { "spell_spray", "Play_Potion_Hit" }, Flask, { { "Pixletbane_Aldren", Harmless } } },
    { "GloomDust", 0xFF281838, { "spell_wand" }, { "spell_flask", "Play_Potion" },
      { "spell_gloom", "Play_GloomDust_Hit" }, Flask, { { "GloomDust_Aldren", Harmless } } },
    { "StranguloGas", 0xFF90C020, { "spell_wand" }, { "spell_flask", "Play_Potion" },
      { "spell_gas", "Play_StranguloGas_Hit" }, Flask, { { "StranguloGas_Aldren", Harmless } } },

    { "GiantRock", 0xFFC8C0B0, Rock, Rock, { "spell_rockfall", "Play_Break" },
      { { "KnockDown", 1 }, { "BlastRadius", 3.5f }, { "CoreRadius", 2 }, { "BlastDamage", 120 },
        { "Shootable", 1 } },
      { { "GiantRock" } } },
};
// clang-format on

class SpellWriter
{
public:
    // Keeps references only, so the level and the row must outlive the writer. AddSpells makes a
    // writer for each row and drops it after Write.
    SpellWriter(LevelData& level, const Spell& spell) : m_level(level), m_spell(spell) {}

    // Defines the looks of the type first, then for each caster those that he has for himself, and
    // last the descriptor that refers to them by name.
    void Write() const
    {
        const std::string type = m_spell.m_pType;
        const std::string common = "FX_" + type;
        AddLooks(common, m_spell.m_tint);
        for (const Caster& caster : m_spell.m_casters)
        {
            // Own looks go before an own tint. Torpex_Aldren gets "FX_Torpex", Torpex_Grimcloak
            // "FX_Torpex_E_" and Aegisca_Kestrin "FX_Aegisca_Kestrin". The "_E_" name does not
            // hold the caster, so a row can have only one tinted caster without own looks; a
            // second would define the same names again.
            const std::string effects = caster.m_hasOwnLooks ? std::string("FX_") + caster.m_pName
                                        : caster.m_tint != 0 ? common + "_E_"
                                                             : common;
            // The common looks are already written, and most casters share them. Own looks without
            // an own tint, as for Aegisca_Kestrin, are copies in the colour of the type under
            // another name.
            if (effects != common)
                AddLooks(effects, caster.m_tint != 0 ? caster.m_tint : m_spell.m_tint);
            AddDescriptor(caster, effects);
        }
    }

private:
    // Defines one effect of the level and adds what a spell needs on top: who creates it, how it
    // ends and what is heard.
    void AddLook(const std::string& name, const Look& look, bool playsOnce, std::uint32_t tint) const
    {
        if (!look.m_pEffect)
            return;
        LevelData::Node& effect = DefineEffect(m_level, name, look.m_pEffect, playsOnce, tint);
        effect.Set("Creation", "BySpell").Set("VisibleKill", look.m_vanishes);
        // Both events or neither. The active look of Torpex starts "Play_Torpex" and stops with
        // the default "Spell_RingOut", while the held one of Disarmis names its own stop event.
        if (look.m_pSound)
            effect.Set("AudioStartEvent", look.m_pSound).Set("AudioStopEvent", look.m_pStopSound);
    }

    // AddDescriptor builds the same three names from the same prefix. A suffix that is changed
    // here has to be changed there too, or the descriptor points to an effect that does not exist.
    void AddLooks(const std::string& effects, std::uint32_t tint) const
    {
        AddLook(effects + "Held", m_spell.m_held, false, tint);
        AddLook(effects + "Active", m_spell.m_active, false, tint);
        AddLook(effects + "Impact", m_spell.m_impact, true, tint);
    }

    // Writes the entry under the caster's name, with the prefix that Write chose for him, so the
    // tint does not appear here.
    void AddDescriptor(const Caster& caster, const std::string& effects) const
    {
        const std::string type = m_spell.m_pType;
        LevelData::Node& node = m_level.Add(caster.m_pName);
        node.Set("Type", "Spell").Set("EntityType", type);
        // The type is a std::string, so the texts are compared. Spells that are not in the list
        // get no incantation event.
        if (std::ranges::count(SpokenSpells, type) > 0)
            node.Set("IncantEvent", "Incant_" + type);
        node.Set("HeldEffect", effects + "Held").Set("ActiveEffect", effects + "Active");
        node.Set("ImpactEffect", effects + "Impact");

        // Inserting into a map leaves the keys that it already has, so the caster's values must be
        // there first. Torpex_Aldren keeps his Damage of 25 against the type's 15 and takes over
        // its Impulse of 25. With the two maps swapped the type would win.
        Values values = caster.m_values;
        values.insert(m_spell.m_values.begin(), m_spell.m_values.end());
        // The map holds only floats, but these two keys are switches and are written as true or
        // false: the KnockDown of 0 for Ignivex_Gorvath becomes false. Another switch in the table
        // needs its key in this condition.
        for (const auto& [key, value] : values)
            if (key == "KnockDown" || key == "Shootable")
                node.Set(key.c_str(), value != 0);
            else
                node.Set(key.c_str(), value);
    }

    LevelData& m_level;
    const Spell& m_spell;
};
}

// The looks of the spells use textures that AddEffects puts in the pack, hence the order of the
// first two calls. The rows that follow name these looks.
void AddSpells(PackWriter& pack, LevelData& level)
{
    AddEffects(pack);
    AddSpellLooks(pack);
    for (const Spell& spell : Spells)
        SpellWriter(level, spell).Write();
}
