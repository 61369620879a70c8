/*
 * Takes the game from Init to Shutdown: it starts and stops the managers, switches states, fades
 * the screen and loads locations and missions. The managers form two layers, the world's beneath
 * the location's, so that a mission can restart the upper one alone. SetState only notes a change;
 * the next Update lets the old state exit and the new one enter, then moves the fade, runs the
 * frame and updates the state. What these steps share lies in g_game, which Init and Shutdown
 * replace as a whole. Teardown belongs before Shutdown, since stopping the location's managers
 * still calls AnimMgr and GameCoverMgr.
 */
#include "GameLocal.h"

#include "AI/SensorInputMgr.h"
#include "AI/SquadMgr.h"
#include "AI/TargetMgr.h"
#include "AnimMgr/AnimMgr.h"
#include "Audio/AudioManager.h"
#include "Base/Utils.h"
#include "BossBattles/FlitstrideLocations.h"
#include "Camera/CameraMgr.h"
#include "Entity/AnimLocatorMgr.h"
#include "Entity/CrowdMgr.h"
#include "Entity/EntityMgr.h"
#include "Entity/SlowMotionControlMgr.h"
#include "Game/AutosaveScreen.h"
#include "Game/FrontEnd.h"
#include "Game/FrontEndPointer.h"
#include "Game/GameMenus.h"
#include "Game/KeyBindings.h"
#include "Game/PauseRequests.h"
#include "Game/SystemMessageBox.h"
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/CompanionDialogueManager.h"
#include "GameAudio/CreatureGroupSFXMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/FEMusic.h"
#include "GameAudio/MissionStateTrigger.h"
#include "GameAudio/MusicConductor.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "GameAudio/Subtitles.h"
#include "GameDB/GameDB.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/ItemList.h"
#include "GameUtils/OnScreenText.h"
#include "InteractionMgr/InteractionMgr.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "MissionMgr/WraithelBattleMgr.h"
#include "Nav/GameCoverCreation.h"
#include "Nav/GameCoverMgr.h"
#include "Nav/NavMgr.h"
#include "Nav/SteeringMgr.h"
#include "Npc/FriendMgr.h"
#include "Npc/GcMovetreePreview.h"
#include "PathMgr/PathMgr.h"
#include "Pfx/Pfx.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "Spells/SpellsMgr.h"
#include "Vfx/CollisionImpactMgr.h"
#include "Vfx/VfxMgr.h"
#include "VideoPlayer/VideoPlayer.h"
#include "WardrobeMgr/WardrobeMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxLUT.h"
#include "gfx/GfxMB.h"
#include "gfx/GfxSheen.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

GameData g_game;

