// From the first screen to the start of a game, and the last screen.
#include "Page.h"
#include "ScreenSets.h"

using namespace Art;

namespace
{
void AddSky(FrontEndPackage& package)
{
    // The lights share this length to stay in step. The sixth starts at 5 * 1.4 = 7 and is out at
    // 12, just in time; a seventh would last until 13.4 and need a longer cycle.
    constexpr float Cycle = 12;
    ScreenWriter sky(package, "SCR_SKY");
    sky.StayVisible().Sprite({}, NightSize, Night);

    // Marsh lights rise one after the other, and go out.
    constexpr ScreenPoint Lights[] = { { 1.2f, -2.7f }, { 5.1f, -2.4f }, { -0.4f, -2.3f },
                                       { 3.9f, -2.9f }, { 2.3f, -2.2f }, { -5.4f, -2.8f } };
    float start = 0;
    for (const auto [x, y] : Lights)
    {
        const ObjectWriter light =
            sky.Sprite({ x, y }, { 0.22f, 0.22f }, Glow).Colour(ScreenColour(0xC8FFD0, 0));
        // The light comes up within 2 seconds and fades over the next 3, while it drifts up and to
        // the right.
        sky.OnIdle()
            .Animate(light.Alpha(), { { start, 0 }, { start + 2, 230 }, { start + 5, 0 } })
            .Animate(&light->m_position, { { start, { x, y, 0 } }, { start + 5, { x + 0.3f, y + 0.7f, 0 } } })
            .Length(Cycle);
        start += 1.4f;
    }
}

void AddLogo(Page& page, ScreenPoint place)
{
    // The dark copy goes first, a little to the lower right, to lie as a shadow under the gold
    // one.
    page.Label({ place.x + 0.03f, place.y - 0.03f }, "Aldren Marwick", TITLE, Ink);
    page.Label(place, "Aldren Marwick", TITLE, Gold);
    page.Label({ place.x, place.y - 0.65f }, "and the Gravenly Threnlights");
    page.Sprite({ place.x, place.y - 1.1f }, { 5.12f, 0.32f }, Vine).Colour(ScreenColour(Ember));
}

void AddWelcome(FrontEndPackage& package, const char* name)
{
    Page page(package, name);
    page.Panel("Welcome", 7, 4.7f, "KEYS_NO_BACK");
    page.Paragraph("FE_WELCOME_TEXT", 7);
    page.Switch("Subtitles", "SubBool");
    page.Choice("Continue").Fire(StartMenu, "SaveGameSetting").Swap("FE_START_SCN");
    // This must come after Continue and before any other row, for LastRow is the row just added.
    page.FocusFirst(page.LastRow());
    page.OnIntro().Fire(StartMenu, "RestartFEAudio").Fire(StartMenu, "SetScreenData");
    page.UnderTheSky();
}

void AddTitle(FrontEndPackage& package)
{
    Page page(package, "FE_START_SCN");
    AddLogo(page, { -2.6f, 1.2f });
    const TextWriter prompt = page.Label({ -2.6f, -0.9f }, "PRESS_START");
    // Ends at the opacity it began with, so repeating it shows no jump.
    page.OnShow().Animate(prompt.Alpha(), { { 0, 255 }, { 1, 110 }, { 2, 255 } });
    // Accept and Start do the same. The page closes without naming the next one, and leaves the
    // way on to CheckSignin.
    for (const CeInputCode code : { CE_INPUT_ACCEPT, CE_INPUT_START })
        page.On(code).Fire("Audio", "PlayFE_Select").Close().Fire(StartMenu, "CheckSignin");
    page.Button("Start", {}, ScreenWriter::FullSize); // a click counts only on a screen with a focus
    page.UnderTheSky();
}

void AddMainMenu(FrontEndPackage& package)
{
    Page page(package, "FE_MM_SCN");
    AddLogo(page, { -2.6f, 2.45f });
    page.Keys("KEYS_NO_BACK");
    page.MoveTo({ -2.6f, 1.1f }, 3);
    page.Choice("Continue").Fire(StartMenu, "LastCheckPoint");
    // Goes for the choice just added, as does the one after Quit, so it has to stay right behind
    // it.
    page.EnableIf("CONTINUE");
    page.Choice("New game").Fire(StartMenu, "NewGame");
    page.Choice("The duel").Fire(StartMenu, "StartDemo2").Fire(StartMenu, "NewChapter");
    page.Choice("Chapters").Open("FE_CHAPTERS");
    page.Choice("Challenges").Open("FE_CHALLENGES");
    page.Choice("Options").Open("FE_OPTIONS");
    page.Choice("Extras").Open("FE_Extras_SCN");
    page.Choice("Quit").Fire(StartMenu, "Quit");
    page.EnableIf("QUIT");
    page.OnIntro().Fire(StartMenu, "ContinueGameCheck");
    page.UnderTheSky();
}

// Asks before a saved game is replaced. Yes puts the page called next in place of the box, and No
// closes it. The focus starts on No, so a hasty press loses nothing.
void AddOverwriteBox(FrontEndPackage& package, const char* name, const char* next)
{
    Page box =
        MakeBox(package, name, "Begin anew?",
                "Your saved game will be replaced at the first checkpoint. Your options and finds stay.");
    box.Choice("Yes").Swap(next);
    box.Choice("No").Close();
    box.FocusFirst(box.LastRow());
    box.Back().Close();
}

// Two ways into a game share this page and differ in goOn, which adds to the press what follows
// the choice of a level. It is a plain pointer, so the lambdas passed can't capture anything.
void AddDifficulties(FrontEndPackage& package, const char* name, void (*goOn)(MovieWriter& press))
{
    constexpr struct
    {
        const char* m_pName;
        const char* m_pNote;
    } Levels[] = { { "Easy", "FE_EASY_NOTE" },
                   { "Normal", "Keep to cover and choose your spells with care." },
                   { "Hard", "No help with aiming, and no mercy." } };
    Page page(package, name);
    page.Panel("Difficulty", 8.5f, 3.8f);
    for (int level = 0; level < 3; ++level)
    {
        // The level is set before the steps that goOn adds. The rows fire SetDifficulty0 to
        // SetDifficulty2.
        goOn(page.Choice(Levels[level].m_pName).Fire(StartMenu, Numbered("SetDifficulty", level)));
        // The notes lie in one place and start clear; the highlight of a row brings out its own.
        TextWriter note = page.Label({ 0, -1.15f }, Levels[level].m_pNote, SMALL).Wrap(7.6f);
        page.LastRow().Highlight(note.Colour(ScreenColour(Mist, 0)), ScreenColour(Mist));
        if (level == 1)
            page.FocusFirst(page.LastRow());
    }
    page.Back().Close();
}

void AddLastWord(FrontEndPackage& package, const char* name, const char* start, const char* previous)
{
    Page page = MakeControlsPage(package, name);
    page.Choice("Begin").Fire(StartMenu, start);
    // Swaps instead of closing, for the difficulty page was left before this one came up.
    page.Back().Swap(previous);
}

void AddChapterList(FrontEndPackage& package, const char* name, const char* heading, const char* init,
                    const std::string& movie, const char* whyLocked)
{
    Page page(package, name);
    page.Panel(heading, 7, 4.8f);
    page.List(Page::COMMON_LIST, StartMenu, "CheckUnlock:" + movie);
    const float y = page.TakeRoom(0.6f);
    page.Label({ -0.1f, y }, "", SMALL, Mist).From("CollectMsg").Align(TEXT_TO_END);
    page.Label({ 0.1f, y }, "", SMALL).From("Collect").Align(TEXT_FROM_START);
    // Shares its row with the two texts above, which meet in the middle.
    page.Label({ 0, y }, whyLocked, SMALL, Mist).ShownIf("locked_option");
    page.OnIntro().Fire(StartMenu, init);
    page.Back().Close().Fire(StartMenu, "ChapterSelectExit");
}

void AddEnd(FrontEndPackage& package)
{
    Page page(package, "END:FE_QUIT_UPSELL_SCN");
    page.Panel("Thank you for playing", 7, 4.2f, "KEYS_NO_BACK");
    page.Paragraph(
        "This demo has two chapters: the siege, and the duel with Gorvath. The full game leads through "
        "twelve, to the last of the Threnlights.",
        4);
    // Who comes here has finished the chapter that is saved: he loses nothing, and isn't asked.
    page.Choice("The duel").Fire(StartMenu, "StartDemo2").Open("ChpDiff:FE_DIF_SCN");
    page.Choice("Main menu").Swap("FE_MM_SCN");
    page.Choice("Quit").Fire(StartMenu, "Quit");
    page.OnIntro().Fire(StartMenu, "RestartFEAudio");
    page.UnderTheSky();

    MakeBox(package, "Thnks:MSGBOXSCN_SINGLEINPUT", "The end", "Thank you for playing.", 1, "KEYS_NOTICE")
        .Choice("Main menu")
        .Swap("FE_MM_SCN");
}

// The game comes back to a page, with the main menu below it.
MovieWriter AddWayBack(FrontEndPackage& package, const char* name, const char* page)
{
    // The main menu goes first and the page follows 0.05 seconds later. The last At(0) turns the
    // time back, so what a caller adds, such as ReturnFromChallenge, is fired at the start and not
    // with the swap.
    return ScreenWriter(package, name).OnIntro().Open("FE_MM_SCN").At(0.05f).Swap(page).At(0);
}
}

