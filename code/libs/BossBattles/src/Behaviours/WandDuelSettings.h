#pragma once

#include "BossBattles/src/BossSettings.h"

// A round of a wand duel. Speeds are those of the ball, whose disc has the radius 1; the inner ones hold
// within the winning radius.
struct WandDuelRound
{
    static constexpr int MaxMissiles = 4;

    float m_heroSpeed = 0;
    float m_heroAcceleration = 0;
    float m_heroInnerSpeed = 0;
    float m_heroInnerAcceleration = 0;
    float m_bossSpeed = 0;
    float m_bossAcceleration = 0;
    float m_bossInnerSpeed = 0;
    float m_bossInnerAcceleration = 0;

    std::int32_t m_missiles = 0; // in a volley
    std::int32_t m_missileDamage = 0;
    float m_secondsPerMissile = 0; // gained by one that is destroyed
    float m_secondsPerHit = 0;     // lost
    float m_volleyInterval = 0;

    const char* m_pWinMovie = nullptr;
    const char* m_pLoseMovie = nullptr;
};

// What the difficulty changes.
struct WandDuelLevel
{
    static constexpr int MaxRounds = 4;

    std::int32_t m_roundsToWin = 0;
    float m_winningRadius = 0; // in the world
    WandDuelRound m_rounds[MaxRounds];
};

struct WandDuelSettings
{
    static constexpr int Levels = 3;

    float m_travel = 0;     // of the disc's centre, from the middle to either fighter
    float m_discRadius = 0; // in the world
    float m_winSeconds = 0; // within the winning radius
    float m_nearFov = 0;    // in degrees, with the boss about to win
    float m_farFov = 0;     // with the hero
    WandDuelLevel m_levels[Levels];

    // In their order: each level begins with its number of rounds, each round ends with "LoseTimeline". The
    // texts stay those of the settings. Fatal for more rounds or missiles than there is room for.
    void Read(const BossSettings& settings);
};
