/*
 * Keeps picture, input and sound going on the main thread while a job loads the game data. Run
 * puts up LOAD_SCN if the location changes, stops the render thread, starts the job and loops over
 * input, front end and DrawFrame until the job is done. It then closes the screen and restarts the
 * render thread if the caller asked for that. OnEvent swaps the hint when the screen asks for
 * another.
 */
#include "Game/LoadingScreen.h"

#include "Audio/AudioManager.h"
#include "Game/AutosaveScreen.h"
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "Game/GameLoad.h"
#include "GameAudio/DialogueController.h"
#include "GameDB/GameDB.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/FatalErrorScreen.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxFont.h"

#include <cstdlib>
#include <cstring>
#include <iterator>

namespace
{
constexpr const char* Hints[] = {
    "CHP_2_QVT_UEFS",   "CHP_2_QVT_STC",  "CHP_2_QVT_WOFE",   "CHP_2_QVT_WYF",  "CHP_2_QVT_TTCPT",
    "CHP_2_QVT_SBCA",   "CHP_2_QVT_TYT",  "CHP_2_QVT_UPBE",   "CHP_2_QVT_LWEC", "CHP_2_QVT_UETD",
    "CHP_2_QVT_PYTW",   "CHP_2_QVT_MDNC", "CHP_2_QVT_KYHDA",  "CHP_2_QVT_AWYS", "CHP_1_QVT_SWCI",
    "CHP_12_QVT_TCEBM", "CHP_12_QVT_IPD", "CHP_12_QVT_SICBS", "CHP_0_QVT_CCAI", "CHP_0_QVT_TCRS",
    "CHP_0_QVT_THIC",   "CHP_0_QVT_WOAT", "CHP_0_QVT_YTMA",   "CHP_0_QVT_EDCD", "CHP_0_QVT_SWAR",
    "CHP_0_QVT_SBW_TC",
};
constexpr int HintCount = std::size(Hints);

// Matches no hint, so that the first ChangeText may pick any of them.
int s_lastHint = -1;
int s_dotCount;

void SetHint(CeScreen* screen, const char* text)
{
    CeFrontEndMgr::SetScreenString(screen, "HintsAndTips", text, true);
}

// While m_firstLoadHint is set, the mission's own name serves as the text, with the video mission
// replaced by the one after it. The flag is cleared on that use, and later loads draw a hint at
// random.
const char* ChooseHint(const char* mission)
{
    if (!g_frontEndFlow.m_firstLoadHint)
        return Hints[s_lastHint = rand() % HintCount];
    g_frontEndFlow.m_firstLoadHint = false;
    return strcmp(mission, MissionMgr::VideoMission) == 0 ? MissionMgr::GetMissionAfterVideo() : mission;
}

// For data without a screen: the word, and a growing row of dots.
void PrintLoading()
{
    GfxFont::SetColour(255, 255, 255, 255);
    GfxFont::SetCharSize(12, 20);
    GfxFont::SetCursor(30, 40);
    GfxFont::Printf("Loading");

    int x = 110;
    int y = 40;
    for (int i = 0; i < s_dotCount; ++i)
    {
        GfxFont::SetCursor(x, y);
        GfxFont::Printf(".");
        x += 8;
        // On a screen 640 wide the first row holds 66 dots, at x 110 to 630. The next, at 638,
        // would reach 646, so it moves to x 20 and 18 further down.
        if (x + 8 > static_cast<int>(Gfx::GetScreenWidth()))
        {
            x = 20;
            y += 18;
        }
    }
    // One more dot every 15 frames, which is four a second at 60 frames a second.
    if (frameCounter % 15 == 0)
        ++s_dotCount;
}

void DrawFrame(bool locationChanges, bool hasScreen)
{
    // Times the dots of PrintLoading, and moves on even when the frame is not drawn.
    ++frameCounter;
    frameParity ^= 1;
    Gfx::PumpMessages();
    if (Gfx::HasQuit())
    {
        Sleep(1); // the load goes on to its end, without a window
        return;
    }
    Gfx::CheckDevice();
    if (!Gfx::CanDraw())
        return;
    Gfx::SetClearValues(0xFF000000, 1);
    Gfx::BeginFrame(true);
    // With neither a screen nor a change of location, the frame is just cleared to black.
    if (hasScreen)
        CeFrontEndRender::Draw(nullptr);
    else if (locationChanges)
        PrintLoading();
    Gfx::EndFrame();
}
}

void LoadingScreen::Prepare()
{
    SaveMgr::Finish(); // a checkpoint that the player was told of outlives whatever the load brings
    DialogueController::StopAll(); // the speakers go, on another thread
    Game::StopGameSide();
    AutosaveScreen::Show();
}

void LoadingScreen::Run(bool locationChanges, const char* mission, bool restartRenderThread)
{
    // Null when the location stays or when the data has no such screen. DrawFrame prints its own
    // "Loading" in the second case only.
    CeScreen* screen = locationChanges ? CeFrontEndMgr::FindScreen("LOAD_SCN") : nullptr;
    if (screen)
    {
        CeFrontEndMgr::DisplayScreen(screen, 100);
        SetHint(screen, ChooseHint(mission));
    }

    // From here on the main thread draws, and only this.
    RenderMgr::StopRenderThread();
    VideoPlayer::Stop();
    // The pools are reset only after StopRenderThread, so that the render thread does not use them
    // meanwhile.
    RenderMgr::ResetRenderDataPools();
    RenderMgr::InitRenderDataPools();
    GameDB::ReleaseUnusedPools();
    Game::RebuildDeferredLists();
    PlayerMgr::CloseCoverIcon();

    CeFrontEndMgr::SetBusy(true);
    s_dotCount = 0;
    GameLoad::StartJob();
    while (!GameLoad::IsJobDone())
    {
        CheckFatalErrorScreen(); // the load may never end after an error
        Input::UpdatePads();
        Input::UpdateKeyboard();
        Input::UpdateMouse(true);
        g_realTimeClock.Update();
        // The real-time clock is updated in this loop, so the autosave notice can run out during
        // the load.
        if (AutosaveScreen::IsOver(g_realTimeClock.m_totalSeconds))
            AutosaveScreen::Hide();
        CeFrontEndMgr::Update(g_realTimeClock.m_totalMilliseconds, g_gameClock.m_scaledStepSeconds);
        DrawFrame(locationChanges, screen != nullptr);
        if (AudioManager::IsOn())
            AudioManager::Update();
    }
    CeFrontEndMgr::SetBusy(false);

    RenderMgr::SetBlankFrames(1);
    CeFrontEndMgr::CloseScreen(screen);
    MissionMgr::ShowTimerScreen();
    CeFrontEndMgr::ProcessMovieStartRequests();
    if (restartRenderThread)
        RenderMgr::StartRenderThread();
}

void LoadingScreen::OnEvent(const char* data, CeScreen* screen)
{
    if (!data || strcmp(data, "ChangeText") != 0)
        return;
    int hint;
    // Draws again until the hint differs from the last one. This can end because Hints has more
    // than one entry.
    do
        hint = rand() % HintCount;
    while (hint == s_lastHint);
    s_lastHint = hint;
    SetHint(screen, Hints[hint]);
}
