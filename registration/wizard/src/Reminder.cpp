#include "registration/wizard/Reminder.h"

#include "appkit/Files.h"
#include "appkit/Registry.h"
#include "appkit/Text.h"
#include "registration/fields/GVCommandLineInfo.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/LangCode.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/RegStatus.h"
#include "registration/fields/WizardNames.h"
#include "registration/survey/Versions.h"

#include <algorithm>
#include <ctime>
#include <shlobj.h>

unsigned g_reminderFlags = ReminderFlag::DueTime | ReminderFlag::Shortcut;

namespace
{
constexpr wchar_t DueTimeValue[] = L"RemindTime";
constexpr wchar_t ShortcutValue[] = L"RemindLink"; // its file's name; older wizards noted the whole path
constexpr wchar_t ShortcutSuffix[] = L".lnk";

std::int64_t GetDelayMinutes(int days)
{
    GVStrStream numbers(
        RegistryKey::Open(HKEY_CURRENT_USER, WizardKey).GetString(L"TestVals").value_or(std::wstring()));
    numbers.ReadNumber();
    numbers.ReadNumber();
    const int testMinutes = numbers.ReadNumber();
    return testMinutes > 0 ? testMinutes : std::int64_t(days) * 24 * 60;
}

// Empty when the user has no Startup folder.
std::wstring GetStartupPath(const std::wstring& fileName)
{
    wchar_t folder[MAX_PATH];
    if (SHGetFolderPathW(nullptr, CSIDL_STARTUP, nullptr, SHGFP_TYPE_CURRENT, folder) != S_OK)
        return {};
    return std::wstring(folder) + L'\\' + fileName;
}

std::wstring GetFileName(std::wstring title)
{
    constexpr std::wstring_view refused = L"\\/:*?\"<>|"; // in file names
    std::ranges::replace_if(
        title, [&](wchar_t c) { return refused.find(c) != refused.npos; }, L'_');
    return title + ShortcutSuffix;
}

// Of the shortcut that was made last. Its title is a translated text with the product's name, so another run
// may call it otherwise. The oldest ones were not noted.
std::wstring GetLastFileName(const std::wstring& usualTitle)
{
    std::wstring name = GetRegisteredProduct().m_key.GetString(ShortcutValue).value_or(std::wstring());
    // Whatever the value says, it leads to no other folder and to no document.
    name.erase(0, name.find_last_of(L"\\/:") + 1);
    return name.ends_with(ShortcutSuffix) ? name : GetFileName(usualTitle);
}

std::wstring GetArguments(const ReminderShortcut& shortcut)
{
    std::wstring arguments = L"/remind";
    if (const std::wstring language = GetInterfaceLanguage().Text(); !language.empty())
        arguments += L" /language=" + language;
    if (!shortcut.m_parameters.empty())
        arguments += L' ' + shortcut.m_parameters;
    const std::wstring product = L'/' + shortcut.m_productTag.Text() + L'=';
    if (arguments.find(product) == arguments.npos)
        arguments += L' ' + product + QuoteArgument(GetRegisteredProduct().m_name);
    return arguments;
}

std::wstring LinkText(const IShellLinkW&, const std::wstring& text)
{
    return text;
}

std::string LinkText(const IShellLinkA&, const std::wstring& text)
{
    return Narrow(text);
}

template<class Link>
void SaveShortcut(const std::wstring& path, const std::wstring& arguments)
{
    CoInitialize(nullptr);
    Link* link = nullptr;
    if (FAILED(CoCreateInstance(CLSID_ShellLink, nullptr, CLSCTX_INPROC_SERVER, __uuidof(Link),
                                reinterpret_cast<void**>(&link))))
        return;
    link->SetPath(LinkText(*link, ProgramPath()).c_str());
    link->SetArguments(LinkText(*link, arguments).c_str());
    IPersistFile* file = nullptr;
    if (SUCCEEDED(link->QueryInterface(IID_IPersistFile, reinterpret_cast<void**>(&file))))
    {
        file->Save(path.c_str(), TRUE);
        file->Release();
    }
    link->Release();
}
}

void RemindLater(const ReminderShortcut& shortcut, int days)
{
    if (g_reminderFlags & ReminderFlag::Shortcut)
    {
        const std::wstring name = GetFileName(shortcut.m_name);
        if (const std::wstring path = GetStartupPath(name); !path.empty())
        {
            if (const std::wstring last = GetLastFileName(shortcut.m_name); last != name)
                DeleteFileW(GetStartupPath(last).c_str());
            (IsWin9xPlatform() ? SaveShortcut<IShellLinkA>
                               : SaveShortcut<IShellLinkW>)(path, GetArguments(shortcut));
            GetRegisteredProduct().m_key.SetString(ShortcutValue, name);
        }
    }
    if (g_reminderFlags & ReminderFlag::DueTime)
    {
        const std::int64_t due = std::time(nullptr) + GetDelayMinutes(days) * 60;
        GetRegisteredProduct().m_key.SetValue(
            DueTimeValue, { REG_QWORD, { reinterpret_cast<const char*>(&due), sizeof due } });
    }
    WriteRegStatus(L'L');
}

void DeleteReminder(const std::wstring& shortcutName)
{
    DeleteFileW(GetStartupPath(GetLastFileName(shortcutName)).c_str());
    GetRegisteredProduct().m_key.DeleteValue(ShortcutValue);
    GetRegisteredProduct().m_key.DeleteValue(DueTimeValue);
}
