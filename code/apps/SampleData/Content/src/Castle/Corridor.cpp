// The corridor: the friends, the roof that is blown in, the dash, and the first soldiers.
#include "Castle.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/PathData.h"
#include "SampleData/Formats/ScriptData.h"

#include <cstring>

namespace
{
constexpr RoomPlan Corridor = Castle::Corridor;

// One after the other, while the hero can see it.
void LetRoofFall(PackWriter& pack, LevelData& level)
{
    constexpr float Under = 5.4f;
    AddRegion(level, "RoofFalls", "Region_None", Corridor.Between(19, 30));
    ScriptData script(level, "RoofScript");
    script.Line("WaitForRegionActive", "RoofFalls");
    int count = 0;
    for (const float x : { -3.0f, 3.0f, 0.0f })
    {
        const std::string number = std::to_string(count++);
        for (const char* effect : { "blast", "dust" })
        {
            const std::string name = std::string("Roof_") + effect + number;
            DefineEffect(level, name, effect, true)
                .Set("Creation", "OnDemand")
                .Set("DefaultState", "On")
                .Set("AudioStartEvent", strcmp(effect, "blast") == 0 ? "Play_Explosion" : "Play_Collapse")
                .Set("Position", Corridor.At(x, 25, Under));
            script.Spawn(name);
        }
        AddCrate(pack, level, "RoofPiece" + number, Corridor.At(x * 1.8f, 30, Under - 1), 35 * x)
            .Change("Creation", "OnDemand");
        if (x != 0)
            script.Spawn("RoofPiece" + number);
        script.Line("WaitForTime", 0.8f);
    }
}

// In peace. Each tip takes the place of the one before it.
void TeachCover(LevelData& level)
{
    const RegionBox lesson = Corridor.Between(3, 17);
    AddTip(level, "Demo_CHP_1_M01_CT", lesson);
    for (const char* tip : { "TIP_COVER", "TIP_ON" })
        AddTip(level, tip, lesson).Change("Creation", "OnDemand");
    ScriptData(level, "CoverLesson")
        .Line("WaitForRegionActive", "Help:Demo_CHP_1_M01_CT")
        .Line("WaitForPlayerInCover", "InCover")
        .Spawn("Help:TIP_COVER")
        .Line("WaitForPlayerInCover", "OutOfCover")
        .Spawn("Help:TIP_ON");
    AddRemoval(level, "CoverLearnt", Corridor.Between(19, Corridor.GetLength()),
               { "CoverLesson", "Help:Demo_CHP_1_M01_CT", "Help:TIP_COVER", "Help:TIP_ON" });
}

// When the first soldiers are there, and he hides from them.
void TeachFighting(PackWriter& pack, LevelData& level)
{
    // Only on the easiest level the view holds on to a foe. This wall, out of the way, tells the script.
    constexpr char EasyWall[] = "EasyWall";
    AddBreakableWall(pack, level, EasyWall, { 60, 0, 0 })
        .Change("MediumActive", false)
        .Change("HardActive", false);

    const RegionBox fight = Corridor.Between(20, 39);
    for (const char* tip : { "CHP_2_QVT_UPBE", "TIP_HOLD" })
        AddAdvice(level, tip, fight).Change("Creation", "OnDemand").SetText("TriggerOnce", "true");
    ScriptData(level, "FightingLesson")
        .Line("WaitForObjectExistence", "UntilAllExist")
        .With("Object", "M10A_SPAWN_A_1")
        .Line("WaitForTime", 17.0f)
        .Line("WaitForPlayerInCover", "InCover")
        .Line("WaitForTime", 4.0f)
        .Spawn("Help:CHP_2_QVT_UPBE")
        .Line("WaitForTime", 12.0f)
        .Line("WaitForObjectExistence", "UntilAllExist")
        .With("Object", EasyWall)
        .Spawn("Help:TIP_HOLD");
}
}

