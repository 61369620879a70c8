/*
 * Works out the launch of a projectile under gravity and its place at a given time. Init() must
 * come first, as it settles the angle, speed and launch direction that the other methods read;
 * Advance() then moves the arc's own clock.
 */
#include "AI/BallisticArc.h"

#include "GameUtils/DebugShapes.h"

#include <cmath>

bool BallisticArc::SolveSpeedForAngle(float distance, float height, float angle, float maxSpeed, float* speed)
{
    // With no drop the target lies on or above the launch line, which gravity bends down from, so
    // no speed reaches it. At 45 degrees, 10 away and level, the drop is 10 and the speed the root
    // of 10 * Gravity.
    const float drop = distance * std::tan(angle * DegreesToRadians) - height; // below the line of the launch
    if (drop <= 0 || distance == 0)
        return false;
    const float needed =
        SqrtF(Gravity * distance * distance / (2 * drop)) / std::cos(angle * DegreesToRadians);
    if (!(needed < maxSpeed))
        return false;
    *speed = needed;
    return true;
}

bool BallisticArc::SolveAngleForSpeed(float* angle, float distance, float height, float speed)
{
    const float squared = speed * speed;
    const float radicand =
        squared * squared - Gravity * (Gravity * distance * distance + 2 * height * squared);
    if (radicand <= 0)
        return false;
    *angle = std::atan2(squared - SqrtF(radicand), Gravity * distance) * RadiansToDegrees;
    return true;
}

bool BallisticArc::Init(const Vec3& target, const Vec3& start, float speed, float angle)
{
    *this = { .m_angle = angle, .m_speed = speed, .m_start = start, .m_target = target };
    Vec3 heading = Flattened(target - start);
    const float distance = heading.Normalize();
    const float height = target.y - start.y;
    // The given angle is tried first, with just the speed it needs. Failing that, m_speed still
    // holds the full speed, and the angle is solved for it. If both fail, the given values stay
    // and the arc falls short.
    const bool reaches = SolveSpeedForAngle(distance, height, angle, speed, &m_speed) ||
                         SolveAngleForSpeed(&m_angle, distance, height, speed);
    m_launchDirection = Flattened(heading) * std::cos(m_angle * DegreesToRadians) +
                        WorldUp * std::sin(m_angle * DegreesToRadians);
    return reaches;
}

Vec3 BallisticArc::GetPositionAt(float time) const
{
    return m_start + m_launchDirection * (m_speed * time) - WorldUp * (Gravity / 2 * time * time);
}

Vec3 BallisticArc::Advance(float seconds)
{
    m_time += seconds;
    return GetPositionAt(m_time);
}

void BallisticArc::DebugDraw() const
{
    DebugDrawCube(m_target, 0.15f, 0x7FFF00FF);
    // The level speed is constant, so i / levelSpeed is the time at which the arc is i units out.
    // A vertical launch has none and draws no line.
    const float levelSpeed = Flattened(m_launchDirection).Length() * m_speed;
    const int distance = static_cast<int>(Flattened(m_target - m_start).Length());
    for (int i = 1; i < distance && levelSpeed > 0; ++i)
        DrawDebugLine(GetPositionAt((i - 1) / levelSpeed), GetPositionAt(i / levelSpeed), 0x7F7F00FF);
}
