#pragma once

#include "Player/PlayerStats.h"

#include <cstddef>
#include <cstdint>

// The player's settings and progress, stored byte for byte in the save file. Main thread only.
struct GameSettings
{
    static constexpr int KeyCount = 15;
    static constexpr int PickupCount = 60;
    static constexpr int UnlockedKeyCount = 32;
    static constexpr int ChallengeRows = 13; // row 0 is never used
    static constexpr int ChallengeResults = 5;

    std::int32_t m_invertLook;
    float m_lookSensitivity;
    std::uint8_t m_aimAssist1;
    std::int8_t m_aimAssistLevel; // 0 to 2
    std::uint8_t m_reserved1[2];
    std::uint8_t m_aimAssist2;
    std::uint8_t m_reserved2[3];
    std::uint8_t m_aimAssist3;
    std::uint8_t m_reserved3[11];
    float m_brightness; // 0 to 1, as the volumes
    float m_musicVolume;
    float m_speechVolume;
    float m_effectsVolume;
    std::int32_t m_subtitles;
    std::int32_t m_speakerMode; // 0 to 2
    std::int32_t m_difficulty;  // DifficultyLevel
    std::int32_t m_reserved4[2];
    std::int32_t m_keys[KeyCount]; // virtual-key codes, 0 none
    std::int32_t m_mouseControls[KeyCount];
    std::int32_t m_pickupsChanged;
    std::uint32_t m_pickups[PickupCount]; // name hashes, filled in order
    std::uint32_t m_unlockedKeys[UnlockedKeyCount];
    std::int32_t m_challengeResults[ChallengeRows][ChallengeResults]; // ascending; -1 empty
    PlayerStatsData m_stats;
    std::int32_t m_storyProgress; // name hash of the furthest step

    void SetDefaults();
    void Apply();
    // For a block out of a file: what no menu can have set gets its default.
    void Repair();
    void ApplyAndSave(); // writes the save file when something changed
    bool IsChangedSinceSave() const;

    void UpdateAimAssistFlags();
    void StepAimAssistLevel(int step);
    int GetDifficulty() const; // 1 while a challenge runs
    void SetDifficulty(int difficulty);
    void ApplyToPlayer();
    bool GetAimAssistSwitch2() const;
    bool GetAimAssistSwitch3() const;

    bool MarkPickupFound(const char* name); // false when there is no room
    bool IsPickupFound(const char* name) const;
    bool AddUnlockedKey(std::uint32_t key); // true when it was there already
    bool RecordChallengeResult(int row, std::int32_t value);

    void CopyKeysFromInput();
    void CaptureBrightnessAndKeys();
};
static_assert(sizeof(GameSettings) == 944);
static_assert(offsetof(GameSettings, m_brightness) == 28);
static_assert(offsetof(GameSettings, m_keys) == 64);
static_assert(offsetof(GameSettings, m_pickupsChanged) == 184);
static_assert(offsetof(GameSettings, m_challengeResults) == 556);
static_assert(offsetof(GameSettings, m_stats) == 816);

extern GameSettings g_gameSettings;
