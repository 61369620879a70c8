/*
 * Runs the game's states, from choosing a location to playing, pausing, failing and starting
 * again. Each state is one function, called with a phase to enter, update or exit, and
 * g_gameStates lists them. Other code seldom acts directly: it leaves flags in g_game and
 * g_missionRequests, which the updates of StatePlaying and StatePauseMenu take up and clear. A
 * pause request is known by its name, so what one phase adds another must remove under the same
 * name. Both restarts fade to black first and load only when that fade is over.
 */
#include "GameLocal.h"

#include "Audio/AudioManager.h"
#include "Game/FrontEnd.h"
#include "Game/ListSelectScreen.h"
#include "Game/MissionLogScreen.h"
#include "Game/NewsScreen.h"
#include "Game/PauseRequests.h"
#include "Game/SystemMessageBox.h"
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/MusicConductor.h"
#include "GameDB/NamedData.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/ItemList.h"
#include "GameUtils/OnScreenText.h"
#include "InteractionMgr/InteractionMgr.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "Menus/MenuTools.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "SoundEngine/SoundEngine.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstdio>
#include <cstring>
#include <utility>

namespace
{
// Posting these ids also leaves a trace: StateOptions compares the last event with SoundStateMenu
// to learn whether the menu sound is already set.
constexpr std::uint32_t SoundStateMenu = 0x47428A95;
constexpr std::uint32_t SoundStatePlaying = 0xA88D2CFE;
constexpr std::uint32_t SoundSpellUnlocked = 0x1FE5E023;

// All that ClosePauseScreens takes down when play goes on. A new pause page belongs here too, or
// it stays open over the running game unless something else closes it.
constexpr const char* PauseScreens[] = {
    "PM_ACH_SCN",    "PM_GAM_SCN",         "PM_COL_SCN",    "PM_CC_SCN",       "PAUSE_GI_SCN",
    "PM_GS_Screen",  "PM_MAIN_SCN",        "PM_MIS_SCN",    "PM_OPT_MAIN_SCN", "PM_OPTAUD_SCN",
    "PM_OPTCON_SCN", "PM_OPTCON_DEAD_SCN", "PM_OPTGAM_SCN", "ScreenVignette",  "News_Screen",
    "News2_Screen",  "MB:MSGBOXSCN",
};

void PostGlobalEvent(const char* name)
{
    AudioManager::PostEventByName(name, AudioManager::GetGlobalObject());
}

void ShowVignette()
{
    DisplayNamedScreen("ScreenVignette", 2);
    BlendMenuLook(1);
}

// UpdatePlaying calls this on every update. Taking the flag with exchange makes the closing happen
// once, on the first update after the screens were opened.
void ClosePauseScreens()
{
    if (!std::exchange(g_game.m_pauseScreensOpen, false))
        return;
    for (const char* screen : PauseScreens)
        CloseNamedScreen(screen);
    BlendMenuLook(0);
}

// Works on its own copy of the request and looks up both neighbours from m_pLocation, so that
// field must be set beforehand. Any neighbours given by the caller are overwritten.
LocationLoad WithNeighbours(LocationLoad load)
{
    load.m_pPreviousLocation = MissionMgr::GetPreviousMissionName(load.m_pLocation);
    load.m_pNextLocation = MissionMgr::GetNextMissionName(load.m_pLocation);
    return load;
}

void ClearPersistentData()
{
    PersistentDataMgr::Reset();
    PersistentDataMgr::Init();
}

// Takes 2.5 seconds from 0, all particles seen, to 1, none seen. The two restart states call it on
// entry and then wait in their updates until FADE_RESTART no longer owns the fade.
void FadeToRestart()
{
    StartEffectFade(GameData::FADE_RESTART, 2.5f, 0, 1);
    DialogueController::StopAll();
    InteractionMgr::UnfocusCurrent();
    PlayerMgr::HoldForRestart();
}

void StateSelectLocation(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        PauseRequests::Add("Game::StateSelectLocation");
        g_game.m_running = true;
        RenderMgr::StartRenderThread();
        // The list is usable only if built.txt could be read, since the names of the locations
        // come from there.
        if (!LocationSelect::Open())
            FATAL("Failed to find built.txt. Have you set Working dir to X:\\?");
    }
    else if (phase == STATE_EXIT)
    {
        ListSelectScreen::Close();
        PauseRequests::Remove("Game::StateSelectLocation");
    }
    else if (const ListSelectScreen::Result result = ListSelectScreen::Update();
             result == ListSelectScreen::CANCELLED)
    {
        // With this same state as the previous one there is nothing to go back to, so cancelling
        // ends the game.
        if (g_game.m_previousState == GAME_SELECT_LOCATION)
            g_game.m_finished = true;
        else
        {
            // StatePauseMenu shows its screens on entry only if m_pauseMenuRequested is set, which
            // is not done here. The main page is therefore opened by hand.
            if (g_game.m_previousState == GAME_PAUSE_MENU)
                Game::OpenScreen("PM_MAIN_SCN");
            Game::ReturnToPreviousState();
        }
    }
    else if (result == ListSelectScreen::CHOSEN)
    {
        // Points into the list's own text, which Close clears on exit. It has to be used before
        // this state is left.
        const char* choice = ListSelectScreen::GetChosen();
        if (strcmp(choice, "LOAD SAVED GAME") == 0)
            Game::SetState(GAME_LOAD_SAVED_GAME);
        else if (strcmp(choice, "START GAME") == 0)
            Game::StartNewGame();
        else if (strcmp(choice, "CONTINUE") == 0)
        {
            Game::LoadSavedGame();
            Game::SetState(GAME_PLAYING);
        }
        else
        {
            // Any other row is a location from built.txt. It is loaded without a mission, and
            // StateSelectMission then offers the missions for the location that LevelMgr names.
            MissionMgr::ClearSubMissions();
            Game::LoadLocationAndMission(
                WithNeighbours({ .m_pLocation = choice, .m_unloadOutgoingDelta = true }));
            Game::SetState(GAME_SELECT_MISSION);
        }
    }
}

