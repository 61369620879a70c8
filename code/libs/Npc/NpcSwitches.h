#pragma once

#include "Base/Math.h"

// What holds for all NPCs at once. The first two follow game events; the others are live tweaks.
struct NpcSwitches
{
    bool m_aiOff = false;
    bool m_firingOff = false;
    bool m_ignoreHits = false;
    bool m_keepAlive = false;
    bool m_oneHitKills = false;
    bool m_fixedFlyingSpeed = false;
    float m_flyingSpeed = 0;
    std::int32_t m_selectedIndex = -1; // of the one that debug views show; -1: all
    bool m_showLegs = false;
    bool m_showPaths = false;
    bool m_showSenses = false;  // with the places that they choose from
    bool m_showActions = false; // in words
    bool m_showShots = false;   // of soldiers: where they aim, and what startles them
    bool m_showCover = false;   // of soldiers: which would do
};
extern NpcSwitches g_npcSwitches;

inline constexpr Vec3 NpcCoverOffset = { 0, 0, 0 };
