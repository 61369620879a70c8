#pragma once

#include <cstdint>

struct GDBHandle;

// How an enemy was defeated.
enum DefeatFlags : std::uint32_t
{
    DEFEAT_FROM_COVER = 0x4,
    DEFEAT_BLIND_FIRE = 0x8, // counts together with the former
    DEFEAT_DEFLECTED = 0x10,
    DEFEAT_RICOCHET = 0x20,
    DEFEAT_SEVERAL_SPELLS = 0x40,
    DEFEAT_BEFORE_CAST = 0x80,
};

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

    static void AwardAchievement(int id); // 0 to 63; once in a run
    static bool HasAchievement(int id);
    // `other` may be null; the spell is a SpellType, or -1; the flags are DefeatFlags.
    static void CountDefeat(const GDBHandle* other, int spell, std::uint32_t flags);

    static void DrawDebug();
};
