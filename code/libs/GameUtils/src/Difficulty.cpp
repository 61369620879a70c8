/*
 * Keeps one set of tuning values per difficulty, read from the active "DifficultyModifier" node,
 * and hands out the set for the difficulty that g_gameSettings reports. Without that node, or
 * before the first load, each set equals Defaults.
 */
#include "GameUtils/Difficulty.h"

#include "GameDB/NamedData.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"

#include <algorithm>
#include <iterator>

static constexpr DifficultySettings Defaults = { 300, 5, 1, 1, 2, 2, 2 };

static DifficultySettings s_levels[DIFFICULTY_COUNT] = { Defaults, Defaults, Defaults };

void LoadDifficultySettings()
{
    // Reset first, so that no value of an earlier load survives where the node or one of its
    // entries is absent.
    std::fill(std::begin(s_levels), std::end(s_levels), Defaults);
    const NamedData* node = LevelMgr::FindActiveNamedData("DifficultyModifier");
    if (!node)
        return;
    for (int i = 0; i < DIFFICULTY_COUNT; ++i)
    {
        if (!node->Has(NameKey::MakeIndexed("Difficulty", i)))
            continue;
        // A key missing from a present entry falls to 0, not to its value in Defaults; only the
        // two factors fall to 2.
        const auto get = [&](const char* key, float defaultValue = 0)
        { return node->GetFloatDefault(NameKey::MakeIndexed(key, i), defaultValue); };
        s_levels[i] = {
            get("PlayerHealth"),
            get("PlayerRegenDelay"),
            get("PlayerDamageMultiplier"),
            get("PlayerShieldDamageMultiplier"),
            get("EnemyScatterAmount"),
            get("PlayerRegenSpeedUpFactorInCover", 2),
            get("PlayerRegenSpeedUpFactorInAegisca", 2),
        };
    }
}

const DifficultySettings& GetDifficultySettings()
{
    const int level = g_gameSettings.GetDifficulty();
    return s_levels[level >= 0 && level < DIFFICULTY_COUNT ? level : DIFFICULTY_MEDIUM];
}
