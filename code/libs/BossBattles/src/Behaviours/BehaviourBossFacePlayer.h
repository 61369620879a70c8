#pragma once

#include "BossBattles/src/BossMode.h"

// He turns to his target whenever that leaves the cone ahead of him, and a little longer. It never finishes.
class BehaviourBossFacePlayer : public BossBehaviour
{
public:
    void Init(BossContext* context) override; // also sets his turn rate
    void Enter() override { m_turnUntil = 0; }
    void Exit() override {}
    bool Update(BossPhase phase) override;

    void SetConeAngle(float degrees); // to either side; 0 to begin with

private:
    float m_coneCosine = 1;
    float m_turnUntil = 0;
};
