#pragma once

#include "SoundEngine/SoundEngine.h"

struct NamedData;

// The music of the game: one music event at a time and, while it plays, a queue of two events that follow
// each other (stings, changes of mood). Main thread, or the loading thread while a location is loaded.
class MusicConductor
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void Reset(); // the location goes: posts its stop event and forgets its mission states

    static void ReadMusicControl(const NamedData& node);

    // The playing id; 0 when that music plays already, or cannot.
    static AkPlayingID PostMusicEvent(AkUniqueID event);
    // A third event takes the place of the second. False for event 0.
    static bool QueueEvent(AkUniqueID event);
    static void ForgetQueue(); // a try has ended: the next one begins with its own music
    // Somebody else has stopped that event: it is not taken for the music that plays when it is posted again.
    static void OnEventStopped(AkUniqueID event);
    static void StopMusic(); // and what plays from the queue: both fade within a second
    // These two end the music, and do nothing when none plays.
    static void PlayDeathMusic();
    static void PlayMissionFailMusic();

    static AkUniqueID GetStartMusicEvent();
    static AkUniqueID GetCurrentMusicEvent(); // the start event, unless a region has set another
    static void SetCurrentMusicEvent(AkUniqueID event);
    static bool IsMusicPlaying();

    // Set by mission scripts, to a text that outlives the mission, for the mission-state triggers.
    static inline const char* m_pSpecialMissionState;
};
