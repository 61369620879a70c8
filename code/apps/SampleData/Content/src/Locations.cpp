#include "SampleData/Content/Locations.h"

#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"

namespace
{
void WriteMission(PackWriter& pack, LevelData& mission, const std::string& name)
{
    mission.Add("MissionData").Set("Type", "MissionData").SetItems("MissionName", { name });
    mission.Write(pack.Add(RESTYPE_CREATIONDATA, "missions/" + name));
}
}

void AddMission(PackWriter& pack, const std::string& name, const Vec3& start)
{
    LevelData mission;
    AddStart(mission, "Loc:" + name, start);
    WriteMission(pack, mission, name);
}

void AddVideoMission(PackWriter& pack)
{
    LevelData mission;
    WriteMission(pack, mission, "missionplayvideo");
}
