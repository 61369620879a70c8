/*
 * Carries one slow motion through its states, asking the game clock for a slower scale and later
 * for the normal one. Create registers the control with SlowMotionControlMgr, whose Update first
 * requests the time scale for a newly chosen control and then calls Step on the listed ones. A
 * fade ends when the clock says so, by its blend fraction on the way in and its scale on the way
 * out. A directly driven control goes to Driven instead and hands m_directScale to the clock.
 */
#include "Entity/SlowMotionControl.h"

#include "Entity/EntityRecord.h"
#include "Entity/SlowMotionControlMgr.h"
#include "Entity/Vignette.h"
#include "GameSys/GameTimer.h"

#include <algorithm>
#include <utility>

namespace
{
void ReadEditableKeys(SlowMotionControl& control, const NamedData& node)
{
    control.m_timeFactor = node.GetFloat("SlowMotionTimeFactor");
    control.m_timeIn = node.GetFloat("SlowMotionTimeIn");
    control.m_timeOut = node.GetFloat("SlowMotionTimeOut");
    control.m_blurAmount = node.GetFloat("BlurAmount");
    control.m_filmGrainAmount = node.GetFloat("FilmGrainAmount");
    control.m_drivenDirectly = node.GetBool("SlowMotionDrivenDirectly");
    control.m_fadeVignette = node.GetBool("FadeVignette");
    control.m_animateVignetteRadii = node.GetBool("AnimateVignetteRadii");
    control.m_enableMotionBlur = node.GetBool("EnableMotionBlur");
}

void PostLoad(void* owner)
{
    SlowMotionControl& control = *static_cast<SlowMotionControl*>(owner);
    control.m_vignette = EntityRef<Vignette>::Find(control.m_vignetteName.GetText());
    // Vignette::Create leaves it switched on, so it is switched off here until the slow motion
    // needs it.
    if (Vignette* vignette = control.m_vignette.Get())
        vignette->Switch(false);
}

void LiveEdit(void* owner, NamedData* node)
{
    SlowMotionControl& control = *static_cast<SlowMotionControl*>(owner);
    if (node->StringEquals("Name", control.m_name))
        ReadEditableKeys(control, *node);
}

void Term(void* data)
{
    SlowMotionControl* const control = static_cast<SlowMotionControl*>(data);
    // The manager's list holds a plain pointer, so this must come before the free.
    SlowMotionControlMgr::Unregister(control);
    FreeEntity(control);
}

// What is left of the way down, from the present scale.
float GetRestartTime(const SlowMotionControl& control)
{
    // A factor of 0.25, a scale now at 0.5 and a time of 3 leave a third of the way, so 1 second.
    // A factor of 1 leaves no way to go and gives 0.
    const float whole = 1 - control.m_timeFactor;
    const float left = whole != 0 ? (g_gameClock.m_scale - control.m_timeFactor) / whole : 0;
    return std::max(left, 0.0f) * control.m_timeIn;
}
}

bool SlowMotionControl::Create(const NamedData* node, GDBHandle* out)
{
    SlowMotionControl* const control = AllocEntity<SlowMotionControl>("Entity:SlowMotionControl");
    EntityFactory::AddEntity(node, control, &control->m_handle, Kind, Term);
    control->m_name = node->GetStringOrNull("Name");
    control->m_vignetteName = node->GetStringOrNull("SlowMotionVignette");
    control->m_oneShotDuration = node->GetFloat("OneShotDuration");
    control->m_priority = node->GetInt("Priority");
    ReadEditableKeys(*control, *node);
    control->m_callbacks = { .m_pfnPostLoad = PostLoad, .m_pfnLiveEdit = LiveEdit };
    SlowMotionControlMgr::Register(control);
    return FinishEntity(control, out);
}

void SlowMotionControl::RequestTimeScale(float blendTime) const
{
    SetTimeScale(!m_drivenDirectly, m_timeFactor, blendTime);
}

void SlowMotionControl::Step()
{
    const float now = g_gameClock.m_totalSeconds;
    // True in the first Step that meets a state. A change made inside this Step is therefore new
    // to the next one.
    const bool isNewState = std::exchange(m_steppedState, m_state) != m_state;
    switch (m_state)
    {
    case State::Off:
        break;
    case State::StartRequested:
        m_startTime = now;
        m_state = m_drivenDirectly ? State::Driven : State::FadingIn;
        break;
    case State::RestartRequested:
        RequestTimeScale(GetRestartTime(*this));
        m_state = State::FadingIn;
        break;
    case State::FadingIn:
        if (g_gameClock.m_blendFraction >= 1)
            m_state = State::On;
        break;
    case State::On:
        // The duration takes in both fades: 5 seconds with a time out of 1 starts the way out just
        // after 4. A duration of 0 lasts until Deactivate.
        if (m_oneShotDuration != 0 && now - m_startTime > m_oneShotDuration - m_timeOut)
            Deactivate();
        break;
    case State::FadingOut:
        // Once: a prompt may hold the clock meanwhile, and gives it back.
        if (isNewState)
            ResetTimeScale(m_timeOut);
        if (g_gameClock.m_scale == 1)
            m_state = State::Finished;
        break;
    case State::Finished:
        if (m_drivenDirectly)
            ResetTimeScale(0);
        m_state = State::Off;
        break;
    case State::Driven:
        break;
    }
    // Comes after the switch so that a control which has just become Driven sets the clock in the
    // same Step.
    if (m_state == State::Driven)
        g_gameClock.m_directScale = std::max(m_directScale, 0.0f);
}
