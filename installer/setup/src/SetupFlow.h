#pragma once

#include "installer/InstallerConfig.h"
#include "installer/Language.h"

// One installation, from the command line to the exit code.
class SetupFlow
{
public:
    explicit SetupFlow(const std::wstring& arguments) : m_arguments(arguments) {}

    int Run();

    // The user wants the restart that the package asked for.
    bool RestartsSystem() const { return m_restartsSystem; }

private:
    void ReadLogSwitches();
    void ReadSilentSwitch();
    void ReadLanguageSwitches();
    int RestartElevated();
    int Cancel(int exitCode);
    void FindProduct();
    int ChooseLanguage();
    bool InstallPrerequisites();
    bool WaitForPackage();
    std::wstring PackageArguments();
    int InstallPackage();
    int JudgePackage(bool hasStarted, DWORD result);
    void ShowNeedsAdministrator(LANGID language, const std::wstring& displayName) const;

    const std::wstring m_arguments;
    InstallerPaths m_paths;
    InstallLog& m_log = m_paths.m_log;
    InstallerConfig m_config{ m_paths };

    std::wstring m_setupLogPath; // empty: no log
    std::wstring m_msiLogPath;
    bool m_isSilent = false;
    std::wstring m_silentArguments; // for msiexec

    LanguageChoice m_language;
    bool m_asksForLanguage = true;

    ProductInfo m_product;
    bool m_isInstalled = false;
    bool m_restartsSystem = false;
};
