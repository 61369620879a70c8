/*
 * Has a second thread report a fatal error while this one polls for it, as a game loop would,
 * until a timer closes the window.
 */
#include "GameUtils/FatalErrorScreen.h"

#include "gfx/tests/GfxDeviceTest.h"

// Has no return, so it relies on ShowFatalErrorScreen never coming back.
static DWORD WINAPI Report(void*)
{
    g_fatalLocation = { 12, "code/libs/Audio/src/Banks.cpp" };
    ShowFatalErrorScreen("Failed to load bank %s\n", "Music");
}

static int s_drawCalls;

// Called on the test's thread while the screen handles its messages. The draw calls are read
// first, as the quit message ends the screen.
static void CALLBACK CloseWindow(HWND, UINT, UINT_PTR timer, DWORD)
{
    s_drawCalls = Gfx::GetFrameStats().m_drawCalls;
    KillTimer(nullptr, timer);
    PostQuitMessage(0);
}

using FatalErrorScreenDeviceTest = GfxDeviceTest;

TEST_F(FatalErrorScreenDeviceTest, ShowsWhatAnotherThreadReportsUntilTheWindowIsClosed)
{
    // With nothing reported yet, the check has to return.
    CheckFatalErrorScreen();
    CloseHandle(CreateThread(nullptr, 0, Report, nullptr, 0, nullptr));
    SetTimer(nullptr, 0, 300, CloseWindow);
    const auto loop = []
    {
        for (;; Sleep(1))
            CheckFatalErrorScreen();
    };
    EXPECT_FATAL(loop(), "The window of the fatal error was closed\n");
    EXPECT_GT(s_drawCalls, 0);
}
