/*
 * Runs the clock and the counters of a chapter challenge and works out its score, which is a time:
 * bonuses take seconds off and knock-downs add them. BeginChapterChallenge turns the mode on,
 * StartChallengeTimer sets the clock going, and CountSpellEvent feeds the counters.
 * UpdateChapterChallenge refreshes the timer screen and ends the mission when the limit has
 * passed. FinishChallenge stops the clock and then shows the results.
 */
#include "ChapterChallenge.h"

#include "GameSys/GameTimer.h"
#include "MissionLocal.h"
#include "MissionMgr/ChallengeMgr.h"
#include "Spells/SpellType.h"

#include <algorithm>
#include <bit>

ChapterChallenge g_chapterChallenge;

namespace
{
// In milliseconds, unlike the bonuses below.
constexpr std::int64_t TimeLimit = 30 * 60 * 1000;
constexpr int MaxBonus = 120; // in seconds, as the next
constexpr int KnockDownPenalty = 10;
constexpr int ComboBonus = 5;
constexpr int QuickStunBonus = 2;
constexpr SpellType CountedSpells[] = { SPELL_TORPEX,  SPELL_DISARMIS, SPELL_IGNIVEX,
                                        SPELL_DOLORIX, SPELL_TARDIVIA, SPELL_SAXIFEX };

ChapterChallenge& s_run = g_chapterChallenge;

std::int64_t Now()
{
    return g_gameClock.m_totalMilliseconds;
}

ChallengeScore GetScore()
{
    const std::int32_t* counts = s_run.m_counts;
    // The divisor is at least 1, for a run without a shot. Three hits from four shots give 75,
    // hence a bonus of 75 seconds; a fraction is dropped. Hits may outnumber shots, so the value
    // can pass 100, up to the cap.
    const float accuracy =
        std::min<float>(100.0f * counts[SPELL_EVENT_HIT] / std::max(counts[SPELL_EVENT_SHOT], 1), MaxBonus);
    return { .m_accuracy = accuracy,
             .m_otherEvents = counts[SPELL_EVENT_OTHER],
             .m_spellTypes = std::popcount(s_run.m_spellTypes),
             .m_knockDowns = counts[SPELL_EVENT_KNOCK_DOWN],
             .m_combos = counts[SPELL_EVENT_COMBO],
             .m_quickStuns = counts[SPELL_EVENT_QUICK_STUN],
             .m_accuracyBonus = static_cast<std::int32_t>(accuracy),
             .m_knockDownPenalty = KnockDownPenalty * counts[SPELL_EVENT_KNOCK_DOWN],
             .m_comboBonus = std::min(ComboBonus * counts[SPELL_EVENT_COMBO], MaxBonus),
             .m_quickStunBonus = std::min(QuickStunBonus * counts[SPELL_EVENT_QUICK_STUN], MaxBonus) };
}
}

std::int64_t ChapterChallenge::GetElapsed() const
{
    // A clock that is not running is read at m_stopTime. Rounded down to ten milliseconds, so
    // 12347 gives 12340.
    return ((m_timer == TIMER_RUNNING ? Now() : m_stopTime) - m_startTime) / 10 * 10;
}

void BeginChapterChallenge(bool challenge, int chapter)
{
    s_run.m_isOn = challenge;
    s_run.m_chapter = chapter;
    // Chapter 3 gives row 4. The -1 lies outside the limit table and rates no stars.
    s_run.m_limitRow = challenge ? 2 * (chapter - 1) : -1;
}

void UpdateChapterChallenge()
{
    MissionMgr::UpdateTimerScreen();
    if (s_run.GetElapsed() > TimeLimit)
    {
        // Set before the mission ends, so that what follows from CompleteMission can already read
        // it.
        s_run.m_timedOut = true;
        MissionMgr::CompleteMission(false, false);
    }
}

bool MissionMgr::IsChallengeMode()
{
    return s_run.m_isOn;
}

