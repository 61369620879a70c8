#include "registration/wizard/RegWind.h"

#include "registration/controls/GVButtons.h"
#include "registration/controls/GVRegPage.h"
#include "registration/script/PageScriptBuilder.h"

#include <gtest/gtest.h>

namespace
{
constexpr wchar_t Window[] = L">WIND WNDW 0 0 300 200 0x400200 Registration\n";

// The wizard window that a page script makes.
class RegWinds : public testing::Test
{
protected:
    RegWind& Run(const std::wstring& pages)
    {
        GVStrStream script(Window + pages);
        m_builder.Run(script);
        return *m_builder.GetWizard();
    }

    PageScriptBuilder m_builder;
};
}

TEST_F(RegWinds, TurnPagesByCommand)
{
    std::wstring pages;
    for (const wchar_t number : { L'0', L'1', L'2', L'3' })
        pages += std::wstring(L">PAGE -PG") + number + L" 0 0 300 200 0 Page " + number + L'\n';
    RegWind& wizard = Run(pages + L">PUSHBUTTON -BTN 0 0 90 20 5 2002 0 Last^-PG3\n");
    const struct
    {
        int command;
        const wchar_t* title;
    } steps[] = {
        { 2001, L"Page 1" }, { 2005, L"Page 3" }, { 2001, L"Page 3" }, { 2006, L"Page 1" },
        { 2022, L"Page 3" }, { 2004, L"Page 1" }, { 2012, L"Page 0" }, { 2000, L"Page 0" },
        { 2013, L"Page 1" }, { 2016, L"Page 1" },
    };
    EXPECT_EQ(wizard.GetText(), L"Page 0");
    for (const auto& step : steps)
    {
        wizard.Notify(wizard, step.command, 0);
        EXPECT_EQ(wizard.GetText(), step.title) << step.command;
    }
    wizard.Notify(*wizard.FindByTag("-BTN"), 2002, 0);
    EXPECT_EQ(wizard.GetText(), L"Page 3");
    wizard.GoToPageByTag("none");
    EXPECT_EQ(wizard.GetText(), L"Page 0");
}
