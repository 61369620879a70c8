/*
 * Checks what the controls of a page build on: the tree of objects and its notices, texts with
 * alternatives, display options, placement, fonts and the page's title and background. Script text
 * is read from streams, often several items from one stream, so the order of reading counts. The
 * defaults and display settings are shared objects; a test sets them before it makes or scales
 * what depends on them. Painting is checked by single pixels of a bitmap in memory.
 */
#include "registration/controls/GVButtons.h"
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVFont.h"
#include "registration/controls/GVGroups.h"
#include "registration/controls/GVStatics.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/controls/tests/TestPage.h"

using GVPages = TestPage;

TEST_F(GVPages, ObjectsAreFoundParentsFirstAndLeaveTheirParent)
{
    auto* group = Make<GVBasicGroup>(L"SAME 0 0 90 90 5 0", m_page);
    auto* inner = Make<GVCaption>(L"SAME 0 0 90 20 Inner", *group);
    auto* outer = Make<GVDataHolder>(L"SAME Outer", m_page);
    // All three objects have this tag. The group comes before the caption inside it and before the
    // data holder made later.
    EXPECT_EQ(m_wizard.FindByTag("SAME"), group);
    EXPECT_EQ(m_wizard.FindByText(L"Inner"), inner);
    EXPECT_EQ(m_wizard.FindByText(L""), nullptr);
    // Deleting an object takes it out of its parent's list, and its children can no longer be
    // found either.
    delete group;
    EXPECT_EQ(m_page.GetChildren(), std::vector<GVWind*>{ outer });
    EXPECT_EQ(m_wizard.FindByText(L"Inner"), nullptr);
}

TEST_F(GVPages, ObjectsTellParentsAndListenersUnlessMuted)
{
    Wizard listener;
    // The holder hangs on the page, so the wizard hears it through its parents, while the listener
    // hears it only because it was added. Being declared later, the holder is destroyed before its
    // listener.
    GVWind holder(&m_page);
    holder.SetTag("HOLD");
    holder.AddListener(listener);
    holder.Broadcast(7, 0);
    EXPECT_FALSE(holder.SetMuted(true));
    holder.Broadcast(8, 0);
    // The 8 was sent while the holder was muted and is in neither log.
    EXPECT_EQ(TakeLog(), L"HOLD 7 ");
    EXPECT_EQ(listener.m_log, L"HOLD 7 ");
}

TEST_F(GVPages, TextsAreCutAtTheirFirstCaret)
{
    const struct
    {
        const wchar_t* text;
        const wchar_t* shown;
        const wchar_t* alternative;
    } cases[] = { { L"Create Account^-CNI", L"Create Account", L"-CNI" },
                  { L"a^b^c", L"a", L"b^c" },
                  { L"a", L"a", L"" } };
    // Only the first caret cuts: "a^b^c" shows "a" and keeps "b^c" whole as the alternative.
    for (const auto& c : cases)
    {
        auto* caption = Make<GVCaption>(std::wstring(L"TEXT 0 0 90 20 ") + c.text, m_page);
        caption->SplitAltText();
        EXPECT_EQ(caption->GetText(), c.shown);
        EXPECT_EQ(caption->GetBoundValue(), c.alternative);
    }
    auto* remembered = Make<GVCaption>(L"TEXT 0 0 90 20 Hello <FNAM>", m_page, true);
    remembered->SetText(L"Hello Ann");
    // With true as the last argument the caption keeps the text of its line, so the placeholder
    // <FNAM> is still there after another text was set.
    EXPECT_EQ(remembered->GetInitialText(), L"Hello <FNAM>");
}

TEST(DisplaySettings, TakesItsOptionsFromTheScript)
{
    const struct
    {
        const wchar_t* line;
        unsigned options;
    } cases[] = {
        { L"+scaling,+contrast", 3 },
        { L" +SCALING , -all", 0 },
        { L"+all", 3 },
        { L"scaling,+", 0 },
    };
    // The words are applied in order, whatever their case and the blanks around them: +SCALING
    // followed by -all leaves 0. A word without a sign, or a sign without a word, changes nothing.
    for (const auto& c : cases)
    {
        DisplaySettings settings;
        GVStrStream line(c.line);
        settings.ApplyOptions(line);
        EXPECT_EQ(settings.m_options & 3, c.options) << c.line;
    }
}

