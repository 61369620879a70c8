#include "installer/Switches.h"

#include <gtest/gtest.h>

TEST(Switches, ValuesEndAtABlankOrTheirQuote)
{
    const struct
    {
        const wchar_t* arguments;
        const wchar_t* name;
        const wchar_t* value; // "old": none was copied
        size_t size = 64;
    } cases[] = {
        { L"-logfile C:\\logs\\msi.txt -autologging", L"-logfile", L"C:\\logs\\msi.txt" },
        { L"-logfile \"C:\\my logs\\msi.txt\" -child", L"-logfile", L"C:\\my logs\\msi.txt" },
        { L"-silent \"A=\"\"b c\"\" D=1\" x", L"-silent", L"A=\"b c\" D=1" },
        { L"-silent \"open", L"-silent", L"open" },
        { L"-silent INSTALLLOCATION=C:\\Games -child", L"-silent", L"INSTALLLOCATION=C:\\Games" },
        // A switch of the program's own is no value: msiexec would fail on it.
        { L"-silent -child", L"-silent", L"old" },
        { L"-silent -logfile=a.txt", L"-silent", L"old" },
        { L"-silent -childish", L"-silent", L"-childish" },
        { L"-silent", L"-silent", L"old" },
        { L"-silent ", L"-silent", L"old" },
        { L"-langIndex 12345", L"-langIndex", L"123", 4 },
        { L"-logfile \"\"\"\"", L"-logfile", L"", 1 },
    };
    for (const auto& c : cases)
    {
        std::wstring value = L"old";
        EXPECT_TRUE(GetSwitch(c.arguments, c.name, &value, c.size)) << c.arguments;
        EXPECT_EQ(value, c.value) << c.arguments;
    }
    EXPECT_FALSE(GetSwitch(L"-log file", L"-logfile"));
    EXPECT_TRUE(GetSwitch(L"-logfiles", L"-logfile"));
}

TEST(Switches, QuotedValuesAreReadBackWhole)
{
    for (const std::wstring text : { L"C:\\msi.txt", L"C:\\my logs\\msi.txt", L"a\"b", L"\"\"", L"a \"b\"" })
    {
        std::wstring value;
        GetSwitch(L"-logfile " + QuoteSwitchValue(text) + L" -autologging", L"-logfile", &value, 260);
        EXPECT_EQ(value, text);
    }
}

TEST(Switches, InstallLocationEndsInABackslash)
{
    const struct
    {
        std::wstring arguments;
        std::wstring expected;
    } cases[] = {
        { L"INSTALLLOCATION=C:\\Games", L"INSTALLLOCATION=C:\\Games\\" },
        { L"INSTALLLOCATION=C:\\Games\\ X=1", L"INSTALLLOCATION=C:\\Games\\ X=1" },
        { L"INSTALLLOCATION=C:\\Games X=1", L"INSTALLLOCATION=C:\\Games\\ X=1" },
        { L"INSTALLLOCATION=\"C:\\My Games\" X=1", L"INSTALLLOCATION=\"C:\\My Games\\\" X=1" },
        { L"INSTALLLOCATION=", L"INSTALLLOCATION=" },
        { L"X=1", L"X=1" },
        { L"INSTALLLOCATION=C:\\" + std::wstring(21, L'x'),
          L"INSTALLLOCATION=C:\\" + std::wstring(21, L'x') },
    };
    for (auto c : cases)
    {
        EndInstallLocation(c.arguments, 40);
        EXPECT_EQ(c.arguments, c.expected);
    }
}
