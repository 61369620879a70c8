/*
 * Plays what concerns a boss outside the chases and duels: health and its saving, idling, running,
 * patrolling, handing him to a timeline, prompts and game events. The scenes put scripts and
 * entities into the yard before Enter and then act on the live boss. Several select another mode
 * in the middle of something and check that the old one has cleaned up. The scenes with prompts
 * also watch the game clock, which is global and so outlasts both the mode and the level.
 */
#include "AnimMgr/AnimObj.h"
#include "BossSceneTest.h"
#include "Camera/CameraMgr.h"
#include "Entity/SlowMotionControl.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"

namespace
{
class BossScene : public BossSceneTest
{
protected:
    static std::string GetState() { return Get().m_pAnimObj->GetCurrentStateName(-1); }

    // Hides the fixture's Hit, so that a scene can fill in the whole message, with head damage,
    // hit group and sender.
    static void Hit(const HitMessage& hit)
    {
        EventSys::Send(&Get().m_handle, &hit);
        Step(2);
    }
};
}

TEST_F(BossScene, HeStandsAndHisHealthShowsInTheBar)
{
    Enter(m_yard);
    CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_visible = true;
    Run(2);
    EXPECT_EQ(GetState(), "Idle");
    EXPECT_LT(Distance(Get().GetPosition(), {}), 0.01f);
    EXPECT_EQ(CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_value, 1200);

    // The hit group decides which damage counts: 1200 - 30 = 1170 for the body, then 1170 - 100 =
    // 1070 for the head. The third hit differs only in its sender and must take nothing.
    HitMessage hit;
    hit.m_bodyDamage = 30;
    hit.m_headDamage = 100;
    Hit(hit);
    EXPECT_EQ(Get().m_health, 1170);
    hit.m_hitGroup = COLLISION_GROUP_HEAD;
    Hit(hit);
    EXPECT_EQ(Get().m_health, 1070);
    hit.m_senderType = NPC_GRIMCLOAK2; // on the hero's side
    Hit(hit);
    EXPECT_EQ(Get().m_health, 1070);
    EXPECT_EQ(CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_value, 1070);
    TakePicture("boss");
}

TEST_F(BossScene, TheSlowingSpellHurtsOnceInASecondWithoutIt)
{
    Enter(m_yard);
    HitMessage hit;
    hit.m_bodyDamage = 10;
    hit.m_spellType = SPELL_TARDIVIA;
    // Each row holds the pause after a hit and the health right after it. The third hit comes 1.2
    // seconds after the first but only 0.6 after the second, and still does nothing: a hit that is
    // ignored starts the second anew. After a pause of 1.1 the fourth one hurts.
    for (const auto& [pause, health] :
         { std::pair(0.6f, 1190.0f), { 0.6f, 1190.0f }, { 1.1f, 1190.0f }, { 0, 1180 } })
    {
        Hit(hit);
        EXPECT_EQ(Get().m_health, health);
        Run(pause);
    }
}

TEST_F(BossScene, HisHealthIsRestoredUnlessItWasNeverSaved)
{
    Enter(m_yard);
    PersistentDataChunk* const chunk = PersistentDataMgr::FindOrAddChunk(1);
    // Nothing of his is in the chunk yet, so restoring must leave his health alone instead of
    // making it 0.
    Get().RestoreState(chunk, "Gorvath");
    EXPECT_EQ(Get().m_health, 1200);
    Get().m_health = 120;
    Get().SaveState(chunk, "Gorvath");
    // Set back to full, so that the 120 can come only from the chunk.
    Get().m_health = 1200;
    Get().RestoreState(chunk, "Gorvath");
    EXPECT_EQ(Get().m_health, 120);
}

TEST_F(BossScene, TheGlowsOfTheIdleBossGoWithTheMode)
{
    FightScript(m_yard, "Gorvath")
        .Mode("Idle")
        .With("FeetVFX", "FX_Taunt_Glow")
        .With("WandVFX", "FX_Wand_Glow");
    Enter(m_yard);
    const auto areThere = [] { return Exists("FX_Taunt_Glow") && Exists("FX_Wand_Glow"); };
    Run(0.5f);
    EXPECT_TRUE(areThere());
    TakePicture("boss_glows");
    // Losing the code's control must not end the glows; leaving the mode must.
    Get().m_codeControlled = false;
    Run(0.5f);
    EXPECT_TRUE(areThere());
    Select("Timeline");
    Run(1);
    EXPECT_FALSE(Exists("FX_Taunt_Glow") || Exists("FX_Wand_Glow"));
}

