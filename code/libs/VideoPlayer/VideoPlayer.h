#pragma once

#include "Base/Log.h"

// What the player needs of the game. All are called on the main thread.
struct VideoPlayerHooks
{
    const char* (*m_pfnGetLanguage)() = NullFunc;             // the folder to look in first; null for none
    void (*m_pfnOnVideoStarted)(const char* name) = NullFunc; // or queued
    void (*m_pfnUpdateSkip)() = NullFunc;                     // after each update; may call Stop
    void (*m_pfnShowSubtitle)(const char* stringId) = NullFunc;
    void (*m_pfnHideSubtitle)() = NullFunc;
};

// Plays videos over the whole screen, one after the other and one frame an update, in step with the sound
// that VideoPlayerAudioTable has for them. Main thread, except Render. While it plays it holds memory of the
// mission heap. A damaged video ends where the damage is.
class VideoPlayer
{
public:
    static void Init(const VideoPlayerHooks& hooks); // after the renderer
    static void Shutdown();

    // The name counts up to its first dot. Returns the video's id, or 0 when there is no such video.
    static int Play(const char* name, bool renderScene, bool loop);
    static void Stop();             // and forgets those that wait
    static void Update(bool force); // once a frame, unless forced

    static bool IsPlaying();            // or about to
    static bool IsQueued(int id);       // that video; 0 stands for any
    static bool IsWaitingForAudio();    // the game is to wait for sound events that have not ended yet
    static void SetPaused(bool paused); // the screen is black meanwhile
    static void RequestRestart();       // the next update begins the video and its sound again
    static bool TakeInterruption();     // true once after that
    static void SetBrightness(float offset);
    // On a display that is not wide: bars above and below the picture, in place of cutting off its sides.
    static void SetLetterbox(bool letterbox);

    static void Render(); // on the render side
};
