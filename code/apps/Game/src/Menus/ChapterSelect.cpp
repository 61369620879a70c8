/*
 * Runs the chapter list, which serves both the story and the challenges, and the choice of
 * leaderboard. Opening a list sets its kind and hands ListCallback to the common item list, which
 * calls back to fill the rows and to follow the highlighted one. Each newly highlighted row
 * updates the finds, picture, music and pending board. All of this shares s_selection, where
 * chapters count from 0, while texts and the game's own calls count from 1.
 */
#include "ChapterSelect.h"

#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "Game/OnlineFlow.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/ItemList.h"
#include "GameUtils/RowName.h"
#include "LeaderboardScreen.h"
#include "MenuTools.h"
#include "MissionMgr/MissionMgr.h"
#include "SoundEngine/SoundEngine.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstdio>
#include <cstring>
#include <iterator>
#include <string>
#include <utility>

using CeFrontEnd::ItemList;

namespace
{
constexpr int SameScreenAgain = -2; // as the row of a filling
// The picture after those of the chapters, shared by all locked rows.
constexpr int LockedImage = MissionMgr::ChapterCount;
constexpr std::uint32_t LockedColour = 0xFF404040;

constexpr AkUniqueID MusicStateGroup = 0xD3C442A6;
constexpr AkUniqueID LayerStates[] = { 0x09A2C03E, 0xEDBB1592, 0xC7F2DF56 };
constexpr AkUniqueID ChapterStates[MissionMgr::ChapterCount] = {
    0xD7E78174, 0xD7E78177, 0xD7E78176, 0xD7E78171, 0xD7E78170, 0xD7E78173,
    0xD7E78172, 0xD7E7817D, 0xD7E7817C, 0x5570C9AC, 0x5570C9AD, 0x5570C9AE,
};

// m_goesOffline holds for one filling of the list and then returns to true. m_board is the last
// board read from the screen, with -1 for none yet.
struct Selection
{
    int m_chapter = ChapterSelect::NoChapter;
    bool m_isOnSecondImage = false; // two images take turns, to fade from one to the other
    bool m_listsChallenges = false;
    bool m_goesOffline = true;
    int m_layer = 0;
    int m_board = -1;
    char m_finds[32] = "";
} s_selection;

bool IsOpen(int chapter)
{
    if (s_selection.m_listsChallenges)
        return g_gameSettings.IsPickupFound(RowName("FEMO_chal%d", chapter + 1));
    // The furthest chapter counts from 1: at 3, the rows 0, 1 and 2 are open. Without any story
    // progress none is.
    return g_gameSettings.m_storyProgress != 0 && chapter < MissionMgr::GetFurthestChapter();
}

void Fill(ItemList* list)
{
    for (int chapter = 0; chapter < MissionMgr::ChapterCount; ++chapter)
    {
        const bool isOpen = IsOpen(chapter);
        list->AddItem(RowName(isOpen ? "CHP_%d_FE_NA" : "CHP_%d_LOCKED", chapter + 1),
                      isOpen ? ItemList::DefaultColour : LockedColour, true);
    }
    // Filling the challenge list goes offline unless KeepOnlineState was called since the last
    // filling. The exchange comes first, so a story list uses up that exception too.
    if (std::exchange(s_selection.m_goesOffline, true) && s_selection.m_listsChallenges)
        OnlineFlow::GoOffline();
}

void ShowFinds(CeScreen* screen, bool isLocked)
{
    int found = 0;
    int total = 0;
    if (!isLocked)
        Game::CountChapterFinds(s_selection.m_chapter + 1, &found, &total);
    snprintf(s_selection.m_finds, sizeof s_selection.m_finds, "%d / %d", found, total);
    CeFrontEndMgr::SetScreenString(screen, "Collect", total ? s_selection.m_finds : "", false);
    CeFrontEndMgr::SetScreenString(screen, "CollectMsg", total ? "COL_FOUND" : "", true);
}

void ShowImage(int image, bool onSecond, const char* movieSuffix)
{
    CeScreen* const screen = CeFrontEndMgr::FindScreen("ChapterImage_SCN");
    CeFrontEndMgr::SetScreenFloat(screen, onSecond ? "Image2" : "Image1", static_cast<float>(image));
    PlayMovieOfScreen(screen, movieSuffix);
}

// Each chapter has two boards side by side: chapter 3 with ofChapter 1 gives board 7.
void SelectBoard(int ofChapter)
{
    if (s_selection.m_chapter < MissionMgr::ChapterCount)
        LeaderboardScreen::SetPendingBoard(2 * s_selection.m_chapter + ofChapter);
}

void Highlight(ItemList* list, int row, const char* firstMovie)
{
    // The list reports its row again and again; without the last test the movie would restart on
    // each update.
    if (row < 0 || row >= list->GetItemCount() || row == s_selection.m_chapter)
        return;
    const bool isFirst = std::exchange(s_selection.m_chapter, row) == ChapterSelect::NoChapter;
    // The first picture goes to image 1, the next to image 2, then back to 1. The movie suffix
    // below must match, as it fades from the old image to the new.
    const bool onSecond = s_selection.m_isOnSecondImage = !isFirst && !s_selection.m_isOnSecondImage;
    // Read from the row's text, so the "LOCKED" in the names that Fill gives must stay.
    const bool isLocked = strstr(list->GetItem(row).m_pText, "LOCKED");

    ShowFinds(list->GetScreen(), isLocked);
    CeFrontEndMgr::SetScreenBool(list->GetScreen(), "locked_option", isLocked);
    // A locked row leaves the music of the last open one playing.
    if (!isLocked)
        AK::SoundEngine::SetState(MusicStateGroup, ChapterStates[row]);
    SelectBoard(0);
    ShowImage(isLocked ? LockedImage : row, onSecond,
              isFirst    ? firstMovie
              : onSecond ? "_Show2from1"
                         : "_Show1from2");
}
}

