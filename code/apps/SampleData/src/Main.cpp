// Writes the sample data: SampleData FOLDER. The game runs in that folder.
#include "SampleData/LevelData.h"
#include "SampleData/PackWriter.h"
#include "SampleData/Things.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

namespace
{
constexpr const char* Locations[] = { "hc_battle_1", "hc_viaduct_court_dam_boss_1" }; // in the story's order

std::string s_dataFolder;
bool s_failed;

void Save(const PackWriter& pack, const std::string& name)
{
    if (pack.SaveCompressed(s_dataFolder + name + ".bin.gz"))
        return;
    fprintf(stderr, "%s%s.bin.gz cannot be written\n", s_dataFolder.c_str(), name.c_str());
    s_failed = true;
}

// A floor with four walls around it.
void AddRoom(PackWriter& pack, LevelData& level, float width, float depth)
{
    constexpr float height = 4;
    constexpr float thickness = 0.5f;
    const float x = (width + thickness) / 2;
    const float z = (depth + thickness) / 2;
    AddTerrain(pack, level, "Floor", { width, thickness, depth }, { 0, -thickness, 0 });
    AddTerrain(pack, level, "WallLeft", { thickness, height, depth }, { -x, 0, 0 });
    AddTerrain(pack, level, "WallRight", { thickness, height, depth }, { x, 0, 0 });
    AddTerrain(pack, level, "WallBack", { width, height, thickness }, { 0, 0, -z });
    AddTerrain(pack, level, "WallFront", { width, height, thickness }, { 0, 0, z });
}

void AddMission(PackWriter& pack, const std::string& name, const Vec3& start)
{
    LevelData mission;
    AddStart(mission, "Loc:" + name, start);
    mission.Write(pack.Add(RESTYPE_CREATIONDATA, "missions/" + name));
}

void WriteHall()
{
    PackWriter pack;
    LevelData level;
    AddRoom(pack, level, 12, 18);
    AddProp(pack, level, "Table", { 3, 0.9f, 1.2f }, { 0, 0, 3 });
    AddProp(pack, level, "CrateLow", { 1, 1, 1 }, { -4, 0, -2 }, 15);
    AddProp(pack, level, "CrateHigh", { 0.7f, 0.7f, 0.7f }, { -4, 1, -2 }, 40);
    AddProp(pack, level, "PillarLeft", { 0.8f, 4, 0.8f }, { -3.5f, 0, 5 });
    AddProp(pack, level, "PillarRight", { 0.8f, 4, 0.8f }, { 3.5f, 0, 5 });
    AddLamp(level, "LampTable", 0xFFD9A0, { 0, 2.5f, 3 }, 9);
    AddLamp(level, "LampDoor", 0x80A0FF, { 4, 3, -7 }, 7);
    AddPlayer(level, { 0, 0, -6 });
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/hall"));
    AddMission(pack, "mis_10a_brackenhallvarious_pt1", { 0, 0, -6 });
    Save(pack, Locations[0]);
}

void WriteCourtyard()
{
    PackWriter pack;
    LevelData level;
    AddRoom(pack, level, 24, 24);
    AddProp(pack, level, "Well", { 2, 1, 2 }, { 0, 0, 0 }, 45);
    AddProp(pack, level, "CartLeft", { 1.5f, 1.2f, 3 }, { -7, 0, 4 }, 20);
    AddProp(pack, level, "CartRight", { 1.5f, 1.2f, 3 }, { 7, 0, 2 }, -35);
    AddLamp(level, "LampWell", 0xFF8040, { 0, 3, 0 }, 12);
    AddLamp(level, "LampGate", 0xA0FFC0, { 0, 3, 10 }, 8);
    AddPlayer(level, { 0, 0, -9 });
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/courtyard"));
    AddMission(pack, "mis_10_c_velsa_gorvath", { 0, 0, -9 });
    Save(pack, Locations[1]);
}

// What both locations know, loaded once for the step from one to the other.
void WriteDelta()
{
    PackWriter pack;
    LevelData level;
    level.Add("Medal").Set("Type", "Pickup").Set("PickupType", "Collectable").Set("PickupStr", "COL_MEDAL");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "hall~courtyard_locationassets"));
    Save(pack, std::string("delta-") + Locations[0] + "~" + Locations[1]);
}

void WriteGlobalData()
{
    PackWriter global;
    LevelData data;
    data.Add("Aldren_Card")
        .Set("Type", "Pickup")
        .Set("PickupType", "Character")
        .Set("PickupStr", "CHA_ALY_1");
    data.Write(global.Add(RESTYPE_CREATIONDATA, "globals"));
    Save(global, "frontend~frontend_eng_gb");
    Save(PackWriter(), "delta-global");
    Save(PackWriter(), "frontend~frontendlocation_eng_gb");
}

void WriteLocationList(const std::string& path)
{
    std::ofstream list(path);
    for (const char* location : Locations)
        list << location << "\n";
    s_failed |= !list.good();
}
}

int main(int argc, char** argv)
{
    if (argc != 2)
    {
        fprintf(stderr, "usage: SampleData FOLDER\n");
        return 2;
    }
    const std::string folder = std::string(argv[1]) + "/";
    s_dataFolder = folder + "data/bin/Game/WINPC/";
    std::error_code ignored;
    std::filesystem::create_directories(s_dataFolder, ignored);
    WriteGlobalData();
    WriteHall();
    WriteCourtyard();
    WriteDelta();
    WriteLocationList(folder + "built.txt");
    return s_failed;
}