namespace
{
// These two flags tell which layer of managers is up. They let the stop methods be called again
// without shutting anything down twice.
bool s_worldRuns;
bool s_locationRuns;
bool s_pausedForDevice; // outlives the game, as the pause request does

// The radio event reacts to the exact text "TerminateRadio" alone; other data, or none, leaves the
// state as it is.
constexpr MissionEventEntry MenuEvents[] = {
    { "PauseMenu", GameMenus::OnPauseMenu },
    { "GameMenu", GameMenus::OnGameMenu },
    { "ContinueLastSave", GameMenus::OnContinueLastSave },
    { "RadioMenu",
      [](const char* data, CeScreen*)
      {
          if (data && strcmp(data, "TerminateRadio") == 0)
              Game::ReturnToPreviousState();
      } },
};

// A requested load fade becomes a real one here, from 1 to 0. StartEffectFade writes the whole
// record, which also clears the request, so it starts once.
void UpdateFade()
{
    auto& fade = g_game.m_fade;
    if (fade.m_requested)
        StartEffectFade(GameData::FADE_LOAD, fade.m_short ? 0.1f : 3.0f, 1, 0);
    if (fade.m_owner == GameData::FADE_OFF)
        return;
    // Fades run on the real-time clock, not on the game's. The cap makes them end exactly on their
    // last value: at 2.99 of 3 seconds a step of 0.03 gives 3, hence a ratio of 1.
    fade.m_elapsed = std::min(fade.m_elapsed + g_realTimeClock.m_stepSeconds, fade.m_duration);
    // A fade without length is over at once, which also avoids a division by zero.
    const float ratio = fade.m_duration > 0 ? fade.m_elapsed / fade.m_duration : 1;
    // The owner goes before the last amount is set. Later frames return early above, so that
    // amount stays: after a fade to 1 the screen keeps 1 until somebody starts another fade.
    if (fade.m_elapsed >= fade.m_duration)
        fade.m_owner = GameData::FADE_OFF;
    Pfx::SetFadeAmount(fade.m_start + (fade.m_end - fade.m_start) * ratio);
}

// A state without an entry in the table is passed over in every phase.
void CallState(GameState state, StatePhase phase)
{
    if (g_gameStates[state])
        g_gameStates[state](phase);
}

// The last state takes back what it has asked for, as if another one followed.
void LeaveLastState()
{
    // Clearing the flag while reading it makes the exit happen once for each Init. It also stops
    // Frame, which does nothing while the game is not running.
    if (!std::exchange(g_game.m_running, false))
        return;
    // With a change pending the new state has not been entered yet, so the exit is owed to the
    // previous one. If GAME_PLAYING runs and GAME_VIDEO_PLAYBACK has just been asked for, it is
    // GAME_PLAYING that must leave.
    CallState(g_game.m_changePending ? g_game.m_previousState : g_game.m_state, STATE_EXIT);
    Game::DebugPause(false);
}

// What the missions asked of one game is not asked of the next.
void ClearMissionRequests()
{
    // Everything goes back to its default except the two requests copied back below.
    const MissionRequests last = std::exchange(g_missionRequests, {});
    g_missionRequests.m_helpOn = last.m_helpOn;
    g_missionRequests.m_creditsRequested = last.m_creditsRequested; // the front end answers it
}

// Gives the part after the last slash, as a pointer into the same text: "a/b/mis_01" becomes
// "mis_01". A text that ends in a slash comes back whole, so the result is empty only for an empty
// text.
const char* GetShortName(const char* mission)
{
    const char* slash = strrchr(mission, '/');
    return slash && slash[1] ? slash + 1 : mission;
}
}

void StartEffectFade(GameData::FadeOwner owner, float duration, float start, float end)
{
    // The restart waits for the end of its fade, and a scene may ask for one in every frame.
    if (owner == GameData::FADE_SCENE && g_game.m_fade.m_owner == GameData::FADE_RESTART)
        return;
    // Replaces whatever fade is running and begins at the given start, not at the amount on the
    // screen. The two false values also drop a load fade that was requested but has not begun.
    g_game.m_fade = { false, false, owner, 0, duration, start, end };
}

// Builds g_game anew, then brings up the world's managers before the location's, which need them:
// NavMgr::BeginLevel, for one, follows NavMgr::Init.
void Game::Init()
{
    const GameState state = g_game.m_state; // the front end has chosen it
    g_game = {};
    // Set through SetState rather than directly, so that the first Update enters it like any other
    // state.
    SetState(state);
    g_game.m_pWorkBlock = MemMgr::Alloc(16, 16, "--------Game:Init--------", HEAP_MAIN);

    AmbienceMgr::Init();
    OnScreenText::Init();
    Subtitles::Init();
    g_gameSettings.CaptureBrightnessAndKeys();
    StartWorldManagers();
    StartLocationManagers();
    GameEventManager::RegisterTable(MenuEvents);

    // The fixed seed makes rand() start with the same sequence in every game.
    srand(0);
    StartEffectFade(GameData::FADE_LOAD, 0.2f, 1, 0);
    SaveMgr::PrimeCaches();
    // Set last, because Frame and LeaveLastState take it as the sign that the start is complete.
    g_game.m_running = true;
}

