#pragma once

#include "Region/BaseRegion.h"

// Measures how hard the hero fires at a place. Enough of it suppresses the region for a time, after which it
// takes no notice for another; missions poll it.
struct SuppressionRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:SuppressionRegion", REGIONS_SHOT_AT };
    static constexpr float Listening = -1;

    float m_suppressionTime = 5;
    float m_suppressionHits = 5; // a spell counts in every frame in which it is on its way
    float m_rechargeTime = 0.5f; // from the last arrival until the count falls
    float m_regenRate = 4;       // by so much a second
    float m_invulnerableTime = 2;

    float m_lastHitTime = 0;
    float m_hitCount = 0;
    float m_timer = Listening; // since the suppression began

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    bool HasSuppressionBegun() const { return m_timer == 0; } // in its last update

    // For RegionMgr.
    bool Init(const NamedData& node);
    void Update();
    void DebugDraw() const;

private:
    void CountIncomingSpells();
};
