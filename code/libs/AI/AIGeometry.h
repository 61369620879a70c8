#pragma once

#include "Base/Math.h"

struct NavData;

// The geometry of looking, turning and aiming. Angles are degrees here. Nothing keeps state or allocates.

Vec3 PointAtAngles(const Vec3& origin, float distance, float yaw, float pitch);

float AngleBetween(const Vec3& unitA, const Vec3& unitB);
// Of the level parts as they are given; 0 when either has none.
float HorizontalAngleBetween(const Vec3& a, const Vec3& b);
// The angle between the two from 0 to 360, by way of `right`, which is square to the axis.
float GetBearing(const Vec3& unitDirection, const Vec3& unitAxis, const Vec3& right);

// All three are false for a point that lies at the eye or the apex.
bool IsInViewCone(const Vec3& point, const Vec3& eye, const Vec3& forward, float fullAngle);
bool IsBehind(const Vec3& point, const Vec3& eye, const Vec3& forward);
bool IsAngleObtuse(const Vec3& a, const Vec3& b, const Vec3& apex);

struct SegmentSides
{
    Vec3 m_left; // beside `to`, and the next
    Vec3 m_right;
    Vec3 m_delta; // from there back to `from`
};
SegmentSides GetSegmentSidePoints(const Vec3& from, const Vec3& to, float width);
// The tolerance makes the strip both longer and wider.
bool IsPointInSegmentStrip(const Vec3& point, const Vec3& start, const Vec3& end, float halfWidth,
                           float tolerance);
Vec3 ClosestPointOnSegment(const Vec3& a, const Vec3& b, const Vec3& point);

// Where to shoot so as to meet a target that keeps its velocity. `toTarget` runs from the launch point to the
// aim point; a shot that does not inherit its shooter's velocity passes zero for that. False, and `out`
// untouched, when the shot cannot catch up.
bool ComputeInterceptDirection(const Vec3& ownVelocity, const Vec3& targetVelocity, const Vec3& toTarget,
                               float speed, Vec3* out);
// On the cone's surface, never inside it.
Vec3 RandomDirectionInCone(const Vec3& axis, float halfAngle);

// Bends [0, 1] onto itself: upwards for k below 1.
float BiasCurve(float x, float k);
Vec3 InterpolateFacingDirection(const Vec3& from, const Vec3& to, float t);

// Whether a line crosses a cell that is not walkable, the cell of its start aside. Every cell that it touches
// counts. Without a grid the one near the start is taken; false when there is none, or an end lies outside
// it.
bool NavGridWalkBlocked(const NavData* grid, const Vec3& start, const Vec3& delta);
bool NavGridSegmentBlocked(const Vec3& a, const Vec3& b, float heightOffset, const NavData* grid);

// Takes the roll out; forward and translation stay.
void MakeMatrixUpright(Matrix44* transform);
// These turn by `rate` times the angle that is left, at most by the limits. True when nothing turned: steps
// of a tenth of a degree are not taken. The steps taken are positive to the right and downwards; their
// outputs may be null.
bool YawMatrixTowards(const Vec3& direction, Matrix44* transform, float maxStep, float* step, float rate);
bool TurnMatrixTowards(const Vec3& direction, Matrix44* transform, float maxYawStep, float maxPitchStep,
                       float* yawStep, float* pitchStep, float rate);
