/*
 * Drives the scoreboard screens by the command words that they send. An Init command runs Begin,
 * which clears the page and, for a local board, has GetResults put rows into s_board; SetResults
 * then starts the ready movie, and the "Update" command makes Refresh write rows and titles out.
 * For an online board Begin fetches nothing: Update goes offline, waits for the flow to resolve
 * and lets SendBack play the way out. A null m_pScreen in s_board stops Refresh, SetResults and
 * the state steps of Update.
 */
#include "LeaderboardScreen.h"

#include "ChapterSelect.h"
#include "Game/FrontEnd.h"
#include "Game/OnlineFlow.h"
#include "GameUtils/RaceTime.h"
#include "GameUtils/RowName.h"
#include "MenuTools.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/ScoreRow.h"
#include "NameEntry.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace
{
constexpr int PageRows = 10;
constexpr int NoBoard = -1;
constexpr int LastBoard = 22;
constexpr float NoStars = 10; // for a row that is not there

enum State
{
    IDLE,
    WAITING_FOR_ONLINE_FLOW,
    ONLINE_BOARD,
    LOCAL_BOARD,
};

enum Filter
{
    FILTER_WORLD,
    FILTER_FRIENDS,
    FILTER_NEIGHBOURS,
    FILTER_COUNT,
};
constexpr const char* FilterTitles[FILTER_COUNT] = { "FE_LDR_BRD_WL", "FE_LDR_BRD_FL", "FE_LDR_BRD_PL" };

struct Board
{
    State m_state = IDLE;
    CeScreen* m_pScreen = nullptr;
    int m_index = 0;
    // Lies past the last index that gets a title, so a Refresh before the first GetResults writes
    // an empty one.
    int m_shownIndex = LastBoard + 2;
    int m_pendingIndex = NoBoard;
    bool m_isLocal = false;
    bool m_isBusy = false;        // with a request
    bool m_staysOnResult = false; // no other board can be stepped to
    bool m_returnsToChallenges = false;

    // Refresh turns this back to FILTER_WORLD after a page of neighbours, while m_filterCycle
    // keeps its place.
    int m_filter = FILTER_WORLD;
    int m_filterCycle = FILTER_WORLD; // as the arrows have chosen it
    int m_firstRank = 1;
    int m_previousFirstRank = 1;
    bool m_pagesDown = false;

    ScoreRow m_rows[PageRows] = {};
    int m_rowCount = 0;
    Scoreboard::Entry* m_pResult = nullptr;
    bool m_resultWaits = false; // for its name
} s_board;

// What the screen shows from here.
struct Texts
{
    char m_ranks[PageRows][12];
    char m_values[PageRows][24];
    char m_title[24];
} s_texts;

char s_readyMovie[64];
char s_loadingMovie[64];

// Collects what was left for this screen: a board index and a new result. Each source is emptied
// as it is read, so nothing is taken twice. Begin calls this before GetResults, so that the first
// rows belong to the pending board.
void TakeOver()
{
    if (const int pending = std::exchange(s_board.m_pendingIndex, NoBoard); pending != NoBoard)
        s_board.m_index = pending;
    // Without a new one the last stays: it may still wait for its name.
    if (Scoreboard::Entry* const result = std::exchange(ChallengeMgr::PendingResult, nullptr))
    {
        s_board.m_pResult = result;
        s_board.m_resultWaits = true;
    }
}

// The number counts from 1, as the screen's variables do, while m_rows counts from 0. A null row
// switches the line off and blanks its name.
void WriteRow(int number, const ScoreRow* row, const char* rank, const char* value, float stars)
{
    CeScreen* const screen = s_board.m_pScreen;
    CeFrontEndMgr::SetScreenBool(screen, RowName("Enabled%d", number), row);
    CeFrontEndMgr::SetScreenBool(screen, RowName("Highlight%d", number), row && row->m_highlight == 1);
    CeFrontEndMgr::SetScreenString(screen, RowName("Rank%d", number), rank, false);
    CeFrontEndMgr::SetScreenWideString(screen, RowName("Name%d", number), row ? row->m_name : L"");
    CeFrontEndMgr::SetScreenString(screen, RowName("Time%d", number), value, false);
    CeFrontEndMgr::SetScreenFloat(screen, RowName("Star%d", number), stars);
}

void WriteScore(int index)
{
    const ScoreRow& row = s_board.m_rows[index];
    auto& value = s_texts.m_values[index];
    snprintf(s_texts.m_ranks[index], sizeof s_texts.m_ranks[index], "%d", row.m_rank);
    // Times are held negated and turned back for display and for the star rating: a stored -83.5
    // is formatted as 83.5. Points on negative boards are printed as they are.
    if (s_board.m_index >= 0)
        FormatRaceTime(value, -row.m_value);
    else
        snprintf(value, sizeof value, "%d", static_cast<int>(row.m_value));
    WriteRow(index + 1, &row, s_texts.m_ranks[index], value,
             ChallengeMgr::GetStarRating(-row.m_value, s_board.m_shownIndex));
}

// Goes over all ScreenRows lines, not just the ten of a page, so that a longer list on the screen
// keeps no leftovers.
void ClearRows()
{
    for (int number = 1; number <= LeaderboardScreen::ScreenRows; ++number)
        WriteRow(number, nullptr, "", "", NoStars);
}

void WriteTitles(const char* board, const char* filter, const char* column)
{
    CeFrontEndMgr::SetScreenString(s_board.m_pScreen, "ChalHead", board, true);
    CeFrontEndMgr::SetScreenString(s_board.m_pScreen, "ChalHead2", filter, true);
    CeFrontEndMgr::SetScreenString(s_board.m_pScreen, "TimeScore", column, true);
}

// When the count is 0, m_rows and m_rowCount stay as they were, so a caller that wants an empty
// page must zero the count first. The ready movie plays in both cases.
void SetResults(const ScoreRow* rows, int count)
{
    if (!s_board.m_pScreen)
        return;
    if (count > 0)
    {
        s_board.m_rowCount = std::min(count, PageRows);
        std::copy_n(rows, s_board.m_rowCount, s_board.m_rows);
    }
    if (std::exchange(s_board.m_pagesDown, false) && count == 0)
        s_board.m_firstRank = s_board.m_previousFirstRank;
    PlayNamedMovie(s_readyMovie);
}

// No service answers: only the screen's "Update" ends the wait.
void RequestOnlineResults(int filter, int firstRank)
{
    s_board.m_firstRank = s_board.m_previousFirstRank = firstRank;
    s_board.m_filter = filter;
    PlayNamedMovie(s_loadingMovie);
    for (int number = 1; number <= LeaderboardScreen::ScreenRows; ++number)
        CeFrontEndMgr::SetScreenBool(s_board.m_pScreen, RowName("Highlight%d", number), false);
    // Holds off board steps and the online commands until Refresh or Back clears it.
    s_board.m_isBusy = true;
}

// A local negative board has no rows to build, but still passes through SetResults so that the
// ready movie plays. When BuildScoreboard returns null, nothing more happens here and the movie
// does not start.
void GetResults(int filter = FILTER_WORLD, int firstRank = 1)
{
    const int index = s_board.m_shownIndex = s_board.m_index;
    if (!s_board.m_isLocal)
        RequestOnlineResults(filter, firstRank);
    else if (index < 0)
        SetResults(nullptr, 0);
    else if (const ScoreRow* const rows = ChallengeMgr::BuildScoreboard(index))
        SetResults(rows, ChallengeMgr::CountEntries(index));
}

void GetOtherResults(int filter)
{
    // SetResults keeps the old count when nothing arrives, so without this the rows of the
    // previous board would stay under the new title.
    s_board.m_rowCount = 0;
    GetResults(filter);
}

void Begin(CeScreen* screen, State state, bool isResult)
{
    // Has to be set before WriteTitles and ClearRows, which write to this screen.
    s_board.m_pScreen = screen;
    s_board.m_state = state;
    s_board.m_isLocal = state == LOCAL_BOARD;
    s_board.m_staysOnResult = s_board.m_returnsToChallenges = isResult;
    s_board.m_filterCycle = FILTER_WORLD;
    s_board.m_rowCount = 0;
    WriteTitles("", "", "FE_LDR_TIME");
    ClearRows();
    TakeOver();
    if (s_board.m_isLocal)
        GetResults();
}

void Back(CeScreen*)
{
    s_board.m_pScreen = nullptr;
    s_board.m_state = IDLE;
    s_board.m_filterCycle = FILTER_WORLD;
    s_board.m_rowCount = 0;
    s_board.m_returnsToChallenges = s_board.m_isBusy = false;
    TakeOver();
}

void SendBack()
{
    s_board.m_state = IDLE;
    // Update cleared this flag when it went offline. Set again, it lets Scoreboard_Item_Selected
    // open the play screen and close this one.
    s_board.m_returnsToChallenges = true;
    TakeOver();
    ChapterSelect::KeepOnlineState();
    PlayMovieOfScreen(s_board.m_pScreen, "_BCKMOV");
}

// Boards go by twos, so an even index stays even. From 22 a step right gives 24, which wraps to 0;
// from 0 a step left gives -2, which wraps to 22.
template<int Step>
void StepBoard(CeScreen*)
{
    if (s_board.m_staysOnResult || s_board.m_isBusy)
        return;
    const int index = s_board.m_index + 2 * Step;
    s_board.m_index = index < 0 ? LastBoard : index > LastBoard ? 0 : index;
    GetOtherResults(s_board.m_filter);
}

// The page starts ten ranks earlier but not before the first: from rank 6 it goes to max(6 - 10,
// 1) = 1.
void PageUp(CeScreen*)
{
    if (s_board.m_firstRank == 1)
        return;
    if (s_board.m_filter == FILTER_NEIGHBOURS)
        GetOtherResults(FILTER_NEIGHBOURS);
    else
        GetResults(s_board.m_filter, std::max(s_board.m_firstRank - PageRows, 1));
}

void PageDown(CeScreen*)
{
    // A page that is not full has nothing below it. From a full one that starts at rank 1 the next
    // request starts at 11.
    if (s_board.m_rowCount != PageRows)
        return;
    s_board.m_pagesDown = true;
    if (s_board.m_filter != FILTER_NEIGHBOURS)
        GetResults(s_board.m_filter, s_board.m_firstRank + PageRows);
}

template<int Step>
void StepFilter(CeScreen*)
{
    // From FILTER_WORLD a step left gives (0 - 1 + 3) % 3 = 2, the neighbours.
    s_board.m_filterCycle = (s_board.m_filterCycle + Step + FILTER_COUNT) % FILTER_COUNT;
    GetOtherResults(s_board.m_filterCycle);
}

// Runs when the name entry that Update opened is done. The name goes into the result entry itself,
// cut to MaxName characters, and the rows are then fetched again from rank 1 to show it.
void OnNameEntered(const wchar_t* name)
{
    if (s_board.m_pResult)
        WStrCopyN(Scoreboard::Entry::MaxName + 1, s_board.m_pResult->m_name, name);
    g_frontEndFlow.m_scoreboardsChanged = true;
    GetResults();
}

constexpr MenuCommand Commands[] = {
    { "Init_Challenge_Result", [](CeScreen* screen) { Begin(screen, LOCAL_BOARD, true); } },
    { "Init_LocalChallenge", [](CeScreen* screen) { Begin(screen, LOCAL_BOARD, false); } },
    { "Init_Challenge", [](CeScreen* screen) { Begin(screen, ONLINE_BOARD, false); } },
    { "Back", Back },
    { "Left", StepBoard<-1> },
    { "Right", StepBoard<1> },
    { "Update", [](CeScreen*) { LeaderboardScreen::Refresh(); } },
};

constexpr MenuCommand OnlineCommands[] = {
    { "Up", PageUp },
    { "Down", PageDown },
    { "FilterLeft", StepFilter<-1> },
    { "FilterRight", StepFilter<1> },
    { "ViewFriends", [](CeScreen*) { GetOtherResults(FILTER_FRIENDS); } },
    { "ViewSelf", [](CeScreen*) { GetOtherResults(FILTER_NEIGHBOURS); } },
};
}

