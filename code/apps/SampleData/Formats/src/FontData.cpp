/*
 * Turns glyph bitmaps, button pictures and texts into resources of a pack. A font's glyphs are
 * first packed onto square pages. Then the font record, its pages, kerning pairs and glyphs go
 * into one block, and the pages follow as textures referred to by name. Button pictures become
 * linked lists grouped by code, and strings become a table sorted by the hash of their ids.
 * Records are added first and joined through their places afterwards, because a pointer needs both
 * ends to exist.
 */
#include "SampleData/Formats/FontData.h"

#include "Base/Names.h"
#include "ceFrontEnd/BmpFont.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

namespace
{
constexpr int GlyphGap = 4; // the smaller levels of a page must not mix its glyphs

// Fills pages row after row.
class GlyphPacker
{
public:
    // One blank page exists from the start, so the last page can always be written to and a font
    // without glyphs still gets a page.
    explicit GlyphPacker(int pageSize) : m_size(pageSize) { m_pages.emplace_back(m_size * m_size); }

    // Onto the last page; returns its upper left corner there.
    std::pair<int, int> Add(const GlyphData& glyph)
    {
        // The gap to the right must fit too: on a page of 256, a glyph 20 wide fits at x = 232 but
        // starts a new row at 233. The width is not tested again after that, so a glyph has to fit
        // between the gaps of an empty row.
        if (m_x + glyph.m_width + GlyphGap > m_size)
            StartRow(m_rowEnd);
        // Tested after the row change, since that may have moved m_y down.
        if (m_y + glyph.m_height + GlyphGap > m_size)
        {
            // Earlier pages are not taken up again, even if they have room left.
            m_pages.emplace_back(m_size * m_size);
            StartRow(GlyphGap);
        }
        for (int row = 0; row < glyph.m_height; ++row)
            std::copy_n(glyph.m_coverage.begin() + row * glyph.m_width, glyph.m_width,
                        m_pages.back().begin() + (m_y + row) * m_size + m_x);
        // The tallest glyph so far decides where the next row begins.
        m_rowEnd = std::max(m_rowEnd, m_y + glyph.m_height + GlyphGap);
        // Returns the old m_x and moves it on. A glyph without pixels, such as a space, still
        // takes up one gap.
        return { std::exchange(m_x, m_x + glyph.m_width + GlyphGap), m_y };
    }

    std::size_t GetPageCount() const { return m_pages.size(); }

    Picture GetPage(std::size_t page) const
    {
        // Coverage goes into the top byte over constant white: 0x80 gives 0x80FFFFFF.
        return Picture(m_size, m_size,
                       [&](int x, int y)
                       { return std::uint32_t(m_pages[page][y * m_size + x]) << 24 | 0xFFFFFF; });
    }

private:
    void StartRow(int y)
    {
        m_x = GlyphGap;
        m_y = m_rowEnd = y;
    }

    int m_size;
    std::vector<std::vector<std::uint8_t>> m_pages;
    int m_x = GlyphGap;
    int m_y = GlyphGap;
    int m_rowEnd = GlyphGap;
};

void FillPage(PackWriter& pack, DataBlock& data, BmpFontPage& page, const std::string& name,
              const Picture& picture)
{
    AddScreenTexture(pack, name, picture);
    page.m_width = picture.GetWidth();
    page.m_height = picture.GetHeight();
    data.Refer(page.m_pTexture, GameDB::GetPrefix(RESTYPE_TEXTURE) + name);
}

// Family "Body" and size 24 give "Body.fnt_24_plain". AddFont stores under this name and
// GetFontName refers to it, so both must build it here.
std::string GetResourceName(const std::string& family, int size)
{
    return family + ".fnt_" + std::to_string(size) + "_plain";
}

// The game takes the picture from the second column on.
Picture PutOnPage(const Picture& picture)
{
    const int width = picture.GetWidth();
    const int height = picture.GetHeight();
    // Leaves at least one blank column on both sides and one blank row below, then rounds up to
    // powers of two. A picture of 30 by 32 gets a page of 32 by 64.
    return Picture(std::bit_ceil(width + 2u), std::bit_ceil(height + 1u),
                   [&](int x, int y) {
                       return x >= 1 && x <= width && y < height ? picture.GetTexels()[y * width + x - 1] : 0;
                   });
}

Place<wchar_t> AddWideText(DataBlock& data, const std::wstring& text)
{
    // The extra character is the terminating null.
    return data.AddCopy(std::span(text.c_str(), text.size() + 1));
}
}

std::string GetFontName(const std::string& family, int size)
{
    return GameDB::GetPrefix(RESTYPE_BMPFONT) + GetResourceName(family, size);
}

