#pragma once

#include "appkit/Controls.h"

// A static control of style SS_OWNERDRAW that shows a picture in its own size. A plain one would grow with
// the picture, over its neighbours where the user's fonts make dialogs small.
class PictureControl : public Static
{
public:
    // The picture stays the caller's and must last as long as it is shown.
    void Show(HBITMAP picture)
    {
        m_picture = picture;
        InvalidateRect(Handle(), nullptr, TRUE);
    }

protected:
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override
    {
        if (message != WM_DRAWITEM)
            return Static::OnReflected(message, wParam, lParam);
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
        DrawBitmap(item.hDC, m_picture, item.rcItem);
        return TRUE;
    }

private:
    HBITMAP m_picture = nullptr;
};
