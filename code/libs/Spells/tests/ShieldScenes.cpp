/*
 * Puts shields before fighters and the hero and checks what they stop, what breaks them and what
 * they send back. A fighter's shield is cast, released and then kept up by Sustain while the game
 * runs; the hero's stays up through a held key. When a fighter's shield breaks, its owner receives
 * a hit of type SPELL_AEGISCA, whose flags tell how it was lost. A deflected shot reaches its
 * shooter under the same type.
 */
#include "Player/PlayerStats.h"
#include "Spells/tests/SpellSceneTest.h"

namespace
{
class SpellShieldScene : public SpellSceneTest
{
protected:
    // A shield that is merely cast does not protect yet; the release raises it. The caller must
    // sustain it from then on.
    static GDBHandle RaiseShield(const Fighter& fighter)
    {
        const GDBHandle shield = Cast(fighter, SPELL_AEGISCA, "Aegisca_Grimcloak", {});
        SpellsMgr::ReleaseSpell(&shield);
        return shield;
    }

    static void HeroShields()
    {
        Hold(VK_LSHIFT);
        // A failed assertion leaves this helper but not the scene that called it. The key stays
        // held, so the caller has to release it.
        ASSERT_TRUE(RunUntil([] { return Hero().m_castControl.m_state == CAST_SHIELDING; }, 0.5f));
    }
};
}

TEST_F(SpellShieldScene, ADuelerShieldsInTimeAndIsDispelled)
{
    EnterYard();
    Fighter& dueler = Fighter::Spawn({ 0, 0, 25 });
    HeroCastsAt(dueler.GetChest(), 0);
    IncomingSpell incoming;
    // Waits until the hero's shot is on its way towards a sphere of radius 1 around the chest, as
    // a dueler would, and raises the shield only then.
    ASSERT_TRUE(RunUntil(
        [&] {
            return SpellsMgr::FindIncomingSpell(&incoming, { dueler.GetChest(), 1 });
        },
        1));
    const GDBHandle shield = RaiseShield(dueler);
    Sustain(shield, 1);
    EXPECT_TRUE(dueler.m_hits.empty());
    EXPECT_TRUE(WasHeard("Play_Torpex_Hit"));

    const int dispelled = PlayerStats::Get().m_shieldsDispelled;
    Select(SPELL_DISARMIS);
    HeroCastsAt(dueler.GetChest(), 0);
    Sustain(shield, 2);
    Step(2);
    ASSERT_EQ(dueler.m_hits.size(), 1u);
    EXPECT_EQ(dueler.m_hits[0].m_spellType, SPELL_AEGISCA);
    // A dispelled shield knocks its owner down but costs him no health.
    EXPECT_EQ(dueler.m_hits[0].m_flags, SPELL_FLAG_KNOCK_DOWN);
    EXPECT_EQ(dueler.m_health, 100);
    EXPECT_EQ(PlayerStats::Get().m_shieldsDispelled, dispelled + 1);
}

TEST_F(SpellShieldScene, ShotsAndBlastsWearItOutAndItsOwnSidePasses)
{
    EnterYard();
    Fighter& dueler = Fighter::Spawn({ 10, 0, 10 });
    Fighter& comrade = Fighter::Spawn({ 10, 0, 14 });
    Fighter& attacker = Fighter::Spawn({ 10, 0, 3 }, TargetCategory::Good);
    Cast(dueler, SPELL_AEGISCA, "Aegisca_Grimcloak", {}); // not raised yet
    Launch(attacker, SPELL_TORPEX, "Torpex_Dallin", dueler.GetChest());
    Run(0.5f);
    // The shot takes 15 from a dueler whose shield is cast but not released.
    EXPECT_EQ(dueler.m_health, 85);

    const GDBHandle shield = RaiseShield(dueler);
    // Flies from behind the dueler through his raised shield, and must still take its 15 from the
    // attacker.
    Launch(comrade, SPELL_TORPEX, "Torpex_Grimcloak", attacker.GetChest());
    Launch(attacker, SPELL_IGNIVEX, "Ignivex_Companion", dueler.GetChest());
    Sustain(shield, 1);
    EXPECT_EQ(attacker.m_health, 85);
    EXPECT_EQ(dueler.m_hits.size(), 1u);

    // Shot and blast have left about 35 of its 150 points.
    for (int shot = 0; shot < 3; ++shot)
    {
        EXPECT_EQ(Get(shield).m_phase, SPELL_ACTIVE);
        Launch(attacker, SPELL_TORPEX, "Torpex_Dallin", dueler.GetChest());
        Sustain(shield, 0.4f);
    }
    Step(2);
    ASSERT_EQ(dueler.m_hits.size(), 2u);
    EXPECT_EQ(dueler.m_hits[1].m_spellType, SPELL_AEGISCA);
    // Unlike a dispelled shield, one that is worn out does not knock its owner down.
    EXPECT_EQ(dueler.m_hits[1].m_flags, 0u);
    EXPECT_EQ(dueler.m_health, 85);
}

TEST_F(SpellShieldScene, RaisedJustInTimeItSendsAShotBack)
{
    EnterYard();
    const float health = Hero().m_health;
    for (const auto& [type, descriptor] :
         { std::pair(SPELL_TORPEX, "Torpex_Grimcloak"), std::pair(SPELL_DOLORIX, "Dolorix_Grimcloak") })
    {
        const int deflected = PlayerStats::Get().m_deflected;
        Fighter& soldier = Fighter::Spawn({ 2, 0, 4 });
        HeroShields();
        for (int shot = 0; shot < 2; ++shot) // the second comes too late
        {
            Launch(soldier, type, descriptor, HerosChest() + WorldUp * 0.5f);
            Run(1);
        }
        // Just the first shot comes back. The second arrives a second later, when the shield
        // merely absorbs it.
        ASSERT_EQ(soldier.m_hits.size(), 1u) << descriptor;
        EXPECT_EQ(soldier.m_hits[0].m_spellType, SPELL_AEGISCA);
        EXPECT_EQ(soldier.m_hits[0].m_flags, SPELL_FLAG_DEFLECTED);
        // The shot sent back counts as the hero's own, so he is its sender.
        EXPECT_EQ(soldier.m_hits[0].m_sender.m_id, Hero().m_handle.m_id);
        EXPECT_EQ(PlayerStats::Get().m_deflected, deflected + 1);
        Release(VK_LSHIFT);
        soldier.Remove();
        // Gives the shield time to go down, so that the next round raises it anew.
        Run(0.2f);
    }
    EXPECT_EQ(Hero().m_health, health);
}

TEST_F(SpellShieldScene, ItTakesABlowButNotTheDragonsFire)
{
    EnterYard();
    const Fighter& dragon = Fighter::Spawn({ 0, 0, 5 });
    const float health = Hero().m_health;
    HeroShields();
    dragon.SendMeleeHit(Hero().m_handle, 20, 0, TargetCategory::Evil, 20);
    Step(2);
    EXPECT_EQ(Hero().m_health, health);

    // Differs from the blow above in its last number alone, and that is enough to get through the
    // shield.
    dragon.SendMeleeHit(Hero().m_handle, 20, 0, TargetCategory::Evil, 5000);
    Step(2);
    EXPECT_LT(Hero().m_health, health);
    Run(2.7f); // though he holds the key
    EXPECT_EQ(Hero().m_castControl.m_state, CAST_IDLE);
    // He can shield again after the pause, although the key was not released in between.
    HeroShields();
}
