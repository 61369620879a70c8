/*
 * Gathers a location in memory and writes it as the files of one of the story's locations. The
 * building methods add to the pack, the level data or the mission data, and most return the
 * location so that calls can be chained. Save turns both sets of data into resources of the pack,
 * so whatever is added after it is not in the files.
 */
#include "tests/scene/Location.h"

#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"

#include <filesystem>
#include <stdexcept>

Location::Location()
{
    AddSurfaces(m_pack);
    AddDaylight(m_pack, m_level,
                "g_keyLightDir float3 0.45 0.8 -0.4 g_keyLightColour float4 0.9 0.85 0.75 1 "
                "g_ClearColor float4 0.44 0.56 0.69 1 g_envScale float 1 HDR_luminance_A float 0.85 ");
}

Location& Location::Floor(float width, float depth)
{
    // A slab 0.5 high that stands at -0.5, which brings its top to 0.
    AddTerrain(m_pack, m_level, "Floor", "tiles", { width, 0.5f, depth }, { 0, -0.5f, 0 });
    return *this;
}

Location& Location::Wall(const Vec3& position, const Vec3& size)
{
    // The count gives each wall a name of its own: Wall0, Wall1 and so on.
    AddTerrain(m_pack, m_level, "Wall" + std::to_string(m_wallCount++), "bricks", size, position);
    return *this;
}

Location& Location::Hero(const Vec3& position, float degrees)
{
    AddPlayer(m_pack, m_level, position, degrees);
    AddStart(m_mission, "Loc:Start", position, degrees);
    return *this;
}

Location& Location::Script(const std::string& mission)
{
    m_script = mission;
    return *this;
}

LevelData::Node& Location::Entity(const std::string& name, const char* type, const Vec3& position,
                                  float degrees)
{
    return Add(name).Set("EntityType", type).Set("Creation", "Immediate").SetPlace(position, degrees);
}

void Location::Save(const std::string& folder, int storyIndex)
{
    const StoryLocation& names = StoryLocations[storyIndex];
    m_level.Write(m_pack.Add(RESTYPE_CREATIONDATA, "world/scene"));
    // Added at the last moment, so Script may be called at any time before Save.
    m_mission.Add("MissionData").Set("Type", "MissionData").SetItems("MissionName", { m_script });
    m_mission.Write(m_pack.Add(RESTYPE_CREATIONDATA, std::string("missions/") + names.m_pMission));
    AddVideoMission(m_pack);

    // The sample's own files for this location would be found first, or beside it.
    const std::string path = folder + names.m_pName;
    for (const char* ending : { ".bin.gz", "_anim.bin", "_tex.bin" })
        std::filesystem::remove(path + ending);
    if (!m_pack.Save(path + ".bin"))
        throw std::runtime_error(path + ".bin cannot be written");
}
