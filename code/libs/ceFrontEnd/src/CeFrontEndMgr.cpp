/*
 * Runs the front end for one frame at a time. Update turns the clock into a step, lets input and
 * then movies act on the screens, and last has the result recorded for drawing, which the render
 * hook set by Init does later. What its parts share lies in g_frontEnd, so Init must come before
 * all else here and Shutdown last.
 */
#include "CeFrontEndLocal.h"

#include "AnimMgr/AnimMgr.h"
#include "GameSys/Input.h"
#include "RenderMgr/RenderMgr.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "gfx/Gfx.h"

#include <optional>

CeFrontEndState g_frontEnd;

namespace
{
bool s_inputEnabled;
bool s_resetsClock;
std::int64_t s_lastMilliseconds;
// Empty until the first Update, so that a frameCounter of 0 also counts as a new frame.
std::optional<std::uint32_t> s_lastFrame;
}

void CeFrontEndMgr::Init(TextLookup textLookup)
{
    g_frontEnd = { .m_hooks = { .m_pfnTextLookup = textLookup } };
    s_inputEnabled = true;
    s_resetsClock = false;
    s_lastMilliseconds = 0;
    s_lastFrame.reset();

    CeScreens::Init();
    CeMovies::Init();
    CeRequests::Init();
    CeInput::Reset();
    CeFrontEndRender::Init();
    RegisterScreenCommands();
    RenderMgr::SetFrontEndHook(CeFrontEndRender::Draw);
    Gfx::SetModeChangeCallback(ClearTextFonts);
}

// The hooks go first, so that nothing calls into the renderer while it is taken down; the parts
// then end in the reverse of their order in Init.
void CeFrontEndMgr::Shutdown()
{
    Gfx::SetModeChangeCallback(NullFunc);
    RenderMgr::SetFrontEndHook(nullptr);
    CeFrontEndRender::Shutdown();
    CeTracks::Shutdown();
    CeRequests::Shutdown();
    CeMovies::Shutdown();
    CeScreens::Shutdown();
    Input::SetFrontEndTakesInput(false);
    g_frontEnd = {};
}

void CeFrontEndMgr::Update(std::int64_t milliseconds, float gameSeconds)
{
    // A second call with the same frameCounter does nothing, not even to the clock.
    if (std::exchange(s_lastFrame, frameCounter) == frameCounter)
        return;
    const std::optional<GameDBLock> lock = KeepLoadOut();

    // The time is stored even when the step is dropped below, so the next step counts from this
    // call.
    std::int64_t step = milliseconds - std::exchange(s_lastMilliseconds, milliseconds);
    if (std::exchange(s_resetsClock, false))
    {
        step = 0;
        gameSeconds = 0;
    }
    const float realSeconds = static_cast<float>(step) / 1000;

    CeRequests::Clear();
    AnimMgr::SetStepKey(false);
    g_frontEnd.m_inUpdate = true;
    if (s_inputEnabled)
        UpdateInput(static_cast<int>(step));
    // A gameSeconds of -1 asks for real time: a step of 16 ms then moves both clocks by 0.016.
    // After ResetClock both are 0, whatever was passed.
    CeMovies::Update(realSeconds, gameSeconds == -1 ? realSeconds : gameSeconds);
    g_frontEnd.m_inUpdate = false;
    DrawScreens();
    CeInput::EndFrame();
}

void CeFrontEndMgr::Reset()
{
    CeScreens::Reset();
    CeMovies::Reset();
    CeInput::Reset();
    CeFrontEndRender::Reset();
}

CeFrontEndHooks& CeFrontEndMgr::GetHooks()
{
    return g_frontEnd.m_hooks;
}

void CeFrontEndMgr::SetBusy(bool busy)
{
    g_frontEnd.m_busy = busy;
}

bool CeFrontEndMgr::IsBusy()
{
    return g_frontEnd.m_busy;
}

void CeFrontEndMgr::ResetClock()
{
    s_resetsClock = true;
}

void CeFrontEndMgr::SetInputEnabled(bool enabled)
{
    s_inputEnabled = enabled;
}

void CeFrontEndMgr::SetScreensHidden(bool hidden)
{
    g_frontEnd.m_screensHidden = hidden;
}

void CeFrontEndMgr::SetEarlyStart(bool early)
{
    g_frontEnd.m_earlyStart = early;
}

void CeFrontEndMgr::SetBrightness(float offset)
{
    CeFrontEndRender::SetBrightness(offset);
}

CeScreen* CeFrontEndMgr::GetCurrentScreen()
{
    return g_frontEnd.m_pCurrentScreen;
}

CePlayingMovie* CeFrontEndMgr::GetCurrentPlayingMovie()
{
    return g_frontEnd.m_pCurrentMovie;
}

CeObject* CeFrontEndMgr::GetEventTarget()
{
    return g_frontEnd.m_pEventTarget;
}

const char* CeFrontEndMgr::GetEventExtraText()
{
    return g_frontEnd.m_pEventExtraText;
}
