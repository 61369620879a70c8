#pragma once

struct CeScreen;

// The player's five best times of a chapter, beside the start of its challenge.
class MiniScoreboard
{
public:
    static void Init();
    // The rows are written when the screen's movie asks for them. Chapters count from 0.
    static void Show(CeScreen* screen, int chapter);
    static void Hide();
    static void OnEvent(const char* name, CeScreen* screen);
    static void Refresh();
};
