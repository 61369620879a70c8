#pragma once

struct CeScreen;

// Shown while a location loads: the main thread draws it, and nothing else, until the job is done.
class LoadingScreen
{
public:
    static void Prepare();
    // The mission chooses the hint when the player has just started or continued a game.
    static void Run(bool locationChanges, const char* mission, bool restartRenderThread);

    static void OnEvent(const char* data, CeScreen* screen);
};
