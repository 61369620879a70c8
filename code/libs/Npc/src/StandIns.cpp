// Bodies for what others call already, until the NPCs are here.
#include "GameDB/GameDB.h"
#include "Npc/BramholdBikeNPC.h"
#include "Npc/FriendMgr.h"
#include "Npc/Grimcloak2.h"
#include "Npc/NpcAiEvents.h"
#include "ceFrontEnd/GameEventManager.h"

static PooledList<FriendNode> s_friends;

void FriendMgr::Init()
{
    s_friends.Init("FriendMgr:m_lstFriends", HEAP_MISSION, 64, 32);
}
void FriendMgr::Shutdown()
{
    s_friends.Reset();
}
PooledList<FriendNode>& FriendMgr::GetFriends()
{
    return s_friends;
}
int FriendMgr::CountNPCs()
{
    return 0;
}
bool FriendMgr::IsCounted(const GDBHandle*)
{
    return false;
}
void FriendMgr::Update() {}
void FriendMgr::PostAnimUpdate() {}
void FriendMgr::LateUpdate() {}

void NpcAiEvents::Declare()
{
    for (const char* name :
         { "NPCEnableAIUpdate", "NPCDisableAIUpdate", "NPCEnableAIFiring", "NPCDisableAIFiring" })
        GameEventManager::Declare(name);
}
void NpcAiEvents::Register() {}

void NPC::SetVisible(bool) {}
void BramholdBikeNPC::SetTransformFromTrack(const Matrix44&, AnimPoseOverride*) {}
void Grimcloak2::SetTransformFromTrack(bool, const Matrix44&, AnimPoseOverride*) {}
void Grimcloak2::RequestKill(Grimcloak2*) {}

bool FriendMgr::IsTargetOfAnyNPC(const GDBHandle* entity)
{
    for (const FriendNode& npc : GetFriends())
    {
        const FriendCallbackRecord& callbacks = *npc.m_pCallbacks;
        GDBHandle target;
        if (callbacks.m_pfnGetTarget && callbacks.m_pfnGetTarget(callbacks.m_pOwner, &target) &&
            target.m_id == entity->m_id)
            return true;
    }
    return false;
}
