/*
 * Runs the uninstaller's deletions on real keys under HKEY_CURRENT_USER and real files in the data
 * folder, then looks at what is left. What must go mostly stands beside something like it that
 * must stay, so deleting too much fails as surely as deleting too little. DeleteRegistryKeys takes
 * no product, so OpenProductKey has to come before it.
 */
#include "registration/wizard/Uninstall.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/RegFile.h"
#include "registration/fields/WizardNames.h"

#include <gtest/gtest.h>

namespace
{
bool KeyExists(const std::wstring& path)
{
    return static_cast<bool>(RegistryKey::Open(HKEY_CURRENT_USER, WizardKey + (L'\\' + path)));
}

bool Exists(const std::wstring& path)
{
    return GetFileAttributesW(path.c_str()) != INVALID_FILE_ATTRIBUTES;
}
}

TEST(Uninstall, DeletesTheProductsKeysAndEmptyOnesAboveThem)
{
    // Whose key, what else is there, and what is left.
    const struct
    {
        const wchar_t* otherKey;
        const wchar_t* keyWithValue;
        const wchar_t* kept;
        const wchar_t* gone;
    } cases[] = {
        { L"UNIN\\OTHR\\Game\\1", L"UNIN\\PROD\\Game\\1\\Sub\\Sub", L"UNIN\\OTHR\\Game\\1", L"UNIN\\PROD" },
        { L"UNIN\\PROD\\Game\\2", L"UNIN\\PROD\\Game\\1", L"UNIN\\PROD\\Game\\2", L"UNIN\\PROD\\Game\\1" },
        { L"UNIN", L"UNIN\\PROD", L"UNIN\\PROD", L"UNIN\\PROD\\Game" },
    };
    // In the first case a value deep in the product's own key does not save it. In the second the
    // neighbour Game\2 stays, and with it the keys above. In the third the value lies in UNIN\PROD
    // itself, so that key stays while Game below it goes.
    for (const auto& c : cases)
    {
        // Keys that one case keeps would spoil the next: Game\2 of the second would hold Game in
        // place in the third.
        RegDeleteTreeW(HKEY_CURRENT_USER, (std::wstring(WizardKey) + L"\\UNIN").c_str());
        OpenProductKey("UNIN", "PROD", L"1", L"Game");
        for (const wchar_t* const path : { c.otherKey, c.keyWithValue })
            RegistryKey::Create(HKEY_CURRENT_USER, std::wstring(WizardKey) + L'\\' + path);
        RegistryKey::Create(HKEY_CURRENT_USER, std::wstring(WizardKey) + L'\\' + c.keyWithValue)
            .SetString(L"Note", L"x");
        DeleteRegistryKeys();
        EXPECT_TRUE(KeyExists(c.kept)) << &c - cases;
        EXPECT_FALSE(KeyExists(c.gone)) << &c - cases;
    }
}

TEST(Uninstall, DeletesTheDataFileUnlessOthersUseIt)
{
    OpenProductKey("UNIN", "DATA", L"1", L"Game");
    for (const bool isShared : { true, false })
    {
        RegFile file(L"Uninstall.dat");
        file.GetPrefsList("UNIN", "DATA");
        if (isShared)
            file.GetPrefsList("UNIN", "OTHR");
        file.Write();
        PurgeDataFile(L"Uninstall.dat");
        // The flag is also the expected result: a second product's list keeps the file, and
        // without one it goes.
        EXPECT_EQ(Exists(file.GetPath()), isShared);
    }
    const std::wstring damaged = GetDataFolder() + L"\\Uninstall.dat";
    WriteWholeFile(damaged, "with another product's data, perhaps");
    PurgeDataFile(L"Uninstall.dat");
    EXPECT_TRUE(Exists(damaged));
}

