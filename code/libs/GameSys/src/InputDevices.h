#pragma once

#include "GameSys/src/InputLocal.h"

// The one place that asks the system about keyboard, mouse and pads. A device that cannot be had or read
// gives a state that is not valid.
namespace InputDevices
{
void OpenKeyboard(HWND window);
void OpenMouse(HWND window);
void CloseKeyboard();
void CloseMouse();

// What was pressed and let go since the last call is down in this one.
KeyboardState ReadKeyboard();
MouseState ReadMouse();
PadState ReadPad(int pad);
// In the client area. In full screen `lock` then puts the cursor back into the middle.
POINT ReadCursor(HWND window, bool lock);

bool IsFullScreen(HWND window);
}
