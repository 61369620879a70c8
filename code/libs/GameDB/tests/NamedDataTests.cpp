/*
 * Checks how records store, convert, share and replace their attributes. The fixture makes a fresh
 * small header and begins one record on it for each test, so tests do not see each other's names
 * or slots. Most of them add attributes first and then read them back through getters of the same
 * and of other types, since what a mismatch returns is part of what callers rely on.
 */
#include "GameDB/NamedData.h"
#include "tests/support/DataTest.h"
#include "tests/support/TestSupport.h"

class NamedDataTest : public DataTest
{
protected:
    void SetUp() override
    {
        // The heaps must exist before the header allocates from them, and TearDown frees the
        // header before they go.
        DataTest::SetUp();
        // Room for 4 vectors, 2 quaternions and 12 elements. StopsWhenItIsFull counts on the 12.
        m_header.Init(4, 2, 12);
        m_record.Begin(&m_header);
    }
    void TearDown() override
    {
        m_header.Free();
        DataTest::TearDown();
    }

    NamedDataHeader m_header;
    NamedData m_record;
};

TEST_F(NamedDataTest, ConvertsOnlyWhereReadersRelyOnIt)
{
    m_record.AddInt("Int", 3);
    m_record.AddBool("Bool", true);
    m_record.AddFloat("Float", 1.5f);
    m_record.AddText("Text", "a/b.txt");
    m_record.AddString("Name", "Door");

    // Conversion goes one way only: an int or a bool reads as a float, but the float 1.5 reads as
    // the int 0.
    EXPECT_EQ(m_record.GetFloat("Int"), 3);
    EXPECT_EQ(m_record.GetFloat("Bool"), 1);
    EXPECT_EQ(m_record.GetFloatDefault("Text", 7), 7);
    EXPECT_EQ(m_record.GetFloatDefault("Absent", 7), 7);
    EXPECT_EQ(m_record.GetInt("Bool"), 0);
    EXPECT_EQ(m_record.GetInt("Float"), 0);
    EXPECT_FALSE(m_record.GetBool("Int"));
    EXPECT_TRUE(m_record.GetBoolDefault("Int", true));
    EXPECT_STREQ(m_record.GetStringText("Text"), "a/b.txt");
    EXPECT_EQ(m_record.GetStringText("Name"), nullptr);
    EXPECT_TRUE(m_record.GetStringOrNull("Name") == "Door");
    EXPECT_TRUE(m_record.GetStringOrNull("Text") == "a/b.txt");
    EXPECT_TRUE(m_record.StringEquals("Name", "Door"));
    // "Text" is in the name table, as an attribute's name, so the indices differ; "never used" is
    // not in it at all. The two lines take different ways to false.
    EXPECT_FALSE(m_record.StringEquals("Name", "Text"));
    EXPECT_FALSE(m_record.StringEquals("Name", "never used"));

    Vec3 untouched = { 1, 2, 3 };
    EXPECT_FALSE(m_record.GetVector("Float", &untouched));
    EXPECT_EQ(untouched.y, 2);
}

TEST_F(NamedDataTest, NamesMaySayNone)
{
    m_record.AddString("Empty", "");
    EXPECT_TRUE(m_record.GetStringOrNull("Empty").IsNone());
    const struct
    {
        // "NONE" is a name like any other, so the test for none does not simply ignore case.
        const char* text;
        bool none;
    } cases[] = { { "", true }, { "None", true }, { "none", true }, { "NONE", false }, { "No", false } };
    for (const auto& c : cases)
        EXPECT_EQ(NameKey(c.text).IsNone(), c.none) << c.text;
}

