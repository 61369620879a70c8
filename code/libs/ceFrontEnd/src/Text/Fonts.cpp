// Fonts and the pictures of buttons: their loading, and the search for a font and a glyph.
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"
#include "ceFrontEnd/src/CeStoredBlock.h"
#include "gfx/GfxTexture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <d3d9.h>

namespace
{
// Checks and registers loaded fonts and button pictures, and finds a font for a name and size and
// a glyph for a character. A load relocates its stored block in place and creates the textures
// before it registers the record, so a search meets just what passed the checks. An unload takes
// the record out under the database's lock first and releases the textures after that. FindFont
// compares the registered fonts by a cost in pixels. FindGlyph reads the font's own glyphs, or
// builds one from the current button pictures in a single shared record.
constexpr float MaxFontPixels = 10000; // a larger measure is damage
// FindCheapestFont starts from this bound, so a cost of 200 or more means that the font is
// refused.
constexpr float MaxFontCost = 200;
constexpr float SmallerFontCost = 2;
constexpr float OtherFamilyCost = 6;

// The set that was loaded last, or the last one still registered after an unload; null when there
// is none.
const BmpButtonImageSet* s_pButtonImages;
// Overwritten for each button that is found, so a pointer to it holds only until the next such
// search.
BmpFontGlyph s_buttonGlyph;

void CreateTexture(BmpFontPage& page)
{
    // Pages may share a texture; the test of m_pOs keeps the second page from creating it again.
    if (page.m_pTexture && !page.m_pTexture->m_pOs)
        page.m_pTexture->CreateFromMemory();
}

void ReleaseTexture(BmpFontPage& page)
{
    GfxTexture* const texture = std::exchange(page.m_pTexture, nullptr);
    // Clearing m_pOs before the release lets pages that share a texture release it once.
    if (texture && texture->m_pOs)
        std::exchange(texture->m_pOs, nullptr)->Release();
}

// These records have no room for their handle.
void Register(GDBResType type, const char* name, void* data)
{
    // The database refers to this handle until Unregister removes and frees it, from the same
    // heap.
    GDBHandle* const handle =
        static_cast<GDBHandle*>(MemMgr::AllocChecked(sizeof(GDBHandle), "BmpFontMgr:Handle", HEAP_MAIN));
    GameDB::Add(handle, type, name, data);
}

// False for one that its load has refused. The caller holds the database's lock.
bool Unregister(GDBResType type, const void* data)
{
    GDBHandle* const handle = FindHandleOf(type, data);
    if (!handle)
        return false;
    GameDB::Remove(handle);
    MemMgr::Free(handle, HEAP_MAIN);
    CeFrontEndRender::Reset(); // texts that wait to be drawn may use its textures
    return true;
}

bool Relocate(CeStoredBlock& block, BmpFont* font)
{
    // The order matters: the font is claimed before its fields are read, and the three arrays
    // before the loops below walk them.
    if (!block.Claim(font) || !block.Claim(block.Follow(font->m_pPages), font->m_pageCount) ||
        !block.Claim(block.Follow(font->m_pKerning), font->m_kerningCount) ||
        !block.Claim(block.Follow(font->m_pGlyphs), font->m_glyphCount))
        return false;
    for (BmpFontPage& page : std::span(font->m_pPages.Get(), font->m_pageCount))
        block.CheckReference(page.m_pTexture, RESTYPE_TEXTURE);
    for (BmpFontGlyph& glyph : std::span(font->m_pGlyphs.Get(), font->m_glyphCount))
        block.Resolve(glyph.m_pPage);
    // The comparison is also false for a NaN, so such a measure is refused too.
    for (const float pixels : { font->m_size, font->m_baseline, font->m_lineHeight })
        block.Require(std::fabs(pixels) <= MaxFontPixels);
    return block.IsSound();
}

bool Relocate(CeStoredBlock& block, BmpButtonImageSet* first)
{
    for (BmpButtonImageSet* set = first; set && block.Claim(set); set = block.Follow(set->m_pNext))
        block.ResolveList(set->m_pImages, [](CeStoredBlock& own, BmpButtonImage& image)
                          { own.CheckReference(image.m_page.m_pTexture, RESTYPE_TEXTURE); });
    return block.IsSound();
}

// "BMPFONT:fonts/menu.fnt_14_plain" is of the family "menu.fnt_plain".
void GetFamily(std::string_view name, std::span<char> out)
{
    // Without a colon find gives npos, and npos + 1 is 0, so nothing is cut; the slash below works
    // the same way.
    name.remove_prefix(name.find(':') + 1);
    name.remove_prefix(name.substr(0, name.find('.')).rfind('/') + 1);
    // The search starts at the dot, so an underscore in the file's own name, as in
    // "main_menu.fnt_14_plain", stays in the head.
    const std::size_t underscore = name.find('_', name.find('.'));
    const std::string_view head = name.substr(0, underscore == name.npos ? name.npos : underscore + 1);
    std::string_view tail = name.substr(head.size());
    // Here "14_plain" becomes "_plain", and the next line makes that "plain". A tail of digits
    // alone becomes empty, so "menu.fnt_14" gives "menu.fnt_".
    tail.remove_prefix(std::min(tail.find_first_not_of("0123456789"), tail.size()));
    tail.remove_prefix(tail.starts_with('_') ? 1 : 0);
    snprintf(out.data(), out.size(), "%.*s%.*s", int(head.size()), head.data(), int(tail.size()),
             tail.data());
}

template<class GetCost>
const BmpFont* FindCheapestFont(GetCost getCost)
{
    const BmpFont* best = nullptr;
    float least = MaxFontCost;
    ForEachResource<BmpFont>(RESTYPE_BMPFONT,
                             [&](const BmpFont& font)
                             {
                                 const float cost = getCost(font);
                                 // Fonts marked '-' are passed over. On equal costs the font
                                 // visited first stays.
                                 if (font.m_mark == '-' || cost >= least)
                                     return;
                                 least = cost;
                                 best = &font;
                             });
    return best;
}

const BmpFontGlyph* FindOwnGlyph(const BmpFont& font, wchar_t code)
{
    const std::span glyphs(font.m_pGlyphs.Get(), font.m_glyphCount);
    // The binary search needs the glyphs in ascending order of m_code.
    const auto found = std::ranges::lower_bound(glyphs, code, {}, &BmpFontGlyph::m_code);
    return found != glyphs.end() && found->m_code == code ? &*found : nullptr;
}

BmpButtonImage* FindButtonImage(wchar_t code, float fontSize)
{
    // Takes the first picture in list order whose size reaches the font's, with the fraction cut
    // off: 14.8 accepts a picture for 14. If that one has no texture the answer is null, and
    // FindGlyph falls back to the font's own glyph.
    for (const BmpButtonImageSet& set : CeList(Ptr32(s_pButtonImages)))
        if (set.m_code == code)
            for (BmpButtonImage& image : CeList(set.m_pImages))
                if (image.m_fontSize >= static_cast<std::uint32_t>(fontSize))
                    return image.m_page.m_pTexture ? &image : nullptr;
    return nullptr;
}

// Its middle is at the height of that of the font's O, or of the line.
const BmpFontGlyph* MakeButtonGlyph(const BmpFont& font, wchar_t code, BmpButtonImage& image)
{
    const BmpFontGlyph* const letter = FindOwnGlyph(font, L'O');
    // Twice the middle, measured downwards from the baseline, so that halves survive in whole
    // numbers. An O of height 10 and offset 10 gives -10; a picture 16 high then gets top = -((-10
    // - 16) >> 1) = 13. It reaches from 13 above the baseline to 3 below, and its middle is 5
    // above, as the O's is.
    const int twiceMiddle = letter ? letter->m_height - 2 * letter->m_yOffset
                                   : static_cast<int>(font.m_lineHeight - 2 * font.m_baseline);
    const auto width = static_cast<std::int8_t>(image.m_width);
    const auto height = static_cast<std::int8_t>(image.m_height);
    const auto top = static_cast<std::int8_t>(-((twiceMiddle - height) >> 1));
    // The advance of width + 2 and the offset of 1 leave a pixel free on both sides.
    s_buttonGlyph = {
        code, 0, &image.m_page, top, static_cast<std::int16_t>(width + 2), width, height, 1, top
    };
    return &s_buttonGlyph;
}
}

