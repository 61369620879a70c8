#pragma once

#include "BossBattles/src/BossSettings.h"

enum class BossAttackMovement : std::int32_t
{
    None,
    SideStep,
    RunningForward,
    RunningBackward,
    Strafe,
    Random,
};

// How long an attack lasts, or a chance to hit the boss, and how many shots or hits belong to it.
struct BossAttackSettings
{
    float m_minSeconds = 0;
    float m_maxSeconds = 0;
    std::int32_t m_minCount = 0;
    std::int32_t m_maxCount = 0;
    BossAttackMovement m_movement = BossAttackMovement::None;

    // Drawn by Start.
    float m_endTime = 0; // on the scaled game clock
    std::int32_t m_countToDo = 0;
    std::int32_t m_countDone = 0;

    // What the settings do not name is 0.
    void ReadAttack(const BossSettings& settings);   // "MinAttackDuration", "MinNumberOfShots" and so on
    void ReadDuration(const BossSettings& settings); // "MinDuration", "MinNumberOfHits" and so on
    void Start();
};
