// The pause menu. The game closes these pages by their names when play goes on.
#include "Page.h"
#include "ScreenSets.h"

using namespace Art;

namespace
{
// Makes the dark sheet behind the menu, the main page, and a box for each row that asks before it
// acts. Pages and boxes are joined only by name, so a name given to Open must be spelled the same
// where its page is made.
void AddPauseMenu(FrontEndPackage& package)
{
    ScreenWriter(package, "ScreenVignette")
        .StayVisible()
        .FadeIn(0.2f)
        .Sprite({}, NightSize)
        .Colour(ScreenColour(0x0A1024, 150));

    Page page(package, "PM_MAIN_SCN");
    page.Panel("Paused", 5.4f, 5.9f);
    page.Label({ 0, page.TakeRoom(0.35f) }, "", SMALL).From("ChapTitle").Fit(5);
    // Room is taken once and y used twice, so both labels share a row. The first ends at -0.05 and
    // the second starts at 0.05, which leaves a gap of 0.1 at the middle.
    const float y = page.TakeRoom(0.35f);
    page.Label({ -0.05f, y }, "", SMALL, Mist).From("CollectedMsg").Align(TEXT_TO_END);
    page.Label({ 0.05f, y }, "", SMALL, Mist).From("Collected").Align(TEXT_FROM_START);
    page.Choice("Resume").Fire(PauseMenu, "Resume");
    page.Choice("Mission").Fire(PauseMenu, "MissionLog");
    page.EnableIf("MISSIONLOGENABLED");
    page.Choice("Spells").Open("PM_GS_Screen");
    page.Choice("Finds").Open("PM_COL_SCN");
    page.Choice("Options").Open("PM_OPT_MAIN_SCN");
    page.Choice("Last checkpoint").Open("LastCheckPoint:MSGBOXSCN");
    page.EnableIf("MISSIONLOGENABLED");
    page.Choice("Restart mission").Open("RestartMission:MSGBOXSCN");
    page.EnableIf("MISSIONLOGENABLED", true, 0);
    page.TakeRoom(-Page::RowHeight); // in a challenge the next one stands in its place
    page.Choice("Restart challenge").Close().Fire(PauseMenu, "Retry"); // no "Resume" during its fade
    page.EnableIf("MISSIONLOGENABLED", false, 0);
    page.Choice("Quit").Open("MB:MSGBOXSCN");
    page.Back().Fire(PauseMenu, "Resume");

    static constexpr char SinceCheckpoint[] = "All since the last checkpoint will be lost.";
    // The first column repeats the names that the rows above open; the last is the PauseMenu event
    // that "Yes" fires. The loop below unpacks the members by position, so their order counts.
    constexpr struct
    {
        const char* m_pScreen;
        const char* m_pQuestion;
        const char* m_pLoss;
        const char* m_pEvent;
    } Boxes[] = {
        { "MB:MSGBOXSCN", "Quit to the main menu?", SinceCheckpoint, "Quit" },
        { "LastCheckPoint:MSGBOXSCN", "Back to the last checkpoint?", SinceCheckpoint, "LastCheckPoint" },
        { "RestartMission:MSGBOXSCN", "Begin the mission anew?", "All that you have done in it will be lost.",
          "RestartMission" },
    };
    for (const auto& [screen, question, loss, event] : Boxes)
    {
        Page box = MakeBox(package, screen, question, loss);
        // "Yes" only fires its event and does not close the box itself, unlike "No".
        box.Choice("Yes").Fire(PauseMenu, event);
        box.Choice("No").Close();
        // "No" was added last, so LastRow is that row, and a hasty press of accept loses nothing.
        // A choice added between the two calls would take the focus instead.
        box.FocusFirst(box.LastRow());
        box.Back().Close();
    }
}

// One page with two faces. While Objective_Visible is set it shows the objective; otherwise it
// shows the three mission rows.
void AddMissionLog(FrontEndPackage& package)
{
    Page page(package, "PM_MISSION");
    page.Panel("", 8, 4.6f, "KEYS_BACK").From("R1C3");
    page.Paragraph("", 4).From("R1C2");
    page.Label({ 0, -0.9f }, "", NORMAL, Gold).From("Objective").Wrap(7).ShownIf("Objective_Visible");

    // Where three missions may be played in any order.
    for (int number = 1; number <= 3; ++number)
    {
        // For number 1 the row fires "1#Mission_Go_1", and the movie Mission_Go_1 fires
        // "Mission_Select_1". Both take the movie's name from this one string, so they cannot
        // differ.
        const std::string movie = Numbered("Mission_Go_", number);
        page.ChoiceFrom(Numbered("Item", number, "Name"))
            .Fire("MissionLog", Numbered("", number, "#" + movie));
        page.LastRow().EnabledIf(Numbered("Enable", number)).ShownIf("Objective_Visible", false);
        page.Movie(movie).Fire("MissionLog", Numbered("Mission_Select_", number));
    }
    page.Back().Fire("MissionLog", "Cancel");

    Page box = MakeBox(package, "MISSIONLOGMSGBOX_SCN", "Leave this mission?",
                       "What you have done in it will be lost.");
    box.Choice("Yes").Close().Fire("MissionLogConfirmationScreen", "Yes");
    box.Choice("No").Close();
    box.FocusFirst(box.LastRow());
    box.Back().Close();
}

void AddSpellPage(FrontEndPackage& package)
{
    Page page(package, "PM_GS_Screen");
    page.Panel("Spells", 10, 5.4f, "KEYS_BACK");
    for (int number = 1; number <= 8; ++number)
    {
        // The key may span -4.6 to -2.8 (1.8 wide about -3.7), and what the spell does runs from
        // -0.7 to 4.6 at most, inside a panel 10 wide.
        const float y = page.TakeRoom(Page::RowHeight);
        const std::string colour = Numbered("Col", number);
        page.Label({ -3.7f, y }, "", SMALL, Gold).From(Numbered("Key", number)).Fit(1.8f);
        page.Label({ -2.6f, y }, "")
            .From(Numbered("Key", number, "a"))
            .Align(TEXT_FROM_START)
            .ColourFrom(colour);
        page.Label({ -0.7f, y }, "", SMALL)
            .From(Numbered("Des", number))
            .Align(TEXT_FROM_START)
            .Fit(5.3f)
            .ColourFrom(colour);
    }
    // The labels start out empty and read variables such as Key1, Key1a, Des1 and Col1, so the
    // page asks for its data as it comes in.
    page.OnIntro().Fire(PauseMenu, "SetScreenData");
    page.Back().Close();
}

void AddFindPages(FrontEndPackage& package)
{
    Page page(package, "PM_COL_SCN");
    page.Panel("Finds", 5, 3);
    page.Choice("The Daily Augurist").Fire(PauseMenu, "NewsPaper");
    page.Choice("The Hoofnote").Fire(PauseMenu, "NewsPaper2");
    page.Choice("Arcanist Wireless").Fire(PauseMenu, "WirelessRadio");
    page.Back().Close();

    for (const auto& [name, heading] :
         { std::pair("News_Screen", "Headlines"), std::pair("Rad_Screen", "Broadcasts") })
    {
        Page list(package, name);
        list.Panel(heading, 8, 4.8f);
        list.List(Page::OWN_LIST);
        list.Paragraph("What is greyed still waits to be found.", 1).Colour(ScreenColour(Mist));
        list.Back().Open("PM_LEAVE_LIST").Fire("ItemListSelectBack");
    }
    // A list needs a frame of its own to close, and takes its movies with it.
    ScreenWriter relay(package, "PM_LEAVE_LIST");
    // Both lists leave through this screen, so TerminateRadio is fired after the headlines as well
    // as after the broadcasts.
    relay.OnIntro().At(0.15f).Close().Fire("RadioMenu", "TerminateRadio");
    relay.OnBack(); // meanwhile no other page takes a key

    Page article(package, "News2_Screen");
    article.Panel("", 8, 4.8f, "KEYS_BACK").From("HeadlineName");
    article.Paragraph("", 11).From("HeadlineDesc");
    article.Back().Close();
}
}

void AddPausePages(FrontEndPackage& package)
{
    AddPauseMenu(package);
    AddMissionLog(package);
    AddSpellPage(package);
    AddFindPages(package);
}
