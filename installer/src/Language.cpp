#include "installer/Language.h"

#include "appkit/Registry.h"

#include <algorithm>
#include <clocale>

namespace
{
constexpr Language Languages[] = {
    { 11, L"Czech", "cs", 1013, 1029, "csy" },
    { 17, L"Chinese (Simplified)", "zh-cn", 1019, 2052, "chs" },
    { 18, L"Chinese (Traditional)", "zh-tw", 1018, 1028, "cht" },
    { 9, L"Danish", "da", 1011, 1030, "dan" },
    { 3, L"German", "de", 1005, 1031, "deu" },
    { LanguageEnglish, L"English", "en", 1003, 4105, "usa" },
    { 5, L"Spanish", "es", 1007, 3082, "esp" },
    { 25, L"Spanish (Mexican)", "es-mex", 1023, 2058, "mex" },
    { 2, L"French", "fr-fr", 1004, 1036, "frb" },
    { 7, L"Finnish", "fi", 1009, 1035, "fin" },
    { 13, L"Greek", "el", 1014, 1032, "ell" },
    { 24, L"Hungarian", "hu", 1022, 1038, "hun" },
    { 4, L"Italian", "it", 1006, 1040, "ita" },
    { 14, L"Japanese", "ja", 1020, 1041, "jpn" },
    { 15, L"Korean", "ko", 1017, 1042, "kor" },
    { 8, L"Dutch", "nl", 1010, 1043, "nlb" },
    { 22, L"Norwegian", "no", 1026, 1044, "non" },
    { 10, L"PortBrzl", "pt-br", 1012, 1046, "ptb" },
    { 23, L"Portuguese", "pt-pt", 1021, 2070, "prt" },
    { 20, L"Polish", "pl", 1024, 1045, "plk" },
    { 16, L"Russian", "ru", 1016, 1049, "rus" },
    { 6, L"Swedish", "sv", 1008, 1053, "sve" },
    { 21, L"Thai", "th", 1025, 1054, nullptr },
};

const Language* FindLanguage(int index)
{
    const auto found = std::ranges::find(Languages, index, &Language::m_index);
    return found == std::end(Languages) ? nullptr : found;
}

bool IsSameCode(const std::string& a, const std::string& b)
{
    return _stricmp(a.c_str(), b.c_str()) == 0;
}
}

std::span<const Language> LanguageTable()
{
    return Languages;
}

int LanguageIndexFromLangId(LANGID language)
{
    const WORD country = SUBLANGID(language);
    switch (PRIMARYLANGID(language))
    {
    case LANG_CHINESE:
        return country == SUBLANG_CHINESE_TRADITIONAL ? 18 : 17;
    case LANG_CZECH:
        return 11;
    case LANG_DANISH:
        return 9;
    case LANG_GERMAN:
        return 3;
    case LANG_GREEK:
        return 13;
    case LANG_ENGLISH:
        return country == SUBLANG_ENGLISH_UK ? LanguageBritishEnglish : LanguageEnglish;
    case LANG_SPANISH:
        return country == SUBLANG_SPANISH_MEXICAN ? 25 : 5;
    case LANG_FINNISH:
        return 7;
    case LANG_FRENCH:
        return 2;
    case LANG_HUNGARIAN:
        return 24;
    case LANG_ITALIAN:
        return 4;
    case LANG_JAPANESE:
        return 14;
    case LANG_KOREAN:
        return 15;
    case LANG_DUTCH:
        return 8;
    case LANG_NORWEGIAN:
        return 22;
    case LANG_POLISH:
        return 20;
    case LANG_PORTUGUESE:
        return country == SUBLANG_PORTUGUESE_BRAZILIAN ? 10 : 23;
    case LANG_RUSSIAN:
        return 16;
    case LANG_SWEDISH:
        return 6;
    case LANG_THAI:
        return 21;
    default:
        return -1;
    }
}

std::string LocaleCodeFromIndex(int index)
{
    if (index == LanguageBritishEnglish)
        return "en-uk";
    const Language* const language = FindLanguage(index);
    return language ? language->m_localeCode : "";
}

std::string DiscCodeFromIndex(int index)
{
    return index == LanguageEnglish ? "en-us" : LocaleCodeFromIndex(index);
}

