/*
 * Answers questions of angle and distance, aims at moving targets, tests straight walks against a
 * nav grid and turns matrices a limited step at a time. The functions keep no state of their own;
 * results come back as return values or through the caller's pointers. Angles are taken and given
 * in degrees and turned into radians just before the trigonometry. Rows 0, 1 and 2 of a matrix are
 * its right, up and forward axes.
 */
#include "AI/AIGeometry.h"

#include "Nav/NavMgr.h"
#include "Physics/SpPortalMgr.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace
{
constexpr float SmallestTurn = 0.1f;

// Rounding can push the dot product of two unit vectors slightly past 1, where acos gives NaN;
// hence the clamp.
float DegreesOfCosine(float cosine)
{
    return std::acos(std::clamp(cosine, -1.0f, 1.0f)) * RadiansToDegrees;
}

// Turns the three axes and leaves the translation row alone, so the object turns on the spot.
void TurnAxes(Matrix44* transform, const Vec3& axis, float degrees)
{
    Matrix44 turn;
    MatrixFromQuat(&turn, QuatFromAxisAngle(axis, degrees * DegreesToRadians));
    for (int row = 0; row < 3; ++row)
        transform->SetRow(row, turn.TransformDirection(transform->GetRow(row)));
}

// Where a line crosses the cell borders of one axis, in shares of its length.
struct BorderCrossings
{
    int m_step;
    float m_next = FLT_MAX;
    float m_interval = 0;

    // With cells of 2, a start 0.5 right of the centre and a delta of 4, the first border comes at
    // (1 - 0.5) / 4 = 0.125 of the line and the others 0.5 apart. With a delta of -4 the first
    // comes at (1 + 0.5) / 4 = 0.375.
    BorderCrossings(float fromCentre, float delta, float cellSize) : m_step(delta >= 0 ? 1 : -1)
    {
        // A line that does not move along this axis keeps FLT_MAX, so it crosses no border here
        // and the division by zero is avoided.
        if (delta == 0)
            return;
        m_next = (cellSize / 2 - fromCentre * m_step) / std::abs(delta);
        m_interval = cellSize / std::abs(delta);
    }
};
}

Vec3 PointAtAngles(const Vec3& origin, float distance, float yaw, float pitch)
{
    // The pitch is applied first, in the vertical plane of the z axis, and the yaw then swings the
    // result about the vertical. A positive pitch points up.
    const Vec3 ahead = { 0, std::sin(pitch * DegreesToRadians), std::cos(pitch * DegreesToRadians) };
    return origin + RotateAboutVertical(ahead, yaw * DegreesToRadians) * distance;
}

float AngleBetween(const Vec3& unitA, const Vec3& unitB)
{
    return DegreesOfCosine(unitA.Dot(unitB));
}

float HorizontalAngleBetween(const Vec3& a, const Vec3& b)
{
    // A vector that points straight up or down has no heading to compare; the answer is then 0.
    const auto isVertical = [](const Vec3& v) { return std::abs(v.x) < FLT_MIN && std::abs(v.z) < FLT_MIN; };
    return isVertical(a) || isVertical(b) ? 0 : AngleBetween(Flattened(a), Flattened(b));
}

// Widens the 0 to 180 of AngleBetween to a full circle by looking at which side the direction lies
// on: 90 degrees to the left gives 360 - 90 = 270.
float GetBearing(const Vec3& unitDirection, const Vec3& unitAxis, const Vec3& right)
{
    const float angle = AngleBetween(unitDirection, unitAxis);
    return unitDirection.Dot(right) < 0 ? 360 - angle : angle;
}

bool IsInViewCone(const Vec3& point, const Vec3& eye, const Vec3& forward, float fullAngle)
{
    const Vec3 line = point - eye;
    // A point at the eye itself has no direction and counts as outside. The angle is that of the
    // whole cone, so 90 admits points up to 45 degrees off the forward.
    return line.LengthSquared() > FLT_MIN && AngleBetween(forward, line.Normalized()) <= fullAngle / 2;
}

bool IsBehind(const Vec3& point, const Vec3& eye, const Vec3& forward)
{
    return forward.Dot(point - eye) < 0;
}

bool IsAngleObtuse(const Vec3& a, const Vec3& b, const Vec3& apex)
{
    return (a - apex).Dot(b - apex) < 0;
}

