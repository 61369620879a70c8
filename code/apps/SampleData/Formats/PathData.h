#pragma once

#include "SampleData/Formats/LevelData.h"

#include <algorithm>
#include <vector>

// The keys of a "Path" through these points, which bends smoothly at each.
inline void DescribePath(LevelData::Node& node, const std::vector<Vec3>& points, float stepInterval = 1)
{
    node.Set("StepInterval", stepInterval);
    const int last = static_cast<int>(points.size()) - 1;
    for (int i = 0; i <= last; ++i)
    {
        const Vec3 tangent = (points[std::min(i + 1, last)] - points[std::max(i - 1, 0)]) * 0.5f;
        node.Set(NameKey::MakeIndexed("Position", i), points[i])
            .Set(NameKey::MakeIndexed("InTangent", i), tangent)
            .Set(NameKey::MakeIndexed("OutTangent", i), tangent);
    }
}

inline void DescribePause(LevelData::Node& node, int index, float seconds)
{
    node.Set(NameKey::MakeIndexed("Type", index), "Pause")
        .Set(NameKey::MakeIndexed("PauseDuration", index), seconds);
}

// The keys of a "Bezier" or a "CubicBezier" whose handles lie that far before and behind each point.
inline void DescribeBezier(LevelData::Node& node, const std::vector<Vec3>& points, const Vec3& handle)
{
    for (int i = 0; i < std::ssize(points); ++i)
        node.Set(NameKey::MakeIndexed("Position", i), points[i])
            .Set(NameKey::MakeIndexed("InControl", i), points[i] - handle)
            .Set(NameKey::MakeIndexed("OutControl", i), points[i] + handle);
}
