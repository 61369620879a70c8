/*
 * Plays the openings of two bridge battles, each with a friend who fights under the mission's
 * control. Describe builds what both share: the floor, the hero, the mission's script, the friend
 * and the marker he goes to. Each test then adds its own enemies, enters the level and waits for
 * the mission's combat state. The conditions passed to RunUntil also restore health at each poll,
 * so that nobody dies before the test has seen what it waits for.
 */
#include "Entity/Spawner2.h"
#include "Entity/Turret.h"
#include "MissionSceneTest.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Hero.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Spawners.h"
#include "SampleData/Formats/NavSurvey.h"

// The two battles on the covered bridge, at their first places. In each of them a friend fights by himself.
class BridgeScene : public MissionSceneTest
{
protected:
    static constexpr Vec3 HerosPlace = { 0, 0, -20 };
    static constexpr Vec3 FriendsPlace = { -12, 0, 6 }; // from which he fights

    void Describe(const char* mission, const char* friendName, const char* friendsMarker)
    {
        m_bridge.Floor(80, 80).Hero(HerosPlace).Script(mission);
        AddEffects(m_bridge.m_pack);
        AddNavigation(m_bridge.m_pack, m_bridge.m_level, "bridge",
                      { { -35, -1, -35 }, { 35, 3, 35 }, HerosPlace });
        // The friend starts 12 away from his marker, so finding him there later proves that he
        // went by himself.
        AddCompanion(m_bridge.m_pack, m_bridge.m_level, friendName, { -12, 0, -6 })
            .Change("GrimcloakType", "Scripted");
        m_bridge.Entity(friendsMarker, "Locator", FriendsPlace);
    }

    Location m_bridge;
};

TEST_F(BridgeScene, CorwenDrawsTheFireForAWhileEachTimeHeShoots)
{
    constexpr char Corwen[] = "NPC_M07a_Corwen";
    constexpr char TurretName[] = "M7a_A_1_SAXIFEX_TURRET_1";
    Describe("mis_07a_bridge_planting_charges", Corwen, "MARKER_M7a_CorwenBridgeLoc1");
    AddTurret(m_bridge.m_pack, m_bridge.m_level, TurretName, { 0, 0, 38 }, "Player_Dallin");
    AddSoldier(m_bridge.m_pack, m_bridge.m_level, "Enemy", "Scripted", { 0, 0, 25 }, 180);
    Enter(m_bridge);
    ASSERT_TRUE(Reaches("M07A_STATE_SNIPER"));
    const auto isAimedAt = [&](const char* name)
    {
        // Topped up at every poll, since the three waits below may last up to 40 seconds each.
        Hero().m_health = Hero().m_maximumHealth;
        Find<Grimcloak2>(Corwen)->m_health = Find<Grimcloak2>("Enemy")->m_health = 1000;
        return Find<Turret>(TurretName)->m_targetName == name;
    };
    // Friend, hero and friend again: the second turn to the friend shows that the fire is drawn
    // each time and not just once.
    for (const char* target : { Corwen, "Player_Dallin", Corwen })
    {
        ASSERT_TRUE(RunUntil([&] { return isAimedAt(target); }, 40)) << target;
        // The turret misses on purpose while it aims at the friend, and not while it aims at the
        // hero.
        EXPECT_EQ(Find<Turret>(TurretName)->m_alwaysMiss, target == Corwen);
    }
    EXPECT_LT(Distance(Find<Grimcloak2>(Corwen)->GetPosition(), FriendsPlace), 1);
}

TEST_F(BridgeScene, ASniperTakesHisPlaceAgainstDallinWhoseDeathLosesTheBattle)
{
    constexpr char Dallin[] = "NPC_M07b_Dallin";
    constexpr char Enemies[] = "SPAWNER_NME_A_GCC";
    constexpr Vec3 SnipersPlace = { 12, 0, 20 };
    constexpr float DallinsHealth = 300;
    Describe("mis_07b_bridge_protect_dallin", Dallin, "MARKER_M7b_Dallin1");
    // Here the hero is Corwen, so he needs a definition of his own; Dallin is the friend.
    DefineHero(m_bridge.m_pack, m_bridge.m_level, "Player_Corwen").SetPlace(HerosPlace, 0);
    m_bridge.Entity("MARKER_M7b_Sniper", "Locator", SnipersPlace);
    DefineSoldier(m_bridge.m_pack, m_bridge.m_level, "Enemy", "Sniper");
    AddSpawner(m_bridge.m_level, Enemies, { { .m_members = { { "Enemy", { 0, 0, 30 } } } } });
    Enter(m_bridge);
    ASSERT_TRUE(Reaches("M07B_STATE_COMBAT", 20));
    EXPECT_LT(Distance(Find<Grimcloak2>(Dallin)->GetPosition(), FriendsPlace), 3);
    const auto isSniperPosted = [&]
    {
        // There is no wave until the spawner has started one, and its member may not have a body
        // yet.
        const Spawner2Wave* const wave = Find<Spawner2>(Enemies)->m_pCurrentWave;
        Grimcloak2* const sniper = wave ? wave->m_members[0].GetGrimcloak2() : nullptr;
        // Keeps both at 300, so that neither can fall while the sniper walks from z 30 to his
        // place.
        if (sniper)
            sniper->m_health = Find<Grimcloak2>(Dallin)->m_health = DallinsHealth;
        return sniper && sniper->m_type == GC2_TYPE_SNIPER &&
               Distance(sniper->GetPosition(), SnipersPlace) < 1;
    };
    EXPECT_TRUE(RunUntil(isSniperPosted, 30));
    // Still the same state, so the friend's death below is what ends the battle.
    EXPECT_EQ(GetState(), "M07B_STATE_COMBAT");

    Find<Grimcloak2>(Dallin)->m_health = 0;
    // The failure comes with a delay: not within 3.5 seconds of the death, but before 5.5.
    Run(3.5f);
    EXPECT_EQ(Game::GetState(), GAME_PLAYING);
    EXPECT_TRUE(RunUntil([] { return Game::GetState() == GAME_MISSION_FAILED; }, 2));
    // Nobody presses anything here: the game goes back to playing by itself within 15 seconds.
    ASSERT_TRUE(RunUntil([] { return Game::GetState() == GAME_PLAYING; }, 15));
    // One more second shows that the old death does not fail the new attempt as well.
    Run(1);
    EXPECT_EQ(Game::GetState(), GAME_PLAYING);
    EXPECT_EQ(Find<Grimcloak2>(Dallin)->m_health, DallinsHealth);
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_SAXIFEX);
}
