#pragma once

#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

// Makes entities by the name of their type. All types are registered before anything else runs; entities are
// made on the main thread, or on the loading thread while a location is loaded, never on both at once.
class EntityFactory
{
public:
    static constexpr int MaxTypes = 1024;

    // Makes an entity's record in the mission heap, fills it from its creation data, which registers it with
    // AddEntity and EntityMgr, and copies its handle into `out` unless that is null. False on failure.
    using CreateFunction = bool (*)(const NamedData* node, GDBHandle* out);

    // Of two types with one name, the first counts.
    static void Register(const NameKey& type, CreateFunction create);

    // The type is the node's "EntityType". False, and nothing else, for a type that nobody registered.
    static bool Create(const NamedData* node, GDBHandle* out);
    static bool CreateByType(const NamedData* node, const NameKey& type, GDBHandle* out);

    // For the types themselves: enters a record in the database under its node's "Name". The kind is the
    // number of the entity's type, `terminate` the function that deletes the entity.
    static void AddEntity(const NamedData* node, void* entity, GDBHandle* handle, int kind,
                          GameDB::TerminateFunction terminate);
    static void AddEntityByName(const NameKey& name, int kind, GameDB::TerminateFunction terminate,
                                GDBHandle* handle, void* entity);
};
