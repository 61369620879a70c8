/*
 * Holds the registered targets in one list per side and answers questions about them by entity id.
 * The queries on a single entity go through FindTarget, a linear search over the sides, and then
 * ask the Targetable that the entry points to. An entry stores that pointer and no copy, so the
 * Targetable must live until UnregisterTarget. Init must run before the first registration.
 */
#include "AI/TargetMgr.h"

#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace
{
// None doubles as the number of sides, so a new side has to be declared before it and given a row
// in EnemyCategories.
constexpr std::size_t SideCount = static_cast<std::size_t>(TargetCategory::None);

PooledList<TargetEntry> s_targets[SideCount];
PooledList<GDBHandle> s_scratch;

bool MayBeLockedOn(const Targetable& target, const TargetConeQuery& query)
{
    return target.m_isTargetable && (target.m_isLockable || !query.m_needsLockable) &&
           target.GetHealth() != 0 && target.m_pfnGetAimPoint;
}

// Compares distance * tan(angle) with the limit, multiplied out by the cosine so that nothing is
// divided by zero at 90 degrees. At distance 10 and cosine 0.8 the sine is 0.6, so 6 > maxOffset *
// 0.8 rejects when the limit is below 7.5. A limit of zero or less turns the test off.
bool IsTooFarAside(float distance, float cosine, float maxOffset)
{
    // Rounding can push a dot product just past 1, which would put a negative number under the
    // root.
    const float clamped = std::clamp(cosine, -1.0f, 1.0f);
    return maxOffset > 0 && distance * SqrtF(1 - clamped * clamped) > maxOffset * std::abs(clamped);
}
}

void TargetMgr::Init()
{
    for (PooledList<TargetEntry>& side : s_targets)
        side.Init("TargetMgr:m_lstTargets", HEAP_MISSION, 32);
    s_scratch.Init("TargetSensor:m_cachedTargetList", HEAP_MISSION, 8);
}

void TargetMgr::Term()
{
    for (PooledList<TargetEntry>& side : s_targets)
        side.Reset();
    s_scratch.Reset();
}

TargetEntry* TargetMgr::RegisterTarget(const GDBHandle* entity, Targetable* targetable,
                                       TargetCategory category)
{
    if (category >= TargetCategory::None)
        return nullptr;
    // An entity that is already listed on some side keeps its first Targetable and category; the
    // new arguments are ignored.
    TargetEntry* const known = FindTarget(entity);
    return known ? known : GetTargets(category).PushBack({ *entity, targetable, category });
}

void TargetMgr::UnregisterTarget(const GDBHandle* entity)
{
    if (TargetEntry* const entry = FindTarget(entity))
        GetTargets(entry->m_category).Remove(entry);
}

TargetEntry* TargetMgr::FindTarget(const GDBHandle* entity)
{
    for (PooledList<TargetEntry>& side : s_targets)
        for (TargetEntry& entry : side)
            if (entry.m_handle.m_id == entity->m_id)
                return &entry;
    return nullptr;
}

float TargetMgr::GetTargetHealth(const GDBHandle* entity)
{
    const TargetEntry* const entry = FindTarget(entity);
    // With -1 for an unknown entity, a test for health <= 0 treats unregistered and dead alike.
    return entry ? entry->m_pTargetable->GetHealth() : -1;
}

bool TargetMgr::GetTargetPosition(const GDBHandle* entity, Vec3* out)
{
    const TargetEntry* const entry = FindTarget(entity);
    if (entry)
        *out = entry->m_pTargetable->GetPosition();
    return entry != nullptr;
}

bool TargetMgr::GetTargetTopPoint(const GDBHandle* entity, Vec3* out)
{
    const TargetEntry* const entry = FindTarget(entity);
    return entry && entry->m_pTargetable->GetTopPoint(out);
}

bool TargetMgr::GetTargetAimPoint(const GDBHandle* entity, Vec3* out)
{
    const TargetEntry* const entry = FindTarget(entity);
    return entry && entry->m_pTargetable->GetAimPoint(out);
}

bool TargetMgr::GetTargetCategory(const GDBHandle* entity, TargetCategory* out)
{
    const TargetEntry* const entry = FindTarget(entity);
    if (entry)
        *out = entry->m_category;
    return entry != nullptr;
}

bool TargetMgr::IsTargetable(const GDBHandle* entity)
{
    const TargetEntry* const entry = FindTarget(entity);
    return entry && entry->m_pTargetable->m_isTargetable;
}

PooledList<TargetEntry>& TargetMgr::GetTargets(TargetCategory category)
{
    // Unchecked index: None would read past the last list, so pass a real side only.
    return s_targets[static_cast<std::size_t>(category)];
}

std::array<TargetCategory, 2> TargetMgr::EnemyCategories(TargetCategory category)
{
    using enum TargetCategory;
    // Rows are indexed by the asking category, so their order must follow the enum.
    constexpr std::array<TargetCategory, 2> Enemies[SideCount] = { { Evil, Wild },
                                                                   { Good, Wild },
                                                                   { Good, Evil } };
    return Enemies[static_cast<std::size_t>(category)];
}

TargetEntry* TargetMgr::FindBestTargetInCone(const TargetConeQuery& query, float* distanceOut)
{
    GDBHandle player;
    PlayerMgr::GetCurrentPlayer(&player);
    TargetEntry* best = nullptr;
    // When angle decides, starting at 0 means a target 90 degrees or more off the direction cannot
    // win.
    float bestCosine = 0;
    float bestDistance = FLT_MAX;
    for (TargetEntry& entry : GetTargets(TargetCategory::Evil))
    {
        const Targetable& target = *entry.m_pTargetable;
        if (entry.m_handle.m_id == player.m_id || !MayBeLockedOn(target, query))
            continue;
        Vec3 aimPoint = target.GetPosition();
        target.GetAimPoint(&aimPoint);
        Vec3 line = aimPoint - query.m_eye;
        // Normalize returns the old length and leaves a unit vector, so the dot product below is a
        // cosine as long as m_direction is a unit vector too.
        const float distance = line.Normalize();
        const float cosine = query.m_direction.Dot(line);
        const bool inCone = distance > target.m_minConeDistance && distance < query.m_maxDistance &&
                            cosine > query.m_minCosine &&
                            !IsTooFarAside(distance, cosine, query.m_maxLateralOffset);
        const bool better = query.m_preferNearest ? distance < bestDistance : cosine > bestCosine;
        // The ray test stands last, so a ray is cast only for a target that would replace the best
        // so far.
        if (!inCone || !better ||
            (query.m_needsLineOfSight && !HasLineOfSight(query.m_eye, aimPoint, query.m_cell, &entry)))
            continue;
        best = &entry;
        bestCosine = cosine;
        bestDistance = distance;
    }
    // Without a winner distanceOut is left untouched.
    if (best && distanceOut)
        *distanceOut = bestDistance;
    return best;
}

// A clear ray means sight. If something is hit, it still counts as sight when the object belongs
// to the given target, since its own body lies around the aim point; with a null target, a hit
// always blocks.
bool TargetMgr::HasLineOfSight(const Vec3& viewer, const Vec3& point, int cell, const TargetEntry* target)
{
    RayQueryResult hit = {};
    if (!PhysIntersect::RayTest(&hit, viewer, point - viewer, cell, PHYS_STATIC | PHYS_DYNAMIC, {},
                                TRIANGLE_NO_SHOTS))
        return true;
    return target && hit.m_pObject && hit.m_pObject->m_owner.m_id == target->m_handle.m_id;
}

PooledList<GDBHandle>& TargetMgr::GetScratchList()
{
    return s_scratch;
}
