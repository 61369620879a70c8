#pragma once

#include "GameSys/GameTimer.h"

#include <cfloat>
#include <utility>

// Which of its actions a creature is at, for how long, and which it must take next. Times are the game
// clock's unscaled ones.
struct ActionClock
{
    static constexpr int None = -1;
    static constexpr float Endless = FLT_MAX; // the action ends by itself

    int m_action = 0;
    bool m_running = false;
    float m_startTime = 0;
    float m_duration = 0;
    int m_queued = None; // taken in place of the next choice

    void Start(int action, float duration = Endless)
    {
        m_action = action;
        m_running = true;
        m_duration = duration;
        m_startTime = g_gameClock.m_totalSeconds;
    }
    void End() { m_running = false; }
    float GetTimeLeft() const { return m_startTime + m_duration - g_gameClock.m_totalSeconds; }
    bool IsOver() const { return !m_running || g_gameClock.m_totalSeconds - m_startTime >= m_duration; }
    int TakeQueued() { return std::exchange(m_queued, None); }
};
