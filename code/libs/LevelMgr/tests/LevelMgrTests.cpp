/*
 * Tests LevelMgr and LiveEdit on small packs written to a test folder. The fixture registers the
 * load callbacks, so that the chunks of a loaded pack reach LevelMgr, and the tests read back
 * which nodes are active, in which order, and what they hold. TearDown compares the free space of
 * the location heaps with an earlier measurement, which makes each test a leak check too. Entity
 * creation is watched through stub creators that log to s_created, and attribute values through a
 * text dump.
 */
#include "Entity/GameEffect.h"
#include "LevelMgr/LevelMgr.h"
#include "Vfx/CollisionImpactMgr.h"

#include "Entity/EntityMgr.h"
#include "GameDB/NamedData.h"
#include "GameSys/EntityFactory.h"
#include "LevelMgr/LiveEdit.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"
#include "tests/support/DataTest.h"
#include "tests/support/HostMessage.h"
#include "tests/support/TestFolder.h"

namespace
{
std::string s_created;

// The letter makes a separate function for each entity type, so the log tells them apart: a node
// "hill" made with 'T' adds "T:hill ".
template<char Letter>
bool CreateEntity(const NamedData* node, GDBHandle*)
{
    s_created += std::string(1, Letter) + ":" + node->GetText("Name") + " ";
    return true;
}
}

class LevelMgrTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        FileMgr::SetSearchPaths(m_searchPaths);
        StreamMgr::RegisterLoadCallback(RESTYPE_CREATIONDATA, LevelMgr::OnCreationDataLoaded);
        StreamMgr::RegisterUnloadCallback(RESTYPE_CREATIONDATA, LevelMgr::OnCreationDataUnloaded);
        StreamMgr::RegisterLoadCallback(RESTYPE_FILE, LevelMgr::OnFileLoaded);
        StreamMgr::RegisterUnloadCallback(RESTYPE_FILE, LevelMgr::OnFileUnloaded);
        LevelMgr::Init();
        // Taken after Init, so that only what locations add counts. A test that loads global data
        // must take it again.
        m_freeBytes = GetFreeBytes();
    }
    void TearDown() override
    {
        // True also drops the differences that false would keep for the next location. The heaps
        // are compared while global data is still loaded, since a test's baseline may include it.
        LevelMgr::UnloadLocation(true);
        EXPECT_EQ(GetFreeBytes(), m_freeBytes) << "something stays in the location's heaps";
        LevelMgr::UnloadGlobalData();
        LevelMgr::Shutdown();
        DataTest::TearDown();
    }
    static std::pair<std::uint32_t, std::uint32_t> GetFreeBytes()
    {
        return { MemMgr::GetLargestFreeBlock(HEAP_LOCATION), MemMgr::GetLargestFreeBlock(HEAP_LOCATION_BIN) };
    }

    // A pack with a chunk of level data for each name; each has a node of the chunk's name and a shared one.
    void WritePack(const std::string& fileName, std::initializer_list<const char*> chunks) const
    {
        PackWriter pack;
        for (const char* name : chunks)
        {
            LevelData data;
            data.Add(name).Set("Type", "Own");
            data.Add("Shared").Set("From", name);
            data.Write(pack.Add(RESTYPE_CREATIONDATA, name));
        }
        // Names the pack itself, so a test can ask GameDB::Find whether the pack is loaded.
        pack.Add(RESTYPE_FILE, fileName).AddText("file");
        fileName.ends_with(".gz") ? pack.SaveCompressed(m_folder / fileName) : pack.Save(m_folder / fileName);
    }
    // The names of the nodes in force, the last one first.
    static std::string GetActiveNames()
    {
        std::string names;
        for (const NamedData* node : LevelMgr::GetActiveNamedData())
            if (!node->StringEquals("Name", "Shared"))
                names += std::string(node->GetText("Name")) + " ";
        return names;
    }
    static std::string GetSharedOwner()
    {
        // The packs spell it "Shared": the lookup is expected to ignore case.
        const NamedData* node = LevelMgr::FindActiveNamedData("shared");
        return node ? node->GetText("From") : "";
    }

    TestFolder m_folder;
    const std::string m_prefix = m_folder / "";
    // Points into m_prefix, which comes from m_folder, so the three must stay in this order.
    const SearchPath m_searchPaths[1] = { { m_prefix.c_str(), FILES_GAME } };
    std::pair<std::uint32_t, std::uint32_t> m_freeBytes;
};

