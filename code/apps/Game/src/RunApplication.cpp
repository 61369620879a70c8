/*
 * Starts the game, runs its main loop and ends it. A frame first updates input, sound, front end
 * and other services, then calls the top application state, and last updates effects and rendering
 * with the clocks as that state left them. Exit requests are looked at between frames, so a frame
 * that has begun runs to its end.
 */
#include "Game/RunApplication.h"

#include "AnimMgr/AnimMgr.h"
#include "Audio/AudioManager.h"
#include "BossBattles/QTEManager.h"
#include "Entity/EntityMgr.h"
#include "Game/AppStateStack.h"
#include "Game/AppStates.h"
#include "Game/AutosaveScreen.h"
#include "Game/FrontEndPointer.h"
#include "Game/Game.h"
#include "Game/GameLoad.h"
#include "Game/OnlineFlow.h"
#include "Game/PauseRequests.h"
#include "Game/StartUp.h"
#include "Game/SystemMessages.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/MusicConductor.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/FatalErrorScreen.h"
#include "GameUtils/ItemList.h"
#include "LevelMgr/SaveMgr.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "RenderMgr/RenderMgr.h"
#include "SoundEngine/SoundEngine.h"
#include "Vfx/VfxMgr.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/Gfx.h"

namespace
{
bool s_exitRequested;
bool s_rumbles = true;

// The motors follow the device that the player uses.
void UpdateRumble()
{
    using namespace AK::MotionEngine;
    const bool usesPad = Input::GetLastDevice() == InputDevice::Pad;
    // Nothing to do without an active pad, or while the motors already match the device.
    if (AppStates::GetActivePad() < 0 || usesPad == s_rumbles)
        return;
    s_rumbles = usesPad;
    if (!AudioManager::IsOn())
        return;
    // The active pad may have changed, so the motors are taken from all pads before one gets them
    // back.
    for (std::uint8_t player = 0; player < Input::PadCount; ++player)
        RemovePlayerMotionDevice(player, 0, RumbleDevice);
    if (usesPad)
        AddPlayerMotionDevice(static_cast<std::uint8_t>(AppStates::GetActivePad()), 0, RumbleDevice);
}

void CheckPad()
{
    // The last test keeps a message that is still up from being pushed again in each frame.
    if (!Input::IsPadConnected(0) && Input::WasPadConnected(0) && !SystemMessages::IsPadMessageShown())
        SystemMessages::ShowPadDisconnected();
}

// What Game::Frame does for the characters, in frames without it.
void UpdateSceneWithoutGame()
{
    // The player thinks first, then the entities update, and the animations come last, so that
    // they see what both have changed.
    if (Player* player = PlayerMgr::GetFirstPlayer())
    {
        const PlayerCallbackRecord& callbacks = player->m_callbacks;
        if (callbacks.m_pfnThink)
            callbacks.m_pfnThink(callbacks.m_pOwner, 1);
        if (callbacks.m_pfnAfterThink)
            callbacks.m_pfnAfterThink(callbacks.m_pOwner);
    }
    if (EntityMgr::IsInitialised())
        EntityMgr::Update();
    const GameTimer& clock = g_gameClock;
    AnimMgr::Update(clock.m_totalMilliseconds, clock.m_scaledStepMilliseconds,
                    clock.m_scaledTotalMilliseconds);
    AnimMgr::UpdateTransforms(clock.m_totalMilliseconds);
}

void EndSoundAndSaves()
{
    AudioManager::Shutdown();
    SaveMgr::Shutdown();
}
}

void RequestExit()
{
    s_exitRequested = true;
}

bool IsExitRequested()
{
    return s_exitRequested || Gfx::HasQuit();
}

void OnWindowClose()
{
    // While a load job runs, sound and saves are left to EndApplication, which ends the load
    // first.
    if (!GameLoad::IsJobRunning())
        EndSoundAndSaves();
}

// MainInit clears the state stack, so the first state can only be pushed after it. The loop calls
// the top state without a check, hence one must be there before the first frame.
void StartApplication()
{
    MainInit();
    Input::InitKeyboard(Gfx::GetWindow());
    Input::InitMouse(Gfx::GetWindow());
    PlayerStats::Reset();
    AppStateStack::Push(AppStates::LoadAudioData);
}

void RunMainLoopFrame()
{
    CheckFatalErrorScreen();
    Input::UpdateMouse(Input::GetContext() != INPUT_CONTEXT_MENU);
    FrontEndPointer::Update();
    UpdateRumble();
    CheckPad();
    g_realTimeClock.Update();
    if (AudioManager::IsOn())
        AudioManager::Update();
    SaveMgr::Update();
    Input::UpdatePads();
    Input::UpdateKeyboard();
    // The front end gets the real time, which goes on while requests pause the game clock.
    CeFrontEndMgr::Update(g_realTimeClock.m_totalMilliseconds, g_gameClock.m_scaledStepSeconds);
    g_qteActive = QTEManager::IsAnyActive();
    QTEManager::DebugDraw();
    PlayerStats::DrawDebug();
    VideoPlayer::Update(false);
    MusicConductor::Update();
    CommonList::UpdateArrows();
    AudioDataLoader::ApplyFootstepBanks();
    OnlineFlow::Update();

    Game::BeginMainLoopFrame();
    // The state may replace, push or pop states; what it leaves on top runs in the next frame.
    AppStateStack::GetTop()();
    // Asked after the state, since it is the state that decides whether the game ran.
    // UpdateSceneWithoutGame hands the clock's step to the animations, so the step is reset before
    // that.
    if (!Game::HasClockStepped() && !PauseRequests::IsPaused())
        g_gameClock.ResetStep();
    if (!Game::HasFrameRun())
        UpdateSceneWithoutGame();

    VfxMgr::WaitUntilIdle();
    if (AutosaveScreen::IsOver(g_realTimeClock.m_totalSeconds))
        AutosaveScreen::Hide();
    RenderMgr::UpdateFrame(g_gameClock.m_scaledTotalMicroseconds, g_realTimeClock.m_totalMicroseconds);
    AnimMgr::BuildSkinMatrices();
    AnimMgr::DebugPrint();
    RenderMgr::EndFrame();
    Game::CheckDeviceValid();
}

void EndApplication()
{
    GameLoad::Shutdown(); // a load may still be under way
    Game::UnloadForFrontEnd();
    Game::Teardown();
    // The render thread must have stopped before the things it draws from are shut down.
    RenderMgr::StopRenderThread();
    Game::Shutdown(true);

    Input::ReleaseMouse();
    EndSoundAndSaves();
    MainShutdown();
}

int RunApplication()
{
    StartApplication();
    while (!IsExitRequested())
        RunMainLoopFrame();
    EndApplication();
    return 0;
}
