#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"

void AddDaylight(PackWriter& pack, LevelData& level, const std::string& parameters)
{
    constexpr char File[] = "renderinfo/daylight.txt";
    pack.Add(RESTYPE_FILE, File).AddText(parameters);
    level.Add("Daylight")
        .Set("Type", "RenderInfo")
        .SetText("RenderInfo", std::string("$(project)/export/") + File);
}

static LevelData::Node& AddLight(LevelData& level, const std::string& name, const char* type,
                                 std::uint32_t colour, const Vec3& position, float range)
{
    return level.Add(name)
        .Set("EntityType", "LABLight")
        .Set("Creation", "Immediate")
        .Set("LightType", type)
        .Set("Position", position)
        .Set("Colour", static_cast<int>(colour))
        .Set("Intensity", 1.0f)
        .Set("Range", range)
        .Set("FalloffStart", range / 4);
}

void AddLamp(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range)
{
    AddLight(level, name, "POINT", colour, position, range);
}

void AddSpot(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range)
{
    AddLight(level, name, "SPOT", colour, position, range);
}

void AddTube(LevelData& level, const std::string& name, std::uint32_t colour, const Vec3& position,
             float range, float length)
{
    AddLight(level, name, "STRIP", colour, position, range).Set("Length", length);
}
