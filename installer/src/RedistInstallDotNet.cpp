#include "installer/RedistInstallDotNet.h"

#include "appkit/Text.h"
#include "installer/Messages.h"

struct RedistInstallDotNet::Package
{
    const wchar_t* m_name;
    const wchar_t* m_file;
    const wchar_t* m_file64;
    const wchar_t* m_arguments;
    const wchar_t* m_quietArguments;
};

bool RedistInstallDotNet2::IsInstalled()
{
    const auto version =
        RegistryKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Microsoft\\.NETFramework\\policy\\v2.0")
            .GetString(L"50727");
    const bool isInstalled = version && version->starts_with(L"50727-50727");
    Log(isInstalled ? L"DotNet2 is already installed." : L"DotNet2 is not installed.");
    return isInstalled;
}

bool RedistInstallDotNet2::PerformInstall(bool isSilent)
{
    LogStep(L"Performing DotNet 2.0 install ...");
    const std::wstring file = m_paths.m_programFolder + L"\\DotNet2Redistributable\\" +
                              (IsWow64() ? L"NetFx64.exe" : L"dotnetfx.exe");
    const bool isQuiet = isSilent && m_config.m_installsDotNet2Silently;
    return Run(file, isQuiet ? L"/c:\"install /l\" /q" : L"/c:\"install /l\"",
               { L"DotNet 2.0", L"DotNet2.0 installed successfully.", MessageDotNetFailed });
}

RedistInstallDotNet::RedistInstallDotNet(InstallerConfig& config, InstallerPaths& paths, LANGID language,
                                         const std::wstring& displayName, bool is64BitSystem)
    : RedistInstaller(config, paths, language, displayName), m_is64BitSystem(is64BitSystem)
{
    constexpr struct
    {
        const wchar_t* m_text;
        Version m_version;
    } versions[] = {
        { L"2.0", Version::V20 },
        { L"3.0", Version::V30 },
        { L"3.5SP1", Version::V35SP1 },
        { L"3.5", Version::V35 }, // the longer text first
        { L"4.0Client", Version::V40Client },
        { L"4.0Full", Version::V40Full },
    };
    for (const auto& version : versions)
        if (m_version == Version::Unknown && config.m_dotNetVersion.starts_with(version.m_text))
            m_version = version.m_version;
    if (config.m_installsDotNet && m_version == Version::Unknown)
        Log(L"Unrecognized DotNet version " + config.m_dotNetVersion + L'.');
}

RegistryKey RedistInstallDotNet::OpenKey(const std::wstring& path) const
{
    // A 32-bit program would else see its own view of the registry in place of the system's.
    return RegistryKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\" + path,
                             KEY_READ | (m_is64BitSystem ? KEY_WOW64_64KEY : 0));
}

bool RedistInstallDotNet::IsInstalledInVariants(const std::wstring& key)
{
    const auto isMissing = [&](const std::wstring& path, const wchar_t* variant)
    {
        if (OpenKey(path + key).GetDword(L"Install") == 1u)
            return false;
        Log(Format(L"DotNet %s %sis not yet installed.", m_config.m_dotNetVersion.c_str(), variant));
        return true;
    };
    if (!m_is64BitSystem)
        return !isMissing(L"", L"");
    return !(Wants32Bit() && isMissing(L"WOW6432Node\\", L"32-bit ")) &&
           !(Wants64Bit() && isMissing(L"", L"64-bit "));
}

