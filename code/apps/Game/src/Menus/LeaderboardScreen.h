#pragma once

struct CeScreen;

// Ten rows of a challenge's board. The boards are local: a screen that asks for one of an online service gets
// no rows, and is sent back. Even boards hold the times of a chapter, negative ones points.
class LeaderboardScreen
{
public:
    static constexpr int ScreenRows = 32; // that a screen may have variables for

    static void Init();
    static void Term();
    static void Update();                   // also opens the name entry for a new result
    static void SetPendingBoard(int board); // for the next screen

    static void OnScoreboardEvent(const char* command, CeScreen* screen);
    static void Scoreboard_Item_Selected(const char* data, CeScreen* screen);
    static void Refresh();
};
