#pragma once

#include <cstdint>

// A stopwatch over the performance counter.
struct PerfTimer
{
    std::int64_t m_current;
    std::int64_t m_previous;
    std::int64_t m_accumulated; // ticks
    std::uint32_t m_paused;

    void Tick(); // nothing while paused
};

// A clock of the game. Steps are whole milliseconds and at most 100 of them, so a stall does not leap.
// Gameplay reads the fields. Main thread only: other threads read copies in their per-frame data.
struct GameTimer
{
    PerfTimer m_timer;
    std::int64_t m_lastStepTicks;

    std::int64_t m_totalMicroseconds;
    std::int64_t m_totalMilliseconds;
    float m_totalSeconds;
    std::int64_t m_stepMilliseconds;
    float m_stepSeconds;

    // The same under the time scale: what slow motion slows down.
    std::int64_t m_scaledTotalMicroseconds;
    std::int64_t m_scaledTotalMilliseconds;
    float m_scaledTotalSeconds;
    std::int64_t m_scaledStepMilliseconds;
    float m_scaledStepSeconds;

    bool m_requestPending;
    float m_requestScale;
    bool m_requestBlended;
    float m_requestBlendTime;

    std::int64_t m_blendStart;    // in total milliseconds
    std::int64_t m_blendDuration; // in milliseconds; 0 while no blend runs
    float m_blendFrom;
    float m_blendTo;
    float m_scale;
    float m_blendFraction;
    float m_directScale; // written each frame by an effect that drives the scale itself
    std::uint32_t m_direct;

    std::uint32_t m_suspended;

    // Paused afterwards, until the first Resume.
    void Init();
    void Pause();
    void Resume(); // the time away is not counted
    void Update();
    void Advance(std::uint64_t microseconds);
    // For frames that no game time passes in: forgets the time since the last step, clears the step values,
    // and starts a clock that was not resumed yet.
    void ResetStep();
};

extern GameTimer g_realTimeClock; // stepped every frame
extern GameTimer g_gameClock;     // stepped by the game alone, held by pause requests

// The game clock's total, in seconds. Slow motion stretches what is reckoned by the scaled one.
inline float ScaledNow()
{
    return g_gameClock.m_scaledTotalSeconds;
}

inline float UnscaledNow()
{
    return g_gameClock.m_totalSeconds;
}

// On the game clock, from its next step on. Unblended requests follow m_directScale.
void SetTimeScale(bool blended, float scale, float blendTime);
void ResetTimeScale(float blendTime);
