#pragma once

#include "BossBattles/src/BossContext.h"
#include "BossBattles/src/BossSettings.h"

struct LiveSpell;
struct SpellDescriptor;

// What a fight casts a spell for. Also how a cast chooses its spell: by that, or by one of the first two and
// the last.
enum BossSpellUse : std::int32_t
{
    SPELL_USE_BY_NAME = 0,
    SPELL_USE_ANY = 1,
    SPELL_USE_ATTACK = 2,
    SPELL_USE_DEFEND = 3,
    SPELL_USE_REPEL = 4,
    SPELL_USE_DEATH_BLOW = 5,
    SPELL_USE_ATTACK_LIGHT = 6,
    SPELL_USE_ATTACK_MEDIUM = 7,
    SPELL_USE_ATTACK_LARGE = 8,
    SPELL_USE_ATTACK_MULTI_SHOT = 9,
    SPELL_USE_ATTACK_POTION = 10,
    SPELL_USE_ANY_WEIGHTED = 11,
    SPELL_USE_OTHER = 12, // of settings that name none of these
};

// A spell that a boss may cast in a fight, and the one that he has cast by it last.
struct SpellSettings
{
    NameKey m_name;
    float m_chargeTime = 0;
    std::int32_t m_probability = 0; // a weight among those of one use
    BossSpellUse m_use = SPELL_USE_OTHER;
    SpellType m_type = SPELL_NONE;
    std::int32_t m_descriptor = -1;
    const SpellDescriptor* m_pDescriptor = nullptr;
    GDBHandle m_liveSpell;

    // Held at the wand, but for a shield, which stands at once. Nothing when too many live.
    void Cast(const BossContext& context, const Vec3& direction, const Vec3& aimPoint);
    LiveSpell* GetLiveSpell() const; // null when it has ended
    void UpdateCast(const BossContext& context, const Vec3* direction, const Vec3* aimPoint) const;
    // A held spell follows the wand, and a stream goes on, only while this is called in each frame. False,
    // and the spell forgotten, when it has ended.
    bool Sustain(const BossContext& context);
    void Launch() const;
    void Cancel(); // what flies goes on

    bool Serves(BossSpellUse use) const { return use == SPELL_USE_ANY_WEIGHTED || use == m_use; }
    float GetSpeed() const;
    float GetAcceleration() const;
};

// The spells of a fight. It holds no memory.
struct SpellSettingsSet
{
    static constexpr int MaxSpells = 8; // further ones are ignored

    std::int32_t m_count = 0;
    SpellSettings m_spells[MaxSpells];

    // Each "Spell" is followed by its "ChargeTime", "Probability" and "SpellUse". A type that bosses do not
    // cast is passed over.
    void Read(const BossSettings& settings);
    // Null when there is none. By a name that no spell has it is the first.
    SpellSettings* Choose(BossSpellUse use, const NameKey& name = {});
};

// Where to shoot so as to meet a target that keeps its velocity, with a spell that gathers speed from rest.
// False, and `out` untouched, when there is no telling.
bool AimPredict(const Vec3& position, const Vec3& aimPoint, const Vec3& targetVelocity, float speed,
                float acceleration, Vec3* out);
