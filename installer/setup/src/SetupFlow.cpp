#include "installer/setup/src/SetupFlow.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "installer/CLangSelectionDlg.h"
#include "installer/Messages.h"
#include "installer/Processes.h"
#include "installer/RedistInstallDotNet.h"
#include "installer/RedistInstallPhysX.h"
#include "installer/RedistInstallVCpp.h"
#include "installer/Switches.h"

#include <shellapi.h>
#include <shlobj.h>
#include <shlwapi.h>

namespace
{
enum ExitCode
{
    ExitDone = 0,
    ExitRestartedElevated = 1, // the elevated copy does the work
    ExitNoAdministrator = 11,
    ExitNoConfiguration = 12,
    ExitProgramRunning = 13,
    ExitCancelled = 14,
    ExitPrerequisiteFailed = 15,
};

// Whether files can stay there: not so on a disc that is going to be taken out.
bool IsOnFixedDrive(const std::wstring& folder)
{
    wchar_t root[MAX_PATH];
    lstrcpynW(root, folder.c_str(), MAX_PATH);
    PathAddBackslashW(root); // "D:" alone would be no root
    PathStripToRootW(root);
    PathAddBackslashW(root); // a network share has lost it
    const UINT type = GetDriveTypeW(root);
    return type == DRIVE_FIXED || type == DRIVE_NO_ROOT_DIR;
}

// Empty when Windows has none.
std::wstring MyDocumentsFolder()
{
    wchar_t folder[MAX_PATH];
    return SHGetSpecialFolderPathW(nullptr, folder, CSIDL_PERSONAL, FALSE) ? folder : L"";
}

std::wstring ShellExecuteError(int result, const std::wstring& programFolder)
{
    constexpr struct
    {
        int m_result;
        const wchar_t* m_text;
    } errors[] = {
        { 0, L"The operating is out of memory or resources." },
        { SE_ERR_FNF, L"OrvoSetup.exe not found in %s." },
        { SE_ERR_PNF, L"The path %s is not found." },
        { SE_ERR_ACCESSDENIED, L"Operating system denied access to OrvoSetup.exe." },
        { SE_ERR_OOM, L"There was not enough memory to complete the operation." },
        { ERROR_BAD_FORMAT, L"The .exe file is invalid or error in .exe image." },
        { SE_ERR_SHARE, L"A sharing violation occurred." },
        { SE_ERR_ASSOCINCOMPLETE, L"The file name association is incomplete or invalid." },
        { SE_ERR_DDETIMEOUT, L"The DDE transaction could not be completed because the request timed out." },
        { SE_ERR_DDEFAIL, L"The DDE transaction failed." },
        { SE_ERR_DDEBUSY, L"The DDE transaction could not be completed because other DDE transactions were "
                          L"being processed." },
        { SE_ERR_NOASSOC, L"There is no application associated with the given file name extension. This "
                          L"error will also be returned "
                          L"if you attempt to print a file that is not printable." },
        { SE_ERR_DLLNOTFOUND, L"The specified DLL was not found." },
    };
    const wchar_t* text = L"Unable to re-spawn OrvoSetup.exe as admin user.";
    for (const auto& error : errors)
        if (error.m_result == result)
            text = error.m_text;
    return L"ERROR: " + Format(text, programFolder.c_str()) + L"  Terminating install.";
}
}

int SetupFlow::Run()
{
    ReadLogSwitches();
    if (!GetSwitch(m_arguments, L"-child") && !IsUserAdmin())
        return RestartElevated();

    m_log.Open(m_setupLogPath, !m_setupLogPath.empty());
    ReadSilentSwitch();
    ReadLanguageSwitches();

    m_log.Write(L"Initializing setup config ...");
    m_log.Flush();
    if (!m_config.Read())
    {
        m_log.Write(L"Failed to initialize setup config.");
        return Cancel(ExitNoConfiguration);
    }
    m_log.Write(L"Finished initializing setup config.");
    if (IsSuppressedProgramRunning(m_config.m_studio, m_config.m_game, m_log))
    {
        m_log.Write(L"Supression EXE is running.");
        return Cancel(ExitProgramRunning);
    }

    FindProduct();
    if (!m_isInstalled)
        if (const int exitCode = ChooseLanguage())
            return Cancel(exitCode);
    if (!InstallPrerequisites())
        return ExitPrerequisiteFailed;
    if (!WaitForPackage())
        return Cancel(ExitCancelled);
    return InstallPackage();
}

int SetupFlow::Cancel(int exitCode)
{
    m_log.Write(L"Installation cancelled.");
    return exitCode;
}

