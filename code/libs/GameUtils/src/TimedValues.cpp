/*
 * Advances values over time, given the seconds since the last call: a fading shake, a ramp and the
 * meter that limits spell casts. InitSpellCastRequest resets such a meter and loads its limits
 * from the spell's data.
 */
#include "GameUtils/TimedValues.h"

#include "GameSys/GameTimer.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cmath>

Vec3 DampedShake::Update(float seconds)
{
    // The test for the end also keeps a duration of 0 from reaching the division.
    m_elapsed += seconds;
    if (m_elapsed >= m_duration)
        return {};
    const float ratio = m_elapsed / m_duration;
    // The frequency counts swings in the whole duration, not per second. With duration 2,
    // frequency 3 and 0.5 elapsed, the ratio is 0.25, the sine is -1 and the damping exp(-1), so
    // the offset is about -0.37 of the amplitude.
    const float swing = std::sin(2 * Pi * ratio * m_frequency);
    return m_direction * (m_amplitude * std::exp(-4 * ratio) * swing);
}

void RampValue::Update(float seconds)
{
    if (!m_active)
        return;
    if (!m_countsDown)
    {
        m_value = std::min(std::max(m_value + m_rate * seconds, 0.0f), m_target);
        return;
    }
    // Here only the delay runs down; the value then jumps to the target at once. Clamping makes
    // the comparison with 0 exact.
    m_delay = std::max(m_delay - seconds, 0.0f);
    if (m_delay == 0)
        m_value = m_target;
}

void CooldownMeter::Update(float seconds, float rateFactor)
{
    if (m_value >= Full)
        m_draining = true;
    // With a hold time the meter falls once that time has passed since the last use. Without one
    // it falls only after it has been full, and then until it is empty.
    const bool falls = m_holdTime != 0 ? g_gameClock.m_totalSeconds > m_lastUse + m_holdTime : m_draining;
    if (falls)
    {
        m_value -= (m_drainTime > 0 ? Full / m_drainTime * seconds : Full) * rateFactor;
        // Snaps the rest to 0, which ends the draining.
        if (m_draining && m_value < 1)
        {
            m_draining = false;
            m_value = 0;
        }
    }
    m_value = std::clamp(m_value, 0.0f, Full);
}

bool InitSpellCastRequest(SpellType type, CooldownMeter* meter, const NameKey& spell)
{
    *meter = {};
    return SpellsMgr::GetSpellCastValues(SpellsMgr::FindSpellData(spell, type), type, &meter->m_maxShots,
                                         &meter->m_drainTime, &meter->m_holdTime);
}