TEST(DisplaySettings, ScalesWhatTheScriptPlaces)
{
    // Each counts from the one before.
    GVStrStream numbers(L"22 183 500 20  +0 +25 500 20  407 205 140 20  -275 +24 200 21  +0 +40 +0 +30");
    // A signed position is added to the last one: 183 + 25 = 208, and 407 - 275 = 132. A signed
    // size repeats the last size: +0 +30 gives 200 by 21 again.
    const RECT expected[] = {
        { 22, 183, 522, 203 },  { 22, 208, 522, 228 },  { 407, 205, 547, 225 },
        { 132, 229, 332, 250 }, { 132, 269, 332, 290 },
    };
    for (const RECT& rectangle : expected)
    {
        const RECT read = ReadRect(numbers);
        EXPECT_TRUE(EqualRect(&read, &rectangle))
            << read.left << ' ' << read.top << ' ' << read.right << ' ' << read.bottom;
    }

    DisplaySettings& settings = DisplaySettings::Instance();
    settings.m_dpiX = settings.m_dpiY = 120;
    for (const RECT& rectangle : { RECT{ 100, 50, 300, 80 }, RECT{ 125, 62, 375, 99 } })
    {
        // The first round has no scaling and changes nothing. The second multiplies by 120 / 96 =
        // 1.25 and drops fractions, position and size apart: the top 50 becomes 62, the height 30
        // becomes 37, and so the bottom is 99 and not 100.
        const RECT scaled = ScaleToDisplay({ 100, 50, 300, 80 });
        EXPECT_TRUE(EqualRect(&scaled, &rectangle));
        settings.m_options = DisplaySettings::Scaling;
    }

    // Nonsense stays nonsense, but adds up.
    GVStrStream huge(L"9999999999 0 9999999999 20");
    // Neither number fits into 32 bits. Their sum, the right edge, must not wrap to a negative
    // one, even when scaled.
    EXPECT_GT(ScaleToDisplay(ReadRect(huge)).right, 0);
}

TEST(GVFont, KeepsItsPixelsUnlessThePageIsScaled)
{
    FontInstaller fonts;
    EXPECT_FALSE(fonts.InstallResourceFont(L"NONE.TTF"));
    ASSERT_TRUE(fonts.InstallResourceFont(L"QUILLSANS.TTF"));

    DisplaySettings::Instance().m_dpiY = 2 * DisplaySettings::Instance().m_dpiY; // the screen's own stays
    g_scriptDefaults.SetFontColour(50, 82, 128);
    // Both definitions have the name Title, and FindFont is expected to return the first.
    // Underscores stand for the blanks in the name of a typeface.
    GVStrStream lines(L"Title Quill_Sans_Black 27 R  Title MS_Shell_Dlg 8 LT");
    const GVFont* const title = GVFontMgr::AddFont(lines);
    GVFontMgr::AddFont(lines);
    EXPECT_EQ(GVFontMgr::FindFont(L"Title"), title);
    EXPECT_EQ(GVFontMgr::FindFont(L"title"), nullptr);
    EXPECT_EQ(title->m_horizontal, 'R');
    EXPECT_EQ(title->m_colour, RGB(50, 82, 128));
    // 27 points at 96 dots per inch are 27 * 96 / 72 = 36 pixels, halved because m_dpiY was
    // doubled. A negative lfHeight means the height of the characters without the internal
    // leading.
    EXPECT_EQ(Describe(title->m_font).lfHeight, -18); // half of 36

    // Windows found the typeface and took no other in its place.
    const WindowContext screen(nullptr);
    const SelectedObject selected(screen, title->m_font);
    wchar_t face[LF_FACESIZE];
    // Asks the context for the typeface in use; the font's own description would just repeat the
    // name that was requested.
    GetTextFaceW(screen, LF_FACESIZE, face);
    EXPECT_STREQ(face, L"Quill Sans Black");
}

TEST_F(GVPages, PageHasATitleUnlessItIsLeftOut)
{
    EXPECT_EQ(m_page.GetText(), L"Title");
    // The underscore at the start leaves the title out, whatever follows it.
    EXPECT_EQ(Make<GVRegPage>(L"NONE 0 0 580 480 0 _No title", m_wizard)->GetText(), L"");
}

TEST_F(GVPages, PageShowsPictureAndColour)
{
    g_scriptDefaults.m_pageBackground = L"TOP"; // 580 by 480
    g_scriptDefaults.SetPageColour(10, 20, 30);
    // Takes picture and colour from the defaults as they are now, so the reset in the next line
    // doesn't reach it.
    const PageBackground background;
    g_scriptDefaults.SetPageColour(-1, -1, -1);
    EXPECT_FALSE(PageBackground().m_colour);

    const WindowContext screen(nullptr);
    const MemoryContext memory(screen);
    // 20 rows taller than the picture: row 470 shows the picture, and row 490 below it the page
    // colour.
    const Bitmap canvas(CreateCompatibleBitmap(screen, 580, 500));
    const SelectedObject selected(memory, canvas);
    EXPECT_TRUE(PaintPageBackground(memory, background, { 0, 0, 580, 500 }));
    EXPECT_EQ(GetPixel(memory, 300, 470), RGB(235, 235, 235));
    EXPECT_EQ(GetPixel(memory, 300, 490), RGB(10, 20, 30));
}