// The arguments of LoadLocation are the location, the one before and the one after. With a
// successor the pack delta-a~b.bin is loaded too and outlives UnloadLocation(false), so that b can
// use it.
TEST_F(LevelMgrTest, LocationsHandTheirDifferencesOn)
{
    WritePack("global.bin.gz", { "globals" });
    WritePack("a.bin", { "world/a" });
    WritePack("b.bin.gz", { "world/b", "missions/fight" });
    WritePack("delta-a~b.bin", { "a_to_b_locationassets" });
    WritePack("delta-b~c.bin", { "b_to_c_locationassets" });
    ASSERT_TRUE(LevelMgr::LoadGlobalData("global"));
    m_freeBytes = GetFreeBytes(); // that stays

    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, "b"));
    // Last loaded comes first: globals, then the difference, then the location, whose nodes
    // therefore win over others of the same name.
    EXPECT_EQ(GetActiveNames(), "world/a a_to_b_locationassets globals ");
    EXPECT_EQ(GetSharedOwner(), "world/a") << "the last node of a name counts";
    LevelMgr::UnloadLocation(false);
    EXPECT_EQ(GetActiveNames(), "");

    std::filesystem::remove(m_folder / "delta-a~b.bin"); // it is loaded already
    ASSERT_TRUE(LevelMgr::LoadLocation("b", nullptr, "c"));
    EXPECT_STREQ(LevelMgr::GetLocationName(), "b");
    EXPECT_EQ(GetActiveNames(), "world/b b_to_c_locationassets a_to_b_locationassets globals ");
    // missions/fight comes with b's pack but is not active until it is set; it shows only among
    // the available missions.
    ASSERT_EQ(LevelMgr::GetAvailableMissions().GetCount(), 1);
    EXPECT_STREQ(*LevelMgr::GetAvailableMissions().GetFirst(), "CDAT:missions/fight");
    GDBHandle file;
    EXPECT_TRUE(GameDB::Find("FILE:b.bin.gz", &file));

    LevelMgr::UnloadLocation(true);
    EXPECT_FALSE(GameDB::Find("FILE:b.bin.gz", &file));
    // The call before dropped the differences as well. With the a~b file removed and no successor
    // named, only b and the globals remain.
    ASSERT_TRUE(LevelMgr::LoadLocation("b", "a", nullptr));
    EXPECT_EQ(GetActiveNames(), "world/b globals ") << "differences may be missing";
}

// Both differences exist, but b itself does not: the load must fail and leave nothing of them
// behind.
TEST_F(LevelMgrTest, AMissingOrDamagedLocationLeavesNothing)
{
    WritePack("delta-a~b.bin", { "a_to_b_locationassets" });
    WritePack("delta-b~c.bin", { "b_to_c_locationassets" });
    EXPECT_FALSE(LevelMgr::LoadLocation("b", "a", "c"));
    EXPECT_EQ(GetFreeBytes(), m_freeBytes);
    EXPECT_STREQ(LevelMgr::GetLocationName(), "");

    // The pack is sound, only its chunk is not, so the load succeeds and the chunk adds no nodes.
    PackWriter pack;
    pack.Add(RESTYPE_CREATIONDATA, "world/b")
        .AddText("no level data at all, but text that is long enough for its "
                 "header, which it would otherwise not even reach");
    pack.Save(m_folder / "b.bin");
    EXPECT_TRUE(LevelMgr::LoadLocation("b", nullptr, nullptr));
    EXPECT_EQ(GetActiveNames(), "");
}

