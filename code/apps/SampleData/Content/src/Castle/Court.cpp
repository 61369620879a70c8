// The court, which is held while the door of the keep is opened, and the keep's hall, where the mission ends.
#include "Castle.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/ScriptData.h"

namespace
{
// Puts up stone, banners and lamps first, then lays the named regions, waves, places and scripts
// that carry the fight and the ending. AddCourt drives it all and hands its pack and level to the
// helpers above it. The pieces find one another by name, so a gate, marker, region or dialogue and
// the string that refers to it must change together. Entries whose creation is on demand wait
// until their name is spawned, as the two scripts here do for the last region, the inside tip and
// the removal of the door tip.
constexpr RoomPlan Court = Castle::Court;
constexpr RoomPlan Keep = Castle::Keep;

LevelData::Node& AddLocator(LevelData& level, const std::string& name, const Vec3& position)
{
    return level.Add(name).Set("EntityType", "Locator").Set("Creation", "Immediate").SetPlace(position, 0);
}

// The hall, and through the bars of its inner door the next one.
void BuildKeep(PackWriter& pack, LevelData& level)
{
    // Begins exactly where the keep ends, so Next.At(x, 0) lies in the doorway between the two,
    // and the bars and the region below are measured from there.
    constexpr RoomPlan Next = { "", Keep.m_far, Keep.m_far + 7, 7, 4.5f, true, "tiles", true, false };
    constexpr float Carpet = 2.4f;
    Masonry stone(Keep.m_pName);
    BuildRoom(stone, Keep);
    BuildRoom(stone, Next);
    // Blocks are centred on their place along the floor: 10 long about 6 covers 1 to 11, so the
    // carpet ends where the objective's place lies.
    stone.Block(Keep.At(0, 6), { Carpet, 0.02f, 10 }, "banner");
    stone.Block(Next.At(0, 3.5f), { Carpet, 0.02f, 5 }, "banner");
    // The bars stand 0.4 apart and are 0.06 thick, which leaves gaps of 0.34.
    for (const float x : { -1.2f, -0.8f, -0.4f, 0.0f, 0.4f, 0.8f, 1.2f })
        stone.Block(Next.At(x, 0), { 0.06f, RoomPlan::DoorHeight, 0.06f }, "metal");
    // Slightly deeper than the upright bars, 0.09 against 0.06, so each face stands out by 0.015
    // and does not coincide with theirs.
    for (const float height : { 0.3f, 1.3f, 2.3f, 3.3f })
        stone.Block(Next.At(0, 0, height), { RoomPlan::DoorWidth, 0.08f, 0.09f }, "metal");
    AddRegion(level, "InnerDoor", "Region_NoFlitstride",
              { Next.At(0, 0.3f), { RoomPlan::DoorWidth, 2, 0.6f } }); // he would fit between the bars
    for (const float x : { -1.8f, 1.8f })
        stone.Banner(Next.At(x, 6.4f, 3.6f), { 0, 0, -1 });
    // Only Write is given the pack and the level, so stonework has to be added before it.
    stone.Write(pack, level, "Keep");
    AddLamp(level, "KeepLight", 0xFFC880, Keep.At(0, 7, 3), 10);
    AddLamp(level, "NextLight", 0xFFC880, Next.At(0, 3.5f, 3), 9);
}

// Velmira works at it for more than a minute, if nobody stops her.
void LockDoor(PackWriter& pack, LevelData& level)
{
    AddGate(pack, level, "KeepDoor", Court.At(0, 27));
    AddLocator(level, "KeepMarker", Court.At(-1, 25.2f));
    // Finds its gate and the place where she stands by the names given just above. It lies 0.2
    // before the gate, on the court's side.
    LevelData::Node& door = level.Add("M10A_LOC_B3_HackDoorEntity")
                                .Set("EntityType", "HackDoor")
                                .Set("Creation", "OnDemand")
                                .Set("Position", Court.At(0, 26.8f, 1.2f))
                                .Set("DoorUnlocker", Velmira)
                                .Set("NPCMarker", "KeepMarker")
                                .Set("Door", "KeepDoor")
                                .Set("FaceDoor", true)
                                .Set("DoorUnlockTime", 75.0f)
                                .Set("HUDName", "CHA_ALY_3");
    // Each share makes one string that serves as the name of the dialogue, as its text and as the
    // door's value: "50" gives CASTLE_DOOR50, set under Dialog50.
    for (const char* share : { "100", "50", "25", "0" })
    {
        const std::string line = std::string("CASTLE_DOOR") + share;
        AddDialogue(level, line, { { Velmira, line } });
        door.Set(("Dialog" + std::string(share)).c_str(), line);
    }
}

// The mission ends in the hall, by itself, once his friends have spoken: they hold him until then.
void EndAfterLastWord(LevelData& level)
{
    // Begins 1 past the doorway, so standing on the threshold does not count as being inside.
    const RegionBox hall = Keep.Between(1, Keep.GetLength());
    AddDialogue(level, "LastWord", { { Tobbin, "CASTLE_INSIDE" }, { Velmira, "CASTLE_GORVATH" } }, true);
    AddConversation(level, "LastWord", hall).Change("ActorsMaxDistance", 60.0f);
    AddRegion(level, "InKeep", "Region_None", hall);
    AddRegion(level, "M10A_REG_C_InsideAfterDoorHack", "Region_None", hall).Change("Creation", "OnDemand");
    // The last region has the same box as InKeep, so whoever set off the script is already within
    // it when it appears. The wait is a fixed time and does not listen to the talk: longer lines
    // need a longer wait.
    ScriptData(level, "LastWordScript")
        .Line("WaitForRegionActive", "InKeep")
        .Line("WaitForTime", 6.0f)
        .Spawn("M10A_REG_C_InsideAfterDoorHack");
}
}

