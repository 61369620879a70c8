#pragma once

#include "Base/Log.h"

// The last resort when something cannot be loaded: the message on an otherwise empty screen, until the window
// is closed. Ends the program then.
//
// Any thread may call it. Only the main thread can draw, so another one leaves its message and waits for
// good.
[[noreturn]] void ShowFatalErrorScreen(const char* format, ...) PRINTF_LIKE(1);

// For every loop of the main thread that draws frames: shows what another thread has reported. Does not
// return then.
void CheckFatalErrorScreen();
