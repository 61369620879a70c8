#pragma once

struct CeScreen;

// What carries a choice in the main menu until the application and the game act on it. Main thread only.
struct FrontEndFlow
{
    static constexpr int MaxName = 128; // with the terminator

    bool m_leave;           // the main menu is to be left
    bool m_quit;            // ... and the program too
    bool m_characterViewer; // the game that begins, or has just ended, is only that
    bool m_startGame;       // a new game, for the one that runs
    bool m_firstLoadHint;   // the next load shows the mission's own hint
    bool m_listAllItems;    // greyed rows look like the others

    // What the menus ask of the next steps of the main menu.
    int m_startCountdown; // 0: no start; it counts up from 1
    int m_startChapter;   // from 1 on; 0: a new game
    bool m_startsChallenge;
    bool m_challengeStartPending; // until the online flow has settled
    bool m_continuesGame;
    bool m_restartsMusic;
    bool m_usesAlternativeIntro;
    bool m_scoreboardsChanged;
    bool m_creditsEndTheDemo; // else they were chosen among the extras
    char m_screenChange[MaxName];
    char m_nextScreen[MaxName]; // shown once the videos have ended
    char m_nextVideo[MaxName];  // played over and over behind it
};
extern FrontEndFlow g_frontEndFlow;

// The main menu and the scene behind it. Screens and movies that the data lacks are passed over.
class FrontEnd
{
public:
    static void RegisterMenus();

    static void ShowLocation();
    static void UpdateMainMenu();
    static void CloseMenus(); // before their screens go
    static void LeaveLocation();

    // What comes up when the game returns; null for the title.
    static void SetReturnScreen(const char* screen, bool alternativeIntro);

    static void OnStartMenuEvent(const char* name, CeScreen* screen);
    // The game begins in a few steps. Chapter 0 is a new one.
    static void RequestStart(int chapter, bool challenge);
    static void LeaveForGame();           // which then finds what it is to load
    static void OpenUrl(const char* url); // in the player's browser
};
