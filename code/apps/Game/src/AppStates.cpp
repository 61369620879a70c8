/*
 * Each state is a function that does its step and then puts its successor in its own place, so the
 * stack holds the progress through start-up, main menu and game. Loads come in pairs, one state
 * that requests the job and one that polls it each frame. After a game the chain returns to
 * ShowFrontEndLocation, not to the start. Both exit states share one countdown, and system
 * messages are pushed over the menu or the game, which then wait beneath them.
 */
#include "Game/AppStates.h"

#include "Audio/AudioManager.h"
#include "Base/Names.h"
#include "Base/StreamMgr.h"
#include "Game/AppStateStack.h"
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "Game/GameLoad.h"
#include "Game/RunApplication.h"
#include "Game/SystemMessages.h"
#include "GameSys/Input.h"
#include "GameUtils/Language.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "Player/PlayerStats.h"
#include "SoundEngine/SoundEngine.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/ScreenMapper.h"
#include "gfx/Gfx.h"

#include <cstdio>
#include <string>

namespace
{
constexpr int ExitFrames = 4; // drawn before a menu or game is taken down, for the effects to end

int s_activePad = -1;
int s_countdown = -1;
char s_globalData[64]; // its pack, without the ending

void WaitAudioData();
void LoadGlobalData();
void WaitGlobalData();
void LoadDeltaGlobalData();
void WaitDeltaGlobalData();
void ShowTitle();
void TitleDelay();
void LoadProfile();
void ShowFrontEndLocation();
void MainMenu();
void MainMenuExit();
void GameInit();
void GameUpdate();
void GameExit();

[[noreturn]] void ReportMissingData()
{
    FATAL("Failed to find global data file. Have you set Working dir to X:\\?");
}

void WaitAudioData()
{
    if (GameLoad::IsJobDone())
        AppStateStack::ReplaceTop(LoadGlobalData);
}

void LoadGlobalData()
{
    const char* language = GetCurrentLanguage();
    if (!language)
        ReportMissingData();
    snprintf(s_globalData, sizeof s_globalData, "frontend~frontend_%s", language);
    GameLoad::RequestGlobalData(s_globalData);
    AppStateStack::ReplaceTop(WaitGlobalData);
}

void WaitGlobalData()
{
    // IsJobDone answers true once for each job, so the call that sees it must also move the chain
    // on.
    if (!GameLoad::IsJobDone())
        return;
    if (!GameLoad::HasSucceeded())
    {
        // Tells a pack that is there but did not load from one that is not there at all.
        if (StreamMgr::HasFile((std::string(s_globalData) + ".bin").c_str()))
            FATAL("The data file %s.bin is damaged. Please install the game again.", s_globalData);
        ReportMissingData();
    }
    AppStateStack::ReplaceTop(LoadDeltaGlobalData);
}

void LoadDeltaGlobalData()
{
    GameLoad::RequestDeltaGlobalData();
    AppStateStack::ReplaceTop(WaitDeltaGlobalData);
}

void WaitDeltaGlobalData()
{
    if (!GameLoad::IsJobDone())
        return;
    if (!GameLoad::HasSucceeded())
        FATAL("The data file delta-global.bin is damaged. Please install the game again.");
    // Has to come before the first location is loaded, since later checks compare the heaps with
    // this state.
    GameLoad::RecordLocationHeaps();
    ScreenMapper::Init(LevelMgr::FindActiveNamedData("RemapScreens"));
    SaveMgr::Init();
    AppStateStack::ReplaceTop(ShowTitle);
}

void ShowTitle()
{
    if (const wchar_t* title = BmpFontMgr::GetText(NameHash("DEMO_TITLE")))
        SetWindowTextW(Gfx::GetWindow(), title);
    Input::UpdateKeyNames();
    AppStateStack::ReplaceTop(TitleDelay);
}

void TitleDelay()
{
    AppStateStack::ReplaceTop(LoadProfile);
}

void LoadProfile()
{
    SaveMgr::CopySettings();
    if (SaveMgr::ReadSaveFile() && SaveMgr::RestoreFromSave())
        PlayerStats::LoadFromSettings();
    AppStateStack::ReplaceTop(ShowFrontEndLocation);
}

void ShowFrontEndLocation()
{
    FrontEnd::ShowLocation();
    // ShowLocation may leave another state on top, such as ResetActivePad; ReplaceTop would
    // overwrite that one and keep this one.
    AppStateStack::Replace(ShowFrontEndLocation, MainMenu);
}

void PushPendingSystemMessages()
{
    // At most one message goes up for each call, and a save that is off comes before a damaged
    // one.
    if (SaveMgr::IsSaveOff())
        SystemMessages::ShowAutosaveFailed();
    else if (SaveMgr::IsSaveDamaged())
        SystemMessages::ShowDamagedSave();
}

void MainMenu()
{
    FrontEnd::UpdateMainMenu();
    // Before a message can lie on top.
    if (g_frontEndFlow.m_leave)
    {
        s_countdown = ExitFrames;
        Game::UnloadForFrontEnd();
        AppStateStack::ReplaceTop(MainMenuExit);
    }
    PushPendingSystemMessages();
}

void MainMenuExit()
{
    // From 4 the countdown lets four calls pass (3, 2, 1, 0) and goes on at the fifth, or later
    // while a video still plays.
    if (--s_countdown >= 0 || VideoPlayer::IsPlaying())
        return;
    FrontEnd::LeaveLocation();
    if (g_frontEndFlow.m_quit)
        RequestExit();
    // The frame under way still finishes after RequestExit, so an entry stays on the stack.
    AppStateStack::ReplaceTop(g_frontEndFlow.m_quit ? AppStateFn(NullFunc) : GameInit);
}

void GameInit()
{
    Game::Init();
    AppStateStack::Replace(GameInit, GameUpdate);
    // Runs in the same frame, and only after the replacement: GameUpdate looks for itself on the
    // stack when the game is already finished.
    GameUpdate();
}

void GameUpdate()
{
    Game::Update();
    if (Game::IsFinished())
    {
        s_countdown = ExitFrames;
        Game::Teardown();
        // A message may have come up during the update, so the state is searched for; GameExit
        // then starts counting once it is on top.
        AppStateStack::Replace(GameUpdate, GameExit);
    }
    PushPendingSystemMessages();
}

void GameExit()
{
    if (--s_countdown >= 0)
        return;
    Game::Shutdown(false);
    AppStateStack::ReplaceTop(ShowFrontEndLocation);
}
}

void AppStates::LoadAudioData()
{
    s_activePad = -1;
    GameLoad::RequestAudioData();
    AppStateStack::ReplaceTop(WaitAudioData);
}

bool AppStates::IsInMainMenu()
{
    return AppStateStack::GetTop() == MainMenu;
}

int AppStates::GetActivePad()
{
    return s_activePad;
}

void AppStates::ResetActivePad()
{
    s_activePad = 0;
    if (AudioManager::IsOn())
        AK::MotionEngine::AddPlayerMotionDevice(0, 0, AK::MotionEngine::RumbleDevice);
    // Pop is itself the next state: when called, it takes its own entry off, and the state beneath
    // goes on.
    AppStateStack::ReplaceTop(AppStateStack::Pop);
}
