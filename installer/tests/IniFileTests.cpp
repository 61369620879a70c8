/*
 * Loads small ini files that the tests write themselves, asks IniFile for their contents and
 * compares what it saves byte by byte. Section names are matched without regard to case, keys
 * exactly. A look-up sees the first line of a key, while later lines with the same key are kept
 * and saved.
 */
#include "appkit/Files.h"
#include "installer/IniFile.h"
#include "installer/tests/InstallerTestSupport.h"

#include <gtest/gtest.h>

TEST(IniFile, ReadsSectionsCommentsAndDoubleKeysAsTheyStand)
{
    TestFolder folder;
    IniFile file;
    file.SetPath(folder.WriteUtf16(L"test.ini", L"[CONFIG]\r\n"
                                                L"Name = Value\r\n"
                                                L"url=http://host/a=b\r\n"
                                                L"// hidden=1\r\n"
                                                L"no key\r\n"
                                                L"\r\n"
                                                L"[Strings]\n"
                                                L"Title=Čeština\n"
                                                L"title=small\n"
                                                L"[STRINGS]\n"
                                                L"Title=second\n"
                                                L"count=-12x"));
    ASSERT_EQ(file.LoadUtf16(), 0);
    // Only the first "=" splits a line and blanks are not trimmed, so the key here is "Name " and
    // its value " Value".
    EXPECT_EQ(file.GetString(L"config", L"Name "), L" Value");
    EXPECT_EQ(file.GetString(L"CONFIG", L"url"), L"http://host/a=b");
    EXPECT_EQ(file.GetString(L"CONFIG", L"no key"), L"");
    EXPECT_EQ(file.GetLineCount(L"CONFIG"), 3);
    // [Strings] and [STRINGS] are one section, in which "Title" and "title" are two keys.
    EXPECT_EQ(file.GetString(L"STRINGS", L"Title"), L"Čeština");
    EXPECT_EQ(file.GetString(L"Strings", L"title"), L"small");
    EXPECT_EQ(file.GetInt(L"Strings", L"count"), -12);
    EXPECT_TRUE(file.GetBool(L"Strings", L"count"));

    std::vector<std::wstring> keys, values;
    // Lists a key once, with its first value, though GetValues finds both lines of "Title".
    file.GetKeysAndValues(L"Strings", keys, values);
    EXPECT_EQ(keys, (std::vector<std::wstring>{ L"Title", L"title", L"count" }));
    EXPECT_EQ(values, (std::vector<std::wstring>{ L"Čeština", L"small", L"-12x" }));
    file.GetValues(L"Strings", L"Title", values);
    EXPECT_EQ(values, (std::vector<std::wstring>{ L"Čeština", L"second" }));

    // Six characters hold "small" and its end mark; "Čeština" would need eight, so the buffer
    // comes back empty.
    wchar_t buffer[6] = L"old";
    EXPECT_TRUE(file.GetString(L"Strings", L"title", buffer));
    EXPECT_STREQ(buffer, L"small");
    EXPECT_FALSE(file.GetString(L"Strings", L"Title", buffer));
    EXPECT_STREQ(buffer, L"");
}

TEST(IniFile, SavesWhatWasAddedSortedAndRemoved)
{
    TestFolder folder;
    IniFile file;
    file.SetPath(folder.Write(L"test.ini", "b=1\r\n[Group A]\r\nx=1\r\n[MyGroup]\r\nz=2\r\na=3\r\nz=1\r\n"));
    ASSERT_EQ(file.LoadAnsi(), 0);
    std::vector<std::wstring> names;
    // The lines before the first header form a section without a name; the two headers come back
    // numbered from 0.
    file.GetSectionNames(names);
    EXPECT_EQ(names, (std::vector<std::wstring>{ L"", L"Group 0000", L"Group 0001" }));

    file.SetInt(L"", L"b", 2); // a second line, which look-ups do not see
    EXPECT_EQ(file.GetInt(L"", L"b"), 1);
    // In the saved text z=2 still stands before z=1: lines with equal keys keep their order.
    file.SortSection(L"Group 0001");
    file.RemoveKeyPrefix(L"Group 0000", L"x");
    file.RemoveLine(L"Group 0001", L"a");
    ASSERT_EQ(file.Save(), 0);
    // The section without a name gets no header, the emptied one keeps its header, and a blank
    // line ends each.
    const std::string saved = "b=1\r\nb=2\r\n\r\n[Group 0000]\r\n\r\n[Group 0001]\r\nz=2\r\nz=1\r\n\r\n";
    EXPECT_EQ(ReadWholeFile(folder.Path(L"test.ini")), saved);

    file.AddLine(L"", L"thai", L"ไทย"); // not in this code page: the file stays
    EXPECT_EQ(file.Save(), -1);
    EXPECT_EQ(ReadWholeFile(folder.Path(L"test.ini")), saved);
}

TEST(IniFile, RefusesWhatItCannotHold)
{
    TestFolder folder;
    // One section more than the file can hold, as the loop includes MaxSections itself.
    std::wstring text;
    for (int i = 0; i <= IniFile::MaxSections; ++i)
        text += L"[" + std::to_wstring(i) + L"]\nkey=" + std::to_wstring(i) + L"\n";
    IniFile file;
    file.SetPath(folder.WriteUtf16(L"many.ini", text));
    file.AddLine(L"kept", L"key", L"1");
    // A refused load leaves what was there before and adds nothing of the new file.
    EXPECT_EQ(file.LoadUtf16(), -1);
    EXPECT_EQ(file.FindSection(L"0"), -1);
    EXPECT_EQ(file.GetInt(L"kept", L"key"), 1);

    // "kept" has index 0, so the sections 1 to MaxSections - 1 fill the remaining places.
    for (int i = 1; i < IniFile::MaxSections; ++i)
        EXPECT_EQ(file.FindOrAddSection(std::to_wstring(i)), i);
    EXPECT_EQ(file.FindOrAddSection(L"one more"), -1);
    file.AddLine(L"one more", L"key", L"1");
    EXPECT_EQ(file.GetString(L"one more", L"key"), L"");
    file.SetPath(folder.Path(L"absent.ini"));
    EXPECT_EQ(file.LoadUtf16(), -1);
}
