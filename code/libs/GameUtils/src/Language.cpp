/*
 * Chooses the game's language from the registry's locale and from which front-end files are
 * present. GetCurrentLanguage() makes the choice on first use and keeps it in s_current for later
 * calls. Codes travel as pointers to the constants below, and some comparisons are of those
 * pointers, not of the spelling.
 */
#include "GameUtils/Language.h"

#include "Base/FileMgr.h"
#include "Base/Windows.h"
#include "GameSys/Input.h"

#include <cstdio>
#include <cstring>

namespace
{
constexpr char English[] = "eng_gb";
constexpr char AmericanEnglish[] = "eng_us";
constexpr char French[] = "fre_fr";
constexpr char Spanish[] = "spa_es";
constexpr char German[] = "ger_de";
constexpr char Italian[] = "ita_it";
constexpr char Russian[] = "rus_ru";
constexpr char Polish[] = "pol_pl";

const char* s_current;
}

const char* GetGameLocale()
{
    char locale[256];
    DWORD size = sizeof locale;
    if (RegGetValueA(HKEY_LOCAL_MACHINE, "SOFTWARE\\" PRODUCT_STUDIO "\\" PRODUCT_GAME, "Locale",
                     RRF_RT_REG_SZ, nullptr, locale, &size) != ERROR_SUCCESS)
        return English;

    const struct
    {
        const char* prefix;
        const char* code;
    } languages[] = {
        { "en", English }, { "fr", French }, { "it", Italian }, { "de", German },
        { "es", Spanish }, { "pl", Polish }, { "ru", Russian },
    };
    // Two letters decide, in either case: "EN-US" gives eng_gb, and a locale that matches no
    // prefix ends up as English.
    for (const auto& language : languages)
        if (_strnicmp(locale, language.prefix, 2) == 0)
            return language.code;
    return English;
}

bool HasFrontEndLocation(const char* code)
{
    char name[64];
    snprintf(name, sizeof name, "frontend~frontendlocation_%s.bin.gz", code);
    if (FileMgr::GetActive()->FileExists(name, FILES_GAME))
        return true;
    // Cuts the ending, so that the second try is for the uncompressed file.
    name[strlen(name) - strlen(".gz")] = '\0';
    return FileMgr::GetActive()->FileExists(name, FILES_GAME);
}

bool SelectLanguage(const char* code)
{
    // The wanted code is tried first, the others in order of preference until one has its
    // front-end file.
    for (const char* candidate : { code, English, Russian, French, Spanish, Italian, German, Polish })
        if (HasFrontEndLocation(candidate))
        {
            // Keeps the pointer itself, so a code handed in must outlive its time as the current
            // language.
            s_current = candidate;
            Input::AllowWideCharacters(candidate == Russian || candidate == Polish);
            return true;
        }
    return false;
}

const char* GetCurrentLanguage()
{
    // If no front-end file was found, s_current is still null: the caller gets null, and the next
    // call searches again.
    if (!s_current)
        SelectLanguage(GetGameLocale());
    return s_current;
}

const wchar_t* GetLocalizedTitle(const char* code)
{
    constexpr const wchar_t* english = L"Aldren Marwick and the Gravenly Threnlights \u2013 Demo";
    const struct
    {
        const char* code;
        const wchar_t* title;
    } titles[] = {
        { English, english },
        { AmericanEnglish, english },
        { French, L"Aldren Marwick et les Threnlights de Gravenly \u2013 Démo" },
        { Spanish, L"Aldren Marwick y las Threnlights de Gravenly \u2013 Demo" },
        { German, L"Aldren Marwick und die Threnlights von Gravenly \u2013 Demo" },
        { Italian, L"Aldren Marwick e le Threnlights di Gravenly \u2013 Demo" },
        { Russian, L"Олдрен Марвик и Тренлайты Грейвенли \u2013 Демоверсия" },
        { Polish, L"Aldren Marwick i Threnlights z Gravenly \u2013 Demo" },
    };
    // Matches by address, so the code must be one of this file's constants; otherwise the result
    // is null.
    for (const auto& title : titles)
        if (title.code == code)
            return title.title;
    return nullptr;
}
