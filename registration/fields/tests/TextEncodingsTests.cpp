#include "registration/fields/TextEncodings.h"

#include <gtest/gtest.h>

TEST(TextEncodings, BreaksBase64AfterFiftySevenBytes)
{
    EXPECT_EQ(EncodeBase64(""), L"");
    EXPECT_EQ(EncodeBase64("M"), L"TQ==");
    EXPECT_EQ(EncodeBase64("Ma"), L"TWE=");
    EXPECT_EQ(EncodeBase64("\xff\xfe\xfd"), L"//79");

    std::wstring line;
    for (int i = 0; i < 19; ++i)
        line += L"YWFh";
    EXPECT_EQ(EncodeBase64(std::string(56, 'a')), line.substr(0, 72) + L"YWE=");
    EXPECT_EQ(EncodeBase64(std::string(57, 'a')), line + L"\n");
    EXPECT_EQ(EncodeBase64(std::string(58, 'a')), line + L"\nYQ==");
}

TEST(TextEncodings, UrlKeepsOnlyLettersAndDigits)
{
    EXPECT_EQ(UrlEncode(L"aZ9 -._~\x00e9"), L"aZ9%20%2D%2E%5F%7E%C3%A9");
}

TEST(TextEncodings, DecodesHexEscapes)
{
    const struct
    {
        const wchar_t* text;
        const wchar_t* decoded;
    } cases[] = {
        { L"a\\x41b", L"aAb" }, { L"\\X2c", L"," },     { L"\\", L"\\" },
        { L"\\x4", L"\\x4" },   { L"\\xZZ", L"\\xZZ" }, { L"C:\\temp", L"C:\\temp" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(DecodeHexEscapes(c.text), c.decoded);
}

TEST(TextEncodings, FindsTheFirstEntry)
{
    static constexpr const wchar_t* table[] = { L"LIST", L"CMNT", L"CMNT" };
    EXPECT_EQ(FindStringInTable(table, L"CMNT"), 1);
    EXPECT_EQ(FindStringInTable(table, L"cmnt"), -1);
    EXPECT_EQ(FindStringInTable(table, L"cmnt", false), 1);
}

TEST(TextEncodings, TakesOneLineOfAStringResource)
{
    const wchar_t* const parts[] = { L"ATZ", L"ATZ", L"ATDT", L"", L"OK", L"OK" };
    for (int n = 0; n < 6; ++n)
        EXPECT_EQ(GetCStringInd(60900, n), parts[n]) << n;
}
