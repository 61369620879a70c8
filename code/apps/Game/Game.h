#pragma once

#include "Game/GameLoad.h"

struct CeScreen;

namespace CeFrontEnd
{
class ItemList;
}

// What the game shows and lets the player do.
enum GameState
{
    GAME_SELECT_LOCATION = 0,
    GAME_SELECT_MISSION,
    GAME_PLAYING, // the only one in which time passes, but for the debug step
    GAME_PAUSE_MENU,
    GAME_OPTIONS,
    GAME_RADIO_SCREEN,
    GAME_NEWS_SCREEN,
    GAME_WAIT_FOR_PLAYER,
    GAME_DEBUG_STEP,
    GAME_LOAD_SAVED_GAME,
    GAME_VIDEO_PLAYBACK,
    GAME_MISSION_FAILED,
    GAME_CHALLENGE_RESTART,
    GAME_UNLOCKED_SPELL,
    GAME_STATE_COUNT,
};

// The game between two visits to the front end. Main thread only, except what the loading thread starts and
// stops.
class Game
{
public:
    static void Init();
    static void Update(); // one frame
    static void Frame();  // its last step: all subsystems, once
    static void RegisterDebugSwitches();
    static bool IsFinished();
    // The two halves of leaving, some frames apart, so that the last pictures do not lose what they show. At
    // the end of the program also without a game.
    static void Teardown();
    static void Shutdown(bool atProgramEnd);

    // Takes effect at the next update. Of several requests in a frame the last one counts.
    static void SetState(GameState state);
    static GameState GetState();
    static void ReturnToPreviousState();
    // Back to the front end, at the next update.
    static void RequestFinish();

    // Loads while the loading screen is shown. A location without data ends the game.
    static void LoadLocationAndMission(const LocationLoad& load);
    static int GetLoadedChallenge(); // as the last load named it
    static void LoadSavedGame();
    static void StartNewGame();
    static void SaveProgress(bool writeFile);

    // The main menu's scene goes, before a game begins and at the end of the program.
    static void UnloadForFrontEnd();
    // Ends the game for a screen of the front end.
    static void QuitToFrontEnd(const char* screen, bool flag);
    static void ReturnToFrontEnd();

    // Once a frame each, from the main loop.
    static void BeginMainLoopFrame();
    static void StepClock();        // by the game or the main menu
    static bool HasClockStepped();  // since then, as the next
    static bool HasFrameRun();      // the characters have moved
    static void CheckDeviceValid(); // holds everything while the device is lost

    // The managers of a location: those that a mission leaves alone, and those that start anew with each one.
    // Stopping does nothing when they do not run.
    static void StartWorldManagers();
    static void StopWorldManagers();
    static void StartLocationManagers();
    static void StopLocationManagers();

    static void StopGameSide(); // no screen, no list
    // Gives back what effects made the lists of late drawing grow.
    static void RebuildDeferredLists();

    // Everything stands still, without a menu.
    static void DebugPause(bool on);

    // For the menus.
    static void OpenScreen(const char* name);
    static void OpenOptions();
    static void RequestPauseMenu();
    static void RequestLastCheckpoint();
    static void SelectNewsScreen(bool magazine);
    static void ShowMissionLog(const char* screen, bool alternativeIntro);
    // Of a chapter, or of all with -1.
    static void CountChapterFinds(int chapter, int* found, int* total);
    // What is locked is greyed, and shows the other text.
    static void AddMenuRow(CeFrontEnd::ItemList* list, const char* text, const char* lockedText, bool locked);

    // The variables of the option screens. Reading also applies them.
    static void WriteOptionsToScreen(CeScreen* screen);
    static void ReadOptionsFromScreen(CeScreen* screen);
    static void CycleSpeakerMode(CeScreen* screen, bool backwards);
    static void FillSpellKeysScreen(CeScreen* screen);
};
