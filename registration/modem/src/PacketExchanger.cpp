#include "registration/modem/PacketExchanger.h"

#include "appkit/Text.h"

#include <utility>

namespace
{
constexpr int MaxAttempts = 6;

// No reply is that long. The length may be anything on a bad line.
constexpr std::uint32_t MaxLength = 0x100000;
}

bool PacketExchanger::Start()
{
    for (int attempt = 0; attempt < 3; ++attempt)
    {
        Packet packet;
        if (!ReceivePacket(packet, false, Packet::ChecksumSize))
            return false;
        m_device.Log(L"Received potential start nak Packet");
        if (packet.Verify() && packet.GetType() == Packet::Nak)
            return true;
    }
    return false;
}

bool PacketExchanger::SendPacket(const Packet& packet)
{
    for (int attempt = 1;; ++attempt)
    {
        m_device.Log(Format(L"Sending %zu byte packet", packet.GetBytes().size()));
        m_device.DiscardInput(10, 0);
        if (m_device.CheckAborted()) // the user has cancelled by now: nothing more of his goes out
            return false;
        m_device.Write(packet.GetBytes());
        Packet reply;
        // After the last attempt no answer is waited for.
        if (attempt == MaxAttempts || !ReceivePacket(reply, false))
            return false;
        if (reply.Verify() && reply.GetType() == Packet::Ack)
            return true;
    }
}

bool PacketExchanger::ReceivePacket(Packet& packet, bool acknowledge, std::uint32_t expectedLength)
{
    for (int attempt = 0; attempt < MaxAttempts; ++attempt)
    {
        const bool hasCome = ReadPacket(packet, expectedLength);
        // A packet that is there by then counts: what the service has done is not undone by a cancel.
        if (m_device.HasAborted() && !(hasCome && packet.Verify()))
            return false;
        if (!hasCome)
        {
            if (acknowledge)
                Answer(Packet::Nak);
        }
        else if (!acknowledge)
            return true;
        else if (packet.Verify())
        {
            Answer(Packet::Ack);
            if (!IsDuplicate(packet))
                return true;
            m_device.Log(L"PacketExchanger - Dup Packet Received");
        }
        else
        {
            m_device.Log(L"Invalid Packet");
            DelayTenths(1);
            m_device.DiscardInput(2, 0);
            Answer(Packet::Nak);
        }
    }
    return false;
}

// False when nothing came that looks like a packet.
bool PacketExchanger::ReadPacket(Packet& packet, std::uint32_t expectedLength)
{
    std::string bytes(Packet::LengthEnd, '\0');
    const int count = m_device.ReadAtLeast(bytes.data(), Packet::LengthEnd, 100);
    if (count == CommDevice::Aborted)
        return false;
    if (count < 0 || !bytes.starts_with(std::string_view("\1\0", 2)))
    {
        DelayTenths(10);
        m_device.DiscardInput(50, 1000);
        m_device.Log(Format(L"In ReceivePacket only got %d", count));
        return false;
    }
    m_device.Log(L"Got the 6 ");
    packet.SetBytes(bytes);
    const std::uint32_t length = packet.GetLength();
    m_device.Log(Format(L"Need %u more", length + 2)); // with number and type
    if (length < Packet::ChecksumSize || length > MaxLength || (expectedLength && length != expectedLength))
    {
        DelayTenths(5);
        m_device.DiscardInput(10, 1000);
        m_device.Log(L"Packet len mismatch");
        return true;
    }
    const int rest = static_cast<int>(length + Packet::HeaderSize - Packet::LengthEnd);
    bytes.resize(Packet::LengthEnd + rest);
    if (m_device.ReadExact(bytes.data() + Packet::LengthEnd, rest, 40) < rest)
        m_device.Log(L"Wrong Number Read");
    m_device.Log(L"Got them");
    packet.SetBytes(std::move(bytes));
    return true;
}

void PacketExchanger::Answer(char type)
{
    Packet packet(type);
    packet.Finalize();
    m_device.Write(packet.GetBytes());
    m_device.Log(type == Packet::Ack ? L"Sent Ack" : L"Sent Nak");
}

// A packet that was acknowledged may come again, when the acknowledgement got lost.
bool PacketExchanger::IsDuplicate(const Packet& packet)
{
    const std::pair current(packet.GetLength(), packet.GetStoredChecksum());
    return std::exchange(m_lastAccepted, current) == current;
}