// Counts on a location being loaded already: the chosen mission is loaded into whatever
// LevelMgr::GetLocationName returns.
void StateSelectMission(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        PauseRequests::Add("Game::StateSelectMission");
        ListSelectScreen::Open();
        MissionSelect::FillList();
    }
    else if (phase == STATE_EXIT)
    {
        ListSelectScreen::Close();
        PauseRequests::Remove("Game::StateSelectMission");
    }
    else if (const ListSelectScreen::Result result = ListSelectScreen::Update();
             result == ListSelectScreen::CANCELLED)
        Game::ReturnToPreviousState();
    else if (result == ListSelectScreen::CHOSEN)
    {
        // Comes before the load, so that the mission does not start with data kept from an earlier
        // one.
        ClearPersistentData();
        Game::LoadLocationAndMission(WithNeighbours({ .m_pLocation = LevelMgr::GetLocationName(),
                                                      .m_pMission = ListSelectScreen::GetChosen(),
                                                      .m_saveStates = true }));
        Game::SetState(GAME_PLAYING);
    }
}

// Pausing is refused in a challenge that is already complete, while a mission load is pending, and
// while there is no player. In the story a complete mission can still be paused.
bool MayPause()
{
    return Input::IsActionPressed(ACTION_PAUSE) &&
           !(MissionMgr::IsChallengeMode() && MissionMgr::IsMissionComplete()) &&
           !g_missionRequests.m_pending && PlayerMgr::GetFirstPlayer();
}

// A challenge and the story save in different ways. In the story the settings are copied first, so
// that they are in place when the progress is saved.
void SaveNow()
{
    if (MissionMgr::IsChallengeMode())
    {
        Game::SaveProgress(false);
        SaveMgr::CacheSettingsData(true);
    }
    else
    {
        SaveMgr::CopySettings();
        Game::SaveProgress(true);
    }
}

