/*
 * Plays one guard in the mode BlockExit and checks how he reacts to the hero's distance and to his
 * spells. The fixture puts the guard's settings and spells into the yard; the test must enter the
 * yard before Start can begin the mode. It then follows his states through shield, taunt and
 * repel, and last cuts the mode short at various moments to see that nothing of it stays.
 */
#include "BossSceneTest.h"

class GuardScene : public BossSceneTest
{
protected:
    GuardScene()
    {
        // The distances 10, 6 and 3 used below fall beyond 7, between 7 and 4, and within 4, so a
        // change of these radii shifts what the test meets.
        LevelData::Node& guard = m_yard.Add("Guard")
                                     .Set("CastProximity", 4.0f)
                                     .Set("CastAnimation", "Repel")
                                     .Set("NoticeProximity", 7.0f)
                                     .Set("NoticeAnimation", "Taunt1")
                                     .Set("IdleAnimation", "Idle")
                                     .Set("AegiscaRadius", 1.5f)
                                     .Set("TrackPlayer", 1);
        for (const auto& [spell, use] :
             { std::pair("Torpex_Kestrin", "Repel"), { "Aegisca_Kestrin", "Defend" } })
            AddSpell(guard, spell, use);
    }

    static void Start() { BossSceneTest::Start("BlockExit", "Guard"); }
};

TEST_F(GuardScene, HeNoticesTheHeroAndThrowsHimBackButShieldsHimselfFromSpells)
{
    Enter(m_yard);
    Player& hero = *PlayerMgr::GetCurrentPlayer();
    Start();
    Run(1);
    EXPECT_EQ(GetState(), "Idle");
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);

    Click(MouseButton::Left);
    ASSERT_TRUE(RunUntil(IsShielded, 3));
    TakePicture("guard_shield");
    Run(1);
    EXPECT_TRUE(IsShielded());
    ASSERT_TRUE(RunUntil([] { return !IsShielded(); }, 6));
    ASSERT_TRUE(RunUntil([] { return GetState() == "Idle"; }, 8));

    Hold('W');
    ASSERT_TRUE(RunUntil([] { return GetState() == "Taunt1"; }, 4));
    const float health = hero.m_health;
    ASSERT_TRUE(RunUntil([&] { return hero.m_health < health; }, 5));
    TakePicture("guard_repels");
    Release('W');
    hero.m_worldMatrix.SetTranslation({ 10, 0, 0 });
    ASSERT_TRUE(RunUntil([] { return GetState() == "Idle"; }, 10));
    hero.m_worldMatrix.SetTranslation({ 6, 0, 0 });
    Run(2);
    EXPECT_GT(Get().GetForward().x, 0.9f);

    // Nine cuts, three distances by three moments; Select ends the mode wherever it stands.
    for (const float distance : { 10.0f, 6.0f, 3.0f })
        for (const float seconds : { 0.3f, 0.8f, 1.6f })
        {
            hero.m_worldMatrix.SetTranslation({ 0, 0, -distance });
            Start();
            Run(seconds);
            Select("Idle");
            ExpectWhole();
            EXPECT_EQ(GetContext().m_turnRate, 360);
            Run(0.5f);
            EXPECT_FALSE(IsShielded());
            EXPECT_EQ(GetContext().m_layers[BOSS_LAYER_HEAD].m_weight, 0);
        }
}