// Both side points lie at the `to` end, half the width to either side, and the third value leads
// from there back to `from`.
SegmentSides GetSegmentSidePoints(const Vec3& from, const Vec3& to, float width)
{
    const Vec3 delta = from - to;
    // On a line that climbs at 45 degrees or more, the cross product with the vertical shrinks
    // towards zero, so the x axis stands in for it.
    const bool steep = Flattened(delta).LengthSquared() <= delta.y * delta.y;
    const Vec3 side = delta.Cross(steep ? Vec3{ 1, 0, 0 } : WorldUp).Normalized() * (width / 2);
    return { to + side, to - side, delta };
}

bool IsPointInSegmentStrip(const Vec3& point, const Vec3& start, const Vec3& end, float halfWidth,
                           float tolerance)
{
    const Vec3 along = (end - start).Normalized();
    const Vec3 side = along.Cross(WorldUp).Normalized();
    // The tolerance widens the strip on all four sides. As the side axis is level, a level segment
    // ignores the height of the point.
    return (point - start).Dot(along) >= -tolerance && (end - point).Dot(along) >= -tolerance &&
           std::abs((point - start).Dot(side)) <= halfWidth + tolerance;
}

Vec3 ClosestPointOnSegment(const Vec3& a, const Vec3& b, const Vec3& point)
{
    // The two dot products add up to the squared length of the segment, so no separate length is
    // needed. With a at 0, b at 10 and the point at 3 they are 70 and 30, and b moves 0.7 of the
    // way to a, which is 3. When a and b coincide, fromB is 0 and b is returned.
    const float fromB = (point - b).Dot(a - b);
    if (fromB <= 0)
        return b;
    const float fromA = (point - a).Dot(b - a);
    return fromA <= 0 ? a : b + (a - b) * (fromB / (fromB + fromA));
}

bool ComputeInterceptDirection(const Vec3& ownVelocity, const Vec3& targetVelocity, const Vec3& toTarget,
                               float speed, Vec3* out)
{
    // The time of flight solves |toTarget + drift * time| = speed * time.
    const Vec3 drift = targetVelocity - ownVelocity;
    // Squaring both sides gives a quadratic in the time. For a still target 10 away and a speed of
    // 5, twiceA is -50, b is 0 and the radicand 10000: the first root is -2 seconds, so the
    // second, 2 seconds, is taken.
    const float twiceA = 2 * (drift.LengthSquared() - speed * speed);
    const float b = 2 * toTarget.Dot(drift);
    const float radicand = b * b - 2 * twiceA * toTarget.LengthSquared();
    // Without a quadratic term the roots would divide by zero, and a negative radicand means that
    // the two never meet. `out` is left untouched.
    if (twiceA * twiceA <= FLT_MIN || radicand < 0)
        return false;
    float time = (SqrtF(radicand) - b) / twiceA;
    if (time < 0)
        time = (-b - SqrtF(radicand)) / twiceA;
    if (!(time > 0))
        return false;
    *out = (toTarget + drift * time).Normalized();
    return true;
}

// Just the turn about the axis is random: the result leans away from the axis by the full half
// angle each time.
Vec3 RandomDirectionInCone(const Vec3& axis, float halfAngle)
{
    const float around = RandFloat(360, 0) * DegreesToRadians;
    const float spread = std::tan(halfAngle * DegreesToRadians);
    const Vec3 own = { std::cos(around) * spread, std::sin(around) * spread, 1 };
    return MakeFrame(axis).TransformDirection(own.Normalized());
}

// Bends a share while 0 and 1 stay in place, for a k above 0. A k of 1 changes nothing; 0.25 lifts
// 0.5 to 0.5 / 0.625 = 0.8, and 4 lowers it to 0.5 / 2.5 = 0.2.
float BiasCurve(float x, float k)
{
    const float denominator = k + x * (1 - k);
    return denominator == 0 ? x : x / denominator;
}

Vec3 InterpolateFacingDirection(const Vec3& from, const Vec3& to, float t)
{
    Quat fromRotation;
    Quat toRotation;
    Quat rotation;
    QuatFromMatrix(MakeFrame(from), &fromRotation);
    QuatFromMatrix(MakeFrame(to), &toRotation);
    // The slerp takes the end rotation first: a t of 0 gives `from` and 1 gives `to`.
    QuatSlerp(toRotation, fromRotation, &rotation, t);
    Matrix44 frame;
    MatrixFromQuat(&frame, rotation);
    return frame.GetRow(2).Normalized();
}

