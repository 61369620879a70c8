/*
 * Checks the fields that take typed or chosen input: edit fields, masked edit fields, combo boxes
 * and dates. Constraints are read from script lines and hung on a control, which then filters keys
 * as they arrive or judges the whole value in Validate. Many tests run a table of cases on one
 * control, so a case starts from what the one before left. Each Validate runs beside a
 * MessageBoxAnswers made for that case, whose texts show which message was given.
 */
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVDateField.h"
#include "registration/controls/GVEdit.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/controls/tests/TestPage.h"
#include "registration/fields/Constraint.h"
#include "tests/support/MessageBoxAnswers.h"

using GVFields = TestPage;

namespace
{
// The line is what follows the keyword: name, flags, minimum, maximum and, where needed, the
// allowed characters.
std::shared_ptr<Constraint> MakeConstraint(const std::wstring& line)
{
    GVStrStream stream(line);
    return std::make_shared<Constraint>(stream);
}

void PutOnClipboard(const std::wstring& text)
{
    // CF_UNICODETEXT ends with a zero character, hence the one extra.
    const std::size_t size = (text.size() + 1) * sizeof(wchar_t);
    // The clipboard takes only movable memory. Once SetClipboardData has accepted it, it belongs
    // to the system and must not be freed here.
    const HGLOBAL data = GlobalAlloc(GMEM_MOVEABLE, size);
    memcpy(GlobalLock(data), text.c_str(), size);
    GlobalUnlock(data);
    ASSERT_TRUE(OpenClipboard(nullptr));
    EmptyClipboard();
    SetClipboardData(CF_UNICODETEXT, data);
    CloseClipboard();
}
}

TEST_F(GVFields, EditTakesItsFormFromTheLine)
{
    const struct
    {
        const wchar_t* line;
        unsigned flags;
        LONG style;
        const wchar_t* text;
    } cases[] = {
        { L"EMAL 0 0 100 24 a@b.c \r\n", 0, ES_AUTOHSCROLL, L"a@b.c" },
        { L"PASS 0 0 100 20 _", 0x202, ES_AUTOHSCROLL | ES_PASSWORD, L"" },
        { L"REMA 0 0 100 25 _", 0, ES_MULTILINE, L"" },
    };
    for (const auto& c : cases)
    {
        // Set before the control is made, since its constructor takes the flags from these
        // defaults. The case with 0x202 gets ES_PASSWORD.
        g_scriptDefaults.m_windowFlags = c.flags;
        const auto* edit = Make<GVEdit>(c.line, m_page, false);
        EXPECT_EQ(edit->GetText(), c.text);
        // Only these three bits are compared, as the window has other styles too. The field 24
        // high keeps to a single line, and the one 25 high has several.
        EXPECT_EQ(GetWindowLongW(edit->GetHandle(), GWL_STYLE) &
                      (ES_AUTOHSCROLL | ES_PASSWORD | ES_MULTILINE),
                  c.style);
        EXPECT_EQ(edit->GetFlags(), c.flags);
    }
}

TEST_F(GVFields, EditRefusesCharactersTypedAndPasted)
{
    auto* edit = Make<GVEdit>(L"ZIPC 0 0 100 20 _", m_page, false);
    // 0x40 is AllowedChars, with a length from 0 to 5 and the digits as the only characters.
    const auto digits = MakeConstraint(L"ZIPC 0x40 0 5 0-9");
    edit->SetConstraint(digits);
    Type(*edit, L"1a2");
    EXPECT_EQ(edit->GetText(), L"12");
    // The paste is filtered like typing and then cut to the maximum. The digits 34567 are left of
    // it, and after the 12 already there only 345 still fits.
    PutOnClipboard(L"x3\x16y4567");
    SendMessageW(edit->GetHandle(), WM_PASTE, 0, 0);
    EXPECT_EQ(edit->GetText(), L"12345");
    EXPECT_EQ(TakeLog(), L"ZIPC 1008 ");
}

