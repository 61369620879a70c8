// The ramparts, under the open sky: soldiers before the gate, snipers above, and the moat to cross.
#include "Castle.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/ScriptData.h"

namespace
{
constexpr RoomPlan Ramparts = Castle::Ramparts;
constexpr float NearBank = 21; // between these two the moat is deep
constexpr float FarBank = 25;
constexpr float BridgeFrom = 7;
constexpr float BridgeTo = 10;
constexpr float PlatformHeight = 2.6f;

void LayGround(Masonry& stone)
{
    constexpr float Depth = 3;
    constexpr float Width = Ramparts.m_width;
    constexpr float Middle = (NearBank + FarBank) / 2;
    constexpr float Gap = FarBank - NearBank;
    const float farLength = Ramparts.GetLength() - FarBank;
    stone.Block(Ramparts.At(0, NearBank / 2, -Depth), { Width, Depth, NearBank }, "cobbles");
    stone.Block(Ramparts.At(0, FarBank + farLength / 2, -Depth), { Width, Depth, farLength }, "cobbles");
    for (const float side : { -1.0f, 1.0f })
        stone.Block(Ramparts.At(side * (Width - RoomPlan::WallThickness) / 2, Middle, -Depth),
                    { RoomPlan::WallThickness, Depth, Gap });
    stone.Block(Ramparts.At(0, Middle, -Depth - 0.5f), { Width, 0.5f, Gap });
    stone.Water(Ramparts.At(0, Middle, -0.8f), Width, Gap);
    stone.Block(Ramparts.At((BridgeFrom + BridgeTo) / 2, Middle, -0.3f), { BridgeTo - BridgeFrom, 0.3f, Gap },
                "planks");
}

// Along both banks and the bridge, so that nobody walks into the water. A dash goes over it.
void AddParapets(Masonry& stone)
{
    constexpr float Height = 0.9f;
    constexpr float Thickness = 0.4f;
    const float wall = Ramparts.GetInnerHalfWidth();
    for (const float z : { NearBank - Thickness / 2, FarBank + Thickness / 2 })
        for (const auto& [from, to] : { std::pair(-wall, BridgeFrom), { BridgeTo, wall } })
            stone.Block(Ramparts.At((from + to) / 2, z), { to - from, Height, Thickness }, "bricks");
    for (const float x : { BridgeFrom + 0.1f, BridgeTo - 0.1f })
        stone.Block(Ramparts.At(x, (NearBank + FarBank) / 2), { 0.2f, Height, FarBank - NearBank }, "planks");
}
}