int BmpFont::GetKerning(wchar_t first, wchar_t second) const
{
    // The first character fills the upper 16 bits: 'A' and 'V' give 0x00410056. The key is signed,
    // so pairs whose first code is 0x8000 or more must be sorted before the others.
    const auto pair = static_cast<std::int32_t>(static_cast<std::uint32_t>(first) << 16 | second);
    const std::span pairs(m_pKerning.Get(), m_kerningCount);
    const auto found = std::ranges::lower_bound(pairs, pair, {}, &BmpFontKerning::m_pair);
    return found != pairs.end() && found->m_pair == pair ? found->m_amount : 0;
}

const BmpFont* BmpFontMgr::FindFont(float scale, const char* fullName, float size)
{
    // Held over the lookup and both searches, so that all of them see the same fonts.
    const GameDBLock lock;
    GDBHandle handle;
    GDBResType type = RESTYPE_NONE;
    GameDB::Find(fullName, &handle);
    const auto* const named = static_cast<const BmpFont*>(GameDB::GetData(&handle, &type));
    // At another scale the named font lends just its family, and the size is searched for anew.
    if (type == RESTYPE_BMPFONT && scale == 1)
        return named;
    char family[sizeof named->m_name];
    if (type == RESTYPE_BMPFONT)
        snprintf(family, sizeof family, "%.*s", int(sizeof family - 1), named->m_name);
    else
        GetFamily(fullName, family);

    const float wanted = scale * size;
    const auto isOfFamily = [&](const BmpFont& font)
    { return _strnicmp(font.m_name, family, strlen(family)) == 0; };
    // The least surplus wins: at scale 1.5 and size 14, 21 is wanted, and of 18, 24 and 36 the
    // costs are 200, 3 and 15, so 24 is taken.
    const auto getSurplus = [&](const BmpFont& font)
    { return isOfFamily(font) && font.m_size >= wanted ? font.m_size - wanted : MaxFontCost; };
    const auto getDistance = [&](const BmpFont& font)
    {
        // Used when the family has nothing large enough. For size 20 at scale 1, a 16 of the
        // family costs 4 + 2 = 6 and a 21 of another family 1 + 6 = 7, so the family's smaller
        // font wins.
        return std::fabs(wanted - font.m_size) + (size > font.m_size ? SmallerFontCost : 0) +
               (isOfFamily(font) ? 0 : OtherFamilyCost);
    };
    const BmpFont* const largeEnough = FindCheapestFont(getSurplus);
    return largeEnough ? largeEnough : FindCheapestFont(getDistance);
}

