#pragma once

#include "MissionMgr/StoryNode.h"

#include <cstdint>

struct MissionCallbacks;

// What missions ask of the game and the game answers: plain words, set on one side and cleared on the other.
// Main thread only.
struct MissionRequests
{
    bool m_pending; // a mission, and perhaps another location, is to be loaded
    bool m_reload;  // with the location as it was at first
    char m_mission[256];
    char m_location[256];

    bool m_endOfGame;
    bool m_missionFailed;
    bool m_challengeEnded;
    bool m_saveNow;
    bool m_openOptions;
    bool m_loadSave;
    bool m_debugPauseOn;
    bool m_debugPauseOff;

    bool m_locationChanges; // the load under way brings another location
    bool m_musicRestart;
    bool m_menuClosed;
    bool m_creditsRequested;
    bool m_helpOn; // the option; on at start
};
extern MissionRequests g_missionRequests;

// The running mission scripts and the story they belong to. Main thread, or the loading thread while a
// location is loaded.
class MissionMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();     // before the player thinks
    static void LateUpdate(); // after the NPCs' last pass

    static void InitLevelMission(); // from the location's data
    static void CreateMission(const NameKey& name);
    // Without a location: the current one.
    static void RequestMission(const char* location, const char* mission, bool fresh);
    static bool IsMissionComplete();
    static const char* GetMissionStateName(); // of the first mission that has one, else null
    static void SaveMissionStates();
    static void RestoreCheckpoint(); // after every load
    static bool HasCheckpoint();

    static void TriggerMissionFailed();
    static bool IsFCAMission();                        // a chase
    static float GetStumbleBlend(const NameKey& name); // -1 for an animation that is no stumble
    static bool ShowPickupText(const char* textId, float seconds);
    static void CountSpellEvent(int kind, int spellType); // for challenges

    // While a challenge runs the player's options for aiming and difficulty rest.
    static bool IsChallengeMode();
    static void ShowTimerScreen();
    // A video that was seen before may be skipped, unless it is a logo.
    static void OnVideoStarted(const char* name);
    // The steps of the game's states while a video plays and after a failure.
    static void UpdateSkipMovie();
    static bool UpdateStingIcon(); // true once the mark of the failure is shown

    static const StoryNode* GetCurrentStoryNode(); // null without one
    static const NameKey& GetCurrentStoryName();
    static void SetCurrentStoryNode(const StoryNode* node);
    static const StoryNode* GetFirstStoryNode();
    static const StoryNode* GetNextStoryNode(const StoryNode* node); // null after the last
    static const StoryNode* FindStoryNode(const char* name);
    static const StoryNode* FindStoryNodeOfMission(const NameKey& mission);
    static void RunFlowAction(const StoryNode* node);
    static const char* GetMissionAfterVideo(); // empty without one
    static int GetCurrentChapter();            // 1 to 13, or 0

    // The neighbours of a location in the story's order; null at the ends.
    static const char* GetNextMissionName(const char* location);
    static const char* GetPreviousMissionName(const char* location);

    // Which of the current step's missions are done, index 0 to 2.
    static bool IsSubMissionComplete(int index);
    static void ClearSubMissions();
};
