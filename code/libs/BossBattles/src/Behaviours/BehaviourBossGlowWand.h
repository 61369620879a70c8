#pragma once

#include "BossBattles/src/BossMode.h"

// An effect that shines on the boss. It ends with whoever runs it.
class BehaviourBossGlowWand : public BossBehaviour
{
public:
    enum Place
    {
        FEET, // a little towards the hero
        WAND_TIP,
        BODY,
    };

    void Enter() override;
    void Exit() override;
    bool Update(BossPhase phase) override;

    NameKey m_effectName; // of its level data; it may change at any time
    Place m_place = WAND_TIP;
    float m_blend = 0;

private:
    Vec3 GetPlace() const;

    NameKey m_currentName;
    float m_currentBlend = 0;
    GDBHandle m_effect;
};
