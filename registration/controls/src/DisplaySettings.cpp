#include "registration/controls/DisplaySettings.h"

#include "appkit/Text.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/fields/TextEncodings.h"

DisplaySettings& DisplaySettings::Instance()
{
    static DisplaySettings settings = []
    {
        DisplaySettings current;
        current.Refresh();
        return current;
    }();
    return settings;
}

void DisplaySettings::Refresh()
{
    const WindowContext screen(nullptr);
    m_dpiX = GetDeviceCaps(screen, LOGPIXELSX);
    m_dpiY = GetDeviceCaps(screen, LOGPIXELSY);
    HIGHCONTRASTW contrast = { sizeof contrast };
    m_isHighContrast = SystemParametersInfoW(SPI_GETHIGHCONTRAST, sizeof contrast, &contrast, 0) &&
                       (contrast.dwFlags & HCF_HIGHCONTRASTON);
}

void DisplaySettings::ApplyOptions(GVStrStream& stream)
{
    const std::wstring line = ReadScriptLine(stream) + L',';
    for (std::size_t start = 0, end; (end = line.find(L',', start)) != line.npos; start = end + 1)
    {
        const std::wstring token = TrimBlanks(line.substr(start, end - start));
        if (token.empty())
            continue;
        const std::wstring name = LowerCase(token.substr(1));
        unsigned options = 0;
        if (name == L"all")
            options = ~0u;
        else if (name == L"scaling")
            options = Scaling;
        else if (name == L"contrast")
            options = Contrast;
        m_options = token[0] == L'+' ? m_options | options : m_options & ~options;
    }
    Refresh();
}

RECT ReadRect(GVStrStream& stream)
{
    static RECT s_previous;
    struct Number
    {
        bool m_isRelative;
        int m_value;
    };
    const auto read = [&]
    {
        stream.SkipBlanks();
        const bool isRelative = stream.Peek() == L'+' || stream.Peek() == L'-';
        return Number{ isRelative, stream.ReadNumber() };
    };
    const Number left = read();
    const Number top = read();
    const Number width = read();
    const Number height = read();

    RECT rectangle;
    rectangle.left = left.m_value + (left.m_isRelative ? s_previous.left : 0);
    rectangle.top = top.m_value + (top.m_isRelative ? s_previous.top : 0);
    rectangle.right =
        rectangle.left + (width.m_isRelative ? s_previous.right - s_previous.left : width.m_value);
    rectangle.bottom =
        rectangle.top + (height.m_isRelative ? s_previous.bottom - s_previous.top : height.m_value);
    s_previous = rectangle;
    return rectangle;
}

RECT ScaleToDisplay(const RECT& rectangle)
{
    const DisplaySettings& settings = DisplaySettings::Instance();
    if (!settings.IsScaling())
        return rectangle;
    // Sizes are scaled apart from places, so that equal controls stay equal.
    const int left = rectangle.left * settings.m_dpiX / 96;
    const int top = rectangle.top * settings.m_dpiY / 96;
    return { left, top, left + (rectangle.right - rectangle.left) * settings.m_dpiX / 96,
             top + (rectangle.bottom - rectangle.top) * settings.m_dpiY / 96 };
}

PageBackground::PageBackground()
    : m_picture(g_scriptDefaults.m_pageBackground.empty()
                    ? Bitmap()
                    : LoadBitmapResource(g_scriptDefaults.m_pageBackground.c_str())),
      m_flags(g_scriptDefaults.m_pageBackgroundMode), m_colour(g_scriptDefaults.m_pageColour)
{
}

bool PaintPageBackground(HDC context, const PageBackground& background, const RECT& rectangle)
{
    const bool isPlain = DisplaySettings::Instance().UsesSystemColours();
    if (isPlain && (background.m_flags & PageBackground::PlainInContrast))
    {
        FillArea(context, rectangle, GetSysColor(COLOR_BTNFACE));
        return true;
    }
    RECT rest = rectangle;
    if (background.m_picture)
    {
        const SIZE size = BitmapSize(background.m_picture);
        const RECT picture =
            background.m_flags & PageBackground::Stretched
                ? RECT{ 0, 0, rectangle.right - rectangle.left, rectangle.bottom - rectangle.top }
                : ScaleToDisplay({ 0, 0, size.cx, size.cy });
        DrawBitmap(context, background.m_picture, picture);
        rest.top += picture.bottom;
    }
    if (background.m_colour && rest.top < rest.bottom)
        FillArea(context, rest, isPlain ? GetSysColor(COLOR_BTNFACE) : *background.m_colour);
    return background.m_picture || background.m_colour;
}
