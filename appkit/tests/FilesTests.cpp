#include "appkit/Files.h"

#include <gtest/gtest.h>

TEST(Files, ReadBackWhatWasWritten)
{
    const std::wstring path = ProgramFolder() + L"\\AppkitTests \x0416.tmp";
    const std::string bytes = std::string(100000, 'x') + '\0' + "end";
    EXPECT_TRUE(WriteWholeFile(path, "something longer than what follows"));
    EXPECT_TRUE(WriteWholeFile(path, ""));
    EXPECT_EQ(ReadWholeFile(path), "");
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    EXPECT_EQ(ReadWholeFile(path), bytes);
    _wremove(path.c_str());
    EXPECT_EQ(ReadWholeFile(path), std::nullopt);
    EXPECT_FALSE(WriteWholeFile(ProgramFolder() + L"\\missing\\file", "x"));
}
