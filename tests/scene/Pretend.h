#pragma once

#include "Base/Math.h"
#include "gfx/Gfx.h"

#include <optional>
#include <string>
#include <vector>

// Answers that a test gives in the game's place, where setting up what would give them is beside its point.
// What is left empty, the game answers itself. Each test begins with all of them empty.
struct Pretence
{
    struct Listener
    {
        Vec3 m_position;
        Vec3 m_front = { 0, 0, 1 };
    };

    std::optional<Listener> m_listener; // wherever the camera is; from the next frame on
    std::optional<int> m_engagedNpcs;
    std::optional<const char*> m_missionState;

    std::optional<std::vector<GfxDisplayMode>> m_displayModes; // a request for one of them is only noted
    int m_requestedMode = -1;
    bool m_deviceLost = false; // as while another program has the screen

    // Soldiers and bosses do not obey: what they are told is noted, each order with a ';' after it.
    std::optional<std::string> m_orders;
    std::optional<bool> m_ordersDone;
};
extern Pretence g_pretend;

void ApplyPretence(); // before a frame
