/*
 * Tests how text is broken into lines, measured, expanded, matched to a font and drawn. Most tests
 * use an artificial font of solid blocks, whose sizes are simple enough to work out each expected
 * edge by hand. Texts on screens are changed through the loaded object or a variable, and the box
 * around the lit pixels is then compared with the sum. Other tests call BmpFontMgr directly, and
 * the last one takes an installed font to cover smooth and proportional letters.
 */
#include "FrontEndDeviceTest.h"
#include "gfx/GfxFont.h"

namespace
{
// Each letter is a block half as wide as the size, with a gap of 2 pixels behind it. 'Z' is on a second page.
FontData MakeBlockFont(int size)
{
    FontData font = { .m_size = size, .m_baseline = size, .m_lineHeight = size + 4, .m_pageSize = 128 };
    // The first value is the advance, 2 more than the width. The height is given again as the rise
    // over the baseline, so tall blocks grow upwards.
    const auto makeBlock = [](int width, int height) {
        return GlyphData{
            width + 2, width, height, 0, height, std::vector<std::uint8_t>(width * height, 255)
        };
    };
    for (const wchar_t c : std::wstring_view(L"-ABO"))
        font.m_glyphs[c] = makeBlock(size / 2, size);
    // Y takes 110 of the 128 pixels across a page, so the 20 of Z do not fit beside it.
    font.m_glyphs[L'Y'] = makeBlock(110, 1);
    font.m_glyphs[L'Z'] = makeBlock(20, 110);
    // Has an advance but no picture, so it leaves nothing to draw.
    font.m_glyphs[L' '] = { size / 2 + 2 };
    // Brings two neighbouring O one pixel closer together.
    font.m_kerning[{ L'O', L'O' }] = -1;
    return font;
}

class TextDeviceTest : public FrontEndDeviceTest
{
protected:
    TextDeviceTest() { AddFont(m_pack, "block", MakeBlockFont(16)); } // letters are 10 pixels apart

    static const BmpFont& GetFont() { return *BmpFontMgr::FindFont(1, Font.c_str(), 16); }

    // Of all that is not black, in pixels of a screen 1280 wide, from its middle and downwards.
    static std::array<int, 4> GetBounds()
    {
        const int width = Gfx::GetBackBufferWidth();
        const int height = Gfx::GetBackBufferHeight();
        const std::vector<std::uint32_t> image = ReadImage();
        // Starts inside out, so an image that is all black gives a left side beyond the right one
        // and fails the comparison.
        int left = width, top = height, right = 0, bottom = 0;
        for (int i = 0; i < width * height; ++i)
            if (image[i] != 0)
            {
                left = std::min(left, i % width);
                right = std::max(right, i % width + 1);
                top = std::min(top, i / width);
                // Rows come in rising order, so the last hit is the lowest and needs no std::max.
                // Right and bottom lie one past the last pixel.
                bottom = i / width + 1;
            }
        // Both axes are scaled by the width, as pixels are taken to be square. The integer
        // division drops fractions, one reason for the tolerance of 2 in ExpectBounds.
        return { (left - width / 2) * 1280 / width, (top - height / 2) * 1280 / width,
                 (right - width / 2) * 1280 / width, (bottom - height / 2) * 1280 / width };
    }

    void ExpectBounds(const std::array<int, 4>& expected, const char* what)
    {
        Look(
            [&]
            {
                const std::array<int, 4> bounds = GetBounds();
                for (int i = 0; i < 4; ++i)
                    EXPECT_NEAR(bounds[i], expected[i], 2) << what << ", side " << i;
            });
    }

    static inline const std::string Font = GetFontName("block", 16);
};
}

