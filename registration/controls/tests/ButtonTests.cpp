/*
 * Drives push buttons, check boxes, toggles, popups and groups with real window messages and
 * checks their values, states and notices. Make builds each control from a line of script text, as
 * a child of m_page or of a group on it. What a control reports reaches m_wizard as its tag and a
 * code, and TakeLog returns that log and empties it. Where a check is expected to fail, a
 * MessageBoxAnswers exists before Validate is called and collects the text of the message.
 */
#include "registration/controls/GVGroups.h"
#include "registration/controls/GVPopup.h"
#include "registration/controls/tests/TestPage.h"
#include "registration/fields/Constraint.h"
#include "tests/support/MessageBoxAnswers.h"

using GVControls = TestPage;

TEST_F(GVControls, PushButtonSendsItsCommandOnce)
{
    auto* button = Make<GVPushButton>(L"BTN1 0 0 90 20 5 2002 0x8 Create Account^-CNI", m_page);
    EXPECT_EQ(button->GetText(), L"Create Account");
    EXPECT_EQ(button->GetBoundValue(), L"-CNI");
    Click(*button);
    EXPECT_EQ(TakeLog(), L"BTN1 2002 ");

    m_page.SetDefaultButton(*button);
    // DM_GETDEFID answers with the id in the low word and DC_HASDEFID in the high word, so LOWORD
    // is needed before comparing with 5, the id in the line of BTN1.
    EXPECT_EQ(LOWORD(SendMessageW(m_page.GetHandle(), DM_GETDEFID, 0, 0)), 5);

    EXPECT_FALSE(IsWindowEnabled(Make<GVPushButton>(L"BTN2 0 0 90 20 6 0 0 None", m_page)->GetHandle()));
}

TEST_F(GVControls, CheckBoxHasItsValueWhileChecked)
{
    auto* box = Make<GVStateButton>(L"NEMA 0 0 90 20 5 0 0 News^1", m_page, GVStateButton::Kind::CheckBox);
    // The two boxes take their values from different places: NEMA has the part after the caret,
    // "1", while RED1, with 2 as its last number, has its own text "Red".
    auto* named = Make<GVStateButton>(L"RED1 0 0 90 20 5 0 2 Red", m_page, GVStateButton::Kind::CheckBox);
    EXPECT_EQ(box->GetValue(), L"");
    Click(*box);
    EXPECT_EQ(box->GetValue(), L"1");
    EXPECT_EQ(box->GetValueAndAlt().m_alternative, L"1");
    Click(*box);
    EXPECT_EQ(box->GetValue(), L"");
    EXPECT_EQ(box->GetValueAndAlt().m_alternative, L"");
    EXPECT_EQ(TakeLog(), L"NEMA 1001 NEMA 1001 ");

    const struct
    {
        const wchar_t* text;
        const wchar_t* value;
    } cases[] = { { L"1^1", L"Red" }, { L"0^0", L"" }, { L"x", L"Red" }, { L"", L"" } };
    // The cases run on one box and alternate between checked and unchecked, so each must change
    // the state that the one before left. Two checked cases in a row would let the second pass
    // even if its text had no effect.
    for (const auto& c : cases)
    {
        named->SetTextAndRedraw(c.text);
        EXPECT_EQ(named->GetValue(), c.value) << c.text;
    }
}

TEST_F(GVControls, ToggleButtonHearsEveryClick)
{
    auto* free = Make<GVToggleButton>(L"FREE 0 0 50 20 5 0 0 TOP Free", m_page);
    auto* fixed = Make<GVToggleButton>(L"FIXD 0 0 50 20 6 0 1 TOP Fixed", m_page);
    for (const GVToggleButton* button : { free, fixed })
    {
        Click(*button);
        EXPECT_EQ(button->GetState(), 1);
        // Windows sends WM_LBUTTONDBLCLK in place of the second WM_LBUTTONDOWN to a window class
        // that asks for double clicks. A button that listened to the plain message alone would
        // miss every other quick click.
        SendMessageW(button->Handle(), WM_LBUTTONDBLCLK, 0, 0); // a quick second click
        SendMessageW(button->Handle(), WM_LBUTTONUP, 0, 0);
    }
    // FREE went from 0 to 1 with the first click and back to 0 with the second. FIXD, which has 1
    // as the last number before TOP, stays down however often it is clicked.
    EXPECT_EQ(free->GetState(), 0);
    EXPECT_FALSE(free->IsPushed());
    EXPECT_EQ(fixed->GetState(), 1);
    EXPECT_TRUE(fixed->IsPushed());
}

TEST_F(GVControls, PopupOffersTextsForValues)
{
    GVStringList years(L"Year");
    years.m_items = { L"Year", L"->2000+", L"2010", L"2009", L"--", L"older" };
    auto* popup = Make<GVPopup>(L"YEAR 0 0 90 20 5 1 0 _", m_page);
    popup->FillFromList(years);
    EXPECT_EQ(popup->GetValue(), L"Year");
    popup->SetTextAndRedraw(L"2009");
    EXPECT_EQ(popup->GetState(), 3);
    // No entry matches 1850, so the popup shows its first entry again instead of keeping 2009.
    popup->SetTextAndRedraw(L"1850");
    EXPECT_EQ(popup->GetValue(), L"Year");

    GVStringList countries(L"Country");
    countries.m_items = { L"Select^_nil", L"Afghanistan^AF" };
    auto* country = Make<GVPopup>(L"CTRY 0 0 90 20 5 1 4 Select", m_page);
    country->FillFromList(countries);
    // The flag 1 is Constraint::Required. The entry with the alternative _nil counts as no
    // selection, so the check fails until a country is chosen. The message says Country, the name
    // of the list, and not the tag CTRY.
    GVStrStream line(L"CTRY 1 0 0");
    country->SetConstraint(std::make_shared<Constraint>(line));
    {
        MessageBoxAnswers boxes;
        EXPECT_FALSE(country->Validate());
        EXPECT_EQ(boxes.m_texts,
                  std::vector<std::wstring>{ L"A selection must be made from the Country popup menu." });
    }
    // A stored value can be the alternative: AF selects the entry whose shown text is Afghanistan.
    country->SetTextAndRedraw(L"AF");
    EXPECT_EQ(country->GetValue(), L"Afghanistan");
    EXPECT_EQ(country->GetValueAndAlt().m_alternative, L"AF");
    EXPECT_TRUE(country->Validate());
}

