#pragma once

#include "Base/Math.h"
#include "MissionMgr/StoryNode.h"

#include <cstdint>

struct CeScreen;
struct ChallengeInfoTexts;
struct ChallengeScore;
struct EventRecord;
struct GDBHandle;
struct MissionCallbacks;
struct MissionRecord;
struct NamedData;
class PersistentDataChunk;

// What missions ask of the game: plain words. What nobody else answers is forgotten when the game ends. Main
// thread only.
struct MissionRequests
{
    // RequestMission asks for a mission, and perhaps another location; Game's playing state loads and clears
    // it.
    bool m_pending;
    bool m_reload; // with the location as it was at first
    char m_mission[256];
    char m_location[256];

    // Game's playing state answers these, and clears all but the first.
    bool m_endOfGame; // from the story's last step and "ContinueLastSave"; cleared by TryQuitChallenge too
    bool m_missionFailed;  // from TriggerMissionFailed; a load forgets it
    bool m_challengeEnded; // from the results screen: once more
    bool m_saveNow;        // from SaveCheckpoint
    bool m_openOptions;    // from nobody
    bool m_loadSave;       // from the menus, and after a film that interrupted a mission
    bool m_debugPauseOn;   // from nobody, as the next
    bool m_debugPauseOff;

    bool m_locationChanges;  // GameLoad tells that a load brings another location; nobody asks
    bool m_musicRestart;     // Game goes back to a checkpoint; RestoreCheckpointState clears it
    bool m_menuClosed;       // the character viewer tells; nobody asks
    bool m_creditsRequested; // from the end of the story; the credits screen clears it, in the front end
    bool m_helpOn;           // the option, which lasts; on at start
};
extern MissionRequests g_missionRequests;

// For those who keep variables of their own in the persistent data. Either slot may be null.
struct MissionSaveCallbacks
{
    void (*m_pfnAddVariables)(void* owner); // whenever the data begins anew
    void (*m_pfnRestore)(void* owner);      // after every load
    void* m_pOwner;
};

// What a challenge counts.
enum SpellEventKind : std::int32_t
{
    SPELL_EVENT_HIT = 0,
    SPELL_EVENT_SHOT,
    SPELL_EVENT_OTHER,
    SPELL_EVENT_KNOCK_DOWN,
    SPELL_EVENT_COMBO,
    SPELL_EVENT_QUICK_STUN,
    SPELL_EVENT_COUNT,
};

// The running mission scripts and the story they belong to. Main thread, or the loading thread while a
// location is loaded. A missing player, entity, screen or chunk makes an operation do nothing.
class MissionMgr
{
public:
    static constexpr int MissionCount = 33;    // of g_missionNames; as an index: none
    static constexpr int SubMissionCount = 21; // of g_missionNodeNames; likewise
    static constexpr int ChapterCount = 12;
    static constexpr char VideoMission[] = "missionplayvideo";

    static void Init();
    static void Shutdown();
    static void Update();     // before the player thinks
    static void LateUpdate(); // after the NPCs' last pass

    // ---- Scripts. They register before the location's entities exist, and end with them.

    static void InitLevelMission(); // from the location's data
    static void LoadPrompts(const NamedData& node);
    static void CreateMission(const NameKey& name); // nothing for a name without a script
    // Both stay where they are until the mission is unregistered.
    static void RegisterMission(const GDBHandle* handle, const MissionCallbacks* callbacks);
    static void UnregisterMission(const GDBHandle* handle);
    // Without a location: the current one. A fresh start forgets the checkpoints.
    static void RequestMission(const char* location, const char* mission, bool fresh);

    // Of the first mission that has an answer; else false or null.
    static bool IsMissionComplete();
    static const char* GetMissionStateName();
    static bool QueryMission(const EventRecord& query);
    static bool IsFCAMission(); // a chase

    static bool TriggerMissionComplete(); // ends the program when no mission can be completed
    static void TriggerMissionFailed();   // nothing once it is completed
    static void OnMissionComplete(const GDBHandle* mission);
    static void OnVideoMissionDone();

    // ---- Texts, by their ids. A negative time gives the usual one. False when nothing is shown.

    static bool SetObjectiveText(const char* textId, float seconds);
    static bool ShowObjectiveText(const char* textId, float seconds); // not over another objective
    static void HideObjectiveText();
    static void ClearObjectiveText();
    static const char* GetObjectiveText(); // the last one set; empty without one
    static bool ShowText(const char* textId, float seconds);
    static bool ShowInfoText(const char* textId, float seconds);
    static bool ShowPickupText(const char* textId, float seconds);
    static bool ShowDeathHint();
    static void ShuffleGeneralHints();

    static float GetStumbleBlend(const NameKey& name); // -1 for an animation that is no stumble

    // Another hero in the first one's place, who keeps what was found. False, and no change, without creation
    // data of that name.
    static bool ReplacePlayer(const NameKey& name);

    // ---- What is saved. Chunks are made when they are first asked for.

