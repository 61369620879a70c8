/*
 * Paints soft-edged shapes in layers into an array of texels and packs the result into a picture.
 * All painting goes through the Wash that takes a box: it asks a function for the paint at the
 * middle of a texel and lays it over what is there, so later calls cover earlier ones. Stroke and
 * Polygon hand it functions that turn the distance to an edge into opacity.
 */
#include "Canvas.h"

#include <algorithm>
#include <cmath>

namespace
{
struct Nearest
{
    float m_share; // of the way along the line
    float m_distance;
};

Nearest FindNearest(ScreenPoint point, ScreenPoint from, ScreenPoint to)
{
    const float x = to.x - from.x;
    const float y = to.y - from.y;
    const float along = (point.x - from.x) * x + (point.y - from.y) * y;
    // A line without length gives along = 0, so the share stays 0 and nothing is divided by 0. Dot
    // relies on this.
    const float share = along > 0 ? std::min(along / (x * x + y * y), 1.0f) : 0;
    const float offX = point.x - from.x - share * x;
    const float offY = point.y - from.y - share * y;
    return { share, std::sqrt(offX * offX + offY * offY) };
}
}

Canvas::Canvas(int width, int height, ScreenPoint size)
    : m_width(width), m_height(height), m_size(size), m_texels(width * height, { { 1, 1, 1 }, 0 })
{
}

void Canvas::Wash(const std::function<Paint(ScreenPoint)>& paint)
{
    Wash({ -m_size.x, -m_size.y }, m_size, paint);
}

void Canvas::Wash(ScreenPoint lowerLeft, ScreenPoint upperRight,
                  const std::function<Paint(ScreenPoint)>& paint)
{
    const auto getColumn = [this](float x) { return static_cast<int>((0.5f + x / m_size.x) * m_width); };
    const auto getRow = [this](float y) { return static_cast<int>((0.5f - y / m_size.y) * m_height); };
    // One texel more on each side keeps the soft edge. With 64 texels for 4 units, x = 1 gives
    // column 48, and painting goes on to 49.
    const int firstColumn = std::max(getColumn(lowerLeft.x) - 1, 0);
    const int lastColumn = std::min(getColumn(upperRight.x) + 1, m_width - 1);
    const int lastRow = std::min(getRow(lowerLeft.y) + 1, m_height - 1);
    for (int row = std::max(getRow(upperRight.y) - 1, 0); row <= lastRow; ++row)
        for (int column = firstColumn; column <= lastColumn; ++column)
        {
            const Paint over = paint({ ((column + 0.5f) / m_width - 0.5f) * m_size.x,
                                       (0.5f - (row + 0.5f) / m_height) * m_size.y });
            // Without this, clear paint on a clear texel would divide 0 by 0 below.
            if (over.m_opacity <= 0)
                continue;
            Paint& texel = m_texels[row * m_width + column];
            texel.m_opacity += over.m_opacity * (1 - texel.m_opacity);
            // Weighs the new colour by its part in the raised opacity: 0.5 over 0.5 makes 0.75, so
            // it counts 2/3. On a clear texel it counts fully.
            texel.m_colour =
                texel.m_colour + (over.m_colour - texel.m_colour) * (over.m_opacity / texel.m_opacity);
        }
}

void Canvas::Stroke(ScreenPoint from, ScreenPoint to, float fromRadius, float toRadius, const Paint& paint)
{
    const float reach = std::max(fromRadius, toRadius);
    Wash({ std::min(from.x, to.x) - reach, std::min(from.y, to.y) - reach },
         { std::max(from.x, to.x) + reach, std::max(from.y, to.y) + reach },
         [&](ScreenPoint point)
         {
             const Nearest nearest = FindNearest(point, from, to);
             const float radius = std::lerp(fromRadius, toRadius, nearest.m_share);
             return Paint{ paint.m_colour, paint.m_opacity * GetCoverage(radius - nearest.m_distance) };
         });
}

void Canvas::Polygon(const std::vector<ScreenPoint>& corners, const Paint& paint)
{
    // Needs at least one corner: minmax and back() have no answer for an empty list.
    const auto [left, right] = std::ranges::minmax(corners, {}, &ScreenPoint::x);
    const auto [bottom, top] = std::ranges::minmax(corners, {}, &ScreenPoint::y);
    Wash({ left.x, bottom.y }, { right.x, top.y },
         [&](ScreenPoint point)
         {
             float distance = m_size.x;
             bool isInside = false;
             ScreenPoint from = corners.back();
             for (const ScreenPoint to : corners)
             {
                 distance = std::min(distance, FindNearest(point, from, to).m_distance);
                 // A side that crosses the point's height to its right flips the answer, so an odd
                 // count means inside. Level sides fail the first test and aren't divided by 0.
                 isInside ^= (from.y > point.y) != (to.y > point.y) &&
                             point.x < std::lerp(from.x, to.x, (point.y - from.y) / (to.y - from.y));
                 from = to;
             }
             return Paint{ paint.m_colour, paint.m_opacity * GetCoverage(isInside ? distance : -distance) };
         });
}

float Canvas::GetCoverage(float depth) const
{
    // An edge through the middle gives 0.5, half a texel inside gives 1. The scale is that of the
    // width, so texels should be square.
    return std::clamp(0.5f + depth * m_width / m_size.x, 0.0f, 1.0f);
}

Picture Canvas::ToPicture() const
{
    const auto toByte = [](float value)
    { return static_cast<std::uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return Picture(m_width, m_height,
                   [&](int x, int y)
                   {
                       const auto& [colour, opacity] = m_texels[y * m_width + x];
                       return toByte(opacity) << 24 | toByte(colour.x) << 16 | toByte(colour.y) << 8 |
                              toByte(colour.z);
                   });
}
