#pragma once

#include "BossBattles/FlitstrideLocations.h"
#include "BossBattles/src/BossSettings.h"

// The rules of a fight, one of which is drawn each time that a locator is chosen.
struct FlitstrideSettingsArray
{
    static constexpr int MaxEntries = 20;

    std::int32_t m_count = 0;
    FlitstrideSettings m_entries[MaxEntries];

    // "MinDistance" begins the next entry. One too many is fatal.
    void Read(const BossSettings& settings);
    const FlitstrideSettings& Get(int index) const; // fatal for one that it has not
    int ChooseWeighted() const;                     // -1 when it is empty
};
