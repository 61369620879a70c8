// Measuring, wrapping and aligning a text.
#include "Base/Utils.h"
#include "GlyphQuads.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"
#include "gfx/Gfx.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <functional>
#include <optional>

namespace
{
// Turns a text into measured, broken and aligned lines and hands their glyphs to the current
// emitter. DrawTextObject picks the text, fills a style and calls LayoutText once for each texture
// page that the visible glyphs use, with a render item for each pass. A pass measures the whole
// text but emits just the glyphs of its own page, and the page it returns is the threshold for the
// next. Lines and widened texts lie in shared arrays, so they last until the next call that fills
// them.
constexpr float PixelsPerUnit = 100; // of a text object whose font has the size that it asks for

BmpFontMgr::GlyphEmitter s_emitter = BmpFontMgr::EmitGlyphsToFontRing;
// The views inside refer to the text given to WrapLines, which must outlive them.
TextLine s_lines[BmpFontMgr::MaxLines];
wchar_t s_widened[BmpFontMgr::MaxTextLength + 1];

// Measures a line while it grows.
class Pen
{
public:
    Pen(const BmpFont& font, int letterSpacing, TextPageBounds* pages)
        : m_font(font), m_letterSpacing(letterSpacing), m_pPages(pages)
    {
    }

    void Add(wchar_t c)
    {
        // Also set when the font lacks the character, so that kerning sees the same neighbours as
        // in ForEachGlyphQuad.
        const wchar_t previous = std::exchange(m_previous, c);
        const BmpFontGlyph* const glyph = BmpFontMgr::FindGlyph(m_font, c);
        if (!glyph)
            return;
        // The width ends at the glyph's right edge, the pen at its advance. With offset 1, width
        // 6, advance 8 and spacing 2, one glyph measures 7 and leaves the pen at 10; a second,
        // without kerning, measures 17. The spacing after the last glyph thus does not count.
        m_width = m_x + glyph->m_xOffset + glyph->m_width;
        m_x += glyph->m_advance + m_letterSpacing + m_font.GetKerning(previous, c);
        // A glyph without width, such as a blank, moves the pen but needs no page.
        if (glyph->m_width == 0)
            return;
        ++m_visibleGlyphs;
        NotePage(glyph->m_pPage);
    }

    int GetWidth() const { return m_width; }
    TextLine GetLine(std::wstring_view text) const { return { text, m_width, m_visibleGlyphs }; }

private:
    void NotePage(const BmpFontPage* page) const
    {
        constexpr std::less<> IsBefore;
        // Pages are ordered by address, and those up to the threshold are done. With pages A, B
        // and C in that order, the passes find A to C, then B to C, then C alone, which ends them.
        if (!IsBefore(m_pPages->m_pThreshold, page))
            return;
        // Null stands for none yet and would win every minimum, so the first page is taken as it
        // is.
        m_pPages->m_pLowest = m_pPages->m_pLowest ? std::min(m_pPages->m_pLowest, page, IsBefore) : page;
        m_pPages->m_pHighest = std::max(m_pPages->m_pHighest, page, IsBefore);
    }

    const BmpFont& m_font;
    int m_letterSpacing;
    TextPageBounds* m_pPages;
    wchar_t m_previous = 0;
    int m_x = 0;
    int m_width = 0;
    int m_visibleGlyphs = 0;
};

bool IsHyphen(wchar_t c)
{
    return c == L'-' || c == L'\u2010' || c == L'\u2212';
}

// As much of the text as fits, and at least one character of a word.
TextLine TakeLine(Pen pen, std::wstring_view text, int maxWidth)
{
    std::optional<TextLine> atLastBreak;
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        // The line without the character at i, taken before the pen adds it.
        const TextLine before = pen.GetLine(text.substr(0, i));
        // The newline stays in the remaining text, where WrapLines removes it.
        if (text[i] == L'\n')
            return before;
        // A break lies before a space or after a hyphen, so the hyphen stays on its line. If "ab
        // cd" is too wide at the d, the line is "ab", and WrapLines drops the space before "cd".
        if (i > 0 && (text[i] == L' ' || IsHyphen(text[i - 1])))
            atLastBreak = before;
        pen.Add(text[i]);
        // The first character is taken even if it is too wide; without that WrapLines would not
        // get on. A word with no break before the limit is cut in the middle.
        if (i > 0 && pen.GetWidth() > maxWidth)
            return atLastBreak.value_or(before);
    }
    return pen.GetLine(text);
}