void AddMainMenus(FrontEndPackage& package)
{
    AddSky(package);
    AddWelcome(package, "FE_FIRST_DEMO_SCN");
    AddWelcome(package, "FE_FIRST_DEMO_SCN_USA");
    AddTitle(package);
    AddMainMenu(package);

    AddOverwriteBox(package, "FE_MB:MSGBOXSCN", "FE_DIF_SCN");
    // A new game goes from the box through the difficulty and the controls to StartNewGame, each
    // page put in place of the last.
    AddDifficulties(package, "FE_DIF_SCN", [](MovieWriter& press) { press.Swap("FE_NEW_GAME_HELP"); });
    AddLastWord(package, "FE_NEW_GAME_HELP", "StartNewGame", "FE_DIF_SCN");

    AddChapterList(package, "FE_CHAPTERS", "Chapters", "ChapterSelectInit", "ChapterSelect_DoSelect",
                   "Chapters 3 to 12 belong to the full game.");
    // A movie without a screen. The list above is given its name, so the two must match.
    MovieWriter(package, "ChapterSelect_DoSelect").Fire(StartMenu, "NewChapter");
    AddOverwriteBox(package, "ChpDiff_MB:MSGBOXSCN", "ChpDiff:FE_DIF_SCN");
    // The press closes the page and leaves the next one to StartMenu. Both pages of controls below
    // lead on to StartChapterGame, and back to this one.
    AddDifficulties(package, "ChpDiff:FE_DIF_SCN",
                    [](MovieWriter& press) { press.Close().Fire(StartMenu, "StartChapterGame_Help"); });
    AddLastWord(package, "FE_HelpKey_SCN", "StartChapterGame", "ChpDiff:FE_DIF_SCN");
    AddLastWord(package, "Controller:FE_CC_SCN_PC_CONT", "StartChapterGame", "ChpDiff:FE_DIF_SCN");

    AddChapterList(package, "FE_CHALLENGES", "Challenges", "ChallangeChapterSelectInit", "Challenge_DoSelect",
                   "The challenges belong to the full game.");
    // Leads to the start page of a challenge, which AddChallengePages adds.
    MovieWriter(package, "Challenge_DoSelect").Open("CS_LB_Friends_SCN");

    AddEnd(package);
    AddWayBack(package, "FE_ReturnToChallenge", "FE_CHALLENGES").Fire(StartMenu, "ReturnFromChallenge");
    AddWayBack(package, "FE_ReturnToExtra", "FE_Extras_SCN");
}
