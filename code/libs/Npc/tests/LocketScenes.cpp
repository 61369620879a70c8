/*
 * Runs one scene for each of three attacks of a locket, with only that attack's chance set to 100.
 * It checks that nothing is cast during the first rest, then counts the spells of one attack and
 * checks that the hero was hurt.
 */
#include "Npc/Gloomshard.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

#include <set>

namespace
{
struct LocketAttack
{
    const char* m_pChance;
    SpellType m_spell;
    // Both bounds are inclusive.
    int m_leastCast;
    int m_mostCast;
    float m_seconds; // which ends before the next attack begins
};

class LocketScene : public SceneTest, public testing::WithParamInterface<LocketAttack>
{
};
}

TEST_P(LocketScene, ItAttacksAndRestsInTurn)
{
    const LocketAttack& attack = GetParam();
    Location crypt;
    crypt.Floor(40, 40).Hero({});
    AddEffects(crypt.m_pack);
    crypt.Add("Attacks")
        .Set("AcquireTargetDist", 30.0f)
        .Set("KeepTargetDist", 40.0f)
        .Set("GloomshardEffect", "VFX_Gloomshard")
        .Set(attack.m_pChance, 100.0f);
    AddCreature(crypt.m_pack, crypt.m_level, "Gloomshard", "Locket", { 0, 1, 12 }, 180)
        .Change(NameKey::MakeIndexed("NPCAttributes", 0), "Attacks");
    Enter(crypt);

    Player& hero = *PlayerMgr::GetCurrentPlayer();
    const float health = hero.m_health;
    float lowest = health;
    // Holds handle ids, so a spell that lives for many frames counts once.
    std::set<std::uint32_t> cast;
    // Runs at each check. It notes the lowest health and restores it at once, so the hero outlives
    // the attack, and it returns false so that the wait uses its full time.
    const auto watch = [&]
    {
        lowest = std::min(lowest, std::exchange(hero.m_health, health));
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            if (spell.m_type == attack.m_spell)
                cast.insert(spell.m_handle.m_id);
        return false;
    };
    RunUntil(watch, 3.9f); // the first rest
    EXPECT_EQ(cast.size(), 0);
    // Ends at the first cast, which makes the counting below start with the attack. Calling watch
    // first keeps it running at every check.
    RunUntil([&] { return watch() || !cast.empty(); }, 2);
    RunUntil(watch, 0.5f);
    TakePicture(std::string("locket ") + attack.m_pChance);
    RunUntil(watch, attack.m_seconds);
    EXPECT_GE(cast.size(), attack.m_leastCast);
    EXPECT_LE(cast.size(), attack.m_mostCast);
    EXPECT_LT(lowest, health);
}

INSTANTIATE_TEST_SUITE_P(All, LocketScene,
                         testing::Values(LocketAttack{ "MortarAttackProbability", SPELL_VOLATILE_FLASK, 3, 5,
                                                       4 },
                                         LocketAttack{ "MissileAttackProbability", SPELL_IGNIVEX, 3, 5, 4 },
                                         LocketAttack{ "DolorixAttackProbability", SPELL_DOLORIX, 3, 5, 7 }));
