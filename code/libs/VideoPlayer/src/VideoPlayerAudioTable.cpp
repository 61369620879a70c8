/*
 * Maps a video's name to audio events, each with the frame at which it is due, and keeps track of
 * the sounds they start. Load has to follow Init, which clears the table; Find then gives the
 * player an entry, Begin rewinds it, and PostFrameEvents posts what has come due. The audio
 * callback reports back: markers show and hide subtitles, and the end of an event lowers the count
 * that IsGameWaiting looks at.
 */
#include "VideoPlayer/VideoPlayerAudioTable.h"

#include "Base/Utils.h"
#include "GameDB/NamedDataItems.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/BmpFontMgr.h"

#include <cstdio>
#include <cstring>
#include <span>

namespace
{
struct Table
{
    const VideoPlayerHooks* m_pHooks;
    CutsceneAudioEntry m_entries[VideoPlayerAudioTable::k_maxCutsceneAudioEvents];
    int m_count;
    CutsceneAudioEntry* m_pCurrent;
    int m_eventsInFlight;
    bool m_isSubtitleShown;
    bool m_gameWaits;
} s_table;

AudioCallbackRecord s_callback = { VideoPlayerAudioTable::OnAudioCallback, nullptr,
                                   AK_EndOfEvent | AK_Marker | AK_EnableGetSourcePlayPosition };

// The entry starts out zeroed, so the events after the last one have empty names, which is where
// PostFrameEvents stops.
CutsceneAudioEntry ReadEntry(const NamedData& lookup, int index)
{
    CutsceneAudioEntry entry = {};
    CopyText(entry.m_videoName, lookup.GetText(NameKey::MakeIndexed("Cutscene", index)));
    entry.m_gameWaitsUntilAudioEnd =
        lookup.GetFloat(NameKey::MakeIndexed("GameWaitsUntilAudioEnd", index)) != 0;

    for (int i = 0; i < CutsceneAudioEntry::MaxEvents; ++i)
    {
        const int indices[] = { index, i };
        const NameKey name = lookup.GetStringOrNull(NameKey::MakeIndexed("Event", indices, 2));
        // The first empty event ends the list, even if later ones are filled in.
        if (!*name.GetText() || name.IsNone())
            break;
        CutsceneAudioEntry::Event& event = entry.m_events[i];
        CopyText(event.m_name, name.GetText());
        // Without a whole number here the event is due with the first frame.
        const NamedDataElement* frame = lookup.FindElement(NameKey::MakeIndexed("FrameNumber", indices, 2));
        event.m_frame = frame && frame->m_type == NAMED_DATA_INT ? frame->m_value : 0;
    }
    return entry;
}

// A label is the id of a text, and perhaps a remark after a dash.
void OnMarker(const char* label)
{
    if (!label || !*label)
        return;
    // A text that begins with a line feed leaves the one before it on the screen.
    if (const wchar_t* text = BmpFontMgr::GetText(NameHash(label)); text && *text == L'\n')
        return;
    s_table.m_pHooks->m_pfnHideSubtitle();
    if (_stricmp(label, "CLEAR") == 0)
        return;

    char id[255];
    // The label "sub_01-whisper" gives the id "SUB_01".
    snprintf(id, sizeof id, "%.*s", static_cast<int>(strcspn(label, "-")), label);
    s_table.m_pHooks->m_pfnShowSubtitle(_strupr(id));
    s_table.m_isSubtitleShown = true;
}

void OnEndOfEvent(AkPlayingID playingId)
{
    // With the id cleared, the next event that gets posted takes its place as the first.
    if (s_table.m_pCurrent && s_table.m_pCurrent->m_firstPlayingId == playingId)
        s_table.m_pCurrent->m_firstPlayingId = AK_INVALID_PLAYING_ID;
    if (s_table.m_isSubtitleShown)
        s_table.m_pHooks->m_pfnHideSubtitle();
    s_table.m_isSubtitleShown = false;
    // Abandon sets the count to 0 while sounds may still end later, so it is kept from going
    // negative.
    if (s_table.m_eventsInFlight > 0)
        --s_table.m_eventsInFlight;
}
}

bool VideoPlayerAudioTable::Load(const NamedData* lookup)
{
    // A filled table is not loaded over, as requests may hold pointers into it. Shutdown makes a
    // new Load possible.
    if (s_table.m_count != 0 || !lookup)
        return false;
    const int count = CountItems(*lookup, "Cutscene");
    if (count > k_maxCutsceneAudioEvents)
        FATAL("Num cutscene audio events (%d) is greater than k_maxCutsceneAudioEvents (%d)", count,
              k_maxCutsceneAudioEvents);

    for (int i = 0; i < count; ++i)
        s_table.m_entries[i] = ReadEntry(*lookup, i);
    s_table.m_count = count;
    return count != 0;
}

void VideoPlayerAudioTable::Init(const VideoPlayerHooks* hooks)
{
    s_table = { hooks };
}

void VideoPlayerAudioTable::Shutdown()
{
    s_table.m_count = 0;
    s_table.m_isSubtitleShown = false;
    Abandon();
}

CutsceneAudioEntry* VideoPlayerAudioTable::Find(const char* videoName)
{
    for (CutsceneAudioEntry& entry : std::span(s_table.m_entries, s_table.m_count))
        if (_stricmp(entry.m_videoName, videoName) == 0)
            return &entry;
    return nullptr;
}

void VideoPlayerAudioTable::Begin(CutsceneAudioEntry* entry)
{
    s_table.m_pCurrent = entry;
    if (!entry)
        return;
    // A restarted or looping video posts its events again from the first.
    entry->m_nextEvent = 0;
    entry->m_firstPlayingId = AK_INVALID_PLAYING_ID;
}

// Posts the events due by this frame, each once until the next Begin. The list has to be in order
// of frames: with 0, 0 and 90, frame 0 posts two and the third waits for frame 90, as would an
// event for frame 10 placed behind it.
void VideoPlayerAudioTable::PostFrameEvents(CutsceneAudioEntry* entry, std::uint32_t frame)
{
    for (; entry->m_nextEvent < CutsceneAudioEntry::MaxEvents; ++entry->m_nextEvent)
    {
        const CutsceneAudioEntry::Event& event = entry->m_events[entry->m_nextEvent];
        if (!*event.m_name || event.m_frame > frame)
            return;
        s_table.m_gameWaits = entry->m_gameWaitsUntilAudioEnd;
        const AkPlayingID playingId =
            AudioManager::PostEventByName(event.m_name, &s_callback, AudioManager::GetGlobalObject());
        if (playingId == AK_INVALID_PLAYING_ID)
            continue; // the picture goes on without it
        ++s_table.m_eventsInFlight;
        if (entry->m_firstPlayingId == AK_INVALID_PLAYING_ID)
            entry->m_firstPlayingId = playingId;
    }
}

// Forgets the sounds without stopping them.
void VideoPlayerAudioTable::Abandon()
{
    s_table.m_pCurrent = nullptr;
    s_table.m_eventsInFlight = 0;
    s_table.m_gameWaits = false;
}

// Can stay true after the picture has ended, since the count falls with the ends of the sounds,
// not of the video.
bool VideoPlayerAudioTable::IsGameWaiting()
{
    return s_table.m_gameWaits && s_table.m_eventsInFlight > 0;
}

void VideoPlayerAudioTable::OnAudioCallback(AudioObjectId, void*, AkCallbackType type, AkCallbackInfo* info)
{
    if (type == AK_Marker)
        OnMarker(info->m_pLabel);
    else if (type == AK_EndOfEvent)
        OnEndOfEvent(info->m_playingId);
}
