#pragma once

#include "BossFlitstride.h"

// He vanishes, and stays hidden when this has finished.
class BehaviourBossFlitstrideOut : public BossFlitstride
{
public:
    void Init(BossContext* context) override;
    void Enter() override;
    bool Update(BossPhase phase) override;

    float m_vanishDelay;
    const char* m_pAnimation;

private:
    enum
    {
        TakingOff,
        Gone,
    };

    float m_timer = 0;
};
