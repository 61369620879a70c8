/*
 * Creates the page windows that hold controls, and handles their default button, initial focus and
 * background. SetDefaultButton remembers the button's id, and EnterPage sends it to the dialog
 * again before focus goes to the first tab stop.
 */
#include "registration/controls/GVRegPage.h"

GVBasicDialog::GVBasicDialog(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    // The number is not used, but must be read so that the stream stands at the next field.
    stream.ReadNumber();
    Create(L"BASEPAGE", parent.GetHandle());
    SetWindow(*this);
    SetRect(rectangle);
}

void GVBasicDialog::SetDefaultButton(const GVControl& button)
{
    // Without an id, the previous default button stays in force.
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
    // A leading underscore marks a page without a title; its window text is left alone.
    if (!title.starts_with(L'_'))
        SetText(title);
}

LRESULT GVRegPage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_ERASEBKGND)
    {
        RECT area = {};
        GetClientRect(Handle(), &area);
        // TRUE tells Windows that the background is done. If nothing was painted, the base class
        // handles the message.
        if (PaintPageBackground(reinterpret_cast<HDC>(wParam), m_background, area))
            return TRUE;
    }
    return GVBasicDialog::OnMessage(message, wParam, lParam);
}
