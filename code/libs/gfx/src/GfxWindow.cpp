/*
 * Owns the game's one window and turns its messages into state that the game loop can ask for.
 * InitWindow creates it at the size of the back buffer, so that size must be known first.
 * PumpMessages then has to run regularly on the same thread. Destroying the window runs the
 * callback and posts a quit message, on which PumpMessages sets the quit flag.
 */
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameSys/SystemSettings.h"
#include "gfx/Gfx.h"
#include "gfx/src/GfxLocal.h"

#include <utility>

namespace
{
constexpr const char* ClassName = "Game_Class";
constexpr int IconResource = 101;

HWND s_window;
HICON s_icon;
bool s_hasFocus;
bool s_quit;
void (*s_pfnDestroyed)();

void SetFullScreenActive(bool active)
{
    if (active)
    {
        Input::DisableMouseSonar();
        return;
    }
    ShowWindow(s_window, SW_MINIMIZE);
    Input::RestoreMouseSonar();
    g_realTimeClock.Pause(); // until the device check finds the device usable again
}

LRESULT CALLBACK WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case WM_DESTROY:
        // The pointer is emptied before the call, so a callback runs at most once for each time it
        // is set.
        if (const auto callback = std::exchange(s_pfnDestroyed, nullptr))
            callback();
        PostQuitMessage(0);
        return 0;
    case WM_ACTIVATE:
        SetFullScreenActive(LOWORD(wParam) != WA_INACTIVE);
        return 0;
    case WM_ACTIVATEAPP:
        SetAccessibilityKeysAllowed(!wParam);
        break;
    case WM_PAINT:
        // Nothing is drawn here, but an area left invalid would bring WM_PAINT again and again,
        // and the loop in PumpMessages would not run dry.
        ValidateRect(window, nullptr);
        return 0;
    }
    return DefWindowProcA(window, message, wParam, lParam);
}
}

bool Gfx::InitWindow(HINSTANCE instance, const char*, int showCommand)
{
    // A window of this class means that the game is already running: that one comes to the front,
    // and false reports that none was made.
    if (const HWND other = FindWindowA(ClassName, nullptr))
    {
        if (IsIconic(other))
            ShowWindow(other, SW_RESTORE);
        SetForegroundWindow(other);
        return false;
    }
    SetAccessibilityKeysAllowed(false);
    s_icon = static_cast<HICON>(LoadImageA(instance, MAKEINTRESOURCEA(IconResource), IMAGE_ICON, 0, 0, 0));
    const WNDCLASSEXA windowClass = { .cbSize = sizeof windowClass,
                                      .lpfnWndProc = WindowProc,
                                      .hInstance = instance,
                                      .hIcon = s_icon,
                                      .lpszClassName = ClassName };
    RegisterClassExA(&windowClass);
    ShowCursor(FALSE);
    s_window = CreateWindowExA(WS_EX_TOPMOST, ClassName, "Game", WS_POPUP, 0, 0, GetBackBufferWidth(),
                               GetBackBufferHeight(), nullptr, nullptr, instance, nullptr);
    if (!s_window)
        FATAL("GFX:Cant create Window!");
    s_quit = false;
    ShowWindow(s_window, showCommand);
    UpdateWindow(s_window);
    return true;
}

HWND Gfx::GetWindow()
{
    return s_window;
}

bool Gfx::HasQuit()
{
    return s_quit;
}

void Gfx::SetWindowDestroyCallback(void (*callback)())
{
    s_pfnDestroyed = callback;
}

void Gfx::PumpMessages()
{
    MSG message;
    while (PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE))
    {
        if (message.message == WM_QUIT)
        {
            s_quit = true;
            // Emptying the handles keeps a later WM_QUIT, such as the one that WM_DESTROY posts,
            // from using them again.
            DestroyIcon(std::exchange(s_icon, nullptr));
            DestroyWindow(std::exchange(s_window, nullptr));
            continue;
        }
        TranslateMessage(&message);
        DispatchMessageA(&message);
    }
    // The quit test comes first because the window handle is null by then.
    s_hasFocus = !s_quit && !IsIconic(s_window) && GetFocus() != nullptr;
    if (s_hasFocus || s_quit)
        return;
    // Leaves the processor to the programs that are in use.
    Sleep(IsIconic(s_window) ? 1000 : 0);
}
