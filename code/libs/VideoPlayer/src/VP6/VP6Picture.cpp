/*
 * Lays out the three planes of a frame in one buffer and fills their borders. Init splits the
 * caller's buffer, which must have the size GetBufferSize gives, and does not take ownership of
 * it. ExtendBorders can then be called for a band of lines at a time, once their pixels are final.
 */
#include "VideoPlayer/src/VP6/VP6Picture.h"

#include <cstring>

namespace
{
constexpr int LumaBorder = 48;
constexpr int BlackLuma = 16;
constexpr int GreyChroma = 128;
}

void VP6Plane::ExtendBorders(int firstLine, int lineCount) const
{
    for (int y = firstLine; y < firstLine + lineCount; ++y)
    {
        memset(At(-m_border, y), *At(0, y), m_border);
        memset(At(m_width, y), *At(m_width - 1, y), m_border);
    }

    // Copies whole lines with their side borders, which also fills the corners. The sides must
    // therefore be extended first.
    const auto repeatLine = [this](int line, int direction)
    {
        for (int distance = 1; distance <= m_border; ++distance)
            memcpy(At(-m_border, line + distance * direction), At(-m_border, line), m_stride);
    };
    if (firstLine == 0)
        repeatLine(0, -1);
    if (firstLine + lineCount == m_height)
        repeatLine(m_height - 1, 1);
}

std::size_t VP6Picture::GetBufferSize(int width, int height)
{
    // The two chroma planes, with half the border as well, add half the luma size: 640 x 480 takes
    // 736 x 576 x 3 / 2 = 635904 bytes.
    return std::size_t(width + 2 * LumaBorder) * (height + 2 * LumaBorder) * 3 / 2;
}

void VP6Picture::Init(std::uint8_t* buffer, int width, int height)
{
    m_pBuffer = buffer;
    for (VP6Plane& plane : m_planes)
    {
        const bool isLuma = &plane == m_planes;
        const int divisor = isLuma ? 1 : 2;
        plane.m_width = width / divisor;
        plane.m_height = height / divisor;
        plane.m_border = LumaBorder / divisor;
        plane.m_stride = plane.m_width + 2 * plane.m_border;
        // Skips the border's lines and then its left columns: a width of 640 has a stride of 736
        // and its origin at 48 x 737 = 35376.
        plane.m_pOrigin = buffer + plane.m_border * (plane.m_stride + 1);

        const std::size_t size = plane.m_stride * (plane.m_height + 2 * plane.m_border);
        memset(buffer, isLuma ? BlackLuma : GreyChroma, size);
        buffer += size;
    }
}
