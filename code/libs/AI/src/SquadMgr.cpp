/*
 * Keeps the mission's list of squads, a second list that ties member entities to their callbacks,
 * and the handles of the player and the player's squad. Game events reach the squads through
 * CallAll, which walks the squad list and calls one chosen slot. Init has to come before squads or
 * members are added, and Shutdown resets both lists and the two handles.
 */
#include "AI/SquadMgr.h"

#include "Base/CommsMessageData.h"
#include "Player/PlayerMgr.h"

namespace
{
struct RegisteredMember
{
    GDBHandle m_entity;
    SquadMemberCallbacks* m_pCallbacks;
};

PooledList<Squad*> s_squads;
PooledList<RegisteredMember> s_members;
GDBHandle s_player;
GDBHandle s_playerSquad;
bool s_showMemberChecks;

// The slot is a pointer to member, so one loop serves several events. A squad that left the slot
// null is skipped, and the owner pointer goes first, ahead of the event's own arguments.
template<class Slot, class... Arguments>
void CallAll(Slot SquadCallbacks::*slot, Arguments... arguments)
{
    for (const Squad* squad : s_squads)
        if (const Slot function = squad->m_callbacks.*slot)
            function(squad->m_callbacks.m_pOwner, arguments...);
}
}

void SquadMgr::Init()
{
    s_squads.Init("SquadMgr:m_lstSquads", HEAP_MISSION, 32);
    s_members.Init("SquadMemberMgr::m_members", HEAP_MISSION, 32);
    RegisterDebugSwitches();
}

void SquadMgr::Shutdown()
{
    s_squads.Reset();
    s_members.Reset();
    s_player = s_playerSquad = {};
}

void SquadMgr::Update()
{
    CallAll(&SquadCallbacks::m_pfnUpdate);
}

void SquadMgr::OnLevelEntitiesCreated()
{
    CallAll(&SquadCallbacks::m_pfnPostCreate);
    // Fetched after the callbacks have run, so a post-create callback that asks GetPlayer still
    // gets the earlier handle.
    PlayerMgr::GetCurrentPlayer(&s_player);
}

void SquadMgr::Broadcast(NamedData* node)
{
    CallAll(&SquadCallbacks::m_pfnLiveEdit, node);
}

void SquadMgr::SetPlayerSquad(const GDBHandle& squad)
{
    s_playerSquad = squad;
}

Squad* SquadMgr::GetPlayerSquad()
{
    return static_cast<Squad*>(GameDB::GetData(&s_playerSquad));
}

const GDBHandle& SquadMgr::GetPlayer()
{
    return s_player;
}

void SquadMgr::RegisterDebugSwitches()
{
    MessageHandlerTable::Register(TweakBool, &s_showMemberChecks);
}

bool SquadMgr::ShowsMemberChecks()
{
    return s_showMemberChecks;
}

void SquadMgr::Add(Squad* squad)
{
    s_squads.PushBack(squad);
}

void SquadMgr::Remove(const Squad* squad)
{
    for (Squad*& listed : s_squads)
        if (listed == squad)
            s_squads.Remove(&listed);
}

void SquadMemberMgr::Add(const GDBHandle* entity, SquadMemberCallbacks* callbacks)
{
    // Goes in at the front, so if an entity is added twice, Find meets the newer callbacks first.
    s_members.PushFront({ *entity, callbacks });
}

void SquadMemberMgr::Remove(const GDBHandle* entity)
{
    for (RegisteredMember& member : s_members)
        if (member.m_entity.m_id == entity->m_id)
            s_members.Remove(&member);
}

SquadMemberCallbacks* SquadMemberMgr::Find(const GDBHandle* entity)
{
    for (const RegisteredMember& member : s_members)
        if (member.m_entity.m_id == entity->m_id)
            return member.m_pCallbacks;
    return nullptr;
}
