#pragma once

#include "BossBattles/src/BossMode.h"

// He plays an animation, which tells by "CycleFinished" or "CastFinished" that it has gone round.
class BehaviourBossAnimate : public BossBehaviour
{
public:
    enum Kind
    {
        COUNTED, // so many times
        TIMED,   // for so long, and on to the end of the cycle
    };

    void Init(BossContext* context) override;
    void Enter() override;
    void Exit() override { Update(BOSS_LEAVE); }
    bool Update(BossPhase phase) override;

    Kind m_kind;
    const char* m_pAnimation;
    BossLayerId m_layer = BOSS_LAYER_MOTION;
    std::int32_t m_cycles; // it counts them down; set it before each run
    float m_seconds;

private:
    float m_endTime = 0;
};
