#pragma once

#include "Base/PooledList.h"
#include "BossBattles/src/BossSettings.h"

struct BossEntity;

// What a quick-time event brings. The movies may be null.
struct QTEOutcome
{
    const char* m_pEvent;
    const char* m_pWinMovie;
    std::int32_t m_bossDamage;
    const char* m_pFailMovie;
    std::int32_t m_playerDamage;
};

// A place where the boss stages quick-time events.
struct BossLocation
{
    static constexpr int MaxOutcomes = 16; // further ones are ignored

    Vec3 m_position;
    const char* m_pRegion; // where the hero must be
    const char* m_pText;   // nobody reads it
    const char* m_pMovie;
    std::int32_t m_outcomeCount;
    QTEOutcome m_outcomes[MaxOutcomes];
    bool m_isUsed; // up to the mode
};

class BossLocationList
{
public:
    BossLocationList() { m_lstLocations.Init("BossLocationList:m_lstLocations", HEAP_MISSION, 8); }
    BossLocationList(const BossLocationList&) = delete;
    ~BossLocationList() { m_lstLocations.Reset(); }

    // "BossLocation" and the three elements after it, then for each outcome five, the first a "QTEResult".
    void Read(const BossSettings& settings);
    BossLocation* FindFree(); // the first unused one whose region the hero is in; null when none is

private:
    PooledList<BossLocation> m_lstLocations;
};

// Hurts that wait for the end of a quick-time event's movies.
struct QTEDamage
{
    std::int32_t m_boss = 0;
    std::int32_t m_player = 0;

    // Notes what the location's events that are decided bring. The movie that follows; null while there is
    // none.
    const char* TakeOutcome(const BossLocation& location);
    void Deal(const BossEntity& boss);
};
