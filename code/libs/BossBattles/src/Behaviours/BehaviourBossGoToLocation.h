#pragma once

#include "BossBattles/src/BossMode.h"

// He walks, and never finishes: his mode steers him.
class BehaviourBossGoToLocation : public BossBehaviour
{
public:
    void Enter() override { Update(BOSS_ENTER); }
    void Exit() override {}
    bool Update(BossPhase) override
    {
        m_pContext->m_locomotion = BOSS_WALK;
        return true;
    }
};
