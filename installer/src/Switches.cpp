#include "installer/Switches.h"

#include <algorithm>
#include <cwctype>

namespace
{
constexpr std::wstring_view AllSwitches[] = {
    L"-silent",      L"-child",  L"-orvosetuplogfile", L"-logfile",
    L"-autologging", L"-locale", L"-langIndex",        L"-forcelangselect",
};

// Also with a value of its own attached: "-logfile=setup.txt".
bool IsSwitch(std::wstring_view word)
{
    return std::ranges::any_of(
        AllSwitches, [&](std::wstring_view name)
        { return word.starts_with(name) && (word.size() == name.size() || !iswalpha(word[name.size()])); });
}
}

bool GetSwitch(std::wstring_view arguments, std::wstring_view name, std::wstring* value, size_t size)
{
    const size_t start = arguments.find(name);
    if (start == arguments.npos)
        return false;
    const std::wstring_view rest = arguments.substr(start + name.size());
    if (!value || size == 0 || rest.size() <= 1)
        return true;

    // One character separates the name from the value, whatever it is.
    std::wstring text(rest.substr(1));
    if (text.starts_with(L'"'))
    {
        size_t end = 1;
        for (; end < text.size(); ++end)
            if (text[end] == L'"')
            {
                if (text.compare(end, 2, L"\"\"") != 0)
                    break;
                text.erase(end, 1);
            }
        text = text.substr(1, end - 1);
    }
    else
    {
        text = text.substr(0, text.find(L' '));
        if (IsSwitch(text))
            return true;
    }
    *value = text.substr(0, size - 1);
    return true;
}

std::wstring QuoteSwitchValue(const std::wstring& value)
{
    if (value.find_first_of(L" \"") == value.npos)
        return value;
    std::wstring quoted = L"\"";
    for (const wchar_t character : value)
        quoted.append(character == L'"' ? 2 : 1, character);
    return quoted + L'"';
}

void EndInstallLocation(std::wstring& arguments, size_t maxLength)
{
    constexpr std::wstring_view property = L"INSTALLLOCATION=";
    size_t start = arguments.find(property);
    if (start == arguments.npos || arguments.size() >= maxLength)
        return;
    start += property.size();
    const bool isQuoted = arguments.compare(start, 1, L"\"") == 0;
    start += isQuoted;
    const size_t end = std::min(arguments.find(isQuoted ? L'"' : L' ', start), arguments.size());
    if (end > start && arguments[end - 1] != L'\\')
        arguments.insert(end, 1, L'\\');
}
