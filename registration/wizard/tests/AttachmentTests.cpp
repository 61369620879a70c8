#include "registration/wizard/AttachmentTypes.h"

#include "registration/controls/GVCombo.h"
#include "registration/fields/Constraint.h"
#include "registration/script/PageScriptBuilder.h"
#include "tests/support/MessageBoxAnswers.h"

namespace
{
// On a page with some fields.
class Attachments : public testing::Test
{
protected:
    RegWind& MakeWizard()
    {
        GVStrStream script(L">LIST English\nEnglish^EN\n"
                           L">LIST German\nEnglish^EN\nDeutsch^DE\n"
                           L">CONSTRAINT PROV 1 0 0\n"
                           L">CONSTRAINT STAT 0 0 0\n"
                           L">WIND WNDW 0 0 90 90 0x200 Wizard\n"
                           L">PAGE -PGE 0 0 90 90 0 _\n"
                           L">EDIT CTRY 0 0 50 20 _\n"
                           L">EDIT NEMA 0 0 50 20 _\n"
                           L">EDIT STAT 0 0 50 20 Ohio\n"
                           L">EDIT PROV 0 0 50 20 Ontario\n"
                           L">COMBO English PLNG 0 0 50 90 5 0 4 _\n");
        m_builder.Run(script);
        return *m_builder.GetWizard();
    }

    void Define(const std::wstring& line)
    {
        GVStrStream stream(line);
        DefineAttachment(stream);
    }

    bool Run(const std::wstring& line)
    {
        Define(L"Tested " + line);
        GVWind source(&m_wizard);
        source.Attach(FindAttachment(L"tested"), WindowEvent::Changed);
        return source.FireEvent(WindowEvent::Changed);
    }

    void SetField(FourCharCode tag, const std::wstring& value)
    {
        if (GVWind* const control = m_wizard.FindByTag(tag))
            control->SetText(value);
        else
            m_wizard.GetListByKind(RegWind::SetFields).SetField(tag, value);
    }

    std::wstring GetText(FourCharCode tag) { return m_wizard.FindByTag(tag)->GetText(); }

    PageScriptBuilder m_builder;
    RegWind& m_wizard = MakeWizard();
    GVWind& m_source = *new GVWind(&m_wizard);
    FieldList& m_headers = m_wizard.GetListByKind(RegWind::Headers);
};
}

TEST_F(Attachments, CompareAFieldWithValues)
{
    SetField("CTRY", L"CA");
    SetField("AGES", L"12");
    SetField("CMAL", L"CA");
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
        EXPECT_EQ(m_headers.GetValue("HOLD"), c.holds ? L"1" : L"0") << c.test;
    }
}

TEST_F(Attachments, SetAFieldOrItsControl)
{
    SetField("CTRY", L"DE");
    EXPECT_TRUE(Run(L"SetFieldWithTest NEMA CTRY EQ (\"US\",\"CA\",\"MX\") \"1\" \"0\""));
    EXPECT_EQ(GetText("NEMA"), L"0");
    EXPECT_EQ(m_wizard.GetListByKind(RegWind::SetFields).GetValue("NEMA"), L"0");

    SetField("BDOB", L"1/1/1950");
    EXPECT_TRUE(Run(L"AgeCalculator \"<BDOB>\" AGES"));
    EXPECT_GE(std::stoi(m_wizard.GetListByKind(RegWind::SetFields).GetValue("AGES")), 75);
}

TEST_F(Attachments, ShowAndHideFields)
{
    const GVWind& state = *m_wizard.FindByTag("STAT");
    const GVWind& province = *m_wizard.FindByTag("PROV");
    SetField("CTRY", L"US");
    Run(L"HideShow CTRY ne US \"PROV\" \"STAT\" 0x7");
    EXPECT_TRUE(province.IsVisible());

    Run(L"HideShow CTRY eq US (\"PROV\",\"OZIP\") \"STAT\" 0");
    EXPECT_FALSE(province.IsVisible());
    EXPECT_TRUE(state.IsVisible());
    EXPECT_EQ(province.GetText(), L"Ontario");
    EXPECT_TRUE(FindConstraint(L"PROV")->GetFlags() & Constraint::Required);

    Run(L"HideShow CTRY eq US (\"PROV\",\"OZIP\") \"STAT\" 0x3");
    EXPECT_EQ(province.GetText(), L"");
    EXPECT_FALSE(FindConstraint(L"PROV")->GetFlags() & Constraint::Required);
    EXPECT_TRUE(FindConstraint(L"STAT")->GetFlags() & Constraint::Required);

    // Only what is shown is checked.
    m_wizard.FindByTag("STAT")->SetConstraint(FindConstraint(L"STAT"));
    SetField("STAT", L"");
    Run(L"HideShow CTRY eq US STAT PROV 0x4");
    EXPECT_TRUE(m_wizard.SavePage(true));
    Run(L"HideShow CTRY eq US PROV STAT 0x4");
    MessageBoxAnswers boxes;
    EXPECT_FALSE(m_wizard.SavePage(true));
    EXPECT_EQ(boxes.m_texts.size(), 1u);
}

