/*
 * Moves an owner along the points of a path by the distance given to each update. Start() picks an
 * offset, a direction and the first point to head for. Update() then handles waits, lets
 * PassPoints() spend the distance on the points within reach, and has EvaluateCurve() turn what is
 * left into a placement. m_position runs on the straight line between two points; its share of
 * that line is the parameter of the curve on which the owner is placed.
 */
#include "AI/PathFollower.h"

#include "Base/CubicCurve.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "PathMgr/Path.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace
{
// All zero outside the path.
const PathPoint& GetPoint(const Path& path, int index)
{
    static constexpr PathPoint None = {};
    return path.HasIndex(index) ? path.m_pPoints[index] : None;
}

CubicCurve MakeLeg(const Vec3& from, const Vec3& fromTangent, const Vec3& toTangent, const Vec3& to)
{
    // Scaling the tangents by the distance between the ends keeps the bend in proportion on short
    // and long legs alike.
    const float length = Distance(from, to);
    return CubicCurve::FromTangents(from, fromTangent * length, toTangent * length, to);
}
}

PathType ParsePathType(const NameKey& text)
{
    if (text == "LoopingPath")
        return PathType::Looping;
    // Any other text, a misspelt one included, gives a path that runs back and forth.
    return text == "OneWayPath" ? PathType::OneWay : PathType::PingPong;
}

// For callers that cannot go on without a path. GetSpeedFactor() and DebugDraw() ask the handle
// themselves and put up with null.
const Path& PathFollower::GetPath() const
{
    const Path* const path = m_path.Get();
    if (!path || !path->IsValid())
        FATAL("Missing path");
    return *path;
}

void PathFollower::SetPath(PathType type, PathStartDirection startDirection, bool upright,
                           const GDBHandle& path)
{
    m_path = path;
    m_pathType = type;
    m_startDirection = startDirection;
    m_uprightMode = upright;
    Start();
    // Cleared after Start(), which reads it: a kept direction serves for one start.
    m_keepDirection = false;
}

void PathFollower::Start()
{
    const Path& path = GetPath();
    const Vec3 limit = path.m_maxOffset;
    // Drawn once for each start, so followers of the same path can run beside each other. It must
    // be set before the direction is chosen, which compares offset points.
    m_offset = { RandFloat(limit.x, -limit.x), RandFloat(limit.y, -limit.y), RandFloat(limit.z, -limit.z) };
    m_position = m_previousNode = m_startPosition = m_pOwnerTransform->GetTranslation();
    m_previousTangent = m_startForward = m_pOwnerTransform->GetRow(2);
    QuatFromMatrix(*m_pOwnerTransform, &m_previousRotation);

    const int nearest = path.FindNearestPoint(m_position);
    m_direction = m_keepDirection ? m_keptDirection : ChooseStartDirection(path, nearest);
    // Heads for the neighbour of the nearest point, not for the nearest itself, which could lie
    // behind the owner.
    m_nextIndex = NextIndex(path, nearest, &m_direction);
    if (m_nextIndex == -1)
        m_nextIndex = path.m_pointCount - 1;
    m_started = true;
}

// -1 past the end of a one-way path.
int PathFollower::NextIndex(const Path& path, int index, std::int32_t* direction) const
{
    const int next = index + *direction;
    if (path.HasIndex(next))
        return next;
    if (m_pathType == PathType::OneWay)
        return -1;
    if (m_pathType == PathType::Looping)
        return next < 0 ? path.m_pointCount - 1 : 0;
    *direction = -*direction;
    return std::clamp(index + *direction, 0, path.m_pointCount - 1);
}

int PathFollower::ChooseStartDirection(const Path& path, int index) const
{
    if (m_startDirection != PathStartDirection::ByFacing)
        return m_startDirection == PathStartDirection::Forwards ? 1 : -1;
    // An end point has a neighbour on one side only, so the facing is not asked there.
    if (!path.HasIndex(index + 1))
        return -1;
    if (!path.HasIndex(index - 1))
        return 1;
    const auto getAgreement = [&](int step)
    {
        // The cosine between the owner's facing and the way to that neighbour; the larger one
        // wins, and a tie goes backwards.
        return m_startForward.Dot(
            (GetOffsetPoint(path, index + step) - GetOffsetPoint(path, index)).Normalized());
    };
    return getAgreement(1) > getAgreement(-1) ? 1 : -1;
}

