#include "appkit/Resources.h"

#include <gtest/gtest.h>

TEST(Resources, TextsComeInTheAskedLanguageOnly)
{
    constexpr LANGID GermanOfAustria = 0x0C07; // served by the table of plain German
    constexpr LANGID EnglishOfCanada = 0x1009;
    constexpr LANGID French = 0x040C;
    const struct
    {
        UINT id;
        LANGID language;
        std::optional<std::wstring> text;
    } cases[] = {
        { 32, GermanOfAustria,
          L"Schlie\x00df"
          L"en" },
        { 47, GermanOfAustria, L"Ende" }, // the last of its block
        { 33, GermanOfAustria, L"" },     // the table leaves it out
        { 32, EnglishOfCanada, L"Close" },
        { 47, EnglishOfCanada, L"" },
        { 32, French, std::nullopt },
        { 48, EnglishOfCanada, std::nullopt }, // another block, which nobody has
    };
    for (const auto& c : cases)
        EXPECT_EQ(LoadText(c.id, c.language), c.text) << c.id << " in " << c.language;
    EXPECT_EQ(LoadText(99), L"");
}

TEST(Resources, DataIsFoundByTypeAndName)
{
    const auto data = LoadData(L"TEXT", L"TESTTEXT");
    EXPECT_EQ(std::string(data.begin(), data.end()).substr(0, 18), "#include <windows.");
    EXPECT_TRUE(LoadData(L"TEXT", L"MISSING").empty());
}
