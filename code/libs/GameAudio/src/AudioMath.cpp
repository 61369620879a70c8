/*
 * Eases a value towards a target independently of the frame rate, and turns a quaternion into
 * angles about x, y and z.
 */
#include "GameAudio/AudioMath.h"

#include <cmath>

float AudioMath::SmoothTowards(float current, float target, float rate, float seconds)
{
    // The rate is the share of the gap closed per 1/120 second: 0.1 over 1/60 second closes 1 -
    // 0.9 * 0.9 = 0.19 of it.
    return current + (target - current) * (1 - std::pow(1 - rate, seconds * 120));
}

Vec3 AudioMath::QuatToEuler(const Quat& rotation)
{
    constexpr double GimbalLock = 1.0 / (1 << 19);

    const double x = rotation.x, y = rotation.y, z = rotation.z, w = rotation.w;
    const double norm = x * x + y * y + z * z + w * w;
    // Dividing by the norm admits quaternions of any length; zero gives zero angles.
    const double s = norm > 0 ? 2 / norm : 0;
    const double cosZ = 1 - s * (y * y + z * z); // these two times the cosine of the angle about y
    const double sinZ = s * (x * y + w * z);
    const double cosY = std::sqrt(cosZ * cosZ + sinZ * sinZ);

    const auto angle = [](double sine, double cosine)
    { return static_cast<float>(std::atan2(sine, cosine)); };
    const float aboutY = angle(-s * (x * z - w * y), cosY);
    if (cosY > GimbalLock)
        return { angle(s * (y * z + w * x), 1 - s * (x * x + y * y)), aboutY, angle(sinZ, cosZ) };
    return { angle(-s * (y * z - w * x), 1 - s * (x * x + z * z)), aboutY, 0 };
}