Vec3 PathFollower::GetOffsetPoint(const Path& path, int index) const
{
    const PathPoint& point = GetPoint(path, index);
    // The offset is measured along the axes of the point's own frame, so it turns with the path.
    return point.m_position + point.m_frame.m_right * m_offset.x + point.m_frame.m_up * m_offset.y +
           point.m_frame.m_forward * m_offset.z;
}

void PathFollower::StartWait(float seconds, bool atTurn)
{
    m_waitEndTime = g_gameClock.m_totalSeconds + seconds;
    m_waiting = true;
    m_waitAtTurn = atTurn;
    // m_nextIndex still names the same point when the wait is over. Without this the wait would
    // start again at once; PassPoints() allows the next one when a point is reached.
    m_canWait = false;
}

PathFollowResult PathFollower::Update(float distance, Matrix44* placement)
{
    constexpr float ShortestStep = 0.000797f;
    if (std::abs(distance) < ShortestStep)
        return PathFollowResult::Moved;
    bool leftTurn = false;
    if (IsWaiting())
        return PathFollowResult::Waiting;
    // The time is up but the flag still stands, so this is the first update after a wait. A turn
    // that was held back by the wait is reported now.
    if (m_waiting)
    {
        m_waiting = false;
        m_waitEndTime = 0;
        leftTurn = std::exchange(m_waitAtTurn, false);
    }
    if (m_paused)
        return PathFollowResult::Waiting;

    const Path& path = GetPath();
    const float pause = GetPoint(path, m_nextIndex).m_pause;
    // The first and last points are left out: where a path reverses at them, PassPoints() starts
    // the wait. This update still moves; the next ones find IsWaiting().
    if (m_waitEnabled && m_canWait && pause > 0 && m_nextIndex > 0 && m_nextIndex < path.m_pointCount - 1)
        StartWait(pause, false);

    const PathFollowResult result = PassPoints(path, &distance);
    if (result == PathFollowResult::Ended)
    {
        placement->SetTranslation(m_position);
        return result;
    }
    m_position += (GetOffsetPoint(path, m_nextIndex) - m_position).Normalized() * distance;
    EvaluateCurve(path, placement);
    // A wait at a turn has just begun: the owner is held as he stands, although m_position has
    // already gone on.
    if (m_waitAtTurn)
        *placement = *m_pOwnerTransform;
    return leftTurn ? PathFollowResult::Turned : result;
}

// Leaves in `distance` what remains after the last point that it reaches.
PathFollowResult PathFollower::PassPoints(const Path& path, float* distance)
{
    PathFollowResult result = PathFollowResult::Moved;
    // Counts points passed in a row without using up any distance. Where all points coincide,
    // nothing would ever be used up and the loop would not end; twice the number of points covers
    // the way there and back.
    for (int idlePoints = 0; idlePoints <= 2 * path.m_pointCount; ++idlePoints)
    {
        const Vec3 reached = GetOffsetPoint(path, m_nextIndex);
        // With a distance of 5 and points 2 and then 2 more away, 3 and then 1 are left. If the
        // next leg is longer than 1, the loop ends with that 1 still to go.
        const float left = *distance - Distance(reached, m_position);
        if (!(left >= 0))
            return result;
        if (left < std::exchange(*distance, left))
            idlePoints = 0;

        const PathPoint& point = GetPoint(path, m_nextIndex);
        m_position = m_previousNode = reached;
        m_previousRotation = point.m_orientation;
        const int formerDirection = m_direction;
        const int next = NextIndex(path, m_nextIndex, &m_direction);
        // m_nextIndex stays on the last point, so a further step ends here again.
        if (next == -1)
            return PathFollowResult::Ended;
        if (m_direction != formerDirection && point.m_pause > 0)
            StartWait(point.m_pause, true);
        else if (m_direction != formerDirection)
            result = PathFollowResult::Turned;
        // The frames face along the path, so going backwards flips the tangent. The direction is
        // the one after any reversal, as this tangent begins the next leg.
        m_previousTangent = point.m_frame.m_forward * static_cast<float>(m_direction);
        m_nextIndex = next;
        m_canWait = true;
    }

    // There and back again without getting anywhere: the path has no length.
    *distance = 0;
    return PathFollowResult::Moved;
}

