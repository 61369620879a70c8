/*
 * Shows the stored challenge times of one chapter as rows on a front end screen. Show copies the
 * times into the static board and blanks the rows; the "Update" event then makes Refresh format
 * each time and write it with its stars. Hide only drops the owner, and without an owner Refresh
 * writes nothing.
 */
#include "MiniScoreboard.h"

#include "GameUtils/GameSettings.h"
#include "GameUtils/RaceTime.h"
#include "GameUtils/RowName.h"
#include "LeaderboardScreen.h"
#include "MenuTools.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <cstring>

namespace
{
constexpr int MaxRows = GameSettings::ChallengeResults;

struct Board
{
    CeScreen* m_pOwner;
    int m_chapter;
    int m_rowCount;
    std::int32_t m_times[MaxRows]; // in milliseconds
    char m_timeTexts[MaxRows][16];
} s_board;

CeScreen* FindFriendsScreen()
{
    return CeFrontEndMgr::FindScreen("CS_LB_Friends_SCN");
}

void WriteRow(CeScreen* screen, int row, const char* time, float stars)
{
    // The first character serves as the flag: an empty text starts with the terminating zero and
    // so disables the row.
    CeFrontEndMgr::SetScreenBool(screen, RowName("Enabled%d", row), *time);
    CeFrontEndMgr::SetScreenString(screen, RowName("Name%d", row), "", false); // they are all the player's
    CeFrontEndMgr::SetScreenString(screen, RowName("Time%d", row), time, false);
    CeFrontEndMgr::SetScreenFloat(screen, RowName("FRDS_STAR%d", row), stars);
}

void ClearRows()
{
    for (int row = 1; row <= LeaderboardScreen::ScreenRows; ++row)
        WriteRow(s_board.m_pOwner, row, "", 0);
}
}

void MiniScoreboard::Init()
{
    s_board = {};
    GameEventManager::Register("MiniScoreboard", OnEvent);
}

void MiniScoreboard::Show(CeScreen* screen, int chapter)
{
    // Members not named here become zero, so the row count starts again and no time of the chapter
    // shown before remains.
    s_board = { .m_pOwner = screen, .m_chapter = chapter };
    CeFrontEndMgr::SetScreenString(FindFriendsScreen(), "Busy", "FE_LDR_BRD_BSY", true);
    if (!screen)
        return;
    ClearRows();
    // The results are read one place further on: chapter 0 takes m_challengeResults[1].
    if (chapter >= 0 && chapter < MissionMgr::ChapterCount)
        for (const std::int32_t time : g_gameSettings.m_challengeResults[chapter + 1])
        {
            // -1 marks an unused place, and nothing after it is read.
            if (time == -1)
                break;
            s_board.m_times[s_board.m_rowCount++] = time;
        }
    PlayNamedMovie("CS_LB_FriendsList_intro");
}

void MiniScoreboard::Hide()
{
    s_board.m_pOwner = nullptr;
}

void MiniScoreboard::OnEvent(const char* name, CeScreen*)
{
    if (name && strcmp(name, "Update") == 0)
        Refresh();
}

void MiniScoreboard::Refresh()
{
    if (!s_board.m_pOwner)
        return;
    ClearRows();
    CeScreen* const screen = FindFriendsScreen();
    CeFrontEndMgr::SetScreenString(screen, "Title2", "FE_LDR_TIME", true);
    for (int i = 0; i < s_board.m_rowCount; ++i)
    {
        FormatRaceTime(s_board.m_timeTexts[i], s_board.m_times[i]);
        // The rating is looked up with twice the chapter, so chapter 3 asks for 6. One is added to
        // it, while cleared rows hold 0 stars.
        WriteRow(screen, i + 1, s_board.m_timeTexts[i],
                 ChallengeMgr::GetStarRating(s_board.m_times[i], 2 * s_board.m_chapter) + 1);
    }
}
