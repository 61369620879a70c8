#include "appkit/Registry.h"
#include "installer/Processes.h"
#include "installer/tests/InstallerTestSupport.h"

TEST(Processes, AProgramWithABlankInItsPathIsStartedAndWaitedFor)
{
    TestFolder folder;
    const std::wstring program = folder.CopyStandIn(L"my programs\\tool.exe", 7);
    folder.CopyStandIn(L"my.exe", 8); // what Windows would start for a path without quotes
    DWORD exitCode;
    ASSERT_TRUE(RunAndWait(program, {}, L"/x \"a b\"", exitCode));
    EXPECT_EQ(exitCode, 7u);
    EXPECT_EQ(ReadWholeFile(program + L".calls"), "/x \"a b\"\n");

    EXPECT_FALSE(RunAndWait(folder.Path(L"absent.exe"), {}, {}, exitCode));
    // Set although nothing ran, so the 7 from before does not linger.
    EXPECT_EQ(exitCode, 0xFFFFFFFF);
    // The program is there, but 1300 characters of arguments are refused.
    EXPECT_FALSE(RunAndWait(program, {}, std::wstring(1300, L'x'), exitCode));
}

TEST(Processes, FindsTheOneOfSeveralProgramsThatRuns)
{
    TestRegistry registry;
    TestFolder folder;
    wchar_t path[MAX_PATH];
    GetModuleFileNameW(nullptr, path, MAX_PATH);
    // The test itself is the one program that surely runs, so its file name serves as the match.
    const std::wstring self = wcsrchr(path, L'\\') + 1;
    RegistryKey key = RegistryKey::Create(HKEY_LOCAL_MACHINE, L"Software\\Maker\\Game");
    InstallLog log;
    log.Open(folder.Path(L"log.txt"), true);
    EXPECT_FALSE(IsSuppressedProgramRunning(L"Maker", L"Game", log));
    key.SetString(L"Suppression Exe", L"absent1.exe,absent2.exe");
    EXPECT_FALSE(IsSuppressedProgramRunning(L"Maker", L"Game", log));
    // The match stands last, so the search has to go on past names that do not run.
    key.SetString(L"Suppression Exe", L"absent1.exe,absent2.exe," + self);
    EXPECT_TRUE(IsSuppressedProgramRunning(L"Maker", L"Game", log));
    EXPECT_EQ(ReadLog(folder.Path(L"log.txt")).back(), L"Program '" + self + L"' is running!");
}
