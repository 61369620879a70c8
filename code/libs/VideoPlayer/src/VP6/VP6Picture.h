#pragma once

#include <cstddef>
#include <cstdint>

// One plane of a frame buffer. Its border repeats the pixels at the edges, so that vectors may point there.
struct VP6Plane
{
    std::uint8_t* m_pOrigin; // the picture's first pixel
    int m_width;
    int m_height;
    int m_border;
    std::ptrdiff_t m_stride;

    std::uint8_t* At(int x, int y) const { return m_pOrigin + (y * m_stride + x); }

    // Beside these lines, and above or below them where they are the picture's first or last.
    void ExtendBorders(int firstLine, int lineCount) const;
};

// A frame buffer: Y, then U and V of half its width and height.
struct VP6Picture
{
    static constexpr std::size_t Alignment = 32;
    static std::size_t GetBufferSize(int width, int height);

    // Makes it black.
    void Init(std::uint8_t* buffer, int width, int height);

    std::uint8_t* m_pBuffer;
    VP6Plane m_planes[3];
};
