/*
 * Plays a wand duel through the keys and checks how it is won, lost and cut short. Begin builds
 * the level, the movies and the duel's script before it enters the yard, where the mission script
 * brings the fight about. A test that wants to fight first answers the prompt that stops the
 * clock. From there it steers by where the ball effect is, either to the middle or after a
 * missile, or lets the ball go, and reads the result from health, movies, sounds and the mission.
 */
#include "AnimMgr/AnimObj.h"
#include "BossSceneTest.h"
#include "Camera/CameraMgr.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/WandDuel.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "tests/scene/Ears.h"

// The hero steers by the keys, and sees no more of the duel than what is on the screen.
class WandDuelScene : public BossSceneTest
{
protected:
    static constexpr Vec3 Middle = { 0, 1.5f, -5 };

    void Begin(const WandDuelPlan& plan)
    {
        FrontEndPackage package;
        for (const char* movie : { "Won", "Lost", "LoseTimeline" })
            MovieWriter(package, movie).Length(1);
        package.Write(m_yard.m_pack, "duel");
        AddWandDuel(m_yard.m_pack, m_yard.m_level, { 0, 0, -10 }, {});
        ScriptData script(m_yard.m_level, "Fight");
        OrderWandDuel(script, "Gorvath", plan);
        Enter(m_yard.Script("mis_16_b_final_aldren_malgy_duel"));
    }

    // By what comes after the introduction: a text that is answered like any other.
    static bool AnswerPrompt()
    {
        // The prompt holds the clock at 0, and holding W answers it. W is released in either case,
        // so a failed wait does not leave the key down.
        const bool isAsked = RunUntil([] { return g_gameClock.m_scale == 0; }, 12);
        Hold('W');
        const bool isAnswered = RunUntil([] { return g_gameClock.m_scale > 0; }, 2);
        Release('W');
        return isAsked && isAnswered;
    }
    static bool IsShown(const char* movie)
    {
        return CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie(movie));
    }

    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }
    static Vec3 GetBall(int stage = 1)
    {
        Vec3 place = {};
        Find<GameEffect>(stage == 1 ? "VFX_CentralCore_Stage1" : "VFX_CentralCore_Stage2")
            ->GetPosition(&place);
        return place;
    }
    // Towards that offset on the screen.
    static void Steer(float right, float up)
    {
        // Offsets up to 0.05 hold no key, which keeps the ball from being pushed to and fro about
        // its goal. Steer(0.2, -0.01) holds D alone, and Steer(0, 0) lets go of the four keys.
        const std::pair<int, bool> keys[] = {
            { 'D', right > 0.05f }, { 'A', right < -0.05f }, { 'W', up > 0.05f }, { 'S', up < -0.05f }
        };
        for (const auto& [key, isHeld] : keys)
            isHeld ? Hold(key) : Release(key);
    }
    static void SteerToMiddle()
    {
        const Vec3 way = Middle - GetBall();
        Steer(way.x, way.y);
    }
    static bool IsPlaying(const char* effect)
    {
        const GameEffect* const found = Find<GameEffect>(effect);
        return found && found->IsRunning();
    }
};

TEST_F(WandDuelScene, WhoHoldsTheBallInTheMiddleWinsTheRoundsAndTheMission)
{
    Begin({ .m_winSeconds = 4, .m_winMovie = "Won" });
    Run(1);
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_WAND_DUEL);
    // During the duel his health counts the rounds still to win: 2 here, then 1, then 0.
    EXPECT_EQ(Get().m_health, 2);
    EXPECT_STREQ(Get().m_pAnimObj->GetCurrentStateName(-1), "Wand_Duel");
    TakePicture("wand_duel_begins");
    ASSERT_TRUE(AnswerPrompt());
    bool pictured = false;
    const auto fight = [&](float health)
    {
        return RunUntil(
            [&]
            {
                SteerToMiddle();
                if (!pictured && Exists("VFX_Missile") && Distance(GetBall(), Middle) > 0.3f)
                {
                    pictured = true;
                    TakePicture("wand_duel_fight");
                }
                return Get().m_health == health;
            },
            30);
    };
    ASSERT_TRUE(fight(1));
    Run(0.5f);
    TakePicture("wand_duel_second_round");
    EXPECT_TRUE(IsPlaying("VFX_CentralCore_Stage2") && !IsPlaying("VFX_CentralCore_Stage1"));
    ASSERT_TRUE(fight(0));
    EXPECT_TRUE(MissionMgr::IsMissionComplete());
}

TEST_F(WandDuelScene, WhoLetsItGoLosesAndDiesAndMayTryAgain)
{
    Begin({ .m_winSeconds = 2, .m_loseMovie = "Lost" });
    ASSERT_TRUE(AnswerPrompt());
    ASSERT_TRUE(AnswerPrompt()); // another hint, after a lost round
    EXPECT_FALSE(Hero().m_dead);
    ASSERT_TRUE(RunUntil([] { return Hero().m_dead; }, 20));
    // Nobody steered, so no round was won and the count is where it began.
    EXPECT_EQ(Get().m_health, 2);
    Run(1);
    TakePicture("wand_duel_lost");
    ASSERT_TRUE(RunUntil([] { return !Hero().m_dead; }, 30));
    ASSERT_TRUE(AnswerPrompt());
    TakePicture("wand_duel_again");
}

