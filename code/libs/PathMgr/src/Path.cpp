/*
 * Answers questions about a path from the samples in m_pPoints, and draws it for debugging. A
 * sample's progress is the fraction of the path's length that lies before it. Places are matched
 * to the nearest sample by a linear search, not to the line between two samples, so how exact an
 * answer is depends on how densely the path was sampled.
 */
#include "PathMgr/Path.h"

#include "GameUtils/DebugShapes.h"

#include <algorithm>
#include <cfloat>

namespace
{
bool CheckValid(const Path& path)
{
    if (!path.IsValid())
        LogHook("Invalid path");
    return path.IsValid();
}

// Adds the squares of the steps, not their lengths: 45 steps of 1 give 45, one step of 45 gives
// 2025.
float SumSquaredSteps(std::span<const PathPoint> points)
{
    float sum = 0;
    for (std::size_t i = 1; i < points.size(); ++i)
        sum += (points[i].m_position - points[i - 1].m_position).LengthSquared();
    return sum;
}

bool IsSelected(int index)
{
    // The same number picks control points when handles are drawn and samples when side axes are.
    // With 3, items 3 and 4 are shown.
    const int selected = PathMgr::GetDebugSwitches().m_selected;
    return selected == -1 || index == selected || index - 1 == selected;
}

void DrawNoiseRing(const Vec3& centre, const PathFrame& frame, float weight)
{
    DebugDrawRing(centre, frame.m_up * weight, frame.m_right * weight, 5, 0xFFFF00FF);
}

void DrawControlPoint(const Path& path, int index, const PathDebugSwitches& shown)
{
    const PathControlPoint& point = path.m_pControlPoints[index];
    if (shown.m_controlPoints)
        DebugDrawCube(point.m_position, 0.1f, 0xFFFFFF00);
    if (shown.m_handles && IsSelected(index))
    {
        DrawDebugLine(point.m_position, point.m_position + point.m_in, 0xFFFF8000);
        DrawDebugLine(point.m_position, point.m_position + point.m_out, 0xFF00FFFF);
    }
    // A control point has no frame of its own, so the ring lies in the frame of the nearest
    // sample.
    if (shown.m_controlPointNoise)
        DrawNoiseRing(point.m_position, path.m_pPoints[path.FindNearestPoint(point.m_position)].m_frame,
                      point.m_noiseWeight);
}

void DrawSample(const Path& path, int index, const PathDebugSwitches& shown)
{
    const PathPoint& point = path.m_pPoints[index];
    const Vec3& position = point.m_position;
    if (shown.m_line && index > 0)
        DrawDebugLine(path.m_pPoints[index - 1].m_position, position, 0xFFFFFFFF);
    if (shown.m_samples)
        DebugDrawCube(position, 0.1f, 0x80FFFFFF);
    if (shown.m_forwardAxes)
        DrawDebugLine(position, position + point.m_frame.m_forward, 0xFF0000FF);
    if (shown.m_sampleNoise)
        DrawNoiseRing(position, point.m_frame, point.m_noiseWeight);
    if (shown.m_sideAxes && IsSelected(index))
    {
        DrawDebugLine(position, position + point.m_frame.m_up, 0xFF00FF00);
        DrawDebugLine(position, position + point.m_frame.m_right, 0xFFFF0000);
    }
}
}

int Path::FindNearestPoint(const Vec3& point, Vec3* positionOut, float* squaredDistanceOut) const
{
    const auto getSquaredDistance = [&](const PathPoint& sample)
    { return (sample.m_position - point).LengthSquared(); };
    const bool valid = CheckValid(*this);
    // Of equally near samples the first wins. Without samples the search returns its end, which
    // gives index 0, and `valid` keeps that end from being read.
    const PathPoint* const nearest =
        std::ranges::min_element(m_pPoints, m_pPoints + m_pointCount, {}, getSquaredDistance);
    if (positionOut)
        *positionOut = valid ? nearest->m_position : Vec3{};
    if (squaredDistanceOut)
        *squaredDistanceOut = valid ? getSquaredDistance(*nearest) : 0;
    return static_cast<int>(nearest - m_pPoints);
}

float Path::DistanceTo(const Vec3& point) const
{
    return IsValid() ? Distance(m_pPoints[FindNearestPoint(point)].m_position, point) : FLT_MAX;
}

float Path::GetProgressAtPoint(const Vec3& point) const
{
    constexpr float SmallestNorm = 0.01f;
    // Only the samples before the nearest one are passed, so the step that leads to it is not
    // counted: with steps of 1, nearest sample 6 gives 5.
    const float gone = SumSquaredSteps(GetPoints().first(FindNearestPoint(point)));
    if (m_progressNorm < SmallestNorm)
        m_progressNorm = ComputeProgressNorm();
    // When all samples coincide both sums are 0, and the test of `gone` avoids dividing 0 by 0.
    return gone > 0 ? std::min(SqrtF(gone) / SqrtF(m_progressNorm), 1.0f) : 0;
}

float Path::ComputeProgressNorm() const
{
    return SumSquaredSteps(GetPoints());
}

// The argument is a fraction of the path's length, as in m_progress. Values beyond either end give
// the position of that end.
Vec3 Path::GetPointAtDistance(float progress) const
{
    if (!CheckValid(*this))
        return {};
    if (progress <= m_pPoints[0].m_progress)
        return m_pPoints[0].m_position;
    for (int i = 1; i < m_pointCount; ++i)
    {
        const PathPoint& from = m_pPoints[i - 1];
        const PathPoint& to = m_pPoints[i];
        // The samples before this one all lie below `progress`, so the divisor is above 0 even
        // where samples share a place.
        if (to.m_progress >= progress)
            return from.m_position + (to.m_position - from.m_position) *
                                         ((progress - from.m_progress) / (to.m_progress - from.m_progress));
    }
    return m_pPoints[m_pointCount - 1].m_position;
}

// Walks from `start` in strides of `step` samples and adds up the straight distances between them.
// `out` holds the last index reached even when the path ends first: from 40 of 46 samples one
// apart, strides of 2 reach 42, 44 and 45, which is 5 in all.
bool Path::FindIndexAtDistance(int start, int* out, float distance, int step) const
{
    if (!CheckValid(*this) || !HasIndex(start))
        return false;
    float gone = 0;
    for (int index = start;; index += step)
    {
        *out = std::clamp(index + step, 0, m_pointCount - 1);
        gone += Distance(m_pPoints[index].m_position, m_pPoints[*out].m_position);
        if (gone >= distance)
            return true;
        // A step of 0 gets no farther, so it must end here too.
        if (step == 0 || !HasIndex(index + step))
            return false;
    }
}

Vec3 Path::GetOffsetPoint(int index, float angle, float scale) const
{
    if (!CheckValid(*this) || !HasIndex(index))
        return {};
    const PathPoint& point = m_pPoints[index];
    if (scale <= 0)
        return point.m_position;
    Vec3 way = point.m_frame.m_up;
    Vec3::RotateAroundAxis(point.m_frame.m_forward, &way, angle);
    return point.m_position + way.Normalized() * (scale * point.m_noiseWeight);
}

bool Path::GetNode(int index, PathFrame* out) const
{
    if (HasIndex(index))
        *out = m_pPoints[index].m_frame;
    return HasIndex(index);
}

void Path::DebugDraw() const
{
    const PathDebugSwitches& shown = PathMgr::GetDebugSwitches();
    for (int i = 0; i < m_controlPointCount; ++i)
        DrawControlPoint(*this, i, shown);
    for (int i = 0; i < m_pointCount; ++i)
        DrawSample(*this, i, shown);
}