TEST_F(BossScene, HeRunsAlongASpline)
{
    DescribeBezier(m_yard.Entity("Way", "CubicBezier"), { { 0, 0, 0 }, { 0, 0, 8 }, { 8, 0, 8 } },
                   { 1, 0, 1 });
    FightScript(m_yard, "Gorvath")
        .Mode("RunOnSpline")
        .With("SplinePath", "Way")
        .With("StartDelay", 1.0f)
        .With("TurnRate", 180.0f);
    Enter(m_yard);
    // Still within the start delay of 1 second, so he has not moved off yet.
    Run(0.8f);
    EXPECT_EQ(GetState(), "Idle");
    // The way goes along z first and then bends to x. Past x 6 he is on its last stretch and has
    // to face along it.
    ASSERT_TRUE(RunUntil([] { return Get().GetPosition().x > 6; }, 8));
    EXPECT_EQ(GetState(), "Run");
    EXPECT_GT(Get().GetForward().x, 0.8f);
}

TEST_F(BossScene, ATimelineHasHimUntilTheCodeGetsHimBack)
{
    Enter(m_yard);
    GameEventManager::Fire("BossControlByTimeline", "Gorvath");
    Get().PlaceFromTrack(true, MakeTranslation({ 3, 0, 3 }), nullptr); // it faces the other way
    Run(1);
    EXPECT_LT(Distance(Get().GetPosition(), { 3, 0, 3 }), 0.01f);
    EXPECT_LT(Get().GetForward().z, -0.99f);
    GameEventManager::Fire("BossControlByCode", "Gorvath");
    Run(1);
    EXPECT_LT(Get().GetForward().z, -0.99f);
    // Mode names are matched with their case: Idle exists, idle is a fatal error.
    EXPECT_FATAL(Select("idle"), "Missing Mode idle");
}

TEST_F(BossScene, OnPatrolHeAppearsWalksAndVanishesUntilAnotherModeShowsHim)
{
    FightScript(m_yard, "Gorvath").Mode("Patrol");
    Enter(m_yard);
    // He vanishes twice. The first time belongs to his appearing, and he can still be aimed at;
    // the second ends his walk, and then he can be neither aimed at nor hurt.
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 1));
    EXPECT_TRUE(TargetMgr::IsTargetable(&Get().m_handle)); // he only appears
    ASSERT_TRUE(RunUntil(IsSeen, 1));
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 8));
    EXPECT_FALSE(TargetMgr::IsTargetable(&Get().m_handle));
    EXPECT_LT(Get().GetPosition().z, -4);

    HitMessage hit;
    hit.m_bodyDamage = 30;
    Hit(hit);
    EXPECT_EQ(Get().m_health, 1200);
    Select("Idle");
    // No frame has run since Select, so leaving the patrol must itself have made him whole.
    ExpectWhole();
    Hit(hit);
    EXPECT_EQ(Get().m_health, 1170);
    Run(2);
    EXPECT_EQ(GetEffects(), "");
}

TEST_F(BossScene, APromptHoldsTheGameUntilItIsAnsweredOrItsModeIsLeft)
{
    Enter(m_yard);
    StagedMode mode;
    // Stages the mode again each time, since the part before may have left it, and returns when
    // the prompt has stopped the clock.
    const auto ask = [&]
    {
        Stage(&mode);
        mode.m_prompt.Start("RUN", 0.2f, 0.5f);
        EXPECT_TRUE(RunUntil([] { return g_gameClock.m_scale == 0; }, 2));
    };
    ask();
    EXPECT_TRUE(OnScreenText::IsShown(OnScreenText::INFORMATION) && !mode.m_prompt.IsAnswered());
    Hold('W');
    EXPECT_TRUE(RunUntil([&] { return mode.m_prompt.IsAnswered(); }, 1));
    Release('W');
    Run(2);
    EXPECT_EQ(g_gameClock.m_scale, 1);

    ask();
    Select("Idle");
    Step(2);
    EXPECT_EQ(g_gameClock.m_scale, 1);
    EXPECT_FALSE(OnScreenText::IsShown(OnScreenText::INFORMATION));

    ask();
    // The clock stands still at this point and must run again in the next level.
    Leave(); // as through the pause menu
    Location next;
    next.Floor(20, 20).Hero({});
    Enter(next);
    Step(2);
    EXPECT_EQ(g_gameClock.m_scale, 1);
}