TEST(Uninstall, DeletesTheFolderOfUpdatesAndEmptyOnesAboveIt)
{
    const std::wstring root = GetDataFolder() + L"\\Updates Test";
    const std::wstring folder = root + L"\\Trellwick\\Enrolla\\Updates\\PROD\\W1-001";
    const std::wstring foreign = root + L"\\Enrolla";
    for (const std::wstring& path : { folder, foreign })
    {
        // CreateDirectoryW makes one level at a time, so the path is cut at root's end and then at
        // each later backslash. The full path has no backslash behind it and is made after the
        // loop.
        for (std::size_t end = root.size(); end != path.npos; end = path.find(L'\\', end + 1))
            CreateDirectoryW(path.substr(0, end).c_str(), nullptr);
        CreateDirectoryW(path.c_str(), nullptr);
        WriteWholeFile(path + L"\\pagesEN.dat", "x");
    }
    // A file beside PROD stops the climb at Updates; once it is deleted below, the second call can
    // take the folders above too.
    WriteWholeFile(root + L"\\Trellwick\\Enrolla\\Updates\\Other.txt", "x");
    // The folder of this test lies in the wizard's own.
    DeleteUpdateFolder(folder);
    EXPECT_FALSE(Exists(root + L"\\Trellwick\\Enrolla\\Updates\\PROD"));
    EXPECT_TRUE(Exists(root + L"\\Trellwick\\Enrolla\\Updates\\Other.txt"));
    DeleteFileW((root + L"\\Trellwick\\Enrolla\\Updates\\Other.txt").c_str());
    DeleteUpdateFolder(root + L"\\Trellwick\\Enrolla\\Updates");
    EXPECT_FALSE(Exists(root + L"\\Trellwick"));
    EXPECT_TRUE(Exists(root));

    DeleteUpdateFolder(L"C:\\windows\\Trellwick");
    EXPECT_TRUE(Exists(foreign + L"\\pagesEN.dat"));
}

TEST(Uninstall, FollowsNoWayOutOfTheWizardsFolders)
{
    const std::wstring own = GetDataFolder(); // ends with "Trellwick\\Enrolla"
    const std::wstring document = own + L"\\..\\..\\Documents Test\\Letter.txt";
    // Begins with the same characters as the wizard's folder without lying in it, so comparing
    // beginnings alone would not do.
    const std::wstring similar = own + L" Backup\\Letter.txt";
    const std::wstring program = own + L"\\Program\\Letter.txt";
    for (const std::wstring& path : { document, similar, program })
    {
        CreateDirectoryW(path.substr(0, path.rfind(L'\\')).c_str(), nullptr);
        WriteWholeFile(path, "x");
    }
    wchar_t before[MAX_PATH];
    GetCurrentDirectoryW(MAX_PATH, before);
    // Makes "." name a folder that does lie in the wizard's own, yet a relative path must delete
    // nothing.
    SetCurrentDirectoryW((own + L"\\Program").c_str());
    for (const std::wstring& folder :
         { own + L"\\..\\..\\Documents Test", own + L"/../../Documents Test",
           own + L"\\x\\../..\\../Documents Test", own + L" Backup", std::wstring(L"."), std::wstring() })
        DeleteUpdateFolder(folder);
    // Windows does not remove a folder that is a process's current one, so this comes before the
    // clean-up.
    SetCurrentDirectoryW(before);
    for (const std::wstring& path : { document, similar, program })
    {
        EXPECT_TRUE(DeleteFileW(path.c_str())) << Narrow(path);
        RemoveDirectoryW(path.substr(0, path.rfind(L'\\')).c_str());
    }
}

TEST(Uninstall, NamesTheProgramForTheNextStartOfOldWindows)
{
    const struct
    {
        const char* before;
        const char* after;
    } cases[] = {
        { "", "[rename]\r\nNUL=C:\\J.EXE\r\n" },
        { "[rename]\r\nNUL=a\r\nNUL=b\r\n[x]\r\ny=z\r\n",
          "[rename]\r\nNUL=a\r\nNUL=b\r\nNUL=C:\\J.EXE\r\n[x]\r\ny=z\r\n" },
        { "[rename]\nNUL=a\n\n[x]\n", "[rename]\nNUL=a\nNUL=C:\\J.EXE\r\n\n[x]\n" },
        { "[Rename]\r\n[rename]", "[Rename]\r\n[rename]\r\nNUL=C:\\J.EXE\r\n" },
    };
    // Lines that are there already stay, even with the same key NUL, and the new one goes behind
    // the last of its section, before a blank line. It ends with \r\n even in a file that uses \n,
    // and a header without a line end gets one first.
    for (const auto& c : cases)
        EXPECT_EQ(AddFileToDelete(c.before, "C:\\J.EXE"), c.after);
}
