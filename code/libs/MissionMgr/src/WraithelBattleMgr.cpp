/*
 * Keeps the targets of a wraithel battle, chooses the one that the player aims at and passes
 * events on to their owners. The battle and its targets register handles and callbacks, of which
 * only the pointers are kept, so both must outlive their registration. SelectTarget stores a copy
 * of the chosen handle, UpdateTarget then runs down that target's countdown, and the Notify
 * functions tell first the battle and then the target. Because the selected entity and the
 * attacker may vanish in between, each use looks them up again.
 */
#include "MissionMgr/WraithelBattleMgr.h"

#include "GameSys/GameTimer.h"

#include <cfloat>

namespace
{
constexpr float CloseRange = 2.5f; // within which a target counts wherever it is
constexpr float ConeDegrees = 90;
constexpr float ConeReach = 15;

PooledList<WraithelTarget> s_targets;
const GDBHandle* s_pBattleEntity;
const WraithelBattleCallbacks* s_pBattleCallbacks;
GDBHandle s_selected;
GDBHandle s_attacker;

bool Exists(const GDBHandle& entity)
{
    return !entity.IsNone() && GameDB::GetData(&entity);
}

// The battle counts only while its entity is still in the database; a registered pointer alone is
// not enough.
bool HasBattle()
{
    return s_pBattleEntity && s_pBattleCallbacks && Exists(*s_pBattleEntity);
}

// Null when the entity has gone or was not registered as a target, so that callbacks of something
// that no longer exists are not called.
const WraithelTargetCallbacks* FindLiveTarget(const GDBHandle& handle)
{
    return Exists(handle) ? WraithelBattleMgr::FindTarget(handle) : nullptr;
}

Vec3 GetPosition(const WraithelTarget& target)
{
    return target.m_pCallbacks->m_pWorldMatrix->GetTranslation();
}

// Both the callbacks and the single slot may be null, and then nothing is called. The owner goes
// along as the first argument because the slots are plain functions.
template<class Callbacks>
void Tell(const Callbacks* callbacks, void (*Callbacks::*slot)(void*, bool), bool value)
{
    if (callbacks && callbacks->*slot)
        (callbacks->*slot)(callbacks->m_pOwner, value);
}
}

void WraithelBattleMgr::Init()
{
    s_targets.Init("WraithelBattleMgr:m_lstTargets", HEAP_MISSION, 64, 32);
    SetBattleEntity(nullptr, nullptr);
    s_selected = s_attacker = {};
}

void WraithelBattleMgr::Shutdown()
{
    s_targets.Reset();
    SetBattleEntity(nullptr, nullptr);
}

void WraithelBattleMgr::SetBattleEntity(const GDBHandle* handle, const WraithelBattleCallbacks* callbacks)
{
    s_pBattleEntity = handle;
    s_pBattleCallbacks = callbacks;
}

// Duplicates are not looked for: a handle that is added twice needs two calls of RemoveTarget,
// which takes out one entry at a time.
void WraithelBattleMgr::AddTarget(const GDBHandle* handle, const WraithelTargetCallbacks* callbacks)
{
    s_targets.PushBack({ handle, callbacks });
}

void WraithelBattleMgr::RemoveTarget(const GDBHandle& handle)
{
    // The loop is left as soon as an entry is removed, so it does not step on from an element that
    // is no longer in the list.
    for (WraithelTarget& target : s_targets)
        if (target.m_pHandle->m_id == handle.m_id)
            return s_targets.Remove(&target);
}

const WraithelTargetCallbacks* WraithelBattleMgr::FindTarget(const GDBHandle& handle)
{
    for (const WraithelTarget& target : s_targets)
        if (target.m_pHandle->m_id == handle.m_id)
            return target.m_pCallbacks;
    return nullptr;
}

// A target without this callback is not available.
bool WraithelBattleMgr::IsTargetAvailable(const WraithelTarget& target)
{
    const WraithelTargetCallbacks& callbacks = *target.m_pCallbacks;
    return callbacks.m_pfnIsAvailable && callbacks.m_pfnIsAvailable(callbacks.m_pOwner);
}

