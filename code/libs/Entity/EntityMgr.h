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
    void (*m_pfnDebugDraw)(void* owner); // for the tests' debug pictures: no pass of the game calls it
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

// Live tweaks: the first holds the entities' Update, the others turn debug displays on.
struct EntitySwitches
{
    bool m_pauseUpdates;
    bool m_clutter;
    bool m_logic;
    bool m_spare[2];
    bool m_mainLoop;
    bool m_bosses;
};
extern EntitySwitches g_entitySwitches;

// All entities of the mission, in the order of their creation, and their passes of a frame. Main thread, or
// the loading thread while a location is loaded.
class EntityMgr
{
public:
    static void InitDebugSwitches(); // at start-up
    static void Init();
    static void Term(); // ends the program when an entity is left
    static bool IsInitialised();

    static PooledList<EntityMgrNode>& GetEntities();
    static void Add(GDBHandle* handle, EntityCallbacks* callbacks);
    static void Delete(const GDBHandle* handle);
    static void DeleteByName(const char* name); // without its prefix

    // While the hero rides, the impacts of stunning spells move with him.
    static void SetEffectsFollowPlayer(bool follow);

    // A callback may make and end any entity; those that it makes have their turn in the same pass.
    static void Update();
    static void PostAnimUpdate();
    static void PostPhysicsUpdate();
    static void LiveEdit(NamedData* node);
};
