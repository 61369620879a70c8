/*
 * Checks that the table's indices, codes and Windows languages lead to each other, and how a
 * language is chosen from those that the disc offers. Where several are offered, ResolveLanguage
 * leaves the choice marked as cancelled and only suggests one, if it can.
 */
#include "installer/Language.h"

#include <clocale>
#include <gtest/gtest.h>
#include <vector>

TEST(Language, IndexesCodesAndWindowsLanguagesAgree)
{
    for (const Language& language : LanguageTable())
    {
        EXPECT_EQ(LocaleCodeFromIndex(language.m_index), language.m_localeCode);
        EXPECT_EQ(IndexFromLocaleCode(language.m_localeCode), language.m_index);
        EXPECT_EQ(LanguageIndexFromLangId(language.m_langId), language.m_index) << language.m_localeCode;
        EXPECT_EQ(ApplyLanguage(language.m_index), language.m_langId);
    }
    // Relatives share an entry of the table: 3079, Austrian German, gives 3, the index of "de".
    // Arabic, 1025, has none and gives -1.
    const struct
    {
        LANGID language;
        int index;
    } cases[] = { { 1033, 1 }, { 2057, 19 }, { 1034, 5 }, { 3079, 3 }, { 3076, 17 }, { 1025, -1 } };
    for (const auto& c : cases)
        EXPECT_EQ(LanguageIndexFromLangId(c.language), c.index) << c.language;

    EXPECT_EQ(IndexFromLocaleCode("EN-US"), 1);
    EXPECT_EQ(IndexFromLocaleCode("xx"), -1);
    EXPECT_EQ(LocaleCodeFromIndex(19), "en-uk");
    EXPECT_EQ(LocaleCodeFromIndex(12), "");
    EXPECT_EQ(DiscCodeFromIndex(1), "en-us");
    // The switch form has an underscore and minds the case, unlike the codes above; what follows
    // the dot is ignored.
    EXPECT_EQ(LocaleSwitchToIndex(L"pt_BR"), 10);
    EXPECT_EQ(LocaleSwitchToIndex(L"en_GB.UTF-8"), 19);
    EXPECT_EQ(LocaleSwitchToIndex(L"pt_br"), -1);

    ApplyLanguage(3);
    // setlocale with nullptr only asks, so this sees what ApplyLanguage has set.
    EXPECT_EQ(std::string(setlocale(LC_ALL, nullptr)).substr(0, 6), "German");
    EXPECT_EQ(ApplyLanguage(12), 2057);
}

TEST(Language, ResolvesWithoutAsking)
{
    // The installed language goes before the stored one: 1036 wins over "de" in the first row.
    // "pl" is not offered, so nothing is suggested. A single offered language is taken whatever is
    // installed, and with none offered 1036 itself decides.
    const struct
    {
        std::vector<std::string> locales;
        LANGID installed;
        std::string stored;
        bool isCancelled;
        int index;
        std::string code;
    } cases[] = {
        { { "en-us", "fr-fr" }, 1036, "de", true, 2, "fr-fr" },
        { { "en-uk", "en-us" }, 1033, "", true, 1, "en-us" },
        { { "en-us", "es-mex", "es" }, 0, "es", true, 25, "es-mex" },
        { { "en-us", "de" }, 0, "DE", true, 3, "de" },
        { { "en-us", "de" }, 0, "pl", true, -1, "" },
        { { "ru" }, 1036, "", false, 16, "ru" },
        { {}, 1036, "", false, 2, "fr-fr" },
    };
    for (const auto& c : cases)
    {
        const LanguageChoice choice = ResolveLanguage(c.locales, c.installed, c.stored);
        EXPECT_EQ(choice.m_isCancelled, c.isCancelled) << c.code;
        EXPECT_EQ(choice.m_index, c.index) << c.code;
        EXPECT_EQ(choice.m_localeCode, c.code);
    }
}

TEST(Language, ResumesOnlyAnOfferedLanguage)
{
    const std::vector<std::string> locales = { "en-us", "de" };
    LanguageChoice choice;
    // Only the exact code resumes: "DE" is refused here, though ResolveLanguage accepts it, and a
    // refusal leaves the choice cancelled.
    EXPECT_FALSE(ResumeLanguage(locales, "fr-fr", choice));
    EXPECT_FALSE(ResumeLanguage(locales, "DE", choice));
    EXPECT_TRUE(choice.m_isCancelled);
    ASSERT_TRUE(ResumeLanguage(locales, "de", choice));
    EXPECT_FALSE(choice.m_isCancelled);
    EXPECT_EQ(choice.m_langId, 1031);
}