// With no suitable target the result is null and the distance stays FLT_MAX, which SelectTarget
// relies on. The filter is asked only about targets nearer than the best so far, and of two at the
// same distance the earlier one wins.
const GDBHandle* WraithelBattleMgr::FindNearestTarget(const Vec3& position, float* distanceOut, Filter filter)
{
    const GDBHandle* nearest = nullptr;
    *distanceOut = FLT_MAX;
    for (const WraithelTarget& target : s_targets)
    {
        const float distance = Distance(GetPosition(target), position);
        if (distance < *distanceOut && (!filter || filter(target)))
        {
            nearest = target.m_pHandle;
            *distanceOut = distance;
        }
    }
    return nearest;
}

// Picks the target closest to the direction, not the nearest one. A negative reach means no limit,
// and a null filter lets every target through.
const GDBHandle* WraithelBattleMgr::FindTargetInCone(const Vec3& direction, const Vec3& position,
                                                     float degrees, float reach, Filter filter)
{
    // The half angle itself is the least cosine, and the battles are tuned to that: 90 degrees give 38 a
    // side.
    const float leastCosine = degrees * DegreesToRadians / 2;
    const Vec3 forward = direction.Normalized();
    const GDBHandle* best = nullptr;
    float bestCosine = -1;
    for (const WraithelTarget& target : s_targets)
    {
        const Vec3 offset = Flattened(GetPosition(target) - position);
        if ((filter && !filter(target)) || (reach >= 0 && offset.Length() > reach))
            continue;
        // For 90 degrees the least cosine is about 0.785: a target 30 degrees off has 0.866 and
        // passes, while one 45 degrees off has 0.707 and does not.
        if (const float cosine = offset.Normalized().Dot(forward);
            cosine >= leastCosine && cosine > bestCosine)
        {
            best = target.m_pHandle;
            bestCosine = cosine;
        }
    }
    return best;
}

bool WraithelBattleMgr::SelectTarget(const Vec3& position, const Vec3& direction)
{
    if (!HasBattle())
        return false;
    float distance;
    const GDBHandle* target = FindNearestTarget(position, &distance, IsTargetAvailable);
    // An available target within 2.5 is taken even behind the player. Otherwise the nearest one is
    // dropped for whatever the cone finds, also when there was none, as FLT_MAX is greater than
    // the range.
    if (distance > CloseRange)
        target = FindTargetInCone(direction, position, ConeDegrees, ConeReach, IsTargetAvailable);
    if (!target)
        return false;
    // Must be stored before NotifySelected, which reads it. To tell the old target that it is no
    // longer selected, call NotifySelected(false) before selecting anew.
    s_selected = *target;
    NotifySelected(true);
    return true;
}

// Each call takes one step's time off the countdown, which belongs to the target, so call it once
// a step. A countdown of 1 with steps of 0.25 is beaten at the fourth call. A lost target's
// countdown is left as it is.
WraithelBattleMgr::TargetState WraithelBattleMgr::UpdateTarget()
{
    const WraithelTargetCallbacks* target = FindLiveTarget(s_selected);
    if (!target || !HasBattle())
        return TARGET_LOST;
    *target->m_pCountdown -= g_gameClock.m_stepSeconds;
    return *target->m_pCountdown <= 0 ? TARGET_BEATEN : TARGET_HELD;
}

const GDBHandle& WraithelBattleMgr::GetSelected()
{
    return s_selected;
}

void WraithelBattleMgr::NotifySelected(bool selected)
{
    if (!HasBattle())
        return;
    Tell(s_pBattleCallbacks, &WraithelBattleCallbacks::m_pfnOnSelected, selected);
    // Looked up after the battle's own callback has run, so a target that the callback removes is
    // not told any more.
    Tell(FindLiveTarget(s_selected), &WraithelTargetCallbacks::m_pfnOnSelected, selected);
}

// Any handle may be stored, but NotifyAttack reaches it only if it is a registered target.
void WraithelBattleMgr::SetAttacker(const GDBHandle& handle)
{
    s_attacker = handle;
}

const GDBHandle& WraithelBattleMgr::GetAttacker()
{
    return s_attacker;
}

void WraithelBattleMgr::NotifyAttack(bool attacking)
{
    if (!HasBattle())
        return;
    Tell(s_pBattleCallbacks, &WraithelBattleCallbacks::m_pfnOnAttack, attacking);
    Tell(FindLiveTarget(s_attacker), &WraithelTargetCallbacks::m_pfnOnAttack, attacking);
}
