#pragma once

#include "BossBattles/src/BossMode.h"

// He steps to either side in front of his target, with pauses, and stays in its sight. The steps are those of
// his animations "StrafeLeft" and "StrafeRight".
class BehaviourBossStrafe : public BossBehaviour
{
public:
    void Init(BossContext* context) override;
    void Enter() override;
    void Exit() override {}
    bool Update(BossPhase phase) override;

    GDBHandle m_target; // without one it ends at once
    float m_minPause;
    float m_maxPause;
    float m_minStep;
    float m_maxStep;

private:
    enum
    {
        Stepping,
        Pausing,
    };

    bool MayGoOn(const Vec3& side, const Vec3& aimPoint) const;

    bool m_goesRight = false;
    float m_endTime = 0;
};
