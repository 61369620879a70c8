/*
 * Formats the first fatal error reported by any thread into static buffers, then draws it from the
 * main thread until the window is closed. Any other thread that reports is put to sleep for good.
 * The main thread learns of such a report through CheckFatalErrorScreen, so it has to keep calling
 * that. s_claimed picks the single writer of the text, and s_complete tells when the text can be
 * read.
 */
#include "GameUtils/FatalErrorScreen.h"

#include "GameSys/Input.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxFont.h"

#include <atomic>
#include <cstdio>

namespace
{
struct FatalReport
{
    char m_message[1024];
    char m_location[512];
};

FatalReport s_report;
std::atomic<bool> s_claimed; // by the first thread that reports
std::atomic<bool> s_complete;

const DWORD s_mainThread = GetCurrentThreadId(); // static data is set up on it

void PrintAt(int y, const char* text)
{
    GfxFont::SetCursor(32, y);
    GfxFont::Printf("%s", text);
}

void DrawReport(int pass)
{
    GfxFont::SetColour(255, 255, 255, 255);
    GfxFont::SetCharSize(12, 20);
    PrintAt(40, "A Fatal Error Has Occurred");
    PrintAt(58, "--------------------------");
    PrintAt(100, s_report.m_message);
    PrintAt(180, "Location");
    PrintAt(198, "--------------------------");
    PrintAt(220, s_report.m_location);
    PrintAt(250, "build date " __DATE__ " at " __TIME__ "\n");
    // Each character lasts 16 passes: pass 40 gives 40 / 16 % 4 = 2, the dash.
    const char spinner[] = { "|/-\\"[pass / 16 % 4], 0 };
    PrintAt(320, spinner);
}

[[noreturn]] void ShowReport()
{
    // The loop below begins and ends frames on this thread, so the render thread has to stop
    // first.
    RenderMgr::StopRenderThread();
    Input::ReleaseKeyboard(); // so that its keys reach the window, which is all that listens now
    for (int pass = 0; !Gfx::HasQuit(); ++pass)
    {
        ++frameCounter;
        frameParity ^= 1;
        Gfx::PumpMessages();
        Gfx::CheckDevice();
        if (Gfx::GetDeviceState() != DeviceState::Usable)
        {
            // Messages are still pumped while the device can't draw, so the window can be closed;
            // the sleep keeps the wait from spinning.
            Sleep(10);
            continue;
        }
        Gfx::SetClearValues(0xFF000080, 1);
        Gfx::BeginFrame(true);
        DrawReport(pass);
        Gfx::EndFrame();
    }
    // At once: the thread that reported the error still stands where it was.
    FatalHook("The window of the fatal error was closed\n");
}
}

void ShowFatalErrorScreen(const char* format, ...)
{
    // The exchange returns false to one caller only; the text of later reports is dropped.
    if (!s_claimed.exchange(true))
    {
        va_list arguments;
        va_start(arguments, format);
        vsnprintf(s_report.m_message, sizeof s_report.m_message, format, arguments);
        va_end(arguments);
        fputs(s_report.m_message, stdout);
        fflush(stdout);
        if (g_fatalLocation.m_file)
            snprintf(s_report.m_location, sizeof s_report.m_location, "Line %d in %s\n",
                     g_fatalLocation.m_line, g_fatalLocation.m_file);
        // Set last, so a thread that reads true also sees the finished text.
        s_complete = true;
    }
    while (GetCurrentThreadId() != s_mainThread)
        Sleep(INFINITE);
    ShowReport();
}

void CheckFatalErrorScreen()
{
    if (s_complete)
        ShowReport();
}
