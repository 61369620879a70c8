/*
 * Shows a chapter challenge to the player: the running timer, the results, and the info screen
 * with the limits and the best time. The state of the run is g_chapterChallenge, and the numbers
 * come from ComputeChallengeScore. Texts are formatted into buffers that the screens go on
 * reading, so a rewritten buffer changes what is shown. ShowChallengeResults settles the final
 * time, after which the events of the results screen reveal the adjustments, ask for a retry or
 * leave with the result.
 */
#include "Base/Utils.h"
#include "ChapterChallenge.h"
#include "Game/Game.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/RaceTime.h"
#include "MissionLocal.h"
#include "MissionMgr/ChallengeMgr.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <iterator>
#include <string_view>
#include <utility>

namespace
{
constexpr int TimerPriority = -1;
constexpr int ResultsPriority = 100;

// A count and what it is worth, by the names that the two screens have for them.
struct ScoreLine
{
    const char* m_pTimerVariable;
    const char* m_pCountVariable;
    const char* m_pWorthVariable;
    const char* m_pWorthTextId;
    const char* m_pWorthToken;
};
// FormatScore lists its values in this same order; the two must be changed together.
constexpr ScoreLine ScoreLines[] = {
    { "score_Acc", "Accuracy", "AccExtra", "FE_CLG_R_ACC_VAL", "[ACC_VAL]" },
    { "score_spCombo", "Spells", "SpellExtra", "FE_CLG_R_SPE_VAL", "[SPE_VAL]" },
    { "score_QuStuns", "QuickStuns", "QuickExtra", "FE_CLG_R_STU_VAL", "[STU_VAL]" },
    { "score_knockD", "KnockDowns", "KnockExtra", "FE_CLG_R_KNO_VAL", "[KNO_VAL]" },
};
constexpr int LineCount = std::size(ScoreLines);

// The screens show these in place.
struct
{
    char m_time[32];
    char m_totalTime[32];
    char m_counts[LineCount][32];
    char m_worths[LineCount][32];
} s_texts;

ChapterChallenge& s_run = g_chapterChallenge;
bool s_timerShown;
// A mask for ComputeChallengeScore, where a set bit keeps that adjustment out.
std::uint32_t s_leftOut; // of the total that the results show

CeScreen* FindTimerScreen()
{
    return CeFrontEndMgr::FindScreen("TimerScreen");
}

// Does nothing while the front end is busy or the screen is missing; s_timerShown then keeps its
// value, and a later call can try again.
void DisplayTimerScreen(bool alternativeIntro)
{
    CeScreen* screen = CeFrontEndMgr::IsBusy() ? nullptr : FindTimerScreen();
    if (!screen)
        return;
    // Must precede UpdateTimerScreen, which does nothing while this is false.
    s_timerShown = true;
    if (!CeFrontEndMgr::IsScreenActive(screen))
        CeFrontEndMgr::DisplayScreen(screen, TimerPriority, alternativeIntro);
    MissionMgr::UpdateTimerScreen();
}

void FormatScore()
{
    ChallengeScore score;
    // Called for the breakdown alone; the total it returns is not used. The time formatted below
    // is the bare elapsed time, without bonus or penalty.
    MissionMgr::ComputeChallengeScore(&score, 0);
    const std::pair<int, int> lines[LineCount] = {
        { static_cast<int>(score.m_accuracy), score.m_accuracyBonus },
        { score.m_combos, score.m_comboBonus },
        { score.m_quickStuns, score.m_quickStunBonus },
        { score.m_knockDowns, score.m_knockDownPenalty },
    };
    for (int i = 0; i < LineCount; ++i)
    {
        snprintf(s_texts.m_counts[i], sizeof s_texts.m_counts[i], "%d", lines[i].first);
        snprintf(s_texts.m_worths[i], sizeof s_texts.m_worths[i], "%d", lines[i].second);
    }
    FormatRaceTime(s_texts.m_time, s_run.GetElapsed());
}

void FillResultsScreen(CeScreen* screen)
{
    CeFrontEndMgr::SetScreenInt(screen, "Retry", 1);
    CeFrontEndMgr::SetScreenInt(screen, "Type", 1);
    if (s_run.m_timedOut)
        CeFrontEndMgr::SetScreenInt(screen, "State", 1);

    FormatScore();
    for (int i = 0; i < LineCount; ++i)
    {
        const ScoreLine& line = ScoreLines[i];
        CeFrontEndMgr::SetScreenString(screen, line.m_pCountVariable, s_texts.m_counts[i], false);
        // A run that timed out earns no adjustments to show, so both the token and the text that
        // goes with it are blank.
        BmpFontMgr::SetToken(line.m_pWorthToken, s_run.m_timedOut ? "" : s_texts.m_worths[i], true);
        CeFrontEndMgr::SetScreenString(screen, line.m_pWorthVariable,
                                       s_run.m_timedOut ? "" : line.m_pWorthTextId, true);
    }

    // With every bit set the total starts as the bare time, which is why it can be copied from
    // m_time. Each ScoreOn event then lets in one adjustment more.
    s_leftOut = ~0u;
    CopyText(s_texts.m_totalTime, s_texts.m_time);
    CeFrontEndMgr::SetScreenString(screen, "TIME", s_texts.m_time, false);
    CeFrontEndMgr::SetScreenString(screen, "TOTALTIME", s_texts.m_totalTime, false);
    CeFrontEndMgr::SetScreenFloat(screen, "Star",
                                  ChallengeMgr::GetStarRating(s_run.m_finalTime, s_run.m_limitRow));
}

void LeaveWithResult()
{
    // Running out of time leaves the saved result alone. Otherwise the settings are saved only
    // when RecordChallengeResult answers true.
    if (!s_run.m_timedOut &&
        g_gameSettings.RecordChallengeResult(s_run.m_chapter, static_cast<std::int32_t>(s_run.m_finalTime)))
        g_gameSettings.ApplyAndSave();
    Game::ReturnToFrontEnd();
}

// The screen keeps reading the buffer, so it must outlive the use of the screen. Seconds become
// milliseconds first: 450 is formatted as 450000.
void SetScreenTimeText(const char* variable, CeScreen* screen, float seconds, std::span<char> buffer)
{
    FormatRaceTime(buffer, static_cast<std::int64_t>(seconds * 1000));
    CeFrontEndMgr::SetScreenString(screen, variable, buffer.data(), false);
}
}

