// Bodies for what others call already, until the missions are here: no script runs, and nothing is kept.
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "MissionMgr/StoryFlow.h"
#include "VideoPlayer/VideoPlayer.h"

#include <cstdio>
#include <utility>

MissionRequests g_missionRequests;

static bool s_videoStarted;
static Scoreboard s_scoreboards[ChallengeMgr::ChallengeCount];

void MissionMgr::Init()
{
    g_missionRequests = {};
    g_missionRequests.m_helpOn = true;
    StoryFlow::Init();
}
void MissionMgr::Shutdown()
{
    StoryFlow::Shutdown();
}
// A video of the story plays, and the story goes on after it.
void MissionMgr::Update()
{
    const StoryNode* node = GetCurrentStoryNode();
    if (!node || node->m_kind != STORY_VIDEO || g_missionRequests.m_pending)
        return;
    if (!std::exchange(s_videoStarted, true))
        VideoPlayer::Play(node->m_name.GetText(), false, false);
    else if (!VideoPlayer::IsPlaying())
        RunFlowAction(GetNextStoryNode(node));
}
void MissionMgr::LateUpdate() {}
void MissionMgr::InitLevelMission()
{
    CreateMission(NameKey(LevelMgr::GetMissionName()));
}
void MissionMgr::CreateMission(const NameKey& name)
{
    s_videoStarted = false;
    if (const StoryNode* node = FindStoryNodeOfMission(name))
        SetCurrentStoryNode(node);
}
void MissionMgr::RequestMission(const char* location, const char* mission, bool fresh)
{
    MissionRequests& requests = g_missionRequests;
    if (!location || !*location)
        location = LevelMgr::GetLocationName();
    snprintf(requests.m_location, sizeof requests.m_location, "%s", location);
    snprintf(requests.m_mission, sizeof requests.m_mission, "%s", mission);
    requests.m_reload = fresh && *LevelMgr::GetMissionName();
    requests.m_pending = true;
}
bool MissionMgr::IsMissionComplete()
{
    return false;
}
void MissionMgr::SaveMissionStates() {}
void MissionMgr::RestoreCheckpoint() {}
bool MissionMgr::HasCheckpoint()
{
    return false;
}
bool MissionMgr::IsChallengeMode()
{
    return false;
}
void MissionMgr::ShowTimerScreen() {}
bool MissionMgr::ShowDeathHint()
{
    return false;
}
const char* MissionMgr::GetMissionAfterVideo()
{
    return "";
}
int MissionMgr::GetCurrentChapter()
{
    return 0;
}
bool MissionMgr::IsSubMissionComplete(int)
{
    return false;
}
void MissionMgr::ClearSubMissions() {}

void ChallengeMgr::Init() {}
void ChallengeMgr::Shutdown() {}
bool ChallengeMgr::IsLoadRequested()
{
    return false;
}
bool ChallengeMgr::LoadChallenge()
{
    return false;
}
void ChallengeMgr::Restart() {}
const ChallengeRecord* ChallengeMgr::GetSelected()
{
    return nullptr;
}
Scoreboard* ChallengeMgr::GetScoreboards()
{
    return s_scoreboards;
}

void PersistentDataMgr::Init() {}
void PersistentDataMgr::Reset() {}
std::uint32_t PersistentDataMgr::GetSaveSize()
{
    return 0;
}
int PersistentDataMgr::GetChunkCount()
{
    return 0;
}
void PersistentDataMgr::SaveChunks(void*) {}
bool PersistentDataMgr::LoadChunks(const void*, int count, std::size_t)
{
    return count == 0;
}
const char* MissionMgr::GetMissionStateName()
{
    return nullptr;
}
void MissionMgr::TriggerMissionFailed()
{
    g_missionRequests.m_missionFailed = true;
}
bool MissionMgr::IsFCAMission()
{
    return false;
}
float MissionMgr::GetStumbleBlend(const NameKey&)
{
    return -1;
}
bool MissionMgr::ShowPickupText(const char*, float)
{
    return false;
}
void MissionMgr::CountSpellEvent(int, int) {}

PersistentDataChunk* PersistentDataMgr::GetGlobalChunk()
{
    static PersistentDataChunk chunk;
    return &chunk;
}
int PersistentDataChunk::Add(const char*, PersistentType)
{
    return -1;
}
void PersistentDataChunk::SetS32(int, std::int32_t) {}
bool PersistentDataChunk::GetS32(int, std::int32_t*) const
{
    return false;
}

bool MissionMgr::StartFromMenu(bool, int chapter)
{
    RunFlowAction(chapter == 1 ? GetFirstStoryNode() : GetNextStoryNode(GetFirstStoryNode()));
    return true;
}
int MissionMgr::GetFurthestChapter()
{
    return 0;
}
void MissionMgr::LeaveChallengeMode() {}
void MissionMgr::ResetChallengeState() {}
void MissionMgr::FillChallengeInfoScreen(ChallengeInfoTexts*, CeScreen*, int) {}
void ChallengeMgr::StartChallenge(int) {}
void ChallengeMgr::FillScoreboardScreens() {}
const char* ChallengeMgr::GetPlayScreenName()
{
    return nullptr;
}
int ChallengeMgr::CountEntries(int)
{
    return 0;
}
const ScoreRow* ChallengeMgr::BuildScoreboard(int)
{
    return nullptr;
}
float ChallengeMgr::GetStarRating(std::int64_t, int)
{
    return 0;
}
