#pragma once

struct CeScreen;

// The menu of the key assignments.
class KeyBindings
{
public:
    static void OnEvent(const char* data, CeScreen* screen);
    static void RefreshScreen(CeScreen* screen);
    static void Update(); // while a row waits for its new key
};
