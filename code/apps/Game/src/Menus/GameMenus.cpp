/*
 * Turns the names that menu screens send into actions. FrontEnd::RegisterMenus registers
 * OnPauseMenu and OnGameMenu as event handlers, and each hands its text to RunMenuCommand with a
 * table of its own. An entry either passes the work on directly or names one of the functions
 * above the tables, which take the cases of several steps. PlayCutsceneVideo stands apart: it
 * finds a video through a data node, and the front end uses it too.
 */
#include "Game/GameMenus.h"

#include "Game/CharacterViewer.h"
#include "Game/Game.h"
#include "Game/MusicPlayer.h"
#include "GameDB/NamedData.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuTools.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerStats.h"
#include "VideoPlayer/VideoPlayer.h"

namespace
{
void Quit(CeScreen*)
{
    // Comes before the return to the front end, so that the save data already has this game's
    // figures.
    PlayerStats::WriteToSaveData();
    Game::ReturnToFrontEnd();
}

void RetryChallenge(CeScreen*)
{
    // Outside a challenge the command does nothing, and the statistics are not written either.
    if (!MissionMgr::IsChallengeMode())
        return;
    PlayerStats::WriteToSaveData();
    Game::SetState(GAME_CHALLENGE_RESTART);
}

void RestartMission(CeScreen*)
{
    MissionMgr::RequestMission(nullptr, LevelMgr::GetMissionName(), true);
    Game::SetState(GAME_PLAYING);
}

// The step is a template argument, so that both directions fit the table as plain functions taking
// just the screen.
template<int Step>
void ChangeAimAssist(CeScreen* screen)
{
    g_gameSettings.StepAimAssistLevel(Step);
    Game::WriteOptionsToScreen(screen);
}

void ResetBrightness(CeScreen* screen)
{
    g_gameSettings.m_brightness = 0.5f;
    Game::WriteOptionsToScreen(screen);
    // The screen has to be written first: read before that, its old value would replace the 0.5
    // just set.
    Game::ReadOptionsFromScreen(screen);
}

void ResetAudio(CeScreen* screen)
{
    g_gameSettings.m_musicVolume = g_gameSettings.m_speechVolume = g_gameSettings.m_effectsVolume = 1;
    Game::WriteOptionsToScreen(screen);
    Game::ReadOptionsFromScreen(screen);
}

// A lambda without captures converts to a function pointer, which lets calls with other parameters
// share the table.
constexpr MenuCommand PauseCommands[] = {
    { "Quit", Quit },
    { "ChangeAimMode+", ChangeAimAssist<1> },
    { "ChangeAimMode-", ChangeAimAssist<-1> },
    { "Retry", RetryChallenge },
    { "Resume", [](CeScreen*) { Game::SetState(GAME_PLAYING); } },
    { "SaveGameSetting", [](CeScreen*) { g_gameSettings.ApplyAndSave(); } },
    { "RestartMission", RestartMission },
    { "RefreshOptions", Game::ReadOptionsFromScreen },
    { "LastCheckPoint", [](CeScreen*) { Game::RequestLastCheckpoint(); } },
    { "SetScreenData", Game::FillSpellKeysScreen },
    { "WirelessRadio", [](CeScreen*) { Game::SetState(GAME_RADIO_SCREEN); } },
    { "NewsPaper", [](CeScreen*) { Game::SelectNewsScreen(false); } },
    { "NewsPaper2", [](CeScreen*) { Game::SelectNewsScreen(true); } },
    { "MissionLog", [](CeScreen*) { Game::SetState(GAME_OPTIONS); } },
    { "Enablevignette", [](CeScreen*) { Game::RequestPauseMenu(); } },
    { "ChangeSpeakerMode", [](CeScreen* screen) { Game::CycleSpeakerMode(screen, false); } },
    { "ResetBrightness", ResetBrightness },
    { "ShowController", [](CeScreen*) { Game::OpenScreen("PM_CC_SCN"); } },
    { "ResetAudio", ResetAudio },
    { "BlurOn", [](CeScreen*) { BlendMenuLook(1); } },
    { "BlurOff", [](CeScreen*) { BlendMenuLook(0); } },
};

// The viewer depends on "CharSelectBlackOut": when the row changes, the new figure comes with this
// command and not before.
constexpr MenuCommand GameCommands[] = {
    { "CharacterSelectInit", CharacterViewer::Open },
    { "CharacterSelectSwitch", [](CeScreen*) { CharacterViewer::SwitchSides(); } },
    { "SetCharList_Allies", [](CeScreen*) { CharacterViewer::SetSide(true); } },
    { "SetCharList_Villains", [](CeScreen*) { CharacterViewer::SetSide(false); } },
    { "CharSelectBlackOut", [](CeScreen*) { CharacterViewer::OnBlackOut(); } },
    { "CharSelectBack", [](CeScreen*) { CharacterViewer::GoBack(); } },
    { "ReturnFromCharViewer", [](CeScreen*) { CharacterViewer::Leave(); } },
    { "VoiceSelectInit", [](CeScreen* screen) { MusicPlayer::Open(screen, false); } },
    { "VoiceSelectInit_InGame", [](CeScreen* screen) { MusicPlayer::Open(screen, true); } },
    { "PlayAudio", [](CeScreen*) { MusicPlayer::PlaySelected(); } },
    { "MusicPlayer_Exit", [](CeScreen*) { MusicPlayer::Exit(); } },
};
}

void GameMenus::OnPauseMenu(const char* data, CeScreen* screen)
{
    RunMenuCommand(PauseCommands, data, screen);
}

void GameMenus::OnGameMenu(const char* data, CeScreen* screen)
{
    RunMenuCommand(GameCommands, data, screen);
}

void GameMenus::OnContinueLastSave(const char*, CeScreen*)
{
    const StoryNode* node = MissionMgr::GetCurrentStoryNode();
    // The story goes on from a continued mission or a video; with another kind of node, or none,
    // the end of the game is requested.
    if (node && (node->m_kind == STORY_MISSION_CONTINUED || node->m_kind == STORY_VIDEO))
        MissionMgr::RunFlowAction(node);
    else
        g_missionRequests.m_endOfGame = true;
}

bool PlayCutsceneVideo(const char* name, int* idOut, bool update, bool loop)
{
    const NamedData* node = LevelMgr::FindActiveNamedData(name);
    const NameKey video = node ? node->GetStringOrNull("CutsceneName") : NameKey();
    // 0 stands for no video. A missing node, an empty "CutsceneName" and a Play that gives 0 all
    // return false and leave idOut as it was, so a caller's earlier id stays.
    const int id = *video.GetText() ? VideoPlayer::Play(video.GetText(), true, loop) : 0;
    if (id == 0)
        return false;
    if (idOut)
        *idOut = id;
    if (update)
        VideoPlayer::Update(true);
    return true;
}
