// The credits, the music that was found, and the characters.
#include "Page.h"
#include "ScreenSets.h"

using namespace Art;

namespace
{
void AddCredits(FrontEndPackage& package)
{
    constexpr int RowCount = 14;
    constexpr float RowHeight = 0.45f;
    constexpr float SecondsARow = 0.9f;
    // The parts of a row, each read from a variable such as 3d. The first three share the middle
    // and would overlap if filled together; d ends and e starts 0.2 from it, which makes a pair.
    constexpr struct
    {
        const char* m_pLetter;
        float m_x;
        FontSize m_size;
        std::uint32_t m_colour;
        TextAlignment m_alignment;
    } Columns[] = { { "a", 0, HEADING, Gold, TEXT_CENTRED },
                    { "b", 0, NORMAL, Moonlight, TEXT_CENTRED },
                    { "c", 0, NORMAL, Gold, TEXT_CENTRED },
                    { "d", -0.2f, SMALL, Mist, TEXT_TO_END },
                    { "e", 0.2f, NORMAL, Moonlight, TEXT_FROM_START } };

    // With a night of its own: after the end of the story no other screen is up.
    Page page(package, "Credits_SCN");
    page.Sprite({}, NightSize, Night).Colour(ScreenColour(0x606878));
    ObjectWriter roll = page.Group();
    MovieWriter scroll = page.OnIdle().Name("Credits_ScrollUp").Fire("CreditsScreen", "0");
    // The roll rises by just one row in 0.9 seconds. Each row then lies where the one above it
    // began, so a jump back to 0 doesn't show if the texts move up a row at the same time.
    scroll.Animate(&roll->m_position.y, { { 0, 0 }, { SecondsARow, RowHeight } });
    for (int number = 1; number <= RowCount; ++number)
    {
        ObjectWriter row = roll.Group({ 0, 3.3f - number * RowHeight });
        for (const auto& column : Columns)
            row.Text({ column.m_x, 0 }, "", Font(column.m_size))
                .Colour(ScreenColour(column.m_colour))
                .Align(column.m_alignment)
                .From(Numbered("", number, column.m_pLetter));
        // The top row fades out while the bottom one fades in, so that rows don't vanish or pop up
        // at the ends.
        if (number == 1 || number == RowCount)
            scroll.Animate(row.Alpha(),
                           { { 0, number == 1 ? 255 : 0 }, { SecondsARow, number == 1 ? 0 : 255 } });
    }
    page.Keys("KEYS_BACK");
    // Just tells CreditsScreen; the page isn't closed here.
    page.Back().Fire("CreditsScreen", "Back");
}

void AddMusicList(FrontEndPackage& package)
{
    Page page(package, "FE_MUSIC");
    page.Panel("Music", 7, 4.8f);
    page.List(Page::COMMON_LIST, GameMenu, "PlayAudio");
    page.Paragraph("This tune still waits to be found.", 1).ShownIf("locked_option");
    page.OnIntro().Fire(GameMenu, "VoiceSelectInit");
    page.Back().Close().Fire(GameMenu, "MusicPlayer_Exit").Fire(StartMenu, "ListSelectExit");
}

// At the side, for the figure to be seen.
void AddCharacterList(FrontEndPackage& package)
{
    Page page(package, "CHARVIEW");
    page.Sprite({ -4, 0.2f }, { 5.6f, 6 }, Shade);
    // Both headings lie in the same place, and option_1 decides which is seen.
    page.Label({ -4, 2 }, "Allies", HEADING, Gold).ShownIf("option_1");
    page.Label({ -4, 2 }, "Villains", HEADING, Gold).ShownIf("option_1", false);
    page.Keys("KEYS_VIEWER");
    page.MoveTo({ -4, 1.5f }, 3.2f);
    page.List(Page::COMMON_LIST);
    page.Bool("ButtonTracked", true);
    page.OnIntro().Fire(GameMenu, "CharacterSelectInit");
    // The other side begins without a selection: the page comes up once more, on its first row. Not at once,
    // for the movie is started in the middle of the list's update.
    page.OnAlternativeIntro().Fire("ItemListToggleItem", "1");
    // The switch goes before the reopening within the same moment, so the page comes up again for
    // the other side.
    page.Movie("EventTimeLine_SwitchVillains")
        .At(0.05f)
        .Fire(GameMenu, "CharacterSelectSwitch")
        .ChangeScreen(CE_SCREEN_REOPEN, "CHARVIEW");
    // The return comes 0.2 seconds after the first call, longer than the 0.1 that the wipe below
    // needs to turn black.
    page.Back().Fire(GameMenu, "CharSelectBack").At(0.2f).Fire(GameMenu, "ReturnFromCharViewer");

    ScreenWriter wipe(package, "FE_ScreenWipe");
    wipe.StayVisible().FadeIn(0.1f).Sprite({}, NightSize).Colour(ScreenColour(0));
    // Fired when the fade-in has just ended, so the whole display is black by then.
    wipe.OnIntro().At(0.1f).Fire(GameMenu, "CharSelectBlackOut");
}
}

// The music is opened by its name here, while the credits and the characters go through StartMenu.
void AddExtras(FrontEndPackage& package)
{
    Page page(package, "FE_Extras_SCN");
    page.Panel("Extras", 5, 3);
    page.Choice("Credits").Fire(StartMenu, "CreditsOn");
    page.Choice("Music").Open("FE_MUSIC");
    page.Choice("Characters").Fire(StartMenu, "CharacterViewerEnter");
    page.Back().Close();

    AddCredits(package);
    AddMusicList(package);
    AddCharacterList(package);
}
