/*
 * Checks that an eased value reaches its target smoothly and stays continuous when retargeted
 * midway.
 */
#include "Camera/EasedValue.h"

#include <gtest/gtest.h>

TEST(EasedValue, EasesToItsTarget)
{
    EasedValue value;
    value.Reset(2);
    value.SetTarget(10, 4, 2);
    EXPECT_FLOAT_EQ(value.Evaluate(10), 2);
    // A quarter of the way, 3 * 0.25^2 - 2 * 0.25^3 is 0.15625; times the rise of 2, that adds
    // 0.3125.
    EXPECT_FLOAT_EQ(value.Evaluate(10.5f), 2.3125f);
    EXPECT_FLOAT_EQ(value.Evaluate(11), 3);
    EXPECT_FLOAT_EQ(value.Evaluate(13), 4);
    value.SetTarget(13, 7, 0);
    EXPECT_FLOAT_EQ(value.Evaluate(13), 7);
}

TEST(EasedValue, NeverJumpsHoweverManyTargetsAreUnderWay)
{
    EasedValue value;
    float now = 0;
    for (const float target : { 5.0f, -3.0f, 8.0f, 1.0f, 6.0f, -2.0f })
    {
        const float before = value.Evaluate(now += 0.3f);
        value.SetTarget(now, target, 1);
        EXPECT_NEAR(value.Evaluate(now), before, 1e-5f) << target;
    }
    EXPECT_FLOAT_EQ(value.Evaluate(now + 1.01f), -2);
}
