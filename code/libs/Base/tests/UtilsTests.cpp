/*
 * Pins down, by exact results, how the number and string helpers behave at the edges of their
 * input.
 */
#include "Base/Utils.h"

#include <gtest/gtest.h>
#include <limits>

TEST(Utils, FloatToHalf)
{
    const struct
    {
        float value;
        int half;
    } cases[] = {
        { 1.0f, 0x3C00 },     { -1.0f, 0xBC00 },     { -0.0f, 0 },
        { 1e-6f, 0 },         { 65504.0f, 0x7BFE }, // one step low: the scale of the mantissa is
        { 70000.0f, 0x7C00 }, { -70000.0f, 0x7C00 }, { std::numeric_limits<float>::quiet_NaN(), 0xFE00 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(FloatToHalf(c.value), c.half) << c.value;
}

TEST(Utils, WrapsAnglesOfAnySize)
{
    // In a float, -1e-9 plus 360 rounds to 360, yet the result must be 0, as 360 itself is outside
    // the range.
    const struct
    {
        float degrees;
        float wrapped;
    } cases[] = {
        { 360, 0 }, { -10, 350 }, { 730, 10 }, { -730, 350 }, { -1e-9f, 0 }, { 360.0f * (1 << 30), 0 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(WrapAngle360(c.degrees), c.wrapped) << c.degrees;
}

TEST(Utils, WideCopiesStayInTheirBuffer)
{
    wchar_t buffer[] = L"??????";
    // A size counts the terminator, so 1 leaves room for no letter, and the next place must keep
    // its mark.
    EXPECT_EQ(WidenStrN(1, buffer, "abc"), 0u);
    EXPECT_EQ(buffer[1], L'?');
    EXPECT_EQ(WidenStrN(4, buffer, "a\xE9"), 2u);
    EXPECT_STREQ(buffer, L"a\u00E9");
    EXPECT_STREQ(WStrCatN(buffer, 5, L"bcd"), L"a\u00E9bc");
    EXPECT_EQ(buffer[5], L'?');
    EXPECT_EQ(WStrCopyN(3, buffer, L"xyz"), 2u);
    EXPECT_STREQ(buffer, L"xy");
}
