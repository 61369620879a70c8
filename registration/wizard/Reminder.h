#pragma once

#include "registration/fields/FourCharCode.h"

#include <string>

// What a reminder may leave on the user's machine; set by the page script.
struct ReminderFlag
{
    static constexpr unsigned DueTime = 0x1;  // in the product's registry key
    static constexpr unsigned Shortcut = 0x2; // in the Startup folder
};
extern unsigned g_reminderFlags;

// The shortcut that starts the wizard at every log-on. It opens a window once the reminder is due.
struct ReminderShortcut
{
    std::wstring m_name;
    std::wstring m_parameters;          // header fields of the command line, as GVCommandLineInfo gives them
    FourCharCode m_productTag = "PRNM"; // the field that names the product
};

// Makes a reminder for the registered product (ProductKey.h) and notes that the user wants one. What cannot
// be written is left out. A tester may set a time in minutes: the third number of the registry value
// "TestVals".
void RemindLater(const ReminderShortcut& shortcut, int days);

// The name is only needed for a shortcut that an older wizard has made: else it is known.
void DeleteReminder(const std::wstring& shortcutName);
