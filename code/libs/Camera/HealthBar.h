#pragma once

#include "Base/Math.h"

#include <cstdint>

struct CeScreen;

enum HealthBarSlot : std::int32_t
{
    HEALTH_BAR_BOSS,
    HEALTH_BAR_FRIEND,
    HEALTH_BAR_COUNT,
};

// A bar at the edge of the screen, which the active camera refreshes. CameraMgr has the two. Without its
// screen a bar shows nothing.
struct HealthBar
{
    bool m_visible = false; // for its users, who must give a visible bar a maximum above 0
    // Red, green and blue up to 255, while above half; a friend's bar has its own.
    Vec3 m_colour = { 66, 255, 113 };

    bool m_shown = false;
    float m_maximum = 0;
    float m_value = 0;
    float m_flash = 0; // 1 after a change, and falling
    CeScreen* m_pScreen = nullptr;

    void Init(const char* screenName);
    void SetName(const char* textId); // the text must last while the bar shows
    void SetValue(float value, float maximum);
    void Update();
    void Close();
};