TEST_F(GVFields, MaskEditKeepsItsForm)
{
    auto* edit = Make<GVMaskEdit>(L"PHON 0 0 100 20 _", m_page, false);
    // Without a mask there is no place for a character, so nothing is taken.
    Type(*edit, L"1");
    EXPECT_EQ(edit->GetText(), L"");

    // Each S stands for a blank, which gives the mask "000 00" and the template "___ __". The flag
    // 0x20000 is TemplateIsEmpty: the field shows the template, but its value is empty.
    GVStrStream line(L"PHON 0x20000 000S00 ___S__");
    edit->SetConstraint(std::make_shared<MaskConstraint>(line));
    edit->SetTextAndRedraw(L"");
    EXPECT_EQ(edit->GetText(), L"___ __");
    EXPECT_EQ(edit->GetValue(), L"");

    const struct
    {
        const wchar_t* typed;
        const wchar_t* text;
    } steps[] = {
        { L"1x2", L"12_ __" }, { L"\b", L"1__ __" },     { L"2345", L"123 45" },
        { L"\b", L"123 4_" },  { L"\b\b\b", L"12_ __" }, { L"67890", L"126 70" },
    };
    // Each step goes on from the last. The x is refused, and digits skip the blank: 2345 after the
    // 1 gives "123 45". Of the three backspaces one takes the 4, one steps over the blank and one
    // takes the 3. Of 67890 the 6 and the 7 fill the next places, and the 0, typed last, ends up
    // in the final one.
    for (const auto& step : steps)
    {
        Type(*edit, step.typed);
        EXPECT_EQ(edit->GetText(), step.text);
    }
    edit->SelectText(0, 2);
    // Delete comes as a key and not as a character. The two selected places go back to the
    // template and the rest doesn't move up, since each character belongs to its place in the
    // mask.
    SendMessageW(edit->GetHandle(), WM_KEYDOWN, VK_DELETE, 1);
    EXPECT_EQ(edit->GetValue(), L"__6 70");
}

TEST_F(GVFields, ComboHasAValueForEachText)
{
    GVStringList countries(L"Country");
    countries.m_items = { L"Select^_nil", L"France^FR", L"-- more --^XX" };
    auto* combo = Make<GVCombo>(L"CTRY 0 0 100 200 5 0 4 _", m_page, countries);
    const auto required = MakeConstraint(L"CTRY 1 0 0");
    combo->SetConstraint(required);

    const struct
    {
        const wchar_t* text;
        const wchar_t* value;
        const wchar_t* alternative;
        bool isValid;
    } cases[] = {
        { L"fr", L"France", L"FR", true },           { L"", L"Select", L"_nil", false },
        { L"france", L"France", L"FR", true },       { L"-- MORE --", L"-- more --", L"XX", false },
        { L"unknown", L"-- more --", L"XX", false },
    };
    // Texts and alternatives match whatever their case, so "fr" and "france" both find France.
    // "unknown" matches nothing and shows the entry that the case before chose, so the order of
    // the cases matters. An entry such as "-- more --" can be shown but fails the required check.
    for (const auto& c : cases)
    {
        combo->SetTextAndRedraw(c.text);
        EXPECT_EQ(combo->GetValue(), c.value);
        EXPECT_EQ(combo->GetValueAndAlt().m_alternative, c.alternative);
        MessageBoxAnswers boxes;
        EXPECT_EQ(combo->Validate(), c.isValid) << c.text;
        // The bool counts as 0 or 1: a failed check gives exactly one message, a passed one none.
        EXPECT_EQ(boxes.m_texts.size(), !c.isValid);
    }

    // A typed text stands for itself.
    auto* editable = Make<GVCombo>(L"CITY 0 0 100 200 5 0 5 Paris", m_page, countries);
    EXPECT_EQ(editable->GetValueAndAlt().m_value, L"Paris");
    EXPECT_EQ(editable->GetValueAndAlt().m_alternative, L"");
    EXPECT_EQ(editable->GetText(), L"Paris");
}

