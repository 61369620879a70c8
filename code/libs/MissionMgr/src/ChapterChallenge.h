#pragma once

#include "MissionMgr/MissionMgr.h"

// The run of a chapter against the clock. Times are milliseconds of the game clock, unscaled.
struct ChapterChallenge
{
    enum TimerState
    {
        TIMER_RESET,
        TIMER_RUNNING,
        TIMER_PAUSED,
    };

    bool m_isOn = false;
    int m_chapter = 0;
    int m_limitRow = -1;

    TimerState m_timer = TIMER_RESET;
    std::int64_t m_startTime = 0; // moves on by each pause
    std::int64_t m_stopTime = 0;
    bool m_timedOut = false;

    std::int32_t m_counts[SPELL_EVENT_COUNT] = {};
    std::uint32_t m_spellTypes = 0; // a bit for each that has hit
    std::int64_t m_finalTime = 0;

    std::int64_t GetElapsed() const; // in whole hundredths of a second
};
extern ChapterChallenge g_chapterChallenge;
