#pragma once

#include <cstdint>

// A value that follows its target at a limited speed: look and aim angles, mostly.
struct SmoothedValue
{
    float m_min;
    float m_max;
    float m_current;
    float m_target;
    float m_riseTime; // seconds for the whole range; 0 jumps
    float m_fallTime;
    std::int32_t m_wrap; // the range is a circle

    void Update(float seconds);
};