// Steps from cell to cell in the order in which the line crosses their borders, and stops at the
// first that cannot be walked on. The starting cell is not tested. Without a grid, or with an end
// outside it, the walk counts as free.
bool NavGridWalkBlocked(const NavData* grid, const Vec3& start, const Vec3& delta)
{
    if (!grid)
        grid = NavMgr::FindNavDataNear(start, SpPortalMgr::GetCellOfPoint(start, CELL_ANY));
    NavCell cell;
    NavCell endCell;
    if (!grid || !grid->WorldToCell(start, &cell) || !grid->WorldToCell(start + delta, &endCell))
        return false;

    const Vec3 fromCentre = start - grid->GetCellCentre(cell);
    BorderCrossings columns(fromCentre.x, delta.x, grid->m_cellSize);
    BorderCrossings rows(fromCentre.z, delta.z, grid->m_cellSize);
    for (;;)
    {
        const bool intoColumn = columns.m_next < rows.m_next;
        BorderCrossings& crossed = intoColumn ? columns : rows;
        // Crossings are shares of the line, so at 1 or more the end lies in the current cell. From
        // the centre of a cell of 1, a delta of 2 crosses at 0.25 and 0.75 and stops at 1.25.
        if (!(crossed.m_next < 1))
            return false;
        crossed.m_next += crossed.m_interval;
        (intoColumn ? cell.m_column : cell.m_row) += crossed.m_step;
        if (!grid->IsCellWalkable(cell))
            return true;
    }
}

bool NavGridSegmentBlocked(const Vec3& a, const Vec3& b, float heightOffset, const NavData* grid)
{
    constexpr float Shortest = 0.000797f;
    return Distance(a, b) >= Shortest && NavGridWalkBlocked(grid, a + WorldUp * heightOffset, b - a);
}

void MakeMatrixUpright(Matrix44* transform)
{
    constexpr float LargestRoll = 0.0017453284f; // the sine of a tenth of a degree
    // A level right axis is not enough: a matrix that is upside down has one too, hence the test
    // of the up axis.
    if (transform->GetRow(1).y >= 0 && std::abs(transform->GetRow(0).y) <= LargestRoll)
        return;
    const Vec3 forward = transform->GetRow(2);
    if (Flattened(forward).IsZero())
        return; // what points straight up or down has no roll to lose
    const Vec3 right = WorldUp.Cross(Flattened(forward).Normalized());
    // The forward axis is kept, so the pitch survives and just the roll goes.
    transform->SetRow(0, right);
    transform->SetRow(1, forward.Cross(right));
}

// Returns true when there is nothing left to turn, false when it has turned. The step is a share
// of the remaining angle under a cap: 40 degrees at a rate of 0.25 ask for 10, and a maxStep of 5
// makes it 5.
bool YawMatrixTowards(const Vec3& direction, Matrix44* transform, float maxStep, float* step, float rate)
{
    if (step)
        *step = 0;
    Vec3 facing = Flattened(transform->GetRow(2));
    Vec3 wanted = Flattened(direction);
    if (facing.Normalize() <= FLT_MIN || wanted.Normalize() <= FLT_MIN)
        return true;
    const float size = std::min(AngleBetween(facing, wanted) * rate, maxStep);
    if (size <= SmallestTurn)
        return true;
    const float yaw = facing.Cross(wanted).y < 0 ? -size : size;
    TurnAxes(transform, WorldUp, yaw);
    if (step)
        *step = yaw;
    return false;
}

bool TurnMatrixTowards(const Vec3& direction, Matrix44* transform, float maxYawStep, float maxPitchStep,
                       float* yawStep, float* pitchStep, float rate)
{
    // The yaw goes first, so that the pitch below turns about the new right axis. It does not
    // change the forward's height, on which the pitch depends.
    const bool keptYaw = YawMatrixTowards(direction, transform, maxYawStep, yawStep, rate);
    if (pitchStep)
        *pitchStep = 0;
    // The arc cosine of y is the angle from straight up, so the direction must be of length 1.
    // From level, 90, to a y of 0.5, 60, the difference is -30: negative pitches up.
    const float wanted = (DegreesOfCosine(direction.y) - DegreesOfCosine(transform->GetRow(2).y)) * rate;
    if (std::abs(wanted) < SmallestTurn)
        return keptYaw;
    const float pitch = std::copysign(std::min(std::abs(wanted), maxPitchStep), wanted);
    TurnAxes(transform, transform->GetRow(0).Normalized(), pitch);
    if (pitchStep)
        *pitchStep = pitch;
    return false;
}
