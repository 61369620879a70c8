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
