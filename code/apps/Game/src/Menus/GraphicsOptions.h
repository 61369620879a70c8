#pragma once

struct CeScreen;

// Quality and display mode, which "config.txt" keeps. A new mode is tried when the page is left, and kept
// only once the player has confirmed it.
class GraphicsOptions
{
public:
    static bool OnEvent(const char* name, CeScreen* screen); // false for a name that is not its own
    static void RefreshScreen(CeScreen* screen);
};