void LoadRequestedMission()
{
    MissionRequests& requests = g_missionRequests;
    // The request's own buffers are passed on as pointers. They may be emptied only after the
    // load, as happens below; emptied earlier, they would name no location and no mission.
    Game::LoadLocationAndMission({ .m_pLocation = requests.m_location,
                                   .m_pMission = requests.m_mission,
                                   .m_pNextLocation = MissionMgr::GetNextMissionName(requests.m_location),
                                   .m_byFileName = true,
                                   .m_reloadWorld = requests.m_reload });
    // Until this is cleared MayPause refuses to pause, and StateWaitForPlayer hands back to the
    // playing state.
    requests.m_pending = false;
    requests.m_location[0] = requests.m_mission[0] = '\0';
}

// The order of the tests matters: LoadChallenge runs only if a load was requested, and the
// location is looked at only if that load failed. With a location still loaded, a failed load
// leaves the player where they are.
void LoadRequestedChallenge()
{
    if (ChallengeMgr::IsLoadRequested() && !ChallengeMgr::LoadChallenge() && !*LevelMgr::GetLocationName())
        Game::ReturnToFrontEnd(); // an empty world could not even be left through its menu
}

// Does nothing without a story node, when the node has a single mission, as there is no choice to
// make, or when the chosen one is complete. Otherwise the mission is requested and the state
// changed to playing, where pending requests are loaded.
void PlayChosenMission(int index)
{
    const StoryNode* const node = MissionMgr::GetCurrentStoryNode();
    if (!node || node->m_missionCount == 1 || MissionMgr::IsSubMissionComplete(index))
        return;
    MissionMgr::RequestMission(node->GetLocation(index).GetText(), node->GetMission(index).GetText(), true);
    Game::SetState(GAME_PLAYING);
}

// Takes up what was asked for since the last update. Requests read with exchange are cleared as
// they are read, so each is acted on once. The order counts: pausing is tested before the loads,
// and failure comes after them.
void UpdatePlaying()
{
    MissionRequests& requests = g_missionRequests;
    ClosePauseScreens();
    if (MayPause())
    {
        Game::SetState(GAME_PAUSE_MENU);
        // Set after SetState, yet StatePauseMenu reads it on entry. This relies on the new state
        // being entered later and not inside SetState.
        g_game.m_pauseMenuRequested = true;
    }
    if (std::exchange(requests.m_debugPauseOn, false))
        Game::DebugPause(true);
    if (std::exchange(requests.m_debugPauseOff, false))
        Game::DebugPause(false);
    if (g_game.m_finishRequested || requests.m_endOfGame)
        g_game.m_finished = true;
    LoadRequestedChallenge();

    // StateWaitForPlayer tests this same condition to know when to come back. Change both
    // together, or the two states could pass control back and forth.
    const Player* player = PlayerMgr::GetFirstPlayer();
    if (player && player->m_callbacks.m_busy && PlayerMgr::HoldFlag())
        Game::SetState(GAME_WAIT_FOR_PLAYER);
    if (std::exchange(requests.m_saveNow, false))
        SaveNow();
    if (PlayerMgr::SpellUnlocked())
        Game::SetState(GAME_UNLOCKED_SPELL);

    if (requests.m_pending)
        LoadRequestedMission();
    // Looked at a second time, so that a challenge requested since the first call above need not
    // wait for another update.
    LoadRequestedChallenge();
    if (std::exchange(requests.m_openOptions, false))
        Game::OpenOptions();
    if (std::exchange(requests.m_loadSave, false))
        Game::LoadSavedGame();
    if (std::exchange(g_frontEndFlow.m_startGame, false))
        Game::StartNewGame();

    // Last, as the other states can wait. A load has forgotten the failure.
    if (std::exchange(requests.m_missionFailed, false))
        Game::SetState(GAME_MISSION_FAILED);
    if (std::exchange(requests.m_challengeEnded, false))
        Game::SetState(GAME_CHALLENGE_RESTART);
}

// The pause request works the other way round here: it is removed on entry and added on exit, so
// it stands while any other state is active. That is why states such as StatePauseMenu need none
// of their own.
void StatePlaying(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        PauseRequests::Remove("Game::StatePlaying");
        AmbienceMgr::Resume();
        AudioManager::PostEventById(SoundStatePlaying);
        // A wish to finish that was left over from before must not end the game on the first
        // update.
        g_game.m_finishRequested = false;
        g_game.m_running = true;
    }
    else if (phase == STATE_UPDATE)
        UpdatePlaying();
    else
    {
        BlendMenuLook(0);
        PauseRequests::Add("Game::StatePlaying");
    }
}

