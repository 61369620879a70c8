#pragma once

#include "installer/IRedistInstallInterface.h"
#include "installer/InstallerConfig.h"

#include <windows.h>

// What the installers of system software share. The configuration and the paths must outlive it.
class RedistInstaller : public IRedistInstallInterface
{
public:
    // The language is that of messages, the display name their caption.
    RedistInstaller(InstallerConfig& config, InstallerPaths& paths, LANGID language,
                    const std::wstring& displayName)
        : m_config(config), m_paths(paths), m_language(language), m_displayName(displayName)
    {
    }

protected:
    // How the log and the user are told about a package.
    struct Names
    {
        std::wstring m_package;     // "PhysX"
        std::wstring m_successLine; // empty: success is not logged
        UINT m_failureMessage;
        const wchar_t* m_launchFailure = L"Failed to launch: ";
    };

    void Log(const std::wstring& text) { m_paths.m_log.Write(text); }
    void LogStep(const std::wstring& text); // on the disk before the step begins
    void Show(const std::wstring& text) const;

    // Waits for the disc while the file is missing; false when the user gives up.
    bool VerifyFile(const std::wstring& file);

    // False, after telling so, when the program cannot be started. `shownName` is its name in the message.
    bool Launch(const std::wstring& program, const std::wstring& arguments, const Names& names,
                const std::wstring& shownName, DWORD& exitCode);

    // Judges an installer's exit code; a restart that it asks for is left to the product's package.
    bool HasSucceeded(DWORD exitCode, const Names& names);

    // All of these in turn, for a file of the disc.
    bool Run(const std::wstring& file, const std::wstring& arguments, const Names& names);

    InstallerConfig& m_config;
    InstallerPaths& m_paths;
    const LANGID m_language;
    const std::wstring m_displayName;
};
