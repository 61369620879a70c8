/*
 * Creates and measures GDI fonts and bitmaps and draws with them. The results are owning objects
 * such as Font and Bitmap, while the plain handles passed in stay the caller's.
 */
#include "appkit/Gdi.h"

Font PointFont(int tenthsOfPoint, const std::wstring& face, HDC context)
{
    const int unitsPerInch =
        context ? GetDeviceCaps(context, LOGPIXELSY) : GetDeviceCaps(WindowContext(nullptr), LOGPIXELSY);
    LOGFONTW description = {};
    // There are 72 points to an inch, so 720 tenths: 90 tenths at 96 units per inch give 12. The
    // minus sign asks for the height of the characters without the internal leading.
    description.lfHeight = -MulDiv(tenthsOfPoint, unitsPerInch, 720);
    description.lfCharSet = DEFAULT_CHARSET;
    // At most 31 characters are copied, and the zeroed structure supplies the terminator.
    face.copy(description.lfFaceName, LF_FACESIZE - 1);
    return Font(CreateFontIndirectW(&description));
}

LOGFONTW Describe(HFONT font)
{
    LOGFONTW description = {};
    GetObjectW(font ? font : static_cast<HFONT>(GetStockObject(DEFAULT_GUI_FONT)), sizeof description,
               &description);
    return description;
}

Bitmap LoadBitmapResource(const wchar_t* name)
{
    return Bitmap(static_cast<HBITMAP>(
        LoadImageW(GetModuleHandleW(nullptr), name, IMAGE_BITMAP, 0, 0, LR_CREATEDIBSECTION)));
}

SIZE BitmapSize(HBITMAP bitmap)
{
    BITMAP description = {};
    if (bitmap)
        GetObjectW(bitmap, sizeof description, &description);
    return { description.bmWidth, description.bmHeight };
}

void DrawBitmap(HDC context, HBITMAP bitmap, const RECT& rectangle)
{
    if (!bitmap)
        return;
    const MemoryContext source(context);
    // Declared after the memory context and so destroyed before it, while the context still
    // exists.
    const SelectedObject selected(source, bitmap);
    const SIZE size = BitmapSize(bitmap);
    SetStretchBltMode(context, HALFTONE);
    SetBrushOrgEx(context, 0, 0, nullptr); // HALFTONE needs it
    StretchBlt(context, rectangle.left, rectangle.top, rectangle.right - rectangle.left,
               rectangle.bottom - rectangle.top, source, 0, 0, size.cx, size.cy, SRCCOPY);
}

void FillArea(HDC context, const RECT& rectangle, COLORREF colour)
{
    const Brush brush(CreateSolidBrush(colour));
    FillRect(context, &rectangle, brush);
}
