#include "registration/modem/Packet.h"

#include "appkit/Text.h"
#include "registration/fields/TextEncodings.h"

#include <cstring>
#include <numeric>

namespace
{
constexpr std::size_t LengthStart = 2;

std::uint32_t Read32(std::string_view bytes)
{
    std::uint32_t number;
    std::memcpy(&number, bytes.data(), sizeof number);
    return SwapBytes32(number);
}
}

void Packet::Begin(char type)
{
    m_number = m_number % 100 + 1;
    m_bytes = { 1, 0, 0, 0, 0, 0, static_cast<char>(m_number), type };
}

void Packet::Finalize()
{
    const std::uint16_t checksum = SwapBytes16(Checksum(m_bytes.size()));
    m_bytes.append(reinterpret_cast<const char*>(&checksum), sizeof checksum);
    const std::uint32_t length = SwapBytes32(static_cast<std::uint32_t>(m_bytes.size() - HeaderSize));
    std::memcpy(&m_bytes[LengthStart], &length, sizeof length);
}

void Packet::SetBytes(std::string bytes)
{
    m_bytes = std::move(bytes);
    m_position = HeaderSize;
}

std::uint32_t Packet::GetLength() const
{
    return Read32(std::string_view(m_bytes).substr(LengthStart));
}

std::uint16_t Packet::GetStoredChecksum() const
{
    std::uint16_t checksum;
    std::memcpy(&checksum, &m_bytes[m_bytes.size() - ChecksumSize], sizeof checksum);
    return SwapBytes16(checksum);
}

std::uint16_t Packet::Checksum(std::size_t end) const
{
    return std::accumulate(m_bytes.begin() + LengthEnd, m_bytes.begin() + end, std::uint16_t(0),
                           [](std::uint16_t sum, char byte)
                           { return static_cast<std::uint16_t>(sum + static_cast<unsigned char>(byte)); });
}

bool Packet::Verify() const
{
    return m_bytes.size() >= HeaderSize + ChecksumSize && GetLength() == m_bytes.size() - HeaderSize &&
           GetStoredChecksum() == Checksum(m_bytes.size() - ChecksumSize);
}

std::optional<RemoteCommand> Packet::NextRecord()
{
    // The command's name and a length; then, counted by it, the tag of a field and a text.
    constexpr std::size_t HeadSize = 8;
    constexpr std::size_t TagSize = 4;

    std::string_view records = m_bytes;
    records.remove_suffix(ChecksumSize);
    records.remove_prefix(m_position);
    if (records.size() < HeadSize || records.size() - HeadSize < Read32(records.substr(TagSize)))
        return {};
    const std::string_view record = records.substr(HeadSize, Read32(records.substr(TagSize)));
    m_position += HeadSize + record.size();
    const std::string_view text = record.substr(std::min(record.size(), TagSize));
    return RemoteCommand{ FourCharCode(records), FourCharCode(record),
                          Widen(text.substr(0, text.find('\0')), CP_UTF8) };
}
