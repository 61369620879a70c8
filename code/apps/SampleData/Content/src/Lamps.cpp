/*
 * Turns render settings into lines of text and places the lights of a level. SettingsWriter is
 * handed to the two ForEach functions as a visitor, and its overloads choose the type name from
 * the type of the setting. AddDaylight stores the text as a file and points a level entry at it.
 * The lamps share AddLight and differ in their type, with a length added for a tube.
 */
#include "RenderMgr/RenderParameters.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"

#include <cstdio>
#include <initializer_list>

namespace
{
// Writes settings as render parameters.
class SettingsWriter
{
public:
    void operator()(const char* name, float value) { Write(name, "float", { value }); }
    void operator()(const char* name, std::int32_t value) { Write(name, "int", { double(value) }); }
    void operator()(const char* name, bool value) { Write(name, "bool", { double(value) }); }
    void operator()(const char* name, const Vec4& value)
    {
        Write(name, "float4", { value.x, value.y, value.z, value.w });
    }
    void operator()(const char* name, const float (&pair)[2])
    {
        // A pair is written as three values, with 0 as the third.
        Write(name, "float3", { pair[0], pair[1], 0 });
    }
    void operator()(const char* name, const std::uint8_t (&colour)[4])
    {
        Write(name, "int4", { double(colour[0]), double(colour[1]), double(colour[2]), double(colour[3]) });
    }
    void operator()(const char* name, std::uint32_t colour) { WriteColour(name, "float4", colour, 255); }
    void operator()(const char* name, const std::uint32_t (&colours)[9])
    {
        // Of the nine colours just the first is written, as whole numbers from 0 to 255, whereas a
        // single colour goes out as fractions of 1.
        WriteColour(name, "int4", colours[0], 1);
    }

    std::string m_text;

private:
    void Write(const char* name, const char* type, std::initializer_list<double> values)
    {
        m_text += std::string(name) + ' ' + type;
        char number[32];
        for (const double value : values)
        {
            // Nine significant digits are enough to bring a float back exactly.
            snprintf(number, sizeof number, " %.9g", value);
            m_text += number;
        }
        m_text += '\n';
    }
    void WriteColour(const char* name, const char* type, std::uint32_t colour, double scale)
    {
        // Alpha lies in the top byte but is written last: 0x80FF4000 at scale 1 gives 255 64 0
        // 128.
        const auto get = [=](int shift) { return (colour >> shift & 255) / scale; };
        Write(name, type, { get(16), get(8), get(0), get(24) });
    }
};
}

std::string DescribeRenderSettings(const RenderSettings& settings)
{
    SettingsWriter writer;
    ForEachLightParameter(settings, writer);
    ForEachImageParameter(settings, writer);
    return writer.m_text;
}

void AddDaylight(PackWriter& pack, LevelData& level, const std::string& parameters)
{
    constexpr char File[] = "renderinfo/daylight.txt";
    // What a location does not name stays as the last one left it. The later entry of a name counts.
    pack.Add(RESTYPE_FILE, File).AddText(DescribeRenderSettings({}) + parameters);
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