// Besides showing the menu, this is a stop on the way from the options back to play. With
// m_returnFromOptions set, entry shows nothing and the first update goes on to GAME_PLAYING, where
// ClosePauseScreens clears the screen.
void StatePauseMenu(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        // The exchange comes first in the condition, so the request is used up even when the
        // return from the options keeps the menu from being shown.
        if (std::exchange(g_game.m_pauseMenuRequested, false) && !g_game.m_returnFromOptions)
        {
            g_game.m_pauseScreensOpen = true;
            PostGlobalEvent("PLAYFE_PAUSEMENUAMB");
            PostGlobalEvent("MUTE_AMBIENCE");
            AudioManager::PostEventById(SoundStateMenu);
            ShowVignette();
            Game::ShowMissionLog("PM_MAIN_SCN", false);
        }
    }
    else if (phase == STATE_UPDATE)
    {
        if (g_game.m_lastCheckpointRequested)
        {
            // Neither way loads anything here. Both leave a request that UpdatePlaying carries out
            // once the state has changed.
            if (MissionMgr::HasCheckpoint() && SaveMgr::HasSave())
                g_missionRequests.m_loadSave = true;
            else // none was reached yet, and what is saved may be another game
                MissionMgr::RequestMission(nullptr, LevelMgr::GetMissionName(), true);
            Game::SetState(GAME_PLAYING);
        }
        if (std::exchange(g_game.m_finishRequested, false))
            g_game.m_finished = true;
        if (std::exchange(g_game.m_returnFromOptions, false))
            Game::SetState(GAME_PLAYING);
    }
    else
    {
        CommonList::Reset();
        // Entry has used up the flag, so it is set here only if the menu was requested again
        // meanwhile. OpenOptions clears it, which keeps the vignette up behind the options.
        if (g_game.m_pauseMenuRequested)
        {
            g_game.m_pauseScreensOpen = false;
            CloseNamedScreen("PM_MAIN_SCN");
            CloseNamedScreen("ScreenVignette");
            BlendMenuLook(0);
        }
        g_game.m_lastCheckpointRequested = false;
        PostGlobalEvent("UNMUTE_AMBIENCE");
        PostGlobalEvent("STOPFE_PAUSEMENUAMB");
    }
}

void StateOptions(StatePhase phase)
{
    // Kept from entry to exit, so that the exit stops the menu ambience only if this state started
    // it.
    static bool s_startedAmbience;
    if (phase == STATE_ENTER)
    {
        s_startedAmbience = AudioManager::GetLastEvent() != SoundStateMenu;
        if (s_startedAmbience)
        {
            PostGlobalEvent("PLAYFE_PAUSEMENUAMB");
            AudioManager::PostEventById(SoundStateMenu);
        }
        // Created only if not found, so that opening the options again does not make a second set.
        for (const char* name :
             { "Option1:VFX_Btn_HL", "Option2:VFX_Btn_HL", "Option3:VFX_Btn_HL", "PM_MISSION_BGEFX" })
            if (!FindEntityByKey(name))
                CreateEntity(name);
        MissionLogScreen::Open();
    }
    else if (phase == STATE_EXIT)
    {
        MissionLogScreen::Close();
        if (s_startedAmbience)
            PostGlobalEvent("STOPFE_PAUSEMENUAMB");
    }
    else
    {
        switch (MissionLogScreen::GetResult())
        {
        case MissionLogScreen::OPEN:
            break;
        case MissionLogScreen::RETURN_TO_GAME:
            Game::SetState(GAME_PAUSE_MENU);
            // Tells StatePauseMenu to pass straight on to play. Like m_pauseMenuRequested in
            // UpdatePlaying, it is set after SetState and read when the state is entered.
            g_game.m_returnFromOptions = true;
            break;
        case MissionLogScreen::MISSION_CHOSEN:
            PlayChosenMission(MissionLogScreen::GetChosenMission());
            break;
        case MissionLogScreen::CANCELLED:
            // Going back to the options from the options would never lead out, so in that case the
            // pause menu takes their place.
            Game::SetState(g_game.m_previousState == GAME_OPTIONS ? GAME_PAUSE_MENU : g_game.m_previousState);
            break;
        }
    }
}

