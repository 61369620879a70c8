#pragma once

#include "Base/Math.h"

namespace AudioMath
{
// Covers `rate` of the way in each 120th of a second, whatever the frame rate.
float SmoothTowards(float current, float target, float rate, float seconds);

// The angles about x, y and z, as MatrixSetRotationXYZ takes them.
Vec3 QuatToEuler(const Quat& rotation);
}
