#pragma once

#include "ceFrontEnd/GameEventManager.h"

// What the pause menu, the character viewer and the options ask of the game.
class GameMenus
{
public:
    static void OnPauseMenu(const char* data, CeScreen* screen);
    static void OnGameMenu(const char* data, CeScreen* screen);
    static void OnContinueLastSave(const char* data, CeScreen* screen);
};

// The video that the location's data names. False when there is none; the video's id goes into `idOut` unless
// that is null. With `update` its first picture is there at once.
bool PlayCutsceneVideo(const char* name, int* idOut, bool update, bool loop);
