// Tells the end-to-end tests what windows show: for every line that it reads it prints a line with all
// visible top-level windows of the Wine prefix and their visible controls, as JSON. A control's text is
// measured as it would be drawn, so that a test can find texts that do not fit.

#include "appkit/Gdi.h"
#include "appkit/Text.h"
#include "appkit/Window.h"

#include <cstdio>

namespace
{
std::string Quote(const std::wstring& text)
{
    std::string quoted = "\"";
    for (const char character : Narrow(text, CP_UTF8))
        if (character == '"' || character == '\\')
            (quoted += '\\') += character;
        else if (static_cast<unsigned char>(character) < ' ')
            quoted += ' ';
        else
            quoted += character;
    return quoted + '"';
}

std::wstring ClassOf(HWND window)
{
    wchar_t name[64] = L"";
    GetClassNameW(window, name, ARRAYSIZE(name));
    return name;
}

// Also what stands in fields of other programs, for which Windows' own function only has their captions.
std::wstring TextOf(HWND window)
{
    wchar_t text[1024] = L"";
    DWORD_PTR length = 0;
    SendMessageTimeoutW(window, WM_GETTEXT, ARRAYSIZE(text), reinterpret_cast<LPARAM>(text), SMTO_ABORTIFHUNG,
                        1000, &length);
    return text;
}

// As the text would be drawn in the dialogs' usual font; another program's fonts cannot be selected. Wrapped
// to the control's width where the control wraps.
SIZE TextSize(HWND window, const std::wstring& text, int width)
{
    const WindowContext context(nullptr);
    static const Font font = PointFont(80, L"MS Shell Dlg");
    const SelectedObject selected(context, font);
    RECT area = { 0, 0, width, 0 };
    const bool wraps = ClassOf(window) == L"Static" || GetWindowLongW(window, GWL_STYLE) & BS_MULTILINE;
    DrawTextW(context, text.c_str(), -1, &area, DT_CALCRECT | (wraps ? DT_WORDBREAK : DT_SINGLELINE));
    return { area.right, area.bottom };
}

void Print(HWND window, const char* more)
{
    RECT place;
    GetWindowRect(window, &place);
    const int width = place.right - place.left;
    const std::wstring text = TextOf(window);
    const SIZE needed = TextSize(window, text, width);
    printf("{\"class\": %s, \"id\": %d, \"text\": %s, \"enabled\": %s, \"style\": %u, \"checked\": %s, "
           "\"left\": %ld, \"top\": %ld, \"width\": %d, \"height\": %ld, \"textWidth\": %ld, \"textHeight\": "
           "%ld%s",
           Quote(ClassOf(window)).c_str(), GetDlgCtrlID(window), Quote(text).c_str(),
           IsWindowEnabled(window) ? "true" : "false",
           static_cast<unsigned>(GetWindowLongW(window, GWL_STYLE)),
           ClassOf(window) == L"Button" && SendMessageW(window, BM_GETCHECK, 0, 0) ? "true" : "false",
           place.left, place.top, width, place.bottom - place.top, needed.cx, needed.cy, more);
}

BOOL CALLBACK PrintControl(HWND control, LPARAM isFirst)
{
    if (!IsWindowVisible(control))
        return TRUE;
    fputs(*reinterpret_cast<bool*>(isFirst) ? "" : ", ", stdout);
    *reinterpret_cast<bool*>(isFirst) = false;
    Print(control, "}");
    return TRUE;
}

BOOL CALLBACK PrintWindow(HWND window, LPARAM isFirst)
{
    if (!IsWindowVisible(window))
        return TRUE;
    fputs(*reinterpret_cast<bool*>(isFirst) ? "" : ", ", stdout);
    *reinterpret_cast<bool*>(isFirst) = false;
    Print(window, ", \"controls\": [");
    bool isFirstControl = true;
    EnumChildWindows(window, PrintControl, reinterpret_cast<LPARAM>(&isFirstControl));
    fputs("]}", stdout);
    return TRUE;
}
}

int main()
{
    for (int character; (character = getchar()) != EOF;)
    {
        if (character != '\n')
            continue;
        bool isFirst = true;
        putchar('[');
        EnumWindows(PrintWindow, reinterpret_cast<LPARAM>(&isFirst));
        puts("]");
        fflush(stdout);
    }
}
