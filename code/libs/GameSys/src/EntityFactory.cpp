/*
 * Maps type names to functions that create entities, and enters finished entities in GameDB.
 * Register has to run for a type before Create can find it; Create takes the type from the node
 * and hands node and handle to the registered function. AddEntity and AddEntityByName do the
 * entering, under the entity's resource name.
 */
#include "GameSys/EntityFactory.h"

namespace
{
struct EntityFactoryEntry
{
    NameKey m_type;
    EntityFactory::CreateFunction m_pfnCreate;
};

EntityFactoryEntry s_types[EntityFactory::MaxTypes];
int s_typeCount;
}

void EntityFactory::Register(const NameKey& type, CreateFunction create)
{
    if (s_typeCount == MaxTypes)
        FATAL("Made %d entities, max allowed is %d", s_typeCount, MaxTypes);
    s_types[s_typeCount++] = { type, create };
}

bool EntityFactory::Create(const NamedData* node, GDBHandle* out)
{
    // A node without an EntityType gets the empty key, which creates nothing.
    const NameKey type = node->GetNameKeyDefault("EntityType", NameKey());
    return type != NameKey() && CreateByType(node, type, out);
}

bool EntityFactory::CreateByType(const NamedData* node, const NameKey& type, GDBHandle* out)
{
    // The first match wins, so registering a type a second time does not change what is created.
    for (int i = 0; i < s_typeCount; ++i)
        if (s_types[i].m_type == type)
            return s_types[i].m_pfnCreate(node, out);
    return false;
}

void EntityFactory::AddEntity(const NamedData* node, void* entity, GDBHandle* handle, int kind,
                              GameDB::TerminateFunction terminate)
{
    if (!node)
        FATAL("Adding bad entity to GameDB");
    AddEntityByName(node->GetNameKeyDefault("Name", NameKey()), kind, terminate, handle, entity);
}

void EntityFactory::AddEntityByName(const NameKey& name, int kind, GameDB::TerminateFunction terminate,
                                    GDBHandle* handle, void* entity)
{
    if (!handle || !entity)
        FATAL("Adding bad entity to GameDB");
    char fullName[GameDB::MaxName];
    GameDB::MakeResourceName(RESTYPE_ENTITY, fullName, sizeof fullName, name.GetText());
    GameDB::Add(handle, RESTYPE_ENTITY, fullName, entity, kind, terminate);
}
