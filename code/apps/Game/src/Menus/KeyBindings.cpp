#include "Game/KeyBindings.h"

#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/RowName.h"
#include "MenuTools.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeScreen.h"

#include <cstdio>
#include <utility>

namespace
{
CeScreen* s_pCapturing;
int s_row;         // from 1 on
bool s_skipsFrame; // that of the press which chose the row

void BeginCapture(CeScreen* screen, int row)
{
    CeFrontEndMgr::SetScreenString(screen, RowName("nKey%d", row), "> <", true);
    CeFrontEndMgr::SetScreenBool(screen, RowName("Key%d", row), true);
    screen->m_flags |= CeScreen::INPUT_SUSPENDED;
    s_pCapturing = screen;
    s_row = row;
    s_skipsFrame = true;
}

void EndCapture()
{
    CeScreen* const screen = std::exchange(s_pCapturing, nullptr);
    screen->m_flags &= ~CeScreen::INPUT_SUSPENDED;
    CeFrontEndMgr::SetScreenBool(screen, RowName("Key%d", s_row), false);
    KeyBindings::RefreshScreen(screen);
}

void Open(CeScreen* screen)
{
    // A row may still say that it waits, if the screen was taken away meanwhile.
    for (int row = 1; row <= Input::SlotCount; ++row)
        CeFrontEndMgr::SetScreenBool(screen, RowName("Key%d", row), false);
    KeyBindings::RefreshScreen(screen);
    s_skipsFrame = false;
}

constexpr MenuCommand Commands[] = {
    { "Init", Open },
    { "ResetKEYS", [](CeScreen*) { Input::ResetBindings(true); } },
    { "SnapShot", [](CeScreen*) { g_gameSettings.CopyKeysFromInput(); } },
};
}

void KeyBindings::OnEvent(const char* data, CeScreen* screen)
{
    if (!data || RunMenuCommand(Commands, data, screen))
        return;
    if (int row; screen && sscanf(data, "%d", &row) == 1 && row >= 1 && row <= Input::SlotCount)
        BeginCapture(screen, row);
}

void KeyBindings::RefreshScreen(CeScreen* screen)
{
    Input::UpdateKeyNames();
    for (int row = 1; row <= Input::SlotCount; ++row)
        CeFrontEndMgr::SetScreenString(screen, RowName("nKey%d", row), Input::GetMenuRowName(row - 1), true);
}

void KeyBindings::Update()
{
    // A screen that was taken away may be gone altogether, and must not catch a key of the game.
    if (!CeFrontEndMgr::IsScreenActive(s_pCapturing))
        s_pCapturing = nullptr;
    if (!s_pCapturing || std::exchange(s_skipsFrame, false))
        return;
    if (Input::CaptureKeyForSlot(s_row - 1) || Input::IsActionPressed(ACTION_MENU_BACK))
        EndCapture();
}
