#pragma once

#include "ceFrontEnd/BmpFontMgr.h"

// Left and right, top and bottom.
struct GlyphQuad
{
    const BmpFontGlyph& m_glyph;
    std::uint32_t m_colour;
    float m_x[2]; // in pixels of the font, as y
    float m_y[2];
    float m_u[2];
    float m_v[2];
};

// Visits those glyphs of a line that lie on the style's page.
template<class Visit>
void ForEachGlyphQuad(std::wstring_view line, float x, float y, const TextStyle& style, Visit visit)
{
    const BmpFont& font = *style.m_pFont;
    const float texelWidth = 1.0f / style.m_pPage->m_width;
    const float texelHeight = 1.0f / style.m_pPage->m_height;
    const int baseline = static_cast<int>(y) + static_cast<int>(font.m_baseline);
    int pen = static_cast<int>(x);
    for (std::size_t i = 0; i < line.size(); ++i)
    {
        std::uint32_t colour = style.m_colour;
        const BmpFontGlyph* const glyph = BmpFontMgr::FindGlyph(font, line[i], &colour);
        if (!glyph)
            continue;
        pen += font.GetKerning(i > 0 ? line[i - 1] : 0, line[i]);
        if (glyph->m_width != 0 && glyph->m_pPage == style.m_pPage)
        {
            // The half pixel puts the middles of texels onto those of pixels.
            const float left = pen + glyph->m_xOffset + 0.5f;
            const float top = baseline - glyph->m_yOffset + 0.5f;
            const float u = (glyph->m_x + glyph->m_xOffset) * texelWidth;
            const float v = (glyph->m_y - glyph->m_yOffset) * texelHeight;
            visit(GlyphQuad{ *glyph,
                             colour,
                             { left, left + glyph->m_width },
                             { top, top + glyph->m_height },
                             { u, u + glyph->m_width * texelWidth },
                             { v, v + glyph->m_height * texelHeight } });
        }
        pen += glyph->m_advance + style.m_letterSpacing;
    }
}
