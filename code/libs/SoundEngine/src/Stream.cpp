/*
 * Carries one sound from its file into a ring of decoded samples, from which a voice takes them.
 * Fill opens the file and its decoder the first time and tops up the ring after that. The decoder
 * pulls its bytes back through ReadBytes and SeekBytes, which serve them from one cached block of
 * the file. The filling and the taking side meet in the ring and in m_state, which turns to
 * Flowing or Complete after the ring and the format exist, so a reader must look at the state
 * before it calls Take.
 */
#include "Stream.h"

#include "Monitor.h"

#include <algorithm>
#include <cstring>

using namespace AK::Internal;

Stream::Stream(const BankSound& sound, AkTimeMs start)
    : m_sound(sound.m_id), m_flags(sound.m_flags), m_start(start)
{
}

Stream::~Stream()
{
    // Without a successful init m_ring holds nothing that could be released.
    if (m_hasRing)
        ma_pcm_rb_uninit(&m_ring);
}

void Stream::Fill()
{
    if (m_state == State::Opening)
    {
        if (!Open())
        {
            ReportError(AK_Fail, AK_INVALID_GAME_OBJECT, "Stream %u is missing or damaged", m_sound);
            m_state = State::Failed;
            return;
        }
        // A start past the end of a sound that does not loop leaves an empty ring and a complete
        // stream, so the voice runs out instead of failing.
        if (m_start > 0 && !m_wave.Seek(GetFormat().ToFrames(m_start)))
        {
            m_state = State::Complete;
            return;
        }
    }
    else if (m_state != State::Flowing)
        return;
    // Set after the ring is filled, so whoever sees Flowing finds the first samples there, and
    // whoever sees Complete finds the last ones.
    m_state = FillRing() ? State::Flowing : State::Complete;
}

bool Stream::Open()
{
    const AkFileSystemFlags flags = { .m_codec = AKCODECID_PCM,
                                      .m_isLanguageSpecific = (m_flags & SOUND_LANGUAGE_SPECIFIC) != 0,
                                      .m_isAutomaticStream = true };
    if (m_file.Open(m_sound, flags) != AK_Success)
        return false;
    try
    {
        // A file smaller than its granularity needs no more than its own size. An empty one gives
        // an empty buffer, but then ReadBytes never enters its loop and does not divide by that
        // size.
        m_granule.resize(std::min(m_file.GetGranularity(), m_file.GetSize()));
    }
    catch (const std::bad_alloc&)
    {
        return false;
    }

    const auto read = [](ma_decoder* decoder, void* out, std::size_t count, std::size_t* countOut)
    {
        *countOut = static_cast<Stream*>(decoder->pUserData)->ReadBytes(static_cast<std::byte*>(out), count);
        return *countOut > 0 ? MA_SUCCESS : MA_AT_END;
    };
    const auto seek = [](ma_decoder* decoder, ma_int64 offset, ma_seek_origin origin) {
        return static_cast<Stream*>(decoder->pUserData)->SeekBytes(offset, origin) ? MA_SUCCESS : MA_BAD_SEEK;
    };
    if (!m_wave.Open(read, seek, this, m_flags & SOUND_LOOPS))
        return false;

    m_hasRing = ma_pcm_rb_init(ma_format_s16, GetFormat().m_channels, GetFormat().m_rate, nullptr,
                               &g_mixerMemory, &m_ring) == MA_SUCCESS;
    return m_hasRing;
}

bool Stream::FillRing()
{
    // The free part may wrap round the ring's end.
    for (int piece = 0; piece < 2; ++piece)
    {
        // Asks for a whole second and gets the free run up to the ring's end or the read position.
        // With 48000 frames, writing at 40000 and reading at 10000, the first piece is 8000 frames
        // and the second 10000. A full ring gives 0, which does not count as the end.
        ma_uint32 room = GetFormat().m_rate;
        void* samples = nullptr;
        ma_pcm_rb_acquire_write(&m_ring, &room, &samples);
        const std::uint32_t read = m_wave.Read(static_cast<std::int16_t*>(samples), room);
        ma_pcm_rb_commit_write(&m_ring, read);
        if (read < room)
            return false;
    }
    return true;
}

std::uint32_t Stream::Take(std::int16_t* samples, std::uint32_t frameCount)
{
    const std::uint32_t channels = GetFormat().m_channels;
    std::uint32_t done = 0;
    while (done < frameCount)
    {
        ma_uint32 count = frameCount - done;
        void* piece = nullptr;
        if (ma_pcm_rb_acquire_read(&m_ring, &count, &piece) != MA_SUCCESS || count == 0)
            break;
        memcpy(samples + done * channels, piece, count * channels * sizeof *samples);
        ma_pcm_rb_commit_read(&m_ring, count);
        done += count;
    }
    return done;
}

std::size_t Stream::ReadBytes(std::byte* out, std::size_t count)
{
    std::size_t done = 0;
    while (done < count && m_filePosition < m_file.GetSize())
    {
        // The first comparison keeps the unsigned subtraction from wrapping after a seek
        // backwards. The size starts at 0, so the first read loads a block.
        if (m_filePosition < m_granuleStart || m_filePosition - m_granuleStart >= m_granuleSize)
        {
            const auto granularity = static_cast<std::uint32_t>(m_granule.size());
            // Rounds down to a block boundary: with blocks of 32768, position 70000 loads from
            // 65536, and in a file of 80000 bytes the block is 14464 long.
            m_granuleStart = m_filePosition - m_filePosition % granularity;
            m_granuleSize = std::min(granularity, m_file.GetSize() - m_granuleStart);
            if (!m_file.Read(m_granuleStart, m_granule.data(), m_granuleSize))
            {
                // The buffer may be partly overwritten, so it no longer counts as holding any
                // block.
                m_granuleSize = 0;
                break;
            }
        }
        const std::uint32_t offset = m_filePosition - m_granuleStart;
        const std::size_t piece = std::min<std::size_t>(count - done, m_granuleSize - offset);
        memcpy(out + done, &m_granule[offset], piece);
        done += piece;
        m_filePosition += static_cast<std::uint32_t>(piece);
    }
    return done;
}

bool Stream::SeekBytes(std::int64_t offset, ma_seek_origin origin)
{
    if (origin == ma_seek_origin_current)
        offset += m_filePosition;
    else if (origin == ma_seek_origin_end)
        offset += m_file.GetSize();
    // The end itself is a valid position; a read from there gives 0 bytes.
    if (offset < 0 || offset > m_file.GetSize())
        return false;
    m_filePosition = static_cast<std::uint32_t>(offset);
    return true;
}
