#include "registration/controls/GVRegPage.h"

#include "registration/controls/GVCombo.h"
#include "registration/controls/GVGroups.h"
#include "registration/modem/ComLineMgr.h"
#include "registration/wizard/RegWind.h"

#include <shellapi.h>

GVBasicDialog::GVBasicDialog(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    stream.ReadNumber();
    Create(L"BASEPAGE", parent.GetHandle());
    SetWindow(*this);
    SetRect(rectangle);
}

void GVBasicDialog::SetDefaultButton(const GVControl& button)
{
    if (button.GetControlId() == 0)
        return;
    m_defaultButton = button.GetControlId();
    SendMessageW(Handle(), DM_SETDEFID, m_defaultButton, 0);
}

void GVBasicDialog::EnterPage()
{
    if (m_defaultButton)
        SendMessageW(Handle(), DM_SETDEFID, m_defaultButton, 0);
    if (const HWND first = GetNextDlgTabItem(Handle(), nullptr, FALSE))
        SetFocus(first);
}

GVRegPage::GVRegPage(GVStrStream& stream, GVWind& wizard) : GVBasicDialog(stream, wizard)
{
    const std::wstring title = ReadScriptValue(stream);
    if (!title.starts_with(L'_'))
        SetText(title);
}

LRESULT GVRegPage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_ERASEBKGND)
    {
        RECT area = {};
        GetClientRect(Handle(), &area);
        if (PaintPageBackground(reinterpret_cast<HDC>(wParam), m_background, area))
            return TRUE;
    }
    return GVBasicDialog::OnMessage(message, wParam, lParam);
}

bool MethodPage::AddProgram(const std::wstring& address)
{
    constexpr std::size_t MaxPrograms = 5;
    if (m_programs.size() == MaxPrograms)
        return false;
    m_programs.push_back(address);
    return true;
}

void MethodPage::UpdateMethod()
{
    constexpr const wchar_t* Codes[] = { L";WEB", L";RPC", L";EMR", L";MDR", L";FMR", L";BRR" };
    const auto* const choices = dynamic_cast<GVGroupWindow*>(FindByTag("-RMT"));
    const std::size_t choice = choices ? choices->GetSelectedIndex() : -1;
    if (choice < std::size(Codes))
        m_method = Codes[choice];
}

void MethodPage::Notify(GVWind& sender, int code, LPARAM argument)
{
    // Commands of this page's buttons, and what they become for the wizard window.
    constexpr int Continue = 822;
    constexpr int RegisterOnWeb = 823;
    constexpr int NextPage = 2001;
    constexpr int PageAfterNext = 2005;

    if (code == Notification::MemberSelected)
        return;
    if (code == Continue)
        UpdateMethod();
    if (code == RegisterOnWeb || (code == Continue && m_method == L";WEB"))
    {
        GVRegPage::Notify(*this, NextPage, 0);
        RunProgram();
    }
    else if (code == Continue)
        GVRegPage::Notify(*this, PageAfterNext, 0);
    else
        GVRegPage::Notify(sender, code, argument);
}

void MethodPage::RunProgram()
{
    if (m_programs.empty())
        return;
    std::wstring address = m_programs.front();
    if (auto* const wizard = dynamic_cast<RegWind*>(GetRoot(this)))
        wizard->SubstituteFieldsInPlace(address, true);
    ShellExecuteW(nullptr, L"open", address.c_str(), nullptr, L"", SW_SHOWNOACTIVATE);
}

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
