/*
 * Fixes the behaviour of name hashing, name keys and the indexed name table, including the table's
 * saved form. The hash ignores case, whereas keys and table lookups tell cases apart. Table
 * indices may have gaps, and a new name goes behind the highest index in use. Snapshots and saved
 * data are checked by going back or reloading and then asking for names again.
 */
#include "Base/Names.h"

#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <vector>

TEST(NameHash, FoldsCaseAndIsNeverNegative)
{
    const struct
    {
        const char* text;
        int hash;
    } cases[] = {
        { "", 19741118 },
        { "abc", 766887362 },
        { "ABC", 766887362 },
        { "Door", 1684627890 }, // overflows into the sign bit
    };
    for (const auto& c : cases)
        EXPECT_EQ(NameHash(c.text), c.hash) << c.text;
}

TEST(NameKey, ComparesTextAndTag)
{
    char copy[] = "Door";
    const NameKey door("Door");
    // The copy lies at another address, so equality has to come from the characters and not from
    // the pointer.
    EXPECT_EQ(door, NameKey(copy));
    EXPECT_FALSE(door == NameKey("door"));
    EXPECT_FALSE(door == NameKey("Door", 1));
    EXPECT_FALSE(door == NameKey());
    EXPECT_EQ(NameKey(""), NameKey());
    const NameKey empty;
    EXPECT_STREQ(empty.GetText(), "");

    // With this tag the characters lie in the key itself, where a pointer to the text would
    // otherwise be.
    const struct
    {
        char text[4];
        std::int32_t tag;
    } stored = { "ab", NameKey::InlineTag };
    NameKey inlined;
    memcpy(static_cast<void*>(&inlined), &stored, sizeof inlined);
    EXPECT_STREQ(inlined.GetText(), "ab");
    // The text is the same, but the tags differ, and the tag counts in a comparison.
    EXPECT_FALSE(inlined == NameKey("ab"));
}

class NameTableTest : public testing::Test
{
protected:
    void SetUp() override { m_table.Init("Test:names", HEAP_INTERNAL, 64, 64, 4, 4); }
    void TearDown() override { m_table.Free(); }

    NameTable m_table;
};

TEST_F(NameTableTest, KeepsTextsOfAnyLengthUnderTheirIndex)
{
    // These characters are negative where char is signed, so they also test case folding and
    // hashing outside ASCII.
    const std::string longText(500, '\xE9');
    EXPECT_EQ(m_table.FindOrAdd("a"), 0);
    EXPECT_EQ(m_table.Insert(longText.c_str(), 50), 50);
    // An occupied index is refused and keeps its text, as the lookups below confirm.
    EXPECT_EQ(m_table.Insert("b", 50), -1);
    // "a" is already there, but lookup respects case, so this is a new name. It goes behind index
    // 50 and not into the gap from 1 to 49.
    EXPECT_EQ(m_table.FindOrAdd("A"), 51);
    EXPECT_EQ(m_table.Find(longText.c_str()), 50);
    EXPECT_EQ(m_table.GetText(50), longText);
    EXPECT_EQ(m_table.GetText(3), nullptr);
    EXPECT_EQ(m_table.GetText(-1), nullptr);
    EXPECT_EQ(m_table.Find("b"), -1);
}

TEST_F(NameTableTest, RestoreTakesBackEveryLaterName)
{
    m_table.Insert("kept", 0);
    m_table.Insert("kept too", 7);
    NameTable::Snapshot snapshot;
    m_table.TakeSnapshot(&snapshot);
    // This index lies below the highest one at the time of the snapshot, so cutting off the end of
    // the table would not be enough to undo it.
    m_table.Insert("into the gap", 3);
    for (int i = 0; i < 50; ++i)
        m_table.FindOrAdd(("later " + std::to_string(i)).c_str());
    m_table.Restore(snapshot);
    EXPECT_EQ(m_table.GetCount(), 2);
    EXPECT_EQ(m_table.Find("later 3"), -1);
    EXPECT_EQ(m_table.GetText(3), nullptr);
    EXPECT_STREQ(m_table.GetText(7), "kept too");
    // The highest index is 7 again, so the next name gets 8, although only two names are left.
    EXPECT_EQ(m_table.FindOrAdd("next"), 8);
}

TEST_F(NameTableTest, SavesAndLoadsAndRefusesDamage)
{
    m_table.Insert("ab", 0);
    m_table.Insert("c", 2);
    ASSERT_EQ(m_table.GetSaveSize(), 20);
    char saved[20];
    m_table.Save(saved);
    // A count of 4 bytes, then for each name a 4-byte index and the text with its terminator: 4 +
    // (4 + 3) + (4 + 2) = 17, padded with zeros to 20.
    EXPECT_EQ(memcmp(saved, "\2\0\0\0\0\0\0\0ab\0\2\0\0\0c\0\0\0\0", 20), 0);

    const auto load = [](const std::string& data, NameTable* table)
    {
        const std::vector<char> exact(data.begin(), data.end()); // a read past its end stops the test
        return table->Load(exact.data(), exact.size());
    };
    const std::string good(saved, 20);
    NameTable loaded;
    loaded.Init("Test:loaded", HEAP_INTERNAL, 64, 64, 4, 4);
    loaded.Insert("own", 0);
    EXPECT_EQ(load(good, &loaded), 20u);
    // Index 0 was taken before loading, so the table's own name stays and the saved "ab" does not
    // replace it.
    EXPECT_STREQ(loaded.GetText(0), "own");
    EXPECT_STREQ(loaded.GetText(2), "c");
    loaded.Clear();

    // The second index occupies bytes 11 to 14, lowest byte first. Setting byte 14 makes it
    // negative; setting byte 13 makes it 0x7F0002, over eight million.
    std::string negativeIndex = good;
    negativeIndex[14] = '\xFF';
    std::string hugeIndex = good;
    hugeIndex[13] = '\x7F';
    std::string manyNames = good;
    manyNames[0] = 9;
    // Three bytes are too few for the count, and sixteen end just before the terminator of "c". A
    // count of 9 runs out of data after two names.
    for (const std::string& bad :
         { good.substr(0, 3), good.substr(0, 16), negativeIndex, hugeIndex, manyNames })
    {
        EXPECT_EQ(load(bad, &loaded), 0u);
        // The first name is intact in most of these inputs, yet a refused load must not leave it
        // behind.
        EXPECT_EQ(loaded.GetCount(), 0);
    }
    loaded.Free();
}