void LeaderboardScreen::Init()
{
    // The reset comes before TakeOver, which may pick up a result that already waits; the other
    // way round it would be lost.
    s_board = {};
    GameEventManager::Register("Scoreboard", OnScoreboardEvent);
    GameEventManager::Register("Scoreboard_Item_Selected", Scoreboard_Item_Selected);
    TakeOver();
}

void LeaderboardScreen::Term()
{
    s_board.m_pScreen = nullptr;
}

void LeaderboardScreen::Update()
{
    // Stands before the screen check, so a result gets its name even when no board is up. The flag
    // is cleared as it is read, so the entry opens once for each result.
    if (std::exchange(s_board.m_resultWaits, false))
        NameEntry::Open(OnNameEntered);
    if (!s_board.m_pScreen || CeFrontEndMgr::FindTopInputScreen() != s_board.m_pScreen)
        return;
    if (s_board.m_state == ONLINE_BOARD)
    {
        OnlineFlow::GoOffline();
        s_board.m_state = WAITING_FOR_ONLINE_FLOW;
        s_board.m_returnsToChallenges = false;
        TakeOver();
    }
    else if (s_board.m_state == WAITING_FOR_ONLINE_FLOW && OnlineFlow::IsResolved())
        SendBack();
}

void LeaderboardScreen::SetPendingBoard(int board)
{
    s_board.m_pendingIndex = board;
}

