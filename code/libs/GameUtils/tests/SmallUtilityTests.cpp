/*
 * Checks small helpers by their numbers: values that change over time, the side on which a
 * direction lies, the bare name of a mesh and the text of a race time. The timed values are
 * stepped by hand, except that the meter also reads the game clock, which its test sets directly.
 */
#include "Entity/EntityModels.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/RaceTime.h"
#include "GameUtils/TimedValues.h"
#include "tests/support/DataTest.h"

TEST(TimedValues, AShakeStartsAndEndsAtRestAndDiesAway)
{
    // Update takes a time step, so the calls below stand at 0, 0.125, 0.625 and 1. With two swings
    // a second, 0.625 is the crest of the second swing: 2 / e^2.5 = 0.1642. At 1 the duration is
    // over and the result is exactly 0.
    DampedShake shake = { .m_amplitude = 2, .m_frequency = 2, .m_direction = { 0, 1, 0 }, .m_duration = 1 };
    EXPECT_EQ(shake.Update(0).y, 0);
    EXPECT_NEAR(shake.Update(0.125f).y, 1.2131f, 1e-3f); // the first crest: 2 / e^0.5
    EXPECT_NEAR(shake.Update(0.5f).y, 0.1642f, 1e-3f);
    EXPECT_EQ(shake.Update(0.375f).y, 0);
}

TEST(TimedValues, ARampStaysInItsRangeOrJumpsAfterItsDelay)
{
    // 1 - 4 * 1 would be -3, but the value stops at 0.
    RampValue falling = { .m_value = 1, .m_target = 5, .m_rate = -4, .m_active = true };
    falling.Update(1);
    EXPECT_EQ(falling.m_value, 0);

    // After 0.3 the delay of 0.5 still runs; at 0.6 the value jumps to its target without a ramp.
    RampValue waiting = { .m_countsDown = true, .m_target = 5, .m_delay = 0.5f, .m_active = true };
    waiting.Update(0.3f);
    EXPECT_EQ(waiting.m_value, 0);
    waiting.Update(0.3f);
    EXPECT_EQ(waiting.m_value, 5);
}

TEST(TimedValues, AMeterFallsWhenItWasFullOrHasRested)
{
    // A full meter of 100 drains in 2, so one step of 1 takes 50: 80 falls to 30, and 40 stops at
    // 0. With a hold time of 1, a rest of 0.5 is too short to fall, but the full meter is already
    // marked as draining.
    const struct
    {
        float start, holdTime, sinceUse, after;
        bool draining;
    } cases[] = {
        { 100, 0, 0, 50, true },     { 80, 0, 9, 80, false }, // without a hold time, only from full
        { 100, 1, 0.5f, 100, true }, { 80, 1, 2, 30, false }, { 40, 1, 2, 0, false },
    };
    for (const auto& c : cases)
    {
        g_gameClock.m_totalSeconds = 10 + c.sinceUse;
        CooldownMeter meter = {
            .m_drainTime = 2, .m_holdTime = c.holdTime, .m_lastUse = 10, .m_value = c.start
        };
        meter.Update(1, 1);
        EXPECT_EQ(meter.m_value, c.after) << c.start << " " << c.holdTime;
        EXPECT_EQ(meter.m_draining, c.draining) << c.start << " " << c.holdTime;
    }
}

TEST(GameGeometry, ADiagonalCountsAsASide)
{
    Matrix44 facingX = MatrixIdentity;
    MatrixFromForward(&facingX, { 1, 0, 0 });
    EXPECT_EQ(GetDirectionQuadrant({ 3, 0, 1 }, facingX), Quadrant::Front);
    // The height of 9 plays no part.
    EXPECT_EQ(GetDirectionQuadrant({ -3, 9, 1 }, facingX), Quadrant::Back);
    // Exactly 45 degrees: neither of these two is Front.
    EXPECT_EQ(GetDirectionQuadrant({ 1, 0, -1 }, facingX), Quadrant::Right);
    EXPECT_EQ(GetDirectionQuadrant({ 1, 0, 1 }, facingX), Quadrant::Left);
}

TEST(EntityModels, VariantsOfAMeshShareItsBareName)
{
    // Only one or two digits that do not start with 0 are cut off; otherwise the whole length
    // counts. "Ox" is shorter than the ending itself.
    const std::pair<const char*, int> cases[] = {
        { "Guard_var_2", 5 },    { "Guard_var_12", 5 }, { "Guard_var_0", 11 },
        { "Guard_var_123", 13 }, { "Ox", 2 },
    };
    for (const auto& [mesh, length] : cases)
        EXPECT_EQ(GetBaseMeshNameLength(mesh), length) << mesh;
}

using RaceTimeTest = DataTest;

TEST_F(RaceTimeTest, CutsToHundredths)
{
    // 754329 is 12 * 60000 + 34 * 1000 + 329, and 329 gives 32 where rounding would give 33. A
    // negative time has one sign in front, and its parts are cut like those of a positive one.
    const std::pair<int, const char*> cases[] = { { 0, "00:00.00" },
                                                  { 754329, "12:34.32" },
                                                  { -61005, "-01:01.00" } };
    for (const auto& [milliseconds, expected] : cases)
    {
        char text[16];
        FormatRaceTime(text, milliseconds);
        EXPECT_STREQ(text, expected);
    }
}
