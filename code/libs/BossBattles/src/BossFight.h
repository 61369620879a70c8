#pragma once

#include "BossBattles/src/Modes/BossModes.h"

// The modes of a boss, and what only he himself keeps.
struct BossFight
{
    BossContext m_context;
    BossMode* m_modes[std::size(BossModes::All)] = {};
    BossMode* m_pMode = nullptr; // the current one
    float m_slowSpellTime = 0;   // until then the slowing spell does nothing
    float m_headRadius = 0;
    std::int32_t m_wandBone = -1;
    std::int32_t m_headBone = -1;
    std::int32_t m_leftHandBone = -1;
};