void Castle::AddCorridor()
{
    const RoomPlan& room = Corridor;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    AddBanners(stone, room, { 6, 14, 22, 34, 44 });
    AddLowWalls(stone, CorridorWalls);
    for (const float side : { -4.4f, 4.4f }) // so far back that no view from the low wall meets them
        stone.Pillar(room.At(side, 21.8f), room.m_height - 0.35f);
    AddLanterns(stone, room, { 3.5f, 14, 24.5f, 35, 45.5f });
    stone.Write(m_pack, m_level, "Corridor");
    AddTorches(room, { 2, 12, 22, 32, 42 });
    AddBreakableWall(m_pack, m_level, "CrumblingWall", room.At(-4.6f, 32.5f));
    AddGate(m_pack, m_level, "CorridorGate", room.At(0, 51));

    // The friends lead on, each along his side.
    for (const auto& [name, x, z] : { std::tuple("M10A_PATH_A_Tobbin_Original", 5.2f, 4.0f),
                                      { "M10A_PATH_A_Velmira_Original", -5.2f, 5.0f } })
        DescribePath(m_level.Add(name).Set("EntityType", "Path").Set("Creation", "Immediate"),
                     { room.At(x, z), room.At(x, 12), room.At(x, 20) });
    TeachCover(m_level);
    AddZone("M10A_REG_A_ActivateFirstCheckpoint", room.Between(1, 8)).SetText("TriggerOnce", "true");
    AddScriptedCheckpoint("M10A_REG_Checkpoint_1", room.At(0, 3), room.At(5.2f, 4), room.At(-5.2f, 5));
    AddZone("M10A_REG_A_NPC_MOVETOPOS", room.Between(17, 24)).Change("Creation", "OnDemand");
    AddWayLight("M10A_OBJ_1", room.At(1.1f, 50)); // seen from afar, the middle is behind the crosshair

    // The blasts come from ahead, and the dash ends at the wall.
    AddLine("M10A_REG_A_RaftersFall", room, 19);
    AddPlace("M10A_LOC_A_HitFromPos_1", room.At(-3, 23));
    AddPlace("M10A_LOC_A_HitFromPos_3", room.At(3, 24));
    AddPlace("M10A_LOC_A_HitFromPos_2", room.At(0, 51));
    AddPlace("M10A_LOC_A_FlitstrideGeoLock", room.At(0, 19.4f));
    m_level.Add("M10A_LOC_A_FlitstrideGeoLockLookAt")
        .Set("EntityType", "Locator")
        .Set("Creation", "Immediate")
        .SetPlace(CorridorWalls[1].m_middle + WorldUp * 1.2f, 0);
    AddZoomCamera(m_level, "ZOOM_CAMERA", "M10A_LOC_A_FlitstrideGeoLockLookAt", 0.6f)
        .Change("Creation", "OnDemand");
    LetRoofFall(m_pack, m_level);
    TeachFighting(m_pack, m_level);

    AddPlace("LOC_COVER_HL_Tobbin_2", room.At(4.4f, 21), 180);
    AddPlace("LOC_COVER_HR_Velmira_2", room.At(-4.4f, 21), 180);
    // They keep to that cover until a soldier has come past the hero's wall, and leave it also for one behind
    // them. Did it reach beyond that wall, they would run among the soldiers.
    AddZone("M10A_REG_A_EnemyProximityTest_1", room.Between(-room.m_near, 27));
    // The hero is held for so long.
    AddWave("M10A_SPAWN_A_1", 5.5f, 2,
            { { "NME_Cover", room.At(-4, 41) },
              { "NME_Cover", room.At(4, 41) },
              { "NME_Cover", room.At(0, 42.5f) } });
    AddWave("M10A_SPAWN_A_1_Reinforce", 1, 2,
            { { "NME_Cover", room.At(-3, 44) },
              { "NME_Cover", room.At(3, 44) },
              { "NME_Cover", room.At(0, 45) } });
    AddWave("M10A_SPAWN_A_1_Reinforce_2", 2, 1,
            { { "NME_Dueler", room.At(4, 43) }, { "NME_Dueler", room.At(-4, 43) } });

    AddLine("M10A_REG_A_SpawnNME_2", room, 39);
    AddPlace("M10A_LOC_B1_Objective_1", room.At(0, 45));
    AddPlace("M10A_LOC_B1_Post3rdWowTeleport", room.At(3, 47));
    // The gate opens for him when they are beaten: nobody runs past them.
    constexpr char Opening[] = "M10A_REG_A_ExplosionSting";
    AddWave("M10A_SPAWN_A_2", 1.5f, 2,
            { { "NME_Cover", room.At(3, 49) },
              { "NME_Cover", room.At(-3, 49) },
              { "NME_Dueler", room.At(4.6f, 45) } }, // whoever runs to the gate is in the middle
            { Opening });
    AddLine(Opening, room, 46).Change("Creation", "OnDemand");
    OpenGateAt("CorridorGate", Opening);
    // They do not come again after a retry beyond them. The mission makes its braziers for the way on.
    ScriptData(m_level, "RetryScript")
        .Line("WaitForObjectExistence", "UntilAllExist")
        .With("Object", "M10A_BRA_4:Brazier_PU")
        .Line("WaitForObjectExistence", "UntilNoneExist")
        .With("Object", Opening)
        .Spawn(Opening);

    AddAdvice(m_level, "TIP_GATE", room.Between(45, room.GetLength()));
    AddRemoval(m_level, "GateIsFree", room.Between(0, room.GetLength()), { "Help:TIP_GATE" })
        .Change("Creation", "OnDemand");
    constexpr char GateLight[] = "WayThroughTheGate";
    AddWayLight(GateLight, Ramparts.At(0, 0.5f));
    AddZone("BeforeTheGate", room.Between(42, room.GetLength())); // also after a retry
    ScriptData(m_level, "GateLightScript")
        .Line("WaitForObjectExistence", "UntilAllExist")
        .With("Object", Opening)
        .Spawn("GateIsFree")
        .Line("WaitForRegionActive", "BeforeTheGate")
        .Spawn(GateLight);
    AddRemoval(m_level, "GatePassed", Ramparts.Between(1, Ramparts.GetLength()), { GateLight });
    AddScriptedCheckpoint("M10A_REG_Checkpoint_2", room.At(0, 43), room.At(3, 42), room.At(-3, 42));
    AddPlace("LOC_COVER_HL_Tobbin_1", room.At(1.7f, 50.45f), 180);
    AddPlace("LOC_COVER_HR_Velmira_1", room.At(-1.7f, 50.45f), 180);

    AddScriptedTalk("REG_Dialogue_HVa_SD02_Part1", Velmira, "CASTLE_ROOF");
    AddScriptedTalk("REG_Dialogue_HVa_SD02_Part3", Tobbin, "CASTLE_ABOVE");
    AddScriptedTalk("REG_Dialogue_HVa_SD03", Velmira, "CASTLE_WALL");
    AddScriptedTalk("REG_Dialogue_HVa_SD04", Tobbin, "CASTLE_GATE");
    AddDialogue(m_level, "Meeting", { { Tobbin, "CASTLE_WAY" } });
    AddConversation(m_level, "Meeting", room.Between(1, 10));
}
