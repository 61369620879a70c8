/*
 * Holds what the stretches of the castle share, and the call that makes the whole. Small helpers
 * add lights, walls, spawners, regions and places to one level, under names by which scripts find
 * them; a good part of these nodes is created only on demand, when a script or a beaten wave calls
 * for it. Write first sets up surfaces, player, mood and fighters, and then lets the stretches add
 * their rooms and events. Last it gives the gathered nodes their cells, joins the rooms and writes
 * the level, so a node added after that would be lost.
 */
#include "Castle.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sky.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PortalData.h"
#include "SampleData/Formats/ScriptData.h"

namespace
{
constexpr Vec3 Start = Castle::Gatehouse.At(0, 3);
constexpr Vec3 TowardsMoon = { -0.5f, 0.55f, 0.65f };
constexpr char Night[] = "g_keyLightDir float3 -0.5 0.8 0.3 "
                         "g_keyLightColour float4 0.38 0.45 0.62 1 "
                         "g_IBLColour float4 0.95 1 1.3 1 "
                         "g_ClearColor float4 0.02 0.03 0.08 1 "
                         "g_envScale float 0.3 "
                         "HDR_min_tonemap_scalar float 0.6 "
                         "HDR_max_tonemap_scalar float 0.8 "
                         "CAMERA_ZFar float 450 "
                         "BLOOM_enable bool 1 "
                         "ClothFlap_enable int 1 ";

// A depth in the world, unlike those given to At, which count from a room's near end. The regions
// of AddLine and OpenGateAt reach as far as this.
constexpr float End = Castle::Keep.m_far;
}

// ---- For building

void Castle::AddTorches(const RoomPlan& room, std::initializer_list<float> depths)
{
    // Keeps the torches 0.3 off the inner face of the wall, whatever the room's width.
    const float wall = room.GetInnerHalfWidth() - 0.3f;
    for (const float z : depths)
        for (const float side : { -wall, wall })
            AddTorch(m_pack, m_level, "Torch" + std::to_string(m_lightCount++), room.At(side, z));
}

void Castle::AddLanterns(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths)
{
    for (const float z : depths)
    {
        // In a room 6 high the lantern's foot is at 4.8, its rod of 1.2 ends at the ceiling, and
        // the lamp is at 4.5. The number in the name is shared with the torches, so no two lights
        // have the same one.
        const Vec3 place = room.At(0, z, room.m_height - 1.2f);
        stone.Block(place, { 0.25f, 0.35f, 0.25f }, "glow").Block(place, { 0.04f, 1.2f, 0.04f }, "metal");
        AddLamp(m_level, "Lantern" + std::to_string(m_lightCount++), 0xC8A070, place - WorldUp * 0.3f, 10);
    }
}

void Castle::AddBanners(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths)
{
    for (const float z : depths)
        for (const float side : { -1.0f, 1.0f })
            stone.Banner(room.At(side * room.GetInnerHalfWidth(), z, 4.2f), { -side, 0, 0 });
}

void Castle::AddLowWalls(Masonry& stone, std::span<const LowWall> walls)
{
    for (const LowWall& wall : walls)
        stone.Block(wall.m_middle, { wall.m_length, 1.15f, 0.6f }, "bricks");
}

// ---- For the mission

LevelData::Node& Castle::AddWave(const std::string& name, float delay, int initial,
                                 const std::vector<SentMember>& members,
                                 const std::vector<std::string>& followers)
{
    // The limit of three and the rate are the same for all waves; the rest is the caller's choice.
    // The corridor's first wave names three members and starts with two. The node is returned so
    // that a caller can change it further.
    return AddSpawner(m_level, name,
                      { { .m_members = members,
                          .m_delay = delay,
                          .m_initial = initial,
                          .m_maximum = 3,
                          .m_rate = 4,
                          .m_followers = followers } })
        .Change("Creation", "OnDemand");
}

void Castle::AddPlace(const std::string& name, const Vec3& position, float degrees)
{
    m_level.Add(name).SetPlace(position, degrees);
}

LevelData::Node& Castle::AddZone(const std::string& name, const RegionBox& box)
{
    // A region with no effect of its own: scripts wait on its name.
    return AddRegion(m_level, name, "Region_None", box);
}

LevelData::Node& Castle::AddLine(const std::string& name, const RoomPlan& room, float z)
{
    // Since z counts from the room and End from the world's zero, z is moved into the world first.
    // Were near 73 and End 200, the box would be 127 long about a middle of 136.5.
    const float near = room.m_near + z;
    return AddZone(name, { { 0, -1, (near + End) / 2 }, { Court.m_width, 8, End - near } });
}

