#pragma once

#include "Base/Math.h"

// Whether a surface stands upright, within a tolerance in degrees.
bool IsWallNormal(const Vec3& normal, float tolerance = 55);

// The angle at b, as its cosine, against a threshold.
bool ArePointsInLine(const Vec3& a, const Vec3& b, const Vec3& c, float threshold);

void PlacePointOnSphere(const Vec3& centre, float radius, float angle1, float angle2, Vec3* out); // degrees