void Game::Update()
{
    // A film that has started from anywhere pulls the game into the playback state. While a
    // location is being selected, films play without that change.
    if (VideoPlayer::IsPlaying() && g_game.m_state != GAME_VIDEO_PLAYBACK &&
        g_game.m_state != GAME_SELECT_LOCATION)
        SetState(GAME_VIDEO_PLAYBACK);
    // A request made during one frame takes effect at the start of the next Update, so the frame
    // in which it was made is still completed.
    if (g_game.m_finishRequested)
        g_game.m_finished = true;
    g_game.m_finishRequested = false;

    if (g_game.m_changePending)
    {
        // The old state gives back what it holds before the new one takes anything. This happens
        // ahead of the frame, which thus already runs under the new state.
        CallState(g_game.m_previousState, STATE_EXIT);
        CallState(g_game.m_state, STATE_ENTER);
        g_game.m_changePending = false;
    }
    UpdateFade();
    Frame();
    // The state's own update comes after the frame and sees the world as the frame has left it.
    CallState(g_game.m_state, STATE_UPDATE);
    KeyBindings::Update();
}

bool Game::IsFinished()
{
    return g_game.m_finished;
}

// Before the next Update the last call wins, while the previous state remains the one that was
// really entered. From GAME_PLAYING, asking for GAME_DEBUG_STEP and then GAME_VIDEO_PLAYBACK lets
// the first exit and the last enter; the middle one is never called. GetState gives the new state
// at once, before it is entered. Asking for the current state makes it exit and enter again.
void Game::SetState(GameState state)
{
    if (!g_game.m_changePending)
        g_game.m_previousState = g_game.m_state;
    g_game.m_changePending = true;
    g_game.m_state = state;
}

GameState Game::GetState()
{
    return g_game.m_state;
}

// Remembers one step, not a history: used twice, with an Update in between, it leads back to where
// it began.
void Game::ReturnToPreviousState()
{
    SetState(g_game.m_previousState);
}

void Game::RequestFinish()
{
    g_game.m_finishRequested = true;
}

void Game::Teardown()
{
    // The state leaves first, while the managers and the mission that it may use are still up.
    LeaveLastState();
    StopGameSide();
    RebuildDeferredLists();
    LevelMgr::ClearMission();
    StopLocationManagers();
    Pfx::SetFadeAmount(0); // the mission may have ended with one, and the menus have effects too
    MemMgr::CheckMissionHeapLeaks();
    // However a challenge has ended: the next write must not take its progress for the story's.
    if (MissionMgr::IsChallengeMode())
        SaveMgr::RestoreFromCache();
    GfxLUT::ClearActiveLUT();
    GfxLUT::SetBlendTarget(0, g_realTimeClock.m_totalSeconds); // it may have been left through its pause menu
    RenderMgr::RemoveGlobalLights();
}

void Game::Shutdown(bool atProgramEnd)
{
    RenderMgr::WaitUntilDrawn(); // the last frame may show the location's textures
    // The location goes while the world's managers are still up, in the same order as in a
    // location job.
    LevelMgr::UnloadLocation(true);
    StopWorldManagers();
    RenderMgr::AddGlobalLights(); // for the front end
    if (!atProgramEnd)
    {
        // The heaps can be compared only now that the location and the managers are gone. Anything
        // still held shows as a leak.
        GameLoad::CheckLocationHeaps();
        // The menus run on the game's clock, but keep the keys.
        PauseRequests::Remove("Game::StatePlaying");
        Input::SetContext(INPUT_CONTEXT_MENU);
    }
    OnScreenText::Term();
    ClearMissionRequests();
    AmbienceMgr::Term();
    // There is no block if Init has not run since the last Shutdown.
    if (g_game.m_pWorkBlock)
        MemMgr::Free(g_game.m_pWorkBlock, HEAP_MAIN);
    g_game = {};
}

// Called by Init and by the loading thread when a location is replaced. AnimMgr comes up first and
// goes down last.
void Game::StartWorldManagers()
{
    s_worldRuns = true;
    AnimMgr::Init();
    SpPortalMgr::Init();
    NavMgr::Init();
    EnvMgr::Init();
    GameCoverMgr::Init();
    PhysicsMgr::Init();
    PhysIntersect::Init();
    SpellsMgr::Init();
}

