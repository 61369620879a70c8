#include "registration/wizard/CancelRegMgr.h"

#include "registration/fields/RegStatus.h"
#include "registration/fields/StringTables.h"

namespace
{
// Controls that the templates have in common.
constexpr int QuestionText = 1018;
constexpr int RemindButton = 4;
constexpr int ExitButton = 3;
}

CancelRegMgr::Outcome CancelRegMgr::Ask()
{
    RunModal();
    return m_outcome;
}

bool CancelRegMgr::OnInitDialog()
{
    const struct
    {
        int m_id;
        int m_number;
        const wchar_t* m_text;
    } controls[] = {
        { QuestionText, 2, L"Are you sure you want to cancel the registration process?" },
        { RemindButton, 3, L"Remind me in %d days" },
        { ExitButton, 4, L"Exit registration" },
        { IDOK, 5, L"Register now" },
    };
    SetWindowTextW(Handle(), StringTableMgr::GetText(L"Product Registration", 1, "CNCL").c_str());
    for (const auto& control : controls)
    {
        const std::wstring text = StringTableMgr::GetText(control.m_text, control.m_number, "CNCL");
        SetDlgItemTextW(Handle(), control.m_id,
                        control.m_id == RemindButton ? ExpandText(text, { m_reminderDays }).c_str()
                                                     : text.c_str());
    }
    if (m_isCancelHidden)
        ShowWindow(GetDlgItem(Handle(), IDCANCEL), SW_HIDE);
    return BetterDialog::OnInitDialog();
}

bool CancelRegMgr::OnCommand(int id, int notification)
{
    if (notification != BN_CLICKED || (id != RemindButton && id != ExitButton))
        return BetterDialog::OnCommand(id, notification);
    if (id == RemindButton)
    {
        m_outcome = Outcome::RemindLater;
        ::RemindLater(m_reminder, m_reminderDays);
    }
    else
    {
        m_outcome = Outcome::Exit;
        WriteRegStatus(m_statusLetter);
        DeleteReminder(m_reminder.m_name);
    }
    End(id);
    return true;
}
