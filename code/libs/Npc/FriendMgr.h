#pragma once

#include "Base/PooledList.h"

#include <cstdint>

struct GDBHandle;
struct Matrix44;

// In every NPC's record. Empty slots are null or NullFunc.
struct FriendCallbackRecord
{
    void* m_pOwner;
    const Matrix44* m_pWorldMatrix;
    void (*m_pfnPostCreate)(void* owner); // once the location's immediate entities are all there
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnThink)(void* owner); // one NPC a frame, in turn
    void (*m_pfnPostAnimUpdate)(void* owner);
    void (*m_pfnLateUpdate)(void* owner);
    bool (*m_pfnCountQuery)(void* owner, bool hostileOnly); // whether it is engaged in a fight
    void (*m_pfnShutdown)(void* owner);                     // when it is still listed at the mission's end
    void (*m_pfnSetFlag)(void* owner, std::uint32_t value);
    void (*m_pfnRequest)(void* owner, std::int32_t request);
    bool (*m_pfnGetTarget)(void* owner, GDBHandle* out);
    bool (*m_pfnIsScripted)(void* owner);
};

// Both point into the NPC's record.
struct FriendNode
{
    GDBHandle* m_pHandle;
    FriendCallbackRecord* m_pCallbacks;
};

// The NPCs that fight, friend or foe, and their passes of a frame. A callback may remove any of them. Main
// thread, or the loading thread while a location is loaded.
class FriendMgr
{
public:
    static void Init(); // also puts what missions may switch for all of them back
    static void Shutdown();

    static void Add(GDBHandle* handle, FriendCallbackRecord* callbacks);
    static void Remove(const GDBHandle* handle); // nothing when absent
    static PooledList<FriendNode>& GetFriends();
    static int GetCount();

    static int CountNPCs();                         // of those who are engaged in a fight
    static bool IsCounted(const GDBHandle* handle); // among them
    static bool GetFirstTarget(GDBHandle* out);     // false, and no handle, when none has one
    static bool IsTargetOfAnyNPC(const GDBHandle* entity);

    static void Update();
    static void PostAnimUpdate();
    static void LateUpdate();
};
