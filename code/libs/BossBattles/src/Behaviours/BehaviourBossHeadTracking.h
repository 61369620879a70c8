#pragma once

#include "BossBattles/src/BossMode.h"

// His head turns to his target while that is ahead of him. It never finishes.
class BehaviourBossHeadTracking : public BossBehaviour
{
public:
    void Enter() override;
    void Exit() override;
    bool Update(BossPhase phase) override;

    Vec3 m_lookAt = {}; // in its place, unless that is zero; Enter clears it

private:
    void ChooseAngles();

    // As the move tree has them: 0.5 is straight on.
    float m_leftRight = 0.5f;
    float m_upDown = 0.5f;
    float m_wantedLeftRight = 0.5f;
    float m_wantedUpDown = 0.5f;
};
