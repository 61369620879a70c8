#pragma once

#include "Audio/AudioManager.h"

#include <cstdint>

struct NamedData;
struct VideoPlayerHooks;

// The sound of one video.
struct CutsceneAudioEntry
{
    static constexpr int MaxEvents = 8;

    struct Event
    {
        char m_name[64]; // an empty one ends the list
        std::uint32_t m_frame;
    };

    char m_videoName[64];
    Event m_events[MaxEvents];
    std::uint32_t m_nextEvent;
    AkPlayingID m_firstPlayingId; // the sound that the picture keeps step with; 0 for none
    bool m_gameWaitsUntilAudioEnd;
};
static_assert(sizeof(CutsceneAudioEntry) == 620);

// Which sound events start at which frames of which videos. Their markers show the subtitles. Main thread.
class VideoPlayerAudioTable
{
public:
    static constexpr int k_maxCutsceneAudioEvents = 30;

    // From the node "CutsceneAudioLookup", which may be null. True for the one call that fills the table:
    // it then stays as it is.
    static bool Load(const NamedData* lookup);

    // The rest is for the player.

    static void Init(const VideoPlayerHooks* hooks); // kept by address
    static void Shutdown();

    static CutsceneAudioEntry* Find(const char* videoName); // in any case; null for a video without sound
    static void Begin(CutsceneAudioEntry* entry);           // from its first event; may be null
    static void PostFrameEvents(CutsceneAudioEntry* entry, std::uint32_t frame);
    static void Abandon(); // nobody waits any longer for what was posted
    static bool IsGameWaiting();

    static void OnAudioCallback(AudioObjectId object, void* userData, AkCallbackType type,
                                AkCallbackInfo* info);
};
