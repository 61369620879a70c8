/*
 * Keeps the tuning values of spells in fixed static tables, one per spell type, except that all
 * thrown types share the last one. Clear, Add and Reload fill the tables from nodes of level data,
 * and the look-ups of SpellsMgr read them by type and index. An index comes from FindSpellData and
 * holds until the next Clear, since entries are only appended or overwritten where they are. The
 * queries for range, speed and times go through GetDescriptor, which turns a bad type or index
 * into null.
 */
#include "Spells/SpellDescriptor.h"

#include "Base/Log.h"
#include "Behaviours.h"
#include "GameDB/NamedData.h"
#include "SpellDescriptors.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr float WidestSpread = 9.99f;

// Only the first m_count entries are in use; those behind them may be left from before a Clear.
struct DescriptorTable
{
    int m_count;
    SpellDescriptor m_descriptors[SpellDescriptor::MaxPerType];
};
DescriptorTable s_tables[SPELL_VOLATILE_FLASK + 1];

// Null for what is no spell.
DescriptorTable* GetTable(SpellType type)
{
    // Indexes of thrown things count across all thrown types, so any thrown type leads to the same
    // descriptor with a given index.
    if (IsThrown(type))
        type = SPELL_VOLATILE_FLASK;
    return type >= 0 && type < std::ssize(s_tables) ? &s_tables[type] : nullptr;
}

SpellType ReadType(const NamedData& node)
{
    return SpellTypeByName(node.GetText("EntityType"));
}

int ReadCount(const NamedData& node, const char* key, int most)
{
    // Clamped while still a float, because converting a float beyond the range of int is
    // undefined. The fraction is then cut off: with a most of 100, 250 gives 100, -3 gives 0 and
    // 2.7 gives 2.
    return static_cast<int>(std::clamp<float>(node.GetFloat(key), 0, most));
}

bool Travels(SpellType type)
{
    return GetSpellTraits(type).m_pOps && type != SPELL_AEGISCA && type != SPELL_RESERAVO;
}
}

// Assigns a whole new value, so in a Reload a key that the node lacks goes back to its default and
// keeps nothing of the old entry.
void SpellDescriptor::Read(const NamedData& node, SpellType type)
{
    constexpr int MostRicochets = 100;
    // Read ahead of the rest as the default for head and shield damage: a node with a Damage of 20
    // and a HeadDamage of 50 still gives 20 to shields.
    const float damage = node.GetFloat("Damage");
    *this = {
        .m_name = node.GetText("Name"),
        .m_type = type,
        .m_kind = node.GetInt("Kind"),

        .m_speed = node.GetFloatDefault("Speed", 30),
        .m_acceleration = node.GetFloat("Acceleration"),
        .m_range = node.GetFloatDefault("Range", 50),
        .m_shotInterval = node.GetFloatDefault("ShotInterval", 0.1f),
        .m_ricochets = ReadCount(node, "Ricochets", MostRicochets),
        .m_maxTargets = ReadCount(node, "MaxTargets", MaxVolley),
        .m_airHeight = node.GetFloatDefault("AirHeight", 2),

        .m_damage = damage,
        .m_headDamage = node.GetFloatDefault("HeadDamage", damage),
        .m_shieldDamage = node.GetFloatDefault("ShieldDamage", damage),
        .m_impulse = node.GetFloat("Impulse"),
        .m_knockDown = node.GetBool("KnockDown"),
        .m_duration = node.GetFloat("Duration"),

        .m_blastRadius = node.GetFloat("BlastRadius"),
        .m_coreRadius = node.GetFloat("CoreRadius"),
        .m_blastDamage = node.GetFloat("BlastDamage"),

        .m_castTime = node.GetFloatDefault("CastTime", 0.1f),
        .m_chargeTime = node.GetFloat("ChargeTime"),
        .m_chargeBonus = node.GetFloat("ChargeBonus"),
        .m_reIncantTime = node.GetFloatDefault("ReIncantTime", 5),
        .m_maxShots = node.GetFloat("MaxShots"),
        .m_cooldown = node.GetFloat("Cooldown"),
        .m_cooldownDelay = node.GetFloat("CooldownDelay"),
        .m_minSpread = std::clamp(node.GetFloat("MinSpread"), 0.0f, WidestSpread),
        .m_maxSpread = std::clamp(node.GetFloat("MaxSpread"), 0.0f, WidestSpread),
        .m_shotCamera = node.GetBool("ShotCamera"),

        .m_radius = node.GetFloatDefault("Radius", 1),
        .m_strength = node.GetFloatDefault("Strength", 100),
        .m_deflectTime = node.GetFloat("DeflectTime"),
        .m_shootable = node.GetBool("Shootable"),

        .m_heldEffect = node.GetText("HeldEffect"),
        .m_activeEffect = node.GetText("ActiveEffect"),
        .m_impactEffect = node.GetText("ImpactEffect"),
        .m_incantEvent = node.GetText("IncantEvent"),
    };
}

