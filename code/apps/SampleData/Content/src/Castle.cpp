// The story's first location: a castle by night, whose five rooms each teach the hero something.
#include "SampleData/Content/Locations.h"

#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Guidance.h"
#include "SampleData/Content/Masonry.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sky.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PortalData.h"
#include "SampleData/Formats/ScriptData.h"

namespace
{
// The near and far depths are depths in the world and run on without a gap: 18 ends the gatehouse
// and begins the storeroom. AssignCells and JoinRooms rely on this, so a room that grows must push
// back those behind it.
constexpr RoomPlan Gatehouse = { "gatehouse", 0, 18, 9, 5, true, "cobbles", false };
constexpr RoomPlan Storeroom = { "storeroom", 18, 34, 15, 5, true, "planks" };
constexpr RoomPlan Gallery = { "gallery", 34, 60, 15, 6, true, "tiles" };
constexpr RoomPlan Moat = { "moat", 60, 84, 14, 6.5f, false, nullptr };
constexpr RoomPlan Yard = { "yard", 84, 116, 32, 6.5f, false, "cobbles", true, false };
// Kept in the order of the way, since JoinRooms puts an opening between each room and the one
// before it.
constexpr RoomPlan Rooms[] = { Gatehouse, Storeroom, Gallery, Moat, Yard };

// Between these two the moat is deep.
constexpr float NearBank = 8;
constexpr float FarBank = 12.5f;

constexpr Vec3 Start = Gatehouse.At(0, 5);
constexpr Vec3 TowardsMoon = { -0.5f, 0.55f, 0.65f };
// Triples of name, type and value, parted by blanks. The compiler joins the literals into one
// string, so the blank at the end of each keeps its value from running into the next name.
constexpr char Night[] = "g_keyLightDir float3 -0.5 0.8 0.3 "
                         "g_keyLightColour float4 0.38 0.45 0.62 1 "
                         "g_IBLColour float4 0.95 1 1.3 1 "
                         "g_ClearColor float4 0.02 0.03 0.08 1 "
                         "g_envScale float 0.3 "
                         "HDR_min_tonemap_scalar float 0.6 "
                         "HDR_max_tonemap_scalar float 0.8 "
                         "CAMERA_ZFar float 450 "
                         "BLOOM_enable bool 1 "
                         "LUT_enable bool 0 " // what is not named stays as the last location had it
                         "ClothFlap_enable int 1 ";

// Gathers the whole location in m_level and writes it out once at the end. The Build methods make
// masonry and lights, the methods after them add tips, regions, people and scripts, and the last
// steps work on the nodes that these have left behind. The pack is held by reference and must
// outlive the object.
class Castle
{
public:
    explicit Castle(PackWriter& pack) : m_pack(pack) {}
    void Write();

private:
    void BuildGatehouse();
    void BuildStoreroom();
    void BuildGallery();
    void BuildMoat();
    void BuildYard();
    void BuildSkyline();

    void TeachWalking();
    void TeachCasting();
    void TeachCover();
    void TeachDashing();
    void LockGate();
    void PeopleYard();
    void AssignCells();
    void JoinRooms();

    void AddLanterns(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths);
    // On both sides of a room.
    void AddTorches(const RoomPlan& room, float x, std::initializer_list<float> depths);
    static void AddBanners(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths);

