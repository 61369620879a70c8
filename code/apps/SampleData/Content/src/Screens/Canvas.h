#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ScreenWriter.h"

#include <functional>
#include <vector>

struct Paint
{
    Vec3 m_colour; // red, green and blue, from 0 to 1
    float m_opacity = 1;
};

// A picture that is painted in layers, with smooth edges. Places are those of a screen: (0, 0) lies in the
// middle, and y runs upwards.
class Canvas
{
public:
    // Of so many texels, for that many units. Clear at first.
    Canvas(int width, int height, ScreenPoint size);

    void Wash(const std::function<Paint(ScreenPoint)>& paint);
    void Wash(ScreenPoint lowerLeft, ScreenPoint upperRight, const std::function<Paint(ScreenPoint)>& paint);
    // With round ends, from one radius to another.
    void Stroke(ScreenPoint from, ScreenPoint to, float fromRadius, float toRadius, const Paint& paint);
    void Dot(ScreenPoint place, float radius, const Paint& paint)
    {
        Stroke(place, place, radius, radius, paint);
    }
    void Polygon(const std::vector<ScreenPoint>& corners, const Paint& paint);

    // How much of a texel is covered whose middle lies so far inside an edge.
    float GetCoverage(float depth) const;
    Picture ToPicture() const;

private:
    int m_width;
    int m_height;
    ScreenPoint m_size;
    std::vector<Paint> m_texels;
};
