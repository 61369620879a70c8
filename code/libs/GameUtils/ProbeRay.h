#pragma once

#include "Base/Math.h"

struct ProbeRayHit
{
    Vec3 m_point;
    Vec3 m_normal;
    float m_distance; // with the sign of the length
};

// Feels for what can be stood on: a thick ray from the start along direction times length, in that portal
// cell. False, and the hit untouched, when it meets nothing. Main thread only.
bool ProbeRay(const Vec3& start, const Vec3& direction, float length, int cell, ProbeRayHit* hit);
