/*
 * Writes real files beside the test program and reads them back, among them an empty one, one in a
 * missing folder and one that cannot be replaced.
 */
#include "appkit/Files.h"

#include <gtest/gtest.h>
#include <windows.h>

TEST(Files, ReadBackWhatWasWritten)
{
    const std::wstring path = ProgramFolder() + L"\\AppkitTests \x0416.tmp";
    // Longer than the 65536 bytes that are read at a time, and with a zero byte inside, at which a
    // C string would end.
    const std::string bytes = std::string(100000, 'x') + '\0' + "end";
    EXPECT_TRUE(WriteWholeFile(path, "something longer than what follows"));
    // Nothing of the longer text may remain behind an empty one.
    EXPECT_TRUE(WriteWholeFile(path, ""));
    EXPECT_EQ(ReadWholeFile(path), "");
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    EXPECT_EQ(ReadWholeFile(path), bytes);
    _wremove(path.c_str());
    EXPECT_EQ(ReadWholeFile(path), std::nullopt);
    EXPECT_FALSE(WriteWholeFile(ProgramFolder() + L"\\missing\\file", "x"));
}

TEST(Files, FailedWriteKeepsTheOldContent)
{
    const std::wstring path = ProgramFolder() + L"\\AppkitTests kept.tmp";
    ASSERT_TRUE(WriteWholeFile(path, "old"));
    // The reader does not share deletion, so the new file can be written but not moved over this
    // one. The last check shows that it was cleared away.
    const HANDLE reader = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                      OPEN_EXISTING, 0, nullptr);
    EXPECT_FALSE(WriteWholeFile(path, "new"));
    CloseHandle(reader);
    EXPECT_EQ(ReadWholeFile(path), "old");
    EXPECT_EQ(ReadWholeFile(path + L".new"), std::nullopt);
    DeleteFileW(path.c_str());
}
