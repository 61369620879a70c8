/*
 * Runs the disc's menu program from start to end inside InitInstance, which returns false. Unless
 * another copy or the setup program is running, RunAutorunFlow reads the configuration, queries
 * the installed product, settles the language and shows the menu. When the menu ends with
 * EndInstall, the setup program is started with arguments built from this program's own.
 */
#include "appkit/Application.h"
#include "appkit/CommandLine.h"
#include "installer/CLangSelectionDlg.h"
#include "installer/Messages.h"
#include "installer/Processes.h"
#include "installer/Switches.h"
#include "installer/autorun/src/CSplashScreen.h"

#include <commctrl.h>
#include <objbase.h>
#include <shellapi.h>

// What Windows starts when the disc is put in: shows the menu and starts the setup program or the game.
class CAutoRunApp : public Application
{
protected:
    // The whole run; there is no message loop afterwards.
    bool InitInstance() override;
};

namespace
{
constexpr wchar_t SetupProgram[] = L"OrvoSetup.exe";

// Passes on only the two log paths and "-autologging"; other switches are dropped. With
// "-autologging" and language index 1 the result is "-autologging -langIndex 1".
std::wstring SetupArguments(const std::wstring& arguments, const LanguageChoice& language)
{
    std::wstring setupArguments;
    for (const wchar_t* const name : { L"-logfile", L"-orvosetuplogfile" })
    {
        // Must be fresh for each name: GetSwitch leaves it alone when the switch has no value, and
        // the empty text then drops that switch.
        std::wstring path;
        if (GetSwitch(arguments, name, &path, MAX_PATH) && !path.empty())
            setupArguments += name + (L' ' + QuoteSwitchValue(path)) + L' ';
    }
    if (GetSwitch(arguments, L"-autologging"))
        setupArguments += L"-autologging ";
    return setupArguments + L"-langIndex " + std::to_wstring(language.m_index);
}

void RunSetupProgram(InstallerPaths& paths, const std::wstring& arguments)
{
    const std::wstring program = paths.m_programFolder + L'\\' + SetupProgram;
    SHELLEXECUTEINFOW start = { sizeof start };
    start.fMask = SEE_MASK_NOCLOSEPROCESS;
    start.lpFile = program.c_str();
    start.lpParameters = arguments.c_str();
    start.lpDirectory = paths.m_programFolder.c_str();
    start.nShow = SW_SHOWNORMAL;
    // The shell can succeed without handing over a process, and then there is nothing to wait for
    // or close.
    if (!ShellExecuteExW(&start) || !start.hProcess)
        return;
    // Waiting here keeps the mutex of InitInstance held, so no second menu opens while the setup
    // program runs.
    WaitForSingleObject(start.hProcess, INFINITE);
    CloseHandle(start.hProcess);
}

void RunAutorunFlow(const std::wstring& arguments)
{
    InstallerPaths paths;
    InstallerConfig config(paths);
    if (!config.Read() || IsSuppressedProgramRunning(config.m_studio, config.m_game, paths.m_log))
        return;

    ProductInfo product;
    const bool isInstalled = InstalledProductQuery().IsProductInstalled(paths.m_package, product);
    LanguageChoice language =
        ResolveLanguage(config.m_locales, product.m_language, config.GetInstalledLocale());
    // Playing needs no texts, only the link and working directory, which SetTexts leaves alone.
    if (isInstalled && config.m_bypassesAutorunToPlay)
    {
        PlayGame(product);
        return;
    }
    if (!isInstalled)
    {
        language = ResumeOrSelectLanguage(config, paths, GetSwitch(arguments, L"-forcelangselect"));
        if (language.m_isCancelled)
            return;
    }
    // Must come before the menu, which reads its caption and addresses from this product.
    config.SetTexts(product, language.m_localeCode);

    if (CSplashScreen(language, paths, config, isInstalled, product).RunModal() ==
            CSplashScreen::EndInstall &&
        VerifyPresence(paths, SetupProgram, MessageQuitInstallation, language.m_langId,
                       product.m_displayName))
        RunSetupProgram(paths, SetupArguments(arguments, language));
}
}

bool CAutoRunApp::InitInstance()
{
    const INITCOMMONCONTROLSEX allControls = { sizeof allControls, 255 };
    InitCommonControlsEx(&allControls);
    CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED); // the shell may start things through it

    const NamedMutex mutex(L"OrvoInstallerV1AutoRun");
    if (!mutex.Existed() && !IsProgramRunning(SetupProgram, 0))
        RunAutorunFlow(CommandLineArguments());
    return false;
}

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    return CAutoRunApp().Run();
}
