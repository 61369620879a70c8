/*
 * Moves a value one step towards its target and checks where it lands.
 */
#include "AnimMgr/SmoothedValue.h"
#include "tests/support/TestSupport.h"

TEST(SmoothedValue, FollowsItsTargetAtALimitedSpeed)
{
    // The fifth and sixth numbers are the seconds for the whole range, up and down: 10 / 2 * 0.1
    // takes 8 to 7.5. On the circle 350 + 18 wraps to 8.
    const struct
    {
        const char* what;
        SmoothedValue value;
        float seconds;
        float expected;
    } cases[] = {
        { "up", { 0, 10, 2, 8, 1, 2, 0 }, 0.1f, 3 },
        { "up, no further than the target", { 0, 10, 2, 2.5f, 1, 2, 0 }, 0.1f, 2.5f },
        { "down", { 0, 10, 8, 2, 1, 2, 0 }, 0.1f, 7.5f },
        { "at once", { 0, 10, 2, 8, 0, 0, 0 }, 0.1f, 8 },
        { "over the end of a circle", { 0, 360, 350, 10, 1, 1, 1 }, 0.05f, 8 },
        { "the long way without a circle", { 0, 360, 350, 10, 1, 1, 0 }, 0.05f, 332 },
    };
    for (const auto& c : cases)
    {
        SmoothedValue value = c.value;
        value.Update(c.seconds);
        EXPECT_NEAR(value.m_current, c.expected, 1e-4f) << c.what;
    }
}
