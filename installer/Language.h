#pragma once

#include <span>
#include <string>
#include <windows.h>

// The languages the installer knows, by index: a number that switches and the tables of prerequisites use.
struct Language
{
    int m_index;
    const wchar_t* m_englishName;
    // As the disc's configuration names it; the package's transform has this name too.
    const char* m_localeCode;
    int m_controlId; // of its button in the language dialog
    LANGID m_langId;
    const char* m_runtimeLocale; // null: the C runtime has none
};

enum LanguageIndex
{
    LanguageEnglish = 1,
    LanguageBritishEnglish = 19, // not in the table: it shares the button of English
};

std::span<const Language> LanguageTable();

// What a choice of language led to. Texts without a language of their own fall back to English.
struct LanguageChoice
{
    bool m_isCancelled = true;
    int m_index = -1;         // -1: none
    std::string m_localeCode; // empty: none
    LANGID m_langId = 0;
};

// -1 for a Windows language that the installer doesn't know.
int LanguageIndexFromLangId(LANGID language);

// Empty, or -1, for an index or code that no language has.
std::string LocaleCodeFromIndex(int index);
int IndexFromLocaleCode(const std::string& code);

// As LocaleCodeFromIndex, but names English as discs do: "en-us", not "en".
std::string DiscCodeFromIndex(int index);

// The index of a name like "pt_BR", as the switch "-locale" gives it; -1 for any other text.
int LocaleSwitchToIndex(const std::wstring& value);

// Sets the C runtime's locale and returns the language for the programs' texts.
LANGID ApplyLanguage(int index);

// Whether the user's regional settings are those of the United States or Canada.
bool IsEnglishLocaleSetting();

// The locale code of the user's Windows language; empty when the installer doesn't know it.
std::string UserLocaleCode();

// Whether an offered language is the wanted one: "en" stands for American and British English.
bool MatchesLocale(const std::string& offered, const std::string& wanted);

// Settles the language without asking: from the installed product's language (0: not installed), else from
// its stored locale, else from the user's own language. With several offered languages the choice stays
// cancelled, for the caller to ask.
LanguageChoice ResolveLanguage(std::span<const std::string> locales, LANGID installedLanguage,
                               const std::string& storedLocale);

// Takes up the language of an interrupted installation; false when it is not offered any more.
bool ResumeLanguage(std::span<const std::string> locales, const std::string& storedCode,
                    LanguageChoice& choice);