const BmpFontGlyph* BmpFontMgr::FindGlyph(const BmpFont& font, wchar_t code, std::uint32_t* colour)
{
    using Set = BmpButtonImageSet;
    if (code < Set::FirstCode || code > Set::LastCode)
        return FindOwnGlyph(font, code);

    // Windows can swap the mouse buttons; the picture follows the button that the player really
    // presses.
    if ((code == Set::LeftMouseButton || code == Set::RightMouseButton) && GetSystemMetrics(SM_SWAPBUTTON))
        code = code == Set::LeftMouseButton ? Set::RightMouseButton : Set::LeftMouseButton;
    constexpr std::uint32_t ShadowRed = 20; // a text's dark shadow stays dark
    // Red alone is tested: 0xFFFFFFFF becomes 0xFF7F7F7F, while 0xFF000000 stays. Callers that
    // just measure pass no colour.
    if (colour && (*colour >> 16 & 0xFF) > ShadowRed)
        *colour = (*colour & 0xFF000000) | 0x7F7F7F;
    BmpButtonImage* const image = FindButtonImage(code, font.m_size);
    return image ? MakeButtonGlyph(font, code, *image) : FindOwnGlyph(font, code);
}

void BmpFontMgr::OnFontLoad(GDBResType type, const char* name, void* data, int)
{
    BmpFont* const font = static_cast<BmpFont*>(data);
    // A refused font gets neither textures nor a handle, and the missing handle is how
    // OnFontUnload knows to leave it alone.
    if (CeStoredBlock block(name, data); !Relocate(block, font))
        return;
    std::for_each_n(font->m_pPages.Get(), font->m_pageCount, CreateTexture);
    Register(type, name, font);
}

void BmpFontMgr::OnFontUnload(GDBResType type, const char*, void* data, int)
{
    BmpFont* const font = static_cast<BmpFont*>(data);
    {
        const GameDBLock lock;
        if (!Unregister(type, font))
            return;
        CeFrontEndMgr::ClearTextFonts(); // texts of other packages may have chosen it
    }
    // The font can no longer be found here, so its textures can go without the lock.
    std::for_each_n(font->m_pPages.Get(), font->m_pageCount, ReleaseTexture);
}

void BmpFontMgr::OnButtonImagesLoad(GDBResType type, const char* name, void* data, int)
{
    const Ptr32 first = static_cast<BmpButtonImageSet*>(data);
    if (CeStoredBlock block(name, data); !Relocate(block, first))
        return;
    for (BmpButtonImageSet& set : CeList(first))
        for (BmpButtonImage& image : CeList(set.m_pImages))
        {
            CreateTexture(image.m_page);
            if (const GfxTexture* const texture = image.m_page.m_pTexture)
            {
                // ForEachGlyphQuad divides by the page's size to get texture coordinates, so the
                // page must have the size of its texture.
                image.m_page.m_width = texture->m_width;
                image.m_page.m_height = texture->m_height;
            }
        }
    // One lock covers both steps, so no holder of it sees the new pictures without their
    // registration.
    const GameDBLock lock;
    s_pButtonImages = first;
    Register(type, name, data);
}

void BmpFontMgr::OnButtonImagesUnload(GDBResType type, const char*, void* data, int)
{
    {
        const GameDBLock lock;
        if (!Unregister(type, data))
            return;
        // Asked after Unregister, so the set that is going away cannot be chosen again.
        const GDBEntry* const remaining = GameDB::GetEntries(type).GetLast();
        s_pButtonImages = remaining ? static_cast<BmpButtonImageSet*>(remaining->m_pData) : nullptr;
    }
    for (BmpButtonImageSet& set : CeList(Ptr32(static_cast<BmpButtonImageSet*>(data))))
        for (BmpButtonImage& image : CeList(set.m_pImages))
            ReleaseTexture(image.m_page);
}
