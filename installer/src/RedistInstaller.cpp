#include "installer/RedistInstaller.h"

#include "appkit/Text.h"
#include "installer/Messages.h"
#include "installer/Processes.h"

void RedistInstaller::LogStep(const std::wstring& text)
{
    m_paths.m_log.Write(text);
    m_paths.m_log.Flush();
}

void RedistInstaller::Show(const std::wstring& text) const
{
    ShowMessage(nullptr, text, m_displayName, MB_OK);
}

bool RedistInstaller::VerifyFile(const std::wstring& file)
{
    return VerifyPresence(m_paths, file, MessageQuitInstallation, m_language, m_displayName);
}

bool RedistInstaller::Launch(const std::wstring& program, const std::wstring& arguments, const Names& names,
                             const std::wstring& shownName, DWORD& exitCode)
{
    LogStep(L"Launching: " + program + L' ' + arguments);
    if (RunAndWait(program, {}, arguments, exitCode))
        return true;
    Show(LoadMessage(MessageCannotLaunch, m_language, L"[1]", shownName));
    Log(names.m_launchFailure + program);
    return false;
}

bool RedistInstaller::HasSucceeded(DWORD exitCode, const Names& names)
{
    const wchar_t* const package = names.m_package.c_str();
    switch (exitCode)
    {
    case ERROR_SUCCESS_REBOOT_REQUIRED:
    case 8192:
        // The product's package finds the atom and asks for one restart at its end.
        GlobalAddAtomW(L"WcaDeferredActionRequiresReboot");
        Log(Format(L"%s install requires a reboot.  Exit code: (%u)", package, exitCode));
        [[fallthrough]];
    case ERROR_SUCCESS:
    case 4123:
        if (!names.m_successLine.empty())
            Log(names.m_successLine);
        return true;
    default:
        Show(LoadMessage(names.m_failureMessage, m_language) + Format(L" (%u)", exitCode));
        Log(Format(L"Failed to install %s.  Exit code: (%u)", package, exitCode));
        return false;
    }
}

bool RedistInstaller::Run(const std::wstring& file, const std::wstring& arguments, const Names& names)
{
    DWORD exitCode;
    return VerifyFile(file) && Launch(file, arguments, names, file, exitCode) &&
           HasSucceeded(exitCode, names);
}