DataBlock& AddFont(PackWriter& pack, const std::string& family, const FontData& font)
{
    GlyphPacker packer(font.m_pageSize);
    std::vector<BmpFontGlyph> glyphs;
    std::vector<std::size_t> pagesOfGlyphs;
    for (const auto& [code, glyph] : font.m_glyphs)
    {
        const auto [x, y] = packer.Add(glyph);
        // The stored point is the glyph's origin on the baseline, not its corner. A glyph at (40,
        // 4) with left 2 and top 15 gets (38, 19). Sizes and bearings have to fit into signed
        // bytes.
        glyphs.push_back({ code, std::int16_t(x - glyph.m_left), nullptr, std::int16_t(y + glyph.m_top),
                           std::int16_t(glyph.m_advance), std::int8_t(glyph.m_width),
                           std::int8_t(glyph.m_height), std::int8_t(glyph.m_left),
                           std::int8_t(glyph.m_top) });
        // Read after Add, which may have opened a new page for this glyph. The index is kept
        // because the page records have no place yet.
        pagesOfGlyphs.push_back(packer.GetPageCount() - 1);
    }
    std::vector<BmpFontKerning> pairs;
    // The first character goes into the upper half of the key: 0x41 and 0x56 give 0x00410056.
    for (const auto& [pair, amount] : font.m_kerning)
        pairs.push_back(
            { std::int32_t(std::uint32_t(pair.first) << 16 | pair.second), std::int16_t(amount), 0 });
    std::ranges::sort(pairs, {}, &BmpFontKerning::m_pair);

    const std::string name = GetResourceName(family, font.m_size);
    DataBlock& data = pack.Add(RESTYPE_BMPFONT, name);
    const Place<BmpFont> head = data.Add<BmpFont>();
    const Place<BmpFontPage> firstPage = data.Add<BmpFontPage>(packer.GetPageCount());
    const Place<BmpFontKerning> firstPair = data.AddCopy(pairs);
    const Place<BmpFontGlyph> firstGlyph = data.AddCopy(glyphs);

    // The reference is taken once the last record has been added to the block.
    BmpFont& record = data[head];
    (family + ".fnt_plain").copy(record.m_name, sizeof record.m_name - 1);
    record.m_size = static_cast<float>(font.m_size);
    record.m_baseline = static_cast<float>(font.m_baseline);
    record.m_lineHeight = static_cast<float>(font.m_lineHeight);
    record.m_pageCount = static_cast<std::uint32_t>(packer.GetPageCount());
    record.m_kerningCount = static_cast<std::uint32_t>(pairs.size());
    record.m_glyphCount = static_cast<std::uint32_t>(glyphs.size());
    data.Point(record.m_pPages, firstPage);
    data.Point(record.m_pKerning, firstPair);
    data.Point(record.m_pGlyphs, firstGlyph);
    // The glyphs were copied with a null page and get their links now that the page records have
    // places.
    for (std::size_t i = 0; i < glyphs.size(); ++i)
        data.Point(data[firstGlyph + i].m_pPage, firstPage + pagesOfGlyphs[i]);
    for (std::size_t i = 0; i < packer.GetPageCount(); ++i)
        FillPage(pack, data, data[firstPage + i], name + "/" + std::to_string(i), packer.GetPage(i));
    return data;
}

DataBlock& AddButtonImages(PackWriter& pack, const std::string& name, std::vector<ButtonImageData> images)
{
    // Brings pictures of one code together, which the comparison with the previous picture below
    // depends on, and orders them by font size within the code.
    std::ranges::sort(images, {},
                      [](const ButtonImageData& image) { return std::pair(image.m_code, image.m_fontSize); });
    DataBlock& data = pack.Add(RESTYPE_PLATIMGBUT, name);
    // Added before the loop, so an empty list still gives a block with one set.
    Place<BmpButtonImageSet> set = data.Add<BmpButtonImageSet>();
    Place<BmpButtonImage> previous;
    for (std::size_t i = 0; i < images.size(); ++i)
    {
        const ButtonImageData& image = images[i];
        const bool startsSet = i == 0 || image.m_code != images[i - 1].m_code;
        if (startsSet && i > 0)
        {
            // The new set takes over as the current one and the former set is linked to it.
            const Place<BmpButtonImageSet> former = std::exchange(set, data.Add<BmpButtonImageSet>());
            data.Point(data[former].m_pNext, set);
        }
        const Place<BmpButtonImage> place = data.Add<BmpButtonImage>();
        // Codes 1, 1, 2 give a first set with two linked pictures and a second set with one.
        data.Point(startsSet ? data[set].m_pImages : data[previous].m_pNext, place);
        previous = place;

        data[set].m_code = image.m_code;
        data[place].m_fontSize = image.m_fontSize;
        data[place].m_width = image.m_picture.GetWidth();
        data[place].m_height = image.m_picture.GetHeight();
        // The number in the texture name is the position after sorting. The page gets the padded
        // size, while the fields above keep that of the picture.
        FillPage(pack, data, data[place].m_page, name + "/" + std::to_string(i), PutOnPage(image.m_picture));
    }
    return data;
}

DataBlock& AddStringTable(PackWriter& pack, const std::string& name, const std::vector<StringData>& strings)
{
    // Orders the entries by the signed value of the hash.
    std::map<std::int32_t, const StringData*> sorted;
    // Two different ids with the same hash are refused as well, since an entry stores nothing but
    // the hash. This happens before the pack is touched.
    for (const StringData& string : strings)
        if (const auto [other, isNew] = sorted.try_emplace(NameHash(string.m_id.c_str()), &string); !isNew)
            throw std::invalid_argument("The string ids " + other->second->m_id + " and " + string.m_id +
                                        " are the same");

    DataBlock& data = pack.Add(RESTYPE_HAL9000, name);
    const Place<BmpStringTable> table = data.Add<BmpStringTable>();
    Place<BmpFontStringEntry> entry = data.Add<BmpFontStringEntry>(sorted.size());
    data[table].m_count = static_cast<std::uint32_t>(sorted.size());
    data.Point(data[table].m_pEntries, entry);
    for (const auto& [id, string] : sorted)
    {
        const Place<wchar_t> text = AddWideText(data, string->m_text);
        // Without a text for the pad, both pointers share the keyboard text.
        const Place<wchar_t> padText =
            string->m_padText.empty() ? text : AddWideText(data, string->m_padText);
        data[entry].m_id = id;
        data.Point(data[entry].m_pKeyboardText, text);
        data.Point(data[entry].m_pPadText, padText);
        entry = entry + 1;
    }
    return data;
}
