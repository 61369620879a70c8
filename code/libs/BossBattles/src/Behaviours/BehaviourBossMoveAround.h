#pragma once

#include "BossBattles/src/BossMode.h"

// He waits a moment and walks sideways to a place around the centre, so many times, while the way is clear.
class BehaviourBossMoveAround : public BossBehaviour
{
public:
    void Init(BossContext* context) override;
    void Enter() override;
    void Exit() override { Update(BOSS_LEAVE); }
    bool Update(BossPhase phase) override;

    GDBHandle m_target; // without one it ends at once
    Vec3 m_centre = {};
    float m_minWait;
    float m_maxWait;
    float m_maxRadius; // the least is 1
    float m_arrivalDistance;
    std::int32_t m_movesLeft; // it counts them down
    float m_minAngleStep;
    float m_maxAngleStep;

private:
    enum
    {
        Waiting,
        Walking,
    };
    enum Direction
    {
        ANY_ANGLE,
        LEFTWARDS,
        RIGHTWARDS,
        DIRECTION_COUNT,
    };

    bool ChooseDestination(); // false when the way there is not clear

    Direction m_direction = ANY_ANGLE;
    float m_angle = 0;
    bool m_hasAngle = false;
    Vec3 m_destination = {};
    float m_waitEnd = 0;
    float m_walkEnd = 0;
};
