/*
 * Checks how the game settles on a language: from the registry's Locale value, from the language
 * files that the search path holds, and from the code that picks a title. The registry test writes
 * below the local machine's key and deletes that key at the end, and the data test makes one test
 * folder the whole search path.
 */
#include "Base/FileMgr.h"
#include "Base/MemMgr.h"
#include "Base/SysMgr.h"
#include "Base/Windows.h"
#include "GameUtils/Language.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestSupport.h"

TEST(Language, FollowsTheInstallersChoice)
{
    // The row without a value must come first, since nothing deletes the value between the rows.
    const struct
    {
        const char* locale;
        const char* code;
    } cases[] = {
        { nullptr, "eng_gb" }, { "eng_us", "eng_gb" }, { "FR", "fre_fr" },
        { "it-it", "ita_it" }, { "de_de", "ger_de" },  { "es", "spa_es" },
        { "pl-PL", "pol_pl" }, { "ru", "rus_ru" },     { "ja", "eng_gb" },
    };
    constexpr char key[] = "SOFTWARE\\" PRODUCT_STUDIO "\\" PRODUCT_GAME;
    for (const auto& c : cases)
    {
        // REG_SZ data includes its terminating zero, hence the + 1.
        if (c.locale)
            RegSetKeyValueA(HKEY_LOCAL_MACHINE, key, "Locale", REG_SZ, c.locale, strlen(c.locale) + 1);
        EXPECT_STREQ(GetGameLocale(), c.code) << (c.locale ? c.locale : "no value");
    }
    RegDeleteKeyA(HKEY_LOCAL_MACHINE, key);
}

TEST(Language, TakesTheFirstLanguageThatHasData)
{
    MemMgr::Init();
    MemMgr::CreateHeap(0x100000, HEAP_MAIN, "MAIN");
    SysMgr::Init();
    FileMgr::Init();
    const TestFolder folder;
    const std::string prefix = folder / "";
    const SearchPath paths[] = { { prefix.c_str(), FILES_GAME } };
    FileMgr::SetSearchPaths(paths);

    EXPECT_FALSE(SelectLanguage("fre_fr"));
    EXPECT_EQ(GetCurrentLanguage(), nullptr);
    folder.Write("frontend~frontendlocation_ita_it.bin", "");
    // An empty file is enough, and a packed one counts as well.
    folder.Write("frontend~frontendlocation_rus_ru.bin.gz", "");
    // French has no file, so another language steps in: Russian, although Italian has one too.
    EXPECT_TRUE(SelectLanguage("fre_fr"));
    EXPECT_STREQ(GetCurrentLanguage(), "rus_ru");
    EXPECT_TRUE(SelectLanguage("ita_it"));
    EXPECT_STREQ(GetCurrentLanguage(), "ita_it");
    FileMgr::Shutdown();
}

TEST(Language, KnowsTitlesByTheCodesOwnAddress)
{
    // Equal text at another address: titles are found by comparing pointers.
    const char copy[] = "eng_gb";
    EXPECT_STREQ(GetLocalizedTitle(GetGameLocale()),
                 L"Aldren Marwick and the Gravenly Threnlights \u2013 Demo");
    EXPECT_EQ(GetLocalizedTitle(copy), nullptr);
}
