#pragma once

#include "Base/Math.h"
#include "Entity/EntityMgr.h"
#include "GameSys/EntityFactory.h"

#include <new>

struct RenderMgrModel;

// What all types of entities do when they come and go. A record has m_callbacks and m_handle.

template<class Entity>
Entity* AllocEntity(const char* tag)
{
    return new (MemMgr::Alloc(16, sizeof(Entity), tag, HEAP_MISSION)) Entity();
}

// The last step of Create, whose result this is.
template<class Entity>
bool FinishEntity(Entity* entity, GDBHandle* out)
{
    entity->m_callbacks.m_pOwner = entity;
    EntityMgr::Add(&entity->m_handle, &entity->m_callbacks);
    if (out)
        *out = entity->m_handle;
    return true;
}

template<class Entity>
void FreeEntity(Entity* entity)
{
    EntityMgr::Delete(&entity->m_handle);
    GameDB::Remove(&entity->m_handle);
    MemMgr::Free(entity, HEAP_MISSION);
}

// The terminate callback of a type whose record owns nothing.
template<class Entity>
void TerminatePlainEntity(void* entity)
{
    FreeEntity(static_cast<Entity*>(entity));
}

// "Rotation" and "Position", each optional.
Matrix44 ReadPlacement(const NamedData& node);

// Of the node's "RenderMesh".
RenderMgrModel* CreateEntityModel(const NamedData& node, const Matrix44& world);
