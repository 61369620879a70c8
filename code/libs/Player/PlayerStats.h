#pragma once

#include <cstdint>

// As it lies in the settings block, from its first statistics word on.
struct PlayerStatsData
{
    std::int32_t m_awards; // a bit for each kind
    std::int32_t m_defeated;
    std::int32_t m_defeatedBySpell[16]; // by SpellType
    std::int32_t m_defeatedFromCover;
    std::int32_t m_defeatedByBlindFire;
    std::int32_t m_defeatedByRicochet;
    std::int32_t m_defeatedBySeveralSpells;
    std::int32_t m_defeatedBeforeCast;
    std::int32_t m_deflected;
    float m_dashDistance;
    std::int32_t m_shieldsDispelled;
    std::int32_t m_braziersExploded;
    std::int32_t m_deaths;
    std::int32_t m_chapters[3]; // by difficulty, a bit for each chapter
};
static_assert(sizeof(PlayerStatsData) == 31 * 4);

// The player's statistics of this run; the settings block keeps them between runs.
class PlayerStats
{
public:
    static PlayerStatsData& Get();

    static void Reset();
    static void LoadFromSettings();
    static void WriteToSaveData();
    // True when the chapter (0 to 11) was the last one missing on that difficulty.
    static bool MarkChapterComplete(int chapter, int difficulty);
};
