#include "registration/wizard/ModemPage.h"

#include "registration/controls/GVCombo.h"
#include "registration/controls/GVGroups.h"
#include "registration/modem/ComLineMgr.h"

void ModemPage::SetNumbers(const std::wstring& first, const std::wstring& second)
{
    m_first = first;
    m_second = second;
}

void ModemPage::Notify(GVWind& sender, int code, LPARAM argument)
{
    const bool isOtherSwitch = code == Notification::StateChanged && sender.GetTag() == ";OTH";
    if (isOtherSwitch || code == Notification::EntryChosen || code == Notification::MemberSelected)
        Update();
    else
        GVRegPage::Notify(sender, code, argument);
}

void ModemPage::Update()
{
    constexpr struct
    {
        FourCharCode m_group;
        const wchar_t* m_method;
    } Details[] = {
        { "-RMD", L";RPC" }, { "-EMD", L";EMR" }, { "-MMD", L";MDR" },
        { "-FMD", L";FMR" }, { "-BMD", L";BRR" },
    };
    GVWind* const methods = FindByTag(";MTH");
    const std::wstring method = methods ? methods->GetValue() : std::wstring();
    for (const auto& detail : Details)
        ShowChild(detail.m_group, method == detail.m_method);

    UpdateNumber();
    if (const auto* const choice = dynamic_cast<GVGroupWindow*>(methods))
        UpdateModem(choice->GetSelected() && choice->GetSelected()->GetTag() == ";MDR");

    if (const auto* const others = dynamic_cast<GVControl*>(FindByTag(";OTH")))
    {
        auto* const internet = dynamic_cast<GVControl*>(FindByTag(";RIP"));
        if (internet && others->GetState() == 0)
            internet->SetState(1);
        constexpr FourCharCode OtherMethods[] = { ";EMR", ";MDR", ";FMR", ";BRR",
                                                  "-CIM", "-CM8", "-CFX", "-CML" };
        for (const FourCharCode tag : OtherMethods)
            EnableChild(tag, others->GetState() != 0);
    }
}

// The number to dial depends on where the user is.
void ModemPage::UpdateNumber()
{
    const auto* const location = dynamic_cast<GVControl*>(FindByTag("LOCA"));
    GVWind* const number = FindByTag("_CAL");
    if (!location || !number)
        return;
    const bool isFirst = location->GetState() == 0;
    number->Show(!isFirst);
    number->SetTextAndRedraw(isFirst ? m_first : m_second);
    ShowChild("-CLT", !isFirst);
}

void ModemPage::UpdateModem(bool isChosen)
{
    ShowChild("-HID", isChosen);
    constexpr FourCharCode Details[] = { "LOCA", "dlpr", "_CAL", "-CTD" };
    for (const FourCharCode tag : Details)
        EnableChild(tag, isChosen);
    auto* const modems = dynamic_cast<GVCombo*>(FindByTag("_MDM"));
    if (isChosen && modems && modems->EntryCount() == 0)
        modems->FillFromList(ComLineMgr().EnumerateModems());
}

LRESULT ModemPage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SHOWWINDOW && wParam)
        Update();
    return GVRegPage::OnMessage(message, wParam, lParam);
}
