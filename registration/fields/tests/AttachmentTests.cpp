/*
 * Runs attachments from their script lines against controls without windows and a wizard that
 * keeps fields and logs requests. Run defines a line, hangs the result on a temporary control
 * below m_country, which itself lies below m_wizard, and fires Changed. The outcome is then read
 * from the wizard's field lists, from its log, from a fake control's text or from the recorded
 * message boxes. Attachments are looked up by name in a store outside the fixture, so a later
 * definition of a name meets the earlier one.
 */
#include "registration/controls/GVCombo.h"
#include "registration/fields/Attachment.h"
#include "registration/wizard/RegWind.h"
#include "tests/support/MessageBoxAnswers.h"

#include <map>

namespace
{
// A control without a window.
class FakeControl : public GVWind
{
public:
    FakeControl(FourCharCode tag, GVWind* parent, std::wstring* log = nullptr) : GVWind(parent), m_log(log)
    {
        SetTag(tag);
    }

    std::wstring GetText() const override { return m_text; }
    void SetTextAndRedraw(const std::wstring& text) override { m_text = text; }
    // A control that is to be shown or hidden must be built with a log, because the pointer is
    // used without a test for null.
    void Show(bool isShown) override { *m_log += (isShown ? L"show " : L"hide ") + GetTag().Text() + L' '; }

    std::wstring m_text;

private:
    std::wstring* m_log;
};

class FakeCombo : public GVCombo
{
public:
    explicit FakeCombo(GVWind& parent) : GVCombo("PLNG", {}, 0, parent) {}

    std::wstring GetText() const override { return m_text; }
    void SetTextAndRedraw(const std::wstring& text) override { m_text = text; }
    void FillFromList(const GVStringList& list) override
    {
        // Emptying the text mimics a refill that loses the choice, so a text that is still there
        // afterwards must have been put back by the caller.
        m_list = list.m_name;
        m_text.clear();
    }

    std::wstring m_text;
    std::wstring m_list;
};

// Keeps fields, and a log of what attachments ask for.
class FakeWizard : public RegWind
{
public:
    FieldList& GetListByKind(ListKind kind) override { return m_lists[kind]; }
    const GVStringList* FindList(const std::wstring& name) override
    {
        // Just one list is known, under its exact name; any other name gives null, which stands
        // for a list that the script lacks.
        return name == m_list.m_name ? &m_list : nullptr;
    }
    std::wstring SubstituteText(const std::wstring& text, bool) override
    {
        // A reference has the shape "<CMAL>". Cutting off the first character leaves "CMAL>", from
        // which the tag is made, and the value comes from SetFields. Other text is returned
        // unchanged.
        const bool isReference = text.size() == 6 && text[0] == L'<';
        return isReference ? m_lists[SetFields].GetValue(FourCharCode(text.substr(1))) : text;
    }
    void SubstituteFieldsInPlace(std::wstring&, bool) override {}
    void SetFieldValue(FourCharCode tag, const std::wstring& text) override
    {
        m_lists[SetFields].SetField(tag, text);
    }
    // This and the next two overrides only write to the log and leave the fields alone, so tests
    // can compare the exact order of requests.
    void ClearField(FourCharCode tag, bool) override { Log(L"clear", tag); }
    void SetFlagField(FourCharCode tag, bool isSet) override { Log(isSet ? L"keep" : L"send", tag); }
    void EnableConstraint(const std::wstring& name, bool isRequired) override
    {
        Log(isRequired ? L"require" : L"free", FourCharCode(name));
    }

    std::map<ListKind, FieldList> m_lists;
    GVStringList m_list{ L"German" };
    std::wstring m_log;

private:
    void Log(const wchar_t* action, FourCharCode tag)
    {
        m_log += std::wstring(action) + L' ' + tag.Text() + L' ';
    }
};

class Attachments : public testing::Test
{
protected:
    void Define(const std::wstring& line)
    {
        GVStrStream stream(line);
        DefineAttachment(stream);
    }

    // The name is defined as "Tested" and found as "tested", so lookup ignores case. Every call
    // defines it anew and uses a new source control, which is gone when the call returns.
    bool Run(const std::wstring& line)
    {
        Define(L"Tested " + line);
        FakeControl source("SRCE", &m_country);
        source.Attach(FindAttachment(L"tested"), WindowEvent::Changed);
        return source.FireEvent(WindowEvent::Changed);
    }

    void SetField(FourCharCode tag, const std::wstring& value) { m_wizard.SetFieldValue(tag, value); }

