#include "appkit/Application.h"
#include "appkit/CommandLine.h"
#include "appkit/Files.h"
#include "installer/Processes.h"
#include "installer/Switches.h"
#include "installer/setup/src/SetupFlow.h"

#include <commctrl.h>
#include <objbase.h>

// The setup program: no window of its own, and an exit code that tells how it went.
class CSetupApp : public Application
{
protected:
    // The whole run; there is no message loop afterwards.
    bool InitInstance() override;
    int ExitInstance() override { return m_exitCode; }

private:
    void RunSetupFlow(const std::wstring& arguments);

    int m_exitCode = 0;
};

bool CSetupApp::InitInstance()
{
    const INITCOMMONCONTROLSEX allControls = { sizeof allControls, 255 };
    InitCommonControlsEx(&allControls);
    CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED); // the shell may start things through it

    const std::wstring arguments = CommandLineArguments();
    // The copy that was started with an administrator's rights works for the first one.
    if (GetSwitch(arguments, L"-child"))
    {
        RunSetupFlow(arguments);
        return false;
    }
    const NamedMutex mutex(L"OrvoInstallerV1Setup");
    if (!mutex.Existed())
        RunSetupFlow(arguments);
    else if (GetSwitch(arguments, L"-silent"))
        MessageBoxW(nullptr, L"ERROR: An instance of OrvoSetup.exe is already running.", L"", MB_ICONERROR);
    return false;
}

void CSetupApp::RunSetupFlow(const std::wstring& arguments)
{
    bool restartsSystem;
    {
        SetupFlow flow(arguments);
        m_exitCode = flow.Run();
        restartsSystem = flow.RestartsSystem();
    }
    // The log is complete by now.
    if (DWORD exitCode; restartsSystem)
        RunAndWait(SystemProgram(L"shutdown.exe"), {}, L"-r -t 0", exitCode);
}

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    return CSetupApp().Run();
}
