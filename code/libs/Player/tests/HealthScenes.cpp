/*
 * Plays the hero in a small yard and checks how blows, death and recovery change his health, his
 * movement and the screen. A scene adds what it needs to the yard, enters it, and then sends hits
 * with MakeHit and Strike or lets a turret shoot. Additions to the yard have to stand before
 * Enter, which takes the yard as it is then. Results are read from the live hero, the sounds heard
 * and pictures of the screen.
 */
#include "Game/Game.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "Player/PlayerStats.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

class HeroHealthScene : public HeroSceneTest
{
protected:
    // The wall stands aside at x = 8, so that scenes which walk along z from the origin do not
    // meet it.
    HeroHealthScene() { m_yard.Floor(30, 30).Hero({}).Wall({ 8, 0, 2.25f }, { 4, 1.1f, 0.5f }); }

    static float GetDamage() { return Hero().m_maximumHealth - Hero().m_health; }

    Location m_yard;
};

TEST_F(HeroHealthScene, WhichHitsHurt)
{
    Enter(m_yard);
    const struct
    {
        const char* m_pCase;
        void (*m_pfnPrepare)(HitMessage& hit);
        bool m_hurts;
    } cases[] = {
        { "an enemy's", [](HitMessage&) {}, true },
        { "a friend's blast",
          [](HitMessage& hit)
          {
              hit.m_senderSide = TargetCategory::Good;
              hit.m_mode = HIT_AREA;
          },
          false },
        { "his own blast",
          [](HitMessage& hit)
          {
              hit.m_senderSide = TargetCategory::Good;
              hit.m_mode = HIT_AREA;
              // With his own handle as the sender, the blast hurts although its side is still
              // Good.
              hit.m_sender = Hero().m_handle;
          },
          true },
        { "a script's", [](HitMessage&) { Hero().m_scriptedHit = Player::Invincible = true; }, true },
        { "the next one", [](HitMessage&) { Player::Invincible = true; }, false },
    };
    // The order of the last two cases matters. The script's hit gets past Invincible by
    // m_scriptedHit, and this loop never clears that flag, so the case after it passes only if the
    // one hit has used the flag up.
    for (const auto& c : cases)
    {
        Hero().m_health = Hero().m_maximumHealth;
        Player::Invincible = false;
        HitMessage hit = MakeHit(20);
        c.m_pfnPrepare(hit);
        Strike(hit);
        EXPECT_EQ(GetDamage(), c.m_hurts ? 20 * GetDifficultySettings().m_playerDamageMultiplier : 0)
            << c.m_pCase;
    }
    // Three of the five cases hurt, and the two harmless hits must stay silent.
    EXPECT_EQ(CountHeard("Play_Player_Hit"), 3);
}

TEST_F(HeroHealthScene, ATurretsHitsShowWhereItStandsAndReddenTheScreen)
{
    const auto isRed = [](int red, int green, int blue) { return red > green + 40 && red > blue + 40; };
    AddTurret(m_yard.m_pack, m_yard.m_level, "Turret", { 10, 0, -1 }, "Aldren");
    Enter(m_yard);
    // Half of 45 is 22.5, so little damage is needed to reach the state that is awaited below.
    Hero().m_health = Hero().m_maximumHealth = 45;
    // The yard may show some red of its own, so the last picture is compared with this share and
    // not with zero.
    const float atFirst = TakePicture("hero_unhurt").GetShare(isRed);
    ASSERT_TRUE(RunUntil([] { return WasHeard("Play_Player_Hit"); }, 20));
    Run(0.3f);
    const ScreenPicture hit = TakePicture("hero_hit_from_the_right");
    int pointer = 0;
    // About 80 samples in a row just right of the centre. A sample counts when its red is above
    // 200 and its green below 110, so white or grey does not pass for the pointer.
    for (float x = 0.56f; x < 0.72f; x += 0.002f)
        pointer += (hit.At(x, 0.52f) >> 16) > 200 && (hit.At(x, 0.52f) >> 8 & 0xFF) < 110;
    EXPECT_GE(pointer, 8);

    ASSERT_TRUE(RunUntil([] { return Hero().m_health < Hero().m_maximumHealth / 2; }, 20));
    Run(1.5f);
    EXPECT_GT(TakePicture("hero_hurt").GetShare(isRed), atFirst + 0.02f);
}

TEST_F(HeroHealthScene, TheOptionKeepsHimAlive)
{
    FrontEndPackage package;
    ScreenWriter(package, "Cheats").Group({}).ShownIf("GodBool");
    package.Write(m_yard.m_pack, "cheats");
    Enter(m_yard);
    CeScreen* const screen = CeFrontEndMgr::FindScreen("Cheats");
    // On has to come first, because the hit with the option off leaves him dead.
    for (const bool isOn : { true, false })
    {
        CeFrontEndMgr::SetScreenBool(screen, "GodBool", isOn);
        Game::ReadOptionsFromScreen(screen);
        Strike(MakeHit(1000));
        EXPECT_EQ(Hero().m_dead, !isOn);
    }
}

