#pragma once

#include "Base/Math.h"

// The flight of something thrown. Angles are degrees above the level.
struct BallisticArc
{
    static constexpr float Gravity = 9.8f;

    float m_time; // since the launch
    float m_angle;
    float m_speed;
    Vec3 m_start;
    Vec3 m_target;
    Vec3 m_launchDirection;

    // Keeps the angle if a lower speed reaches the target with it, else the speed with the flatter angle that
    // does. False when neither does: the arc is then flown as given, and falls short.
    bool Init(const Vec3& target, const Vec3& start, float speed, float angle);
    Vec3 Advance(float seconds); // gives the new position; the flight goes on past the target
    void DebugDraw() const;

    // For a target `distance` away on the level and `height` above the start.
    static bool SolveSpeedForAngle(float distance, float height, float angle, float maxSpeed, float* speed);
    static bool SolveAngleForSpeed(float* angle, float distance, float height, float speed);

private:
    Vec3 GetPositionAt(float time) const;
};
