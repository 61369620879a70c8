#pragma once

#include <string>
#include <windows.h>

class Window;

// The program: its start, its message loop and its end. One object, which exists as long as windows are used;
// WinMain returns Run(). UI thread only.
class Application
{
public:
    Application();
    virtual ~Application();

    static Application* Current();

    // InitInstance, the message loop until the quit message, ExitInstance. Returns the process's exit code.
    int Run();

    // The program ends when its main window is destroyed, and the pointer is null from then on.
    void SetMainWindow(Window* window) { m_pMainWindow = window; }
    Window* MainWindow() const { return m_pMainWindow; }

    // The maker's name. The program's settings lie under HKEY_CURRENT_USER in "Software\Maker".
    void SetRegistryKey(const std::wstring& maker) { m_settingsPath = L"Software\\" + maker; }
    const std::wstring& SettingsPath() const { return m_settingsPath; }

    // For long work on the UI thread: handles all waiting messages, then the idle steps, and returns. False
    // when the program is to end; the quit message then stays for the loops outside.
    static bool PumpWaiting();

    // Handles messages until `isDone` is set. False when the program is to end, as above.
    static bool PumpUntil(const bool& isDone);

protected:
    // False ends the program without a message loop.
    virtual bool InitInstance() = 0;

    // The last step. The base returns the quit message's exit code, 0 without a message loop.
    virtual int ExitInstance();

    // Called with 0, 1, 2... when no message waits, until it returns false: no more to do.
    virtual bool OnIdle(int count);

private:
    friend class Window;
    static void OnDestroyed(const Window* window);
    static void Dispatch(MSG& message);
    static void Idle();

    Window* m_pMainWindow = nullptr;
    std::wstring m_settingsPath;
    int m_exitCode = 0;
};