TEST_F(TextDeviceTest, WrapsAtSpacesHyphensAndLineFeeds)
{
    Load();
    // The gap behind the last letter does not count: AB AB is 5 * 10 - 2 = 48 wide, so it fits 48
    // but not 47. A line takes at least one letter even if the width is 1. The question mark is
    // not in the font and takes no room, so A?B fits 18. OOOO fits 36 through its kerning: 38 - 3
    // = 35.
    const struct
    {
        std::wstring text;
        int width;
        std::wstring lines;
    } cases[] = {
        { L"AB AB AB", 48, L"AB AB|AB|" },
        { L"AB AB AB", 47, L"AB|AB|AB|" },
        { L"A-B", 20, L"A-|B|" },
        { L"A-BBB", 20, L"A-|BB|B|" },
        { L"AB", 1, L"A|B|" },
        { L"A\n\nB\n", 99, L"A||B|" },
        { L"A?B", 18, L"A?B|" },
        { L"OOOO", 36, L"OOOO|" },
        { L" ", 99, L"" },
    };
    TextPageBounds pages;
    for (const auto& c : cases)
    {
        std::wstring lines;
        for (const TextLine& line : BmpFontMgr::WrapLines(GetFont(), c.text, c.width, 0, &pages))
            lines += std::wstring(line.m_text) + L"|";
        EXPECT_EQ(lines, c.lines) << c.width;
    }
    // 25 letters would need 25 lines, but a text ends after 20.
    EXPECT_EQ(BmpFontMgr::WrapLines(GetFont(), std::wstring(25, L'A'), 1, 0, &pages).size(), 20u);
    // The 3 extra pixels are added twice, between the three characters but not behind the last: 28
    // + 6 = 34.
    EXPECT_EQ(BmpFontMgr::MeasureLine(GetFont(), L"A B", 3, &pages).m_width, 34);
}

TEST_F(TextDeviceTest, IsAlignedSqueezedAndScaledOnTheScreen)
{
    ScreenWriter screen(m_package, "Screen");
    CeText* const written = screen.Text({}, "AAAAA BBBB", Font).operator->(); // 98 pixels
    Load();
    Show(screen);
    CeText& text = *Loaded(written);
    // The line is 20 high and centred from -10 to 10, with the letters in its upper 16 pixels. A
    // unit is 100 pixels, so the measured size is 0.98 by 0.2, the height being negative.
    ExpectBounds({ -49, -10, 49, 6 }, "centred");
    EXPECT_FLOAT_EQ(text.m_measuredWidth, 0.98f);
    EXPECT_FLOAT_EQ(text.m_measuredHeight, -0.2f);
    text.m_horizontal = text.m_vertical = TEXT_FROM_START;
    // Without wrapping, a text wider than its box is squeezed from 98 to 70 pixels across and
    // keeps its height.
    text.m_width = 0.7f;
    ExpectBounds({ 0, 0, 70, 16 }, "squeezed");
    text.m_horizontal = text.m_vertical = TEXT_TO_END;
    // At 70 pixels the text breaks into lines of 48 and 38. Each line takes 20 + 10 pixels, the
    // last one too, so the block starts at -60 and the letters of the second line end at -30 + 16
    // = -14.
    text.m_wraps = 1;
    text.m_lineSpacing = 10;
    ExpectBounds({ -48, -60, 0, -14 }, "wrapped");
    // Scales the finished layout, so the lines break as before: -48 * 2 = -96 and -60 * 3 = -180.
    text.m_size = { 2, 3, 1 };
    ExpectBounds({ -96, -180, 0, -42 }, "scaled");
}

