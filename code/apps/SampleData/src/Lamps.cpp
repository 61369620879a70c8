/*
 * Enters a point light into the level. The falloff starts at a quarter of the range: for a range
 * of 8 metres, at 2.
 */
#include "SampleData/LevelData.h"
#include "SampleData/Things.h"

void AddLamp(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range)
{
    level.Add(name)
        .Set("EntityType", "LABLight")
        .Set("Creation", "Immediate")
        .Set("LightType", "POINT")
        .Set("Position", position)
        .Set("Colour", static_cast<int>(colour))
        .Set("Intensity", 1.0f)
        .Set("Range", range)
        .Set("FalloffStart", range / 4);
}
