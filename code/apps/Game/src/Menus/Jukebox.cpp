/*
 * Keeps a table of the music tracks the player has found, built by scanning the active level data,
 * and posts a track's audio event on request. CollectTracks fills the table that the other track
 * methods read, so a newly found track shows up only after it has run again.
 */
#include "Game/Jukebox.h"

#include "Audio/AudioManager.h"
#include "GameDB/NamedData.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "ceFrontEnd/BmpFontMgr.h"

#include <algorithm>
#include <cstdio>

namespace
{
const char* s_events[Jukebox::TrackCount]; // in the level data; null for a track that was not found
bool s_isOpen;
}

void Jukebox::CollectTracks()
{
    std::ranges::fill(s_events, nullptr);
    // A pickup counts when PickupStr carries a number from 1 to TrackCount and the settings say it
    // was found; COL_MUS_TK1 goes to slot 0.
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
        if (int number; node->StringEquals("Type", "Pickup") &&
                        node->StringEquals("PickupType", "MusicTrack") &&
                        sscanf(node->GetText("PickupStr"), "COL_MUS_TK%d", &number) == 1 && number >= 1 &&
                        number <= TrackCount && g_gameSettings.IsPickupFound(node->GetText("Name")))
            s_events[number - 1] = node->GetText("WWString");
    UpdateCountToken();
}

void Jukebox::UpdateCountToken()
{
    static char s_count[12];
    snprintf(s_count, sizeof s_count, "%d",
             TrackCount - static_cast<int>(std::ranges::count(s_events, nullptr)));
    BmpFontMgr::SetToken("[MUSIC_CNT]", s_count, true);
}

bool Jukebox::IsCollected(int track)
{
    return track >= 0 && track < TrackCount && s_events[track];
}

void Jukebox::SetOpen(bool open)
{
    s_isOpen = open;
}

void Jukebox::PlayTrack(int track)
{
    // A track whose event name is empty counts as collected but posts nothing.
    if (s_isOpen && IsCollected(track) && *s_events[track])
        AudioManager::PostEventByName(s_events[track]);
}

void Jukebox::ResumeFrontEndMusic()
{
    AudioManager::PostEventByName("Resume_FE_JukeboxEnd");
}
