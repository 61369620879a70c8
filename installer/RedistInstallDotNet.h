#pragma once

#include "appkit/Registry.h"
#include "installer/Processes.h"
#include "installer/RedistInstaller.h"

// The .NET 2.0 redistributable, on a switch of its own in the disc's configuration.
class RedistInstallDotNet2 : public RedistInstaller
{
public:
    using RedistInstaller::RedistInstaller;

    bool IsRequested() const override { return m_config.m_installsDotNet2Redist; }
    bool IsInstalled() override;
    bool PerformInstall(bool isSilent) override;
};

// The .NET Framework in the version that the disc's configuration names.
class RedistInstallDotNet : public RedistInstaller
{
public:
    RedistInstallDotNet(InstallerConfig& config, InstallerPaths& paths, LANGID language,
                        const std::wstring& displayName, bool is64BitSystem = IsWow64());

    bool IsRequested() const override { return m_config.m_installsDotNet; }
    bool IsInstalled() override;
    bool PerformInstall(bool isSilent) override;

private:
    enum class Version
    {
        Unknown,
        V20,
        V30,
        V35,
        V35SP1,
        V40Client,
        V40Full,
    };
    struct Package;

    // A 64-bit system has two variants of the early versions, each with its own installer.
    bool Wants32Bit() const { return !m_is64BitSystem || !m_config.m_isDotNet64Only; }
    bool Wants64Bit() const { return m_is64BitSystem && !m_config.m_isDotNet32Only; }
    bool IsInstalledInVariants(const std::wstring& key);
    bool RunVariants(const Package& package, bool isQuiet);
    RegistryKey OpenKey(const std::wstring& path) const;

    const bool m_is64BitSystem;
    Version m_version = Version::Unknown;
};