void Castle::AddWayLight(const std::string& name, const Vec3& position)
{
    constexpr float AboveHeads = 2.8f;
    PlaceEffect(m_level, name, "flare", position + WorldUp * AboveHeads)
        .Set("ObjectiveMarker", true)
        .Change("Creation", "OnDemand");
}

void Castle::AddScriptedTalk(const std::string& region, const char* speaker, const char* line)
{
    // So far aside that the hero does not walk into the region by himself. The line's key also
    // names the dialogue, which is how EnterConversation finds it, so a line can be given to one
    // such talk only.
    constexpr Vec3 OffTheWay = { 60, 0, 0 };
    AddDialogue(m_level, line, { { speaker, line } });
    AddRegion(m_level, region, "Region_TriggerDialogue", OffTheWay)
        .SetText("TriggerOnce", "true")
        .Set("EnterConversation", line)
        .Set("Timeout", 5.0f);
}

void Castle::GiveFriendsStart(LevelData::Node& checkpoint, const Vec3& tobbin, const Vec3& velmira)
{
    // The checkpoint must already have its spawn location, as the friends' places take their names
    // from it. The two lists below go together by position: the first companion gets the first
    // place.
    const std::string name = checkpoint.GetText("PlayerSpawnLocation");
    AddPlace(name + "Tobbin", tobbin, 180); // as the hero's
    AddPlace(name + "Velmira", velmira, 180);
    checkpoint.SetItems("Companion", { Tobbin, Velmira })
        .SetItems("Location", { name + "Tobbin", name + "Velmira" });
}

void Castle::AddScriptedCheckpoint(const std::string& name, const Vec3& hero, const Vec3& tobbin,
                                   const Vec3& velmira)
{
    LevelData::Node& checkpoint = AddCheckpoint(m_level, name, hero);
    GiveFriendsStart(checkpoint.Change("StartEnabled", false), tobbin, velmira);
}

void Castle::OpenGateAt(const std::string& gate, const std::string& line)
{
    // A region that he could leave would shut it behind him.
    AddRegion(m_level, gate + "Opener", "Region_AnimPhysObjControl",
              { { 0, -1, End / 2 }, { Court.m_width, 8, End } })
        .Change("Creation", "OnDemand")
        .Set("AnimObject", gate);
    // The line may itself be created late. In the corridor it is made when the last wave is
    // beaten, or by the script for a retry, so the gate waits for that and then for the hero to
    // pass the line.
    ScriptData(m_level, gate + "Script").Line("WaitForRegionActive", line).Spawn(gate + "Opener");
}

// ---- The whole

void Castle::DefineFighters()
{
    for (const char* kind : { "Cover", "Dueler", "Sniper" })
        DefineSoldier(m_pack, m_level, std::string("NME_") + kind, kind);
    DefineSoldier(m_pack, m_level, "NME_Elite", "EliteDueler");

    // The hero could not go on without them: one opens the last door, the other covers her.
    constexpr float Invincible = 20000;
    // The friends' paths and the first scripted checkpoint in the corridor begin at these same
    // places, so change them together.
    for (const auto& [name, position] :
         { std::pair(Tobbin, Corridor.At(5.2f, 4)), { Velmira, Corridor.At(-5.2f, 5) } })
        AddCompanion(m_pack, m_level, name, position, 180)
            .Change("GrimcloakType", "Scripted")
            .Change("Health", Invincible)
            .Set("TorpexSubTypeName", "Torpex_Companion");
}

void Castle::SetMood()
{
    AddDaylight(m_pack, m_level, Night);
    AddLocationSound(m_level);
    constexpr const char* music[][2] = {
        { "CorridorACombat_Start", "Music_Battle" },
        { "CorridorACombat_Wow", "Music_Battle" },
        { "BattlementsBCombat_DoorOpen", "Music_Battle" },
        { "BattlementsBCombat_HackBegin", "Music_Battle" },
        { "CorridorACombat_Sting1", "Music_Combat_Sting" },
        { "BattlementsBCombat_SniperNest1Clear", "Music_Combat_Sting" },
        { "CorridorACombat_Sting2", "Music_Calm" },
        { "CorridorACombat_End", "Music_Calm" },
        { "BattlementsBCombat_Midwave", "Music_Calm" },
        { "BattlementsBCombat_End", "Music_Victory" },
    };
    // Row i of the table fills the State, DataType and Data keys of index i, which ties one state
    // of the fight to one sound event. Rows can be added freely, as the loop takes its count from
    // the table.
    LevelData::Node& node = m_level.Add("MusicOfTheFight").Set("Type", "AudioMissionScriptTrigger");
    for (int i = 0; i < std::ssize(music); ++i)
        node.SetText(NameKey::MakeIndexed("State", i), music[i][0])
            .SetText(NameKey::MakeIndexed("DataType", i), "SFX")
            .SetText(NameKey::MakeIndexed("Data", i), music[i][1]);
}

