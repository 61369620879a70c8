#pragma once

#include "AI/Squad.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

#include <span>

// How many a spawner sends, and which template is next.
struct SpawnerBase
{
    enum class Sequence
    {
        CycleFirstToLast,
        FavourLastX, // all once, and then the last few again and again
    };

    bool m_isActive = false;
    std::int32_t m_templateCount = 0;
    std::int32_t m_initialSpawn = 0;   // they come one a frame
    std::int32_t m_maximumSpawned = 0; // alive at once
    float m_spawnRate = 0;             // seconds until one who has gone is replaced
    std::int32_t m_creationLimit = 0;  // below 0: none
    Sequence m_sequence = Sequence::CycleFirstToLast;
    std::int32_t m_favouredCount = 0;
    EntityRef<Squad> m_squad;
    NameKey m_squadName;

    std::int32_t m_numSpawned = 0; // alive
    std::int32_t m_created = 0;    // in this fight
    bool m_timerActive = false;
    float m_timer = 0; // on the unscaled game clock

    bool Init(const NamedData& node, int templateCount); // false when it would never send anybody
    Squad* GetSquad();                                   // null when it cannot be found
    int GetNextMemberIdxToSpawn() const;
    bool MaySpawn() const;
};

// Sends help to a squad for as long as that fights. One that cannot be set up, or whose squad is gone,
// removes itself. Main thread.
struct ReinforcementSpawner : SpawnerBase
{
    static constexpr int Kind = KIND_REINFORCEMENT_SPAWNER;
    static inline bool ShowState = false; // a live tweak

    struct Member
    {
        GDBHandle m_handle; // none: the place is free
        NameKey m_name;
    };

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    std::int32_t m_index = 0; // counts all that were ever made
    std::span<Member> m_members;
    std::span<NameKey> m_templates;
    std::span<Vec3> m_groundPlaces;
    std::span<Vec3> m_airPlaces; // for wraiths and pests
    std::uint32_t m_spawnCount = 0;
    float m_initialDelay = 0; // seconds from the beginning of a fight, and the next from its end
    float m_cooldown = 0;
    bool m_inCombat = false;     // the squad has fought, or rested, long enough
    bool m_nextInCombat = false; // as it is
    bool m_changePending = false;
    float m_changeTime = -1;

    static bool Create(const NamedData* node, GDBHandle* out);
};
