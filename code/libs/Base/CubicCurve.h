#pragma once

#include "Base/Math.h"

// A cubic Bezier curve, from m_start at t = 0 to m_end at t = 1.
struct CubicCurve
{
    Vec3 m_start;
    Vec3 m_startControl;
    Vec3 m_endControl;
    Vec3 m_end;

    // The curve whose derivatives at its ends are these tangents.
    static constexpr CubicCurve FromTangents(const Vec3& start, const Vec3& startTangent,
                                             const Vec3& endTangent, const Vec3& end)
    {
        return { start, start + startTangent * (1.0f / 3), end - endTangent * (1.0f / 3), end };
    }

    constexpr Vec3 GetPoint(float t) const
    {
        const float s = 1 - t;
        return m_start * (s * s * s) + m_startControl * (3 * t * s * s) + m_endControl * (3 * t * t * s) +
               m_end * (t * t * t);
    }

    constexpr Vec3 GetDerivative(float t) const
    {
        const float s = 1 - t;
        return (m_startControl - m_start) * (3 * s * s) + (m_endControl - m_startControl) * (6 * s * t) +
               (m_end - m_endControl) * (3 * t * t);
    }

    // The sum of so many chords over equal steps of t.
    float EstimateLength(int chordCount) const
    {
        float length = 0;
        Vec3 previous = m_start;
        for (int i = 1; i <= chordCount; ++i)
        {
            const Vec3 point = GetPoint(static_cast<float>(i) / chordCount);
            length += Distance(previous, point);
            previous = point;
        }
        return length;
    }
};