// Stops the managers in exactly the reverse order of their start.
void Game::StopWorldManagers()
{
    if (!s_worldRuns)
        return;
    s_worldRuns = false;
    SpellsMgr::Shutdown();
    PhysIntersect::Shutdown();
    PhysicsMgr::Shutdown();
    GameCoverMgr::Shutdown();
    EnvMgr::Term();
    NavMgr::Shutdown();
    SpPortalMgr::Shutdown();
    AnimMgr::Shutdown();
}

// Runs for every location job, also when the location stays and just the mission changes. The
// world's managers must be up already.
void Game::StartLocationManagers()
{
    s_locationRuns = true;
    EntityMgr::Init(); // the cameras make entities of their own
    SlowMotionControlMgr::Init();
    TargetMgr::Init();
    SensorInputMgr::Init();
    NavMgr::BeginLevel();
    SquadMgr::Init();
    FriendMgr::Init();
    PlayerMgr::Init();
    CameraMgr::Init();
    CrowdMgr::Init();
    AnimLocatorMgr::Init();
    SoundEmitterMgr::Init();
    CreatureGroupSFXMgr::Init();
    MissionStateTrigger::Init();
    DialogueController::Init();
    CompanionDialogueManager::Init();
    RegionMgr::Init();
    PathMgr::Init();
    InteractionMgr::Init();
    WraithelBattleMgr::Init();
    WardrobeMgr::Init();
    SteeringMgr::Init();
    GameCoverCreation::InitDebugLists();
    FlitstrideLocationGroup::ForgetAll();
    GcMovetreePreview::RegisterTweaks();
}

void Game::StopLocationManagers()
{
    // A load may fail or the game may end after the managers have gone, and this keeps the second
    // call harmless to them.
    if (!s_locationRuns)
        return;
    s_locationRuns = false;
    GameDB::TerminateMissions();    // first: they may take back what they did to the others
    GameDB::TerminateAllEntities(); // while the managers that know them are there
    EntityMgr::Term();
    SlowMotionControlMgr::Reset();
    CameraMgr::Shutdown();
    AnimLocatorMgr::Term();
    TargetMgr::Term();
    SensorInputMgr::Clear();
    NavMgr::EndLevel();
    SquadMgr::Shutdown();
    FriendMgr::Shutdown();
    PlayerMgr::Shutdown();
    CrowdMgr::Shutdown();
    SoundEmitterMgr::Reset();
    CreatureGroupSFXMgr::Shutdown();
    MissionStateTrigger::Shutdown();
    MusicConductor::ForgetQueue();
    DialogueController::Shutdown();
    CompanionDialogueManager::Shutdown();
    RegionMgr::Shutdown();
    PathMgr::Shutdown();
    InteractionMgr::Shutdown();
    WraithelBattleMgr::Shutdown();
    WardrobeMgr::Shutdown();
    SteeringMgr::Shutdown();
    GameCoverCreation::TermDebugLists();
    GameCoverMgr::UnregisterPoints();
    RenderMgr::FreeReleasedModels();
    GfxSheen::UnregisterAll();
    CollisionImpactMgr::ReleaseEffects();
    AnimMgr::FreeReleased();
    VfxMgr::Flush(); // last: any of the above may have ended an effect, whose memory only this gives back
}

