/*
 * Turns requests to switch on or off into state changes, whether called directly or through
 * HandleEvent, which calls FATAL on an unknown action. A request that does not fit the present
 * state changes nothing.
 */
#include "Entity/LookControl.h"

#include "Region/EventRecord.h"

void LookControl::Activate()
{
    if (m_state == State::Off)
        m_state = State::StartRequested;
    else if (m_state == State::FadingOut)
        m_state = State::RestartRequested;
}

void LookControl::Deactivate()
{
    // A start that has not been taken up has nothing to fade, so it goes straight back to Off.
    if (m_state == State::StartRequested)
        m_state = State::Off;
    else if (m_state == State::Driven)
        m_state = State::Finished;
    else if (m_state == State::RestartRequested || m_state == State::FadingIn || m_state == State::On)
        m_state = State::FadingOut;
}

void LookControl::HandleEvent(const EventRecord& event)
{
    if (event.m_action == "Activate")
        Activate();
    else if (event.m_action == "Deactivate")
        Deactivate();
    else
        FATAL("Unknown event %s sent to %s!\n", event.m_action.GetText(), m_name.GetText());
}
