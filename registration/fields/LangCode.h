#pragma once

#include <compare>
#include <span>
#include <string>
#include <string_view>

// Up to three letters of a language code. "???" means that none was given; an empty code was given as such.
class LangCode
{
public:
    LangCode() = default;
    explicit LangCode(std::wstring_view text);

    // The letters, each in its low byte.
    std::wstring Text() const;

    bool operator==(const LangCode&) const = default;
    auto operator<=>(const LangCode&) const = default;

    // The code whose page script serves for this one; the code itself unless a mapping was added.
    static LangCode Map(LangCode code);
    static void AddMapping(LangCode from, LangCode to);

private:
    char m_letters[3] = { '?', '?', '?' };
};

// The language of the page script that the wizard runs: "EN" until start-up sets it.
LangCode GetInterfaceLanguage();
void SetInterfaceLanguage(LangCode code);

// Windows' abbreviated name of the user's language, in capitals: ENU, DEU, FRB.
LangCode GetUserLanguage();

// The program's text resource of this name for the language: the name is followed by the language's three
// letters, else by the first two, else by "EN". Empty when there is none.
std::span<const unsigned char> LoadLanguageText(const std::wstring& name, LangCode language);