bool RedistInstallDotNet::IsInstalled()
{
    const std::wstring versions = L"Microsoft\\NET Framework Setup\\NDP\\";
    bool isInstalled = false;
    switch (m_version)
    {
    case Version::Unknown:
        return false;
    case Version::V20:
    case Version::V30:
        if (!IsInstalledInVariants(versions + (m_version == Version::V20 ? L"v2.0.50727" : L"v3.0")))
            return false;
        isInstalled = true;
        break;
    case Version::V35:
    case Version::V35SP1:
    {
        const RegistryKey key = OpenKey(versions + L"v3.5");
        isInstalled = key.GetDword(L"Install") == 1u &&
                      (m_version == Version::V35 || key.GetDword(L"SP").value_or(1) >= 1);
        break;
    }
    case Version::V40Client:
    case Version::V40Full:
        isInstalled = OpenKey(versions + (m_version == Version::V40Client ? L"v4\\Client" : L"v4\\Full"))
                          .GetDword(L"Install") == 1u;
        break;
    }
    Log(Format(isInstalled ? L"DotNet %s is already installed." : L"DotNet %s is not yet installed.",
               m_config.m_dotNetVersion.c_str()));
    return isInstalled;
}

// The language id that the .NET 4.0 installer understands; 0 when it has none for the language.
static int DotNet4Language(LANGID language)
{
    switch (language)
    {
    case 1028:
    case 1029:
    case 1030:
    case 1031:
    case 1032:
    case 1035:
    case 1036:
    case 1038:
    case 1040:
    case 1041:
    case 1042:
    case 1043:
    case 1044:
    case 1045:
    case 1046:
    case 1049:
    case 1053:
    case 2052:
    case 2070:
        return language;
    case 1033:
    case 2057:
    case 4105:
        return 1033;
    case 2058:
    case 3082:
        return 3082;
    default:
        return 0;
    }
}

bool RedistInstallDotNet::RunVariants(const Package& package, bool isQuiet)
{
    const std::wstring folder = m_paths.m_programFolder + L"\\DotNet\\";
    const Names names = { package.m_name, std::wstring(package.m_name) + L" installed successfully.",
                          MessageDotNetFailed };
    if (!package.m_file64)
        return Run(folder + package.m_file, isQuiet ? package.m_quietArguments : package.m_arguments, names);

    if (Wants32Bit())
    {
        if (!Run(folder + package.m_file, isQuiet ? package.m_quietArguments : package.m_arguments, names))
            return false;
        isQuiet = true; // the user has seen its pages once
    }
    return !Wants64Bit() ||
           Run(folder + package.m_file64, isQuiet ? package.m_quietArguments : package.m_arguments, names);
}

bool RedistInstallDotNet::PerformInstall(bool isSilent)
{
    LogStep(Format(L"Performing DotNet %s install ...", m_config.m_dotNetVersion.c_str()));
    const bool isQuiet = isSilent && m_config.m_installsDotNetSilently;
    switch (m_version)
    {
    case Version::V20:
        return RunVariants(
            { L"DotNet 2.0", L"dotnetfx.exe", L"NetFx64.exe", L"/c:\"Install\"", L"/q:a /c:\"Install /q\"" },
            isQuiet);
    case Version::V30:
        return RunVariants(
            { L"DotNet 3.0", L"dotnetfx3.exe", L"dotnetfx3_x64.exe", L"/norestart", L"/q /norestart" },
            isQuiet);
    case Version::V35:
    case Version::V35SP1:
        return RunVariants({ L"DotNet 3.5", L"dotnetfx35.exe", nullptr, L"/norestart", L"/q /norestart" },
                           isQuiet);
    case Version::V40Client:
    case Version::V40Full:
    {
        std::wstring arguments = L"/norestart";
        if (const int language = DotNet4Language(m_language))
            arguments += Format(L" /lcid %d", language);
        if (isQuiet)
            arguments += L" /q";
        return RunVariants({ L"DotNet 4.0",
                             m_version == Version::V40Client ? L"dotNetFx40_Client_x86_x64.exe"
                                                             : L"dotNetFx40_Full_x86_x64.exe",
                             nullptr, arguments.c_str(), arguments.c_str() },
                           isQuiet);
    }
    case Version::Unknown:
        break;
    }
    LogStep(Format(L"ERROR: Unrecognized DotNet version: %s during PerformInstall.",
                   m_config.m_dotNetVersion.c_str()));
    return false;
}
