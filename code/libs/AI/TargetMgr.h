#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"
#include "GameDB/GameDB.h"

#include <array>
#include <cstdint>

struct OrientedBox;

// The side that an entity fights on. Each is the enemy of the other two.
enum class TargetCategory : std::uint32_t
{
    Good, // the hero's
    Evil,
    Wild,
    None, // what level data gives for a side it does not know; it cannot be registered
};

// In the record of an entity that can be aimed at, which fills it and keeps it up to date. All but the
// transform may be null; a target without an aim point is never locked on.
struct Targetable
{
    void* m_pOwner = nullptr;         // handed to every callback
    const float* m_pHealth = nullptr; // 0 or less: dead
    const Matrix44* m_pTransform = nullptr;
    const float* m_pBias = nullptr; // sensors rank targets by their distance divided by this
    float m_visibility = 1;         // scales the ranges of sensors; 0: invisible
    float m_minConeDistance = 0;    // the cone search passes over a target this near
    bool m_isTargetable = true;
    bool m_isLockable = true;
    bool (*m_pfnGetTopPoint)(void* owner, Vec3* out) = nullptr;
    bool (*m_pfnGetAimPoint)(void* owner, Vec3* out) = nullptr;
    void (*m_pfnGetVolume)(void* owner, OrientedBox* out) = nullptr;
    // Of an attacker, when his spell has hit an NPC.
    void (*m_pfnOnHitScored)(void* owner, const GDBHandle* victim, std::int32_t spellType,
                             std::uint32_t flags) = nullptr;

    Vec3 GetPosition() const { return m_pTransform->GetTranslation(); }
    float GetHealth() const { return m_pHealth ? *m_pHealth : 1; }
    float GetBias() const { return m_pBias ? *m_pBias : 1; }
    bool GetTopPoint(Vec3* out) const { return m_pfnGetTopPoint && m_pfnGetTopPoint(m_pOwner, out); }
    bool GetAimPoint(Vec3* out) const { return m_pfnGetAimPoint && m_pfnGetAimPoint(m_pOwner, out); }
};

// Valid until its entity is unregistered: across frames, keep the handle.
struct TargetEntry
{
    GDBHandle m_handle;
    Targetable* m_pTargetable;
    TargetCategory m_category;
};

struct TargetConeQuery
{
    Vec3 m_eye;
    Vec3 m_direction;    // of length 1
    std::int32_t m_cell; // the eye's portal cell
    float m_maxDistance;
    float m_minCosine;
    bool m_needsLineOfSight = false;
    bool m_needsLockable = false;
    bool m_preferNearest = false; // else the most central
    float m_maxLateralOffset = 0; // 0: any
};

// Everything that can be aimed at. It points into the owners' records, so they unregister before they go.
// About an entity that is not registered, queries answer false or null and leave their outputs untouched.
// Main thread, or the loading thread while a location is loaded.
class TargetMgr
{
public:
    static void Init();
    static void Term();

    // An entity that is registered already keeps its entry as it is: to change sides, unregister first. Null
    // for a category without a list.
    static TargetEntry* RegisterTarget(const GDBHandle* entity, Targetable* targetable,
                                       TargetCategory category);
    static void UnregisterTarget(const GDBHandle* entity);

    static TargetEntry* FindTarget(const GDBHandle* entity);
    static float GetTargetHealth(const GDBHandle* entity); // -1 when not registered
    static bool GetTargetPosition(const GDBHandle* entity, Vec3* out);
    static bool GetTargetTopPoint(const GDBHandle* entity, Vec3* out);
    static bool GetTargetAimPoint(const GDBHandle* entity, Vec3* out);
    static bool GetTargetCategory(const GDBHandle* entity, TargetCategory* out);
    static bool IsTargetable(const GDBHandle* entity);

    // These two are for the three sides only.
    static PooledList<TargetEntry>& GetTargets(TargetCategory category); // in the order of registration
    static std::array<TargetCategory, 2> EnemyCategories(TargetCategory category);

    // Among the Evil ones; of equals the first. `distanceOut` may be null.
    static TargetEntry* FindBestTargetInCone(const TargetConeQuery& query, float* distanceOut);
    // Past static and dynamic objects; those of the given target do not count.
    static bool HasLineOfSight(const Vec3& viewer, const Vec3& point, int cell,
                               const TargetEntry* target = nullptr);

    // For trying what could be seen from another place; its user leaves it empty.
    static PooledList<GDBHandle>& GetScratchList();
};
