#pragma once

#include "installer/InstallerPaths.h"

#include <optional>

// The programs' texts, by their number in the string tables.
enum MessageId : UINT
{
    MessageNeedsAdministrator = 136,
    MessageNext = 138,
    MessageCancel = 140,
    MessageQuit = 144,
    MessageUnexpectedError = 145, // [1]: the error code
    MessageWeb = 146,
    MessageInstall = 147,
    MessagePlay = 148,
    MessageCheckForUpdate = 149,
    MessageTechnicalSupport = 150,
    MessageInsertDisc = 151, // %s: the product, %c: the drive letter
    MessageQuitInstallation = 152,
    MessageQuitProgram = 153,
    MessageReadme = 155,
    MessageCannotLaunch = 156, // [1]: the program
    MessageDotNetFailed = 157,
    MessagePhysXFailed = 158,
    MessageVCppFailed = 159,
    MessageRestart = 166, // [2]: the product
};

// The text in the language, else in English; empty when there is none.
std::wstring LoadMessage(UINT id, LANGID language);

// The text with a placeholder ("[1]") replaced.
std::wstring LoadMessage(UINT id, LANGID language, const std::wstring& placeholder,
                         const std::wstring& value);

// A message box; returns the button. Without an owner it belongs to the foreground window.
int ShowMessage(HWND owner, const std::wstring& text, const std::wstring& caption, UINT type);

// Asks for the disc on which the product is; IDOK or IDCANCEL.
int ShowDiscPrompt(const InstallerPaths& paths, LANGID language, const std::wstring& displayName);

// Waits for a file of the disc: shows the disc prompt until the file is there, or the user wants to give up
// (false) and confirms it. `quitQuestion` is MessageQuitInstallation or MessageQuitProgram.
bool VerifyPresence(InstallerPaths& paths, const std::wstring& file, UINT quitQuestion, LANGID language,
                    const std::wstring& displayName);

// A path that is not absolute is looked for in the folder, if there is one.
bool FileExists(const std::wstring& folder, const std::wstring& path);