TEST_F(LevelMgrTest, ADamagedPackFailsTheLoadWhereAMissingOneIsSkipped)
{
    WritePack("b.bin", { "world/b" });
    // One difference is damaged at a time while the other is out of the way or intact. The last
    // load, with both files removed, succeeds.
    for (const char* delta : { "delta-a~b.bin", "delta-b~c.bin" })
    {
        m_folder.Write(delta, "damaged");
        EXPECT_FALSE(LevelMgr::LoadLocation("b", "a", "c")) << delta;
        EXPECT_EQ(GetFreeBytes(), m_freeBytes);
        std::filesystem::remove(m_folder / delta);
    }
    EXPECT_TRUE(LevelMgr::LoadLocation("b", "a", "c"));

    m_folder.Write("damaged.bin.gz", "damaged");
    // Both functions take the bare name, so one loop covers them: a damaged pack gives false, a
    // missing one true.
    for (const auto load : { LevelMgr::LoadDeltaGlobalData, LevelMgr::LoadFrontEndLocation })
        EXPECT_TRUE(!load("damaged") && load("missing"));
}

// A path is given without its leading "missions/", a file name is the part after the last slash,
// and a list may name missions that are absent: night/talk is passed over for day/talk.
TEST_F(LevelMgrTest, MissionsAreFoundByPathNameOrFile)
{
    WritePack("a.bin", { "world/a", "missions/day/fight", "missions/day/talk", "chase" });
    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, nullptr));
    // Null in active means that SetMission fails, an empty text that it succeeds with no mission.
    // The name is set in either case: "fight", not found as a path, still gives "fight".
    const struct
    {
        const char* missions;
        bool byFileName;
        const char* active;
        const char* name;
    } cases[] = {
        { "day/fight", false, "missions/day/fight", "fight" },
        { "fight", true, "missions/day/fight", "fight" },
        { "fight", false, nullptr, "fight" },
        { "CDAT:chase", false, "chase", "CDAT:chase" },
        { "chase", true, nullptr, "chase" }, // has no path
        { "night/talk,day/talk", false, "missions/day/talk", "talk" },
        { "", false, "", "" },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(LevelMgr::SetMission(c.missions, c.byFileName), c.active != nullptr) << c.missions;
        const std::string active = c.active && *c.active ? std::string(c.active) + " " : "";
        EXPECT_EQ(GetActiveNames(), active + "world/a ") << c.missions;
        EXPECT_STREQ(LevelMgr::GetMissionName(), c.name);
        const char* data = LevelMgr::GetActiveMissionDataName();
        EXPECT_EQ(data ? data : "", active.empty() ? "" : std::string("CDAT:") + c.active);
        LevelMgr::ClearMission();
        EXPECT_EQ(GetActiveNames(), "world/a ");
    }
}

TEST_F(LevelMgrTest, AnswersWhatOthersAskOfItsNodes)
{
    LevelData world;
    world.Add("1").Set("Type", "Pickup");
    world.Add("2").Set("Type", "Exit");
    LevelData mission;
    mission.Add("3").Set("Type", "Pickup");
    // A locator named "None" does not serve as a start, so m/one yields the default name; m/two
    // has one named "Start".
    mission.Add("None").Set("EntityType", "Locator").Set("LocatorType", "InitalSpawnPoint");
    LevelData secondMission;
    secondMission.Add("Start").Set("EntityType", "Locator").Set("LocatorType", "InitalSpawnPoint");
    PackWriter pack;
    world.Write(pack.Add(RESTYPE_CREATIONDATA, "world"));
    mission.Write(pack.Add(RESTYPE_CREATIONDATA, "m/one"));
    secondMission.Write(pack.Add(RESTYPE_CREATIONDATA, "m/two"));
    pack.Save(m_folder / "a.bin");
    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, nullptr));
    ASSERT_TRUE(LevelMgr::SetMission("m/one", false));

    NameKey start;
    LevelMgr::GetStartLocatorName(&start);
    EXPECT_STREQ(start.GetText(), "Loc:AldrenStart");
    ASSERT_TRUE(LevelMgr::SetMission("m/two", false));
    LevelMgr::GetStartLocatorName(&start);
    EXPECT_STREQ(start.GetText(), "Start");

    PooledList<NamedData*> pickups;
    pickups.Init("Pickups", HEAP_MAIN, 4);
    LevelMgr::FindNamedDataWithAttr("Type", "Pickup", &pickups);
    // The pickup "3" from m/one is still found after m/two was set, and comes before the world's
    // "1".
    ASSERT_EQ(pickups.GetCount(), 2);
    EXPECT_STREQ((*pickups.GetFirst())->GetText("Name"), "3");
    pickups.Reset();
    // Unique means exactly one match: Exit occurs once, Pickup twice and Door not at all.
    EXPECT_TRUE(LevelMgr::FindUniqueNamedDataOfType("Exit"));
    EXPECT_FALSE(LevelMgr::FindUniqueNamedDataOfType("Pickup"));
    EXPECT_FALSE(LevelMgr::FindUniqueNamedDataOfType("Door"));
}