TEST_F(WandDuelScene, AMissileBurstsWhereTheBallMeetsItAndHurtsWhoeverMissesIt)
{
    // Holding for 60 s is longer than either wait of 30 s below, so no round is won while the
    // missiles are tried.
    Begin({ .m_winningRadius = 9, .m_winSeconds = 60 });
    ASSERT_TRUE(AnswerPrompt());
    const float health = Hero().m_health;
    const auto chase = []
    {
        Vec3 missile = {};
        Vec3 ball;
        const GameEffect* const effect = Find<GameEffect>("VFX_Missile");
        if (!effect || !CameraMgr::ProjectToScreen(GetBall(), &ball))
            return Steer(0, 0);
        effect->GetPosition(&missile);
        // Screen y grows downwards, hence the turned subtraction: a missile at 0.3 and a ball at
        // 0.5 give 0.2, which holds W. The projection overwrites the missile's place in the level.
        if (CameraMgr::ProjectToScreen(missile, &missile))
            Steer(missile.x - ball.x, ball.y - missile.y);
    };
    ASSERT_TRUE(RunUntil(
        [&]
        {
            chase();
            // LinkedWands_Impact2 is heard when the ball meets the missile, LinkedWands_Impact
            // when the missile gets through; only the second costs health, at least 14.
            return WasHeard("LinkedWands_Impact2");
        },
        30));
    TakePicture("wand_duel_burst");
    EXPECT_TRUE(Exists("VFX_MissileExplosion"));
    EXPECT_EQ(Hero().m_health, health);
    Steer(-1, -1);
    ASSERT_TRUE(RunUntil([] { return WasHeard("LinkedWands_Impact"); }, 30));
    EXPECT_LE(Hero().m_health, health - 14);
    Steer(0, 0);
}

TEST_F(WandDuelScene, CutShortAtAnyMomentItLeavesNothingBehind)
{
    Begin({ .m_rounds = 1, .m_winSeconds = 2.5f, .m_winMovie = "Won", .m_loseMovie = "Lost" });
    const NamedData* const script = LevelMgr::FindActiveNamedData("Fight");
    // Called on the spot: it ends the duel that the mission began, waits a second, and keeps the
    // sounds that last without a duel, to compare with after each cut.
    const auto sounds = [&]
    {
        Select("Idle");
        Run(1);
        return Ears::GetLastingSounds();
    }();
    const int spells = Hero().m_loadout.m_count;
    const std::pair<const char*, std::function<bool()>> moments[] = {
        { "introduction", [] { return true; } },
        { "approach", [] { return RunUntil([] { return GetBall().y > Middle.y + 0.02f; }, 9); } },
        { "prompt", [] { return RunUntil([] { return g_gameClock.m_scale == 0; }, 12); } },
        { "fight", [] { return AnswerPrompt(); } },
        { "round lost", [] { return AnswerPrompt() && RunUntil([] { return IsShown("Lost"); }); } },
        { "lost", [] { return AnswerPrompt() && RunUntil([] { return IsShown("LoseTimeline"); }); } },
        { "round won",
          []
          {
              return AnswerPrompt() && RunUntil(
                                           []
                                           {
                                               SteerToMiddle();
                                               return IsShown("Won");
                                           });
          } },
    };
    for (const auto& [moment, isReached] : moments)
    {
        // Starts the mode directly from the script's data, so that it can begin seven times
        // without the mission.
        Get().SelectMode("MalgrithVsAldrenPt5", script->m_pHeader,
                         { script->m_pElements.Get(), script->m_elementCount });
        Run(0.3f);
        EXPECT_TRUE(isReached()) << moment;
        // The duel must sound different while it runs, or the same comparison after the cut would
        // prove nothing.
        EXPECT_NE(Ears::GetLastingSounds(), sounds) << moment;
        Steer(0, 0);
        ASSERT_FALSE(Hero().m_dead);
        Select("Idle");
        ExpectWhole(moment);
        Run(2);
        EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_FOLLOW) << moment;
        // The duel uses his health as its count of rounds, so his own 1200 has to come back.
        EXPECT_EQ(Get().m_health, 1200) << moment;
        EXPECT_STREQ(Get().m_pAnimObj->GetCurrentStateName(-1), "Idle") << moment;
        EXPECT_STREQ(Hero().m_pAnimObj->GetCurrentStateName(0), "Idle") << moment;
        EXPECT_EQ(Hero().m_loadout.m_count, spells) << moment;
        EXPECT_FALSE(Hero().m_cinematicLock || Hero().m_duelStance || Hero().m_lookAt.m_active) << moment;
        EXPECT_EQ(g_gameClock.m_scale, 1) << moment;
        for (const char* effect : { "VFX_WandA", "VFX_WandB", "VFX_CentralCore_Stage1", "VFX_Missile" })
            EXPECT_FALSE(IsPlaying(effect)) << effect << moment;
        EXPECT_EQ(Ears::GetLastingSounds(), sounds) << moment;
    }
    // Holding W must carry him past z = -9, which shows that the keys move him again.
    Hold('W');
    Run(1);
    Release('W');
    EXPECT_GT(Hero().GetPosition().z, -9);
}
