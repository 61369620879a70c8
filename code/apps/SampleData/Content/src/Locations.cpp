#include "SampleData/Content/Locations.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PackWriter.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>

namespace
{
// A floor with four walls around it, open to the sky.
void AddRoom(PackWriter& pack, LevelData& level, float width, float depth)
{
    constexpr float height = 4;
    constexpr float thickness = 0.5f;
    const float x = (width + thickness) / 2;
    const float z = (depth + thickness) / 2;
    AddTerrain(pack, level, "Floor", "tiles", { width, thickness, depth }, { 0, -thickness, 0 });
    AddTerrain(pack, level, "WallLeft", "bricks", { thickness, height, depth }, { -x, 0, 0 });
    AddTerrain(pack, level, "WallRight", "bricks", { thickness, height, depth }, { x, 0, 0 });
    AddTerrain(pack, level, "WallBack", "bricks", { width, height, thickness }, { 0, 0, -z });
    AddTerrain(pack, level, "WallFront", "bricks", { width, height, thickness }, { 0, 0, z });
}

constexpr char Noon[] = "g_keyLightDir float3 0.45 0.8 -0.4 "
                        "g_keyLightColour float4 0.9 0.85 0.75 1 "
                        "g_ClearColor float4 0.44 0.56 0.69 1 "
                        "g_envScale float 1 "
                        "ClothFlap_enable int 1 "
                        "HDR_luminance_A float 0.85 ";
constexpr char Evening[] = "g_keyLightDir float3 -0.7 0.4 -0.3 "
                           "g_keyLightColour float4 0.8 0.45 0.25 1 "
                           "g_IBLColour float4 0.5 0.55 0.8 1 "
                           "g_ClearColor float4 0.35 0.25 0.3 1 "
                           "g_envScale float 0.5 "
                           "BLOOM_enable bool 1 "
                           "LUT_enable bool 1 "
                           "LUT_strength float 0.7 "
                           "g_t_LUT0 tex evening ";

// Warm where it is bright, blue in the shadows.
void AddEveningLook(PackWriter& pack)
{
    constexpr int Size = 32;
    std::vector<Picture> layers;
    for (int blue = 0; blue < Size; ++blue)
        layers.emplace_back(Size, Size,
                            [blue](int red, int green)
                            {
                                const int brightness = (3 * red + 6 * green + blue) / 10;
                                const auto turn = [&](int value, int dark, int bright)
                                {
                                    const int tint = dark + (bright - dark) * brightness / Size;
                                    return std::clamp((value * 8 + tint) * 255 / (8 * (Size - 1)), 0, 255);
                                };
                                return 0xFF000000u | turn(red, -8, 24) << 16 | turn(green, 0, 8) << 8 |
                                       turn(blue, 24, -24);
                            });
    AddVolumeTexture(pack, "evening", layers);
}

void WriteMission(PackWriter& pack, LevelData& mission, const std::string& name)
{
    mission.Add("MissionData").Set("Type", "MissionData").SetItems("MissionName", { name });
    mission.Write(pack.Add(RESTYPE_CREATIONDATA, "missions/" + name));
}

void AddMission(PackWriter& pack, const std::string& name, const Vec3& start)
{
    LevelData mission;
    AddStart(mission, "Loc:" + name, start);
    WriteMission(pack, mission, name);
}
}

void AddVideoMission(PackWriter& pack)
{
    LevelData mission;
    WriteMission(pack, mission, "missionplayvideo");
}

void AddHall(PackWriter& pack)
{
    LevelData level;
    AddSurfaces(pack);
    AddDaylight(pack, level, Noon);
    AddRoom(pack, level, 12, 18);
    AddProp(pack, level, "Table", "planks", { 3, 0.9f, 1.2f }, { 0, 0, 5 });
    AddProp(pack, level, "CrateLow", "planks", { 1, 1, 1 }, { -4, 0, -2 }, 15);
    AddProp(pack, level, "CrateHigh", "planks", { 0.7f, 0.7f, 0.7f }, { -4, 1, -2 }, 40);
    AddProp(pack, level, "PillarLeft", "tiles", { 0.8f, 4, 0.8f }, { -3.5f, 0, 7 });
    AddProp(pack, level, "PillarRight", "tiles", { 0.8f, 4, 0.8f }, { 3.5f, 0, 7 });
    AddBall(pack, level, "Ball", 0.6f, { -2, 0, 1 });
    AddFence(pack, level, "Fence", { 3, 1.5f, 0 }, { -4, 0, 3 }, 30);
    AddBasin(pack, level, "Basin", { 4, 0.6f, 4 }, { 3, 0, 0 });
    AddEffects(pack);
    AddImpactTable(pack, level);
    AddTorch(pack, level, "TorchLeft", { -5.3f, 0, 1 });
    AddTorch(pack, level, "TorchRight", { 5.3f, 0, 3 });
    AddLamp(level, "LampTable", 0xFFD9A0, { 0, 2.5f, 5 }, 6);
    AddSpot(level, "SpotBall", 0x60FF80, { -2, 4, 1 }, 6);
    AddTube(level, "TubeWall", 0x4080FF, { 0, 3, 8.5f }, 2, 5);
    AddLocationSound(level);
    AddSoundEmitter(level, "BasinSound", "Play_Water", { 3, 0.6f, 0 }, 10);
    AddPlayer(pack, level, { 0, 0, -5 });
    AddNavigation(pack, level, "world/hall", { { -6, -1, -9 }, { 6, 2.5f, 9 }, { 0, 0, -5 } });
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/hall"));
    AddMission(pack, StoryLocations[0].m_pMission, { 0, 0, -5 });
}

void AddCourtyard(PackWriter& pack)
{
    LevelData level;
    AddSurfaces(pack);
    AddEveningLook(pack);
    AddDaylight(pack, level, Evening);
    AddRoom(pack, level, 24, 24);
    AddProp(pack, level, "Well", "tiles", { 2, 1, 2 }, { 0, 0, 0 }, 45);
    AddProp(pack, level, "CartLeft", "planks", { 1.5f, 1.2f, 3 }, { -7, 0, 4 }, 20);
    AddProp(pack, level, "CartRight", "planks", { 1.5f, 1.2f, 3 }, { 7, 0, 2 }, -35);
    AddEffects(pack);
    AddImpactTable(pack, level);
    AddTorch(pack, level, "TorchLeft", { -3, 0, -2 });
    AddTorch(pack, level, "TorchRight", { 3, 0, -2 });
    PlaceEffect(level, "FlareGate", "flare", { 0, 3, 10 });
    AddTerrain(pack, level, "ParapetLeft", "bricks", { 4, 1.1f, 0.5f }, { -5, 0, 8 });
    AddTerrain(pack, level, "ParapetRight", "bricks", { 4, 1.1f, 0.5f }, { 5, 0, 8 });
    AddLamp(level, "LampWell", 0xFF8040, { 0, 3, 0 }, 12);
    AddLamp(level, "LampGate", 0xA0FFC0, { 0, 3, 10 }, 8);
    AddLocationSound(level, "Play_EveningWind");
    AddPlayer(pack, level, { 0, 0, -9 });
    AddNavigation(pack, level, "world/courtyard", { { -12, -1, -12 }, { 12, 2.5f, 12 }, { 0, 0, -9 } });
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/courtyard"));
    AddVideoMission(pack);
    AddMission(pack, StoryLocations[1].m_pMission, { 0, 0, -9 });
}
