#pragma once

#include "GameDB/GameDB.h"
#include "ceFrontEnd/BmpFont.h"

#include <cstdint>
#include <span>
#include <string_view>

struct CeRenderItem;
struct CeText;

// A word in brackets that texts contain and that stands for another text.
struct BmpFontToken
{
    const wchar_t* m_pText; // from a string table, or null
    const char* m_pLiteral; // used without a text; its owner keeps it
};

// How one text is laid out. Distances are pixels of the font, y downwards.
struct TextStyle
{
    const BmpFont* m_pFont;
    int m_x = 0;
    int m_y = 0;
    std::uint32_t m_colour = 0xFFFFFFFF; // ARGB
    float m_pixelsPerUnit = 1;           // of the space that it is drawn in
    float m_width = 0;                   // to wrap at, or to squeeze into; 0: any
    bool m_wraps = false;
    TextAlignment m_horizontal = TEXT_FROM_START;
    TextAlignment m_vertical = TEXT_FROM_START;
    int m_letterSpacing = 0;
    int m_lineSpacing = 0;

    // Set by the layout: the page whose glyphs are drawn now, and the extents in units.
    const BmpFontPage* m_pPage = nullptr;
    float m_left = 0;
    float m_right = 0;
    float m_upper = 0;
    float m_lower = 0;
};

// The first and the last of the pages above a threshold that a text has glyphs on.
struct TextPageBounds
{
    const BmpFontPage* m_pThreshold = nullptr;
    const BmpFontPage* m_pLowest = nullptr;
    const BmpFontPage* m_pHighest = nullptr;
};

struct TextLine
{
    std::wstring_view m_text;
    int m_width;
    int m_visibleGlyphs;
};

// The fonts and the texts of the current language. Main thread only, but for the load callbacks and GetText.
class BmpFontMgr
{
public:
    static constexpr int MaxTextLength = 2047;
    static constexpr int MaxLines = 20;

    static void Init();
    static void Shutdown();

    // The text for keyboard and mouse or for a pad, whichever is in use. Null for an unknown id.
    static const wchar_t* GetText(std::uint32_t id);
    static const wchar_t* GetTextByName(const char* idName, std::uint32_t id);

    // A token's hash is that of its name with the brackets.
    static BmpFontToken* FindToken(std::uint32_t hash);
    static BmpFontToken* FindOrAddToken(std::uint32_t hash);
    // A text that is no known string id stands for itself: the caller keeps it then.
    static void SetToken(const char* tokenName, const char* text, bool useStringTable);
    // Terminated, and valid until the next expansion or layout. Unknown tokens stay as they are.
    static std::wstring_view ExpandTokens(std::wstring_view text);

    // The font of that resource name's family that best serves its size times the scale; null for none.
    static const BmpFont* FindFont(float scale, const char* fullName, float size);
    // Null for none. The picture of a button is valid until the next one, and takes the tint from the colour.
    static const BmpFontGlyph* FindGlyph(const BmpFont& font, wchar_t code, std::uint32_t* colour = nullptr);

    // Draws the glyphs of the first page above the threshold, null at first. Returns the next threshold, or
    // null when the text is complete.
    static const BmpFontPage* LayoutText(TextStyle* style, std::wstring_view text,
                                         const BmpFontPage* threshold);
    // These two take tokens as plain text. The lines are valid until the next wrap.
    static TextLine MeasureLine(const BmpFont& font, std::wstring_view text, int letterSpacing,
                                TextPageBounds* pages);
    static std::span<const TextLine> WrapLines(const BmpFont& font, std::wstring_view text, int maxWidth,
                                               int letterSpacing, TextPageBounds* pages);
    // Into the item, and copies of it for further pages. The alpha runs to 255.
    static void DrawTextObject(CeRenderItem* item, CeText* text, float alpha);

    // Takes the lines of a layout. The scales are pixels of the font for each unit.
    using GlyphEmitter = void (*)(std::wstring_view line, float x, float y, float xScale, float yScale,
                                  const TextStyle& style);
    static GlyphEmitter SetGlyphEmitter(GlyphEmitter emitter); // returns the former one
    // The default one: over everything else, with the screen's pixels as units.
    static void EmitGlyphsToFontRing(std::wstring_view line, float x, float y, float xScale, float yScale,
                                     const TextStyle& style);

    // What is damaged is logged, and never found.
    static void OnFontLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnFontUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnButtonImagesLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnButtonImagesUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnStringTableLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnStringTableUnload(GDBResType type, const char* name, void* data, int heap);
};