void StateRadioScreen(StatePhase phase)
{
    if (phase == STATE_ENTER)
        RadioScreen::Open();
    else if (phase == STATE_UPDATE)
        RadioScreen::Update();
    else
        RadioScreen::Close();
}

void StateNewsScreen(StatePhase phase)
{
    if (phase == STATE_ENTER)
        NewsScreen::Open(g_game.m_magazine);
    else if (phase == STATE_UPDATE)
        NewsScreen::Update();
    else
        NewsScreen::Close();
}

// Play is held while the player is busy and the hold flag is set. A pending mission ends the wait
// early, as the loading is done by UpdatePlaying; the exit of StatePlaying has already paused the
// game.
void StateWaitForPlayer(StatePhase phase)
{
    const Player* player = PlayerMgr::GetFirstPlayer();
    const bool waits = player && player->m_callbacks.m_busy && PlayerMgr::HoldFlag();
    if (phase == STATE_UPDATE && (!waits || g_missionRequests.m_pending))
        Game::SetState(GAME_PLAYING);
}

void StateDebugStep(StatePhase phase)
{
    if (phase == STATE_UPDATE && Input::IsActionPressed(ACTION_PAUSE))
        Game::SetState(GAME_PAUSE_MENU);
}

// The list has one row, the saved mission, or none without a save. When it is empty, cancelling is
// the way out.
void StateLoadSavedGame(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        ListSelectScreen::Open();
        if (SaveMgr::HasSave())
            ListSelectScreen::AddItem(SaveMgr::GetSavedMission());
    }
    else if (phase == STATE_EXIT)
        ListSelectScreen::Close();
    else if (const ListSelectScreen::Result result = ListSelectScreen::Update();
             result == ListSelectScreen::CANCELLED)
        Game::ReturnToPreviousState();
    else if (result == ListSelectScreen::CHOSEN)
    {
        Game::LoadSavedGame();
        Game::SetState(GAME_PLAYING);
    }
}

void StateVideoPlayback(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        VideoPlayer::SetLetterbox(true);
        PauseRequests::Add("Game::StateVideoPlayback");
        AmbienceMgr::StopAll();
        Input::SetContext(INPUT_CONTEXT_VIDEO);
    }
    else if (phase == STATE_UPDATE)
    {
        VideoPlayer::Update(false);
        MissionMgr::ShowPendingIntroScreen();
        // The video counts as over only when it neither plays nor waits for its audio. Testing the
        // picture alone would cut off one that has yet to start.
        if (!VideoPlayer::IsPlaying() && !VideoPlayer::IsWaitingForAudio())
            Game::ReturnToPreviousState();
    }
    else
    {
        VideoPlayer::SetLetterbox(false);
        VideoPlayer::Stop();
        AmbienceMgr::Resume();
        PauseRequests::Remove("Game::StateVideoPlayback");
    }
}

// Goes through three steps: the fade, a hint if there is one, then the reload of the same mission.
// Entry sets m_restartTime to 0, which stands for no hint shown so far.
void StateMissionFailed(StatePhase phase)
{
    const Player* player = PlayerMgr::GetFirstPlayer();
    if (phase == STATE_ENTER)
    {
        g_game.m_restartTime = 0;
        FadeToRestart();
        if (player && player->m_health <= 0)
            MusicConductor::PlayDeathMusic();
        else
            MusicConductor::PlayMissionFailMusic();
    }
    // Also ends the enter and exit phases, so everything below runs only in updates after the
    // fade.
    if (phase != STATE_UPDATE || g_game.m_fade.m_owner == GameData::FADE_RESTART)
        return;

    const float now = g_realTimeClock.m_totalSeconds;
    // With a hint shown at 100 seconds the time becomes 107: texts are hidden after 107 and the
    // mission is loaded after 107.5. Without a hint it stays 0, and both tests pass as soon as the
    // clock is beyond half a second.
    if (g_game.m_restartTime == 0 && player && player->m_missionFailed && MissionMgr::ShowDeathHint())
        g_game.m_restartTime = now + 7;
    if (now > g_game.m_restartTime)
        OnScreenText::HideAll();
    if (now > g_game.m_restartTime + 0.5f)
    {
        Game::SetState(GAME_PLAYING);
        g_missionRequests.m_musicRestart = true;
        Game::LoadLocationAndMission(WithNeighbours({ .m_pLocation = LevelMgr::GetLocationName(),
                                                      .m_pMission = LevelMgr::GetMissionName(),
                                                      .m_byFileName = true,
                                                      .m_unloadOutgoingDelta = true }));
    }
}

