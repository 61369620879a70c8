#pragma once

// Saved with the settings, and named so by level data: "Difficulty" 0 to 2.
enum DifficultyLevel
{
    DIFFICULTY_EASY,
    DIFFICULTY_MEDIUM,
    DIFFICULTY_HARD,
    DIFFICULTY_COUNT,
};

// What a difficulty level changes.
struct DifficultySettings
{
    float m_playerHealth;
    float m_playerRegenDelay; // in seconds
    float m_playerDamageMultiplier;
    float m_playerShieldDamageMultiplier;
    float m_enemyScatterAmount;
    float m_playerRegenSpeedUpFactorInCover;
    float m_playerRegenSpeedUpFactorInAegisca;
};

// Takes the levels from the location's data, as far as it tells.
void LoadDifficultySettings();

// Of the player's choice; challenges are always of the middle level.
const DifficultySettings& GetDifficultySettings();
