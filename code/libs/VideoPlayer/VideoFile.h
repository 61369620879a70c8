#pragma once

#include <cstddef>
#include <cstdint>

// A video file is a sequence of chunks: one with a VideoFileHeader, then one for each frame. Others are
// skipped, those of an alpha channel too. Pictures are stored with their bottom row first.
struct VideoChunkHeader
{
    char m_tag[4];
    std::uint32_t m_size; // these 8 bytes included
};
static_assert(sizeof(VideoChunkHeader) == 8);

inline constexpr char VideoHeaderTag[] = "MVhd";
inline constexpr char VideoFrameTag[] = "MV0"; // with any fourth character

struct VideoFileHeader
{
    static constexpr std::uint32_t RateSeconds = 10'000;

    std::uint32_t m_unused0;
    std::int16_t m_width;
    std::int16_t m_height;
    std::uint32_t m_unused1;
    std::uint32_t m_largestChunk; // 0: not given
    std::uint32_t m_frameRate;    // frames in RateSeconds
    std::uint32_t m_unused2;
};
static_assert(sizeof(VideoFileHeader) == 24);
static_assert(offsetof(VideoFileHeader, m_width) == 4);
static_assert(offsetof(VideoFileHeader, m_largestChunk) == 12);
static_assert(offsetof(VideoFileHeader, m_frameRate) == 16);
