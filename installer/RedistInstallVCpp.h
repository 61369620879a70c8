#pragma once

#include "installer/Processes.h"
#include "installer/RedistInstaller.h"
#include "installer/VCRedistCultureMap.h"

// The VC++ runtime in the user's language: that of VC++ 2005, or what the disc's culture map names.
class RedistInstallVCpp : public RedistInstaller
{
public:
    // Reads the culture map when the disc asks for it.
    RedistInstallVCpp(InstallerConfig& config, InstallerPaths& paths, LANGID language,
                      const std::wstring& displayName, bool is64BitSystem = IsWow64());

    bool IsRequested() const override { return m_config.m_installsVC8Redist || m_config.m_installsVCRedist; }
    bool IsInstalled() override;
    bool PerformInstall(bool isSilent) override;

private:
    bool LoadCultureMap();
    bool HasDefaults();
    const VCRedistRecord& PackageOf(const VCRedistCultureMap::Table& packages) const;
    bool RunPackage(const VCRedistRecord& package, bool is64Bit, bool isQuiet);

    const bool m_is64BitSystem;
    int m_languageIndex;
    bool m_isLoaded = false;
    VCRedistCultureMap m_map;
};
