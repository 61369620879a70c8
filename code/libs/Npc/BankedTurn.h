#pragma once

#include "Base/Math.h"

// Turns whoever flies or hovers towards a direction, a little less in each frame, and leans it into the turn.
struct BankedTurn
{
    bool m_turning = true;
    Vec3 m_facing = { 1, 0, 0 }; // which it turns towards
    float m_turnRate = 360;      // degrees a second, at most
    float m_fullBankingStep = 4; // degrees of yaw in a frame
    float m_bankingTarget = 0.5f;
    float m_banking = 0.5f; // 0 to 1, for the move tree

    void Turn(Matrix44* transform);
};