// Either swaps the mission within the running location or has the loader bring up a location with
// its mission. Both ways end with the hero's stats, the checkpoint, the fade, the save and the
// music, in that order. If the loader fails, none of these happen and the game goes back to the
// front end.
void Game::LoadLocationAndMission(const LocationLoad& load)
{
    g_game.m_loadedChallenge = load.m_challenge;
    OnScreenText::HideAll();

    // The load may change what the texts point at.
    char path[256];
    CopyText(path, load.m_pMission);
    const char* mission = GetShortName(path);
    const bool hasMission = *mission;
    const StoryNode* node = hasMission ? MissionMgr::FindStoryNodeOfMission(NameKey(mission)) : nullptr;
    // The kind of the story node is not enough: a mission must also have been requested from the
    // running game. Loading a saved game at such a node, with no request pending, takes the full
    // way through the loader.
    const bool inPlace = node && node->m_kind == STORY_MISSION_IN_PLACE && g_missionRequests.m_pending;
    g_missionRequests.m_missionFailed &= inPlace; // it was the last hero's; in place he goes on, dead or not
    if (inPlace)
    {
        // The location, its managers and its entities stay; only the missions are ended and the
        // new one created.
        GameDB::ReleaseUnusedPools();
        GameDB::TerminateMissions();
        MissionMgr::CreateMission(NameKey(mission));
    }
    else if (!GameLoad::RequestLocation(load))
    {
        ReturnToFrontEnd(); // an empty world could not even be left through its menu
        return;
    }

    // Lets the hero take up the stored stats, the counterpart of the write in SaveProgress.
    if (Player* player = PlayerMgr::GetFirstPlayer(); player && player->m_callbacks.m_pfnReadStats)
        player->m_callbacks.m_pfnReadStats(player->m_callbacks.m_pOwner);
    MissionMgr::RestoreCheckpoint();
    // UpdateFade starts the fade in the next Update. A mission begun in place gets none, and one
    // still waiting is cancelled.
    g_game.m_fade.m_requested = !inPlace;
    // This one mission fades in over 0.1 seconds instead of 3.
    g_game.m_fade.m_short = hasMission && _stricmp(mission, "mis_06b_dcy_destroy_gloomshard") == 0;
    // Saves when the load asks for it, but not without a real mission. The viaduct battle is
    // matched by its beginning, so longer names that start this way are left out too.
    if (load.m_saveStates && hasMission && strcmp(mission, "NoMission") != 0 &&
        !StartsWith(mission, "mis_08a_viaduct_giants_battle"))
        SaveProgress(true);
    if (hasMission && strcmp(path, MissionMgr::VideoMission) != 0)
        MusicConductor::PostMusicEvent(MusicConductor::GetCurrentMusicEvent());

    // The clock starts anew: the load took no time.
    if (!PauseRequests::IsPaused())
    {
        PauseRequests::Add("Game::LoadLocationAndMission");
        PauseRequests::Remove("Game::LoadLocationAndMission");
    }
}

int Game::GetLoadedChallenge()
{
    return g_game.m_loadedChallenge;
}

// The hero and the missions must write their part first, since the cache is filled from what they
// leave. The flag is handed on and decides about the file.
void Game::SaveProgress(bool writeFile)
{
    if (Player* player = PlayerMgr::GetFirstPlayer(); player && player->m_callbacks.m_pfnWriteStats)
        player->m_callbacks.m_pfnWriteStats(player->m_callbacks.m_pOwner);
    MissionMgr::SaveMissionStates();
    SaveMgr::CachePersistentData(writeFile);
}

void Game::LoadSavedGame()
{
    g_missionRequests.m_musicRestart = true;
    SaveMgr::ReadSaveFile(); // a damaged file leaves the progress of this run in place
    MusicConductor::Reset(); // a fight's may be playing, also when the location stays
    // The names are valid for this load only after the file has been read above.
    const char* location = SaveMgr::GetSavedLocation();
    const char* mission = SaveMgr::GetSavedMission();
    LoadLocationAndMission({ .m_pLocation = location,
                             .m_pMission = mission,
                             .m_pPreviousLocation = MissionMgr::GetPreviousMissionName(location),
                             .m_pNextLocation = MissionMgr::GetNextMissionName(location),
                             .m_byFileName = true,
                             .m_restoreFromSave = true,
                             .m_unloadOutgoingDelta = true });
    // A checkpoint or the video mission needs nothing more. Otherwise a save made at a film's
    // story node has no mission to carry on, and the node's own action has to be run.
    if (MissionMgr::HasCheckpoint() || strcmp(mission, MissionMgr::VideoMission) == 0)
        return;
    const StoryNode* node = MissionMgr::FindStoryNode(mission);
    if (node && node->m_kind == STORY_VIDEO)
        MissionMgr::RunFlowAction(node);
}

