#pragma once

#include "Base/Math.h"

struct NPC;

// How a flyer moves in place of its animation's steps. Its states write the direction, the limits and the
// acceleration; speeds are metres a second.
struct FlightMotion
{
    Vec3 m_direction = {}; // in the world
    float m_speed = 0;
    float m_acceleration = 0;          // below 0 it brakes
    float m_accelerationMagnitude = 0; // what the next two take
    float m_maximumSpeed = 0;
    float m_minimumSpeed = 0;
    float m_smoothing = 1; // of a step, from the one before
    float m_previousStep = -1;

    void Fly(const Vec3& direction, float acceleration, float maximumSpeed)
    {
        m_direction = direction;
        m_acceleration = m_accelerationMagnitude = acceleration;
        m_maximumSpeed = maximumSpeed;
    }
    void Brake() { m_acceleration = -m_accelerationMagnitude; }
    void Halt() { m_speed = m_acceleration = 0; }
    float GetBrakingDistance() const { return m_speed * m_speed / (2 * m_accelerationMagnitude); }

    // Once a frame: hands this frame's step to the NPC, which takes it after its animation.
    void Move(NPC* npc);
};
