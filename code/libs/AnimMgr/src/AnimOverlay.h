#pragma once

#include <cstdint>

// The state behind AnimMgr's debug overlay.
namespace AnimOverlay
{
struct Switches
{
    bool m_skeletons;
    bool m_cloth;
    bool m_offset; // beside the figures instead of inside them
};
extern Switches g_switches;

void Init();
void SetClock(std::int64_t milliseconds);
const char* GetShownMessage(); // empty when its time is over
}
