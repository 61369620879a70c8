/*
 * Turns typed calls into the messages of Windows' standard controls. Apart from a picture button's
 * bitmaps nothing is stored here: each question goes to the control itself, so its window must
 * exist first. Drawing runs the other way: a WM_DRAWITEM meant for the parent comes back through
 * OnReflected, which calls the OnDraw of the derived class.
 */
#include "appkit/Controls.h"

bool Button::IsChecked() const
{
    return SendMessageW(Handle(), BM_GETCHECK, 0, 0) != BST_UNCHECKED;
}

void Button::SetChecked(bool isChecked)
{
    SendMessageW(Handle(), BM_SETCHECK, isChecked ? BST_CHECKED : BST_UNCHECKED, 0);
}

bool Button::IsPushed() const
{
    // The answer also holds the check mark and the focus, hence the mask.
    return SendMessageW(Handle(), BM_GETSTATE, 0, 0) & BST_PUSHED;
}

void Button::SetPushed(bool isPushed)
{
    SendMessageW(Handle(), BM_SETSTATE, isPushed, 0);
}

void Button::OnDraw(const DRAWITEMSTRUCT&) {}

std::optional<LRESULT> Button::OnReflected(UINT message, WPARAM, LPARAM lParam)
{
    if (message != WM_DRAWITEM)
        return std::nullopt;
    OnDraw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    // An answer keeps the message from the parent, even when OnDraw drew nothing.
    return TRUE;
}

void BitmapButton::SetFaces(Bitmap up, Bitmap down)
{
    // Moving swaps the handles, so the old pictures end up in the parameters and are freed with
    // them.
    m_up = std::move(up);
    m_down = std::move(down);
    InvalidateRect(Handle(), nullptr, TRUE);
}

void BitmapButton::OnDraw(const DRAWITEMSTRUCT& item)
{
    const HBITMAP face = item.itemState & ODS_SELECTED && m_down ? m_down : m_up;
    const SIZE size = BitmapSize(face);
    // The rectangle has the picture's own size, so nothing is stretched, whatever the size of the
    // button.
    DrawBitmap(item.hDC, face, { 0, 0, size.cx, size.cy });
}

void Static::SetPicture(HBITMAP picture)
{
    SendMessageW(Handle(), STM_SETIMAGE, IMAGE_BITMAP, reinterpret_cast<LPARAM>(picture));
}

void Static::SetPicture(HICON picture)
{
    SendMessageW(Handle(), STM_SETIMAGE, IMAGE_ICON, reinterpret_cast<LPARAM>(picture));
}

void Edit::SelectText(int start, int end)
{
    SendMessageW(Handle(), EM_SETSEL, start, end);
    // Setting the selection alone doesn't scroll.
    SendMessageW(Handle(), EM_SCROLLCARET, 0, 0);
}

std::pair<int, int> Edit::SelectedText() const
{
    DWORD start = 0;
    DWORD end = 0;
    // Positions come through the pointers, because the message's return value has only 16 bits for
    // each.
    SendMessageW(Handle(), EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
    return { start, end };
}

void ComboBox::AddEntry(const std::wstring& text)
{
    SendMessageW(Handle(), CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
}

void ComboBox::RemoveEntries()
{
    SendMessageW(Handle(), CB_RESETCONTENT, 0, 0);
}

int ComboBox::EntryCount() const
{
    return static_cast<int>(SendMessageW(Handle(), CB_GETCOUNT, 0, 0));
}

std::wstring ComboBox::EntryText(int index) const
{
    const LRESULT length = SendMessageW(Handle(), CB_GETLBTEXTLEN, index, 0);
    // The length leaves out the closing zero, which CB_GETLBTEXT writes over the string's own. A
    // wrong index answers CB_ERR, -1, and gives an empty text.
    std::wstring text(length > 0 ? length : 0, L'\0');
    if (!text.empty())
        SendMessageW(Handle(), CB_GETLBTEXT, index, reinterpret_cast<LPARAM>(text.data()));
    return text;
}

int ComboBox::FindEntry(const std::wstring& text) const
{
    // -1 as the start searches the list from its first entry.
    return static_cast<int>(
        SendMessageW(Handle(), CB_FINDSTRINGEXACT, -1, reinterpret_cast<LPARAM>(text.c_str())));
}

int ComboBox::SelectedEntry() const
{
    return static_cast<int>(SendMessageW(Handle(), CB_GETCURSEL, 0, 0));
}

void ComboBox::SelectEntry(int index)
{
    // -1 removes the selection.
    SendMessageW(Handle(), CB_SETCURSEL, index, 0);
}
