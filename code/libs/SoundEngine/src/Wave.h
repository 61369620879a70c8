#pragma once

#include "Memory.h"

#include <span>

namespace AK::Internal
{
struct WaveFormat
{
    std::uint32_t m_channels;
    std::uint32_t m_rate;
    std::uint64_t m_frameCount;

    std::uint64_t ToFrames(std::uint64_t milliseconds) const { return milliseconds * m_rate / 1000; }
};

// Decodes a WAV file to 16-bit samples.
class Wave
{
public:
    Wave() = default;
    Wave(const Wave&) = delete;
    Wave& operator=(const Wave&) = delete;
    ~Wave();

    // Once. False for what is no mono or stereo WAV file with samples in it.
    bool Open(std::span<const std::byte> file, bool loops);
    bool Open(ma_decoder_read_proc read, ma_decoder_seek_proc seek, void* userData, bool loops);

    const WaveFormat& GetFormat() const { return m_format; }

    // Fewer frames than asked only at the end, which a loop never reaches.
    std::uint32_t Read(std::int16_t* samples, std::uint32_t frameCount);
    bool Seek(std::uint64_t frame); // false past the end

private:
    bool FinishOpen(ma_result result, bool loops);

    ma_decoder m_decoder;
    WaveFormat m_format = {};
    bool m_isOpen = false;
    bool m_loops = false;
};
}