TEST_F(LevelMgrTest, TheGroundIsMadeBeforeWhatStandsOnIt)
{
    EntityFactory::Register("Terrain", CreateEntity<'T'>);
    EntityFactory::Register("Crate", CreateEntity<'C'>);
    // Only floor, hill and box qualify: the others lack an entity type or are not marked
    // Immediate.
    LevelData world;
    world.Add("floor").Set("EntityType", "Terrain").Set("Creation", "Immediate");
    world.Add("later").Set("EntityType", "Crate").Set("Creation", "OnDemand");
    world.Add("hill").Set("EntityType", "Terrain").Set("Creation", "Immediate");
    world.Add("untyped").Set("Creation", "Immediate");
    world.Add("box").Set("EntityType", "Crate").Set("Creation", "Immediate");
    world.Add("never").Set("EntityType", "Crate");
    PackWriter pack;
    world.Write(pack.Add(RESTYPE_CREATIONDATA, "world"));
    pack.Save(m_folder / "a.bin");
    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, nullptr));

    s_created.clear();
    CollisionImpactMgr::Init(GameEffect::GetImpactEffectType());
    LevelMgr::CreateImmediateEntities();
    // All terrain comes before the crate, and within a type the node added last is first, hence
    // hill before floor.
    EXPECT_EQ(s_created, "T:hill T:floor C:box ");
    LevelMgr::ClearMission(); // with the tree of its bodies
    CollisionImpactMgr::Term();
}

namespace
{
std::string s_dump;

// The callback gets no context, so the pieces gather in s_dump. Each call adds at most 511
// characters.
void AddToDump(const char* format, ...)
{
    char line[512];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    s_dump += line;
}

// The attributes alone, with numbers in their shortest form.
std::string Describe(const NamedData* node)
{
    s_dump.clear();
    node->Dump(AddToDump);
    // Erases the seven characters of ".000000": "2.000000" becomes "2", while "1.500000" stays.
    for (std::size_t at; (at = s_dump.find(".000000")) != std::string::npos;)
        s_dump.erase(at, 7);
    return s_dump.substr(s_dump.find(":\n") + 2);
}
}

