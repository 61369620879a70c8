#pragma once

#include "Base/Math.h"
#include "Spells/SpellType.h"

#include <cfloat>

struct NameKey;

// Small values that time changes. Their owners set the fields, and update them once in a frame.

// A swing along one direction that dies away.
struct DampedShake
{
    float m_amplitude = 0;
    float m_frequency = 0; // swings in its whole duration
    Vec3 m_direction = {};
    float m_duration = 0;
    float m_elapsed = 0;

    Vec3 Update(float seconds); // the offset; zero when it is over
};

// A value between 0 and its target that moves at a rate or, counting down, jumps to the target after a delay.
struct RampValue
{
    float m_value = 0;
    bool m_countsDown = false;
    float m_target = 0;
    float m_rate = 0; // per second
    float m_delay = 0;
    bool m_active = false;

    void Update(float seconds);
};

// The heat of a spell, from 0 to 100. Once it is full it drains to 0; with a hold time it also falls whenever
// it has not been used for that long.
struct CooldownMeter
{
    static constexpr float Full = 100;

    float m_maxShots = 0;  // that fill it; for its owner
    float m_drainTime = 0; // from full to empty
    float m_holdTime = 0;
    float m_lastUse = FLT_MIN; // on the game clock, unscaled
    float m_value = 0;
    bool m_draining = false;

    void Update(float seconds, float rateFactor);
};

// An empty meter with the cast values of that spell's descriptor. False for a spell without any.
bool InitSpellCastRequest(SpellType type, CooldownMeter* meter, const NameKey& spell);