void Castle::AddRamparts()
{
    const RoomPlan& room = Ramparts;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    LayGround(stone);
    AddParapets(stone);
    AddLowWalls(stone, RampartsWalls);
    for (const Vec3& nest : { room.At(-9.6f, 29), room.At(9.6f, 37) })
        stone.Block(nest, { 3, PlatformHeight, 3 }, "bricks"); // unlike the wall behind it
    stone.Write(m_pack, m_level, "Ramparts");
    AddTorches(room, { 3, 10, 18, 32 });
    for (const float side : { -1.0f, 1.0f })
        AddLamp(m_level, side < 0 ? "MoonLeft" : "MoonRight", 0x7088B0, room.At(side * 5, 34, 5), 13);
    AddSoundEmitter(m_level, "MoatSound", "Play_Water", room.At(0, (NearBank + FarBank) / 2), 12);
    AddPitfall(m_level, "Drowning",
               { room.At(0, (NearBank + FarBank) / 2, -4), { room.m_width, 3, FarBank - NearBank } });
    AddGate(m_pack, m_level, "BridgeGate", room.At((BridgeFrom + BridgeTo) / 2, NearBank - 0.4f));
    AddFinds(m_pack, m_level, { "CHA_ALY_2", "Wireless_1" }, room.At(-10.6f, 4), { 0, 0, 2.5f });
    AddPickup(m_pack, m_level, "Keepsake", "Medal", room.At(-8, 33));

    // Before the gate.
    AddAdvice(m_level, "CHP_2_QVT_STC", room.Between(0, 6));
    AddWave("M10A_SPAWN_B1_1", 2, 2,
            { { "NME_Cover", room.At(-6, 15) },
              { "NME_Cover", room.At(6, 15) },
              { "NME_Cover", room.At(0, 16) },
              { "NME_Cover", room.At(2, 18) } });
    AddWave("M10A_SPAWN_B1_1_LegItSpawner", 2, 2,
            { { "NME_Cover", room.At(-6, 15) },
              { "NME_Cover", room.At(6, 15) },
              { "NME_Cover", room.At(0, 16) } });
    AddWave("M10A_SPAWN_B1_1_Reinforce", 2, 2,
            { { "NME_Dueler", room.At(-4, 17) }, { "NME_Dueler", room.At(4, 17) } });
    AddZone("M10A_REG_A_EnemyProximityTest_2", { room.At(0, -5), { room.m_width, room.m_height, 10 } });
    AddLine("M10A_REG_B1_OutOntoFirstAlley", room, 6);
    AddPlace("M10A_LOC_B_T+VFollowPoint", room.At(3, 10));
    AddScriptedTalk("REG_Dialogue_HVa_SD05", Velmira, "CASTLE_BATTLEMENTS");

    // The near bank.
    AddAdvice(m_level, "CHP_0_QVT_LONS", room.Between(6, 16));
    AddWave("M10A_SPAWN_B1_3", 3, 1, { { "NME_Sniper", room.At(-9.6f, 29, PlatformHeight) } });
    AddLine("M10A_REG_B1_Alley1Spawn", room, 12);
    // He begins behind a wall at the side. The box reaches over the whole width, so that nobody passes it by.
    LevelData::Node& checkpoint =
        AddCheckpoint(m_level, "RampartsCheckpoint", RampartsWalls[2].Behind(), { 2 * room.m_width, 3, 3 })
            .SetText("TriggerOnce", "true");
    GiveFriendsStart(checkpoint, RampartsWalls[2].Behind(-1.6f), RampartsWalls[2].Behind(1.6f));

    // Over the moat. His friends take the bridge, and so may he.
    constexpr char Light[] = "WayOverTheMoat";
    constexpr char NextLight[] = "WayToTheCourt";
    AddWayLight(Light, room.At(0, 28));
    AddWayLight(NextLight, room.At(0, 39.6f));
    AddZone("BeforeTheMoat", room.Between(0, FarBank));
    ScriptData(m_level, "MoatLightScript")
        .Line("WaitForRegionActive", "BeforeTheMoat")
        .Spawn(Light)
        .Spawn(NextLight);
    AddRemoval(m_level, "MoatCrossed", room.Between(FarBank + 0.8f, 40), { Light, "Help:CHP_8_M10C_UACG" });
    AddRemoval(m_level, "CourtReached", Court.Between(0, Court.GetLength()), { NextLight });
    AddLine("M10A_REG_B1_Alley1SpawnBeneathGuy", room, 16);
    OpenGateAt("BridgeGate", "M10A_REG_B1_Alley1SpawnBeneathGuy");
    AddTip(m_level, "CHP_8_M10C_UACG", room.Between(17.8f, NearBank)); // the script shows it too, for a while
    AddRegion(m_level, "FarBank", "Region_FlitstrideTo", room.Between(FarBank + 0.8f, 33));
    AddRegion(m_level, "NearBank", "Region_FlitstrideTo", room.Between(13.5f, NearBank - 0.8f));
    AddWave("M10A_SPAWN_B2_2", 2, 1, { { "NME_Cover", room.At(3, 37) } });
    AddDialogue(m_level, "OverTheBridge", { { Tobbin, "CASTLE_BRIDGE" } });
    AddConversation(m_level, "OverTheBridge", room.Between(16, NearBank)).Change("ActorsMaxDistance", 60.0f);

    // The far bank.
    AddAdvice(m_level, "CHP_2_QVT_WYF", room.Between(FarBank, 39));
    AddLine("M10A_REG_B2_GuysThroughDoor", room, 26);
    AddLine("M10A_REG_B2_HoleExplosion", room, 29);
    AddPlace("M10A_LOC_B_HitFromPos_1", room.At(0, 36));
    AddWave("M10A_SPAWN_B2_3", 1.5f, 2,
            { { "NME_Cover", room.At(-5, 36.5f) }, { "NME_Cover", room.At(5, 37.5f) } });
    AddWave("M10A_SPAWN_B2_3_Sniper", 1.5f, 1, { { "NME_Sniper", room.At(9.6f, 37, PlatformHeight) } });

    // Where the friends fight from: by low walls, on the side away from the enemy. Tobbin keeps to the left
    // end and Velmira to the right one, so that the hero has room between them. They take the cover that is
    // nearest to these places and free: these lie so far back that it is never beyond the wall.
    constexpr Vec3 Left = { -1.2f, 0, -1.1f };
    constexpr Vec3 Right = { 1.2f, 0, -1.1f };
    constexpr struct
    {
        LowWall m_tobbins;
        LowWall m_velmiras;
    } posts[] = { { RampartsWalls[0], RampartsWalls[0] },
                  { RampartsWalls[2], RampartsWalls[2] },
                  { RampartsWalls[3], RampartsWalls[3] },
                  { RampartsWalls[1], RampartsWalls[4] }, // whose left end is too near to a sniper's nest
                  { RampartsWalls[5], RampartsWalls[5] },
                  { CourtWalls[0], CourtWalls[0] } };
    for (int i = 0; i < std::ssize(posts); ++i)
    {
        AddPlace("M10A_LOC_BabyTobbin_" + std::to_string(i + 1), posts[i].m_tobbins.Behind() + Left);
        AddPlace("M10A_LOC_BabyVelmira_" + std::to_string(i + 1), posts[i].m_velmiras.Behind() + Right);
    }

    // The mission forgets these when he runs ahead of them.
    for (const auto& [from, to, spawner] : { std::tuple(8.0f, 12.0f, "M10A_SPAWN_A_1_Reinforce"),
                                             { 26.0f, 33.0f, "M10A_SPAWN_B1_1_Reinforce" },
                                             { 41.0f, 53.0f, "M10A_SPAWN_B2_3" } })
        AddRemoval(m_level, std::string("LeftBehind:") + spawner, room.Between(from, to), { spawner })
            .SetItems("Disflitstride", { "TRUE" });
}
