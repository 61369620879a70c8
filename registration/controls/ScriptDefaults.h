#pragma once

#include <optional>
#include <string>
#include <windows.h>

// What keywords of the page script set for the objects that its later lines create. Nothing resets it between
// two runs.
struct ScriptDefaults
{
    unsigned m_windowFlags = 0; // of edit fields and combo boxes

    int m_fontWeight = 0; // FW_...; 0 leaves each face its own
    COLORREF m_fontColour = RGB(0, 0, 0);

    std::wstring m_pageBackground; // a bitmap resource; empty: none
    unsigned m_pageBackgroundMode = 0;
    std::optional<COLORREF> m_pageColour;
    std::optional<COLORREF> m_sharedColour; // behind check boxes and radio buttons

    // The numbers as the script has them; three times -1 stands for no colour.
    void SetFontColour(int red, int green, int blue);
    void SetPageColour(int red, int green, int blue);
    void SetSharedColour(int red, int green, int blue);
};
extern ScriptDefaults g_scriptDefaults;
