#pragma once

#include "Player/Player.h"

struct Hero;
struct NamedData;
struct RayQueryResult;

// Carries the hero over the ground. His state says where to, by m_step and his m_facing.
struct PlayerMovement
{
    // In metres a second.
    static constexpr float AimingSpeed = 2.2f;
    float m_walkSpeed = 0;
    float m_runSpeed = 0;
    float m_sprintSpeed = 0;

    Vec3 m_step = {};             // of this frame; level
    Vec3 m_heading = { 0, 0, 1 }; // of the last order: he runs out along it
    float m_goalSpeed = 0;
    float m_headway = 1; // the share of his steps that nothing has held back of late
    float m_stumbleTime = 0;
    float m_stumbleBlend = 0;

    float m_fallSpeed = 0;
    Vec3 m_frameStart = {};
    GDBHandle m_sprintNoise;

    void ReadTuning(const NamedData& node);
    void Term();

    void Walk(Hero& hero); // by his orders
    void Stop(Hero& hero);
    void Stumble(float blend);

    // Before the physics step, and after it.
    void Move(Hero& hero);
    void FollowBody(Hero& hero);
    void OnTeleported(const Hero& hero);

private:
    PlayerLocomotion ChooseLocomotion(const Hero& hero) const;
    float GetSpeedOf(const Hero& hero) const;
    Vec3 FollowGround(Vec3 position, const Vec3& step) const;
    void Fall(Vec3* position);
    void GiveWay(Hero& hero) const;
    void TakeBackVainStep(Hero& hero) const;
    void UpdateNoise(const Hero& hero);
};

// The nearest thing on the way that a body cannot pass or push aside. Characters do not count.
bool FindObstacle(const Vec3& start, const Vec3& delta, RayQueryResult* hit);
// The height of the ground below a point, at most so far down.
bool FindGround(const Vec3& start, float depth, float* height);
