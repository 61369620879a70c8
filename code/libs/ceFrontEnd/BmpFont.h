#pragma once

#include "Base/Ptr32.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

// Fonts, button pictures and string tables as they lie in packs. In the file their pointers are distances
// from the field itself; the pack's load fills those of textures. Sizes are pixels.

struct GfxTexture;

// Which side of a text lies at its place.
enum TextAlignment : std::int8_t
{
    TEXT_CENTRED = 0,
    TEXT_FROM_START = 1, // the left, or the top
    TEXT_TO_END = 2,
};

struct BmpFontPage
{
    std::uint32_t m_width;
    std::uint32_t m_height;
    std::uint32_t m_unused8;
    Ptr32<GfxTexture> m_pTexture;
    std::uint8_t m_unused16[64];
};
static_assert(sizeof(BmpFontPage) == 80);

struct BmpFontGlyph
{
    std::uint16_t m_code;
    std::int16_t m_x; // of its origin on the baseline, in the page
    Ptr32<BmpFontPage> m_pPage;
    std::int16_t m_y;
    std::int16_t m_advance;
    std::int8_t m_width; // 0: nothing is drawn
    std::int8_t m_height;
    std::int8_t m_xOffset; // from the origin to its left edge
    std::int8_t m_yOffset; // and up to its top
};
static_assert(sizeof(BmpFontGlyph) == 16);

struct BmpFontKerning
{
    std::int32_t m_pair; // the first character in the upper half
    std::int16_t m_amount;
    std::uint16_t m_unused;
};
static_assert(sizeof(BmpFontKerning) == 8);

// The "BMPFONT:" resource.
struct BmpFont
{
    char m_name[128]; // the same for all sizes
    char m_mark;      // '-': found only by its resource's name
    std::uint8_t m_unused129[71];
    float m_size;
    std::uint8_t m_unused204[20];
    float m_baseline; // below the top of a line
    float m_lineHeight;
    std::uint8_t m_unused232[32];
    std::uint32_t m_pageCount;
    Ptr32<BmpFontPage> m_pPages;
    std::uint32_t m_kerningCount;
    Ptr32<BmpFontKerning> m_pKerning; // sorted, as the glyphs
    std::uint32_t m_glyphCount;
    Ptr32<BmpFontGlyph> m_pGlyphs;

    int GetKerning(wchar_t first, wchar_t second) const;
};
static_assert(offsetof(BmpFont, m_size) == 200);
static_assert(offsetof(BmpFont, m_baseline) == 224);
static_assert(offsetof(BmpFont, m_pageCount) == 264);
static_assert(sizeof(BmpFont) == 288);

struct BmpButtonImage
{
    std::uint32_t m_fontSize; // the largest that it serves
    std::uint32_t m_width;
    std::uint32_t m_height;
    std::uint32_t m_unused12;
    BmpFontPage m_page;
    Ptr32<BmpButtonImage> m_pNext; // a larger one
};
static_assert(offsetof(BmpButtonImage, m_pNext) == 96);

// The "PLTIMG:" resource is the first of these: pictures of buttons that stand in texts as characters.
struct BmpButtonImageSet
{
    static constexpr wchar_t FirstCode = 0x2800;
    static constexpr wchar_t LastCode = 0x28FF;
    static constexpr wchar_t LeftMouseButton = 0x281C;
    static constexpr wchar_t RightMouseButton = 0x281D;

    std::uint32_t m_code;
    Ptr32<BmpButtonImage> m_pImages;
    Ptr32<BmpButtonImageSet> m_pNext;
};
static_assert(sizeof(BmpButtonImageSet) == 12);

struct BmpFontStringEntry
{
    std::int32_t m_id; // the NameHash of its name
    Ptr32<wchar_t> m_pKeyboardText;
    Ptr32<wchar_t> m_pPadText;
};
static_assert(sizeof(BmpFontStringEntry) == 12);

// The "HAL9000:" resource.
struct BmpStringTable
{
    std::uint32_t m_count;
    Ptr32<BmpFontStringEntry> m_pEntries; // sorted
    GDBHandle m_handle;
};
static_assert(sizeof(BmpStringTable) == 16);
