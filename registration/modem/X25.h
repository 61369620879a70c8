#pragma once

#include "registration/modem/CommDevice.h"

// From some places the modem reaches an access point of the SITA network, not the registration service. This
// logs on there and calls the service through the network.
class X25
{
public:
    explicit X25(CommDevice& device) : m_device(device) {}

    // False when an expected answer does not come.
    bool LogOn();

private:
    void Send(int part, char trailingCharacter = '\r', bool isSecret = false);
    bool WaitFor(int part, int timeoutHundredths = 300);

    CommDevice& m_device;
};
