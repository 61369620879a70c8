/*
 * Turns a direction and an acceleration into this frame's displacement, with limits on the speed
 * and smoothing of the step.
 */
#include "Npc/FlightMotion.h"

#include "GameSys/GameTimer.h"
#include "Npc/NPC.h"
#include "Npc/NpcSwitches.h"

#include <algorithm>

void FlightMotion::Move(NPC* npc)
{
    const float seconds = g_gameClock.m_scaledStepSeconds;
    // The maximum is applied last, so it wins over a larger minimum.
    m_speed = std::min(std::max(m_speed + m_acceleration * seconds, m_minimumSpeed), m_maximumSpeed);
    if (g_npcSwitches.m_fixedFlyingSpeed)
        m_speed = g_npcSwitches.m_flyingSpeed;

    float step = m_speed * seconds;
    // Without an earlier step there is nothing to smooth with, and the step is taken whole.
    if (m_previousStep > -1)
        step = m_previousStep + (step - m_previousStep) * m_smoothing;
    m_previousStep = step;

    const Vec3 way = m_direction * step;
    npc->m_useDisplacement = true;
    // Given along the creature's own axes, not the world's.
    npc->m_displacement = { way.Dot(npc->m_worldMatrix.GetRow(0)), way.Dot(npc->m_worldMatrix.GetRow(1)),
                            way.Dot(npc->m_worldMatrix.GetRow(2)) };
}
