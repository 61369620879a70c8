/*
 * Checks formatting, conversion and lower case with Latin and Cyrillic letters, long texts and
 * empty ones.
 */
#include "appkit/Text.h"

#include <gtest/gtest.h>

TEST(Text, FormatsWideAndNarrowArguments)
{
    // In a wide format %s takes a wide text and %S a narrow one.
    EXPECT_EQ(Format(L"%s is %S, %d%%", L"\x0416", "abc", 7), L"\x0416 is abc, 7%");
    EXPECT_EQ(Format(L"%s", std::wstring(5000, L'x').c_str()).size(), 5000u);
    EXPECT_EQ(Format(L""), L"");
}

TEST(Text, ConvertsBothWays)
{
    // Each of the two letters takes two bytes in UTF-8.
    EXPECT_EQ(Narrow(L"\x00e9\x0416", CP_UTF8), "\xC3\xA9\xD0\x96");
    EXPECT_EQ(Widen("\xC3\xA9\xD0\x96", CP_UTF8), L"\x00e9\x0416");
    EXPECT_EQ(Widen(""), L"");
}

TEST(Text, LowerCaseKnowsEveryAlphabet)
{
    EXPECT_EQ(LowerCase(L"A\x00c9\x0416 1"), L"a\x00e9\x0436 1");
}
