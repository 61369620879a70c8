#pragma once

#include "Audio/AudioManager.h"
#include "Entity/EntityMgr.h"
#include "Entity/EntityModels.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// A tool of the animators: a head that speaks one line, with a delay of its lips that they tune and keep in a
// text file beside the art. In the database it is "FacsSyncEditor", without a prefix. Main thread.
struct FacsSyncEditor
{
    static constexpr int Kind = KIND_FACS_SYNC_EDITOR;
    static constexpr float OffsetStep = 0.05f;

    EntityCallbacks m_callbacks;
    AudioCallbackRecord m_soundCallback;
    GDBHandle m_handle; // its id is also that of its sound object
    EntityModels m_head;

    NameKey m_name;
    char m_audioEvent[128];
    char m_animation[260]; // that goes with the event; empty when none does
    float m_timeOffset;

    AkPlayingID m_playingId;
    float m_startTime; // of the sound's last marker
    bool m_soundStarted;
    bool m_animationStarted;

    static bool Create(const NamedData* node, GDBHandle* out);

    // What its buttons do.
    void Trigger(); // nothing while the line is spoken
    void ChangeOffset(float seconds);
    void Save() const; // says on the screen whether it could

    // A file that is missing, or has no offset, leaves it untouched.
    static void ReadOffsetFile(const char* path, float* offset);
    static bool WriteOffsetFile(const char* path, float offset);
};