// Like StateMissionFailed, but without a hint or a wait after the fade, and with the persistent
// data cleared before the load.
void StateChallengeRestart(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        FadeToRestart();
        if (MissionMgr::IsChallengeMode())
            ChallengeMgr::Restart();
    }
    if (phase != STATE_UPDATE || g_game.m_fade.m_owner == GameData::FADE_RESTART)
        return;

    LocationLoad load = { .m_pLocation = LevelMgr::GetLocationName(),
                          .m_pMission = LevelMgr::GetMissionName(),
                          .m_byFileName = true,
                          .m_unloadOutgoingDelta = true };
    // For a challenge the names come from its record: the file is the location and the challenge's
    // name the mission. Otherwise, or with none selected, the current location and mission are
    // loaded again.
    if (const ChallengeRecord* challenge =
            MissionMgr::IsChallengeMode() ? ChallengeMgr::GetSelected() : nullptr)
    {
        load.m_pLocation = challenge->m_pFile->GetText();
        load.m_pMission = challenge->m_name.GetText();
    }
    Game::SetState(GAME_PLAYING);
    ClearPersistentData();
    Game::LoadLocationAndMission(WithNeighbours(load));
}

void StateUnlockedSpell(StatePhase phase)
{
    // Static, as the box has to outlive the call that shows it: later updates read m_isUp to see
    // whether the player has closed it.
    static SystemMessageBox s_message;
    if (phase == STATE_ENTER)
    {
        PauseRequests::Add("Game::StateUnlockedSpell");
        s_message = { PlayerMgr::GetUnlockedSpellText(), "", "FE_CONT", nullptr, 200 };
        s_message.ShowAndTrack();
        // SpellUnlocked gives access to the flag itself. If it stayed set, UpdatePlaying would
        // send the game back here right after the message was closed.
        PlayerMgr::SpellUnlocked() = false;
        AudioManager::PostEventById(SoundStateMenu);
        AudioManager::PostEventWithCallback(nullptr, AudioManager::GetGlobalObject(), SoundSpellUnlocked);
    }
    else if (phase == STATE_EXIT)
        PauseRequests::Remove("Game::StateUnlockedSpell");
    else if (!s_message.m_isUp)
        Game::SetState(GAME_PLAYING);
}
}

// The order must be that of the GameState values. The header declares the array with
// GAME_STATE_COUNT entries, so a wrong number does not compile, but two entries swapped would go
// unnoticed.
const GameStateFn g_gameStates[] = {
    StateSelectLocation, StateSelectMission, StatePlaying,          StatePauseMenu,     StateOptions,
    StateRadioScreen,    StateNewsScreen,    StateWaitForPlayer,    StateDebugStep,     StateLoadSavedGame,
    StateVideoPlayback,  StateMissionFailed, StateChallengeRestart, StateUnlockedSpell,
};

void Game::DebugPause(bool on)
{
    // A repeated call changes nothing, which keeps the pause request and the ambience events in
    // pairs.
    if (g_game.m_debugPause == on)
        return;
    g_game.m_debugPause = on;
    if (on)
    {
        PostGlobalEvent("PLAYFE_PAUSEMENUAMB");
        AudioManager::PostEventById(SoundStateMenu);
        PauseRequests::Add("Game::DebugPause");
    }
    else
    {
        PostGlobalEvent("STOPFE_PAUSEMENUAMB");
        PauseRequests::Remove("Game::DebugPause");
    }
    if (AudioManager::IsOn())
        AK::SoundEngine::SetListenerPipeline(0, true, !on);
}

