#pragma once

#include "VideoPlayer/VideoFile.h"
#include "VideoPlayer/src/VideoStream.h"

#include <optional>
#include <span>

// Takes the compressed frames out of a video file. Damage ends them as the end of the file does.
class VideoReader
{
public:
    // From the file's start. The file stays the caller's, to be closed after Stop.
    void StartFile(OpenFile* file);
    void Stop();

    // Good until the next call. The last frame of a file that is cut short is what is left of it.
    std::optional<std::span<const std::uint8_t>> ReadFrame();

    // When a frame is due, once ReadFrame has given one.
    std::uint32_t GetMilliseconds(std::uint32_t frameIndex) const;

private:
    struct Chunk
    {
        VideoChunkHeader m_header;

        bool Is(const char* tag) const;
        std::uint32_t GetPayloadSize() const { return m_header.m_size - sizeof m_header; }
    };

    std::optional<Chunk> ReadChunkHeader();
    bool ReadFileHeader();
    void FreeChunkBuffer();

    VideoStream m_stream;
    VideoFileHeader m_header = {};
    std::span<std::uint8_t> m_chunkBuffer; // empty once the frames have ended
};
