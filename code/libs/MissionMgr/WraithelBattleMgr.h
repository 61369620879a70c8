#pragma once

#include "GameDB/GameDB.h"

// Of a Wraithel. Its slots may be null.
struct WraithelTargetCallbacks
{
    void* m_pOwner;
    const Matrix44* m_pWorldMatrix;
    float* m_pCountdown; // the seconds that the spell must still hold it
    void (*m_pfnOnSelected)(void* owner, bool selected);
    bool (*m_pfnIsAvailable)(void* owner); // null: never
    void (*m_pfnOnAttack)(void* owner, bool attacking);
};

// Of the one who fights them. Its slots may be null.
struct WraithelBattleCallbacks
{
    void* m_pOwner;
    void (*m_pfnOnSelected)(void* owner, bool selected);
    void (*m_pfnOnAttack)(void* owner, bool attacking);
};

struct WraithelTarget
{
    const GDBHandle* m_pHandle;
    const WraithelTargetCallbacks* m_pCallbacks;
};

// Stands between the hero and the Wraithels: which one his spell holds, and which one is upon him. No
// Wraithel of the game enters itself as a target, so there is never one to be found. Handles and callbacks
// stay with their owners, who take them back before they go. Main thread, or the loading thread while a
// location is loaded.
class WraithelBattleMgr
{
public:
    enum TargetState
    {
        TARGET_HELD = 0,
        TARGET_BEATEN = 1,
        TARGET_LOST = 2,
    };
    using Filter = bool (*)(const WraithelTarget& target); // null lets all pass

    static void Init();
    static void Shutdown();

    // Both may be null.
    static void SetBattleEntity(const GDBHandle* handle, const WraithelBattleCallbacks* callbacks);
    static void AddTarget(const GDBHandle* handle, const WraithelTargetCallbacks* callbacks);
    static void RemoveTarget(const GDBHandle& handle);
    static const WraithelTargetCallbacks* FindTarget(const GDBHandle& handle); // null when absent
    static bool IsTargetAvailable(const WraithelTarget& target);

    // Null without one. The reach is level; a negative one has no end.
    static const GDBHandle* FindNearestTarget(const Vec3& position, float* distanceOut, Filter filter);
    static const GDBHandle* FindTargetInCone(const Vec3& direction, const Vec3& position, float degrees,
                                             float reach, Filter filter);

    static bool SelectTarget(const Vec3& position, const Vec3& direction);
    static TargetState UpdateTarget(); // once a frame, while the spell lasts
    static const GDBHandle& GetSelected();
    static void NotifySelected(bool selected);

    static void SetAttacker(const GDBHandle& handle);
    static const GDBHandle& GetAttacker();
    static void NotifyAttack(bool attacking);
};
