#pragma once

#include "Base/Math.h"

class LevelData;
class PackWriter;

// A location's sky: a painted dome around that point, which needs a "CAMERA_ZFar" of 450.
void AddNightSky(PackWriter& pack, LevelData& level, const Vec3& centre, const Vec3& towardsMoon);
void AddEveningSky(PackWriter& pack, LevelData& level, const Vec3& centre, const Vec3& towardsSun);