void MissionMgr::ShowChallengeTimer(bool alternativeIntro, bool keepTime)
{
    // A paused run goes on from where it stopped; one that is running or reset goes back to zero
    // and waits for StartChallengeTimer. With keepTime the clock is not touched.
    if (!keepTime && s_run.m_timer == ChapterChallenge::TIMER_PAUSED)
        ResumeChallengeTimer();
    else if (!keepTime)
        ResetChallengeTimer();
    DisplayTimerScreen(alternativeIntro);
}

void MissionMgr::ShowTimerScreen()
{
    if (!IsChallengeMode())
        return;
    DisplayTimerScreen(g_missionData.m_inPlace);
    g_gameSettings.UpdateAimAssistFlags();
}

void MissionMgr::CloseTimerScreen()
{
    // The flag is taken and cleared in one step, so a second call closes nothing.
    if (std::exchange(s_timerShown, false))
        CeFrontEndMgr::CloseScreen(FindTimerScreen());
}

void MissionMgr::UpdateTimerScreen()
{
    // Callable at any time: without a timer on show it returns before formatting.
    CeScreen* screen = s_timerShown ? FindTimerScreen() : nullptr;
    if (!screen)
        return;
    FormatScore();
    CeFrontEndMgr::SetScreenString(screen, "Time", s_texts.m_time, false);
    for (int i = 0; i < LineCount; ++i)
        CeFrontEndMgr::SetScreenString(screen, ScoreLines[i].m_pTimerVariable, s_texts.m_counts[i], false);
}