    PackWriter& m_pack;
    LevelData m_level;
    // Torches and lanterns count on together through the rooms, which keeps their names unique.
    // The gatehouse makes Lantern0 and Lantern1, then Torch2 to Torch7, and the storeroom goes on
    // with Lantern8.
    int m_lightCount = 0;
};

void Castle::AddTorches(const RoomPlan& room, float x, std::initializer_list<float> depths)
{
    for (const float z : depths)
        for (const float side : { -x, x })
            AddTorch(m_pack, m_level, "Torch" + std::to_string(m_lightCount++), room.At(side, z));
}

void Castle::AddLanterns(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths)
{
    for (const float z : depths)
    {
        // The rod is 1.2 long and starts at the lantern's foot, so it ends just at the ceiling: in
        // a room 5 high it goes from 3.8 to 5. The lamp is 0.3 below the foot, at 3.5, outside the
        // glowing block.
        const Vec3 place = room.At(0, z, room.m_height - 1.2f);
        stone.Block(place, { 0.25f, 0.35f, 0.25f }, "glow").Block(place, { 0.04f, 1.2f, 0.04f }, "metal");
        AddLamp(m_level, "Lantern" + std::to_string(m_lightCount++), 0xC8A070, place - WorldUp * 0.3f, 10);
    }
}

void Castle::AddBanners(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths)
{
    // On the wall at negative x the normal is +1, and on the other it is -1, so both rows face
    // into the room.
    for (const float z : depths)
        for (const float side : { -1.0f, 1.0f })
            stone.Banner(room.At(side * room.GetInnerHalfWidth(), z, 4.2f), { -side, 0, 0 });
}

void Castle::BuildGatehouse()
{
    const RoomPlan& room = Gatehouse;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    AddBanners(stone, room, { 7, 13 });
    stone.Block(room.At(0, 0.7f), { 3.4f, 3.8f, 0.2f }, "planks"); // the outer gate has shut behind him
    stone.Block(room.At(0, 9.5f), { 2, 0.02f, 16 }, "banner");
    AddLanterns(stone, room, { 5, 14 });
    // Lanterns and banners are part of this masonry and have to be in it before it is written.
    // Torches go straight to the pack and the level, so they can follow.
    stone.Write(m_pack, m_level, "Gatehouse");
    AddTorches(room, 3.3f, { 4, 10, 16 });
}

void Castle::BuildStoreroom()
{
    const RoomPlan& room = Storeroom;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    for (const float x : { -3.5f, 3.5f })
        for (const float z : { 5.0f, 11.0f })
            stone.Pillar(room.At(x, z), room.m_height - 0.35f);
    AddLanterns(stone, room, { 3.5f, 12.5f });
    stone.Write(m_pack, m_level, "Storeroom");
    AddTorches(room, 6.2f, { 3, 13 });
}

void Castle::BuildGallery()
{
    const RoomPlan& room = Gallery;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    AddBanners(stone, room, { 5, 13, 21 });
    // The three low walls draw the hero from side to side: the first fills x from -2.5 to 2.5, the
    // next from -5.5 to -1.5, the last from 1.5 to 5.5. TeachCover's turret stands beyond them, at
    // depth 23.
    stone.Block(room.At(0, 6), { 5, 1.15f, 0.6f }, "bricks");
    stone.Block(room.At(-3.5f, 12), { 4, 1.15f, 0.6f }, "bricks");
    stone.Block(room.At(3.5f, 17), { 4, 1.15f, 0.6f }, "bricks");
    AddLanterns(stone, room, { 3.5f, 12.5f, 21.5f });
    stone.Write(m_pack, m_level, "Gallery");
    AddTorches(room, 6.2f, { 2, 9, 17, 24 });
}

void Castle::BuildMoat()
{
    const RoomPlan& room = Moat;
    constexpr float Depth = 3;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    // The plan names no floor for this room, so both banks are laid here. The far one is 24 - 12.5
    // = 11.5 long, with its middle at 18.25. A block stands on the height it is given, so a bank
    // that starts at -3 and is 3 high ends level with the ground.
    const float farLength = room.GetLength() - FarBank;
    stone.Block(room.At(0, NearBank / 2, -Depth), { room.m_width, Depth, NearBank }, "cobbles");
    stone.Block(room.At(0, FarBank + farLength / 2, -Depth), { room.m_width, Depth, farLength }, "cobbles");
    // These close the pit at its two sides. Taking off one wall's thickness before halving puts
    // their outer faces flush with the room's width.
    for (const float side : { -1.0f, 1.0f })
        stone.Block(
            room.At(side * (room.m_width - RoomPlan::WallThickness) / 2, (NearBank + FarBank) / 2, -Depth),
            { RoomPlan::WallThickness, Depth, FarBank - NearBank });
    stone.Block(room.At(0, (NearBank + FarBank) / 2, -Depth - 0.5f),
                { room.m_width, 0.5f, FarBank - NearBank });
    stone.Water(room.At(0, (NearBank + FarBank) / 2, -0.8f), room.m_width, FarBank - NearBank);
    stone.Write(m_pack, m_level, "Moat");
    AddSoundEmitter(m_level, "MoatSound", "Play_Water", room.At(0, (NearBank + FarBank) / 2), 12);
    AddTorches(room, 2.6f, { NearBank - 1, FarBank + 1, 22.5f });
}

void Castle::BuildYard()
{
    const RoomPlan& room = Yard;
    Masonry stone(room.m_pName);
    BuildRoom(stone, room);
    AddBanners(stone, room, { 6, 16, 26 });
    for (const float side : { -1.0f, 1.0f })
    {
        stone.Block(room.At(side * 8, 20), { 5, 1.15f, 0.6f }, "bricks");
        stone.Pillar(room.At(side * 2.4f, 29), 4.2f);
        stone.Banner(room.At(side * 5, 31.4f, 5.5f), { 0, 0, -1 });
    }
    stone.Block(room.At(0, 30, 4.2f), { 6.4f, 0.5f, 3.2f }, "slates"); // the porch of the keep
    stone.Block(room.At(0, 31.35f), { 2.6f, 3.4f, 0.1f }, "glow");
    stone.Write(m_pack, m_level, "Yard");
    AddLamp(m_level, "KeepLight", 0xFFC880, room.At(0, 29.5f, 2.5f), 9);
    AddTorches(room, 4, { 3, 12, 22 });
    AddTorches(room, 14, { 11, 21 });
}

// What stands above the walls.
void Castle::BuildSkyline()
{
    Masonry stone("skybox");
    for (const float side : { -1.0f, 1.0f })
    {
        stone.Tower(Moat.At(side * 9.2f, 22), 2.2f, 13);
        stone.Tower(Yard.At(side * 18.5f, 32), 3, 15);
        for (const float height : { 9.0f, 13.0f })
            for (const float x : { 2.0f, 5.5f })
                stone.Window(Yard.At(side * x, 32.2f, height), { 0, 0, -1 });
    }
    // The keep is 14 deep about 39.2, so its front is at 32.2, just behind the yard's end at 32.
    // The windows are set at that same depth and the battlement on the roof at 17, so they must
    // move with it.
    stone.Block(Yard.At(0, 39.2f), { 17, 17, 14 });
    stone.Battlement(Yard.At(-8.5f, 32.5f, 17), Yard.At(8.5f, 32.5f, 17));
    stone.Tower(Yard.At(3, 40), 3.5f, 28);
    stone.Write(m_pack, m_level, "Skyline");
    AddNightSky(m_pack, m_level, Moat.At(0, 0), TowardsMoon);
}

void Castle::TeachWalking()
{
    const RoomPlan& room = Gatehouse;
    AddTip(m_level, "DEMO_CHP_1_M01_MH", room.Between(0, 8));
    AddObjective(m_level, "CHP_1_M01_QV", room.Between(8, 10));
    AddTip(m_level, "TIP_SPRINT", room.Between(10, 17));

    AddGuide(m_pack, m_level, "Velmira", { .m_robe = 0x6A3C78, .m_cape = 0x2A2040 },
             { room.At(1.8f, 11), room.At(0.8f, 16), Storeroom.At(0.8f, 2), Storeroom.At(4.6f, 8),
               Storeroom.At(4.4f, 11.9f) },
             6);
    AddDialogue(m_level, "Greeting", { { "Velmira", "HALL_HELLO" }, { "Player_Actor", "HALL_ANSWER" } });
    AddConversation(m_level, "Greeting", room.Between(7, 12));
}

// Crates bar the way out, with a brazier beside them.
void Castle::TeachCasting()
{
    const RoomPlan& room = Storeroom;
    AddCheckpoint(m_level, "StoreroomCheckpoint", room.Between(3.5f, 5));
    AddTip(m_level, "TIP_CAST", room.Between(1, 5));
    AddTip(m_level, "TIP_SPELLS", room.Between(5.5f, 8.5f));
    AddTip(m_level, "TIP_BRAZIER", room.Between(9, 14.5f));
    // Three stacks of two make Crate0 to Crate5. The second of each pair starts at CrateSize, so
    // it rests on the first.
    int count = 0;
    for (const float x : { -1.0f, 0.0f, 1.0f })
        for (const float height : { 0.0f, CrateSize })
            AddCrate(m_pack, m_level, "Crate" + std::to_string(count++), room.At(x, 14.6f, height));
    AddBrazier(m_pack, m_level, "Brazier", room.At(-2.2f, 13.6f));
    AddBarrel(m_pack, m_level, "BarrelLeft", room.At(-4.4f, 14.2f));
    AddBarrel(m_pack, m_level, "BarrelRight", room.At(2.6f, 14.4f));
    AddCrate(m_pack, m_level, "LoneCrate", room.At(5.4f, 4), 25);
    AddChest(m_pack, m_level, "Chest", "Hoofnote_1", room.At(-6.2f, 7), -90);
}

// A turret watches the gallery until the hero has come up to it.
void Castle::TeachCover()
{
    const RoomPlan& room = Gallery;
    AddCheckpoint(m_level, "GalleryCheckpoint", room.Between(2.6f, 4));
    AddTip(m_level, "Demo_CHP_1_M01_CT", room.Between(1, 7));
    AddTip(m_level, "TIP_TURRET", room.Between(7.5f, 13));
    AddTip(m_level, "CHP_2_QVT_UPBE", room.Between(13.5f, 20));
    AddBreakableWall(m_pack, m_level, "CrumblingWall", room.At(3.5f, 11.5f));

    // Held back until the hero enters TurretWakes, at 4.2 to 5.6, just before the first low wall
    // at 6. The region is found by its name, so both strings must stay alike. The checkpoint ends
    // at 4, before the turret is there.
    AddTurret(m_pack, m_level, "Turret", room.At(-2.5f, 23), "Aldren")
        .Change("Creation", "InRegion")
        .SetItems("CreationRegion", { "TurretWakes" });
    AddRegion(m_level, "TurretWakes", "Region_Creation", room.Between(4.2f, 5.6f))
        .SetText("TriggerOnce", "true");
    // Removes the turret, by the name given above, once he has come to 21, beyond the last low
    // wall at 17.
    AddRegion(m_level, "TurretEnds", "Region_KillObjects", room.Between(21, 25))
        .SetItems("ObjectType", { "Entity" })
        .SetItems("ObjectToKill", { "Turret" });
}

void Castle::TeachDashing()
{
    const RoomPlan& room = Moat;
    AddCheckpoint(m_level, "MoatCheckpoint", room.Between(3, 5));
    AddTip(m_level, "TIP_DASH", room.Between(3.5f, NearBank));
    AddRegion(m_level, "FarBank", "Region_FlitstrideTo", room.Between(FarBank, FarBank + 5, -1));
    // The box fills the gap from bank to bank but lies below the ground, so nobody who stands on a
    // bank is in it.
    AddPitfall(m_level, "Drowning",
               { room.At(0, (NearBank + FarBank) / 2, -4), { room.m_width, 3, FarBank - NearBank } });
}

// Three spells break the gate's ward. It swings open in slow motion, seen from close by.
void Castle::LockGate()
{
    const RoomPlan& room = Moat;
    const Vec3 gate = room.At(0, 23);
    AddGate(m_pack, m_level, "Gate", gate);
    PlaceEffect(m_level, "Ward", "shield", gate + Vec3{ 0, 1.3f, 0.4f }, 0xFFB060FF);
    AddTip(m_level, "TIP_GATE", room.Between(FarBank, 22));
    // The first link in the chain that opens the gate. The region's event counts spells and after
    // the third sends LOGIC_A to GateScript, which waits for it, takes away the ward and creates
    // GateOpener, and that moves the gate.
    LevelData::Node& ward = AddEventRegion(m_level, "GateHits", gate, { RoomPlan::DoorWidth, 3, 2.4f });
    AddEvent(ward, "ON_SPELLS", "LogicMessage", "GateScript")
        .Set("MessageType", "LOGIC_A")
        .Set("ValidSpells", "ANY_PLAYER")
        .Set("NumSpells", 3)
        .Set("SpellScaleHard", 1.0f)
        .Set("OneShot", true);
    // Created on demand, so that the gate stays shut until the script asks for it. The region
    // reaches to 30, which is 6 beyond the moat's end at 24, so the hero is still inside while he
    // walks through.
    AddRegion(m_level, "GateOpener", "Region_AnimPhysObjControl", room.Between(FarBank, 30))
        .Change("Creation", "OnDemand")
        .Set("AnimObject", "Gate");
    m_level.Add("GateView")
        .Set("EntityType", "Locator")
        .Set("Creation", "Immediate")
        .SetPlace(gate + WorldUp * 1.5f, 0);
    AddZoomCamera(m_level, "GateCamera", "GateView", 0.6f);
    AddSlowMotion(m_level, "GateSlowMotion", 0.4f);

    // The steps run in the order in which they are chained. Slow motion starts before the opener
    // is created and ends after the wait, so the gate's swing falls into it.
    ScriptData(m_level, "GateScript")
        .WaitForMessage("LOGIC_A")
        .Send("Deactivate", "Ward")
        .Line("StartZoomCamera", "GateCamera")
        .Send("Activate", "GateSlowMotion")
        .Spawn("GateOpener")
        .Line("WaitForTime", 1.0f)
        .Send("Deactivate", "GateSlowMotion")
        .Line("ShowText", "CHP_8_M10C_GTE", 0.0f, false);
}

void Castle::PeopleYard()
{
    const RoomPlan& room = Yard;
    // Cook and Groom stand 0.6 apart across the yard and 1.6 along it, which is an angle of about
    // 20 degrees. Turned by 20 and 200 they face each other, so whoever moves one must turn both.
    AddBystander(m_pack, m_level, "Cook", { .m_robe = 0x8C5A3A, .m_hasCape = false, .m_hasWand = false },
                 room.At(-7, 9), 20);
    AddBystander(m_pack, m_level, "Groom", { .m_robe = 0x3C6E3C, .m_hasCape = false, .m_hasWand = false },
                 room.At(-6.4f, 10.6f), 200);
    AddWalker(m_pack, m_level, "Watchman", { .m_robe = 0x55555E, .m_cape = 0x6E2020, .m_hasHood = true },
              { room.At(7, 5), room.At(10, 11), room.At(7, 17) });
    AddPickup(m_pack, m_level, "Keepsake", "Medal", room.At(-8, 22));
    AddFinds(m_pack, m_level, { "CHA_ALY_1", "DailyAugurist_1", "COL_MUS_TK1" }, room.At(-13, 5),
             { 0, 0, 11 });
    AddFinds(m_pack, m_level, { "CHA_ALY_2", "Wireless_1", "Challenge_1" }, room.At(13, 5), { 0, 0, 11 });
    AddGoal(m_level, "Keep", { room.At(0, 30.5f), { 3.6f, 3, 2 } });
}

// Terrain and doors are seen only in the cell that they name.
void Castle::AssignCells()
{
    // Near is excluded and far included, so a node at depth 18 belongs to the gatehouse and not to
    // the storeroom. A cell already set is kept, and depths up to 0 or beyond 116 get none.
    for (LevelData::Node& node : m_level.GetNodes())
    {
        const float z = node.GetVector("Position").z;
        for (const RoomPlan& room : Rooms)
            if (z > room.m_near && z <= room.m_far && node.GetText("Cell").empty())
                node.Set("Cell", room.m_pName);
    }
}

void Castle::JoinRooms()
{
    PortalData portals;
    // Starts at 1 because each opening joins a room to the one before it: four for five rooms. It
    // stands at the later room's near end, with its middle at half the door's height.
    for (std::size_t i = 1; i < std::size(Rooms); ++i)
        portals.AddOpening(Rooms[i - 1].m_pName, Rooms[i].m_pName,
                           Rooms[i].At(0, 0, RoomPlan::DoorHeight / 2),
                           { RoomPlan::DoorWidth, RoomPlan::DoorHeight, 0 });
    portals.Write(m_pack, "world/castle");

    // The moat parts the ground in two.
    AddNavigation(m_pack, m_level, "world/castle_outer",
                  { Gatehouse.At(-8, 0, -1), Moat.At(8, 10, 2.5f), Start });
    AddNavigation(m_pack, m_level, "world/castle_inner",
                  { Moat.At(-16, 10, -1), Yard.At(16, 32, 2.5f), Yard.At(0, 2) });
}

void Castle::Write()
{
    AddSurfaces(m_pack);
    AddEffects(m_pack);
    AddImpactTable(m_pack, m_level);
    AddDaylight(m_pack, m_level, Night);
    AddLocationSound(m_level);
    AddTrainedPlayer(m_pack, m_level, Start);

    BuildGatehouse();
    BuildStoreroom();
    BuildGallery();
    BuildMoat();
    BuildYard();
    BuildSkyline();
    TeachWalking();
    TeachCasting();
    TeachCover();
    TeachDashing();
    LockGate();
    PeopleYard();
    // Needs the nodes of all the builders and lessons above. JoinRooms still adds navigation to
    // the level, so the level is written only after both.
    AssignCells();
    JoinRooms();
    m_level.Write(m_pack.Add(RESTYPE_CREATIONDATA, "world/castle"));
    AddMission(m_pack, StoryLocations[0].m_pMission, Start);
}
}

void AddCastle(PackWriter& pack)
{
    Castle(pack).Write();
}
