/*
 * Covers the ordered list of tagged fields: setting, moving and merging fields, the text and
 * packet forms it is written in, and the record of registered items kept in a product's list.
 * MakeList builds the input and Tags flattens the order of a list into one string, so most tests
 * compare a whole list at once. The packet test feeds the written bytes back to the reader.
 */
#include "registration/fields/FieldList.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{
FieldList MakeList(std::initializer_list<Field> fields)
{
    FieldList list;
    // Fields go in through SetField, so a tag given twice would keep its first place and take the
    // last value.
    for (const Field& field : fields)
        list.SetField(field);
    return list;
}

std::wstring Tags(const FieldList& list)
{
    std::wstring tags;
    for (const Field& field : list)
        tags += field.m_tag.Text() + L' ';
    return tags;
}
}

TEST(FieldList, TakesTheTextFormOfAField)
{
    // Text without a colon right after the four characters is refused and leaves the field as it
    // was. Only that colon divides, so later ones belong to the value.
    Field field{ "PROD", L"old" };
    EXPECT_FALSE(field.SetFromText(L"ABCD"));
    EXPECT_FALSE(field.SetFromText(L"ABCDx"));
    EXPECT_EQ(field.m_value, L"old");
    EXPECT_TRUE(field.SetFromText(L"ABCD:x:y"));
    EXPECT_EQ(field.m_tag, "ABCD");
    EXPECT_EQ(field.m_value, L"x:y");
    EXPECT_TRUE(field.SetFromText(L"ABCD:"));
    EXPECT_EQ(field.m_value, L"");
}

TEST(FieldList, SetFieldKeepsThePlaceOfAKnownTag)
{
    FieldList list = MakeList({ { "PROD", L"1" }, { "MFGR", L"2" } });
    // PROD is known and changes in place, EMAL is added at the end, and "prod" is a tag of its own
    // because case counts.
    list.Merge(MakeList({ { "EMAL", L"3" }, { "PROD", L"4" }, { "prod", L"5" } }));
    EXPECT_EQ(Tags(list), L"PROD MFGR EMAL prod ");
    EXPECT_EQ(list.GetValue("PROD"), L"4");
    EXPECT_EQ(list.GetValue("NONE"), L"");
}

TEST(FieldList, MovesFieldsByPosition)
{
    // Positions count from 1, and the second is where the field ends up: moving 2 to 4 gives A C D
    // B. A position outside the list, such as 0 or 5 here, changes nothing.
    const struct
    {
        int from;
        int to;
        const wchar_t* tags;
    } cases[] = {
        { 2, 4, L"AAAA CCCC DDDD BBBB " }, { 3, 1, L"CCCC AAAA BBBB DDDD " },
        { 4, 2, L"AAAA DDDD BBBB CCCC " }, { 1, 5, L"AAAA BBBB CCCC DDDD " },
        { 0, 2, L"AAAA BBBB CCCC DDDD " },
    };
    for (const auto& c : cases)
    {
        FieldList list = MakeList({ { "AAAA" }, { "BBBB" }, { "CCCC" }, { "DDDD" } });
        list.Move(c.from, c.to);
        EXPECT_EQ(Tags(list), c.tags) << c.from << " to " << c.to;
    }
}

TEST(FieldList, ReorderPutsTheModelsTagsFirst)
{
    FieldList list = MakeList({ { "AAAA" }, { "BBBB" }, { "CCCC" }, { "DDDD" } });
    // The model's tag NONE is not in the list and is not added. Fields that the model does not
    // name follow in their old order.
    list.Reorder(MakeList({ { "DDDD" }, { "NONE" }, { "BBBB" } }));
    EXPECT_EQ(Tags(list), L"DDDD BBBB AAAA CCCC ");
}

TEST(FieldList, WritesTextWithoutInternalFields)
{
    // SkipInternal drops tags that begin with '_', ';' or '-' as well as rgit, but RgVr stays.
    const FieldList list = MakeList({ { "_CAL", L"1" },
                                      { ";MTH", L"1" },
                                      { "-ACT", L"1" },
                                      { "rgit", L"1" },
                                      { "RgVr", L"\x00e9" },
                                      { "PROD", L"" } });
    std::wstring body;
    list.WriteToStream(body, L'\r', FieldList::SkipInternal);
    // Values are written as Base64 of their UTF-8 bytes: U+00E9 is C3 A9 and gives "w6k=".
    EXPECT_EQ(body, L"[RgVr:w6k=]\r\n[PROD:]\r\n");

    std::wstring text;
    list.WriteTagged(text, L'\t', FieldList::SkipInternal);
    EXPECT_EQ(text, L"RgVr:\x00e9\tPROD:\t");
}

TEST(FieldList, ValuesAddNoFields)
{
    // These values contain the separators themselves. Each separator character in a value becomes
    // a space, so that no reader can take the rest for a new field: the tab in the first form, CR
    // and LF in the second, where the two leave two spaces.
    const FieldList list = MakeList({ { "BDOB", L"3/7/1990\tEMAL:x@y" }, { "FNAM", L"A\r\nSRNM:1" } });
    std::wstring text;
    list.WriteTagged(text, L'\t');
    EXPECT_EQ(text, L"BDOB:3/7/1990 EMAL:x@y\tFNAM:A\r\nSRNM:1\t");
    text.clear();
    list.WriteTagged(text, L'\r');
    EXPECT_EQ(text, L"BDOB:3/7/1990\tEMAL:x@y\r\nFNAM:A  SRNM:1\r\n");
}

TEST(FieldList, ReadsBackItsPacketUpToACutField)
{
    const FieldList sent = MakeList({ { "_CAL", L"1" }, { "FNAM", L"\x0416" }, { "EMAL", L"a@b.c" } });
    std::string payload;
    sent.WriteToPacket(payload, FieldList::SkipUnderscore);
    // A zero byte ends each field and the tag ZZZZ ends the packet. The s suffix keeps the zeros
    // inside the literal.
    EXPECT_EQ(payload, "FNAM:\xD0\x96\0EMAL:a@b.c\0ZZZZ:\0"s);

    FieldList received = MakeList({ { "OLD_", L"1" } });
    // Reading replaces the former content, so OLD_ disappears, and the end mark does not become a
    // field.
    received.ReadFromPacket(payload);
    EXPECT_EQ(Tags(received), L"FNAM EMAL ");
    EXPECT_EQ(received.GetValue("FNAM"), L"\x0416");

    // FNAM takes 5 + 2 + 1 = 8 bytes, so 14 bytes end after "EMAL:a". That field lacks its zero
    // byte and is dropped rather than taken with half a value.
    received.ReadFromPacket(std::string_view(payload).substr(0, 14));
    EXPECT_EQ(Tags(received), L"FNAM ");
}

TEST(FieldList, RemembersRegisteredItems)
{
    FieldList product;
    const FieldList first = MakeList({ { "itcd", L"A" } });
    const FieldList second = MakeList({ { "itcd", L"Bx" } });
    EXPECT_FALSE(IsItemRegistered(first, product));
    MarkItemRegistered(first, product);
    EXPECT_TRUE(IsItemRegistered(first, product));
    EXPECT_FALSE(IsItemRegistered(second, product));
    MarkItemRegistered(second, product);
    MarkItemRegistered(second, product);
    // Only the first character of each item code is kept, so "Bx" adds B, and marking it again
    // adds nothing.
    EXPECT_EQ(product.GetValue("rgit"), L"AB");
    EXPECT_FALSE(IsItemRegistered(FieldList(), product));
}