    // Must stay before m_country, which takes its address as parent: members are built in this
    // order and destroyed in reverse.
    FakeWizard m_wizard;
    FakeControl m_country{ "CTRY", &m_wizard };
};
}

TEST_F(Attachments, CompareAFieldWithValues)
{
    SetField("CTRY", L"CA");
    SetField("AGES", L"12");
    SetField("CMAL", L"CA");
    // With a list in parentheses, EQ holds if one value is equal and NE if none is; an empty list
    // equals nothing. Operators may be written in either case, but EQ compares values by case, so
    // "ca" is not "CA". A regular expression ignores case, as c(a|b) matches "CA", and a malformed
    // one such as "(" simply does not match.
    const struct
    {
        const wchar_t* test;
        bool holds;
    } cases[] = {
        { L"CTRY EQ (\"US\",\"CA\",\"MX\")", true },
        { L"CTRY NE (\"US\",\"CA\",\"MX\")", false },
        { L"CTRY ne US", true },
        { L"CTRY eq \"<CMAL>\"", true },
        { L"CTRY eq ca", false },
        { L"CTRY eq ()", false },
        { L"\"a b\" contains \"a \"", true },
        { L"CTRY ncontains A", false },
        { L"AGES < 13", true },
        { L"AGES <= 12", true },
        { L"AGES > 12", false },
        { L"AGES >= 13", false },
        { L"CTRY < 1", true }, // no number counts as 0
        { L"AGES matches ^[0-9]+$", true },
        { L"\"12a\" matches ^[0-9]+$", false },
        { L"CTRY matches c(a|b)", true },
        { L"CTRY matches \"(\"", false },
    };
    for (const auto& c : cases)
    {
        Run(std::wstring(L"SetFieldWithTest HOLD ") + c.test + L" 1 0");
        // HOLD has no control here, and its value arrives in Headers. NEMA in the next test has
        // one, and its value arrives in the control and in SetFields.
        EXPECT_EQ(m_wizard.m_lists[RegWind::Headers].GetValue("HOLD"), c.holds ? L"1" : L"0") << c.test;
    }
}

TEST_F(Attachments, SetAFieldOrItsControl)
{
    FakeControl box("NEMA", &m_wizard);
    SetField("CTRY", L"DE");
    // DE is not in the list, so the test fails and the second value, "0", is taken.
    EXPECT_TRUE(Run(L"SetFieldWithTest NEMA CTRY EQ (\"US\",\"CA\",\"MX\") \"1\" \"0\""));
    EXPECT_EQ(box.m_text, L"0");
    EXPECT_EQ(m_wizard.m_lists[RegWind::SetFields].GetValue("NEMA"), L"0");

    SetField("BDOB", L"1/1/1950");
    EXPECT_TRUE(Run(L"AgeCalculator \"<BDOB>\" AGES"));
    // The age depends on the day of the run, so only a lower bound can be checked. Someone born on
    // 1/1/1950 is 75 on the first day of 2025 and no younger later.
    EXPECT_GE(std::stoi(m_wizard.m_lists[RegWind::SetFields].GetValue("AGES")), 75);
}

TEST_F(Attachments, ShowAndHideFields)
{
    std::wstring& log = m_wizard.m_log;
    // All three controls write to the wizard's own log, so showing a control and the requests to
    // the wizard appear in one sequence.
    const FakeControl controls[] = { { "STAT", &m_wizard, &log },
                                     { "PROV", &m_wizard, &log },
                                     { "OZIP", &m_wizard, &log } };
    SetField("CTRY", L"US");
    // The test holds, so the first group of fields is hidden and the second shown. With these
    // flags a shown field is also required and sent, while a hidden one is freed, kept back and
    // cleared. With flags 0 below, only the controls change.
    Run(L"HideShow CTRY eq US (\"PROV\",\"OZIP\") \"STAT\" 0x7");
    EXPECT_EQ(log, L"show STAT require STAT send STAT hide PROV free PROV keep PROV clear PROV "
                   L"hide OZIP free OZIP keep OZIP clear OZIP ");
    log.clear();
    Run(L"HideShow CTRY eq US PROV STAT 0");
    EXPECT_EQ(log, L"show STAT hide PROV ");
    log.clear();
    // A test that fails does nothing at all; it does not swap the roles of the two groups.
    Run(L"HideShow CTRY ne US PROV STAT 7");
    EXPECT_EQ(log, L"");
}