// One fades out as the prompt comes, the other runs out under it.
TEST_F(BossScene, APromptHoldsTheGameWhateverASlowMotionDoes)
{
    AddSlowMotion(m_yard.m_level, "Fades", 0.3f).Change("SlowMotionTimeOut", 1.0f);
    AddSlowMotion(m_yard.m_level, "RunsOut", 0.3f).Set("OneShotDuration", 2.0f);
    Enter(m_yard);
    StagedMode mode;
    Stage(&mode);
    // Long frames as well as short ones, as both the slow motion and the prompt change the clock's
    // scale from frame to frame.
    for (const int frameTime : { 20, 100 })
        for (const char* name : { "Fades", "RunsOut" })
        {
            SetFrameTime(frameTime);
            SlowMotionControl& slowMotion = *Find<SlowMotionControl>(name);
            slowMotion.Activate();
            Run(0.5f);
            // A duration of 0 marks the one that does not end by itself, so its fading out of 1
            // second starts here, together with the prompt. The other has had 0.5 of its 2 seconds
            // and ends during the Run(2) below.
            if (slowMotion.m_oneShotDuration == 0)
                slowMotion.Deactivate();
            mode.m_prompt.Start("RUN", 0, 0.5f);
            EXPECT_TRUE(RunUntil([] { return g_gameClock.m_scale == 0; }, 1)) << name << frameTime;
            const float time = g_gameClock.m_scaledTotalSeconds;
            Run(2);
            // Two seconds pass, but game time may hardly move, even as the slow motion ends.
            EXPECT_LT(g_gameClock.m_scaledTotalSeconds - time, 0.05f) << name << frameTime;
            Hold('W');
            EXPECT_TRUE(RunUntil([&] { return mode.m_prompt.IsAnswered(); }, 1)) << name << frameTime;
            Release('W');
            Run(2);
            EXPECT_EQ(g_gameClock.m_scale, 1) << name << frameTime;
            EXPECT_FALSE(slowMotion.IsActive()) << name << frameTime;
        }
    // The fight must let go of mode before it goes out of scope.
    Select("Idle");
}

TEST_F(BossScene, GameEventsSteerTheFight)
{
    DefineBoss(m_yard.m_pack, m_yard.m_level, "Kestrin")
        .Set("Creation", "Immediate")
        .SetPlace({ 5, 0, 0 }, 180);
    Enter(m_yard);
    const Player& hero = *PlayerMgr::GetCurrentPlayer();
    GameEventManager::Fire("PlayerControl", "Timeline");
    EXPECT_TRUE(hero.m_timeline.m_active);
    // The value is compared with its case, so this is not Timeline and gives control back.
    GameEventManager::Fire("PlayerControl", "timeline");
    EXPECT_FALSE(hero.m_timeline.m_active);
    GameEventManager::Fire("PlayerCover", "Disabled");
    EXPECT_TRUE(hero.m_cover.m_disabled);
    GameEventManager::Fire("PlayerVisible", "False");
    EXPECT_FALSE(hero.m_visible);

    BossEntity& kestrin = *Find<BossEntity>("Kestrin");
    GameEventManager::Fire("DamageKestrin", "12.7");
    // The fraction is cut off, not rounded: 12.7 takes 12.
    EXPECT_EQ(kestrin.m_health, kestrin.m_maxHealth - 12);
    const float health = hero.m_health;
    GameEventManager::Fire("DamagePlayer", "12.7");
    Step(2);
    EXPECT_LT(hero.m_health, health);

    kestrin.m_pFight->m_context.m_removeRequest = true;
    Step(2);
    EXPECT_FALSE(Exists("Kestrin"));
}
