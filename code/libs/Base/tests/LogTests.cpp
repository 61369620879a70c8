/*
 * Checks that DefaultLog cuts a message at 1023 characters and prints percent signs from an
 * argument unchanged, and that NullFunc fits a function pointer slot and returns 0.
 */
#include "Base/Log.h"

#include <gtest/gtest.h>
#include <string>

TEST(Log, CutsLongMessagesAndKeepsPercentSigns)
{
    testing::internal::CaptureStdout();
    DefaultLog("%s", std::string(2000, 'x').c_str());
    EXPECT_EQ(testing::internal::GetCapturedStdout(), std::string(1023, 'x'));

    testing::internal::CaptureStdout();
    DefaultLog("%s", "100%s");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "100%s");
}

TEST(Log, NullFuncFitsEverySlotAndIsRecognised)
{
    int (*slot)(void*, int) = NullFunc;
    EXPECT_EQ(slot(nullptr, 3), 0);
    // Both conversions must yield one address, or a slot could not be compared with NullFunc.
    EXPECT_EQ(slot, static_cast<int (*)(void*, int)>(NullFunc));
}
