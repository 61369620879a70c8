#pragma once

#include "VideoPlayer/VP6Decoder.h"

#include <zlib.h>

// The CRC-32 of the decoder's picture: its three planes, without their borders.
inline std::uint32_t GetFrameChecksum(std::uint32_t checksum = 0)
{
    VP6FrameInfo frame;
    VP6Decoder::GetFrame(&frame);
    for (const VP6FrameInfo::Plane& plane : frame.m_planes)
        for (std::uint32_t y = 0; y < plane.m_height; ++y)
            checksum = crc32(checksum, plane.GetRow(y).data(), plane.m_width);
    return checksum;
}