void SetupFlow::ReadLogSwitches()
{
    GetSwitch(m_arguments, L"-orvosetuplogfile", &m_setupLogPath, MAX_PATH);
    GetSwitch(m_arguments, L"-logfile", &m_msiLogPath, MAX_PATH);
    if (!GetSwitch(m_arguments, L"-autologging"))
        return;

    std::wstring folder = m_paths.m_programFolder;
    if (const std::wstring documents = MyDocumentsFolder(); !IsOnFixedDrive(folder) && !documents.empty())
    {
        folder = documents + L"\\OrvoInstallerLog";
        CreateDirectoryW(folder.c_str(), nullptr);
    }
    if (m_setupLogPath.empty())
        m_setupLogPath = folder + L"\\InstallLog_OrvoSetup.txt";
    if (m_msiLogPath.empty())
        m_msiLogPath = folder + L"\\InstallLog_MSI.txt";
}

void SetupFlow::ReadSilentSwitch()
{
    constexpr size_t MaxArguments = 511;
    m_isSilent = GetSwitch(m_arguments, L"-silent", &m_silentArguments, MaxArguments + 1);
    EndInstallLocation(m_silentArguments, MaxArguments);
    if (!m_silentArguments.empty())
        m_log.Write(m_silentArguments);
}

void SetupFlow::ReadLanguageSwitches()
{
    int index = -1;
    std::wstring locale;
    if (GetSwitch(m_arguments, L"-locale", &locale, 32) && !locale.empty())
    {
        m_log.Write(L"locale: " + locale);
        index = LocaleSwitchToIndex(locale);
    }
    std::wstring indexSwitch;
    if (index == -1 && GetSwitch(m_arguments, L"-langIndex", &indexSwitch, 10) && !indexSwitch.empty())
        index = std::wcstol(indexSwitch.c_str(), nullptr, 10);
    if (index == -1)
        return;
    m_language = { false, index, DiscCodeFromIndex(index), ApplyLanguage(index) };
    m_asksForLanguage = m_language.m_localeCode.empty();
}

int SetupFlow::RestartElevated()
{
    // With its path: whatever else has this name must not get the rights.
    const std::wstring program = m_paths.m_programFolder + L"\\OrvoSetup.exe";
    const auto result = reinterpret_cast<INT_PTR>(
        ShellExecuteW(nullptr, L"runas", program.c_str(), (m_arguments + L" -child").c_str(),
                      m_paths.m_programFolder.c_str(), SW_SHOWNORMAL));
    if (result > 32)
        return ExitRestartedElevated;

    m_log.Open(m_setupLogPath, !m_setupLogPath.empty());
    m_log.Write(ShellExecuteError(static_cast<int>(result), m_paths.m_programFolder));
    m_log.Close();
    if (!m_config.Read())
        return ExitNoAdministrator;

    // The user's language where the disc offers it, else the last English one.
    std::string code;
    const std::string userCode = LocaleCodeFromIndex(LanguageIndexFromLangId(GetUserDefaultLangID()));
    for (const std::string& locale : m_config.m_locales)
        if (locale.starts_with("en"))
            code = locale;
    for (const std::string& locale : m_config.m_locales)
        if (locale == userCode && userCode != "en")
            code = userCode;
    if (!code.empty())
        ShowNeedsAdministrator(ApplyLanguage(IndexFromLocaleCode(code)), m_config.GetDisplayName(code));
    return ExitNoAdministrator;
}

void SetupFlow::ShowNeedsAdministrator(LANGID language, const std::wstring& displayName) const
{
    MessageBoxW(nullptr, LoadMessage(MessageNeedsAdministrator, language).c_str(), displayName.c_str(),
                MB_ICONERROR);
}

void SetupFlow::FindProduct()
{
    m_isInstalled = InstalledProductQuery().IsProductInstalled(m_paths.m_package, m_product);
    if (m_isInstalled)
        m_log.Write(L"Product already installed.");
    if (m_asksForLanguage)
        m_language = ResolveLanguage(m_config.m_locales, m_product.m_language, m_config.GetInstalledLocale());
    m_config.SetTexts(m_product, m_language.m_localeCode);
}

// The exit code for a refusal; 0 to go on.
int SetupFlow::ChooseLanguage()
{
    if (m_asksForLanguage)
    {
        m_language = ResumeOrSelectLanguage(m_config, m_paths, false);
        if (!m_language.m_isCancelled)
            m_log.Write(L"Selected language: " + Widen(m_language.m_localeCode));
    }
    if (m_language.m_isCancelled)
    {
        m_log.Write(L"Cancelling out of language selection.");
        return ExitCancelled;
    }
    m_config.SetTexts(m_product, m_language.m_localeCode);
    if (!m_config.m_isDemo)
        m_config.WriteDisplayName(m_product.m_displayName);

    if (!IsUserAdmin())
    {
        ShowNeedsAdministrator(m_language.m_langId, m_product.m_displayName);
        if (!m_config.m_isDemo)
            m_config.RemoveProductKey();
        m_log.Write(L"Did not have admin privileges to install.");
        return ExitNoAdministrator;
    }
    return ExitDone;
}

