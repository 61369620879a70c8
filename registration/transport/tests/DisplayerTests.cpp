#include "registration/transport/Displayer.h"
#include "registration/transport/Timer.h"

#include <fstream>
#include <gtest/gtest.h>
#include <iterator>

namespace
{
constexpr int ControlId = 2012;

struct Dialog
{
    explicit Dialog(const wchar_t* controlClass, DWORD style = 0)
        : m_window(CreateWindowW(L"STATIC", L"", 0, 0, 0, 200, 100, HWND_MESSAGE, nullptr, nullptr, nullptr)),
          m_control(CreateWindowW(controlClass, L"Begin", WS_CHILD | style, 0, 0, 200, 100, m_window,
                                  reinterpret_cast<HMENU>(ControlId), nullptr, nullptr))
    {
    }
    ~Dialog() { DestroyWindow(m_window); }

    std::wstring Text() const
    {
        std::wstring text(GetWindowTextLengthW(m_control), L'\0');
        GetWindowTextW(m_control, text.data(), static_cast<int>(text.size()) + 1);
        return text;
    }

    HWND m_window;
    HWND m_control;
};
}

TEST(Displayer, StaticShowsTheLatestTextOnly)
{
    const Dialog dialog(L"STATIC");
    DialogStaticDisplayer nowhere;
    DialogStaticDisplayer noControl(dialog.m_window, ControlId + 1);
    nowhere.WriteText(L"x", true);
    noControl.WriteText(L"x", true);
    EXPECT_EQ(dialog.Text(), L"Begin");

    DialogStaticDisplayer displayer(dialog.m_window, ControlId);
    displayer.SetReplaceMode(true);
    displayer.WriteText(L"Checking", true);
    displayer.Write(L"Sending your information.", 7, true);
    EXPECT_EQ(dialog.Text(), L"Sending");
}

TEST(Displayer, EditCollectsALogUntilLinesReplaceEachOther)
{
    const Dialog dialog(L"EDIT", ES_MULTILINE);
    TextDisplayer displayer;
    displayer.WriteText(L"to nobody", true);
    displayer.Attach(dialog.m_window, ControlId);
    displayer.Clear();
    displayer.WriteText(L"one", true);
    displayer.WriteNumber(-2);
    displayer.WriteChar(L'3');
    EXPECT_EQ(dialog.Text(), L"one\r\n-2\r\n3");

    EXPECT_TRUE(displayer.SetEnabled(false));
    displayer.Clear();
    displayer.WriteChar(L'4');
    displayer.WriteNumber(5);
    EXPECT_EQ(dialog.Text(), L"one\r\n-2\r\n3");

    EXPECT_FALSE(displayer.SetEnabled(true));
    displayer.SetReplaceMode(true);
    displayer.WriteText(L"six", true);
    displayer.WriteText(L"seven", true);
    EXPECT_EQ(dialog.Text(), L"seven");
}

TEST(Displayer, DelayKeepsLinesApartButNotCharacters)
{
    DialogStaticDisplayer displayer;
    EXPECT_EQ(displayer.SetDelay(2), 0);
    const Timer timer;
    displayer.WriteText(L"first", true);
    displayer.WriteText(L"second", true);
    EXPECT_GE(timer.ElapsedHundredths(), 19); // the clock ticks in steps of up to 16 ms

    displayer.SetDelay(600);
    displayer.WriteChar(L'x');
    EXPECT_LT(timer.ElapsedHundredths(), 3000);
}

TEST(Displayer, FileHoldsPlainUtf16)
{
    const wchar_t* const names[] = { L"DisplayerTests1.txt", L"DisplayerTests2.txt" };
    FileDisplayer displayer(names[0]);
    displayer.WriteText(L"\x0416", true);
    displayer.Reopen(names[1]);
    displayer.WriteText(L"b", false);

    const std::string expected[] = { std::string("\x16\x04\r\0\n\0", 6), std::string("b\0", 2) };
    for (int i = 0; i < 2; ++i)
    {
        std::ifstream file(std::string(names[i], names[i] + wcslen(names[i])), std::ios::binary);
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), expected[i]);
    }
    displayer.Reopen(L"NUL");
    for (const wchar_t* name : names)
        DeleteFileW(name);
}

TEST(Displayer, WritesTheSystemsErrorText)
{
    const Dialog dialog(L"STATIC");
    DialogStaticDisplayer displayer(dialog.m_window, ControlId);
    displayer.SetReplaceMode(true);
    SetLastError(ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(displayer.WriteLastError(), DWORD{ ERROR_FILE_NOT_FOUND });
    EXPECT_NE(dialog.Text().find(L"ile not found"), std::wstring::npos) << "Text: " << dialog.Text().size();
}
