/*
 * Moves the story on when one of its steps is completed, and remembers the furthest mission
 * reached. CompleteMission turns away repeated calls, sends a step that is not a film back to the
 * front end, and hands a completed film to AdvanceStory. That records the progress, clears the
 * sub-missions and then either runs the next step or asks for the credits. Chapters are not
 * stored: they are worked out by walking the steps from the first and noting which of them are in
 * ChapterStarts. The current step, g_missionData and g_gameSettings.m_storyProgress are the state
 * shared by these functions.
 */
#include "Game/Game.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "GameUtils/StaticTables.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionLocal.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellSelect.h"

#include <algorithm>

namespace
{
constexpr int ChapterStarts[] = { 16, 19 }; // in g_missionNames; the demo has two of the story's chapters
constexpr char Credits[] = "credits";

// The chapter that begins with that mission, from 0; -1 when none does.
int FindChapterStart(std::int32_t missionHash)
{
    // Mission index 16 gives 0 and 19 gives 1; an index that is not in the table gives -1.
    const int* start = std::ranges::find(ChapterStarts, MissionMgr::FindMissionIndexByHash(missionHash));
    return start == std::end(ChapterStarts) ? -1 : static_cast<int>(start - ChapterStarts);
}

// From 1; 0 for null.
int GetChapterNumber(const StoryNode* wanted)
{
    int chapter = 0;
    for (const StoryNode* node = MissionMgr::GetFirstStoryNode(); node;
         node = MissionMgr::GetNextStoryNode(node))
    {
        // A mission inside a chapter gives -1, so the maximum keeps the last start that was
        // passed. Steps before the first start leave it at 0 and so count as chapter 1.
        chapter = std::max(chapter, FindChapterStart(node->m_missionHash));
        if (node == wanted)
            return chapter + 1;
    }
    return 0;
}

// Null when none of the steps from that one on runs that mission.
const StoryNode* FindFrom(const StoryNode* node, std::int32_t missionHash)
{
    while (node && node->m_missionHash != missionHash)
        node = MissionMgr::GetNextStoryNode(node);
    return node;
}

// False when the challenge ends here.
bool CarryChallengeOn(bool skipSave, bool noAdvance)
{
    // The challenge ends only when both flags are false. With either of them set the clock merely
    // pauses and the story goes on.
    if (!skipSave && !noAdvance)
    {
        MissionMgr::FinishChallenge();
        return false;
    }
    MissionMgr::PauseChallengeTimer();
    if (noAdvance)
        MissionMgr::CloseTimerScreen();
    return true;
}

void AdvanceStory(const StoryNode* node, bool skipSave)
{
    const StoryNode* next = MissionMgr::GetNextStoryNode(node);
    // A following film, or no following step, is not recorded as progress: the mission of the
    // present level is taken instead.
    const std::int32_t reached =
        next && next->m_kind != STORY_VIDEO ? next->m_missionHash : NameHash(g_missionData.m_levelMission);
    const bool hasMoved = !skipSave && MissionMgr::AdvanceFurthestProgress(reached);
    // SaveProgress looks at the current step, which is still the completed film here, so this has
    // to come before SetCurrentStoryNode.
    if (next && next->m_kind == STORY_END)
        MissionMgr::SaveProgress();
    MissionMgr::ClearSubMissions();
    WriteCompletionFlags();

    if (next)
    {
        MissionMgr::SetCurrentStoryNode(next);
        MissionMgr::RunFlowAction(next);
        const int chapter = MissionMgr::GetChapterIndex(node->m_nameHash);
        if (!MissionMgr::IsChallengeMode() && MissionMgr::GetChapterIndex(next->m_nameHash) != chapter)
            MissionMgr::AwardChapterAchievement(chapter);
    }
    else
    {
        // True only when the credits are newly reached, since AdvanceFurthestProgress refuses a
        // value that is already there. A challenge gets the credits too, but records nothing.
        if (MissionMgr::AdvanceFurthestProgress(NameHash(Credits)))
            SaveMgr::CacheSettingsData(true);
        g_missionRequests.m_creditsRequested = true;
    }
    if (hasMoved)
        SaveMgr::CopySettings();
}
}

bool MissionMgr::StartFromMenu(bool challenge, int chapter)
{
    // Chapter 1 takes the first start, and any other number takes the second.
    const NameKey& mission = g_missionNames[ChapterStarts[chapter == 1 ? 0 : 1]];
    const StoryNode* node =
        challenge ? FindStoryNodeOfMission(mission) : FindFlowStartNode(mission.GetText());
    // Comes before the flow action, so that the step starts with the challenge state already set.
    BeginChapterChallenge(challenge, chapter);
    if (node)
        RunFlowAction(node);
    return node;
}

