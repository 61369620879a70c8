/*
 * Supplies bitmaps at display size and the link pointer for the controls.
 */
#include "registration/controls/src/Pictures.h"

#include "registration/controls/DisplaySettings.h"

Bitmap LoadScaledPicture(const std::wstring& name)
{
    Bitmap picture = LoadBitmapResource(name.c_str());
    const SIZE size = BitmapSize(picture);
    // Scaling from the origin makes right and bottom the new width and height. An unchanged size
    // skips the copy.
    const RECT scaled = ScaleToDisplay({ 0, 0, size.cx, size.cy });
    if (scaled.right == size.cx && scaled.bottom == size.cy)
        return picture;
    return Bitmap(static_cast<HBITMAP>(
        CopyImage(picture, IMAGE_BITMAP, scaled.right, scaled.bottom, LR_CREATEDIBSECTION)));
}

HCURSOR HandCursor()
{
    // A system cursor is shared, so callers must not destroy it.
    return LoadCursorW(nullptr, MAKEINTRESOURCEW(32649 /* IDC_HAND */));
}
