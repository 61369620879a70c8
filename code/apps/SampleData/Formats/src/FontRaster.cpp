// Glyphs out of the fonts that Windows has.
#include "Base/Windows.h"
#include "SampleData/Formats/FontData.h"

#include <optional>

namespace
{
class SelectedFont
{
public:
    // The negative height asks GDI for the size of the characters themselves, without the internal
    // leading of the cell.
    SelectedFont(const std::string& face, int size, bool bold)
        : m_context(CreateCompatibleDC(nullptr)),
          m_font(CreateFontA(-size, 0, 0, 0, bold ? FW_BOLD : FW_NORMAL, FALSE, FALSE, FALSE, DEFAULT_CHARSET,
                             OUT_TT_ONLY_PRECIS, CLIP_DEFAULT_PRECIS, ANTIALIASED_QUALITY,
                             VARIABLE_PITCH | FF_ROMAN, face.c_str()))
    {
        // The glyph and metrics calls take their font from the context, so it has to be selected
        // first.
        SelectObject(m_context, m_font);
    }
    ~SelectedFont()
    {
        // The context goes first, because a font must not be deleted while it is selected into
        // one.
        DeleteDC(m_context);
        DeleteObject(m_font);
    }
    // A copy would delete both handles a second time.
    SelectedFont(const SelectedFont&) = delete;

    operator HDC() const { return m_context; }

private:
    HDC m_context;
    HFONT m_font;
};

// Gives nothing for a character that the font does not have, and just the advance for one without
// pixels.
std::optional<GlyphData> RasteriseGlyph(HDC font, wchar_t code)
{
    // FIXED holds the fraction before the whole part, so this is the identity matrix.
    constexpr MAT2 Unchanged = { { 0, 1 }, {}, {}, { 0, 1 } };
    constexpr UINT Format = GGO_GRAY8_BITMAP | GGO_UNHINTED;
    // GGO_GRAY8_BITMAP gives 65 levels, from 0 to 64.
    constexpr int FullCoverage = 64;

    WORD index;
    GLYPHMETRICS metrics;
    // Without a buffer the call returns the number of bytes needed.
    const DWORD size = GetGlyphOutlineW(font, code, Format, &metrics, 0, nullptr, &Unchanged);
    // GDI can outline a substitute for an absent character, so the glyph index decides; 0xFFFF
    // marks an absent one.
    if (size == GDI_ERROR || GetGlyphIndicesW(font, &code, 1, &index, GGI_MARK_NONEXISTING_GLYPHS) != 1 ||
        index == 0xFFFF)
        return std::nullopt;
    if (size == 0)
        return GlyphData{ metrics.gmCellIncX };

    std::vector<std::uint8_t> rows(size);
    GetGlyphOutlineW(font, code, Format, &metrics, size, rows.data(), &Unchanged);
    GlyphData glyph = { metrics.gmCellIncX, static_cast<int>(metrics.gmBlackBoxX),
                        static_cast<int>(metrics.gmBlackBoxY), static_cast<int>(metrics.gmptGlyphOrigin.x),
                        static_cast<int>(metrics.gmptGlyphOrigin.y) };
    // GDI pads rows to four bytes: a width of 13 has a pitch of 16. The copy below drops the
    // padding and scales 64 to 255 and 32 to 127.
    const int pitch = (glyph.m_width + 3) & ~3;
    for (int y = 0; y < glyph.m_height; ++y)
        for (int x = 0; x < glyph.m_width; ++x)
            glyph.m_coverage.push_back(static_cast<std::uint8_t>(rows[y * pitch + x] * 255 / FullCoverage));
    return glyph;
}
}

std::wstring GetWesternCharacters()
{
    std::wstring characters = L"\u2013\u2014\u2018\u2019\u201C\u201D\u2022\u2026\u2190\u2191\u2192\u2193";
    // Leaves out the control characters 0x7F to 0x9F.
    for (wchar_t c = L' '; c <= 0xFF; ++c)
        if (c < 0x7F || c >= 0xA0)
            characters += c;
    return characters;
}

FontData RasteriseFont(const std::string& face, int size, bool bold, const std::wstring& characters)
{
    const SelectedFont font(face, size, bold);
    TEXTMETRICW metrics = {};
    GetTextMetricsW(font, &metrics);
    FontData data = { size, static_cast<int>(metrics.tmAscent),
                      static_cast<int>(metrics.tmHeight + metrics.tmExternalLeading) };
    for (const wchar_t code : characters)
        if (std::optional<GlyphData> glyph = RasteriseGlyph(font, code))
            data.m_glyphs[code] = std::move(*glyph);

    // The first call counts the pairs, the second fetches them.
    std::vector<KERNINGPAIR> pairs(GetKerningPairsW(font, 0, nullptr));
    if (!pairs.empty())
        GetKerningPairsW(font, static_cast<DWORD>(pairs.size()), pairs.data());
    // Keeps pairs that move something and whose characters both have a glyph in data.
    for (const KERNINGPAIR& pair : pairs)
        if (pair.iKernAmount != 0 && data.m_glyphs.contains(pair.wFirst) &&
            data.m_glyphs.contains(pair.wSecond))
            data.m_kerning[{ pair.wFirst, pair.wSecond }] = pair.iKernAmount;
    return data;
}
