/*
 * Builds a small hall as test content and writes it into a pack. Surfaces and effects go straight
 * into the pack, while the room, props, lights and sounds are gathered in a LevelData. That is
 * written as one entry near the end, followed by the mission that starts there.
 */
#include "RenderMgr/tests/Hall.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Hero.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"

namespace
{
// A floor with four walls around it, open to the sky.
void AddRoom(PackWriter& pack, LevelData& level, float width, float depth)
{
    constexpr float height = 4;
    constexpr float thickness = 0.5f;
    // Half the floor plus half a wall, so the walls stand around the floor and not on it: a width
    // of 12 gives 6.25, a depth of 18 gives 9.25.
    const float x = (width + thickness) / 2;
    const float z = (depth + thickness) / 2;
    // Placed one thickness down, so that its top is at height 0, where the walls and props stand.
    AddTerrain(pack, level, "Floor", "tiles", { width, thickness, depth }, { 0, -thickness, 0 });
    AddTerrain(pack, level, "WallLeft", "bricks", { thickness, height, depth }, { -x, 0, 0 });
    AddTerrain(pack, level, "WallRight", "bricks", { thickness, height, depth }, { x, 0, 0 });
    AddTerrain(pack, level, "WallBack", "bricks", { width, height, thickness }, { 0, 0, -z });
    AddTerrain(pack, level, "WallFront", "bricks", { width, height, thickness }, { 0, 0, z });
}

// The pieces join into one string of name, type and values; the space at the end of each keeps it
// apart from the next.
constexpr char Noon[] = "g_keyLightDir float3 0.45 0.8 -0.4 "
                        "g_keyLightColour float4 0.9 0.85 0.75 1 "
                        "g_ClearColor float4 0.44 0.56 0.69 1 "
                        "g_envScale float 1 "
                        "ClothFlap_enable int 1 "
                        "HDR_luminance_A float 0.85 ";
}

void AddHall(PackWriter& pack)
{
    LevelData level;
    AddSurfaces(pack);
    AddDaylight(pack, level, Noon);
    AddRoom(pack, level, 12, 18);
    AddProp(pack, level, "Table", "planks", { 3, 0.9f, 1.2f }, { 0, 0, 5 });
    AddProp(pack, level, "CrateLow", "planks", { 1, 1, 1 }, { -4, 0, -2 }, 15);
    // Stands at height 1, on top of the low crate.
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
    // Right above the ball, with the same x and z.
    AddSpot(level, "SpotBall", 0x60FF80, { -2, 4, 1 }, 6);
    AddTube(level, "TubeWall", 0x4080FF, { 0, 3, 8.5f }, 2, 5);
    AddLocationSound(level);
    AddSoundEmitter(level, "BasinSound", "Play_Water", { 3, 0.6f, 0 }, 10);
    DefineHero(pack, level, "Aldren").SetPlace({ 0, 0, -5 }, 0);
    // Things added to the level after this wouldn't be in the entry.
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/hall"));
    // The same place as the hero's, so the two have to be changed together.
    AddMission(pack, StoryLocations[0].m_pMission, { 0, 0, -5 });
}
