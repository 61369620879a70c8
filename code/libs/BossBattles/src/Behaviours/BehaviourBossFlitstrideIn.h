#pragma once

#include "BossFlitstride.h"

// He appears: where he is, or at a destination.
class BehaviourBossFlitstrideIn : public BossFlitstride
{
public:
    void Init(BossContext* context) override;
    void Enter() override;
    bool Update(BossPhase phase) override;

    float m_landingDelay; // from the effect to himself
    const char* m_pAnimation;
    Vec3 m_destination = {};
    bool m_moves; // to the destination
    bool m_finishesOnLanding;
    bool m_vanishesFirst;

private:
    enum
    {
        TakingOff,
        Landing,
        Landed,
    };

    float m_timer = 0;
};