float PathFollower::GetShareOfLeg(const Path& path) const
{
    const float length = Distance(GetOffsetPoint(path, m_nextIndex), m_previousNode);
    // From 0 to 1. A leg without length gives 0 instead of a division by zero.
    return length > 0 ? std::min(Distance(m_position, m_previousNode) / length, 1.0f) : 0;
}

void PathFollower::EvaluateCurve(const Path& path, Matrix44* placement)
{
    const PathPoint& next = GetPoint(path, m_nextIndex);
    const Vec3 nextTangent = next.m_frame.m_forward * static_cast<float>(m_direction);
    const CubicCurve leg =
        MakeLeg(m_previousNode, m_previousTangent, nextTangent, GetOffsetPoint(path, m_nextIndex));
    const float t = GetShareOfLeg(path);
    m_travelDirection = leg.GetDerivative(t);
    if (m_travelDirection.Normalize() == 0)
        m_travelDirection = nextTangent;

    Quat rotation;
    // Of the blended rotation just the up axis is used below, for the roll; the forward comes from
    // the curve.
    QuatSlerp(next.m_orientation, m_previousRotation, &rotation, t);
    MatrixFromQuatPos(placement, rotation, leg.GetPoint(t));
    Vec3 forward = m_travelDirection;
    Vec3 up = placement->GetRow(1);
    if (m_uprightMode)
    {
        forward = Flattened(forward);
        up = forward.Normalize() == 0 ? Vec3{ 0, 0, -1 } : WorldUp;
    }
    const Vec3 right = up.Cross(forward).Normalized();
    placement->SetRow(0, right);
    // Worked out anew from the other two, since the blended up axis need not be square to the
    // curve.
    placement->SetRow(1, forward.Cross(right));
    placement->SetRow(2, forward);
}

bool PathFollower::IsWaiting() const
{
    // m_waiting outlasts the time itself, until Update() clears it.
    return m_waiting && g_gameClock.m_totalSeconds < m_waitEndTime;
}

float PathFollower::GetSpeedFactor() const
{
    const Path* const path = m_path.Get();
    if (!path)
        return 0;
    // A copy, because NextIndex() may reverse it and m_direction must not change here. Where there
    // is no point before, the progress counts from 0.
    std::int32_t backwards = -m_direction;
    const float before = GetPoint(*path, NextIndex(*path, m_nextIndex, &backwards)).m_progress;
    const float next = GetPoint(*path, m_nextIndex).m_progress;
    // Halfway between a progress of 0.4 and one of 0.8 this gives 0.6.
    return std::clamp(before + (next - before) * GetShareOfLeg(*path), 0.0f, 1.0f);
}

void PathFollower::DebugDraw() const
{
    constexpr std::uint32_t LegColours[] = { 0, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00, 0xFFFF00FF };
    const Path* const path = m_path.Get();
    if (!path || m_nextIndex == -1)
        return;
    const Vec3 position = m_pOwnerTransform->GetTranslation();
    DrawDebugLine(position, position + m_travelDirection, 0xFFFFFFFF);
    DebugDrawCube(GetOffsetPoint(*path, m_nextIndex), 0.1f, 0xFFFFFF00);
    DebugDrawCube(position, 0.1f, 0xFF0000FF);
    PlaceDebugText(100, 100);
    GfxFont::Printf("T: %f", GetSpeedFactor());
    PlaceDebugText(100, 120);
    GfxFont::Printf("Direction: %d", m_direction);

    for (int i = 0; i < path->m_pointCount; ++i)
    {
        // The last point is joined to the first whatever the type of the path.
        const int next = (i + 1) % path->m_pointCount;
        const PathPoint& point = GetPoint(*path, i);
        const CubicCurve leg = MakeLeg(GetOffsetPoint(*path, i), point.m_frame.m_forward,
                                       GetPoint(*path, next).m_frame.m_forward, GetOffsetPoint(*path, next));
        for (float t = 0; t < 1; t += 0.25f)
            DrawDebugLine(leg.GetPoint(t), leg.GetPoint(t + 0.25f), LegColours[i % std::size(LegColours)]);
        if (point.m_pause > 0 && PlaceDebugText(leg.m_start, 0xFF00C800))
            GfxFont::Printf("P = %f", point.m_pause);
    }
}
