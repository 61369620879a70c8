#pragma once

// One piece of system software that the game needs. The setup program asks in this order.
class IRedistInstallInterface
{
public:
    virtual ~IRedistInstallInterface() = default;

    virtual bool IsRequested() const = 0; // by the disc's configuration
    virtual bool IsInstalled() = 0;

    // Runs the installer on the disc and waits for it. False ends the setup; the user has been told why.
    virtual bool PerformInstall(bool isSilent) = 0;
};
