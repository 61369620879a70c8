#pragma once

#include "Base/Names.h"
#include "Entity/EntityMgr.h"
#include "GameDB/GameDB.h"

struct EventRecord;

// The common record of slow motions and colour looks: something that events and scripts fade in and out, or
// that a movie drives. Requests only change the state; each type takes it further in its own step. Main
// thread.
struct LookControl
{
    enum class State
    {
        Off,
        StartRequested,
        RestartRequested, // while it faded out
        FadingIn,
        On,
        FadingOut,
        Finished,
        Driven, // by a movie, in place of the fades
    };

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    NameKey m_name;
    State m_state = State::Off;

    void Activate();
    void Deactivate();
    bool IsActive() const { return m_state != State::Off; }
    void HandleEvent(const EventRecord& event); // "Activate" or "Deactivate"; fatal otherwise
};
