#pragma once

#include "registration/fields/FieldList.h"

#include <atomic>
#include <memory>
#include <string>
#include <windows.h>

// Texts that tell how the check gets on: entries of the string table "RUPD".
enum class UpdateText
{
    NoUpdates = 0, // not in the table
    Libraries = 4,
    NoConnection = 5,
    Connecting = 6,
    Checking = 7,
    Downloading = 9,
    DownloadFailed = 10,
    Verifying = 11,
    VerificationFailed = 12,
    Processing = 13,
    Successful = 14,
    Failed = 16
};

// Asks the update server for a newer page script and fetches it, on a thread of its own. The thread keeps the
// object alive as long as it needs it, so a dialog may go before a slow server has answered.
class UpdateWorker
{
public:
    // What the dialog gets; nothing after Stop.
    static constexpr UINT ProgressMessage = WM_USER + 52; // wParam: UpdateText, lParam: percent
    static constexpr UINT UpdateReadyMessage = WM_USER + 53;
    static constexpr UINT FinishedMessage = WM_USER + 54; // without an update

    // The fields name the product and its versions.
    static std::shared_ptr<UpdateWorker> Start(const FieldList& fields, HWND dialog);

    void Stop() { m_isStopped = true; }

    // Only after UpdateReadyMessage.
    const std::wstring& GetScript() const { return m_script; }

private:
    UpdateWorker(const FieldList& fields, HWND dialog);
    void Run();
    UpdateText FetchScript();
    void Step(int percent, UpdateText text);

    const FieldList m_fields;
    const std::wstring m_language;
    const HWND m_dialog;
    std::atomic<bool> m_isStopped = false;
    int m_percent = 0;
    std::wstring m_script;
};
