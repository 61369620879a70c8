#include "installer/RedistInstallPhysX.h"

#include "appkit/Files.h"
#include "appkit/Registry.h"
#include "installer/Messages.h"

static constexpr const wchar_t* SystemKey = L"SOFTWARE\\AGEIA Technologies";

static bool HasExtension(const std::wstring& name, const wchar_t* extension)
{
    return name.size() >= 4 && _wcsicmp(name.c_str() + name.size() - 4, extension) == 0;
}

bool RedistInstallPhysX::IsInstalled()
{
    const auto version = RegistryKey::Open(HKEY_LOCAL_MACHINE, SystemKey).GetDword(L"PhysX Version");
    const bool isInstalled = version && static_cast<int>(*version) >= m_config.m_physXVersion;
    Log(isInstalled ? L"PhysX is already installed." : L"PhysX is not installed.");
    return isInstalled;
}

bool RedistInstallPhysX::PerformInstall(bool)
{
    LogStep(L"Performing PhysX install ...");
    const std::wstring& installer = m_config.m_physXInstaller;
    const std::wstring file = m_paths.m_programFolder + L"\\PhysX\\" + installer;
    std::wstring program = file;
    std::wstring arguments;
    if (HasExtension(installer, L".msi"))
    {
        program = SystemProgram(L"msiexec.exe");
        arguments = L"/i \"" + file + L'"';
    }
    else if (!HasExtension(installer, L".exe"))
    {
        Show(LoadMessage(MessageCannotLaunch, m_language, L"[1]", installer));
        Log(L"PhysX install setup error.");
        return false;
    }
    if (m_config.m_installsPhysXQuietly)
        arguments += L" /quiet";
    arguments += L" /norestart";

    const Names names = { L"PhysX", L"", MessagePhysXFailed };
    DWORD exitCode;
    if (!VerifyFile(file) || !Launch(program, arguments, names, installer, exitCode))
        return false;
    HasSucceeded(exitCode, names);

    if (!RegistryKey::Open(HKEY_LOCAL_MACHINE, SystemKey))
    {
        Show(LoadMessage(MessagePhysXFailed, m_language));
        Log(L"Failed to locate PhysX installed registry!");
        return false;
    }
    Log(L"PhysX installed successfully.");
    return true;
}
