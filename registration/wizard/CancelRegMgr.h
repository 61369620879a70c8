#pragma once

#include "registration/controls/BetterDialog.h"
#include "registration/wizard/Reminder.h"

// Asks a user who cancels whether to register after all, later or never, and carries out the last two.
class CancelRegMgr : public BetterDialog
{
public:
    static constexpr int DefaultTemplate = 2100;

    enum class Outcome
    {
        RegisterNow, // also when the dialog is closed without an answer
        RemindLater,
        Exit
    };

    CancelRegMgr(int templateId, HWND owner, ReminderShortcut reminder, int reminderDays)
        : BetterDialog(templateId, owner), m_reminder(std::move(reminder)), m_reminderDays(reminderDays)
    {
    }

    // What became of the registration so far, kept when the user leaves for good; else he has declined.
    void SetStatusLetter(wchar_t letter) { m_statusLetter = letter; }

    // Takes away the button for leaving at once, where the template has one.
    void HideCancel() { m_isCancelHidden = true; }

    Outcome Ask();

protected:
    bool OnInitDialog() override;
    bool OnCommand(int id, int notification) override;

private:
    ReminderShortcut m_reminder;
    int m_reminderDays;
    wchar_t m_statusLetter = L'N';
    bool m_isCancelHidden = false;
    Outcome m_outcome = Outcome::RegisterNow;
};
