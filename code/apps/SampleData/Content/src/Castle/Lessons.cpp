// The gatehouse and the storeroom, where the hero is alone and learns to walk and to cast.
#include "Castle.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/ScriptData.h"

namespace
{
constexpr RoomPlan Gatehouse = Castle::Gatehouse;
constexpr RoomPlan Storeroom = Castle::Storeroom;

constexpr char WayOut[] = "StoreroomWayOut";

// Only fire clears the crates.
void TeachCasting(LevelData& level)
{
    constexpr float Crates = 16;
    AddTip(level, "TIP_CAST", Storeroom.Between(0, Crates));
    for (const char* tip : { "TIP_SPELLS", "TIP_BRAZIER" })
        AddAdvice(level, tip, Storeroom.Between(Crates - 8, Crates)).Change("Creation", "OnDemand");
    ScriptData(level, "CastingLesson")
        .Line("WaitForRegionActive", "Help:TIP_CAST")
        .Spawn(WayOut)
        .Line("WaitForTime", 4.0f)
        .Spawn("Help:TIP_SPELLS")
        .Line("WaitForRegionActive", "Help:TIP_SPELLS") // he may stay far from the crates for long
        .Line("WaitForTime", 20.0f)
        .Spawn("Help:TIP_BRAZIER");
}

// With its lid towards the near end.
void LayOnItsSide(LevelData::Node& crate, const Vec3& place, float degrees)
{
    constexpr Vec3 Bottom = { 0, CrateSize / 2, CrateSize / 2 };
    const float turn = degrees * DegreesToRadians;
    crate.Change("Position", place + RotateAboutVertical(Bottom, turn))
        .Change("Rotation", QuatMultiply(QuatFromAxisAngle({ 1, 0, 0 }, -90 * DegreesToRadians),
                                         QuatFromAxisAngle(WorldUp, turn)));
}
}

void Castle::AddLessons()
{
    Masonry gatehouse(Gatehouse.m_pName);
    BuildRoom(gatehouse, Gatehouse);
    AddBanners(gatehouse, Gatehouse, { 7, 13 });
    gatehouse.Block(Gatehouse.At(0, 0.7f), { 3.4f, 3.8f, 0.2f }, "planks"); // the gate has shut behind him
    gatehouse.Block(Gatehouse.At(0, 10), { 2, 0.02f, 18 }, "banner");
    AddLanterns(gatehouse, Gatehouse, { 5, 14 });
    gatehouse.Write(m_pack, m_level, "Gatehouse");
    AddTorches(Gatehouse, { 6, 12, 18 });

    Masonry storeroom(Storeroom.m_pName);
    BuildRoom(storeroom, Storeroom);
    for (const float x : { -3.5f, 3.5f })
        for (const float z : { 5.0f, 11.0f })
            storeroom.Pillar(Storeroom.At(x, z), Storeroom.m_height - 0.35f);
    AddLanterns(storeroom, Storeroom, { 3.5f, 12.5f });
    storeroom.Write(m_pack, m_level, "Storeroom");
    AddTorches(Storeroom, { 3, 13 });

    // Crates bar the way out, piled up in haste and higher than his eyes: whoever aims ahead hits them. Fire
    // must not fly through them: no other spell makes a hole, and they stand close together and askew. A
    // crate has gaps between its walls and its lid, so those before his eyes lie. The lowest stand: what
    // is left of them holds him up less. A brazier stands beside them.
    constexpr float Step = CrateSize + 0.025f;
    for (int i = 0; i < 9; ++i)
    {
        const int layer = i / 3;
        const float degrees = layer == 1 ? -12 : 12;
        const Vec3 place = Storeroom.At((i % 3 - 1) * Step, 16.6f, layer * CrateSize);
        LevelData::Node& crate = AddCrate(m_pack, m_level, "Crate" + std::to_string(i), place, degrees);
        crate.Set("EffectiveSpells", "IgnivexOnly");
        if (layer > 0)
            LayOnItsSide(crate, place, degrees);
    }
    AddBrazier(m_pack, m_level, "Brazier", Storeroom.At(-2.2f, 15.6f));
    AddBarrel(m_pack, m_level, "BarrelLeft", Storeroom.At(-4.4f, 16.2f));
    AddBarrel(m_pack, m_level, "BarrelRight", Storeroom.At(2.6f, 16.4f));
    AddCrate(m_pack, m_level, "LoneCrate", Storeroom.At(5.4f, 4), 25).Set("EffectiveSpells", "IgnivexOnly");
    AddChest(m_pack, m_level, "Chest", "Hoofnote_1", Storeroom.At(-6.2f, 7), -90);
    AddFinds(m_pack, m_level, { "CHA_ALY_1", "DailyAugurist_1", "COL_MUS_TK1" }, Storeroom.At(6.2f, 7),
             { 0, 0, 2.5f });

    AddObjective(m_level, "CHP_8_M10A", Gatehouse.Between(4, 7));
    AddTip(m_level, "DEMO_CHP_1_M01_MH", Gatehouse.Between(0, 10));
    AddTip(m_level, "TIP_SPRINT", Gatehouse.Between(10, 19.5f));
    AddCheckpointOnce(m_level, "StoreroomCheckpoint", Storeroom.Between(3.5f, 5));
    AddWayLight(WayOut, Storeroom.At(0, 17.4f)); // the next one lies behind a wall for whoever stands aside
    TeachCasting(m_level);
    AddRemoval(m_level, "CastingLearnt", Corridor.Between(0, Corridor.GetLength()),
               { "CastingLesson", "Help:TIP_CAST", "Help:TIP_SPELLS", "Help:TIP_BRAZIER", WayOut });
    AddDialogue(m_level, "Greeting", { { Velmira, "CASTLE_CRATES" }, { "Player_Actor", "CASTLE_COMING" } });
    AddConversation(m_level, "Greeting", Storeroom.Between(1, 12)).Change("ActorsMaxDistance", 60.0f);
}
