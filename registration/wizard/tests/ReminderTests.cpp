/*
 * Checks reminders to register by what they leave behind: a shortcut in the user's Startup folder,
 * and a due time, a status and the shortcut's name in the product's registry key. RemindLater
 * writes these, DeleteReminder removes the shortcut and the due time, and CancelRegMgr chooses
 * between them by the button pressed. The helpers read the results back through the shell and the
 * registry. The fixture opens its product key and clears old traces before each test, as the state
 * outlives a test.
 */
#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/fields/LangCode.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/RegFile.h"
#include "registration/fields/WizardNames.h"
#include "registration/wizard/CancelRegMgr.h"
#include "tests/support/MessageBoxAnswers.h"

#include <cstring>
#include <ctime>
#include <shlobj.h>

namespace
{
// Empty when there is no such shortcut.
std::wstring ReadArguments(const std::wstring& fileName)
{
    wchar_t folder[MAX_PATH];
    SHGetFolderPathW(nullptr, CSIDL_STARTUP, nullptr, SHGFP_TYPE_CURRENT, folder);
    // COM must be initialized on this thread before the link object can be created.
    CoInitialize(nullptr);
    IShellLinkW* link = nullptr;
    CoCreateInstance(CLSID_ShellLink, nullptr, CLSCTX_INPROC_SERVER, IID_IShellLinkW,
                     reinterpret_cast<void**>(&link));
    // The same object has a second interface, which loads the file; the arguments are then read
    // through the first.
    IPersistFile* file = nullptr;
    link->QueryInterface(IID_IPersistFile, reinterpret_cast<void**>(&file));
    // Stays empty when the file cannot be loaded, which is how callers learn that there is no
    // shortcut.
    wchar_t arguments[1024] = L"";
    if (file->Load((std::wstring(folder) + L'\\' + fileName).c_str(), STGM_READ) == S_OK)
        link->GetArguments(arguments, std::size(arguments));
    file->Release();
    link->Release();
    return arguments;
}

// In seconds; nothing when the reminder has no due time.
std::optional<std::int64_t> TimeUntilDue()
{
    const auto value = GetRegisteredProduct().m_key.GetValue(L"RemindTime");
    if (!value)
        return std::nullopt;
    std::int64_t due = 0;
    // The registry hands out plain bytes, which hold a 64-bit count of seconds; they are copied
    // because they need not be aligned for it.
    std::memcpy(&due, value->m_bytes.data(), sizeof due);
    return due - std::time(nullptr);
}

std::wstring StatusLetter()
{
    // A missing status gives an empty text, not an error.
    return GetRegisteredProduct().m_key.GetString(L"RegStatus").value_or(L"").substr(0, 1);
}

class Reminders : public testing::Test
{
protected:
    Reminders()
    {
        SetInterfaceLanguage(LangCode(L"EN"));
        // The name holds quotes and ends in a backslash, the hard cases for quoting on a command
        // line.
        OpenProductKey("TEST", "RMND", L"1", L"The \"New\" Game\\");
        GetRegisteredProduct().m_key.DeleteValue(L"RegStatus");
        DeleteReminder(m_shortcut.m_name);
    }

    // The colon and the question mark are not allowed in file names, so the shortcut is called
    // Game_ register_.lnk.
    const ReminderShortcut m_shortcut{ L"Game: register?", L"/MFGR=\"0100\"" };
};
}

TEST_F(Reminders, StartTheWizardWhenTheyAreDue)
{
    constexpr int Day = 24 * 60 * 60;
    RemindLater(m_shortcut, 14);
    // Quotes within the name get a backslash, and the backslash at its end is doubled, since it
    // would otherwise escape the closing quote.
    EXPECT_EQ(ReadArguments(L"Game_ register_.lnk"),
              L"/remind /language=EN /MFGR=\"0100\" /PRNM=\"The \\\"New\\\" Game\\\\\"");
    // Five seconds are allowed for the time that passes between writing and reading.
    EXPECT_NEAR(TimeUntilDue().value_or(0), 14 * Day, 5);
    EXPECT_EQ(StatusLetter(), L"L");

    DeleteReminder(m_shortcut.m_name);
    EXPECT_EQ(ReadArguments(L"Game_ register_.lnk"), L"");
    EXPECT_FALSE(TimeUntilDue());

    // The third number counts minutes, so 5 gives 300 seconds. Zeros, too few numbers or letters
    // leave the 14 days asked for.
    const struct
    {
        const wchar_t* testValues;
        int seconds;
    } cases[] = { { L"0 0 5", 300 }, { L"0 0 0", 14 * Day }, { L"7 7", 14 * Day }, { L"a b c", 14 * Day } };
    // With this flag alone a due time is noted but no shortcut is made, which is checked after the
    // loop. The flags are global and are set back at the end.
    g_reminderFlags = ReminderFlag::DueTime;
    RegistryKey wizard = RegistryKey::Create(HKEY_CURRENT_USER, WizardKey);
    for (const auto& c : cases)
    {
        wizard.SetString(L"TestVals", c.testValues);
        RemindLater(m_shortcut, 14);
        EXPECT_NEAR(TimeUntilDue().value_or(0), c.seconds, 5) << c.testValues;
    }
    wizard.DeleteValue(L"TestVals");
    EXPECT_EQ(ReadArguments(L"Game_ register_.lnk"), L"");
    g_reminderFlags = ReminderFlag::DueTime | ReminderFlag::Shortcut;
}