TEST_F(HeroHealthScene, HealthReturnsAfterADelayAndTwiceAsFastInCover)
{
    Enter(m_yard);
    const auto timeRecovery = []
    {
        Strike(MakeHit(80));
        // Read back after the hit, as the difficulty may scale the 80.
        const float damage = GetDamage();
        int frames = 0;
        for (; GetDamage() > 0 && frames < 1000; ++frames)
            Step();
        // Measured time over expected time, which is the delay plus the damage divided by the
        // rate. With a delay of 2 s, a rate of 40 and 80 damage, 200 frames of 0.02 s give 4 / 4 =
        // 1, and 100 frames give 0.5.
        return frames * 0.02f / (Hero().m_difficultyFactor + damage / Hero().m_healthRechargeRate);
    };
    EXPECT_NEAR(timeRecovery(), 1, 0.02f);
    PutAt({ 8, 0, 1 });
    Press(VK_SPACE);
    EXPECT_NEAR(timeRecovery(), 0.5f, 0.02f);
}

TEST_F(HeroHealthScene, BlowsThrowHimAsFarInFramesOfAnyLength)
{
    Enter(m_yard);
    for (const int milliseconds : FrameTimes)
    {
        SCOPED_TRACE(milliseconds);
        SetFrameTime(milliseconds);
        PutAt({});
        // The sender stands ahead of him, so this blow throws him 1 back along z, and the
        // knock-down below adds 2 more, to -3.
        Strike(MakeHit(1, SPELL_FLAG_FORCE_REACTION));
        EXPECT_EQ(Hero().GetState(), PLR_STATE_GETHIT);
        Run(0.8f);
        EXPECT_EQ(Hero().GetState(), PLR_STATE_MOVE);
        EXPECT_NEAR(Where().z, -1, 0.01f);

        Strike(MakeHit(1, SPELL_FLAG_KNOCK_DOWN));
        // W is held while he lies there and must not shift him, or the final place would be off.
        HoldFor('W', 0.8f);
        EXPECT_EQ(Hero().m_knockDownPhase, KNOCK_DOWN_LIE);
        Strike(MakeHit(1, SPELL_FLAG_KNOCK_DOWN)); // it does not keep him down
        Run(1.4f);
        EXPECT_EQ(Hero().m_knockDownPhase, KNOCK_DOWN_NONE);
        EXPECT_NEAR(Where().z, -3, 0.01f);
    }
}

TEST_F(HeroHealthScene, DeathLeadsBackToTheCheckpointWithItsSpell)
{
    m_yard.Entity("Checkpoint", "Region_Checkpoint", { 0, 0, 4 })
        .Set("StartEnabled", true)
        .Set("Type", "Box")
        .Set("Size", Vec3{ 4, 4, 2 })
        .Set("TriggeredBy", "Aldren");
    AddLocationSound(m_yard.m_level);
    g_gameSettings.m_storyProgress = NameHash("credits"); // so that he has a choice
    Enter(m_yard.Script(StoryLocations[0].m_pMission));
    const GDBHandle first = Hero().m_handle;
    Press('4');
    HoldFor('W', 2);
    // Another spell after the checkpoint, so that Ignivex at the end can come only from what the
    // checkpoint kept.
    Press('1');
    Strike(MakeHit(1000));
    // A state set from outside and a second deadly blow must neither revive him nor count as
    // another death.
    Hero().SetState(PLR_STATE_MOVE);
    Strike(MakeHit(1000, SPELL_FLAG_KNOCK_DOWN));
    Run(1.8f);
    TakePicture("hero_dead");
    EXPECT_EQ(Hero().GetState(), PLR_STATE_DEAD);
    EXPECT_EQ(Hero().m_health, 0);
    EXPECT_EQ(CountHeard("Play_Player_Death"), 1);
    EXPECT_EQ(PlayerStats::Get().m_deaths, 1);

    // A boss's quick-time event heals whomever it finds.
    Hero().m_health = Hero().m_maximumHealth;
    Press('2');
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_TORPEX);

    EXPECT_TRUE(RunUntil([] { return WasHeard("Music_Death"); }, 1));
    const CeScreen* const hint = CeFrontEndMgr::FindScreen("ScreenMess_DeathTip_SCN");
    EXPECT_TRUE(RunUntil([&] { return CeFrontEndMgr::IsScreenActive(hint); }));
    Run(1);
    TakePicture("hero_death_hint");
    // The restart brings a hero with a new handle. The old handle finding nobody is the sign of
    // it, and it has to come although the dead hero's health was filled up above.
    ASSERT_TRUE(RunUntil([&] { return !PlayerMgr::FindPlayer(first); }, 20));
    EXPECT_EQ(GetDamage(), 0);
    Run(0.2f);
    // The box is 2 deep around z = 4, so its near edge, where he walked in, is at 3.
    EXPECT_NEAR(Where().z, 3, 0.2f);
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_IGNIVEX);
}
