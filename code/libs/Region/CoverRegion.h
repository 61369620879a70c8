#pragma once

#include "Base/PooledList.h"
#include "Nav/GameCoverPoint.h"
#include "Region/RegionRecord.h"

struct BVHObj;
struct HitMessage;

// A box that makes cover points of its own, which last until the props that it stands for are destroyed.
struct CoverRegion : RegionRecord
{
    static constexpr RegionType Type = { "Entity:CoverRegion", REGIONS_COVER, 0 };
    static constexpr int MaxLinks = 2;
    static constexpr int MaxClutter = 32;

    // Live tweaks.
    static inline bool AllTakeHits = false;
    static inline bool HideDebugView = false;

    const NamedData* m_pNode = nullptr;
    Matrix44 m_transform = MatrixIdentity;
    Vec3 m_size = {};
    NameKey m_linkedNames[MaxLinks]; // of the regions in which its runs of cover go on
    GDBHandle m_clutter[MaxClutter];
    std::int32_t m_clutterCount = 0;
    float m_hitPoints = 0;
    std::uint32_t m_explosionEventId = 0;
    bool m_enabled = false;     // else hits do nothing
    bool m_ignivexOnly = false; // and then it has a box that takes the blasts
    BVHObj* m_pPhysBox = nullptr;
    Vec3 m_halfExtents = {};
    PooledList<GameCoverPoint> m_lstCoverPoints;

    static bool Create(const NamedData* node, GDBHandle* out); // false for anything but a box
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    // The points of all cover regions, in the order of the regions and of their lists.
    static void ForEachPoint(void (*visit)(GameCoverPoint& point));
    static void ResolveLinks(); // of all

    // Its props pass their hits on. True: it stands, and the prop ignores the hit.
    bool ApplyHit(const HitMessage& hit);
    void Destroy();

    bool IsPointInBox(const Vec3& point, float factor) const; // enlarged by that factor
    void BuildCoverPoints();
    void ClearCoverPoints();
    void LinkToRegions();

    // For RegionMgr.
    bool Init(const NamedData& node);
    void PostCreate();
    void Update();
    void OnLiveEdit(const NamedData& node);
    void DebugDraw() const;
    void Term();
};

// In that of any cover region.
bool IsPointInCoverRegion(const Vec3& point, float factor);