// What stands above the walls.
void Castle::BuildSkyline()
{
    // This is 0.05 before the inner face of the court's far wall. Windows, keep and battlement are
    // all placed from it.
    constexpr float KeepFront = Court.GetLength() - RoomPlan::WallThickness - 0.05f;
    Masonry stone("skybox");
    for (const float side : { -1.0f, 1.0f })
    {
        stone.Tower(Ramparts.At(side * 14.4f, 38), 2.4f, 13);
        stone.Tower(Court.At(side * 16.5f, 28), 3, 15);
        for (const float height : { 9.0f, 13.0f })
            for (const float x : { 2.0f, 5.5f })
                stone.Window(Court.At(side * x, KeepFront, height), { 0, 0, -1 });
    }
    // The keep rises from the court's wall, a little before it: else the wall's battlement sticks out of it.
    constexpr float Roof = 17;
    constexpr float Depth = 14;
    // Starts at the court's height and ends at 17 whatever that height is: a court 6.5 high leaves
    // 10.5 for the block. The tower stands on the roof and ends at 28.
    stone.Block(Court.At(0, KeepFront + Depth / 2, Court.m_height), { 17, Roof - Court.m_height, Depth });
    stone.Battlement(Court.At(-8.5f, KeepFront + 0.3f, Roof), Court.At(8.5f, KeepFront + 0.3f, Roof));
    stone.Tower(Court.At(3, 36, Roof), 3.5f, 11);
    stone.Write(m_pack, m_level, "Skyline");
    AddNightSky(m_pack, m_level, Ramparts.At(0, 0), TowardsMoon);
}

// Terrain and doors are seen only in the cell that they name.
void Castle::AssignCells()
{
    // A node on the border of two rooms goes to the nearer one, as near is excluded and far
    // included. One that has named its cell keeps it.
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
    for (std::size_t i = 1; i < std::size(Rooms); ++i)
        portals.AddOpening(Rooms[i - 1].m_pName, Rooms[i].m_pName,
                           Rooms[i].At(0, 0, RoomPlan::DoorHeight / 2),
                           { RoomPlan::DoorWidth, RoomPlan::DoorHeight, 0 });
    portals.Write(m_pack, "world/castle");

    // The ground is parted where gates shut: each gate lies in the nearer part.
    constexpr char Inner[] = "world/castle_inner", Near[] = "world/castle_near_bank",
                   Far[] = "world/castle_far_bank", Hall[] = "world/castle_keep";
    constexpr float Head = 2.5f;
    // The four boxes meet at 51.5 in the corridor, 21 on the ramparts and 27.5 in the court, and
    // the joins below stand at those same depths. The corridor's gate, at 51, is thus in the inner
    // part. Whoever moves a border must change the box before it, the box behind it and the join.
    AddNavigation(m_pack, m_level, Inner, { Gatehouse.At(-8, 0, -1), Corridor.At(8, 51.5f, Head), Start });
    AddNavigation(m_pack, m_level, Near,
                  { Corridor.At(-12, 51.5f, -1), Ramparts.At(12, 21, Head), Ramparts.At(0, 3) });
    AddNavigation(m_pack, m_level, Far,
                  { Ramparts.At(-14, 21, -1), Court.At(14, 27.5f, Head), Court.At(0, 2) });
    AddNavigation(m_pack, m_level, Hall, { Court.At(-5, 27.5f, -1), Keep.At(5, 12, Head), Keep.At(0, 5) });
    AddNavJoin(m_level, "NavJoin_Pt2a_Pt2b_1", Corridor.At(0, 51.5f), Inner, Near);
    AddNavJoin(m_level, "BridgeJoin", Ramparts.At(8.5f, 21), Near, Far);
    AddNavJoin(m_level, "NavJoin_Pt2b_Pt3", Court.At(0, 27.5f), Far, Hall);
}

void Castle::Write()
{
    AddSurfaces(m_pack);
    AddEffects(m_pack);
    AddImpactTable(m_pack, m_level);
    AddTrainedPlayer(m_pack, m_level, Start);
    AddDifficulties(m_level);
    SetMood();
    DefineFighters();
    AddLessons();
    AddCorridor();
    AddRamparts();
    AddCourt();
    BuildSkyline();
    AssignCells();
    JoinRooms();
    m_level.Write(m_pack.Add(RESTYPE_CREATIONDATA, "world/castle"));
    AddMission(m_pack, StoryLocations[0].m_pMission, Start);
}

void AddCastle(PackWriter& pack)
{
    Castle(pack).Write();
}