float GetAlignmentOffset(TextAlignment alignment, float extent)
{
    return alignment == TEXT_CENTRED ? -extent / 2 : alignment == TEXT_FROM_START ? 0 : -extent;
}

// Returns the top of a block of that height.
float PlaceVertically(TextStyle* style, float height)
{
    // The style's bounds are in units and grow upwards, while the returned top is in pixels and
    // grows downwards. A centred block of 100 pixels at 100 per unit has bounds 0.5 and -0.5, and
    // its top is at m_y - 50.
    const float units = height / style->m_pixelsPerUnit;
    const TextAlignment alignment = style->m_vertical;
    style->m_upper = alignment == TEXT_CENTRED ? -units / 2 : alignment == TEXT_FROM_START ? 0 : units;
    style->m_lower = alignment == TEXT_CENTRED ? units / 2 : alignment == TEXT_FROM_START ? -units : 0;
    return style->m_y + GetAlignmentOffset(alignment, height);
}

void PlaceLine(TextStyle* style, const TextLine& line, float y, float squeeze)
{
    const float xScale = style->m_pixelsPerUnit * squeeze;
    const float offset = GetAlignmentOffset(style->m_horizontal, static_cast<float>(line.m_width));
    // The bounds widen from line to line, so LayoutText has to reset them before each pass.
    style->m_left = std::min(style->m_left, offset / xScale);
    style->m_right = std::max(style->m_right, (offset + line.m_width) / xScale);
    // The start is multiplied by squeeze because the emitter divides by xScale, which contains it:
    // the line gets narrower and its anchor stays in place.
    if (line.m_visibleGlyphs > 0 && style->m_pPage)
        s_emitter(line.m_text, style->m_x * squeeze + offset, y, xScale, style->m_pixelsPerUnit, *style);
}

void LayoutSingleLine(TextStyle* style, std::wstring_view text, TextPageBounds* pages)
{
    const TextLine line = BmpFontMgr::MeasureLine(*style->m_pFont, text, style->m_letterSpacing, pages);
    // Set before PlaceLine, as the emitter draws just the glyphs of this page.
    style->m_pPage = pages->m_pLowest;
    // A line of 300 in a width of 200 gives 1.5. The lower bound of 1 keeps short lines from being
    // stretched, and a width of 0 sets no limit.
    const float squeeze = style->m_width > 0 ? std::max(line.m_width / style->m_width, 1.0f) : 1;
    PlaceLine(style, line, PlaceVertically(style, style->m_pFont->m_lineHeight), squeeze);
}

void LayoutWrapped(TextStyle* style, std::wstring_view text, TextPageBounds* pages)
{
    const std::span<const TextLine> lines = BmpFontMgr::WrapLines(
        *style->m_pFont, text, static_cast<int>(style->m_width), style->m_letterSpacing, pages);
    style->m_pPage = pages->m_pLowest;
    const float step = style->m_pFont->m_lineHeight + style->m_lineSpacing;
    // The spacing counts after the last line too: 3 lines of 20 with spacing 4 make 72.
    float y = PlaceVertically(style, lines.size() * step);
    for (const TextLine& line : lines)
    {
        PlaceLine(style, line, y, 1);
        y += step;
    }
}

std::wstring_view ChooseText(const CeText& object)
{
    const CeTextValue& value = object.m_text;
    if (value.m_stringId == CeTextValue::WideText)
        return value.m_pText ? static_cast<const wchar_t*>(value.m_pText.Get()) : L"";
    // The hook is asked first; when it returns null, the object's own text is used.
    if (const auto lookUp = g_frontEnd.m_hooks.m_pfnTextLookup)
        if (const wchar_t* const text = lookUp(nullptr, value.m_stringId))
            return text;
    const char* const text = value.m_pText ? static_cast<const char*>(value.m_pText.Get())
                                           : object.GetNames().GetText(value.m_word);
    return { s_widened, WidenStrN(std::size(s_widened), s_widened, text ? text : "") };
}
}

TextLine BmpFontMgr::MeasureLine(const BmpFont& font, std::wstring_view text, int letterSpacing,
                                 TextPageBounds* pages)
{
    Pen pen(font, letterSpacing, pages);
    for (const wchar_t c : text)
        pen.Add(c);
    return pen.GetLine(text);
}