TEST_F(LevelMgrTest, TheEditorChangesAttributes)
{
    LevelData world;
    world.Add("Gate")
        .Set("Count", 1)
        .Set("Speed", 1.0f)
        .Set("Tint", 0)
        .Set("Position", Vec3{ 0, 0, 1 })
        .Set("Scale", Vec3{ 1, 1, 1 })
        .Set("Rotation", Quat{ 0, 0, 0, 1 })
        .Set("Key", "none")
        .Set("Open", false)
        .SetText("Mesh", "gate");
    PackWriter pack;
    world.Write(pack.Add(RESTYPE_CREATIONDATA, "world"));
    pack.Save(m_folder / "a.bin");
    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, nullptr));
    const NamedData* gate = LevelMgr::FindActiveNamedData("Gate");

    // isRefreshed tells whether SetValue returns the node, not whether a value changed: a missing
    // attribute or a name of 64 characters still gives the gate, an unknown type or too few
    // numbers gives null.
    const struct
    {
        std::string value;
        bool isRefreshed;
    } cases[] = {
        { "int Gate Count -3", true },
        { "float32 Gate Speed 2", true },
        { "color Gate Tint 255.9, 0, 0, 128.2", true },
        { "vector Gate Position 1, 2, 3", true },
        { "vector Gate Scale 4, 5, 6", true },
        { "angle Gate Rotation 1, 2, 3, 4", true },
        { "ref Gate Key Brass", true },
        // None of these changes anything.
        { "name Gate Key " + std::string(64, 'k'), true },
        { "string Gate Mesh other", true },
        { "int Gate Absent 1", true },
        { "bool Gate Open true", false },
        { "int Wall Count 1", false },
        { "long Gate Count 1", false },
        { "vector Gate Position 7, 8", false },
        { "ref Gate Key ", false },
        { "ref Gate Key " + std::string(5000, 'k'), false },
        { "int Gate " + std::string(5000, 'a') + " 1", false },
        { "", false },
    };
    for (const auto& c : cases)
        EXPECT_EQ(LiveEdit::SetValue(HostMessage{ { "Value", c.value } }), c.isRefreshed ? gate : nullptr)
            << c.value;
    EXPECT_EQ(LiveEdit::SetValue(HostMessage()), nullptr);
    // The rows run in sequence on one node, so this also shows that the later ones left the
    // earlier values alone. The z of the position and the rotation changes its sign, that of the
    // scale does not. The colour drops fractions and packs alpha 128 (0x80) on top, then red 255
    // (0xFF).
    EXPECT_EQ(Describe(gate), "Name Name = \"Gate\"\n"
                              "s32 Count = -3\n"
                              "f32 Speed = 2\n"
                              "s32 Tint = -2130771968\n" // 0x80FF0000
                              "Vector Position = (1,2,-3)\n"
                              "Vector Scale = (4,5,6)\n"
                              "Quaternion Rotation = (1,2,-3,4)\n"
                              "Name Key = \"Brass\"\n"
                              "Bool Open = FALSE\n"
                              "String Mesh = \"gate\"\n");
}

TEST_F(LevelMgrTest, TheEditorsNodesGoWithTheLocation)
{
    EntityFactory::Register("Barrel", CreateEntity<'B'>);
    WritePack("a.bin", { "world/a" });
    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, nullptr));
    s_created.clear();
    // Each value starts with its type. A reference without a name gives an empty one, a vector
    // with one number is left out, and of the mesh path only "barrel" stays. Immediate creation
    // calls the factory within this message.
    LiveEdit::OnCreateMessage(HostMessage{ { "Name", "name New" },
                                           { "EntityType", "ref Barrel" },
                                           { "Creation", "name Immediate" },
                                           { "Owner", "ref" },
                                           { "Position", "vector 1, 2, 3" },
                                           { "Broken", "vector 1" },
                                           { "Mass", "float 5" },
                                           { "Full", "bool true" },
                                           { "Mesh", "string $(project)/export/art/barrel" } });
    EXPECT_EQ(s_created, "B:New ");

    HostMessage tooMuch{ { "Name", "name Large" } };
    // 150 attributes of the same name, the first 50 vectors and the other 100 integers: the node
    // must still come into being, however many of them it takes.
    for (int i = 0; i < 150; ++i)
        tooMuch.AddText("Item", ((i < 50 ? "vector 0, 0, " : "int ") + std::to_string(i)).c_str());
    LiveEdit::OnCreateMessage(tooMuch);

    // Setting no mission leaves the editor's nodes in force; unloading the location further down
    // removes them.
    LevelMgr::SetMission("", false);
    EXPECT_EQ(GetActiveNames(), "Large New world/a ");
    EXPECT_EQ(Describe(LevelMgr::FindActiveNamedData("New")), "Name Name = \"New\"\n"
                                                              "Name EntityType = \"Barrel\"\n"
                                                              "Name Creation = \"Immediate\"\n"
                                                              "Name Owner = \"\"\n"
                                                              "Vector Position = (1,2,-3)\n"
                                                              "f32 Mass = 5\n"
                                                              "Bool Full = TRUE\n"
                                                              "String Mesh = \"barrel\"\n");
    LevelMgr::UnloadLocation(true);
    ASSERT_TRUE(LevelMgr::LoadLocation("a", nullptr, nullptr));
    EXPECT_EQ(GetActiveNames(), "world/a ");
}
