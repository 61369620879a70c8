/*
 * Turns a fight's script elements into a table of castable spells, picks one by name, use or
 * weight, and carries it through its cast. Read fills the set, and Choose hands out a pointer into
 * it, so a later Read overwrites what that pointer shows. Cast stores a handle in m_liveSpell, and
 * UpdateCast, Sustain, Launch and Cancel act through it. AimPredict stands apart: it works out a
 * direction from a speed and an acceleration such as GetSpeed and GetAcceleration return.
 */
#include "SpellSettings.h"

#include "BossBattles/BossEntity.h"
#include "BossBattles/EnumTable.h"
#include "LevelMgr/LevelMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr EnumTable::Entry Uses[] = {
    { "Attack", SPELL_USE_ATTACK },
    { "Defend", SPELL_USE_DEFEND },
    { "Repel", SPELL_USE_REPEL },
    { "DeathBlow", SPELL_USE_DEATH_BLOW },
    { "AttackLight", SPELL_USE_ATTACK_LIGHT },
    { "AttackMedium", SPELL_USE_ATTACK_MEDIUM },
    { "AttackLarge", SPELL_USE_ATTACK_LARGE },
    { "AttackMultiShot", SPELL_USE_ATTACK_MULTI_SHOT },
    { "AttackPotion", SPELL_USE_ATTACK_POTION },
};

// Read passes over a spell whose type is not listed here, even when it has a descriptor.
constexpr SpellType CastTypes[] = { SPELL_TORPEX,    SPELL_DISARMIS,       SPELL_IGNIVEX, SPELL_DOLORIX,
                                    SPELL_SNAKEWHIP, SPELL_VOLATILE_FLASK, SPELL_AEGISCA };

bool HasSpeed(SpellType type)
{
    return type != SPELL_AEGISCA && type != SPELL_SNAKEWHIP;
}

// The first value of each key counts: the spells after this one have their own.
void ReadKeys(SpellSettings* spell, const BossSettings& settings)
{
    if (const NamedDataElement* const time = settings.Find("ChargeTime"))
        spell->m_chargeTime = time->GetFloat();
    if (const NamedDataElement* const probability = settings.Find("Probability"))
        spell->m_probability = static_cast<std::int32_t>(probability->m_value);
    // A use that is not in the table gives a negative value and leaves SPELL_USE_OTHER. Such a
    // spell can still be chosen by name or by the two kinds of any.
    if (const NamedDataElement* const use = settings.Find("SpellUse"))
        if (const int value = EnumTable{ Uses }.Find(settings.GetText(*use)); value >= 0)
            spell->m_use = static_cast<BossSpellUse>(value);
}
}

void SpellSettings::Cast(const BossContext& context, const Vec3& direction, const Vec3& aimPoint)
{
    // The snakewhip gets the whole way from the wand to the aim point, length included; the other
    // types get the caller's direction.
    const Vec3 toAim = aimPoint - context.m_wandTip.GetTranslation();
    SpellsMgr::Cast(m_type, &m_liveSpell, m_descriptor,
                    { .m_caster = context.m_pBoss->m_handle,
                      .m_casterKind = NPC_BOSS,
                      .m_side = context.m_pBoss->m_category,
                      .m_aim = { .m_pCasterMatrix = &context.m_pBoss->m_worldMatrix,
                                 .m_pLaunchMatrix = &context.m_wandTip,
                                 .m_pDirection = m_type == SPELL_SNAKEWHIP ? &toAim : &direction,
                                 .m_pTargetPoint = &aimPoint } });
    if (m_type == SPELL_AEGISCA)
        SpellsMgr::ReleaseSpell(&m_liveSpell);
}

LiveSpell* SpellSettings::GetLiveSpell() const
{
    // The handle may still find a spell that is ending. It counts as gone here, so Sustain gives
    // it up.
    LiveSpell* const spell = SpellsMgr::FindSpell(&m_liveSpell);
    return spell && spell->m_phase != SPELL_ENDING ? spell : nullptr;
}

void SpellSettings::UpdateCast(const BossContext& context, const Vec3* direction, const Vec3* aimPoint) const
{
    SpellsMgr::UpdateSpellCast(&m_liveSpell, { .m_pCasterMatrix = &context.m_pBoss->m_worldMatrix,
                                               .m_pLaunchMatrix = &context.m_wandTip,
                                               .m_pDirection = direction,
                                               .m_pTargetPoint = aimPoint });
}