std::span<const TextLine> BmpFontMgr::WrapLines(const BmpFont& font, std::wstring_view text, int maxWidth,
                                                int letterSpacing, TextPageBounds* pages)
{
    std::size_t count = 0;
    // Text beyond MaxLines is dropped.
    while (!text.empty() && count < MaxLines)
    {
        const TextLine line = TakeLine(Pen(font, letterSpacing, pages), text, maxWidth);
        text.remove_prefix(line.m_text.size());
        // A last line with nothing visible is dropped, while empty lines before further text keep
        // their place.
        if (!text.empty() || line.m_visibleGlyphs > 0)
            s_lines[count++] = line;
        // Just one separator goes, so "a\n\nb" gives "a", an empty line and "b".
        if (text.find_first_of(L" \n\r") == 0)
            text.remove_prefix(1);
    }
    return { s_lines, count };
}

const BmpFontPage* BmpFontMgr::LayoutText(TextStyle* style, std::wstring_view text,
                                          const BmpFontPage* threshold)
{
    if (text.find(L'[') != text.npos)
        text = ExpandTokens(text);
    style->m_left = style->m_right = 0;
    TextPageBounds pages = { threshold };
    if (style->m_wraps && style->m_width != 0)
        LayoutWrapped(style, text, &pages);
    else
        LayoutSingleLine(style, text, &pages);
    // Equal bounds mean that this page was the last, or that nothing was visible and both are
    // null.
    return pages.m_pLowest == pages.m_pHighest ? nullptr : pages.m_pLowest;
}

void BmpFontMgr::DrawTextObject(CeRenderItem* item, CeText* text, float alpha)
{
    TextStyle style = { .m_pFont = text->m_pFont,
                        .m_colour = CeFrontEndRender::ToVertexColour(text->m_colour, alpha),
                        .m_pixelsPerUnit = PixelsPerUnit * text->m_textScale,
                        .m_width = PixelsPerUnit * (text->m_width * text->m_textScale),
                        .m_wraps = text->m_wraps != 0,
                        .m_horizontal = text->m_horizontal,
                        .m_vertical = text->m_vertical,
                        .m_letterSpacing = text->m_letterSpacing,
                        .m_lineSpacing = text->m_lineSpacing };
    const std::wstring_view shown = ChooseText(*text);
    item->m_pObject = text;
    // The caller's item serves the first page, and each further page gets a copy of the item
    // before it.
    for (const BmpFontPage* threshold = nullptr;; item = CeFrontEndRender::AddItemCopy(*item))
    {
        // The emitter appends vertices, so the counts before and after the layout bound this
        // item's share.
        item->m_firstVertex = CeFrontEndRender::GetVertexCount();
        threshold = LayoutText(&style, shown, threshold);
        item->m_vertexCount = CeFrontEndRender::GetVertexCount() - item->m_firstVertex;
        // Read after LayoutText, which chooses the page; it is null when nothing is visible.
        item->m_pTexture = style.m_pPage ? style.m_pPage->m_pTexture.Get() : nullptr;
        if (!threshold)
            break;
    }
    // Every pass measures all lines, so the last one's bounds hold for the whole text.
    text->m_measuredWidth = style.m_right - style.m_left;
    text->m_measuredHeight = style.m_upper - style.m_lower;
}

BmpFontMgr::GlyphEmitter BmpFontMgr::SetGlyphEmitter(GlyphEmitter emitter)
{
    // Returns the emitter in use until now, so that the caller can put it back.
    return std::exchange(s_emitter, emitter);
}

void BmpFontMgr::EmitGlyphsToFontRing(std::wstring_view line, float x, float y, float xScale, float yScale,
                                      const TextStyle& style)
{
    ForEachGlyphQuad(line, x, y, style,
                     [&](const GlyphQuad& quad)
                     {
                         const auto getRect = [](const float(&across)[2], const float(&down)[2], float wide,
                                                 float high) -> GfxRect {
                             // Turns pairs of edges into a corner and a size: edges 100 and 150 at
                             // 100 pixels per unit give 1 and 0.5. Texture coordinates are
                             // fractions already and are divided by 1.
                             return { across[0] / wide, down[0] / high, (across[1] - across[0]) / wide,
                                      (down[1] - down[0]) / high };
                         };
                         GfxFont::AddQuad(style.m_pPage->m_pTexture,
                                          getRect(quad.m_x, quad.m_y, xScale, yScale),
                                          getRect(quad.m_u, quad.m_v, 1, 1), quad.m_colour);
                     });
}