bool SetupFlow::InstallPrerequisites()
{
    m_log.Write(L"Starting redistributable install phase.");
    const LANGID language = m_language.m_langId;
    const std::wstring& caption = m_product.m_displayName;
    RedistInstallPhysX physX(m_config, m_paths, language, caption);
    RedistInstallDotNet2 dotNet2(m_config, m_paths, language, caption);
    RedistInstallDotNet dotNet(m_config, m_paths, language, caption);
    RedistInstallVCpp vcpp(m_config, m_paths, language, caption);
    IRedistInstallInterface* const installers[] = { &physX, &dotNet2, &dotNet, &vcpp };
    for (IRedistInstallInterface* const installer : installers)
        if (installer->IsRequested() && !m_isInstalled && !installer->IsInstalled() &&
            !installer->PerformInstall(m_isSilent))
            return false;
    m_log.Write(L"Finished redistributable install phase.");
    return true;
}

bool SetupFlow::WaitForPackage()
{
    m_log.Write(L"Verifying presence of: " + m_paths.m_package);
    for (;;)
    {
        const HANDLE package = CreateFileW(m_paths.m_package.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr,
                                           OPEN_EXISTING, 0, nullptr);
        if (package != INVALID_HANDLE_VALUE)
        {
            CloseHandle(package);
            return true;
        }
        if (ShowDiscPrompt(m_paths, m_language.m_langId, m_product.m_displayName) == IDCANCEL)
        {
            m_log.Write(L"Unable to locate '" + m_paths.m_package + L"'.");
            return false;
        }
    }
}

std::wstring SetupFlow::PackageArguments()
{
    std::wstring arguments;
    if (!m_msiLogPath.empty())
        arguments += L" /l*v \"" + m_msiLogPath + L'"';
    arguments += L" /i \"" + m_paths.m_package + L"\" /norestart";
    if (m_isSilent)
        arguments += L" /qn " + m_silentArguments;
    if (m_config.m_locales.size() > 1 && !m_language.m_localeCode.empty())
        arguments += L" TRANSFORMS=:" + Widen(m_language.m_localeCode) + L".mst";
    return arguments;
}

int SetupFlow::InstallPackage()
{
    const std::wstring arguments = PackageArguments();
    m_config.WriteResumeState(m_config.m_locales.size(), m_language.m_localeCode);
    m_log.Write(L"Launching MSI install: msiexec.exe " + arguments);
    DWORD result;
    const bool hasStarted = RunAndWait(SystemProgram(L"msiexec.exe"), {}, arguments, result);
    const int exitCode = JudgePackage(hasStarted, result);
    m_config.ClearResumeState();

    // A program that stays in a folder of the disc keeps the disc in its drive.
    wchar_t folder[MAX_PATH];
    if (GetCurrentDirectoryW(MAX_PATH, folder) && !IsOnFixedDrive(folder))
        SetCurrentDirectoryW(MyDocumentsFolder().c_str());
    m_log.Write(L"Finished installation");
    m_log.Flush();
    if (result == ERROR_SUCCESS_REBOOT_REQUIRED)
        m_restartsSystem =
            ShowMessage(nullptr,
                        LoadMessage(MessageRestart, m_language.m_langId, L"[2]", m_product.m_displayName),
                        m_product.m_displayName, MB_YESNO) == IDYES;
    return exitCode;
}

// Tells the user and the log how msiexec ended, and returns this program's exit code.
int SetupFlow::JudgePackage(bool hasStarted, DWORD result)
{
    int exitCode = ExitDone;
    if (!hasStarted)
    {
        ShowMessage(nullptr, LoadMessage(MessageCannotLaunch, m_language.m_langId, L"[1]", L"msiexec.exe"),
                    m_product.m_displayName, MB_OK);
        result = ERROR_INSTALL_FAILURE;
    }
    else
    {
        m_log.Write(Format(L"MSI install finished with exit code: %d", result));
        // msiexec itself shows nothing then.
        if (m_isSilent && result >= 1600 && result <= 1699)
        {
            if (result != ERROR_SUCCESS_REBOOT_INITIATED)
                ShowMessage(
                    nullptr,
                    LoadMessage(MessageUnexpectedError, m_language.m_langId, L"[1]", std::to_wstring(result)),
                    m_product.m_displayName, MB_ICONERROR);
            exitCode = result;
        }
    }

    switch (result)
    {
    case ERROR_SUCCESS:
    case ERROR_SUCCESS_REBOOT_INITIATED:
    case ERROR_SUCCESS_REBOOT_REQUIRED:
        return exitCode;
    case ERROR_INSTALL_USEREXIT:
        if (m_isInstalled)
            return exitCode;
        m_log.Write(L"User cancelled installation!");
        m_config.RemoveProductKey();
        return ExitCancelled;
    case ERROR_INSTALL_FAILURE:
        if (!m_isInstalled)
        {
            m_log.Write(Format(L"MSI install failure.  Exit code: %d", result));
            m_config.RemoveProductKey();
        }
        return result;
    default:
        return result;
    }
}
