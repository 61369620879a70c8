#pragma once

#include "Base/PooledList.h"
#include "MissionMgr/MissionMgr.h"

#include <cstdio>

// What the sources of MissionMgr share.
struct MissionData
{
    static constexpr int MaxSubMissions = 3;

    char m_levelMission[128]; // as the location's data named it last; empty before the first
    int m_createdIndex;       // of the script that registers
    bool m_inPlace;           // the mission follows another in the location as it stands
    bool m_completed;
    bool m_hasCheckpoint;
    std::int32_t m_subMissionDone[MaxSubMissions];
};
extern MissionData g_missionData;

// The name of a variable that is one of several.
class NumberedName
{
public:
    NumberedName(const char* stem, int number) { snprintf(m_text, sizeof m_text, "%s%d", stem, number); }
    operator const char*() const { return m_text; }

private:
    char m_text[40];
};

struct RegisteredMission
{
    const GDBHandle* m_pHandle;
    const MissionCallbacks* m_pCallbacks;
};
PooledList<RegisteredMission>& GetRegisteredMissions();
void LoadMissionStates();

void InitStoryFlow();
void ShutdownStoryFlow();
void WriteCompletionFlags();
void WritePlayerStats();

void InitSaveCallbacks();
void ShutdownSaveCallbacks();
void InitCheckpoints();
void ShutdownCheckpoints();

void ResetObjective();
void ExpireObjective();

const char* GetVideoToPlay(); // empty without one
void SetVideoToPlay(const char* video);
void RequestVideo(const char* location, const char* video, bool fresh);
void KeepRequestedVideo();
void ForgetIntroScreen();

inline constexpr char ChallengeResultEvent[] = "ChallangeResult"; // as the screens spell it
void BeginChapterChallenge(bool challenge, int chapter);
void UpdateChapterChallenge();
