#pragma once

#include "Audio/AudioManager.h"

// An event whose media are prepared only while it is wanted: idle, requested, prepared, playing. In the
// record of its owner, who sets the game object, calls PostWhenReady each frame and releases it before it
// goes.
struct PreparedEvent
{
    AkUniqueID m_event = 0;
    AudioObjectId m_gameObject = 0;
    std::int32_t m_preparedCount = 0;
    AkPlayingID m_playingId = 0;
    bool m_postRequested = false;
    AudioCallbackRecord* m_pRecord = nullptr;

    // False while an earlier request is still being prepared. The record may be null.
    bool Request(AudioCallbackRecord* record, AkUniqueID event);
    void PostWhenReady();
    // Idle again, from any state. What plays fades within a second, and then calls back unless that is
    // cancelled.
    void Release();

    static void OnPrepared(AkUniqueID event, AKRESULT result, AkMemPoolId pool, void* prepared);
};
