#pragma once

#include "Base/Math.h"
#include "Entity/EntityMgr.h"
#include "GameSys/EntityFactory.h"

#include <memory>
#include <new>
#include <span>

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

// New elements in the mission heap; no memory for none.
template<class T>
std::span<T> AllocArray(int count, const char* tag)
{
    if (count == 0)
        return {};
    T* const elements = static_cast<T*>(MemMgr::AllocChecked(count * sizeof(T), tag, HEAP_MISSION));
    std::uninitialized_value_construct_n(elements, count);
    return { elements, static_cast<std::size_t>(count) };
}

template<class T>
void FreeArray(std::span<T>* array)
{
    if (!array->empty())
        MemMgr::Free(array->data(), HEAP_MISSION);
    *array = {};
}
// The "Reference" items of that creation data; none without it. For FreeArray.
std::span<NameKey> ReadReferences(const char* list);

// "Rotation" and "Position", each optional.
Matrix44 ReadPlacement(const NamedData& node);
// With the optional "Scale" too, which `scale` gets.
Matrix44 ReadScaledPlacement(const NamedData& node, Vec3* scale);
void ScaleAxes(Matrix44* matrix, const Vec3& scale);
Matrix44 WithoutScale(Matrix44 matrix);

// Of the node's "RenderMesh", or of that mesh. Without a name, the model shows nothing.
RenderMgrModel* CreateEntityModel(const NamedData& node, const Matrix44& world);
RenderMgrModel* CreateEntityModel(const char* mesh, const Matrix44& world);
// By the node's "Cell".
int ReadCell(const NamedData& node, const Matrix44& world);
void EnterModel(const RenderMgrModel& model, int cell);