TEST_F(TextDeviceTest, ShowsWhatItsVariableHoldsAlsoFromSeveralPages)
{
    // The last text is the one used with a pad.
    AddStringTable(m_pack, "strings", { { "ID", L"A[KEY]", L"A" } });
    AddButtonImages(m_pack, "buttons",
                    { { 0x2810, 32, Picture(30, 30, [](int, int) { return ~0u; }) },
                      { 0x2810, 20, Picture(24, 24, [](int, int) { return ~0u; }) },
                      { 0x2810, 12, Picture(~0u) },
                      { 0x2800, 99, Picture(~0u) } });
    ScreenWriter writer(m_package, "Screen");
    writer.Text({}, "AB", Font)
        .Align(TEXT_FROM_START, TEXT_FROM_START)
        .From("Text")
        .Colour(ScreenColour(0xFF0000));
    Load();
    Show(writer);
    CeScreen* const screen = FindScreen("Screen");
    ExpectBounds({ 0, 0, 18, 16 }, "its first text");
    SetScreenString(screen, "Text", "ID", true);
    // There is no string called BBB, so the token stands for these letters themselves and the text
    // becomes ABBB, 38 pixels wide.
    BmpFontMgr::SetToken("[KEY]", "BBB", true);
    ExpectBounds({ 0, 0, 38, 16 }, "a string with a token");
    Input::SetLastDevice(InputDevice::Pad);
    ExpectBounds({ 0, 0, 8, 16 }, "the pad's string");
    // Two Z and an A make 22 + 10 + 20 = 52 pixels. Z is 110 high on a baseline at 16, so it
    // reaches up to -94.
    SetScreenString(screen, "Text", "ZAZ", false);
    ExpectBounds({ 0, -94, 52, 16 }, "two pages");
    SetScreenWideString(screen, "Text", L"\u2810A");
    // The picture of 24 by 24 is chosen, with one pixel free on either side. The letter follows at
    // 26 and ends at 34.
    ExpectBounds({ 1, -4, 34, 20 }, "a button");
    Look(
        []
        {
            const int width = Gfx::GetBackBufferWidth();
            const int y = Gfx::GetBackBufferHeight() / 2 + 8 * width / 1280;
            EXPECT_EQ(ReadPixel(width / 2 + 12 * width / 1280, y), 0xFFFFFFu); // not tinted
            EXPECT_EQ(ReadPixel(width / 2 + 31 * width / 1280, y), 0xFF0000u);
        });
}

TEST_F(TextDeviceTest, OutsideTheScreensTextGoesToTheDebugFontsRing)
{
    Load();
    TextStyle style = { &GetFont(), int(Gfx::GetBackBufferWidth()) / 2, int(Gfx::GetBackBufferHeight()) / 2 };
    // Each call lays out the letters of one page and returns it, to be passed in again until null
    // ends the loop. A and Z lie on different pages, so this takes more than one round.
    for (const BmpFontPage* page = nullptr; (page = BmpFontMgr::LayoutText(&style, L"AZ", page));)
        ;
    ++frameCounter;
    RunFrame(GfxFont::Flush,
             [&]
             {
                 // A covers 0 to 8 across and ends at the top of the line, so 50 pixels above it
                 // is black. Z starts at 10 and is tall enough to be hit there.
                 EXPECT_EQ(ReadPixel(style.m_x + 4, style.m_y + 8), 0xFFFFFFu);
                 EXPECT_EQ(ReadPixel(style.m_x + 4, style.m_y - 50), 0u);
                 EXPECT_EQ(ReadPixel(style.m_x + 20, style.m_y - 50), 0xFFFFFFu);
             });
}

