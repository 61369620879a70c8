/*
 * Enters the program: installs the hooks for fatal errors, opens the window and hands over to
 * RunApplication. The system settings are put back on the normal way out and in the fatal hook.
 */
#include "Game/RunApplication.h"
#include "Game/StartUp.h"
#include "GameSys/SystemSettings.h"
#include "GameUtils/Language.h"
#include "GameUtils/StaticTables.h"
#include "gfx/Gfx.h"

#include <cstdlib>

constexpr int ExitAlreadyRunning = -11;

[[noreturn]] static void AppFatalHook(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    WriteLogV(format, arguments);
    va_end(arguments);
    RestoreSystemSettings();
    // Other threads still run, so nothing may be torn down.
    _Exit(1);
}

static int AppAssertHook(const char* file, int line)
{
    g_fatalLocation = { line, file };
    // With AppFatalHook installed this does not return.
    FatalHook("%s, line %d ***", file, line);
    return 1;
}

int WINAPI WinMain(HINSTANCE instance, HINSTANCE, LPSTR commandLine, int showCommand)
{
    // The hooks come first, so that a failure in the steps below is already logged.
    FatalHook = AppFatalHook;
    AssertHook = AppAssertHook;
    InitStaticTables();
    RegisterEntityTypes();
    SaveAccessibilityKeys();
    if (!Gfx::InitWindow(instance, commandLine, showCommand))
        exit(ExitAlreadyRunning);
    Gfx::SetWindowDestroyCallback(OnWindowClose);
    SetWindowTextW(Gfx::GetWindow(), GetLocalizedTitle(GetGameLocale()));

    const int result = RunApplication();
    RestoreSystemSettings();
    return result;
}