class GVDateFields : public TestPage
{
protected:
    GVDateFields()
    {
        // The first entry of each list is its title and stands for no choice, so the index of a
        // month is its number.
        GVStringList months(L"Month");
        months.m_items.push_back(L"Month");
        for (int i = 1; i <= 12; ++i)
            months.m_items.push_back(L"M" + std::to_wstring(i));
        GVStringList years(L"Year");
        years.m_items = { L"Year", L"->2000+", L"2004", L"2000", L"->older", L"1999", L"1900" };
        m_date->FillFromLists(months, years);
    }

    // This initializer runs before the constructor's body, which fills the lists, and after the
    // base has made m_page.
    GVDateField* m_date = Make<GVDateField>(L"BDOB 0 0 300 20 5 0x200", m_page);
};

TEST_F(GVDateFields, OffersTheDaysThatAMonthHas)
{
    const struct
    {
        const wchar_t* stored;
        const wchar_t* shown;
    } cases[] = {
        { L"2/30/1999", L"2/28/1999" }, { L"1/31/1999", L"1/31/1999" },
        { L"2/31/2004", L"2/29/2004" }, { L"2/31/2000", L"2/29/2000" },
        { L"2/31/1900", L"2/28/1900" }, { L"4/31/1999", L"4/30/1999" },
        { L"3/5", L"3/5/Year" },        { L"", L"" },
        { L"99/99/99", L"" },
    };
    // The day is cut to the last one of its month: 2004 and 2000 have a February 29, but 1900,
    // divisible by 100 and not by 400, has not. January 31 right after a February shows that the
    // days come back. A missing year shows the list's title, and when no part fits the value is
    // empty.
    for (const auto& c : cases)
    {
        m_date->SetTextAndRedraw(c.stored);
        EXPECT_EQ(m_date->GetValue(), c.shown) << c.stored;
    }
}

TEST_F(GVDateFields, ADateIsCompleteAndNotInTheFuture)
{
    SYSTEMTIME now;
    GetLocalTime(&now);
    GVStringList years(L"Year");
    // January 1 of next year is in the future on whatever day the test runs.
    years.m_items = { L"Year", L"1999", std::to_wstring(now.wYear + 1) };
    GVStringList months(L"Month");
    months.m_items = { L"Month", L"January" };
    m_date->FillFromLists(months, years);

    const std::wstring month = L"A selection must be made from the month list of BDOB.";
    // 0x20 is NoFutureDate, and 0x21 adds Required. An empty date passes unless it is required,
    // but one that is begun must be completed, and the first part missing in the order month, day,
    // year is named. Month 0 is the list's title and counts as missing.
    const struct
    {
        const wchar_t* constraint;
        std::wstring date;
        std::wstring message;
    } cases[] = {
        { L"BDOB 0x20 0 0", L"", L"" },
        { L"BDOB 0x21 0 0", L"", month },
        { L"BDOB 0x20 0 0", L"1", L"A selection must be made from the day list of BDOB." },
        { L"BDOB 0x20 0 0", L"1/1", L"A selection must be made from the year list of BDOB." },
        { L"BDOB 0x20 0 0", L"0/1/1999", month },
        { L"BDOB 0x21 0 0", L"1/1/1999", L"" },
        { L"BDOB 0x20 0 0", L"1/1/" + years.m_items[2], L"You may not use a future date for BDOB." },
        { L"BDOB 0 0 0", L"1/1/" + years.m_items[2], L"" },
    };
    for (const auto& c : cases)
    {
        m_date->SetConstraint(MakeConstraint(c.constraint));
        m_date->SetTextAndRedraw(c.date);
        MessageBoxAnswers boxes;
        EXPECT_EQ(m_date->Validate(), c.message.empty()) << c.date;
        // A passed check leaves no text, so the first element may be read only when there is one.
        EXPECT_EQ(boxes.m_texts.empty() ? L"" : boxes.m_texts[0], c.message) << c.date;
    }
}