TEST_F(TextDeviceTest, TakesTheNextLargerFontOfItsFamilyAndAnotherWhenThatGoes)
{
    AddFont(m_pack, "block", MakeBlockFont(12));
    AddFont(m_pack, "other", MakeBlockFont(14));
    ScreenWriter screen(m_package, "Screen");
    CeText* const text = screen.Text({}, "A", GetFontName("block", 40)).operator->();
    Load();
    // Half of 16 asks for 8, and the next larger block font is 12. When there is none larger, the
    // largest of the family serves, as 14 does for 30. An unknown family gets a font of another,
    // but 300 is too far from what is loaded and finds nothing.
    const struct
    {
        float scale;
        const char* name;
        float size;
        float found;
    } cases[] = {
        { 1, "BMPFONT:fonts/block.fnt_14_plain", 14, 16 },
        { 0.5f, "BMPFONT:block.fnt_16_plain", 16, 12 },
        { 1, "BMPFONT:other.fnt_19_plain", 19, 14 },
        { 1, "BMPFONT:other.fnt_30_plain", 30, 14 },
        { 1, "BMPFONT:unknown", 16, 16 },
        { 1, "BMPFONT:block.fnt_300_plain", 300, 0 },
    };
    for (const auto& c : cases)
    {
        const BmpFont* const font = BmpFontMgr::FindFont(c.scale, c.name, c.size);
        EXPECT_EQ(font ? font->m_size : 0, c.found) << c.name;
    }

    PackWriter pack;
    AddFont(pack, "block", MakeBlockFont(48));
    StreamPack* const visitor = LoadPack(pack);
    Show(screen);
    Step();
    // The text is drawn at the size asked for, 40, and keeps the ratio to its font. Once the pack
    // with size 48 is gone, the text has to let go of that font and take 16.
    EXPECT_FLOAT_EQ(Loaded(text)->m_textScale, 48.0f / 40);
    StreamMgr::Unload(visitor);
    Step();
    EXPECT_FLOAT_EQ(Loaded(text)->m_textScale, 16.0f / 40);
}

TEST_F(TextDeviceTest, TokensAreExpandedFromTheOldestTable)
{
    AddStringTable(m_pack, "older", { { "KEY_SPACE", L"Space" }, { "OTHER", L"" } });
    AddStringTable(m_pack, "newer", { { "KEY_SPACE", L"Blank" }, { "NEW", L"new" } });
    Load();
    EXPECT_STREQ(BmpFontMgr::GetTextByName("new", 0), L"new");
    EXPECT_EQ(BmpFontMgr::GetTextByName("missing", 0), nullptr);
    BmpFontMgr::SetToken("[KEY]", "KEY_SPACE", true);
    BmpFontMgr::SetToken("[EXP]", "250\xE9", false);
    BmpFontMgr::SetToken("[NONE]", "", true);
    const std::wstring longName = L"[" + std::wstring(1000, L'x') + L"]";
    // Tokens match without regard to case, and one that is unset or a stray bracket stays as
    // written. The result holds 2047 characters at most: 2045 and the first two of Space. It is
    // compared through data(), so it also has to end in a null.
    const std::pair<std::wstring, std::wstring> cases[] = {
        { L"[KEY], [exp][NONE].", L"Space, 250\u00E9." },
        { L"[UNSET] [[KEY] [", L"[UNSET] [Space [" },
        { longName, longName },
        { std::wstring(2045, L'x') + L"[KEY]y", std::wstring(2045, L'x') + L"Sp" },
    };
    for (const auto& [text, expanded] : cases)
        EXPECT_EQ(BmpFontMgr::ExpandTokens(text).data(), expanded);
}

TEST_F(TextDeviceTest, AnInstalledFontIsSmoothAndProportional)
{
    const FontData font = RasteriseFont("Times New Roman", 28);
    EXPECT_LT(font.m_glyphs.at(L'i').m_advance, font.m_glyphs.at(L'm').m_advance);
    // Coverage strictly between 0 and 255 occurs at smoothed edges, which the block font does not
    // have.
    EXPECT_GT(
        std::ranges::count_if(font.m_glyphs.at(L'\u00F6').m_coverage, [](int c) { return c > 0 && c < 255; }),
        20);
    AddFont(m_pack, "serif", font);
    AddStringTable(
        m_pack, "strings",
        { { "PANGRAM",
            L"\u201CAVAST!\u201D Quickly, the five boxing wizards jump \u2014 d\u00E9j\u00E0 vu." } });
    ScreenWriter screen(m_package, "Screen");
    for (float y = 3; const int size : { 18, 28, 44 })
        screen.Text({ 0, y -= 1.5f }, "PANGRAM", GetFontName("serif", size)).Wrap(5);
    Load();
    Show(screen);
    // The texts are centred, so left and right side should mirror each other; 8 pixels allow for
    // the uneven margins of real letters.
    Look([] { EXPECT_NEAR(GetBounds()[0], -GetBounds()[2], 8); });
}
