#pragma once

#include "Base/PooledList.h"
#include "Region/BaseRegion.h"

struct CheckpointLocation
{
    Vec3 m_position = {};
    Quat m_rotation = {};
    bool m_found = false; // the location has creation data of that name
};

struct CompanionStart : CheckpointLocation
{
    NameKey m_companion;
};

// Saves a checkpoint when it is entered, and is gone then. The missions read it meanwhile:
// RegionMgr::FindRegion<CheckpointRegion>(name).
struct CheckpointRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:CheckpointRegion", REGIONS_CHECKPOINT };

    bool m_enabled = false;
    CheckpointLocation m_spawnLocation;
    PooledList<CompanionStart> m_lstCompanionStarts;
    std::uint32_t m_respawnEventId = 0; // 0: none, as the next two
    std::uint32_t m_restartStateEventId = 0;
    std::uint32_t m_audioResetEventId = 0;

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    // For RegionMgr.
    bool Init(const NamedData& node);
    void Update();
    void Term();
};
