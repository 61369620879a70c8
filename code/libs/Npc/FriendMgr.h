#pragma once

#include "Base/PooledList.h"

struct GDBHandle;

// In every NPC's record. Empty slots are null or NullFunc.
struct FriendCallbackRecord
{
    void* m_pOwner;
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnThink)(void* owner); // one NPC a frame, in turn
    void (*m_pfnPostAnimUpdate)(void* owner);
    void (*m_pfnLateUpdate)(void* owner);
    void (*m_pfnPostCreate)(void* owner); // once the location's immediate entities are all there
    void (*m_pfnShutdown)(void* owner);
    bool (*m_pfnGetTarget)(void* owner, GDBHandle* out);
};

struct FriendNode
{
    GDBHandle* m_pHandle;
    FriendCallbackRecord* m_pCallbacks;
};

// All NPCs, friend or foe, and their passes of a frame.
class FriendMgr
{
public:
    static void Init();
    static void Shutdown();

    static PooledList<FriendNode>& GetFriends();
    static int CountNPCs();                         // of those who are engaged in a fight
    static bool IsCounted(const GDBHandle* handle); // among them
    static bool IsTargetOfAnyNPC(const GDBHandle* entity);

    static void Update();
    static void PostAnimUpdate();
    static void LateUpdate();
};
