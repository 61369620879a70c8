#include "Entity/EntityMgr.h"

#include "GameDB/GameDB.h"
#include "Nav/NavPath.h"

#include <cstring>

namespace
{
PooledList<EntityMgrNode> s_entities;
EntityMgrNode* s_next; // where the running pass goes on: a callback may delete any entity
bool s_initialised;

template<class Call>
void RunPass(Call call)
{
    for (EntityMgrNode* node = s_entities.GetFirst(); node; node = s_next)
    {
        s_next = s_entities.GetNext(node);
        if (node->m_pCallbacks)
            call(*node->m_pCallbacks);
    }
}
}

void EntityMgr::Init()
{
    s_entities.Init("EntityMgr:Entities_LST", HEAP_MISSION, 512);
    s_next = nullptr;
    s_initialised = true;
}

void EntityMgr::Term()
{
    if (!s_entities.IsEmpty())
        FATAL("Term called on EntityMgr but entities still in list\n");
    s_entities.Reset();
    s_initialised = false;
}

bool EntityMgr::IsInitialised()
{
    return s_initialised;
}

PooledList<EntityMgrNode>& EntityMgr::GetEntities()
{
    return s_entities;
}

void EntityMgr::Add(GDBHandle* handle, EntityCallbacks* callbacks)
{
    s_entities.PushBack({ handle, callbacks, handle->m_pEntry ? handle->m_pEntry->m_name : -1 });
}

void EntityMgr::Delete(const GDBHandle* handle)
{
    for (EntityMgrNode& node : s_entities)
    {
        if (node.m_pHandle->m_id != handle->m_id)
            continue;
        if (s_next == &node)
            s_next = s_entities.GetNext(&node);
        s_entities.Remove(&node);
        return;
    }
    FATAL("Couldn't find GDB handle to delete in entity EntityMgr::Delete\n");
}

void EntityMgr::Update()
{
    NavPlanToken = false;
    RunPass(
        [](EntityCallbacks& callbacks)
        {
            if (callbacks.m_pfnUpdate)
                callbacks.m_pfnUpdate(callbacks.m_pOwner);
        });
}

void EntityMgr::PostAnimUpdate()
{
    RunPass(
        [](EntityCallbacks& callbacks)
        {
            if (callbacks.m_pfnPostAnimUpdate)
                callbacks.m_pfnPostAnimUpdate(callbacks.m_pOwner);
        });
}

void EntityMgr::PostPhysicsUpdate()
{
    RunPass(
        [](EntityCallbacks& callbacks)
        {
            if (callbacks.m_pfnPostPhysicsUpdate)
                callbacks.m_pfnPostPhysicsUpdate(callbacks.m_pOwner);
        });
}

void EntityMgr::DeleteByName(const char* name)
{
    for (const EntityMgrNode& entity : s_entities)
    {
        const char* fullName = entity.m_pHandle ? GameDB::GetName(entity.m_pHandle) : nullptr;
        const char* colon = fullName ? strchr(fullName, ':') : nullptr;
        if (colon && strcmp(colon + 1, name) == 0)
            return GameDB::Terminate(entity.m_pHandle);
    }
}

void EntityMgr::LiveEdit(NamedData* node)
{
    for (EntityMgrNode& entity : s_entities)
        if (entity.m_pCallbacks->m_pfnLiveEdit)
            entity.m_pCallbacks->m_pfnLiveEdit(entity.m_pCallbacks->m_pOwner, node);
}
