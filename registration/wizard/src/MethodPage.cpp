#include "registration/wizard/MethodPage.h"

#include "registration/controls/GVGroups.h"
#include "registration/wizard/RegWind.h"

#include <shellapi.h>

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
