/*
 * Tests the timed challenge: its clock, the sum on the results screen, and the ratings and
 * scoreboards. The first two tests start the second chapter as a challenge through the front end
 * and then read the clock and the screens' texts. Spell events are counted directly instead of
 * being played, so the expected times can be worked out exactly. The last test needs no running
 * challenge and feeds its numbers straight to ChallengeMgr.
 */
#include "GameUtils/GameSettings.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionSceneTest.h"

class ChallengeScene : public MissionSceneTest
{
protected:
    static void StartSecondChapter()
    {
        FrontEnd::RequestStart(2, true);
        ASSERT_TRUE(Reaches("Running"));
        Step();
    }
    // The time in milliseconds: three seconds of play give about 3000.
    static std::int64_t GetTime() { return MissionMgr::ComputeChallengeScore(nullptr, ~0u); }
    static void Count(SpellEventKind kind, int times, int spell = SPELL_TORPEX)
    {
        for (int i = 0; i < times; ++i)
            MissionMgr::CountSpellEvent(kind, spell);
    }
};

TEST_F(ChallengeScene, TheClockRestsFromAFailureToTheRetryAndRunsOut)
{
    StartSecondChapter();
    EXPECT_FALSE(WasHeard("Play_CS11"));
    Run(2);
    FailAndRetry();
    Run(1);
    // Two seconds before the failure and one after the retry make 3000. The time spent failing and
    // loading would push it past the tolerance of 100.
    EXPECT_NEAR(GetTime(), 3000, 100);
    EXPECT_EQ(GetText("score_knockD", "TimerScreen"), "1");
    EXPECT_EQ(GetText("Time", "TimerScreen").substr(0, 5), "00:03");
    EXPECT_TRUE(IsShown("TimerScreen"));
    TakePicture("challenge timer");

    MissionMgr::DebugAdvanceChallengeClock();
    EXPECT_TRUE(EndsOnTheUpsellScreen());
    EXPECT_FALSE(MissionMgr::IsChallengeMode());
    // A challenge leaves the story's progress alone, so no chapter counts as reached.
    EXPECT_EQ(MissionMgr::GetFurthestChapter(), 0);
}

TEST_F(ChallengeScene, TheResultsAddOneAdjustmentAfterTheOther)
{
    StartSecondChapter();
    // Starts the clock from zero, so that the time spent entering the level does not blur the
    // totals below.
    MissionMgr::ResetChallengeTimer();
    MissionMgr::StartChallengeTimer();
    MissionMgr::DebugAdvanceChallengeClock();
    Count(SPELL_EVENT_SHOT, 25);
    Count(SPELL_EVENT_HIT, 19);
    // With this one, 20 hits out of 25 shots give the 80 percent expected below.
    Count(SPELL_EVENT_HIT, 1, SPELL_HOVRIN);
    Count(SPELL_EVENT_KNOCK_DOWN, 3);
    Count(SPELL_EVENT_COMBO, 30);
    Count(SPELL_EVENT_QUICK_STUN, 4);
    MissionMgr::FinishChallenge();
    Settle();
    ChallengeScore score;
    MissionMgr::ComputeChallengeScore(&score, 0);
    EXPECT_EQ(score.m_spellTypes, 1);
    EXPECT_NE(GetText("AccExtra", "CHALRES_SCN").find("80"), std::string::npos);

    MissionMgr::ShowChallengeResults();
    // Each event applies one more adjustment: 80 seconds off, 30 on, 120 off and 8 off. The total
    // is read before each event, so the first value is the bare time.
    for (const char* total : { "30:00.00", "28:40.00", "29:10.00", "27:10.00", "27:02.00" })
    {
        EXPECT_EQ(GetText("TOTALTIME", "CHALRES_SCN"), total);
        GameEventManager::Fire("ChallangeResult", "ScoreOn");
    }
    Run(1);
    TakePicture("challenge results");
    GameEventManager::Fire("ChallangeResult", "Continue");
    ASSERT_TRUE(RunUntil(IsInMainMenu));
    StartAgain();
    // The last total, 27:02, is 1,622,000 milliseconds. It is read after a new start, so it must
    // have been stored.
    EXPECT_EQ(g_gameSettings.m_challengeResults[2][0], (27 * 60 + 2) * 1000);
}

TEST_F(ChallengeScene, StarsScoreboardsAndPlacesWithoutAChallenge)
{
    // The limits themselves still earn the better rating: 450,000 in row 0 gives three stars, and
    // 10 milliseconds more give two. Rows -1 and 24 give none, even for a time of 0.
    const struct
    {
        int milliseconds;
        int row;
        float stars;
    } ratings[] = { { 450'000, 0, 3 }, { 450'010, 0, 2 }, { 690'000, 0, 1 }, { 690'010, 0, 0 },
                    { 300'000, 1, 2 }, { 450'000, 2, 2 }, { 0, -1, 0 },      { 0, 24, 0 } };
    for (const auto& rating : ratings)
        EXPECT_EQ(ChallengeMgr::GetStarRating(rating.milliseconds, rating.row), rating.stars)
            << &rating - ratings;

    // Times are held as negative milliseconds: -65,300 is shown as 01:05.30. A positive value such
    // as 4800 is shown as a plain number.
    ChallengeMgr::GetScoreboards()[1].m_entries[0] = { 1, L"Velmira V", -65'300, 0 };
    ChallengeMgr::GetScoreboards()[3].m_entries[0] = { 1, L"Dallin", 4800, 0 };
    ChallengeMgr::FillScoreboardScreens();
    EXPECT_EQ(GetText("Score1", "C1:FE_CHAL_PLAY_SCN"), "---");
    EXPECT_EQ(GetText("Score2", "C1:FE_CHAL_PLAY_SCN"), "01:05.30");
    EXPECT_EQ(GetText("Score4", "C1:FE_CHAL_PLAY_SCN"), "4800");
    const ScoreRow* rows = ChallengeMgr::BuildScoreboard(1);
    // The board cuts the name after eight characters, here just behind the space.
    EXPECT_STREQ(rows[0].m_name, L"Velmira ");
    EXPECT_TRUE(rows[0].m_rank == 1 && rows[1].m_rank == 0);

    Enter();
    ChallengeMgr::StartChallenge(19);
    Step(2);
    // Row 19 starts nothing: no load is requested and the game goes on.
    EXPECT_FALSE(ChallengeMgr::IsLoadRequested() || Game::IsFinished());
    EXPECT_STREQ(ChallengeMgr::GetPlayScreenName(), "C4:FE_CHAL_PLAY_SCN");
}
