#pragma once

#include "registration/fields/FourCharCode.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What the registration service tells the wizard to do.
struct RemoteCommand
{
    FourCharCode m_command;
    FourCharCode m_tag;
    std::wstring m_text;
};

// A packet of a registration by modem, high bytes first:
//
//     1 | 0 | length : u32 | number : u8 | type : u8 | payload | checksum : u16
//
// The length is that of payload and checksum. The checksum is the sum of all bytes from the number on.
class Packet
{
public:
    static constexpr char Data = 'D';
    static constexpr char Ack = 'Y';
    static constexpr char Nak = 'N';

    static constexpr std::size_t LengthEnd = 6;
    static constexpr std::size_t HeaderSize = 8;
    static constexpr std::size_t ChecksumSize = 2;

    explicit Packet(char type = Data) { Begin(type); }

    // Starts anew. The packets that are begun on one object are numbered from 1 to 100, over and over.
    void Begin(char type = Data);
    void Write(std::string_view payload) { m_bytes += payload; }

    // Sets length and checksum: the packet can be sent.
    void Finalize();
    const std::string& GetBytes() const { return m_bytes; }

    // Takes a packet as it came over the line, at least up to the end of its length.
    void SetBytes(std::string bytes);
    std::uint32_t GetLength() const;

    // Whether it came complete and undamaged. Nothing below is asked of a packet before that is known.
    bool Verify() const;
    char GetType() const { return m_bytes[HeaderSize - 1]; }
    std::uint16_t GetStoredChecksum() const;

    // The commands of a reply, one after the other; nothing when no complete one is left.
    std::optional<RemoteCommand> NextRecord();

private:
    std::uint16_t Checksum(std::size_t end) const;

    std::string m_bytes;
    std::size_t m_position = HeaderSize; // of the next record
    int m_number = 0;
};
