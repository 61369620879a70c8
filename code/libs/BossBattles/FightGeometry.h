#pragma once

#include "Base/Math.h"

struct GDBHandle;

// What a fighter asks about places: how far, is it in sight, is there room. Main thread only.

// To its aim point; the largest float for one that is not registered or has none.
float DistanceToTarget(const Vec3& point, const GDBHandle& target);

// Past static and dynamic objects, as characters do not count. The distance, which may be null, is from what
// is in the way to the end.
bool HasClearLine(const Vec3& start, const Vec3& end, float* blockedDistance = nullptr, float radius = 0);
// The same for all parallel lines that far to either side.
bool IsCorridorClear(const Vec3& from, const Vec3& to, float rayRadius, float halfWidth);
// Whether anything solid lies in a box from one place to the other.
bool IsBoxBlocked(const Vec3& from, const Vec3& to, float width, float height);
// Of the navigation grid there; the point's own height without one.
float GroundHeightAt(const Vec3& point, int cell);
