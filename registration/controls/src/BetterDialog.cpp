#include "registration/controls/BetterDialog.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/fields/StringTables.h"

int BetterDialog::RunModal()
{
    return Dialog::RunModal(MAKEINTRESOURCEW(m_templateId), m_owner);
}

bool BetterDialog::OnInitDialog()
{
    if (m_isAppWindow)
        ChangeExtendedStyle(Handle(), 0, WS_EX_APPWINDOW);
    ReplacePicturePlaceholders();
    if (m_isInFront)
        SetForegroundWindow(Handle());
    if (m_icon)
        SetWindowIcon(Handle(), m_icon);
    return true;
}

void BetterDialog::ReplacePicturePlaceholders()
{
    constexpr std::wstring_view Prefix = L"BMP_";
    for (HWND child = GetWindow(Handle(), GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
    {
        const std::wstring text = WindowText(child);
        if (!text.starts_with(Prefix))
            continue;
        auto picture = std::make_unique<CDibWnd>();
        picture->m_picture.LoadResource(text.substr(Prefix.size()));
        if (!picture->CreateOver(RectangleInParent(child), Handle()))
            continue;
        // In the placeholder's order, so that the controls behind it are drawn over the picture.
        ShowWindow(child, SW_HIDE);
        SetWindowPos(picture->Handle(), child, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        m_pictures.push_back(std::move(picture));
    }
}

bool BetterDialog::OnCommand(int id, int notification)
{
    constexpr int FurtherChoice = 4;
    if (id == FurtherChoice && notification == BN_CLICKED)
    {
        End(FurtherChoice);
        return true;
    }
    return Dialog::OnCommand(id, notification);
}

LRESULT BetterDialog::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_CTLCOLORSTATIC || message == WM_CTLCOLORBTN)
    {
        const auto context = reinterpret_cast<HDC>(wParam);
        SetBkMode(context, TRANSPARENT);
        SetTextColor(context, m_textColour);
        return reinterpret_cast<LRESULT>(GetStockObject(NULL_BRUSH));
    }
    if (message == WM_SETTINGCHANGE || message == WM_SYSCOLORCHANGE)
    {
        DisplaySettings::Instance().Refresh();
        m_textColour = GetSysColor(COLOR_WINDOWTEXT);
    }
    return Dialog::OnMessage(message, wParam, lParam);
}

bool AltRegMethodDlg::OnInitDialog()
{
    constexpr struct
    {
        int m_id;
        int m_number;
        const wchar_t* m_text;
    } Controls[] = { { 1021, 2, L"Your registration could not be sent. Click OK to send it another way." },
                     { IDOK, 3, L"OK" },
                     { CancelButton, 4, L"Cancel" } };
    SetWindowTextW(Handle(), StringTableMgr::GetText(L"Registration Failed", 1, "RGFL").c_str());
    for (const auto& control : Controls)
        SetDlgItemTextW(Handle(), control.m_id,
                        StringTableMgr::GetText(control.m_text, control.m_number, "RGFL").c_str());
    return BetterDialog::OnInitDialog();
}

bool AltRegMethodDlg::OnCommand(int id, int notification)
{
    return BetterDialog::OnCommand(id == CancelButton ? IDCANCEL : id, notification);
}
