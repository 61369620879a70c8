#pragma once

#include "installer/RedistInstaller.h"

class RedistInstallPhysX : public RedistInstaller
{
public:
    using RedistInstaller::RedistInstaller;

    bool IsRequested() const override { return m_config.m_installsPhysX; }
    bool IsInstalled() override;

    // Only what is there afterwards counts, not the installer's exit code.
    bool PerformInstall(bool isSilent) override;
};