TEST_F(Attachments, SwapAListAndKeepTheChoice)
{
    FakeCombo combo(m_wizard);
    combo.m_text = L"English";
    SetField("CTRY", L"BR");
    // BR is in the list, so NE fails and the combo is not filled.
    Run(L"ListSwap CTRY NE (\"BR\",\"CZ\") PLNG \"German\"");
    EXPECT_EQ(combo.m_list, L"");
    SetField("CTRY", L"DE");
    // Now the test holds, but FindList knows no "Missing", so the combo keeps what it has.
    Run(L"ListSwap CTRY NE (\"BR\",\"CZ\") PLNG \"Missing\"");
    EXPECT_EQ(combo.m_list, L"");
    Run(L"ListSwap CTRY NE (\"BR\",\"CZ\") PLNG \"German\"");
    EXPECT_EQ(combo.m_list, L"German");
    // FillFromList has emptied the text, so "English" shows that the attachment saved the choice
    // and set it again.
    EXPECT_EQ(combo.m_text, L"English");
}

TEST_F(Attachments, FirstVetoEndsAnEvent)
{
    // CMAL has no value, so EMAL differs from it, and EMAL is not "x" either. Both attachments
    // would therefore object; the single box below proves that the second was not asked.
    Define(L"EmailCheck Validate EMAL EQ \"<CMAL>\" Confirm \"Not the same.\"");
    Define(L"Other Validate EMAL EQ x Other \"Not x.\"");
    m_country.Attach(FindAttachment(L"EMAILCHECK"), WindowEvent::Validating);
    m_country.Attach(FindAttachment(L"other"), WindowEvent::Validating);
    SetField("EMAL", L"a@b.c");

    MessageBoxAnswers boxes;
    // Both hang on Validating alone, so Changed passes without a box.
    EXPECT_TRUE(m_country.FireEvent(WindowEvent::Changed));
    EXPECT_FALSE(m_country.FireEvent(WindowEvent::Validating));
    EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{ L"Not the same." });
    EXPECT_EQ(boxes.m_captions, std::vector<std::wstring>{ L"Confirm" });

    // Same tag and same attachment, but no wizard above the control: there is nothing to compare,
    // and the event passes.
    FakeControl outside("CTRY", nullptr);
    outside.Attach(FindAttachment(L"EMAILCHECK"), WindowEvent::Validating);
    EXPECT_TRUE(outside.FireEvent(WindowEvent::Validating));
}

TEST_F(Attachments, NewDefinitionTakesTheOldOneOffItsWindows)
{
    Define(L"Setter SetFieldWithTest HOLD \"1\" EQ \"1\" old \"\"");
    // With Attached in the mask the attachment runs during Attach itself, before any event is
    // fired.
    m_wizard.Attach(FindAttachment(L"Setter"), WindowEvent::Attached | WindowEvent::Changed);
    FieldList& headers = m_wizard.m_lists[RegWind::Headers];
    EXPECT_EQ(headers.GetValue("HOLD"), L"old"); // at once, when it was hung on
    headers.RemoveAll();

    // A line of an unknown kind does not replace the definition, so the old one still runs.
    Define(L"Setter Unknown");
    EXPECT_TRUE(m_wizard.FireEvent(WindowEvent::Changed));
    EXPECT_EQ(headers.GetValue("HOLD"), L"old");
    headers.RemoveAll();

    // A valid line replaces it, again whatever the case of the name. The new attachment is not
    // hung on by itself, so Changed finds nothing to run and Headers stays empty.
    Define(L"setter SetFieldWithTest HOLD \"1\" EQ \"1\" new \"\"");
    EXPECT_TRUE(m_wizard.FireEvent(WindowEvent::Changed));
    EXPECT_TRUE(headers.IsEmpty());
    EXPECT_EQ(FindAttachment(L"None"), nullptr);
}

TEST(Attachment, CountsBirthdays)
{
    // The year counts from the birthday itself: for 7/15/1990, July 14, 2010 gives 2010 - 1990 - 1
    // = 19 and July 15 gives 20. Without a readable month and day the plain difference of years
    // remains, text after the year is ignored, and without a year the age is 0.
    const struct
    {
        const wchar_t* birthDate;
        CalendarDay today;
        int age;
    } cases[] = {
        { L"7/15/1990", { 2010, 7, 14 }, 19 },
        { L"7/15/1990", { 2010, 7, 15 }, 20 },
        { L"7/15/1990", { 2010, 6, 30 }, 19 },
        { L"7/15/1990", { 2010, 8, 1 }, 20 },
        { L"0/Day/1990", { 2010, 3, 4 }, 20 },
        { L"3/5/1990 x", { 2010, 3, 4 }, 19 },
        { L"", { 2010, 3, 4 }, 0 },
        { L"3", { 2010, 3, 4 }, 0 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(CalculateAge(c.birthDate, c.today), c.age) << c.birthDate;
}
