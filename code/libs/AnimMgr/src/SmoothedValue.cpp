/*
 * Moves a value toward its target at a steady rate, at which the whole range takes the rise or
 * fall time; without such a time it jumps there.
 */
#include "AnimMgr/SmoothedValue.h"

#include <algorithm>

void SmoothedValue::Update(float seconds)
{
    const float range = m_max - m_min;
    float goal = m_target;
    if (m_wrap)
    {
        // From 350 to 10 in a range of 0 to 360, the goal becomes 370, so the value rises by 20
        // instead of falling by 340.
        const float distance = m_current - m_target;
        if (distance > range / 2)
            goal += range;
        else if (distance < -range / 2)
            goal -= range;
    }

    float value = goal;
    if (goal > m_current)
    {
        if (m_riseTime > 0)
            value = std::min(std::max<float>(m_current + double(seconds) * range / m_riseTime, m_min), goal);
    }
    else if (m_fallTime > 0)
        value = std::min(std::max<float>(m_current - double(seconds) * range / m_fallTime, goal), m_max);

    // A value that went past an end on the short way round comes back in at the other.
    if (value < m_min)
        value += range;
    if (value > m_max)
        value -= range;
    m_current = std::clamp(value, m_min, m_max);
}
