#pragma once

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
