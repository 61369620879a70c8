/*
 * Lists the missions of the current story step and lets the player choose one, or describes the
 * step if it has a single mission. Open collects the texts from the level's named data, writes the
 * rows and registers two event handlers, which work on the static log from then on. Choosing takes
 * two events: a row press plays a movie, at once or after a confirmation, and "Mission_Select_"
 * with the row's number then records the choice. The outcome is read with GetResult and
 * GetChosenMission, and this has to happen before Close, which resets both.
 */
#include "Game/MissionLogScreen.h"

#include "Game/src/GameLocal.h"
#include "GameDB/NamedData.h"
#include "GameUtils/OnScreenText.h"
#include "GameUtils/RowName.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuTools.h"
#include "MissionMgr/MissionMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <array>
#include <cstring>

namespace
{
constexpr int RowCount = StoryNode::MaxMissions;

struct Entry
{
    const char* m_pText = "";
    const char* m_pDescription = "";
    float m_textIndex = 0;
};

struct Log
{
    CeScreen* m_pScreen = nullptr;
    const StoryNode* m_pNode = nullptr; // null while it is closed
    MissionLogScreen::Result m_result = MissionLogScreen::CANCELLED;
    // Row of the chosen mission, counted from 0; -1 until there is one.
    int m_choice = -1;

    // Played once the player has agreed to leave his mission.
    CeMovie* m_pMovie = nullptr;
    CeScreen* m_pMovieOwner = nullptr;
} s_log;

NameTable s_menuTexts; // while it is open

bool IsSingle(const StoryNode& node)
{
    return node.m_missionCount == 1;
}

// Compares the mission of the row with the running one by name. A single mission never matches, so
// pressing its row cannot end the log with RETURN_TO_GAME.
bool IsBeingPlayed(const StoryNode& node, int row)
{
    return !IsSingle(node) && strcmp(node.GetMission(row).GetText(), LevelMgr::GetMissionName()) == 0;
}

bool IsMenuRecord(const NamedData& record)
{
    return record.StringEquals("Type", "FrontEndData");
}

// Each accepted record adds four texts in a fixed order: Text, Discription, Location and Textid as
// a whole number. The first record gets the indexes 0 to 3 and the second 4 to 7, and GetMenuText
// looks texts up by these indexes. A record that is passed over uses up no index, so a change to
// the filter or to the order of the keys moves the texts behind it.
void StoreMenuTexts()
{
    s_menuTexts.Init("MissionLogScreen::StringTable", HEAP_MAIN, 1024, 1024, 1024, 1024);
    int index = 0;
    for (const NamedData* record : LevelMgr::GetActiveNamedData())
    {
        const char* const name = record->GetText("Name");
        if (!IsMenuRecord(*record) || (!strstr(name, "Mission") && !strstr(name, "StoryMode")))
            continue;
        for (const char* key : { "Text", "Discription", "Location" })
            s_menuTexts.Insert(record->GetText(key), index++);
        s_menuTexts.Insert(RowName("%d", static_cast<int>(record->GetFloat("Textid"))), index++);
    }
}

Entry ReadEntry(const NamedData& record)
{
    return { record.GetText("Text"), record.GetText("Discription"), record.GetFloat("Textid") };
}

// A single mission is described under the name of its step.
std::array<Entry, RowCount> CollectEntries(const StoryNode& node)
{
    // A row for which no record is found keeps the empty texts of a new Entry, so the rows can be
    // written without a check for null.
    std::array<Entry, RowCount> entries;
    for (const NamedData* record : LevelMgr::GetActiveNamedData())
        for (int row = 0; row < node.m_missionCount && IsMenuRecord(*record); ++row)
        {
            const NameKey& key = IsSingle(node) ? node.m_name : node.GetMission(row);
            // Missions without a name are left out, as they could otherwise match records whose
            // text is empty. A record fills the first row that fits and no other; if two records
            // fit the same row, the later one replaces the earlier.
            if (*key.GetText() && !key.IsNone() && record->StringEquals("Text", key))
            {
                entries[row] = ReadEntry(*record);
                break;
            }
        }
    return entries;
}

// The number counts from 1 and is put into five variables with different patterns: row 2 goes to
// Item2Name, R2C2, R2C3, Index2 and Enable2.
void WriteRow(int number, const char* name, const char* note, const Entry& entry, bool isEnabled)
{
    CeScreen* const screen = s_log.m_pScreen;
    CeFrontEndMgr::SetScreenString(screen, RowName("Item%dName", number), name, true);
    CeFrontEndMgr::SetScreenString(screen, RowName("R%dC2", number), entry.m_pDescription, true);
    CeFrontEndMgr::SetScreenString(screen, RowName("R%dC3", number), note, true);
    CeFrontEndMgr::SetScreenFloat(screen, RowName("Index%d", number), entry.m_textIndex);
    CeFrontEndMgr::SetScreenBool(screen, RowName("Enable%d", number), isEnabled);
}

void WriteRows(const StoryNode& node)
{
    const bool isSingle = IsSingle(node);
    const std::array<Entry, RowCount> entries = CollectEntries(node);
    // Every row is written, even past the missions of this step, so that no name or description
    // from an earlier step stays on the screen.
    for (int row = 0; row < RowCount; ++row)
    {
        const Entry& entry = entries[row];
        // A single mission has its text in the note column, with the name left empty, and only the
        // first row is enabled. Otherwise the text is the name, and a row is enabled while its
        // mission is not complete.
        if (isSingle)
            WriteRow(row + 1, "", entry.m_pText, entry, row == 0);
        else
            WriteRow(row + 1, entry.m_pText, "ENC_compl_in_any_order", entry,
                     !MissionMgr::IsSubMissionComplete(row));
    }
    CeFrontEndMgr::SetScreenString(s_log.m_pScreen, "Objective", OnScreenText::GetObjectiveText(), true);
    CeFrontEndMgr::SetScreenBool(s_log.m_pScreen, "Objective_Visible", isSingle);
}

void PlayChoice()
{
    CeFrontEndMgr::PlayMovie(s_log.m_pMovie, CE_PLAY_ONCE, 0, false, s_log.m_pMovieOwner);
}

// Pressing the running mission returns to the game, and pressing a completed or single one does
// nothing. For another mission the movie is remembered, then played at once or after the player
// has confirmed.
void OnRowPressed(int row, const char* movie, CeScreen* screen)
{
    const StoryNode& node = *s_log.m_pNode;
    if (IsBeingPlayed(node, row))
    {
        s_log.m_result = MissionLogScreen::RETURN_TO_GAME;
        return;
    }
    if (IsSingle(node) || MissionMgr::IsSubMissionComplete(row))
        return;
    // Stored before the question is put, because OnConfirm is not told which row was pressed and
    // plays whatever is stored here.
    s_log.m_pMovie = CeFrontEndMgr::FindMovie(movie);
    s_log.m_pMovieOwner = screen;
    // The running mission can belong to a different step than the one listed, so its own step is
    // looked up.
    const StoryNode* const played = MissionMgr::FindStoryNodeOfMission(NameKey(LevelMgr::GetMissionName()));
    if (!played)
        return;
    // The question is asked only if the running mission is still incomplete; otherwise the movie
    // starts without it.
    for (int other = 0; other < RowCount; ++other)
        if (IsBeingPlayed(*played, other) && !MissionMgr::IsSubMissionComplete(other))
        {
            DisplayNamedScreen("MISSIONLOGMSGBOX_SCN", PRIORITY_PAGE);
            return;
        }
    PlayChoice();
}
}

