#pragma once

struct CeScreen;

// The list of the music that the player has found, in the front end or in the game.
class MusicPlayer
{
public:
    static void Open(CeScreen* screen, bool inGame);
    static void PlaySelected();
    static void Exit();
};
