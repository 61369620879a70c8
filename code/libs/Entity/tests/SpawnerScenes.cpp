#include "AI/Squad.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Spawners.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

namespace
{
class SpawnerScene : public SceneTest
{
protected:
    SpawnerScene()
    {
        m_yard.Floor(40, 40).Hero({ 0, 0, -15 });
        DefineSoldier(m_yard.m_pack, m_yard.m_level, "Guard", "Cover");
        DefineSoldier(m_yard.m_pack, m_yard.m_level, "Duelist", "Dueler").SetPlace({ 0, 0, 12 }, 180);
    }

    static Spawner2& Guards() { return *Find<Spawner2>("Guards"); }
    static Grimcloak2* GetSoldier(int wave, int member)
    {
        return Guards().GetWave(wave)->GetMember(member)->GetGrimcloak2();
    }

    Location m_yard;
};
}

TEST_F(SpawnerScene, ThreeWavesEndEachInItsOwnWayAndReinforcementsFollow)
{
    const SentWave wave = { .m_members = { { "Guard", { -3, 0, 5 } }, { "Guard", { 3, 0, 5 } } },
                            .m_delay = 0.5f };
    SentWave last = wave;
    last.m_followers = { "Duelist" };
    AddSpawner(m_yard.m_level, "Guards", { wave, wave, last }).Set("Squad", "Squad");
    m_yard.Entity("Squad", "Squad").Set("SquadType", "Free");
    Enter(m_yard);
    EXPECT_EQ(g_grimcloakCount, 0);
    Run(0.6f);
    ASSERT_EQ(g_grimcloakCount, 2);
    EXPECT_NEAR(GetSoldier(0, 0)->GetPosition().x, -3, 1.5f);
    EXPECT_NEAR(GetSoldier(0, 1)->GetPosition().x, 3, 1.5f);
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(Find<Squad>("Squad")->FindMember(&GetSoldier(0, i)->m_handle)->IsPresent());
    EXPECT_FALSE(Guards().IsFinished() || Guards().IsCurrentWaveGone());

    Guards().RequestKillForCurrentWave();
    EXPECT_TRUE(RunUntil([] { return Guards().m_currentWaveIndex == 1; }));
    EXPECT_TRUE(RunUntil([] { return GetSoldier(1, 1) && g_grimcloakCount == 2; }));

    Guards().KillCurrentWaveMembers(false);
    EXPECT_TRUE(RunUntil([] { return Guards().m_currentWaveIndex == 2 && GetSoldier(2, 1); }));

    EXPECT_TRUE(RunUntil(
        []
        {
            Guards().DismissCurrentWaveInTurn();
            return Guards().IsFinished();
        }));
    EXPECT_TRUE(Guards().IsCurrentWaveGone());
    Run(6);
    EXPECT_EQ(g_grimcloakCount, 1); // the follower, who belongs to no wave
    EXPECT_TRUE(Exists("Guards"));
}

TEST_F(SpawnerScene, OnlySoManyAreThereAtOnce)
{
    const SentMember guard = { "Guard", { 0, 0, 5 } };
    AddSpawner(
        m_yard.m_level, "Guards",
        { { .m_members = { guard, guard, guard, guard }, .m_initial = 1, .m_maximum = 2, .m_rate = 0.5f } });
    Enter(m_yard);
    Run(3);
    EXPECT_EQ(g_grimcloakCount, 2);
    EXPECT_EQ(Guards().GetRemainingCount(), 4);
    GetSoldier(0, 0)->StartDisflitstride();
    EXPECT_TRUE(RunUntil([] { return GetSoldier(0, 2) != nullptr; }));
    EXPECT_EQ(Guards().GetRemainingCount(), 3);

    Guards().m_stopAfterWave = Guards().GetWave(0)->m_stopSpawning = true;
    Guards().KillCurrentWaveMembers(true);
    Step(2);
    EXPECT_TRUE(Guards().IsFinished());
    EXPECT_EQ(g_grimcloakCount, 0);
}

// Each time the location's end looks for what was left behind.
TEST_F(SpawnerScene, ItMayGoAtEachPointOfItsLife)
{
    const SentWave wave = {
        .m_members = { { "Guard", { -3, 0, 5 } }, { "Nobody", {} }, { "Guard", { 3, 0, 5 } } },
        .m_delay = 0.3f,
        .m_initial = 1
    };
    AddSpawner(m_yard.m_level, "Guards", { wave, wave }).Change("Creation", "Never");
    Enter(m_yard);
    for (const float seconds : { 0.0f, 0.2f, 0.4f, 1.5f, 3.0f })
    {
        CreateEntity("Guards");
        Run(seconds);
        KillEntity(false, "Guards");
        EXPECT_TRUE(RunUntil([] { return g_grimcloakCount == 0; })) << seconds;
    }
    CreateEntity("Guards");
    Run(2);
}
