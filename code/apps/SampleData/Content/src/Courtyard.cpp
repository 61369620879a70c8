// The story's second location: the courtyard of the duel, at sundown.
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Guidance.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Masonry.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sky.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>

namespace
{
constexpr RoomPlan Court = { "", -15, 15, 30, 5.5f, false, "cobbles", false, true };
constexpr RoomPlan Passage = { "", 15, 21, 5, 4.5f, true, "tiles", true, false };
constexpr Vec3 Start = Court.At(0, 5);

constexpr char Evening[] = "g_keyLightDir float3 -0.7 0.4 -0.3 "
                           "g_keyLightColour float4 0.8 0.45 0.25 1 "
                           "g_IBLColour float4 0.5 0.55 0.8 1 "
                           "g_ClearColor float4 0 0 0 1 " // it frames the film on a narrow display
                           "CAMERA_ZFar float 450 "
                           "g_envScale float 0.5 "
                           "HDR_min_tonemap_scalar float 0.9 "
                           "HDR_max_tonemap_scalar float 1.2 "
                           "BLOOM_enable bool 1 "
                           "ClothFlap_enable int 1 "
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

void BuildCourt(PackWriter& pack, LevelData& level)
{
    Masonry stone(Court.m_pName);
    BuildRoom(stone, Court);
    BuildRoom(stone, Passage);
    stone.Block(Court.At(0, 15), { 9, 0.03f, 9 }, "tiles");
    stone.Block(Passage.At(0, 5.3f), { 2.4f, 3.2f, 0.1f }, "glow");
    for (const float side : { -1.0f, 1.0f })
    {
        for (const float z : { -1.5f, 31.5f })
            stone.Tower(Court.At(side * 16.5f, z), 2.8f, 12);
        for (const float z : { 7.0f, 15.0f, 23.0f })
        {
            stone.Pillar(Court.At(side * 11.5f, z), 4.5f);
            stone.Banner(Court.At(side * Court.GetInnerHalfWidth(), z + 4, 4.4f), { -side, 0, 0 });
        }
        stone.Block(Court.At(side * 6, 23), { 4, 1.15f, 0.6f }, "bricks");
    }
    stone.Write(pack, level, "Court");
    AddLamp(level, "LampPassage", 0xA0FFC0, Passage.At(0, 2, 3), 8);
    PlaceEffect(level, "FlareGate", "flare", Court.At(0, 29, 4.4f));
}

// Both who fight here have something to hide behind, and something to set off.
void FurnishCourt(PackWriter& pack, LevelData& level)
{
    for (const auto& [side, name] : { std::pair<float, std::string>(-1, "Left"), { 1, "Right" } })
    {
        AddTorch(pack, level, "Torch" + name, Court.At(side * 2.6f, 28));
        AddBreakableWall(pack, level, "Wall" + name, Court.At(side * 4.5f, 9));
        AddBrazier(pack, level, "Brazier" + name, Court.At(side * 7, 15));
        AddCrate(pack, level, "Crate" + name, Court.At(side * 9, 16.5f), side * 20);
        AddBarrel(pack, level, "Barrel" + name, Court.At(side * 8.6f, 13.6f));
    }
    AddFinds(pack, level, { "CHA_VIL_1", "DailyAugurist_2", "COL_MUS_TK2" }, Court.At(-13, 11), { 0, 0, 8 });
    AddFinds(pack, level, { "Hoofnote_2", "Wireless_2", "Challenge_2" }, Court.At(13, 11), { 0, 0, 8 });
}

void GuideThrough(LevelData& level)
{
    AddObjective(level, "CHP_8_M10C_GTE", Court.Between(0, 8));
    AddDialogue(level, "Unease", { { "Player_Actor", "COURTYARD_QUIET" } });
    AddConversation(level, "Unease", Court.Between(8, 12));
    AddGoal(level, "WayOut", Passage.Between(3, 6));
}
}

void AddCourtyard(PackWriter& pack)
{
    LevelData level;
    AddSurfaces(pack);
    AddEffects(pack);
    AddImpactTable(pack, level);
    AddEveningLook(pack);
    AddDaylight(pack, level, Evening);
    AddLocationSound(level, "Play_EveningWind");
    AddTrainedPlayer(pack, level, Start);

    AddEveningSky(pack, level, Court.At(0, 15), { -0.7f, 0.15f, -0.3f });
    BuildCourt(pack, level);
    FurnishCourt(pack, level);
    GuideThrough(level);
    AddNavigation(pack, level, "world/courtyard", { Court.At(-15, 0, -1), Passage.At(15, 6, 2.5f), Start });
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/courtyard"));
    AddVideoMission(pack);
    AddMission(pack, StoryLocations[1].m_pMission, Start);
}
