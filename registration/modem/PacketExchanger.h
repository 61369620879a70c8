#pragma once

#include "registration/modem/CommDevice.h"
#include "registration/modem/Packet.h"

#include <utility>

// Exchanges packets with the registration service, which begins. Every data packet is answered, and sent
// again as long as it does not arrive undamaged. False: the service makes no sense, or the device has
// aborted.
class PacketExchanger
{
public:
    explicit PacketExchanger(CommDevice& device) : m_device(device) {}

    // Waits until the service is ready.
    bool Start();

    bool SendPacket(const Packet& packet);

    // With `acknowledge` the service hears how the packet has arrived, and only a sound and new one is
    // returned. Else it is returned as it came. Packets of another length than the expected one (0: any) are
    // damaged.
    bool ReceivePacket(Packet& packet, bool acknowledge = true, std::uint32_t expectedLength = 0);

private:
    bool ReadPacket(Packet& packet, std::uint32_t expectedLength);
    void Answer(char type);
    bool IsDuplicate(const Packet& packet);

    CommDevice& m_device;
    std::pair<std::uint32_t, std::uint16_t> m_lastAccepted; // length and checksum
};