void LeaderboardScreen::OnScoreboardEvent(const char* command, CeScreen* screen)
{
    // From "Movies;A;B" A becomes the ready movie and B the loading one.
    if (const char* names = GetTextAfter("Movies;", command))
    {
        TakeField(&names, s_readyMovie);
        TakeField(&names, s_loadingMovie); // a third name is never played
    }
    else if (!RunMenuCommand(Commands, command, screen) && !s_board.m_isLocal && !s_board.m_isBusy)
        RunMenuCommand(OnlineCommands, command, screen);
}

void LeaderboardScreen::Scoreboard_Item_Selected(const char*, CeScreen* screen)
{
    if (!s_board.m_returnsToChallenges)
        return;
    if (const char* const group = ChallengeMgr::GetPlayScreenName())
        DisplayNamedScreen(group, PRIORITY_MENU, true);
    CeFrontEndMgr::CloseScreen(screen);
}

void LeaderboardScreen::Refresh()
{
    if (!s_board.m_pScreen)
        return;
    // Blanks every line first, because the loop fills no more than m_rowCount of them.
    ClearRows();
    for (int index = 0; index < s_board.m_rowCount; ++index)
        WriteScore(index);
    const int shown = s_board.m_shownIndex;
    // Indices 0 to 23 have a title. Both 4 and 5 halve to 2 and so get number 3: 4 gives
    // FEMO_chal3, 5 gives FE_LDR_3_SC.
    const bool hasTitle = shown >= 0 && shown <= LastBoard + 1;
    snprintf(s_texts.m_title, sizeof s_texts.m_title, shown % 2 ? "FE_LDR_%d_SC" : "FEMO_chal%d",
             shown / 2 + 1);
    WriteTitles(hasTitle ? s_texts.m_title : "", FilterTitles[s_board.m_filter],
                s_board.m_index >= 0 ? "FE_LDR_TIME" : "FE_LDR_BRD_SCO");

    if (s_board.m_filter == FILTER_NEIGHBOURS && s_board.m_rowCount > 0)
    {
        // Once its title is written, a page of neighbours is treated as a page of the world list,
        // so that paging goes on from it. If its first row has rank 37, Up asks for 27 and Down
        // for 47.
        s_board.m_filter = FILTER_WORLD;
        s_board.m_firstRank = s_board.m_rows[0].m_rank;
    }
    s_board.m_isBusy = false;
}