void MissionLogScreen::Open()
{
    s_log = { CeFrontEndMgr::FindScreen("PM_MISSION"), MissionMgr::GetCurrentStoryNode() };
    if (!s_log.m_pScreen || !s_log.m_pNode)
        return; // as cancelled: nothing else could end it
    s_log.m_result = OPEN;
    StoreMenuTexts();
    WriteRows(*s_log.m_pNode);
    // The way back is offered only if the log was opened from the pause menu.
    CeFrontEndMgr::SetScreenBool(s_log.m_pScreen, "BoolBack", g_game.m_previousState == GAME_PAUSE_MENU);
    GameEventManager::Register("MissionLog", OnEvent);
    GameEventManager::Register("MissionLogConfirmationScreen", OnConfirm);
    CeFrontEndMgr::DisplayScreen(s_log.m_pScreen, PRIORITY_PAGE);
}

void MissionLogScreen::Close()
{
    CeFrontEndMgr::RemoveScreen(s_log.m_pScreen);
    s_log = {};
    s_menuTexts.Free();
}

const char* MissionLogScreen::GetMenuText(int index)
{
    return s_menuTexts.GetText(index);
}

MissionLogScreen::Result MissionLogScreen::GetResult()
{
    return s_log.m_result;
}

int MissionLogScreen::GetChosenMission()
{
    return s_log.m_choice;
}

void MissionLogScreen::OnEvent(const char* data, CeScreen* screen)
{
    // Close does not unregister the handlers; the null node is what turns away events that arrive
    // while the log is closed.
    if (!data || !s_log.m_pNode)
        return;
    if (strcmp(data, "Cancel") == 0)
        s_log.m_result = CANCELLED;
    const bool isFromMenu =
        g_game.m_previousState == GAME_PAUSE_MENU || g_game.m_previousState == GAME_OPTIONS;
    if (const char* const movie = GetTextAfter("B#", data); movie && isFromMenu)
        PlayNamedMovie(movie, screen);
    for (int row = 0; row < RowCount; ++row)
    {
        // Events count rows from 1 and the log from 0: "Mission_Select_2" stores the choice 1, and
        // "2#" followed by a movie presses row 1 with that movie.
        if (strcmp(data, RowName("Mission_Select_%d", row + 1)) == 0)
        {
            s_log.m_result = MISSION_CHOSEN;
            s_log.m_choice = row;
        }
        else if (const char* const movie = GetTextAfter(RowName("%d#", row + 1), data))
            OnRowPressed(row, movie, screen);
    }
}

// Relies on the movie that OnRowPressed has stored. With an answer other than "Yes" it stays
// unplayed, and the next press that gets that far replaces it.
void MissionLogScreen::OnConfirm(const char* data, CeScreen*)
{
    if (data && strcmp(data, "Yes") == 0)
        PlayChoice();
}
