/*
 * Walks through the chunks of a video file and hands out the payloads of those with the frame tag,
 * passing over the others. StartFile reads as far as the file's header and then allocates the
 * chunk buffer. An empty buffer stands for the end, whether the file was refused, damaged or
 * finished.
 */
#include "VideoPlayer/src/VideoReader.h"

#include "Base/FileMgr.h"
#include "Base/MemMgr.h"

#include <cstring>

namespace
{
std::size_t GetChunkBufferSize(std::uint32_t largestChunk, std::int64_t fileSize)
{
    // A figure that cannot be true must not use up the heap.
    constexpr std::uint32_t LargestBelievable = 16 << 20;
    if (largestChunk == 0 || largestChunk > fileSize || largestChunk > LargestBelievable)
        return 3 << 20;
    // A tenth is added and the sum rounded up to a multiple of 64: 100000 gives 110016.
    return (largestChunk + largestChunk / 10 + 63) & ~63u;
}
}

void VideoReader::StartFile(OpenFile* file)
{
    Stop();
    const std::int64_t fileSize = file->m_pOwner->GetSize(file);
    m_stream.StartStreaming(file);
    // A rate of 0 is refused because GetMilliseconds divides by it.
    if (!ReadFileHeader() || m_header.m_frameRate == 0)
    {
        LogHook("VideoPlayer: Unable to read file %s\n", file->m_path);
        return;
    }
    const std::size_t size = GetChunkBufferSize(m_header.m_largestChunk, fileSize);
    m_chunkBuffer = {
        static_cast<std::uint8_t*>(MemMgr::Alloc(16, size, "VideoPlayer:ChunkBuffer", HEAP_MAIN)), size
    };
}

void VideoReader::Stop()
{
    m_stream.Stop();
    FreeChunkBuffer();
}

std::optional<std::span<const std::uint8_t>> VideoReader::ReadFrame()
{
    while (!m_chunkBuffer.empty())
    {
        const std::optional<Chunk> chunk = ReadChunkHeader();
        // A chunk that would overrun the buffer ends the video, since freeing the buffer also ends
        // the loop.
        if (!chunk || chunk->GetPayloadSize() > m_chunkBuffer.size())
            FreeChunkBuffer();
        else if (chunk->Is(VideoFrameTag))
            return m_chunkBuffer.first(m_stream.ReadBytes(m_chunkBuffer.data(), chunk->GetPayloadSize()));
        else
            m_stream.SkipBytes(chunk->GetPayloadSize());
    }
    return {};
}

std::uint32_t VideoReader::GetMilliseconds(std::uint32_t frameIndex) const
{
    // Worked out from the index each time, so rounding does not add up: at 30 frames a second,
    // frames 1, 2 and 3 are due at 33, 66 and 100.
    return static_cast<std::uint32_t>(1000ull * VideoFileHeader::RateSeconds * frameIndex /
                                      m_header.m_frameRate);
}

bool VideoReader::Chunk::Is(const char* tag) const
{
    return memcmp(m_header.m_tag, tag, strlen(tag)) == 0;
}

std::optional<VideoReader::Chunk> VideoReader::ReadChunkHeader()
{
    VideoChunkHeader header;
    // The size counts the header itself; a smaller one would make GetPayloadSize wrap round to a
    // huge number.
    if (m_stream.ReadBytes(&header, sizeof header) < sizeof header || header.m_size < sizeof header)
        return {};
    return Chunk{ header };
}

bool VideoReader::ReadFileHeader()
{
    while (const std::optional<Chunk> chunk = ReadChunkHeader())
    {
        if (chunk->Is(VideoHeaderTag))
            return m_stream.ReadBytes(&m_header, sizeof m_header) == sizeof m_header;
        m_stream.SkipBytes(chunk->GetPayloadSize());
    }
    return false;
}

void VideoReader::FreeChunkBuffer()
{
    if (!m_chunkBuffer.empty())
        MemMgr::Free(m_chunkBuffer.data(), HEAP_MAIN);
    m_chunkBuffer = {};
}