void ChapterSelect::Init()
{
    s_selection = {};
}

void ChapterSelect::OpenStory(CeScreen* screen, bool keepSelection)
{
    s_selection.m_listsChallenges = false;
    SetCommonItemList(screen, ListCallback, keepSelection);
}

// The kind of list and the online exception are set before the list is, since filling it reads
// both.
void ChapterSelect::OpenChallenges(CeScreen* screen, bool keepSelection)
{
    s_selection.m_listsChallenges = true;
    if (keepSelection)
        KeepOnlineState();
    SetCommonItemList(screen, ListCallback, keepSelection);
}

void ChapterSelect::Exit()
{
    CommonList::Reset();
    MissionMgr::LeaveChallengeMode();
    AK::SoundEngine::SetState(MusicStateGroup, LayerStates[s_selection.m_layer]);
}

void ChapterSelect::ListCallback(ItemList* list, int phase, int row)
{
    if (phase == ITEM_LIST_UPDATE)
        Highlight(list, row, "_Show1");
    else if (phase == ITEM_LIST_FILL)
    {
        // Forgetting the chapter makes Highlight accept the same row again and treat it as the
        // first one. When the same screen is filled again, the former row thus comes back on image
        // 1 with the quick movie.
        const int former = std::exchange(s_selection.m_chapter, NoChapter);
        Fill(list);
        if (row == SameScreenAgain)
            Highlight(list, former, "_Show_Quick");
    }
}

void ChapterSelect::KeepOnlineState()
{
    s_selection.m_goesOffline = false;
}

int ChapterSelect::GetCurrent()
{
    return s_selection.m_chapter;
}

void ChapterSelect::SetCurrent(int chapter)
{
    s_selection.m_chapter = chapter;
}

void ChapterSelect::ShowCurrent()
{
    SelectBoard(0);
    ShowImage(s_selection.m_chapter, false, "_Show1");
}

void ChapterSelect::StartCurrent(bool challenge)
{
    FrontEnd::RequestStart(s_selection.m_chapter + 1, challenge);
    g_frontEndFlow.m_nextVideo[0] = '\0';
}

// With no list or no selected row the movie plays all the same; only a row whose text holds
// "_LOCKED" stops it. The movie that confirms a chapter also stores the row as the current one.
void ChapterSelect::PlayIfUnlocked(const char* movie, CeScreen* screen)
{
    ItemList* const list = ItemList::GetCurrent();
    const char* const selected = list ? list->GetSelectedValue() : nullptr;
    if (selected && strstr(selected, "_LOCKED"))
        return;
    if (selected && strcmp(movie, "ChapterSelect_DoSelect") == 0)
        SetCurrent(list->GetSelectedIndex());
    PlayNamedMovie(movie, screen);
}

void ChapterSelect::SelectLastLayer(const char* pattern, CeScreen* screen)
{
    // Three states make this index 2, so "%d" in the pattern becomes "2". Exit later returns the
    // music to this layer.
    s_selection.m_layer = std::size(LayerStates) - 1;
    AK::SoundEngine::SetState(MusicStateGroup, LayerStates[s_selection.m_layer]);
    std::string movie = pattern; // a package's text: never a format
    if (const std::size_t place = movie.find("%d"); place != std::string::npos)
        movie.replace(place, 2, std::to_string(s_selection.m_layer));
    PlayNamedMovie(movie.c_str(), screen);
}

void LeaderboardSelect::Open(CeScreen* screen)
{
    SetCommonItemList(screen, ListCallback, false);
}

// Closing the boards keeps the online state, or the next filling of the challenge list would go
// offline. In the other phases the screen's own value is read, and the pending board changes only
// when that value does.
void LeaderboardSelect::ListCallback(ItemList* list, int phase, int)
{
    if (phase == ITEM_LIST_FILL)
        s_selection.m_board = -1;
    else if (phase == ITEM_LIST_CLOSE)
        ChapterSelect::KeepOnlineState();
    else if (float value; CeFrontEndMgr::GetScreenFloat(list->GetScreen(), "Selection", &value))
    {
        const int board = static_cast<int>(value);
        if (std::exchange(s_selection.m_board, board) != board)
            SelectBoard(board);
    }
}
