#pragma once

#include "appkit/Controls.h"

// A static control of style SS_OWNERDRAW that shows a picture as large as it has room for. A plain one would
// take the picture's size and cover its neighbours where the user's fonts make dialogs small.
class PictureControl : public Static
{
public:
    // The picture stays the caller's and must last as long as it is shown.
    void Show(HBITMAP picture);

protected:
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    HBITMAP m_picture = nullptr;
};
