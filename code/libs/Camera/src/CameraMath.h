#pragma once

#include "Base/Math.h"

#include <array>

// Goes that share of the way to a goal.
template<class Value>
void Approach(Value* value, const Value& goal, float share)
{
    *value += (goal - *value) * share;
}

// From 0 at 0 to 1 at 1, like Smoothstep.
float CosineEase(float x);

// The angle for RotateAboutVertical that takes the level direction of one to that of the other.
float GetYawBetween(const Vec3& from, const Vec3& to);
float GetElevation(const Vec3& v); // above the level

// The forward may have any length.
Matrix44 MakeView(const Vec3& position, const Vec3& forward, const Vec3& up = WorldUp);
Vec3 GetRolledUp(float degrees); // the world's up, turned about z

// From the eye, clockwise from the top left; a tenth further out than the renderer's.
std::array<Vec3, 4> GetNearPlaneCorners(const Vec3& forward, float fov);
