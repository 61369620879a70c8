/*
 * Checks how the game clock cuts time into steps and how the time scale changes them. The first
 * test adds ticks to the timer of a clock of its own; the others pass fixed microseconds to
 * g_gameClock, so real time plays no part. They share that clock, so each begins with Init.
 */
#include "GameSys/GameTimer.h"

#include "Base/Windows.h"

#include <gtest/gtest.h>

TEST(GameTimer, StepsAreWholeMillisecondsAndCapped)
{
    GameTimer clock;
    clock.Init();
    clock.Update();
    EXPECT_EQ(clock.m_totalMicroseconds, 0); // paused until the first resume

    // Time that has passed since the last step, as the counter would show it.
    LARGE_INTEGER frequency;
    QueryPerformanceFrequency(&frequency);
    const auto pass = [&](double milliseconds)
    {
        // Milliseconds become counter ticks: at ten million ticks a second, 16.7 are 167000.
        clock.m_timer.m_accumulated += static_cast<std::int64_t>(milliseconds * frequency.QuadPart / 1000);
        clock.Update();
    };
    pass(16.7);
    EXPECT_EQ(clock.m_totalMicroseconds, 16000);
    EXPECT_FLOAT_EQ(clock.m_stepSeconds, 0.016f);
    // The 0.7 ms left over from the first step are not kept: with them this step would have 1.4 ms
    // and count one.
    pass(0.7);
    EXPECT_EQ(clock.m_totalMicroseconds, 16000);
    pass(250);
    // The step of 250 ms is capped at 100, and 16 + 100 is 116.
    EXPECT_EQ(clock.m_totalMicroseconds, 116000);
    EXPECT_EQ(clock.m_scaledTotalMilliseconds, 116);

    clock.Pause();
    pass(50);
    EXPECT_EQ(clock.m_totalMicroseconds, 116000);
    EXPECT_EQ(clock.m_stepSeconds, 0);
}

TEST(GameTimer, TimeScaleBlendsOverUnscaledTime)
{
    g_gameClock.Init();
    const auto advance = [](int milliseconds)
    {
        g_gameClock.Advance(milliseconds * 1000);
        return g_gameClock.m_scale;
    };
    SetTimeScale(true, 0.25f, 0.5f);
    // The step that takes up the request still runs at the old speed; the blend counts from its
    // end.
    EXPECT_EQ(advance(10), 1);
    // Half of the 500 ms have passed: 1 - 0.75 / 2 is 0.625. The scaled step is 156.25 ms, cut to
    // 156.
    EXPECT_FLOAT_EQ(advance(250), 0.625f);
    EXPECT_EQ(g_gameClock.m_scaledStepMilliseconds, 156);
    SetTimeScale(true, 0.25f, 0.5f); // already on its way: does not start anew
    EXPECT_FLOAT_EQ(advance(125), 0.4375f);
    EXPECT_EQ(advance(125), 0.25f);

    ResetTimeScale(0);
    EXPECT_EQ(advance(10), 1);

    SetTimeScale(false, 0.5f, 0);
    // Without a blend, each step takes the scale that m_directScale holds at that moment.
    g_gameClock.m_directScale = 0.5f;
    EXPECT_EQ(advance(10), 0.5f);
    g_gameClock.m_directScale = 0.1f;
    EXPECT_EQ(advance(10), 0.1f);
    ResetTimeScale(0);
    EXPECT_EQ(advance(10), 1);
}

TEST(GameTimer, SlowMotionLosesNoTimeInItsSteps)
{
    g_gameClock.Init();
    SetTimeScale(true, 0.3f, 0);
    std::int64_t sum = 0;
    for (int step = 0; step < 100; ++step)
    {
        g_gameClock.Advance(16000);
        sum += g_gameClock.m_scaledStepMilliseconds;
    }
    // Each step is 16 * 0.3 = 4.8 ms. Cut to 4 every time, the sum would be 400, so the fractions
    // have to be carried over.
    EXPECT_NEAR(sum, 480, 1);
}

TEST(GameTimer, AResetWinsAgainstWhatIsAskedForDuringABlendToNormalSpeed)
{
    for (const bool isBlended : { true, false })
    {
        g_gameClock.Init();
        SetTimeScale(true, 0.5f, 0);
        g_gameClock.Advance(10000);
        ResetTimeScale(1);
        g_gameClock.Advance(10000);
        SetTimeScale(isBlended, 0.2f, 0);
        g_gameClock.m_directScale = 0.2f;
        ResetTimeScale(0);
        g_gameClock.Advance(10000);
        EXPECT_EQ(g_gameClock.m_scale, 1);
    }
}
