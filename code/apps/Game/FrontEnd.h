#pragma once

#include <cstdint>

// The front end's requests to the application. Main thread only.
struct FrontEndFlow
{
    bool m_leave;         // the main menu is to be left
    bool m_quit;          // ... and the program too
    bool m_startGame;     // a new game, for the one that runs
    bool m_firstLoadHint; // the next load shows the mission's own hint
    bool m_returnToExtras;
    bool m_listAllItems; // greyed rows look like the others
};
extern FrontEndFlow g_frontEndFlow;

// The main menu and the scene behind it.
class FrontEnd
{
public:
    static void RegisterMenus();

    static void ShowLocation();
    static void UpdateMainMenu();
    static void LeaveLocation();

    // What comes up when the game returns.
    static void SetReturnScreen(const char* screen, bool flag);
};
