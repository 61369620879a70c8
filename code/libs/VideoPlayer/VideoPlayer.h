#pragma once

// Plays videos one after the other. Main thread, except Render.
class VideoPlayer
{
public:
    static void Init();
    static void Shutdown();

    // Returns the video's id, or 0 when there is no such video.
    static int Play(const char* name, bool renderScene, bool loop);
    static void Stop();             // and forgets those that wait
    static void Update(bool force); // once a frame, unless forced

    static bool IsPlaying();         // or about to
    static bool IsWaitingForAudio(); // the video is over, and the game waits for its sound events
    static void SetPaused(bool paused);
    static void RequestRestart(); // shows the video again after its textures were lost
    static void SetBrightness(float offset);

    static void Render(); // on the render side
};
