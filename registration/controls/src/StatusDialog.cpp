#include "registration/controls/StatusDialog.h"

#include "appkit/Backgrounder.h"
#include "registration/fields/StringTables.h"

namespace
{
constexpr int TextControl = 2012;
constexpr int IconControl = 2013;

// Clicks and keys that still wait were meant for the dialog. On the page behind it they could send what the
// user has just cancelled.
void DiscardInput()
{
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE | PM_QS_INPUT))
        if (message.message == WM_QUIT)
        {
            PostQuitMessage(static_cast<int>(message.wParam));
            return;
        }
}
}

StatusDialog::StatusDialog(HWND owner) : m_owner(owner)
{
    g_isCancelled = false;
    Create(MAKEINTRESOURCEW(2011), owner);
    SetWindowTextW(Handle(), StringTableMgr::GetText(L"Status", 3, "STAT").c_str());
    SetDlgItemTextW(Handle(), IDCANCEL, StringTableMgr::GetText(L"Cancel", 2, "STAT").c_str());
    m_statusText = DialogStaticDisplayer(Handle(), TextControl);
    m_statusText.SetReplaceMode(true);
    m_statusText.SetDelay(5); // time enough to read each line
    EnableWindow(owner, FALSE);
    ShowWindow(Handle(), SW_SHOW);
    RedrawWindow(Handle(), nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN); // the first line may wait
    Backgrounder::SetTick([this] { AnimateIcon(); });
}

StatusDialog::~StatusDialog()
{
    Backgrounder::SetTick({});
    DiscardInput();
    // Before the dialog goes, or Windows would activate another program's window.
    EnableWindow(m_owner, TRUE);
    DestroyWindow(Handle());
}

bool StatusDialog::OnCommand(int id, int notification)
{
    if (id != IDCANCEL || notification != BN_CLICKED)
        return Dialog::OnCommand(id, notification);
    g_isCancelled = true;
    const std::int16_t delay = m_statusText.SetDelay(0);
    m_statusText.WriteString(StringTableMgr::GetText(L"Cancelled.", 1, "STAT"), true);
    m_statusText.SetDelay(delay);
    m_statusText.WriteText(L"", true); // once that could be read
    m_statusText = DialogStaticDisplayer();
    return true;
}

void StatusDialog::SetIcon(int iconId)
{
    SendDlgItemMessageW(
        Handle(), IconControl, STM_SETICON,
        reinterpret_cast<WPARAM>(LoadIconW(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(iconId))), 0);
}

void StatusDialog::StartIconAnimation(int firstIcon, int lastIcon)
{
    m_icon = m_firstIcon = firstIcon;
    m_lastIcon = lastIcon;
    m_lastChange = GetTickCount64();
    SetIcon(firstIcon);
}

void StatusDialog::StopIconAnimation(int iconId)
{
    m_firstIcon = 0;
    if (iconId)
        SetIcon(iconId);
}

void StatusDialog::AnimateIcon()
{
    constexpr ULONGLONG TimePerIcon = 2000;
    if (!m_firstIcon || GetTickCount64() - m_lastChange < TimePerIcon)
        return;
    m_icon = m_icon == m_lastIcon ? m_firstIcon : m_icon + 1;
    m_lastChange = GetTickCount64();
    SetIcon(m_icon);
}
