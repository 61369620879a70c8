#include "installer/PictureControl.h"

void PictureControl::Show(HBITMAP picture)
{
    m_picture = picture;
    InvalidateRect(Handle(), nullptr, TRUE);
}

std::optional<LRESULT> PictureControl::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_DRAWITEM)
        return Static::OnReflected(message, wParam, lParam);
    const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
    const RECT& room = item.rcItem;
    FillArea(item.hDC, room, GetSysColor(COLOR_BTNFACE));

    SIZE size = BitmapSize(m_picture);
    if (size.cx > 0 && size.cy > 0)
    {
        // As wide as the room, or as high.
        const SIZE scaled = { MulDiv(room.bottom, size.cx, size.cy), MulDiv(room.right, size.cy, size.cx) };
        size = scaled.cx <= room.right ? SIZE{ scaled.cx, room.bottom } : SIZE{ room.right, scaled.cy };
        const LONG left = (room.right - size.cx) / 2;
        const LONG top = (room.bottom - size.cy) / 2;
        DrawBitmap(item.hDC, m_picture, { left, top, left + size.cx, top + size.cy });
    }
    return TRUE;
}
