/*
 * Holds the list of registered characters, each a handle with its callback record, and drives them
 * through that record. Add and Remove fill the list; Update, PostAnimUpdate and LateUpdate each
 * run one kind of callback over all nodes, and Update then gives one character a turn to think.
 * Two cursors outlive the calls that set them, so Remove moves them on before a node goes. Init
 * has to come first.
 */
#include "Npc/FriendMgr.h"

#include "GameDB/GameDB.h"
#include "Npc/Grimcloak2.h"
#include "Npc/NpcSwitches.h"

namespace
{
PooledList<FriendNode> s_friends;
FriendNode* s_next;    // where the running pass goes on
FriendNode* s_thinker; // where the search for the next thinker begins; null: at the first

using Pass = void (*FriendCallbackRecord::*)(void* owner);

// The next node is noted before the callback runs, so a callback may remove its own node or the
// next one. All passes share s_next: one started inside a callback would run to the end of the
// list and so end the outer pass too.
void RunPass(Pass pass)
{
    for (FriendNode* node = s_friends.GetFirst(); node; node = s_next)
    {
        s_next = s_friends.GetNext(node);
        if (const auto callback = node->m_pCallbacks->*pass)
            callback(node->m_pCallbacks->m_pOwner);
    }
}

// Those who do not think use up no turn.
void LetOneThink()
{
    constexpr void (*Nothing)(void*) = NullFunc;
    // The count bounds the search, which would otherwise circle for good when nobody thinks.
    for (int left = s_friends.GetCount(); left > 0; --left)
    {
        FriendNode* const node = s_thinker ? s_thinker : s_friends.GetFirst();
        // Moved on before the call, so a thinker who removes himself does not leave the cursor on
        // his node. After the last node it is null, and the next search wraps to the first.
        s_thinker = s_friends.GetNext(node);
        const FriendCallbackRecord& callbacks = *node->m_pCallbacks;
        if (callbacks.m_pfnThink && callbacks.m_pfnThink != Nothing)
            return callbacks.m_pfnThink(callbacks.m_pOwner);
    }
}

FriendNode* Find(const GDBHandle* handle)
{
    for (FriendNode& node : s_friends)
        if (node.m_pHandle->m_id == handle->m_id)
            return &node;
    return nullptr;
}

bool IsEngaged(const FriendNode& node)
{
    const FriendCallbackRecord& callbacks = *node.m_pCallbacks;
    return callbacks.m_pfnCountQuery && callbacks.m_pfnCountQuery(callbacks.m_pOwner, true);
}

bool GetTarget(const FriendNode& node, GDBHandle* out)
{
    const FriendCallbackRecord& callbacks = *node.m_pCallbacks;
    return callbacks.m_pfnGetTarget && callbacks.m_pfnGetTarget(callbacks.m_pOwner, out);
}
}

void FriendMgr::Init()
{
    s_friends.Init("FriendMgr:m_lstFriends", HEAP_MISSION, 64, 32);
    s_next = s_thinker = nullptr;
    g_npcSwitches.m_aiOff = g_npcSwitches.m_firingOff = false;
    g_grimcloakNoCloseDefence = g_grimcloakNoEliteCover = g_grimcloakWideSelector = g_grimcloakBalconyFalls =
        false;
}

void FriendMgr::Shutdown()
{
    RunPass(&FriendCallbackRecord::m_pfnShutdown);
    s_friends.Reset();
    s_thinker = nullptr;
}

void FriendMgr::Add(GDBHandle* handle, FriendCallbackRecord* callbacks)
{
    s_friends.PushBack({ handle, callbacks });
}

void FriendMgr::Remove(const GDBHandle* handle)
{
    FriendNode* const node = Find(handle);
    if (!node)
        return;
    // With nodes A, B and C and a pass inside the callback of A, s_next is B; removing B makes it
    // C, and the pass goes on there.
    for (FriendNode** cursor : { &s_next, &s_thinker })
        if (*cursor == node)
            *cursor = s_friends.GetNext(node);
    s_friends.Remove(node);
}

PooledList<FriendNode>& FriendMgr::GetFriends()
{
    return s_friends;
}

int FriendMgr::GetCount()
{
    return s_friends.GetCount();
}

int FriendMgr::CountNPCs()
{
    int count = 0;
    for (const FriendNode& node : s_friends)
        count += IsEngaged(node);
    return count;
}

bool FriendMgr::IsCounted(const GDBHandle* handle)
{
    const FriendNode* node = Find(handle);
    return node && IsEngaged(*node);
}

bool FriendMgr::GetFirstTarget(GDBHandle* out)
{
    for (const FriendNode& node : s_friends)
        if (GetTarget(node, out))
            return true;
    *out = {};
    return false;
}

bool FriendMgr::IsTargetOfAnyNPC(const GDBHandle* entity)
{
    for (const FriendNode& node : s_friends)
        if (GDBHandle target; GetTarget(node, &target) && target.m_id == entity->m_id)
            return true;
    return false;
}

void FriendMgr::Update()
{
    RunPass(&FriendCallbackRecord::m_pfnUpdate);
    LetOneThink();
}

void FriendMgr::PostAnimUpdate()
{
    RunPass(&FriendCallbackRecord::m_pfnPostAnimUpdate);
}

void FriendMgr::LateUpdate()
{
    RunPass(&FriendCallbackRecord::m_pfnLateUpdate);
}
