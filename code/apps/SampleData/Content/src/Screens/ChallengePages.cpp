// The start of a challenge, its result, and the boards.
#include "Page.h"
#include "ScreenSets.h"

using namespace Art;

namespace
{
// One row of either board, hidden while its Enabled variable is off. The number picks the
// variables, so row 3 shows Rank3, Name3 and Time3. Room is taken even for a hidden row, so what
// follows doesn't move.
void AddScoreRow(Page& page, int number, const char* starVariable, float noStar)
{
    ObjectWriter row = page.Group({ 0, page.TakeRoom(0.33f) }).ShownIf(Numbered("Enabled", number));
    row.Sprite({}, { 6.4f, 0.32f }, Band)
        .Colour(ScreenColour(Ember, 150))
        .ShownIf(Numbered("Highlight", number));
    row.Text({ -2.4f, 0 }, "", Font(SMALL)).From(Numbered("Rank", number)).Align(TEXT_TO_END);
    row.Text({ -2, 0 }, "", Font(SMALL)).From(Numbered("Name", number)).Align(TEXT_FROM_START);
    row.Text({ 0.45f, 0 }, "", Font(SMALL)).From(Numbered("Time", number));
    page.Stars(row, { 2.1f, 0 }, Numbered(starVariable, number), noStar);
}

// It takes no room but lies in the middle of the page, over the place of the rows. It goes by the
// first row alone, so boards have to be filled from row 1 on.
void AddEmptyNote(Page& page)
{
    page.Label({}, "No time has been set yet.", SMALL, Mist).ShownIf("Enabled1", false);
}

void AddStart(FrontEndPackage& package)
{
    Page page(package, "CS_LB_Friends_SCN");
    page.Panel("", 7.6f, 6.1f).From("Title3");

    // The times to beat, under the stars that they earn.
    const float stars = page.TakeRoom(0.4f);
    const float limits = page.TakeRoom(0.35f);
    // The bright stars fall from three to none: limit 0 stands at x = -2.4 with three of them,
    // limit 3 at x = 2.4 with three pale ones. The times below come from Title7 to Title10.
    for (int limit = 0; limit <= 3; ++limit)
    {
        const float x = 1.6f * limit - 2.4f;
        for (int star = 0; star < 3; ++star)
            page.Sprite({ x + 0.24f * (star - 1), stars }, { 0.22f, 0.22f }, Star)
                .Colour(ScreenColour(Gold, star < 3 - limit ? 255 : 40));
        page.Label({ x, limits }, "", SMALL, Mist).From(Numbered("Title", 7 + limit)).Fit(1.5f);
    }
    page.TakeRoom(0.15f);

    ObjectWriter best = page.Group({ 0, page.TakeRoom(0.45f) }).ShownIf("Enabled1");
    best.Text({ -3.1f, 0 }, "", Font(SMALL)).From("Title4").Align(TEXT_FROM_START);
    best.Text({ 1.5f, 0 }, "", Font(SMALL)).Colour(ScreenColour(Mist)).From("Title5").Align(TEXT_TO_END);
    page.Stars(best, { 2.1f, 0 }, "Star", 1);
    // Not part of the group above, so it needs the condition again.
    page.Label({ 0.45f, page.TakeRoom(0.45f) }, "", SMALL, Gold).From("Title2").ShownIf("Enabled1");
    for (int number = 1; number <= 5; ++number)
        AddScoreRow(page, number, "FRDS_STAR", 1);
    AddEmptyNote(page);
    page.TakeRoom(0.2f);
    page.Choice("Start").Fire(StartMenu, "StartChallengeSpeed");
    page.Choice("Scores").Open("FE_BOARD");
    page.OnIntro().Fire(StartMenu, "ShowStartChallenge");
    // The update hangs on this movie instead of following ShowStartChallenge in the intro.
    page.Movie("CS_LB_FriendsList_intro").Fire("MiniScoreboard", "Update");
    page.Back().Close().Fire(StartMenu, "SmallLeaderBoardOff");
}

void AddBoard(FrontEndPackage& package)
{
    Page page(package, "FE_BOARD");
    page.Panel("", 7.6f, 6.1f, "KEYS_BOARD").From("ChalHead");
    // Kept for both labels: another call of TakeRoom would put the second one on a row of its own.
    const float y = page.TakeRoom(0.4f);
    page.Label({ -2, y }, "", SMALL, Gold).From("ChalHead2").Align(TEXT_FROM_START);
    page.Label({ 0.45f, y }, "", SMALL, Gold).From("TimeScore");
    for (int number = 1; number <= 10; ++number)
        AddScoreRow(page, number, "Star", 0);
    AddEmptyNote(page);
    page.TakeRoom(0.1f);
    page.Choice("Next board").Fire("Scoreboard", "Right");
    page.Choice("Previous board").Fire("Scoreboard", "Left");
    page.On(CE_INPUT_LEFT).Fire("Scoreboard", "Left");
    page.On(CE_INPUT_RIGHT).Fire("Scoreboard", "Right");
    // Hands over the names of the movies before the board is set up. Board_Ready is the one below,
    // so the two names must change together.
    page.OnIntro()
        .Fire("Scoreboard", "Movies;Board_Ready;Board_Wait;None")
        .Fire("Scoreboard", "Init_LocalChallenge");
    page.Movie("Board_Ready").Fire("Scoreboard", "Update");
    page.Back().Close().Fire("Scoreboard", "Back");
}

// Neither choices nor a way back are added here. The page shows Name as it stands, and the band
// behind it while FlashBox is set.
void AddNameEntry(FrontEndPackage& package)
{
    Page page(package, "NAMEENTRY_SCN");
    page.Panel("Your name", 5, 2.4f, "KEYS_NAME");
    // It keeps the keys from the board.
    ButtonWriter field = page.Button("Name", { 0, page.TakeRoom(0.9f) }, { 3, 0.6f });
    field.Sprite({}, { 4, 0.55f }, Band).Colour(ScreenColour(Ember, 150)).ShownIf("FlashBox");
    field.Text({}, "", Font(HEADING)).From("Name");
}

// Five challenges that are locations of their own.
void AddGroup(FrontEndPackage& package, int group)
{
    const auto getName = [](int number) { return Numbered("C", number, ":FE_CHAL_PLAY_SCN"); };
    Page page(package, getName(group));
    page.Panel(Numbered("Trials, page ", group), 7, 3.9f, "KEYS_PAGES");
    // Just the label counts on through the pages: number 3 of group 2 reads Trial 8, but uses
    // Score3 and Play3.
    for (int number = 1; number <= 5; ++number)
        page.Setting(Numbered("Trial ", 5 * (group - 1) + number), Numbered("Score", number))
            .Fire("ChallengeSelectMenu", Numbered("Play", number));
    page.OnIntro().Fire(StartMenu, "ChallengeSelectScreen").Fire("ChallengeSelectMenu", "RefreshScores");
    // With two groups, 3 - group is the other one (1 gives 2, 2 gives 1), so left and right lead
    // to the same page. A third group would need another rule.
    for (const char* side : { "_FE_CHAL1_LEFT", "_FE_CHAL1_RIGHT" })
        page.Movie(Numbered("C", group, side)).Swap(getName(3 - group));
    page.Back().Close().Fire(StartMenu, "ChallengeSelectScreenDone");
}

void AddResults(FrontEndPackage& package)
{
    constexpr char Result[] = "ChallangeResult";
    Page page(package, "CHALRES_SCN");
    page.Panel("Challenge complete", 7, 5.2f, "KEYS_NO_BACK");
    page.Fact("Time", "").From("TIME");
    page.Fact("Accuracy", "").From("AccExtra");
    page.Fact("Knocked down", "").From("KnockExtra");
    page.Fact("Spell combinations", "").From("SpellExtra");
    page.Fact("Quick stuns", "").From("QuickExtra");
    page.Fact("In all", "").From("TOTALTIME");
    page.Stars(page, { 0, page.TakeRoom(0.7f) }, "Star");
    // Fires ScoreOn four times, at 0.5, 1, 1.5 and 2 seconds.
    for (int step = 1; step <= 4; ++step)
        page.OnIntro().At(0.5f * step).Fire(Result, "ScoreOn");

    Page failure = MakeBox(package, "CHALRES_FAIL_SCN", "Out of time",
                           "A challenge may last half an hour at most.", 2, "KEYS_NO_BACK");
    // Both outcomes end in the same two choices. Neither page is given a way back, so these are
    // the only exits set here.
    for (Page* result : { &page, &failure })
    {
        result->Choice("Continue").Close().Fire(Result, "Continue");
        result->Choice("Try again").Close().Fire(Result, "Retry");
    }
}
}

void AddChallengePages(FrontEndPackage& package)
{
    AddStart(package);
    AddBoard(package);
    AddNameEntry(package);
    AddGroup(package, 1);
    AddGroup(package, 2);
    AddResults(package);
}
