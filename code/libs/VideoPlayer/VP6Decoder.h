#pragma once

#include "Base/MemMgr.h"

#include <cstdint>
#include <span>

// A decoded picture, valid until the next frame is decoded: Y, and U and V of half its width and height.
struct VP6FrameInfo
{
    struct Plane
    {
        const std::uint8_t* m_pPixels;
        std::uint32_t m_width;
        std::uint32_t m_height;
        std::uint32_t m_stride;

        std::span<const std::uint8_t> GetRow(std::uint32_t y) const
        {
            return { m_pPixels + y * m_stride, m_width };
        }
    };

    Plane m_planes[3];

    bool IsEmpty() const { return m_planes[0].m_width == 0; }
};

// Decodes the simple profile of VP6, one video at a time, with the routines of VP6Dispatch. Main thread.
// It allocates only when the size of the picture changes.
class VP6Decoder
{
public:
    // With a black picture of that size, which may be 0: key frames bring their own. False, and no decoder,
    // when the heap has no room for it.
    static bool Create(std::uint32_t width, std::uint32_t height, MemHeapId heap);
    static void Destroy(); // nothing without a decoder

    // Frames come in order, from a key frame on. Any bytes are safe: what is missing at the end counts as
    // zeros, and a frame that cannot be decoded at all leaves the picture as it is. After a key frame too
    // large for the heap the picture is empty until the next.
    static void DecodeFrame(std::span<const std::uint8_t> frame);
    static void GetFrame(VP6FrameInfo* info);
};