// Ends every index given out so far. A pointer from GetDescriptor would go on to show whatever Add
// writes to that entry next.
void SpellDescriptors::Clear()
{
    for (DescriptorTable& table : s_tables)
        table.m_count = 0;
}

// Does not look for the name first, so a second node of the same name and type takes an entry of
// its own, and FindSpellData goes on finding the first.
void SpellDescriptors::Add(const NamedData& node)
{
    const SpellType type = ReadType(node);
    DescriptorTable* const table = GetTable(type);
    if (!table)
        LogHook("Spell %s is skipped: %s is no type of spell\n", node.GetText("Name"),
                node.GetText("EntityType"));
    else if (table->m_count == SpellDescriptor::MaxPerType)
        LogHook("Spell %s is skipped: there are %d of its type\n", node.GetText("Name"), table->m_count);
    else
        table->m_descriptors[table->m_count++].Read(node, type);
}

void SpellDescriptors::Reload(const NamedData& node)
{
    const SpellType type = ReadType(node);
    // The entry keeps its place, so whoever holds its index or a pointer to it sees the new
    // values. An index of 0 or more also means that this type has a table, so the result of
    // GetTable is not null here.
    if (const int index = SpellsMgr::FindSpellData(node.GetText("Name"), type); index >= 0)
        GetTable(type)->m_descriptors[index].Read(node, type);
    else
        Add(node);
}

int SpellsMgr::FindSpellData(const NameKey& name, SpellType type)
{
    const NameKey plainName = name.GetText(); // a short name of level data is a key of another kind
    const DescriptorTable* const table = GetTable(type);
    for (int index = 0; table && index < table->m_count; ++index)
        if (table->m_descriptors[index].m_name == plainName)
            return index;
    return -1;
}

const SpellDescriptor* SpellsMgr::GetDescriptor(int descriptor, SpellType type)
{
    const DescriptorTable* const table = GetTable(type);
    return table && descriptor >= 0 && descriptor < table->m_count ? &table->m_descriptors[descriptor]
                                                                   : nullptr;
}

// A false result does not mean that the values were left alone: for SPELL_TARDIVIA they are
// written all the same. They stay untouched without a descriptor or for a type that is not in the
// list.
bool SpellsMgr::GetSpellCastValues(int descriptor, SpellType type, float* first, float* second, float* third)
{
    constexpr SpellType WithHeat[] = { SPELL_TORPEX,   SPELL_DISARMIS, SPELL_IGNIVEX, SPELL_DOLORIX,
                                       SPELL_TARDIVIA, SPELL_SAXIFEX,  SPELL_AEGISCA };
    const SpellDescriptor* const tuning = GetDescriptor(descriptor, type);
    if (!tuning || std::ranges::count(WithHeat, type) == 0)
        return false;
    *first = tuning->m_maxShots;
    *second = tuning->m_cooldown;
    *third = tuning->m_cooldownDelay;
    return type != SPELL_TARDIVIA;
}

// Gives 0 for the two types named first, even without a descriptor, the descriptor's range for
// what travels, and -1 for the rest.
float SpellsMgr::GetSpellRange(int descriptor, SpellType type)
{
    if (type == SPELL_HOVRIN || type == SPELL_BAFFLEX)
        return 0;
    const SpellDescriptor* const tuning = GetDescriptor(descriptor, type);
    return tuning && Travels(type) ? tuning->m_range : -1;
}

float SpellsMgr::GetSpellSpeed(SpellType type, int descriptor)
{
    const SpellDescriptor* const tuning = GetDescriptor(descriptor, type);
    return tuning && Travels(type) ? tuning->m_speed : 0;
}

float SpellsMgr::GetLeadSpeed(int descriptor, SpellType type)
{
    // Those that start from rest take longer than their full speed says.
    switch (type)
    {
    // A full speed of 40 gives 22 here, and 20 for the next three types.
    case SPELL_DISARMIS:
        return GetSpellSpeed(type, descriptor) * 0.55f;
    case SPELL_IGNIVEX:
    case SPELL_DOLORIX:
    case SPELL_TARDIVIA:
        return GetSpellSpeed(type, descriptor) * 0.5f;
    case SPELL_SAXIFEX:
        return GetSpellSpeed(type, descriptor);
    default:
        return GetSpellSpeed(GetDescriptor(descriptor, SPELL_TORPEX) ? SPELL_TORPEX : type, descriptor);
    }
}

float SpellsMgr::GetReIncantTime(int descriptor, SpellType type)
{
    const SpellDescriptor* const tuning = GetDescriptor(descriptor, type);
    return tuning ? tuning->m_reIncantTime : 0;
}