void MissionMgr::ShowChallengeResults()
{
    CloseTimerScreen();
    GameEventManager::Register(ChallengeResultEvent, OnChallengeResultEvent);
    // Settled before the screen is filled, since the stars are rated by it, and kept for
    // LeaveWithResult to record. The mask 0 counts every adjustment.
    s_run.m_finalTime = ComputeChallengeScore(nullptr, 0);
    CeScreen* screen = CeFrontEndMgr::FindScreen(s_run.m_timedOut ? "CHALRES_FAIL_SCN" : "CHALRES_SCN");
    if (screen && IsChallengeMode())
        FillResultsScreen(screen);
    CeFrontEndMgr::DisplayScreen(screen, ResultsPriority);
}

void MissionMgr::OnChallengeResultEvent(const char* data, CeScreen* screen)
{
    const std::string_view event = data ? data : "";
    // Only a request; the restart is not done inside the event.
    if (event == "Retry")
        g_missionRequests.m_challengeEnded = true;
    else if (event == "Continue")
        LeaveWithResult();
    else if (event == "WantRetry")
        CeFrontEndMgr::PlayMovie(
            CeFrontEndMgr::FindMovie(s_run.m_timedOut ? "CHALRES_RETRY_NOW" : "CHALRES_RETRY_REQUEST"),
            CE_PLAY_ONCE, 0, false, screen);
    else if (event == "ScoreOn")
    {
        // The shift brings a zero in at the low end: ~0u becomes 0xFFFFFFFE, so the adjustment of
        // bit 0 counts, then that of bit 1 as well. The screen shows m_totalTime in place and
        // needs no new call.
        s_leftOut <<= 1; // one more adjustment counts
        FormatRaceTime(s_texts.m_totalTime, ComputeChallengeScore(nullptr, s_leftOut));
    }
}

bool MissionMgr::TryQuitChallenge()
{
    // Takes the request as it reads it, so that one request leads to one return to the front end.
    if (!std::exchange(g_missionRequests.m_endOfGame, false))
        return false;
    Game::ReturnToFrontEnd();
    return true;
}

void MissionMgr::FillChallengeInfoScreen(ChallengeInfoTexts* texts, CeScreen* screen, int challenge)
{
    // Challenges count from 1 and use the even rows: challenge 2 gives row 2, whose limits are
    // 420, 540 and 720 seconds.
    const int row = 2 * (challenge - 1);
    SetScreenTimeText("Title7", screen, ChallengeMgr::GetTimeLimit(row, 3), texts->m_limits[0]);
    SetScreenTimeText("Title8", screen, ChallengeMgr::GetTimeLimit(row, 2), texts->m_limits[1]);
    SetScreenTimeText("Title9", screen, ChallengeMgr::GetTimeLimit(row, 1), texts->m_limits[2]);
    // The one-star limit with a plus stands for slower times. The precision holds the result to 30
    // characters and the NUL.
    snprintf(texts->m_limits[3], sizeof texts->m_limits[3], "%.28s +", texts->m_limits[2]);
    CeFrontEndMgr::SetScreenString(screen, "Title10", texts->m_limits[3], false);
    snprintf(texts->m_title, sizeof texts->m_title, "FEMO_chal%d", challenge);
    CeFrontEndMgr::SetScreenString(screen, "Title3", texts->m_title, true);

    const bool hasRow = challenge >= 1 && challenge < GameSettings::ChallengeRows;
    // A stored -1 means no result yet, and a challenge outside the table is treated likewise.
    const std::int32_t best = hasRow ? g_gameSettings.m_challengeResults[challenge][0] : -1;
    const bool hasBest = best != -1;
    FormatRaceTime(texts->m_bestTime, hasBest ? best : 0);
    BmpFontMgr::SetToken("[BESTTIME]", texts->m_bestTime, true);
    // One above the rating, which leaves 0 for no result: a best time of 500000 ms on row 0 rates
    // 2 and is passed as 3.
    CeFrontEndMgr::SetScreenFloat(screen, "Star", hasBest ? ChallengeMgr::GetStarRating(best, row) + 1 : 0);
    CeFrontEndMgr::SetScreenString(screen, "Title4", hasBest ? "FE_CLG_R_BT" : "", true);
    CeFrontEndMgr::SetScreenString(screen, "Title5", hasBest ? "FE_CLG_R_RA" : "", true);
}
