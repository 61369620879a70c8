#pragma once

#include "SampleData/Formats/PackWriter.h"
#include "SampleData/Formats/Picture.h"

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

// Fonts, the pictures of buttons and the texts of a language:
//
//     AddFont(pack, "menu", RasteriseFont("Times New Roman", 24));
//     AddStringTable(pack, "english", { { "QUIT", L"Quit" }, { "BACK", L"Escape: back", L"B: back" } });
//     screen.Text({ 0, 0 }, "QUIT", GetFontName("menu", 24));
//
// Sizes are pixels.

struct GlyphData
{
    int m_advance;
    int m_width = 0; // at most 127, as the height
    int m_height = 0;
    int m_left = 0;                            // from its origin on the baseline
    int m_top = 0;                             // upwards
    std::vector<std::uint8_t> m_coverage = {}; // row after row
};

struct FontData
{
    int m_size;
    int m_baseline;
    int m_lineHeight;
    std::map<wchar_t, GlyphData> m_glyphs = {};
    std::map<std::pair<wchar_t, wchar_t>, int> m_kerning = {};
    int m_pageSize = 512;
};

// Latin-1, and the usual dashes, quotation marks and arrows.
std::wstring GetWesternCharacters();
// Smoothly, from an installed font; Windows takes a similar one for a face that it lacks.
FontData RasteriseFont(const std::string& face, int size, bool bold = false,
                       const std::wstring& characters = GetWesternCharacters());

// What a text asks for. Any size will do: the game scales the family's next larger font.
std::string GetFontName(const std::string& family, int size);
DataBlock& AddFont(PackWriter& pack, const std::string& family, const FontData& font);

struct ButtonImageData
{
    wchar_t m_code; // 0x2800 to 0x28FF
    int m_fontSize; // the largest that it serves
    Picture m_picture;
};
DataBlock& AddButtonImages(PackWriter& pack, const std::string& name, std::vector<ButtonImageData> images);

struct StringData
{
    std::string m_id;
    std::wstring m_text;
    std::wstring m_padText = {}; // empty: the same
};
// Throws std::invalid_argument when two ids have the same hash.
DataBlock& AddStringTable(PackWriter& pack, const std::string& name, const std::vector<StringData>& strings);
