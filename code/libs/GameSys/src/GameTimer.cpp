/*
 * Turns the performance counter into steps and totals for two clocks, with a scale that can slow
 * them down or speed them up. Update measures the time since the last step and hands it to
 * Advance, which moves the totals, carries out a requested change of scale and derives the scaled
 * values. SetTimeScale only leaves a request, which the next Advance of g_gameClock takes up.
 */
#include "GameSys/GameTimer.h"

#include "Base/PerfCounter.h"

#include <algorithm>

GameTimer g_realTimeClock;
GameTimer g_gameClock;

namespace
{
using PerfCounter::GetFrequency;

// Whole seconds apart, so that the product stays in range however long the game runs.
std::int64_t MicrosecondsToTicks(std::int64_t microseconds)
{
    // At 10,000,000 ticks a second, 2,500,000 microseconds give 20,000,000 + 5,000,000 ticks.
    return microseconds / 1000000 * GetFrequency() + microseconds % 1000000 * GetFrequency() / 1000000;
}

void ClearStep(GameTimer* clock)
{
    clock->m_stepMilliseconds = clock->m_scaledStepMilliseconds = 0;
    clock->m_stepSeconds = clock->m_scaledStepSeconds = 0;
}
}

void PerfTimer::Tick()
{
    if (m_paused)
        return;
    m_previous = m_current;
    m_current = PerfCounter::Read();
    m_accumulated += m_current - m_previous;
}

void GameTimer::Init()
{
    *this = GameTimer();
    m_timer.m_current = m_timer.m_previous = PerfCounter::Read();
    m_timer.m_paused = 1;
    m_blendFrom = m_blendTo = m_scale = m_directScale = 1.0f;
}

void GameTimer::Pause()
{
    m_timer.m_paused = 1;
    m_suspended = 1;
    // Update does nothing while suspended, so the last step would otherwise be seen again in each
    // frame of the pause.
    ClearStep(this);
}

void GameTimer::Resume()
{
    // A stopped timer takes a new start, so that the pause is not counted; a running one keeps the
    // time since its last tick.
    if (m_timer.m_paused)
    {
        m_timer.m_current = m_timer.m_previous = PerfCounter::Read();
        m_timer.m_paused = 0;
    }
    m_suspended = 0;
}

void GameTimer::ResetStep()
{
    ClearStep(this);
    m_timer.m_current = m_timer.m_previous = PerfCounter::Read();
    m_timer.m_paused = 0;
}

void GameTimer::Update()
{
    if (m_suspended)
        return;
    m_timer.Tick();
    const std::int64_t milliseconds = (m_timer.m_accumulated - m_lastStepTicks) * 1000 / GetFrequency();
    // A frame of 250 ms counts as 100, and the rest is not made up later, as Advance sets
    // m_accumulated to the end of the step.
    Advance(std::min<std::int64_t>(milliseconds, 100) * 1000);
}

void GameTimer::Advance(std::uint64_t microseconds)
{
    const std::int64_t frequency = GetFrequency();
    const std::int64_t ticksBefore = m_lastStepTicks;
    m_totalMicroseconds += microseconds;
    // Taken from the total and not added up step by step, so that rounding errors do not pile up.
    m_timer.m_accumulated = m_lastStepTicks = MicrosecondsToTicks(m_totalMicroseconds);
    m_totalMilliseconds = m_lastStepTicks * 1000 / frequency;
    m_totalSeconds = static_cast<float>(m_totalMicroseconds * 1e-6);

    if (m_requestPending)
    {
        m_requestPending = false;
        m_direct = !m_requestBlended;
        m_blendFrom = m_scale;
        m_blendTo = m_requestScale;
        m_blendStart = m_totalMilliseconds;
        m_blendDuration = static_cast<std::int64_t>(m_requestBlendTime * 1000);
        if (m_blendDuration == 0)
        {
            m_scale = m_blendTo;
            m_blendFraction = 1;
            m_blendStart = 0;
        }
    }
    if (m_blendDuration != 0)
    {
        if (m_blendStart > m_totalMilliseconds)
        {
            m_totalMilliseconds = m_blendStart;
            m_totalSeconds = static_cast<float>(m_blendStart * 0.001);
        }
        // The blend runs on the unscaled total, so slow motion does not stretch it. From 1.0 to
        // 0.2 over 500 ms, the scale is 0.6 after 250 ms.
        const std::int64_t elapsed = m_totalMilliseconds - m_blendStart;
        if (elapsed < m_blendDuration)
        {
            m_blendFraction = static_cast<float>(elapsed) / static_cast<float>(m_blendDuration);
            m_scale = m_blendFrom + (m_blendTo - m_blendFrom) * m_blendFraction;
        }
        else
        {
            m_blendFraction = 1;
            m_scale = m_blendTo;
            m_blendStart = m_blendDuration = 0;
        }
    }

    const std::int64_t ticks = m_lastStepTicks - ticksBefore;
    m_stepMilliseconds = ticks * 1000 / frequency;
    m_stepSeconds = static_cast<float>(ticks * 100000 / frequency * 0.00001);

    // Comes after the blend, so m_directScale wins over it.
    if (m_direct)
        m_scale = m_directScale;

    const std::int64_t stepMicroseconds = ticks * 1000000 / frequency;
    const std::int64_t scaledTotalBefore = m_scaledTotalMilliseconds;
    if (m_scale == 1.0f)
    {
        m_scaledTotalMicroseconds += stepMicroseconds;
        m_scaledStepSeconds = m_stepSeconds;
    }
    else
    {
        m_scaledTotalMicroseconds += static_cast<std::int64_t>(m_scale * stepMicroseconds);
        m_scaledStepSeconds = m_scale * m_stepSeconds;
    }
    // At scale 0.3, steps of 16 ms add 4800 microseconds each: from 0 the total goes to 4, 9 and
    // 14 ms, so the scaled steps are 4, 5 and 5.
    m_scaledTotalMilliseconds = m_scaledTotalMicroseconds / 1000;
    // Not the scaled step cut to whole milliseconds: in slow motion much would be lost.
    m_scaledStepMilliseconds =
        m_scale == 1.0f ? m_stepMilliseconds : m_scaledTotalMilliseconds - scaledTotalBefore;
    m_scaledTotalSeconds = static_cast<float>(m_scaledTotalMilliseconds * 0.001);
}

void SetTimeScale(bool blended, float scale, float blendTime)
{
    // Taking the same request again in every frame would restart the blend each time, and it would
    // never get anywhere.
    GameTimer& clock = g_gameClock;
    // On its way there, and nothing would outlast that blend.
    if (clock.m_blendDuration != 0 && clock.m_blendTo == scale && !clock.m_requestPending && !clock.m_direct)
        return;
    clock.m_requestPending = true;
    clock.m_requestScale = scale;
    clock.m_requestBlended = blended;
    clock.m_requestBlendTime = blendTime;
}

void ResetTimeScale(float blendTime)
{
    SetTimeScale(true, 1.0f, blendTime);
}
