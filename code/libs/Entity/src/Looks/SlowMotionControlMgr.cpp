/*
 * Lets a chosen slow motion drive the clock and scales its grain, blur and vignette by how far the
 * clock has moved towards its factor. Controls register themselves in s_lstControls, and s_current
 * holds the one in charge with the values it started from. Update drops a current one that is no
 * longer active, weighs new requests by priority, steps the controls and then drives the effects
 * from the resulting scale.
 */
#include "Entity/SlowMotionControlMgr.h"

#include "Base/PooledList.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/Vignette.h"
#include "GameSys/GameTimer.h"
#include "gfx/GfxScreenState.h"

#include <algorithm>
#include <cmath>

namespace
{
using State = SlowMotionControl::State;

// The slow motion that drives the clock, and where it set out from.
struct Current
{
    SlowMotionControl* m_pControl = nullptr;
    float m_scaleAtStart = 1;
    float m_filmGrainAtStart = 0; // these two are what an overridden one had reached
    float m_blurAtStart = 0;
    float m_progress = 0; // from that scale to its own
};

PooledList<SlowMotionControl*> s_lstControls;
Current s_current;

void EndCurrent()
{
    s_current = {};
    Gfx::GetScreenState().m_filmGrain = {};
    Gfx::GetScreenState().m_motionBlur = {};
}

// The first of the highest priority. Those before it are refused.
SlowMotionControl* ChooseRequest()
{
    SlowMotionControl* best = nullptr;
    for (SlowMotionControl* control : s_lstControls)
    {
        if (control->m_state != State::StartRequested || (best && control->m_priority <= best->m_priority))
            continue;
        // The outbid request goes back to Off. With priorities 1, 3 and 3 the second wins, as an
        // equal one does not displace it.
        if (best)
            best->Deactivate();
        best = control;
    }
    return best;
}

void Consider(SlowMotionControl& request)
{
    Current next = { &request, g_gameClock.m_scale };
    if (SlowMotionControl* running = s_current.m_pControl; running && running != &request)
    {
        if (running->m_priority >= request.m_priority)
            return request.Deactivate();
        // The new effects start from the strength the old ones had reached: an amount of 0.4 at a
        // progress of 0.5 gives 0.2.
        next.m_filmGrainAtStart = running->m_filmGrainAmount * s_current.m_progress;
        next.m_blurAtStart = running->m_blurAmount * s_current.m_progress;
        // Set directly, since Deactivate would lead to a reset of the clock under the new control.
        running->m_state = State::Off;
        running->m_directScale = 1;
    }
    s_current = next;
    request.RequestTimeScale(request.m_timeIn);
}

void DriveVignette(const SlowMotionControl& control)
{
    Vignette* const vignette = control.m_vignette.Get();
    if (!vignette || g_gameClock.m_scale == 1)
        return;
    // The two flags are copied only as the vignette goes on, so an edit of them waits for the next
    // time.
    if (!vignette->m_on)
    {
        vignette->Switch(true);
        vignette->m_fade = control.m_fadeVignette;
        vignette->m_animateRadii = control.m_animateVignetteRadii;
    }
    vignette->m_amount = s_current.m_progress;
}

void DriveEffects(const SlowMotionControl& control)
{
    // A start at 1, a factor of 0.2 and a scale of 0.6 give -0.4 / -0.8, so 0.5. Without any way
    // to go the progress is 0.
    const float way = control.m_timeFactor - s_current.m_scaleAtStart;
    const float progress =
        way != 0 ? std::clamp((g_gameClock.m_scale - s_current.m_scaleAtStart) / way, 0.0f, 1.0f) : 0;
    // From here on the way leads back to the normal speed and no effects.
    if (progress == 1 || control.m_state == State::FadingOut)
        s_current = { s_current.m_pControl };
    // Set after the start values are replaced, because that clears the progress as well.
    s_current.m_progress = progress;

    DriveVignette(control);
    if (control.m_filmGrainAmount != 0)
    {
        const float grain = std::lerp(s_current.m_filmGrainAtStart, control.m_filmGrainAmount, progress);
        Gfx::GetScreenState().m_filmGrain = { grain != 0, grain };
    }
    if (control.m_enableMotionBlur)
    {
        const float blur = std::lerp(s_current.m_blurAtStart, control.m_blurAmount, progress);
        Gfx::GetScreenState().m_motionBlur = { blur != 0, blur };
    }
}
}

void SlowMotionControlMgr::Init()
{
    s_lstControls.Init("SlowMotionControlMgr:m_locatorList", HEAP_MAIN, 64, 32);
    s_current = {};
}

void SlowMotionControlMgr::Reset()
{
    s_lstControls.Reset();
    s_current = {};
}

void SlowMotionControlMgr::Update()
{
    if (s_current.m_pControl && !s_current.m_pControl->IsActive())
        EndCurrent();
    // Comes before the steps, since Step moves a control out of StartRequested and the request
    // would then be missed.
    if (SlowMotionControl* request = ChooseRequest())
        Consider(*request);
    for (SlowMotionControl* control : s_lstControls)
        control->Step();
    if (s_current.m_pControl && s_current.m_pControl->IsActive())
        DriveEffects(*s_current.m_pControl);
}

void SlowMotionControlMgr::Register(SlowMotionControl* control)
{
    s_lstControls.PushBack(control);
}

void SlowMotionControlMgr::Unregister(SlowMotionControl* control)
{
    for (SlowMotionControl*& listed : s_lstControls)
        if (listed == control)
            s_lstControls.Remove(&listed);
    // A control removed in mid run must not leave the game slowed or the effects on. One that is
    // active while there is no current control counts too.
    if (control == s_current.m_pControl || (!s_current.m_pControl && control->IsActive()))
    {
        ResetTimeScale(0);
        EndCurrent();
    }
}

SlowMotionControl* SlowMotionControlMgr::GetCurrent()
{
    return s_current.m_pControl;
}