bool SpellSettings::Sustain(const BossContext& context)
{
    if (!GetLiveSpell() || SpellsMgr::SustainSpell(&m_liveSpell, 0) == SustainResult::Ended)
    {
        m_liveSpell = {};
        return false;
    }
    UpdateCast(context, nullptr, nullptr);
    return true;
}

void SpellSettings::Launch() const
{
    SpellsMgr::LaunchSpell(&m_liveSpell);
}

void SpellSettings::Cancel()
{
    // The cancel needs the handle, so it is cleared afterwards. Launch keeps it, so a spell in
    // flight can still be looked up.
    SpellsMgr::CancelSpell(&m_liveSpell);
    m_liveSpell = {};
}

float SpellSettings::GetSpeed() const
{
    // The two types without a speed answer 1 here and in GetAcceleration, values that pass the
    // zero checks of AimPredict.
    return HasSpeed(m_type) ? m_pDescriptor->m_speed : 1;
}

float SpellSettings::GetAcceleration() const
{
    return HasSpeed(m_type) ? m_pDescriptor->m_acceleration : 1;
}

void SpellSettingsSet::Read(const BossSettings& settings)
{
    *this = {};
    for (std::size_t i = 0; i < settings.m_elements.size() && m_count < MaxSpells; ++i)
    {
        if (strcmp(settings.GetName(settings.m_elements[i]), "Spell") != 0)
            continue;
        const NameKey name = settings.GetText(settings.m_elements[i]);
        const NamedData* const node = LevelMgr::FindActiveNamedData(name);
        if (!node)
            FATAL("Missing Spell name");
        const SpellType type = SpellTypeByName(node->GetText("EntityType"));
        const int descriptor = SpellsMgr::FindSpellData(name, type);
        const SpellDescriptor* const data = SpellsMgr::GetDescriptor(descriptor, type);
        if (!data || std::ranges::count(CastTypes, type) == 0)
            continue;
        SpellSettings& spell = m_spells[m_count++];
        spell = { .m_name = name, .m_type = type, .m_descriptor = descriptor, .m_pDescriptor = data };
        // The search starts at the element after the name, so each spell needs its own keys ahead
        // of the next "Spell".
        ReadKeys(&spell, settings.From(i + 1));
    }
}

SpellSettings* SpellSettingsSet::Choose(BossSpellUse use, const NameKey& name)
{
    const std::span<SpellSettings> spells(m_spells, m_count);
    if (spells.empty())
        return nullptr;
    if (use == SPELL_USE_BY_NAME)
    {
        const auto found = std::ranges::find(spells, name, &SpellSettings::m_name);
        return found == spells.end() ? m_spells : &*found;
    }
    if (use == SPELL_USE_ANY)
        return &spells[rand() % spells.size()];

    int sum = 0;
    for (const SpellSettings& spell : spells)
        sum += spell.Serves(use) ? spell.m_probability : 0;
    // Spells of this use that weigh 0 together count as none. The weighted choice among all goes
    // on with a draw of 0 and takes the first spell.
    if (sum == 0 && use != SPELL_USE_ANY_WEIGHTED)
        return nullptr;
    // The weights are taken off the draw until it is used up. With weights 1 and 3 the draw is 0
    // to 4: 0 and 1 take the first spell, 2 to 4 the second.
    int draw = sum > 0 ? rand() % (sum + 1) : 0;
    for (SpellSettings& spell : spells)
        if (spell.Serves(use) && (draw -= spell.m_probability) <= 0)
            return &spell;
    return nullptr;
}

bool AimPredict(const Vec3& position, const Vec3& aimPoint, const Vec3& targetVelocity, float speed,
                float acceleration, Vec3* out)
{
    const float distance = Distance(position, aimPoint);
    if (distance < FLT_MIN || acceleration * acceleration < FLT_MIN || speed <= 0)
        return false;
    const float toFullSpeed = speed / acceleration;
    // First as if the spell gathered speed all the way. If full speed comes sooner, the rest of
    // the way is flown at that speed: for distance 30, speed 10 and acceleration 10 that is 5 in
    // the first second, then 25 in 2.5 s, so 3.5 s in all.
    float time = std::sqrt(2 * distance / acceleration);
    if (time > toFullSpeed)
        time = (distance - acceleration * toFullSpeed * toFullSpeed / 2) / speed + toFullSpeed;
    // The time is that to the present aim point and is not refined for where the target will be.
    // After 3.5 s a target moving at 2 is led by 7.
    Vec3 way = aimPoint + targetVelocity * time - position;
    if (way.Normalize() < FLT_MIN)
        return false;
    *out = way;
    return true;
}