void MissionMgr::LeaveChallengeMode()
{
    // The counts and times stay readable; counting and the starting, pausing and resuming of the
    // clock stop working.
    s_run.m_isOn = false;
}

void MissionMgr::ResetChallengeState()
{
    s_run = {};
    ResetChallengeTimer();
    CloseTimerScreen();
}

// Leaves the mode, chapter and clock alone; ChallengeMgr::Restart resets the clock beside it.
void MissionMgr::ClearChallengeCounters()
{
    std::ranges::fill(s_run.m_counts, 0);
    s_run.m_spellTypes = 0;
    s_run.m_finalTime = 0;
    s_run.m_timedOut = false;
}

void MissionMgr::CountSpellEvent(int kind, int spellType)
{
    if (!s_run.m_isOn || kind < 0 || kind >= SPELL_EVENT_COUNT)
        return;
    ++s_run.m_counts[kind];
    // The list is checked before the shift, so other values of spellType never reach it. Repeated
    // hits by one spell set the same bit.
    if (kind == SPELL_EVENT_HIT && std::ranges::count(CountedSpells, spellType))
        s_run.m_spellTypes |= 1u << spellType;
}

void MissionMgr::StartChallengeTimer()
{
    if (!s_run.m_isOn || s_run.m_timer != ChapterChallenge::TIMER_RESET)
        return;
    // Takes the present as the start, since time may have gone by since the last reset.
    ResetChallengeTimer();
    s_run.m_timer = ChapterChallenge::TIMER_RUNNING;
}

void MissionMgr::ResetChallengeTimer()
{
    s_run.m_timer = ChapterChallenge::TIMER_RESET;
    s_run.m_startTime = s_run.m_stopTime = Now();
}

void MissionMgr::PauseChallengeTimer()
{
    if (!s_run.m_isOn || s_run.m_timer != ChapterChallenge::TIMER_RUNNING)
        return;
    s_run.m_timer = ChapterChallenge::TIMER_PAUSED;
    s_run.m_stopTime = Now();
}

void MissionMgr::ResumeChallengeTimer()
{
    if (!s_run.m_isOn || s_run.m_timer == ChapterChallenge::TIMER_RUNNING)
        return;
    s_run.m_timer = ChapterChallenge::TIMER_RUNNING;
    // Moves the start on by the length of the pause. Started at 1000, paused at 5000 and resumed
    // at 8000, it becomes 4000, so at 9000 the run has lasted 5000. From a reset clock this yields
    // the present time, a run from zero.
    s_run.m_startTime += Now() - s_run.m_stopTime;
}

void MissionMgr::FinishChallenge()
{
    // Stops the clock first, so that the results and their later recalculations work from the same
    // time.
    PauseChallengeTimer();
    ShowChallengeResults();
}

std::int64_t MissionMgr::ComputeChallengeScore(ChallengeScore* out, std::uint32_t leftOut)
{
    const ChallengeScore score = GetScore();
    if (out)
        *out = score;
    const auto unlessLeftOut = [&](ChallengeAdjustments which, std::int64_t seconds)
    { return leftOut & which ? 0 : seconds * 1000; };
    // With 300000 elapsed, accuracy 75, one knock-down, two combos and three quick stuns: 300000 -
    // 75000 + 10000 - 10000 - 6000 = 219000. Large bonuses cannot take it below zero.
    return std::max<std::int64_t>(0, s_run.GetElapsed() -
                                         unlessLeftOut(ADJUST_ACCURACY, score.m_accuracyBonus) +
                                         unlessLeftOut(ADJUST_KNOCK_DOWNS, score.m_knockDownPenalty) -
                                         unlessLeftOut(ADJUST_COMBOS, score.m_comboBonus) -
                                         unlessLeftOut(ADJUST_QUICK_STUNS, score.m_quickStunBonus));
}

void MissionMgr::DebugAdvanceChallengeClock()
{
    s_run.m_startTime -= TimeLimit;
}
