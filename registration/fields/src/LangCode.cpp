#include "registration/fields/LangCode.h"

#include "appkit/Resources.h"

#include <map>
#include <windows.h>

namespace
{
std::map<LangCode, LangCode> s_mappings;
LangCode s_interfaceLanguage(L"EN");
}

LangCode::LangCode(std::wstring_view text)
{
    for (std::size_t i = 0; i < sizeof m_letters; ++i)
        m_letters[i] = i < text.size() ? static_cast<char>(text[i]) : '\0';
}

std::wstring LangCode::Text() const
{
    std::wstring text;
    for (const char letter : m_letters)
    {
        if (letter != 0)
            text += static_cast<unsigned char>(letter);
    }
    return text;
}

LangCode LangCode::Map(LangCode code)
{
    const auto found = s_mappings.find(code);
    return found == s_mappings.end() ? code : found->second;
}

void LangCode::AddMapping(LangCode from, LangCode to)
{
    s_mappings[from] = to;
}

LangCode GetInterfaceLanguage()
{
    return s_interfaceLanguage;
}

void SetInterfaceLanguage(LangCode code)
{
    s_interfaceLanguage = code;
}

LangCode GetUserLanguage()
{
    wchar_t name[16] = {};
    GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_SABBREVLANGNAME, name, static_cast<int>(std::size(name)));
    CharUpperW(name);
    return LangCode(name);
}

std::span<const unsigned char> LoadLanguageText(const std::wstring& name, LangCode language)
{
    const std::wstring code = LangCode::Map(language).Text();
    for (const std::wstring& ending : { code, code.substr(0, 2), std::wstring(L"EN") })
        if (const auto text = LoadData(L"TEXT", (name + ending).c_str()); !text.empty())
            return text;
    return {};
}