// The node is made current before its action runs. The state is asked for last, so it prevails
// over one that the action may have asked for.
void Game::StartNewGame()
{
    PersistentDataMgr::Reset();
    PersistentDataMgr::Init();
    const StoryNode* node = MissionMgr::GetFirstStoryNode();
    MissionMgr::SetCurrentStoryNode(node);
    MissionMgr::ClearSubMissions();
    MissionMgr::RunFlowAction(node);
    SetState(GAME_PLAYING);
}

// Takes down the entities and effects but not the other managers of the location, which stay up
// until StopLocationManagers.
void Game::UnloadForFrontEnd()
{
    if (VideoPlayer::IsPlaying())
        VideoPlayer::Stop();
    FrontEnd::CloseMenus();
    StopGameSide();
    AutosaveScreen::Show();
    RebuildDeferredLists();
    GameDB::TerminateAllEntities();
    EntityMgr::Term();
    VfxMgr::Flush(); // the front end has effects too
}

void Game::QuitToFrontEnd(const char* screen, bool flag)
{
    FrontEnd::SetReturnScreen(screen, flag);
    RequestFinish();
    // Sounds go on if the last event was already the front end's own, or if the character viewer
    // is in use.
    if (AudioManager::GetLastEvent() != FEMusic::FrontEndStateEvent && !g_frontEndFlow.m_characterViewer)
        AK::SoundEngine::StopAll();
}

void Game::ReturnToFrontEnd()
{
    DialogueController::SetLipFlap(true);
    if (MissionMgr::IsChallengeMode())
        QuitToFrontEnd("FE_ReturnToChallenge", true);
    else
        QuitToFrontEnd("FE_MM_SCN", false);
    // Cleared only here, because QuitToFrontEnd still reads it to decide about the sounds.
    g_frontEndFlow.m_characterViewer = false;
    // Ends the game at once, without waiting for the next Update to answer the request.
    g_game.m_finished = true;
}

// StepClock and Frame set these again, so they tell what has happened since this call. During a
// film both stay false, for Frame returns before the clock.
void Game::BeginMainLoopFrame()
{
    g_game.m_clockStepped = g_game.m_frameRun = false;
}

bool Game::HasClockStepped()
{
    return g_game.m_clockStepped;
}

bool Game::HasFrameRun()
{
    return g_game.m_frameRun;
}

void Game::CheckDeviceValid()
{
    const bool isLost = Gfx::GetDeviceState() != DeviceState::Usable;
    // Acts on a change alone, so each loss adds one pause request and each recovery removes it.
    if (isLost == s_pausedForDevice)
        return;
    s_pausedForDevice = isLost;
    if (isLost)
    {
        // A waiting request counts as well as the present state: audio that is paused but about to
        // resume has to be asked to pause again. The recovery below tests the same in reverse.
        if (!AudioManager::IsPaused() || AudioManager::GetPauseRequest() != AUDIO_NO_REQUEST)
            AudioManager::RequestPause(AUDIO_PAUSE);
        VideoPlayer::SetPaused(true);
        PauseRequests::Add("DeviceContextLost");
    }
    else
    {
        if (AudioManager::IsPaused() || AudioManager::GetPauseRequest() != AUDIO_NO_REQUEST)
            AudioManager::RequestPause(AUDIO_RESUME);
        VideoPlayer::SetPaused(false);
        if (VideoPlayer::IsPlaying())
            VideoPlayer::RequestRestart();
        PauseRequests::Remove("DeviceContextLost");
        AnimMgr::ResetAllCloth();
    }
}

void Game::StopGameSide()
{
    RenderMgr::WaitUntilDrawn(); // the last frame may show what goes away here and after this
    CeFrontEndMgr::Reset();
    FrontEndPointer::Forget();
    MessageBoxes::Reset();
    CommonList::Reset();
}

// The effects must be idle before the lists are freed and built again.
void Game::RebuildDeferredLists()
{
    VfxMgr::WaitUntilIdle();
    VfxMgr::SignalIdle();
    GfxMB::TermDeferredLists();
    GfxMB::InitDeferredLists();
}
