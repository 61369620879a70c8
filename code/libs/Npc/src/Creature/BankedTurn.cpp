/*
 * Turns a transform towards m_facing, at most by the rate for this frame, and eases a banking
 * value after the yaw it made.
 */
#include "Npc/BankedTurn.h"

#include "AI/AIGeometry.h"
#include "GameSys/GameTimer.h"

#include <algorithm>

void BankedTurn::Turn(Matrix44* transform)
{
    constexpr float Ease = 0.1f; // of what is left, in each frame
    if (!m_turning)
        return;
    const float limit = m_turnRate * g_gameClock.m_scaledStepSeconds;
    float yaw = 0;
    TurnMatrixTowards(m_facing, transform, limit, limit, &yaw, nullptr, Ease);
    MakeMatrixUpright(transform);
    // Level is 0.5. A yaw of m_fullBankingStep gives 1, and the same the other way 0.
    m_bankingTarget = std::clamp(0.5f + yaw / (2 * m_fullBankingStep), 0.0f, 1.0f);
    m_banking += (m_bankingTarget - m_banking) * Ease;
}
