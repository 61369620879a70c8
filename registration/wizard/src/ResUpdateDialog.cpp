#include "registration/wizard/ResUpdateDialog.h"

#include "registration/fields/StringTables.h"
#include "registration/wizard/RegWind.h"
#include "registration/wizard/UpdatedScript.h"
#include "registration/wizard/src/UpdateWorker.h"

#include <commctrl.h>

namespace
{
constexpr int ProgressBar = 1021;
constexpr int StatusText = 1022;

std::wstring GetText(UpdateText text)
{
    static constexpr const wchar_t* Defaults[] = {
        L"No updates found.",
        L"",
        L"",
        L"",
        L"Checking for Internet libraries.",
        L"Unable to open an Internet connection.",
        L"Attempting to connect to Internet.",
        L"Checking for updates.",
        L"",
        L"Downloading updates.",
        L"Download failed.",
        L"Verifying updates.",
        L"Update verification failed.",
        L"Processing updates.",
        L"Update successful.",
        L"",
        L"Update failed.",
    };
    const int number = static_cast<int>(text);
    return StringTableMgr::GetText(Defaults[number], number, "RUPD");
}
}

void ResUpdateDialog::RunModal()
{
    Dialog::RunModal(MAKEINTRESOURCEW(2099), m_wizard.Handle());
    if (m_pWorker)
        m_pWorker->Stop();
}

bool ResUpdateDialog::OnInitDialog()
{
    m_pWorker = UpdateWorker::Start(m_fields, Handle());
    return true;
}

LRESULT ResUpdateDialog::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case UpdateWorker::ProgressMessage:
        ShowProgress(static_cast<UpdateText>(wParam), static_cast<int>(lParam));
        return 0;
    case UpdateWorker::UpdateReadyMessage:
        ApplyUpdate();
        return 0;
    case UpdateWorker::FinishedMessage:
        ShowOk();
        return 0;
    }
    return Dialog::OnMessage(message, wParam, lParam);
}

void ResUpdateDialog::ShowProgress(UpdateText text, int percent)
{
    SetDlgItemTextW(Handle(), StatusText, GetText(text).c_str());
    SendDlgItemMessageW(Handle(), ProgressBar, PBM_SETPOS, percent, 0);
    UpdateWindow(GetDlgItem(Handle(), StatusText));
}

void ResUpdateDialog::ApplyUpdate()
{
    EnableWindow(GetDlgItem(Handle(), IDCANCEL), FALSE);
    ShowProgress(UpdateText::Processing, 85);
    const bool hasPages = m_wizard.TryUpdate(m_pWorker->GetScript());
    if (hasPages)
        StoreUpdatedScript(m_pWorker->GetScript(), m_fields);
    m_wizard.ChooseFirstPage();
    ShowOk();
    ShowProgress(hasPages ? UpdateText::Successful : UpdateText::Failed, 100);
}

void ResUpdateDialog::ShowOk()
{
    const HWND ok = GetDlgItem(Handle(), IDOK);
    ShowWindow(ok, SW_SHOW);
    SetFocus(ok);
    ShowWindow(GetDlgItem(Handle(), IDCANCEL), SW_HIDE);
    EnableWindow(GetDlgItem(Handle(), IDCANCEL), TRUE); // Escape and the close box go through it
}
