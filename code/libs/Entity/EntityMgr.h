#pragma once

#include "Base/PooledList.h"

#include <cstdint>

struct GDBHandle;
struct NamedData;

// In every entity's record. An empty slot is null or NullFunc.
struct EntityCallbacks
{
    void* m_pOwner;                     // handed to every callback
    void (*m_pfnPostLoad)(void* owner); // once the location's immediate entities are all there
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnDebugDraw)(void* owner);
    void (*m_pfnPostAnimUpdate)(void* owner);
    void (*m_pfnPostPhysicsUpdate)(void* owner);
    void (*m_pfnLiveEdit)(void* owner, NamedData* node);
    void* m_pUnused;
};

// Both point into the entity's record.
struct EntityMgrNode
{
    GDBHandle* m_pHandle;
    EntityCallbacks* m_pCallbacks;
    std::int32_t m_name; // of its database entry
};

// All entities of the mission, in the order of their creation, and their passes of a frame. Main thread, or
// the loading thread while a location is loaded.
class EntityMgr
{
public:
    static void Init();
    static void Term(); // ends the program when an entity is left
    static bool IsInitialised();

    static PooledList<EntityMgrNode>& GetEntities();
    static void Add(GDBHandle* handle, EntityCallbacks* callbacks);
    static void Delete(const GDBHandle* handle);
    static void DeleteByName(const char* name); // without its prefix

    static void Update();
    static void PostAnimUpdate();
    static void PostPhysicsUpdate();
    static void LiveEdit(NamedData* node);
};