TEST_F(Attachments, SwapAListAndKeepTheChoice)
{
    auto& languages = dynamic_cast<GVCombo&>(*m_wizard.FindByTag("PLNG"));
    SetField("CTRY", L"BR");
    Run(L"ListSwap CTRY NE (\"BR\",\"CZ\") PLNG \"German\"");
    EXPECT_EQ(languages.EntryCount(), 1);
    SetField("CTRY", L"DE");
    Run(L"ListSwap CTRY NE (\"BR\",\"CZ\") PLNG \"Missing\"");
    EXPECT_EQ(languages.EntryCount(), 1);
    Run(L"ListSwap CTRY NE (\"BR\",\"CZ\") PLNG \"German\"");
    EXPECT_EQ(languages.EntryCount(), 2);
    languages.SetTextAndRedraw(L"Deutsch");
    Run(L"ListSwap CTRY EQ \"DE\" PLNG \"German\"");
    EXPECT_EQ(languages.GetText(), L"Deutsch");
}

// A script may let two fields follow each other.
TEST_F(Attachments, DoNotReactToThemselves)
{
    Define(L"There SetFieldWithTest NEMA 1 EQ 1 <CTRY> _");
    Define(L"Back SetFieldWithTest CTRY 1 EQ 1 <NEMA> _");
    m_wizard.FindByTag("CTRY")->Attach(FindAttachment(L"There"), WindowEvent::Changed);
    m_wizard.FindByTag("NEMA")->Attach(FindAttachment(L"Back"), WindowEvent::Changed);
    m_wizard.FindByTag("CTRY")->SetTextAndRedraw(L"US");
    EXPECT_EQ(GetText("NEMA"), L"US");
    m_wizard.FindByTag("NEMA")->SetTextAndRedraw(L"CA");
    EXPECT_EQ(GetText("CTRY"), L"CA");
}

TEST_F(Attachments, FirstVetoEndsAnEvent)
{
    Define(L"EmailCheck Validate EMAL EQ \"<CMAL>\" Confirm \"Not the same.\"");
    Define(L"Other Validate EMAL EQ x Other \"Not x.\"");
    m_source.Attach(FindAttachment(L"EMAILCHECK"), WindowEvent::Validating);
    m_source.Attach(FindAttachment(L"other"), WindowEvent::Validating);
    SetField("EMAL", L"a@b.c");

    MessageBoxAnswers boxes;
    EXPECT_TRUE(m_source.FireEvent(WindowEvent::Changed));
    EXPECT_FALSE(m_source.FireEvent(WindowEvent::Validating));
    EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{ L"Not the same." });
    EXPECT_EQ(boxes.m_captions, std::vector<std::wstring>{ L"Confirm" });

    GVWind outside;
    outside.Attach(FindAttachment(L"EMAILCHECK"), WindowEvent::Validating);
    EXPECT_TRUE(outside.FireEvent(WindowEvent::Validating));
}

TEST_F(Attachments, NewDefinitionTakesTheOldOneOffItsWindows)
{
    Define(L"Setter SetFieldWithTest HOLD \"1\" EQ \"1\" old \"\"");
    m_source.Attach(FindAttachment(L"Setter"), WindowEvent::Attached | WindowEvent::Changed);
    EXPECT_EQ(m_headers.GetValue("HOLD"), L"old"); // at once, when it was hung on
    m_headers.RemoveAll();

    Define(L"Setter Unknown");
    EXPECT_TRUE(m_source.FireEvent(WindowEvent::Changed));
    EXPECT_EQ(m_headers.GetValue("HOLD"), L"old");
    m_headers.RemoveAll();

    Define(L"setter SetFieldWithTest HOLD \"1\" EQ \"1\" new \"\"");
    EXPECT_TRUE(m_source.FireEvent(WindowEvent::Changed));
    EXPECT_TRUE(m_headers.IsEmpty());
    EXPECT_EQ(FindAttachment(L"None"), nullptr);
}

TEST(Attachment, CountsBirthdays)
{
    const struct
    {
        const wchar_t* birthDate;
        CalendarDay today;
        std::optional<int> age;
    } cases[] = {
        { L"7/15/1990", { 2010, 7, 14 }, 19 }, { L"7/15/1990", { 2010, 7, 15 }, 20 },
        { L"7/15/1990", { 2010, 6, 30 }, 19 }, { L"7/15/1990", { 2010, 8, 1 }, 20 },
        { L"0/Day/1990", { 2010, 3, 4 }, 20 }, { L"3/5/1990 x", { 2010, 3, 4 }, 19 },
        { L"", { 2010, 3, 4 }, std::nullopt }, { L"3/7/Year", { 2010, 3, 4 }, std::nullopt },
    };
    for (const auto& c : cases)
        EXPECT_EQ(CalculateAge(c.birthDate, c.today), c.age) << c.birthDate;
}