void Castle::AddCourt()
{
    const RoomPlan& room = Court;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    AddBanners(stone, room, { 6, 14, 22 });
    AddLowWalls(stone, CourtWalls);
    for (const float side : { -5.0f, 5.0f })
        stone.Banner(room.At(side, 27.35f, 5.5f), { 0, 0, -1 });
    stone.Write(m_pack, m_level, "Court");
    AddTorches(room, { 4, 12, 20 });
    for (const float side : { -3.2f, 3.2f })
        AddTorch(m_pack, m_level, side < 0 ? "DoorTorchLeft" : "DoorTorchRight", room.At(side, 26.9f));
    for (const float side : { -1.0f, 1.0f })
        AddLamp(m_level, side < 0 ? "CourtLeft" : "CourtRight", 0x7088B0, room.At(side * 7, 13, 6), 17);
    AddLamp(m_level, "DoorLight", 0xFFB870, room.At(0, 24.5f, 3.5f), 9);
    BuildKeep(m_pack, m_level);
    LockDoor(m_pack, m_level);

    // The objective and the zone below share one box, so both answer to the same step into the
    // court.
    AddObjective(m_level, "CHP_8_M10C_GTE", room.Between(0.6f, 13));
    AddZone("M10A_REG_B3_FarSideAttack", room.Between(0.6f, 13));
    AddWave("M10A_SPAWN_B3_Far_1", 1, 1, { { "NME_Cover", room.At(-7, 12) } });
    AddWave("M10A_SPAWN_B3_Far_2", 1, 1, { { "NME_Cover", room.At(7, 12) } });
    AddLine("M10A_REG_B3_DoorHackStart", room, 15);
    // On the door's side of the walls: the next foes come after him.
    AddScriptedCheckpoint("M10A_REG_Checkpoint_3", room.At(0, 20.3f), room.At(2.5f, 21.5f),
                          room.At(-2.5f, 21.5f));
    AddTip(m_level, "TIP_DOOR", room.Between(15, room.GetLength()))
        .Change("TimeToDisplay", 20.0f); // it must not lie over the whole fight
    // The whole court, because he may stand anywhere in it when the door opens. The tip and the
    // removal below then take effect without his having to move to them.
    const RegionBox court = room.Between(0, room.GetLength());
    AddTip(m_level, "TIP_INSIDE", court).Change("Creation", "OnDemand");
    AddRemoval(m_level, "DoorIsOpen", court, { "Help:TIP_DOOR" }).Change("Creation", "OnDemand");

    // Four names for two places: 1 and 2 lie at -7, 3 and 4 at -5.
    const struct
    {
        const char* m_pNumber;
        Vec3 m_position;
    } covers[] = { { "1", room.At(-7, 20.9f) },
                   { "4", room.At(-5, 20.9f) },
                   { "3", room.At(-5, 20.9f) }, // the hero may be at the middle wall
                   { "2", room.At(-7, 20.9f) } };
    for (const auto& cover : covers)
        AddPlace(std::string("M10A_LOC_B3_HackDoorTobbinCover_") + cover.m_pNumber, cover.m_position);
    // Reaches from -8 to -6 across and from 20.5 to 22.5 along, so it holds covers 1 and 2 but not
    // 3 and 4. Moving those two means moving this as well.
    AddZone("M10A_REG_B_TobbinInPosition", { room.At(-7, 21.5f), { 2, 3, 2 } });
    // The way light M10A_OBJ_2a stands at the middle of this zone and leads him into it.
    AddZone("M10A_REG_B_AldrenInPosition", { room.At(6, 21.5f), { 5, 3, 3 } });

    // They come for the hero: who shoots at Velmira stops her work.
    AddWave(
        "M10A_SPAWN_HACK_1", 1, 2,
        { { "NME_Cover", room.At(-7, 8) }, { "NME_Cover", room.At(7, 8) }, { "NME_Cover", room.At(0, 6) } })
        .Set("SetSpawnedTarget", "Aldren");
    // The script makes it together with the first. Two duellers at once leave him no cover.
    AddWave("M10A_SPAWN_HACK_2", 12, 1,
            { { "NME_Dueler", room.At(-9, 12) }, { "NME_Dueler", room.At(9, 12) } })
        .Change(NameKey::MakeIndexed("Rate", 0), 14.0f)
        .Set("SetSpawnedTarget", "Aldren");
    AddWave("M10A_SPAWN_HACK_3", 1, 2,
            { { "NME_Cover", room.At(11, 12) },
              { "NME_Cover", room.At(11, 9) },
              { "NME_Elite", room.At(9, 10) } })
        .Set("SetSpawnedTarget", "Aldren");
    AddPlace("M10A_LOC_B_POI", room.At(13, 11));
    // To the right of the door, while Velmira's marker is at -1: they do not stand in each other's
    // way.
    AddLocator(m_level, "M10A_LOC_B3_HackDoorNPCPos_Tobbin", room.At(2.2f, 25));
    AddPlace("M10A_LOC_Checkpoint_3_Aldren", room.At(0, 16.3f));

    // Inside.
    EndAfterLastWord(m_level);
    AddPlace("M10A_LOC_C_VelsaGoto_1", Keep.At(-2, 8));
    AddPlace("M10A_LOC_C_TobbinGoto_1", Keep.At(2, 8));
    AddPlace("M10A_LOC_B3_Objective_1", Keep.At(0, 11));
    AddWayLight("M10A_OBJ_2", room.At(0, 22));
    AddWayLight("M10A_OBJ_2a", room.At(6, 21.5f));
    AddWayLight("M10A_OBJ_3", Keep.At(0, 0.5f)); // by the door: from the side, the hall lies behind a wall
    // The appearance of the way light in the keep is the signal. That light must therefore stay on
    // demand: if it were there from the start, the door tip would be taken away and the inside tip
    // shown too early.
    ScriptData(m_level, "ExitScript")
        .Line("WaitForObjectExistence", "UntilAllExist")
        .With("Object", "M10A_OBJ_3")
        .Line("ShowText", "CHP_8_M10C_GTE", 0.0f, false)
        .Spawn("DoorIsOpen")
        .Spawn("Help:TIP_INSIDE");

    // Three stand on the ramparts and three in the court. The number becomes part of the full
    // name, so "4" gives M10A_BRA_4:Brazier_PU, and that is the name to spawn.
    const struct
    {
        const char* m_pNumber;
        Vec3 m_position;
    } braziers[] = { { "4", Ramparts.At(-9, 16.5f) },    { "5", Ramparts.At(10.4f, 17) },
                     { "6", Ramparts.At(-2.5f, 38.3f) }, { "7", room.At(-12, 14.5f) },
                     { "8", room.At(12, 14.5f) },        { "12", room.At(3, 7) } };
    for (const auto& brazier : braziers)
        AddBrazier(m_pack, m_level, std::string("M10A_BRA_") + brazier.m_pNumber + ":Brazier_PU",
                   brazier.m_position)
            .Change("Creation", "OnDemand");
}