    static int GetMissionIndex(const NameKey& name);
    static int FindMissionIndexByHash(std::int32_t hash);
    static int FindSubMissionIndexByHash(std::int32_t hash);
    static PersistentDataChunk* GetMissionChunk(int index); // null for none
    static PersistentDataChunk* GetSubMissionChunk(int index);
    static PersistentDataChunk* GetChunkByName(const char* name); // null for what is neither
    static void ClearMissionChunks();
    static void SaveMissionStates();
    static void RestoreMissionState(MissionRecord* mission, const PersistentDataChunk* chunk);

    // The owner keeps the record, and removes it before it goes.
    static void AddSaveCallback(const MissionSaveCallbacks* callbacks);
    static void RemoveSaveCallback(const MissionSaveCallbacks* callbacks);
    static void AddGlobalVariables();
    static void ReadCompletionFlags();

    // ---- Checkpoints

    static void AddTriggeredRegion(const NameKey& name); // of a trigger-once region, as it fires
    static void SaveCheckpoint(bool showNotice);         // the file is written at the end of the frame
    static void SaveCheckpointState(const NameKey& checkpointRegion);
    static void SaveCheckpointAt(const NameKey& checkpointRegion); // both, with the notice
    static void RestoreCheckpoint();                               // after every load
    static void RestoreTriggeredRegions();
    static void RestoreCheckpointState();
    static bool HasCheckpoint();
    // One who appears at a locator faces the other way than it does.
    static Matrix44 MakeSpawnMatrix(const Vec3& position, const Quat& rotation);

    // ---- Films

    static bool PlayIntroMovie(const char* name); // "a+b" plays two; a placeholder stands in for none
    static void EndIntroMovie();                  // gives back what the former has switched off
    static void ShowPendingIntroScreen();         // anew, when its film begins again
    static void OnVideoPlayerEvent(const char* data, CeScreen* screen);
    // A video that was seen before may be skipped, unless it is a logo.
    static void OnVideoStarted(const char* name);
    static void UpdateSkipMovie();

    // ---- The story

    static void BuildStoryFlow();
    static const StoryNode* GetCurrentStoryNode(); // null without one
    static const NameKey& GetCurrentStoryName();
    static void SetCurrentStoryNode(const StoryNode* node);
    static const StoryNode* GetFirstStoryNode();
    static const StoryNode* GetNextStoryNode(const StoryNode* node); // null after the last
    static const StoryNode* FindStoryNode(const char* name);
    static const StoryNode* FindStoryNodeOfMission(const NameKey& mission);
    static const StoryNode* FindFlowStartNode(const char* mission); // or the film that leads to it
    static const StoryNode* FindMissionNodeAtOrBefore(const char* name);
    // For a mission that cannot be loaded by itself: the one that it follows. Else false, and no change.
    static bool ResolveFlowNode(const char** mission, const char** location);
    static const char* GetMissionAfterVideo(); // empty without one
    // The neighbours of a location in the story's order; null at the ends.
    static const char* GetNextMissionName(const char* location);
    static const char* GetPreviousMissionName(const char* location);

    static void RunFlowAction(const StoryNode* node);
    static bool StartFromMenu(bool challenge, int chapter); // requests its first step; chapters count from 1
    static void CompleteMission(bool skipSave, bool noAdvance);
    static bool AdvanceFurthestProgress(std::int32_t missionHash); // true when it has moved
    static void SaveProgress();

    static int GetChapterIndex(std::int32_t nameHash); // from 0; ChapterCount for what is no step
    static int GetCurrentChapter();                    // 1 to 13, or 0
    static int GetFurthestChapter();                   // 13 after the credits
    static void AwardChapterAchievement(int chapterIndex);

    // Which of the current step's missions are done, index 0 to 2.
    static bool IsSubMissionComplete(int index);
    static void ClearSubMissions();

    // ---- A chapter against the clock. While it runs the player's options for aiming and difficulty rest.

    static bool IsChallengeMode();
    static void LeaveChallengeMode(); // nothing else
    static void ResetChallengeState();
    static void ClearChallengeCounters();
    static void CountSpellEvent(int kind, int spellType); // a SpellEventKind; the type counts for hits

    static void StartChallengeTimer(); // unless it runs or is paused
    static void ResetChallengeTimer();
    static void PauseChallengeTimer();
    static void ResumeChallengeTimer();
    static void ShowChallengeTimer(bool alternativeIntro, bool keepTime);
    static void ShowTimerScreen();
    static void CloseTimerScreen();
    static void UpdateTimerScreen();

    // The time in milliseconds, without the ChallengeAdjustments named. `out` may be null.
    static std::int64_t ComputeChallengeScore(ChallengeScore* out, std::uint32_t leftOut);
    static void FinishChallenge();
    static void ShowChallengeResults();
    static void OnChallengeResultEvent(const char* data, CeScreen* screen);
    static bool TryQuitChallenge();
    // The screen shows the texts, so they must outlast it. Challenges count from 1.
    static void FillChallengeInfoScreen(ChallengeInfoTexts* texts, CeScreen* screen, int challenge);

    // ---- For developers

    static void DebugSkip();
    static void DebugAdvanceChallengeClock();
    static void DebugSetVideoDone();
};