TEST_F(NamedDataTest, ArrayItemsAndLaterElementsOfANameAreFound)
{
    m_record.AddFloat("Target", 1);
    m_record.AddString("Target", "Door");
    m_record.AddString(NameKey::MakeIndexed("Target", 0), "first");
    m_record.AddString(NameKey::MakeIndexed("Target", 2), "third");
    EXPECT_TRUE(m_record.GetStringOrNull("Target") == "Door"); // the number is passed over
    // The tag spelled out here is the one that MakeIndexed gives for the single index 0.
    EXPECT_TRUE(m_record.GetStringOrNull(NameKey("Target", 0x10000000)) == "first");
    // Items 0 and 2 exist without 1: a gap is allowed and reads as absent.
    EXPECT_FALSE(m_record.Has(NameKey::MakeIndexed("Target", 1)));

    const int indices[] = { 2, 5, -1, 9 };
    // Two indices give a leading 2 where a single one gave 1 above. The -1 ends the list, so the 9
    // after it does not count.
    EXPECT_EQ(NameKey::MakeIndexed("a", indices).m_tag, 0x20000000 + 605);
}

TEST_F(NamedDataTest, EqualVectorsShareTheirSlot)
{
    m_record.AddVector("A", { 1, 2, 3 });
    m_record.AddVector("B", { 1, 2, 3 });
    m_record.AddVector("C", { 1, 2, 4 });
    m_record.AddQuaternion("Q", { 0, 0, 0, 1 });
    m_record.SetVector("A", { 9, 9, 9 });
    m_record.SetQuaternion("Q", { 1, 0, 0, 0 });
    Vec3 b, c;
    Quat q;
    EXPECT_TRUE(m_record.GetVector("B", &b) && m_record.GetVector("C", &c) &&
                m_record.GetQuaternion("Q", &q));
    // Only A was set, but B shares its slot. C differs in z, has a slot of its own and keeps its
    // 4.
    EXPECT_EQ(b.x, 9);
    EXPECT_EQ(c.z, 4);
    EXPECT_EQ(q.x, 1);
}

TEST_F(NamedDataTest, SettersKeepToTheType)
{
    m_record.AddString("Name", "long name");
    m_record.AddInt("Int", 1);
    // Three characters are the most that an inline text holds.
    m_record.SetInlineString("Name", "abc");
    NameKey text = m_record.GetStringOrNull("Name");
    EXPECT_EQ(text.m_tag, NameKey::InlineTag);
    EXPECT_STREQ(text.GetText(), "abc");
    m_record.SetString("Name", "another");
    EXPECT_TRUE(m_record.GetStringOrNull("Name") == "another");
    m_record.SetFloat("Int", 5);
    m_record.SetText("Int", "x");
    // Had SetFloat or SetText ignored the type, the int would now hold the bits of 5.0 or a name
    // index.
    EXPECT_EQ(m_record.GetInt("Int"), 1);
}

TEST_F(NamedDataTest, StopsWhenItIsFull)
{
    // The same name each time: equal attributes are not merged, so twelve of them use up the room
    // and the thirteenth is fatal.
    for (int i = 0; i < 12; ++i)
        m_record.AddInt("a", i);
    EXPECT_FATAL(m_record.AddInt("a", 12), "NamedDataHeader: more data than it was made for\n");
}

template<class Key>
concept GivesItsText = requires(Key&& key)
{
    // The forward keeps a temporary a temporary. A plain `key` would be an lvalue here, and the
    // check would accept NameKey as well as NameKey&.
    std::forward<Key>(key).GetText();
};

TEST_F(NamedDataTest, AnInlineTextLastsAsLongAsItsRecord)
{
    static_assert(GivesItsText<NameKey&> && !GivesItsText<NameKey>, "a temporary key takes its text with it");
    m_record.AddString("Name", "Door");
    m_record.SetInlineString("Name", "Ox");
    const char* const text = m_record.GetText("Name");
    EXPECT_STREQ(text, "Ox");
    // Equal addresses show that the text is read in place and not from a copy. Both sides are
    // compared as untyped pointers because one points to characters and the other to a number.
    EXPECT_EQ(static_cast<const void*>(text), &m_record.FindElement("Name")->m_value);
    EXPECT_STREQ(m_record.GetText("Absent", "other"), "other");
}
