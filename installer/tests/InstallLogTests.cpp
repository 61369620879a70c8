/*
 * Checks the lines and the raw characters of the log file, both while it is open and after it was
 * closed.
 */
#include "installer/InstallLog.h"
#include "installer/tests/InstallerTestSupport.h"

TEST(InstallLog, EveryLineIsWholeAndReadableWhileTheLogIsOpen)
{
    TestFolder folder;
    const std::wstring path = folder.Path(L"log.txt");
    InstallLog log;
    log.Write(L"before it is open");
    log.Open(path, true);
    log.Write(L"Привет");
    // Of 600 characters 499 arrive, and the line break still follows them.
    log.Write(std::wstring(600, L'x'));
    log.Write(L"last");
    EXPECT_EQ(ReadLog(path), (std::vector<std::wstring>{ L"Started OrvoSetup logging", L"Привет",
                                                         std::wstring(499, L'x'), L"last" }));
    log.Close();
    EXPECT_EQ(ReadLog(path).back(), L"Stopping OrvoSetup logging");

    const std::string bytes = ReadWholeFile(path).value();
    // A UTF-16 character has two bytes, so half the size is the length.
    const std::wstring text(reinterpret_cast<const wchar_t*>(bytes.data()), bytes.size() / 2);
    const std::wstring ruler = std::wstring(40, L'*') + L"\r\n";
    EXPECT_TRUE(text.starts_with(L"\xFEFF" + ruler));
    EXPECT_TRUE(text.ends_with(L"Stopping OrvoSetup logging\r\n" + ruler));

    // With false, no file is made at all.
    log.Open(folder.Path(L"off.txt"), false);
    EXPECT_FALSE(ReadWholeFile(folder.Path(L"off.txt")));
}
