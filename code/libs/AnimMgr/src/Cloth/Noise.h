#pragma once

#include "Base/Math.h"

#include <cstdint>

// Perlin's improved gradient noise: from about -1 to 1, and 0 at whole coordinates.
float ImprovedNoise(const Vec3& point);
// Something like its slope: a direction that changes quickly from place to place.
Vec3 ImprovedNoiseVector(const Vec3& point);
// The magnitudes of so many octaves, added up.
float NoiseTurbulence(std::uint32_t octaves, float amplitude, Vec3 point, float lacunarity, float gain);
