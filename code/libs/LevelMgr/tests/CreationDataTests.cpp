/*
 * Checks CreationData on a level of two nodes that is built in memory. MakeLevel supplies the raw
 * bytes; Relocate checks them against their size and turns them in place into nodes that can be
 * queried. The first test reads the written values back, the second spoils the bytes in one spot
 * at a time and expects Relocate to refuse them.
 */
#include "LevelMgr/CreationData.h"

#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"
#include "tests/support/DataTest.h"
#include "tests/support/TestFolder.h"

using CreationDataTest = DataTest;

static std::vector<std::byte> MakeLevel()
{
    LevelData level;
    level.Add("Gate")
        .Set("EntityType", "Door")
        .Set("Position", Vec3{ 1, 2, 3 })
        .Set("Rotation", Quat{ 0, 1, 0, 0 })
        .Set("Locked", true)
        .Set("Speed", 2.5f)
        .SetText("Sound", "doors/heavy.wav");
    // SetItems spreads the list over indexed names, so the test finds "Guard" at index 1 and
    // nothing at index 2.
    level.Add("Wave").Set("Type", "CreationList").SetItems("Entity", { "Gate", "Guard" }).Set("Count", -2);
    PackWriter pack;
    DataBlock& data = pack.Add(RESTYPE_CREATIONDATA, "world");
    level.Write(data);
    return data.GetBytes();
}

TEST_F(CreationDataTest, GivesTheNodesThatWereWritten)
{
    // The nodes live inside this vector, so it must outlast them and keep its size.
    std::vector<std::byte> bytes = MakeLevel();
    CreationData& data = *reinterpret_cast<CreationData*>(bytes.data());
    ASSERT_TRUE(data.Relocate(bytes.size()));
    ASSERT_EQ(data.m_nodeCount, 2);

    const NamedData& gate = *data.m_pNodes[0];
    Vec3 position;
    Quat rotation;
    EXPECT_TRUE(gate.GetStringOrNull("Name") == "Gate");
    EXPECT_TRUE(gate.StringEquals("EntityType", "Door"));
    EXPECT_TRUE(gate.GetVector("Position", &position) && position == Vec3({ 1, 2, 3 }));
    EXPECT_TRUE(gate.GetQuaternion("Rotation", &rotation) && rotation.y == 1);
    EXPECT_TRUE(gate.GetBool("Locked"));
    EXPECT_EQ(gate.GetFloat("Speed"), 2.5f);
    EXPECT_STREQ(gate.GetStringText("Sound"), "doors/heavy.wav");

    const NamedData& wave = *data.m_pNodes[1];
    EXPECT_TRUE(wave.GetStringOrNull(NameKey::MakeIndexed("Entity", 1)) == "Guard");
    EXPECT_FALSE(wave.Has(NameKey::MakeIndexed("Entity", 2)));
    EXPECT_EQ(wave.GetInt("Count"), -2);
    EXPECT_FALSE(wave.Has("Speed"));
    data.Free();
}

TEST_F(CreationDataTest, RefusesPointersOutsideTheData)
{
    const std::vector<std::byte> whole = MakeLevel();

    // Where things lie in the first node.
    std::vector<std::byte> bytes = whole;
    // A relocated copy shows where the fields lie; the offsets hold for the untouched bytes as
    // well, since both have the same layout.
    CreationData& data = *reinterpret_cast<CreationData*>(bytes.data());
    ASSERT_TRUE(data.Relocate(bytes.size()));
    const NamedData& gate = *data.m_pNodes[0];
    const auto getOffset = [&](const void* field)
    { return static_cast<std::size_t>(static_cast<const std::byte*>(field) - bytes.data()); };
    const std::size_t position = getOffset(&gate.FindElement("Position")->m_value);
    const std::size_t rotation = getOffset(&gate.FindElement("Rotation")->m_value);
    data.Free();

    // Each row overwrites one 32-bit value. Large ones such as 0xFFFFFFFF also stand for -1 when
    // read as signed, so both ends of a range check are tried.
    const struct
    {
        std::size_t offset;
        std::uint32_t value;
    } cases[] = {
        { offsetof(CreationData, m_nodeCount), 0x7FFFFFFF },
        { offsetof(CreationData, m_nodeCount), 0xFFFFFFFF },
        { offsetof(CreationData, m_pNodes), 0x00100000 },
        { offsetof(CreationData, m_pNodes), 0 },
        { offsetof(NamedDataHeader, m_pVectors), 0xFFFFFF00 },
        { getOffset(&gate.m_pHeader), 8 },
        { position, 1000 },
        { rotation, 0xFFFFFFFF },
        { sizeof(CreationData), 0x01000000 }, // the number of names
        { sizeof(CreationData) + 4, 0xFFFFFFF0 },
    };
    for (const auto& c : cases)
    {
        // A fresh copy for each row, so that one fault alone causes the refusal.
        std::vector<std::byte> broken = whole;
        memcpy(&broken[c.offset], &c.value, 4);
        EXPECT_FALSE(reinterpret_cast<CreationData*>(broken.data())->Relocate(broken.size())) << c.offset;
    }
    std::vector<std::byte> cut(whole.begin(), whole.begin() + 100);
    EXPECT_FALSE(reinterpret_cast<CreationData*>(cut.data())->Relocate(cut.size()));
}
