#pragma once

#include "appkit/Gdi.h"
#include "registration/fields/GVStrStream.h"

#include <optional>

// How pages adapt to the user's display, as far as the page script allows it.
struct DisplaySettings
{
    enum Option : unsigned
    {
        Scaling = 0x1, // coordinates and fonts grow with the display's resolution
        Contrast = 0x2 // Windows' colours replace the script's where the user needs high contrast
    };
    unsigned m_options = 0;
    int m_dpiX = 96;
    int m_dpiY = 96;
    bool m_isHighContrast = false;

    static DisplaySettings& Instance();

    // Asks Windows again; the options stay.
    void Refresh();

    // Reads what follows the keyword ACCESSIBILITY: "+scaling,-contrast" or "+all".
    void ApplyOptions(GVStrStream& stream);

    bool IsScaling() const { return m_options & Scaling; }
    bool UsesSystemColours() const { return (m_options & Contrast) && m_isHighContrast; }
};

// Reads left, top, width and height. A left or top with a sign counts from the rectangle read before, in
// whatever line it stood; a width or height with a sign repeats that rectangle's.
RECT ReadRect(GVStrStream& stream);

// A rectangle of the page script, which counts in pixels at 96 to an inch, for this display.
RECT ScaleToDisplay(const RECT& rectangle);

// What the pages and the wizard window have behind their controls.
struct PageBackground
{
    enum Flag : unsigned
    {
        Stretched = 0x1,      // the picture fills the page, else the colour fills the rest below it
        PlainInContrast = 0x2 // no picture where the user needs high contrast
    };

    // Takes what the page script has set last.
    PageBackground();

    Bitmap m_picture;
    unsigned m_flags;
    std::optional<COLORREF> m_colour;
};

// True when there was something to paint.
bool PaintPageBackground(HDC context, const PageBackground& background, const RECT& rectangle);
