#pragma once

#include "Base/Math.h"

#include <cmath>

// The orientation after a small turn, given in world space as the axis times the angle.
inline Quat TurnBy(const Quat& orientation, const Vec3& turn)
{
    const Quat q = QuatMultiply(orientation, { turn.x / 2, turn.y / 2, turn.z / 2, 1 });
    const float scale = 1 / std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    return std::isnormal(scale) ? Quat{ q.x * scale, q.y * scale, q.z * scale, q.w * scale } : QuatIdentity;
}
