/*
 * Checks how two pages answer a choice among radio buttons: one turns it into a method code, the
 * other shows and enables the controls it calls for. Controls are made one by one from script-like
 * lines under a page, then clicked or made to notify by hand. The pages' answer is read from their
 * getters, from the controls and from the log.
 */
#include "registration/controls/GVButtons.h"
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVGroups.h"
#include "registration/controls/GVStatics.h"
#include "registration/controls/tests/TestPage.h"
#include "registration/wizard/MethodPage.h"
#include "registration/wizard/ModemPage.h"

using MethodPages = TestPage;

TEST_F(MethodPages, KnowTheCodeOfEachChoice)
{
    auto* page = Make<MethodPage>(L"METH 0 0 580 480 0 _", m_wizard);
    EXPECT_EQ(page->GetMethodCode(), L";WEB");
    auto* group = Make<GVGroupWindow>(L"-RMT 0 0 200 200 5 0", *page);
    // The buttons have the same tag and text, so only their order in the group can tell the codes
    // apart: the third one clicked gives ;EMR.
    for (const wchar_t* code : { L";WEB", L";RPC", L";EMR", L";MDR", L";FMR", L";BRR" })
    {
        auto* choice =
            Make<GVStateButton>(L"CHCE 0 0 90 20 5 0 2 x", *group, GVStateButton::Kind::RadioButton);
        Click(*choice);
        page->UpdateMethod();
        EXPECT_EQ(page->GetMethodCode(), code);
    }
    // Empties the log of what the clicks left, so that the next look sees the notification alone.
    TakeLog();
    page->Notify(*group, 822, 0);
    EXPECT_EQ(TakeLog(), L"METH 2005 ");
}

TEST_F(MethodPages, ShowWhatAModemNeeds)
{
    auto* page = Make<ModemPage>(L"MODM 0 0 580 480 0 _", m_wizard);
    page->SetNumbers(L"1-555-0100", L"+1-555-0101");
    auto* methods = Make<GVGroupWindow>(L";MTH 0 0 200 90 5 5", *page);
    Make<GVStateButton>(L";RPC 0 0 90 20 5 0 2 Internet", *methods, GVStateButton::Kind::RadioButton);
    auto* modem =
        Make<GVStateButton>(L";MDR 0 20 90 20 6 0 2 Modem", *methods, GVStateButton::Kind::RadioButton);
    auto* internetDetails = Make<GVBasicGroup>(L"-RMD 0 0 90 90 5 0", *page);
    auto* modemDetails = Make<GVBasicGroup>(L"-MMD 0 0 90 90 5 0", *page);
    GVStringList places(L"Location");
    places.m_items = { L"Home", L"Abroad" };
    auto* location = Make<GVCombo>(L"LOCA 0 0 90 90 5 0 0 _", *page, places);
    auto* number = Make<GVCaption>(L"_CAL 0 0 90 20 _", *page);
    auto* modems = Make<GVCombo>(L"_MDM 0 0 90 90 5 0 4 _", *page, GVStringList(L"GVModemList"));
    // The group is closed after the controls it governs exist, because the expectations below read
    // the state this leaves, with no click yet.
    methods->EndGroup();
    EXPECT_TRUE(internetDetails->IsVisible());
    EXPECT_FALSE(modemDetails->IsVisible());
    EXPECT_FALSE(IsWindowEnabled(location->GetHandle()));
    // The list of modems stays empty until the modem is chosen; after the click it has one entry.
    EXPECT_EQ(modems->EntryCount(), 0);

    Click(*modem);
    EXPECT_FALSE(internetDetails->IsVisible());
    EXPECT_TRUE(modemDetails->IsVisible());
    EXPECT_TRUE(IsWindowEnabled(location->GetHandle()));
    EXPECT_EQ(modems->EntryCount(), 1);
    EXPECT_EQ(number->GetText(), L"1-555-0100");
    EXPECT_FALSE(number->IsVisible());

    // SetState picks the entry, and the page hears of it through the notification. Entry 1,
    // Abroad, brings the second number and shows it.
    location->SetState(1);
    page->Notify(*location, Notification::EntryChosen, 1);
    EXPECT_EQ(number->GetText(), L"+1-555-0101");
    EXPECT_TRUE(number->IsVisible());
}
