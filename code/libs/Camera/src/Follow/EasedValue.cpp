/*
 * Eases a value through changing targets without a jump. The keys form a ring, and Evaluate goes
 * from the oldest to the newest, each easing from the result of the one before.
 */
#include "Camera/EasedValue.h"

#include "Base/Math.h"

float EasedValue::Key::EaseFrom(float from, float now)
{
    // Once done, a key stays done. A duration of 0 is done at once and so never divides.
    m_done = m_done || now - m_start >= m_duration;
    return m_done ? m_value : from + (m_value - from) * Smoothstep((now - m_start) / m_duration);
}

void EasedValue::Reset(float value)
{
    for (Key& key : m_keys)
        key = { value };
    m_output = value;
}

void EasedValue::SetTarget(float now, float value, float duration)
{
    m_newest = (m_newest + 1) % KeyCount;
    // The oldest key makes room. The one that eased away from it stays where it has got to.
    Key& replaced = m_keys[m_newest];
    Key& oldest = m_keys[(m_newest + 1) % KeyCount];
    oldest = { oldest.EaseFrom(replaced.m_value, now) };
    replaced = { value, now, duration, false };
}

float EasedValue::Evaluate(float now)
{
    m_output = m_keys[(m_newest + 1) % KeyCount].m_value;
    for (int age = 2; age <= KeyCount; ++age)
        m_output = m_keys[(m_newest + age) % KeyCount].EaseFrom(m_output, now);
    return m_output;
}
