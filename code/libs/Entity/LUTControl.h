#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

struct EventRecord;

// Blends a colour grading in while it is active, in unscaled seconds. Without its texture, or when the
// renderer has no slot left, it runs unseen.
struct LUTControl
{
    static constexpr int Kind = 108;

    enum class State
    {
        Off,
        StartRequested,
        RestartRequested, // while it faded out
        FadingIn,
        On,
        FadingOut,
        Finished,
        DrivenByTimeline,
    };

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    NameKey m_name;
    float m_timeIn;
    float m_timeOut;
    float m_lutAmount;       // the full weight
    bool m_drivenByTimeline; // which writes the next
    float m_amount;

    State m_state = State::Off;
    float m_fadeStart;
    float m_fadeOutStartAmount;
    std::int32_t m_slot = -1;

    static bool Create(const NamedData* node, GDBHandle* out);

    void Activate();
    void Deactivate();
    bool IsActive() const;
    void HandleEvent(const EventRecord& event); // "Activate" or "Deactivate"; fatal otherwise
};
