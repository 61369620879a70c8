/*
 * Fades a LUT's weight between 0 and its full m_lutAmount. Create reads the node and adds the LUT
 * to GfxLUT if its texture is found. From then on each Update runs Step, which moves the state on
 * and works out m_amount, and hands the result to the slot. Step leaves m_amount alone while Off,
 * On or Driven, so in Driven a value set by others stands.
 */
#include "Entity/LUTControl.h"

#include "Entity/EntityRecord.h"
#include "Entity/src/Looks/LookTexture.h"
#include "GameSys/GameTimer.h"
#include "gfx/GfxLUT.h"

namespace
{
using State = LUTControl::State;

void ReadTimes(LUTControl& control, const NamedData& node)
{
    control.m_timeIn = node.GetFloat("TimeIn");
    control.m_timeOut = node.GetFloat("TimeOut");
}

// Of its full weight.
float GetShare(const LUTControl& control)
{
    return control.m_lutAmount != 0 ? control.m_amount / control.m_lutAmount : 0;
}

void Step(LUTControl& control)
{
    const float now = g_gameClock.m_totalSeconds;
    const float elapsed = now - control.m_fadeInStart;
    switch (control.m_state)
    {
    case State::StartRequested:
        control.m_state = control.m_drivenByTimeline ? State::Driven : State::FadingIn;
        control.m_fadeInStart = now;
        if (!control.m_drivenByTimeline)
            control.m_amount = 0;
        break;
    case State::RestartRequested:
        // Puts the start back by the share already reached, so the fade goes on from the present
        // weight without a jump. With a share of 0.25 and a time of 2 the start lies 0.5 seconds
        // ago.
        control.m_fadeInStart = now - GetShare(control) * control.m_timeIn;
        control.m_state = State::FadingIn;
        break;
    case State::FadingIn:
        // With a fade time of 0 this holds at once, and the choice below takes 1 instead of
        // dividing by zero.
        if (elapsed >= control.m_timeIn)
            control.m_state = State::On;
        control.m_amount =
            control.m_lutAmount * (elapsed < control.m_timeIn ? elapsed / control.m_timeIn : 1);
        break;
    case State::FadingOut:
        // Works from the present weight, not from a start time, so a fade in that is cut short
        // leaves from where it stood. Full weight 0.8, present 0.4, time 2 and step 0.1 leave 0.9
        // seconds, giving 0.36.
        if (const float left = GetShare(control) * control.m_timeOut - g_gameClock.m_stepSeconds; left > 0)
            control.m_amount = control.m_lutAmount * left / control.m_timeOut;
        else
        {
            control.m_amount = 0;
            control.m_state = State::Finished;
        }
        break;
    case State::Finished:
        control.m_amount = 0;
        control.m_state = State::Off;
        break;
    case State::Off:
    case State::On:
    case State::Driven:
        break;
    }
}

void Update(void* owner)
{
    LUTControl& control = *static_cast<LUTControl*>(owner);
    Step(control);
    if (control.m_slot >= 0)
        GfxLUT::SetWeight(control.m_slot, control.m_amount);
}

void LiveEdit(void* owner, NamedData* node)
{
    LUTControl& control = *static_cast<LUTControl*>(owner);
    if (node->StringEquals("Name", control.m_name))
        ReadTimes(control, *node);
}

void Term(void* data)
{
    LUTControl* const control = static_cast<LUTControl*>(data);
    if (control->m_slot >= 0)
        GfxLUT::RemoveLUT(control->m_slot);
    FreeEntity(control);
}
}

bool LUTControl::Create(const NamedData* node, GDBHandle* out)
{
    LUTControl* const control = AllocEntity<LUTControl>("Entity:LUTControl");
    EntityFactory::AddEntity(node, control, &control->m_handle, Kind, Term);
    control->m_name = node->GetStringOrNull("Name");
    control->m_lutAmount = node->GetFloat("LutAmount");
    control->m_drivenByTimeline = node->GetBool("DrivenByTimeLine");
    ReadTimes(*control, *node);
    if (GfxTexture* texture = FindLookTexture(*node))
        control->m_slot = GfxLUT::AddLUT(true, texture, control->m_lutAmount, false);
    control->m_callbacks = { .m_pfnUpdate = Update, .m_pfnLiveEdit = LiveEdit };
    return FinishEntity(control, out);
}
