#pragma once

#include "Base/Math.h"
#include "Base/Ptr32.h"

#include <cstdint>

// The paths that particles can follow. They belong to whoever hands them to an effect, and must outlive it.
// Lengths add up: each is the distance from the start of the path to the end of its own piece.

struct PfxBezierSegment
{
    Vec3 m_start; // the next record's is this one's end
    float m_length;
    Vec3 m_control1;
    float m_unused1;
    Vec3 m_control2;
    float m_unused2;
};
static_assert(sizeof(PfxBezierSegment) == 48);

// In the effect's space, with z the other way round: these are the last words of a front-end spline.
struct PfxBezierPath
{
    float m_totalLength;
    std::int32_t m_pointCount; // four for each segment
    Ptr32<const PfxBezierSegment> m_pSegments;
};
static_assert(sizeof(PfxBezierPath) == 12);

struct PfxSplineKey
{
    Vec3 m_point;
    float m_length; // up to the next key; the last key holds the whole length
    Vec3 m_tangent;
    float m_unused;
};

// Through points of the world.
struct PfxSplinePath
{
    const PfxSplineKey* m_pKeys;
    std::int32_t m_keyCount;
};
