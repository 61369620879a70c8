#include "registration/fields/StringTables.h"

#include <gtest/gtest.h>

TEST(GVStrStream, ReadsOperandsOneAfterTheOther)
{
    GVStrStream stream(L" word \t\"two \\\"words\\\"\\n\\d\"\n-12 0xFf -RGM rest  of line \r\n"
                       L"  \\x41=B \n=CAPT:1\n  \n>NEXT");
    EXPECT_EQ(ReadScriptToken(stream), L"word");
    EXPECT_EQ(ReadScriptToken(stream), L"two \"words\"\n\\d");
    EXPECT_EQ(stream.ReadNumber(), -12);
    EXPECT_EQ(stream.ReadHexNumber(), 0xffu);
    EXPECT_EQ(ReadScriptTag(stream), "-RGM");
    EXPECT_EQ(ReadScriptLine(stream), L" rest  of line");
    EXPECT_EQ(ReadScriptValue(stream), L"A=B");
    EXPECT_EQ(ReadScriptValue(stream), L""); // there is no such table
    EXPECT_EQ(ReadScriptValue(stream), L"");
    EXPECT_EQ(stream.ReadNumber(), 0);
    stream.SkipPast(L'>');
    EXPECT_EQ(ReadScriptWord(stream), L"NEXT");
    EXPECT_EQ(ReadScriptToken(stream), L"");
    EXPECT_EQ(stream.ReadNumber(), 0);
    stream.SkipPast(L'>');
    EXPECT_TRUE(stream.AtEnd());
}

TEST(GVStrStream, TokenEndsWithItsLine)
{
    GVStrStream stream(L"\"open\nnext");
    EXPECT_EQ(ReadScriptToken(stream), L"open");
    EXPECT_EQ(ReadScriptLine(stream), L"");
    EXPECT_EQ(ReadScriptLine(stream), L"next");
}

TEST(StringTables, ListHoldsALineAnItem)
{
    for (const std::wstring lineEnd : { L"\n", L"\r\n" })
    {
        std::wstring text = L"Country ignored|Select^_nil|_||-> \\x41 |>WIND";
        for (std::size_t i; (i = text.find(L'|')) != text.npos;)
            text.replace(i, 1, lineEnd);
        GVStrStream stream(text);
        const GVStringList list(stream);
        EXPECT_EQ(list.m_name, L"Country");
        EXPECT_EQ(list.m_items, (std::vector<std::wstring>{ L"Select^_nil", L"", L"-> A" }));
        EXPECT_EQ(stream.Peek(), L'>');
    }
}

TEST(StringTables, ReadsValueLists)
{
    GVStrStream table(L"VLDT ENGL\n1 first");
    StringTableMgr::Add(GVStringTable(table));
    GVStrStream stream(L"(\"US\",\"C A\" , =VLDT:1 ) one (\"open\"");
    GVStringList list;
    list.ReadItems(stream);
    list.ReadItems(stream);
    list.ReadItems(stream);
    EXPECT_EQ(list.m_items, (std::vector<std::wstring>{ L"US", L"C A", L"first", L"one", L"open" }));
}

TEST(StringTables, ReferencesCountPositionsAndLookupsNumbers)
{
    GVStrStream stream(
        L"CNCL ENGL\r\n1 one\r\n2 a\\tb\\q\\\\n > \r\n\r\n2 Remind me in %d days  \r\n4\r\n>NEXT");
    StringTableMgr::Add(GVStringTable(stream));
    GVStrStream later(L"CNCL ENGL\n1 later\n");
    StringTableMgr::Add(GVStringTable(later));
    EXPECT_EQ(stream.Peek(), L'>');

    const struct
    {
        const wchar_t* text;
        const wchar_t* resolved;
    } cases[] = {
        { L"=CNCL:1", L"one" },
        { L"=CNCL:2", L"a\tb\\q\\\\n >" },
        { L"=CNCL:3", L"Remind me in %d days" },
        { L"=CNCL:4", L"" },
        { L"=CNCL:0", L"" },
        { L"=CNCL:x", L"" },
        { L"=NONE:1", L"" },
        { L"=CNCL:", L"=CNCL:" },
        { L"=CNCL;1", L"=CNCL;1" },
        { L"=CNCL:-2147483648", L"" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(ResolveTableRef(c.text), c.resolved) << c.text;

    EXPECT_EQ(StringTableMgr::GetText(L"default", 2, "CNCL"), L"Remind me in %d days");
    EXPECT_EQ(StringTableMgr::GetText(L"default", 3, "CNCL"), L"default");
    StringTableMgr::ClearAll();
    EXPECT_EQ(StringTableMgr::GetText(L"default", 2, "CNCL"), L"default");
}

TEST(StringTables, LastNameOfAFieldCounts)
{
    GVStrStream stream(L"FLDN ENGL\n1 EMAL:mail\n2 EMAL:Email address\n3 PASS Password");
    StringTableMgr::Add(GVStringTable(stream));
    EXPECT_EQ(StringTableMgr::GetFieldName("EMAL"), L"Email address");
    EXPECT_EQ(StringTableMgr::GetFieldName("PASS"), L"");
}

TEST(StringTables, ExpandsWhateverPlaceholdersAScriptHas)
{
    const struct
    {
        const wchar_t* text;
        std::wstring expanded;
    } cases[] = {
        { L"%s, %ld", L"a%sb, -1" },
        { L"%d and %X", L"a%sb and FFFFFFFF" }, // wrong letter for the text
        { L"%c%lX%s%n%", L"a%sbFFFFFFFF%n%" },  // one too many, and no placeholders
        { L"nothing 100% sure 5%%", L"nothing 100% sure 5%" },
        { L"The file %%s goes to %s", L"The file a%sb goes to -1" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(ExpandText(c.text, { L"a%sb", -1 }), c.expanded) << c.text;
    EXPECT_EQ(ExpandText(L"[%s%c]", { static_cast<const wchar_t*>(nullptr), L'_' }), L"[_]");
}