// Without a current step, or once m_completed is set, nothing happens, so a film that reports its
// end twice moves the story once.
void MissionMgr::CompleteMission(bool skipSave, bool noAdvance)
{
    const StoryNode* node = GetCurrentStoryNode();
    if (!node || g_missionData.m_completed)
        return;
    // The demo ends with any of its missions: only a film leads on.
    if (node->m_kind != STORY_VIDEO)
        return Game::QuitToFrontEnd("END:FE_QUIT_UPSELL_SCN", false);

    OnScreenText::SetObjective(0);
    if (Player* player = PlayerMgr::GetCurrentPlayer())
        SpellSelect::CloseRadialScreen(&player->m_loadout);
    PlayerStats::WriteToSaveData();
    if (IsChallengeMode() && !CarryChallengeOn(skipSave, noAdvance))
        return;
    g_missionData.m_completed = true;
    AdvanceStory(node, skipSave);
}

// Progress only moves forward: the search begins at the furthest mission, so one that lies before
// it is not found and gives false. Once the credits are reached nothing replaces them, and a
// challenge leaves the value alone.
bool MissionMgr::AdvanceFurthestProgress(std::int32_t missionHash)
{
    std::int32_t& furthest = g_gameSettings.m_storyProgress;
    if (missionHash == NameHash(VideoMission) || IsChallengeMode() || missionHash == furthest ||
        furthest == NameHash(Credits))
        return false;
    // Zero means that nothing has been reached yet, so every step is a candidate. A stored mission
    // that no step runs gives null, after which only the credits are accepted.
    const StoryNode* from = furthest == 0 ? GetFirstStoryNode() : FindFrom(GetFirstStoryNode(), furthest);
    if (missionHash != NameHash(Credits) && !FindFrom(from, missionHash))
        return false;
    furthest = missionHash;
    return true;
}

void MissionMgr::SaveProgress()
{
    g_missionData.m_hasCheckpoint = false;
    // When the story stands at a film, its name is set as the one to play before the save is made.
    if (const StoryNode* node = GetCurrentStoryNode(); node && node->m_kind == STORY_VIDEO)
        SetVideoToPlay(node->m_name.GetText());
    if (!IsChallengeMode())
        Game::SaveProgress(true);
}

// Counts from 0 by the names of the steps, where GetChapterNumber counts from 1 by their missions.
// A film before the first mission is met while the count is still -1; the walk goes on to the
// mission, which raises it to 0, and that is returned. A name that no step has gives ChapterCount.
int MissionMgr::GetChapterIndex(std::int32_t nameHash)
{
    int chapter = -1;
    bool isMet = false;
    for (const StoryNode* node = GetFirstStoryNode(); node; node = GetNextStoryNode(node))
    {
        chapter += FindChapterStart(node->m_nameHash) >= 0;
        isMet = isMet || node->m_nameHash == nameHash;
        // A film belongs to the chapter that it leads to.
        if (isMet && node->m_kind != STORY_MISSION_CONTINUED && node->m_kind != STORY_VIDEO)
            return chapter;
    }
    return ChapterCount;
}

int MissionMgr::GetCurrentChapter()
{
    return GetChapterNumber(GetCurrentStoryNode());
}

// The credits count as one chapter past the last. A stored value that is no step's mission gives
// 0.
int MissionMgr::GetFurthestChapter()
{
    const std::int32_t furthest = g_gameSettings.m_storyProgress;
    return furthest == NameHash(Credits) ? ChapterCount + 1
                                         : GetChapterNumber(FindFrom(GetFirstStoryNode(), furthest));
}

void MissionMgr::AwardChapterAchievement(int chapterIndex)
{
    const int difficulty = g_gameSettings.GetDifficulty();
    if (PlayerStats::MarkChapterComplete(chapterIndex, difficulty) &&
        (difficulty < 0 || difficulty >= DIFFICULTY_COUNT))
        FATAL("Difficulty level not dealt with when awarding acheivements");
}

bool MissionMgr::IsSubMissionComplete(int index)
{
    // An index out of range counts as not complete and reads nothing from the array.
    return index >= 0 && index < MissionData::MaxSubMissions && g_missionData.m_subMissionDone[index];
}

void MissionMgr::ClearSubMissions()
{
    std::ranges::fill(g_missionData.m_subMissionDone, 0);
}
