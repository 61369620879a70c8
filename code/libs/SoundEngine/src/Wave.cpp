/*
 * Decodes a WAV file, held in memory or read through callbacks, to 16-bit samples at its own rate.
 * Both ways of opening end in FinishOpen, which records the format and refuses what is out of
 * range. Read and Seek need an Open that returned true, as they rely on a frame count above 0.
 * Read hides the rewinding of a loop from its caller.
 */
#include "Wave.h"

using namespace AK::Internal;

namespace
{
constexpr std::uint32_t LowestRate = 1000;
constexpr std::uint32_t HighestRate = 384000;

ma_decoder_config GetDecoderSettings()
{
    ma_decoder_config settings = ma_decoder_config_init(ma_format_s16, 0, 0); // its own channels and rate
    settings.encodingFormat = ma_encoding_format_wav;
    settings.allocationCallbacks = g_mixerMemory;
    return settings;
}
}

Wave::~Wave()
{
    if (m_isOpen)
        ma_decoder_uninit(&m_decoder);
}

bool Wave::Open(std::span<const std::byte> file, bool loops)
{
    const ma_decoder_config settings = GetDecoderSettings();
    // The decoder reads these bytes in place, so they must outlive it.
    return FinishOpen(ma_decoder_init_memory(file.data(), file.size(), &settings, &m_decoder), loops);
}

bool Wave::Open(ma_decoder_read_proc read, ma_decoder_seek_proc seek, void* userData, bool loops)
{
    const ma_decoder_config settings = GetDecoderSettings();
    return FinishOpen(ma_decoder_init(read, seek, userData, &settings, &m_decoder), loops);
}

bool Wave::FinishOpen(ma_result result, bool loops)
{
    // Kept even when a check below fails, so that the destructor still releases the decoder.
    m_isOpen = result == MA_SUCCESS;
    m_loops = loops;
    ma_uint64 frameCount = 0;
    if (!m_isOpen || ma_decoder_get_length_in_pcm_frames(&m_decoder, &frameCount) != MA_SUCCESS)
        return false;
    m_format = { m_decoder.outputChannels, m_decoder.outputSampleRate, frameCount };
    return frameCount > 0 && m_format.m_channels <= 2 && m_format.m_rate >= LowestRate &&
           m_format.m_rate <= HighestRate;
}

std::uint32_t Wave::Read(std::int16_t* samples, std::uint32_t frameCount)
{
    std::uint32_t done = 0;
    // A loop of 100 frames asked for 250 reads 100, rewinds, reads 100, rewinds and reads 50. If
    // nothing comes right after a rewind it gives up, as it would otherwise spin for ever.
    for (bool justRewound = false; done < frameCount;)
    {
        ma_uint64 read = 0;
        ma_decoder_read_pcm_frames(&m_decoder, samples + done * m_format.m_channels, frameCount - done,
                                   &read);
        done += static_cast<std::uint32_t>(read);
        if (read == 0 && (!m_loops || justRewound || !Seek(0)))
            break;
        justRewound = read == 0;
    }
    return done;
}

bool Wave::Seek(std::uint64_t frame)
{
    // In a loop of 100 frames, frame 250 becomes 50; without looping, frame 100 is already
    // refused.
    if (m_loops)
        frame %= m_format.m_frameCount;
    return frame < m_format.m_frameCount && ma_decoder_seek_to_pcm_frame(&m_decoder, frame) == MA_SUCCESS;
}