int IndexFromLocaleCode(const std::string& code)
{
    if (IsSameCode(code, "en-us"))
        return LanguageEnglish;
    if (IsSameCode(code, "en-uk"))
        return LanguageBritishEnglish;
    const auto found =
        std::ranges::find_if(Languages, [&](const Language& l) { return IsSameCode(l.m_localeCode, code); });
    return found == std::end(Languages) ? -1 : found->m_index;
}

int LocaleSwitchToIndex(const std::wstring& value)
{
    constexpr struct
    {
        const wchar_t* m_name;
        int m_index;
    } names[] = {
        { L"zh_CN", 17 }, { L"zh_TW", 18 }, { L"cs_CZ", 11 },
        { L"da_DK", 9 },  { L"nl_NL", 8 },  { L"en_US", LanguageEnglish },
        { L"fi_FI", 7 },  { L"fr_FR", 2 },  { L"de_DE", 3 },
        { L"el_GR", 13 }, { L"hu_HU", 24 }, { L"it_IT", 4 },
        { L"ja_JP", 14 }, { L"ko_KR", 15 }, { L"no_NO", 22 },
        { L"pl_PL", 20 }, { L"pt_BR", 10 }, { L"pt_PT", 23 },
        { L"ru_RU", 16 }, { L"es_ES", 5 },  { L"es_MX", 25 },
        { L"sv_SE", 6 },  { L"th_TH", 21 }, { L"en_GB", LanguageBritishEnglish },
    };
    for (const auto& name : names)
        if (value.starts_with(name.m_name))
            return name.m_index;
    return -1;
}

LANGID ApplyLanguage(int index)
{
    const Language* const language = FindLanguage(index);
    const char* const runtimeLocale = language ? language->m_runtimeLocale : "English";
    if (runtimeLocale)
        setlocale(LC_ALL, runtimeLocale);
    return language ? language->m_langId : MAKELANGID(LANG_ENGLISH, SUBLANG_ENGLISH_UK);
}

bool IsEnglishLocaleSetting()
{
    const auto locale =
        RegistryKey::Open(HKEY_CURRENT_USER, L"Control Panel\\International").GetString(L"Locale");
    return locale && (locale->ends_with(L"0409") || locale->ends_with(L"1009"));
}

std::string UserLocaleCode()
{
    int index = LanguageIndexFromLangId(GetUserDefaultLangID());
    if (index <= 0 && IsEnglishLocaleSetting())
        index = LanguageEnglish;
    return LocaleCodeFromIndex(index);
}

bool MatchesLocale(const std::string& offered, const std::string& wanted)
{
    return IsSameCode(offered, wanted) ||
           (IsSameCode(wanted, "en") && (IsSameCode(offered, "en-us") || IsSameCode(offered, "en-uk")));
}

LanguageChoice ResolveLanguage(std::span<const std::string> locales, LANGID installedLanguage,
                               const std::string& storedLocale)
{
    LanguageChoice choice;
    choice.m_langId = installedLanguage;
    if (installedLanguage > 0)
    {
        choice.m_index = LanguageIndexFromLangId(installedLanguage);
        choice.m_localeCode = DiscCodeFromIndex(choice.m_index);
    }
    else
    {
        const std::string wanted = storedLocale.empty() ? UserLocaleCode() : storedLocale;
        const auto offered =
            std::ranges::find_if(locales,
                                 [&](const std::string& locale) {
                                     return MatchesLocale(locale, wanted) ||
                                            (IsSameCode(wanted, "es") && IsSameCode(locale, "es-mex"));
                                 });
        if (!wanted.empty() && offered != locales.end())
            choice.m_localeCode = *offered;
        choice.m_index = IndexFromLocaleCode(choice.m_localeCode);
    }

    if (locales.size() == 1)
    {
        choice.m_localeCode = locales.front();
        choice.m_index = IndexFromLocaleCode(choice.m_localeCode);
    }
    if (!locales.empty())
        choice.m_langId = ApplyLanguage(choice.m_index);
    choice.m_isCancelled = locales.size() > 1;
    return choice;
}

bool ResumeLanguage(std::span<const std::string> locales, const std::string& storedCode,
                    LanguageChoice& choice)
{
    const int index = IndexFromLocaleCode(storedCode);
    if (index == -1 || std::ranges::find(locales, storedCode) == locales.end())
        return false;
    choice = { false, index, storedCode, ApplyLanguage(index) };
    return true;
}