// The title is translated, and names the product as the command line does.
TEST_F(Reminders, AreFoundAgainUnderAnotherTitle)
{
    RemindLater(m_shortcut, 14);
    // The second reminder replaces the first, although its title gives another file name.
    RemindLater({ L"Spiel: registrieren?" }, 14);
    EXPECT_EQ(ReadArguments(L"Game_ register_.lnk"), L"");
    EXPECT_NE(ReadArguments(L"Spiel_ registrieren_.lnk"), L"");
    // The title given is the old one, so the shortcut has to be found by the name that was noted.
    DeleteReminder(m_shortcut.m_name);
    EXPECT_EQ(ReadArguments(L"Spiel_ registrieren_.lnk"), L"");
}

// Older wizards noted the whole path. Whatever the value says, only a shortcut in the Startup folder goes.
TEST_F(Reminders, AreFoundByTheirNameInTheStartupFolder)
{
    wchar_t startup[MAX_PATH];
    SHGetFolderPathW(nullptr, CSIDL_STARTUP, nullptr, SHGFP_TYPE_CURRENT, startup);
    const std::wstring folder = startup;
    const std::wstring document = GetDataFolder() + L"\\Letter.txt";
    const std::wstring foreignShortcut = folder + L"\\..\\Other.lnk";
    const std::wstring script = folder + L"\\Mine.bat";
    // These files must survive, and they really exist so that a wrong deletion would show.
    for (const std::wstring& path : { document, foreignShortcut, script })
        WriteWholeFile(path, "x");
    // Of a whole path only the last part counts, so the one under C:\Old\Startup still finds the
    // shortcut. Mine.bat does lie in the Startup folder, but is no shortcut.
    const struct
    {
        std::wstring noted;
        bool isFound;
    } cases[] = {
        { L"Game_ register_.lnk", true },
        { folder + L"\\Game_ register_.lnk", true },
        { L"C:\\Old\\Startup\\Game_ register_.lnk", true },
        { document, false },
        { foreignShortcut, false },
        { L"..\\Other.lnk", false },
        { L"../Other.lnk", false },
        { L"Mine.bat", false },
    };
    for (const auto& c : cases)
    {
        RemindLater(m_shortcut, 14);
        EXPECT_EQ(GetRegisteredProduct().m_key.GetString(L"RemindLink"), L"Game_ register_.lnk");
        GetRegisteredProduct().m_key.SetString(L"RemindLink", c.noted);
        // The title matches nothing, so the noted value alone decides what is deleted.
        DeleteReminder(L"Another title");
        EXPECT_EQ(ReadArguments(L"Game_ register_.lnk").empty(), c.isFound) << Narrow(c.noted);
    }
    // Each deletion succeeds only if the file is still there.
    for (const std::wstring& path : { document, foreignShortcut, script })
        EXPECT_TRUE(DeleteFileW(path.c_str())) << Narrow(path);
    // The last cases leave their shortcut in place, so it is removed here.
    DeleteReminder(m_shortcut.m_name);
}

TEST_F(Reminders, AreOfferedToThoseWhoCancel)
{
    // The order matters, since status and reminder carry over: the first two cases expect no
    // status yet, and the last must remove the reminder that the third made. Closing the dialog
    // with IDCANCEL counts as going back to register, not as a refusal.
    const struct
    {
        int button;
        CancelRegMgr::Outcome outcome;
        const wchar_t* letter;
        bool isReminded;
    } cases[] = {
        { IDOK, CancelRegMgr::Outcome::RegisterNow, L"", false },
        { IDCANCEL, CancelRegMgr::Outcome::RegisterNow, L"", false },
        { 4, CancelRegMgr::Outcome::RemindLater, L"L", true },
        { 3, CancelRegMgr::Outcome::Exit, L"N", false },
    };
    for (const auto& c : cases)
    {
        MessageBoxAnswers dialogs({ c.button });
        CancelRegMgr dialog(CancelRegMgr::DefaultTemplate, nullptr, m_shortcut, 14);
        EXPECT_EQ(dialog.Ask(), c.outcome) << c.button;
        EXPECT_EQ(StatusLetter(), c.letter);
        EXPECT_EQ(TimeUntilDue().has_value(), c.isReminded);
    }
}