TEST_F(GVControls, RadioGroupHasTheChosenMembersValue)
{
    // The first is selected, tags are values.
    auto* group = Make<GVGroupWindow>(L"SIZE 0 0 200 90 5 5", m_page);
    auto* small =
        Make<GVStateButton>(L"OPTA 0 0 90 20 5 0 2 Small", *group, GVStateButton::Kind::RadioButton);
    auto* large =
        Make<GVStateButton>(L"OPTB 0 0 90 20 6 0 2 Large", *group, GVStateButton::Kind::RadioButton);
    // The group is ended once its members exist. By then the first is selected, and the wizard has
    // heard one 1003 from SIZE and nothing from the members themselves.
    group->EndGroup();
    EXPECT_EQ(group->GetValue(), L"OPTA");
    EXPECT_EQ(TakeLog(), L"SIZE 1003 ");

    Click(*large);
    EXPECT_EQ(group->GetValue(), L"OPTB");
    EXPECT_EQ(small->GetState(), 0);
    group->SetTextAndRedraw(L"OPTA");
    EXPECT_EQ(group->GetSelected(), small);
    EXPECT_EQ(large->GetState(), 0);
    // No member has the tag OPTX, and OPTA remains the value.
    group->SetTextAndRedraw(L"OPTX");
    EXPECT_EQ(group->GetValue(), L"OPTA");
}

TEST_F(GVControls, TabLeavesARadioGroupAtOnce)
{
    auto* group = Make<GVGroupWindow>(L"SIZE 0 0 200 90 5 0", m_page);
    auto* plain = Make<GVBasicGroup>(L"-GRP 0 0 200 90 6 0", m_page); // which moves no focus
    const MSG tab = { nullptr, WM_KEYDOWN, VK_TAB };
    // The list type is spelled out because the two pointers have different types, from which a
    // plain braced list can't deduce one.
    for (GVBasicGroup* const parent : std::initializer_list<GVBasicGroup*>{ group, plain })
    {
        const auto* button =
            Make<GVStateButton>(L"OPTA 0 0 90 20 5 0 2 Small", *parent, GVStateButton::Kind::RadioButton);
        // The dialog manager asks a control this before it handles a key, with the key's message
        // in lParam. DLGC_WANTTAB in the answer keeps Tab from the dialog manager, so the control
        // must move the focus itself. That is expected inside the GVGroupWindow but not inside the
        // plain group.
        const LRESULT code =
            SendMessageW(button->Handle(), WM_GETDLGCODE, VK_TAB, reinterpret_cast<LPARAM>(&tab));
        EXPECT_EQ((code & DLGC_WANTTAB) != 0, parent == group);
    }
}

TEST_F(GVControls, CheckGroupKeepsItsBounds)
{
    auto* group = Make<GVChkGroupWindow>(L"COLR 0 0 200 90 5 0 \"Colours\" 1 2", m_page);
    GVStateButton* members[3];
    for (auto*& member : members)
        member = Make<GVStateButton>(L"MEMB 0 0 90 20 5 0 2 Red", *group, GVStateButton::Kind::CheckBox);

    // The table gives the tag COLR the name "colours", which the message below uses instead of the
    // title "Colours" in the group's line. It has to be added before Validate looks for the name.
    GVStrStream names(L"FLDN ENGL\n1 COLR:colours\n>");
    StringTableMgr::Add(GVStringTable(names));
    {
        MessageBoxAnswers boxes;
        EXPECT_FALSE(group->Validate());
        EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{
                                     L"You must select at least one choice from the colours group." });
    }
    // The group's line ends in 1 2, the least and the greatest number of choices. The first two
    // clicks check their boxes, and the third is refused, so members[2] stays at 0.
    for (auto* member : members)
        Click(*member);
    EXPECT_EQ(members[1]->GetState(), 1);
    EXPECT_EQ(members[2]->GetState(), 0);
    EXPECT_TRUE(group->Validate());
    EXPECT_EQ(TakeLog(), L"");
}

TEST_F(GVControls, MultiGroupJoinsItsMembersValues)
{
    auto* group = Make<GVMultiGroup>(L"COLR 0 0 200 90 5 0", m_page);
    for (const wchar_t* line :
         { L"RED1 0 0 90 20 5 0 2 Red", L"GRE1 0 0 90 20 5 0 2 Green", L"BLU1 0 0 90 20 5 0 2 Blue" })
        Make<GVStateButton>(line, *group, GVStateButton::Kind::CheckBox);
    // The members are found within the text in whatever order it names them, but GetValue joins
    // them in the order in which they were made: "BlueRed" comes back as "RedBlue".
    group->SetTextAndRedraw(L"BlueRed");
    EXPECT_EQ(group->GetValue(), L"RedBlue");
}
