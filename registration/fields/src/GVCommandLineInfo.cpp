#include "registration/fields/GVCommandLineInfo.h"

#include "appkit/Text.h"

namespace
{
// A value of this form loses its first and last character when it is read.
bool IsEnclosed(const std::wstring& value)
{
    return value.starts_with(L'=');
}
}

std::wstring QuoteArgument(const std::wstring& value)
{
    // Backslashes count only before a quote, the closing one included: there each is written twice.
    std::wstring quoted = L"\"";
    std::size_t backslashes = 0;
    for (const wchar_t c : value)
    {
        if (c == L'"')
            quoted.append(backslashes + 1, L'\\');
        backslashes = c == L'\\' ? backslashes + 1 : 0;
        quoted += c;
    }
    quoted.append(backslashes, L'\\');
    return quoted + L'"';
}

GVCommandLineInfo::GVCommandLineInfo(FieldList& headers) : m_headers(headers)
{
    RegisterSwitch(L"REMIND", Remind);
    RegisterSwitch(L"UNINSTALL", Uninstall);
    RegisterSwitch(L"REGSTATUS", RegStatus);
}

void GVCommandLineInfo::ParseParam(const std::wstring& text, bool isFlag, bool isLast)
{
    const std::size_t split = text.find(L'=', 1);
    const std::wstring key = text.substr(0, split);
    std::wstring value = split == text.npos ? L"" : text.substr(split + 1);
    if (IsEnclosed(value))
        value = value.substr(1, value.size() - 2);

    if (key == L"language")
        m_language = LangCode(value);
    else if (key == L"FLAGS")
        m_flags = value;
    else if (value.empty())
    {
        const auto found = m_switchNames.find(LowerCase(key));
        if (found != m_switchNames.end())
            m_switches.push_back(found->second);
        else
            CommandLine::ParseParam(text, isFlag, isLast);
    }
    else if (key.size() == 4 && key != L"PROD")
    {
        m_headers.SetField(FourCharCode(key), value);
        if (!m_parameterText.empty())
            m_parameterText += L' ';
        m_parameterText += L'/' + key + L'=' + QuoteArgument(IsEnclosed(value) ? L'=' + value + L'=' : value);
    }
    else if (m_parameterNames.contains(LowerCase(key)))
        m_parameters[LowerCase(key)] = value;
}

void GVCommandLineInfo::RegisterSwitch(const std::wstring& name, int index)
{
    m_switchNames[LowerCase(name)] = index;
}

void GVCommandLineInfo::RegisterParameter(const std::wstring& name)
{
    m_parameterNames.insert(LowerCase(name));
}