void Game::OpenScreen(const char* name)
{
    DisplayNamedScreen(name, PRIORITY_PAGE);
}

// Clearing m_pauseMenuRequested matters when coming from the pause menu: its exit would otherwise
// close the vignette shown here. m_pauseScreensOpen lets ClosePauseScreens tidy up once play
// resumes.
void Game::OpenOptions()
{
    if (g_game.m_state == GAME_OPTIONS)
        return;
    ShowVignette();
    g_game.m_pauseScreensOpen = true;
    g_game.m_pauseMenuRequested = false;
    SetState(GAME_OPTIONS);
}

void Game::RequestPauseMenu()
{
    g_game.m_pauseMenuRequested = true;
}

// Taken up by the next update of StatePauseMenu, whose exit clears it.
void Game::RequestLastCheckpoint()
{
    g_game.m_lastCheckpointRequested = true;
}

void Game::SelectNewsScreen(bool magazine)
{
    // Set before the change of state, as StateNewsScreen reads it on entry to choose what to open.
    g_game.m_magazine = magazine;
    SetState(GAME_NEWS_SCREEN);
}

// Chapters count from 1 here, and -1 takes the pickups of all chapters. Only named data active at
// the moment is looked at. Both results are set to 0 first, so callers may pass uninitialised
// variables.
void Game::CountChapterFinds(int chapter, int* found, int* total)
{
    *found = *total = 0;
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
    {
        if (!node->StringEquals("Type", "Pickup") ||
            (chapter != -1 && node->GetInt("ChapterFound") != chapter))
            continue;
        ++*total;
        if (g_gameSettings.IsPickupFound(node->GetText("PickupStr")))
            ++*found;
    }
}

// With m_listAllItems set, a locked row is listed as if it were open, with its real text and the
// default colour.
void Game::AddMenuRow(CeFrontEnd::ItemList* list, const char* text, const char* lockedText, bool locked)
{
    constexpr std::uint32_t lockedColour = 0xFF404040;
    if (locked && !g_frontEndFlow.m_listAllItems)
        list->AddItem(lockedText, lockedColour);
    else
        list->AddItem(text);
}

void Game::ShowMissionLog(const char* name, bool alternativeIntro)
{
    CeScreen* screen = CeFrontEndMgr::FindScreen(name);
    if (!screen)
        return;

    static char s_title[16]; // the screen shows them from here
    static char s_collected[32];
    // Emptied each time, or a challenge would still show the chapter and the count of an earlier
    // call.
    s_title[0] = s_collected[0] = '\0';
    const char* message = "";
    const int chapter = MissionMgr::GetCurrentChapter();
    const bool isChallenge = MissionMgr::IsChallengeMode();
    if (!isChallenge && chapter >= 1 && chapter <= 12)
    {
        // Chapter 3 with 4 of 10 pickups found gives "CHP_3_FE_NA" and "4 / 10". The longest
        // title, for chapter 12, has 12 characters and fits the 16. A chapter without pickups
        // shows no count at all.
        snprintf(s_title, sizeof s_title, "CHP_%d_FE_NA", chapter);
        int found;
        int total;
        CountChapterFinds(chapter, &found, &total);
        if (total > 0)
        {
            snprintf(s_collected, sizeof s_collected, "%d / %d", found, total);
            message = "COL_FOUND";
        }
    }
    CeFrontEndMgr::SetScreenBool(screen, "MISSIONLOGENABLED", !isChallenge);
    CeFrontEndMgr::SetScreenString(screen, "Collected", s_collected, false);
    CeFrontEndMgr::SetScreenString(screen, "CollectedMsg", message, true);
    CeFrontEndMgr::SetScreenString(screen, "ChapTitle", s_title, true);
    CeFrontEndMgr::DisplayScreen(screen, PRIORITY_PAGE, alternativeIntro);
}
