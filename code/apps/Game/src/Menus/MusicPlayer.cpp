/*
 * Shows the tracks of the jukebox as a menu list and plays the selected one. Open hands UpdateList
 * to the common item list, and its phase argument decides whether the list is filled, closed or
 * checked for a new row. The inGame flag is kept from Open on, because both Fill and Exit depend
 * on it.
 */
#include "Game/MusicPlayer.h"

#include "Audio/AudioManager.h"
#include "Game/Game.h"
#include "Game/Jukebox.h"
#include "GameAudio/Subtitles.h"
#include "GameUtils/ItemList.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstring>

using CeFrontEnd::ItemList;

namespace
{
constexpr const char* Tracks[Jukebox::TrackCount] = {
    "COL_MUS_TK1", "COL_MUS_TK2", "COL_MUS_TK3", "COL_MUS_TK4",  "COL_MUS_TK5",  "COL_MUS_TK6",
    "COL_MUS_TK7", "COL_MUS_TK8", "COL_MUS_TK9", "COL_MUS_TK10", "COL_MUS_TK11", "COL_MUS_TK12",
};

bool s_inGame;
int s_shownRow;

void Fill(ItemList* list)
{
    list->RemoveItems();
    // Forgets the row of the previous list, so that the same row number has its lock state written
    // again.
    s_shownRow = -1;
    Jukebox::SetOpen(true);
    if (s_inGame)
        AudioManager::PostEventByName("Pause_FE_JukeboxStart", AudioManager::GetGlobalObject());
    Jukebox::CollectTracks();
    for (int track = 0; track < Jukebox::TrackCount; ++track)
        Game::AddMenuRow(list, Tracks[track], "COL_MUS_TK_LOCKED", !Jukebox::IsCollected(track));
}

void UpdateList(ItemList* list, int phase, int row)
{
    if (phase == ITEM_LIST_FILL)
        Fill(list);
    else if (phase == ITEM_LIST_CLOSE)
        Jukebox::SetOpen(false);
    else if (row != s_shownRow)
    {
        s_shownRow = row;
        // The lock state is read from the text of the row: "COL_MUS_TK_LOCKED" contains "_LOCKED".
        // A row outside the list has no text and counts as locked.
        const char* text = row >= 0 && row < list->GetItemCount() ? list->GetItem(row).m_pText : nullptr;
        CeFrontEndMgr::SetScreenBool(list->GetScreen(), "locked_option", !text || strstr(text, "_LOCKED"));
    }
}
}

void MusicPlayer::Open(CeScreen* screen, bool inGame)
{
    s_inGame = inGame;
    SetCommonItemList(screen, UpdateList, false);
    Subtitles::Hide();
}

void MusicPlayer::PlaySelected()
{
    if (ItemList* list = ItemList::GetCurrent())
        Jukebox::PlayTrack(list->GetSelectedIndex());
}

void MusicPlayer::Exit()
{
    if (!s_inGame)
        Jukebox::ResumeFrontEndMusic();
}
