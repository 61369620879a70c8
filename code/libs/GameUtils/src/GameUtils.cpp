#include "GameUtils/GameUtils.h"

#include "GameSys/EntityFactory.h"
#include "LevelMgr/LevelMgr.h"

void* FindEntity(const char* name, GDBHandle* handleOut, int* kindOut)
{
    GDBHandle handle;
    if (!GameDB::Find(RESTYPE_ENTITY, name, &handle))
        return nullptr;
    if (handleOut)
        *handleOut = handle;
    return GameDB::GetData(&handle, nullptr, kindOut);
}

void* FindEntityByKey(const NameKey& name)
{
    return FindEntity(name.GetText());
}

std::uint32_t CreateEntity(const NameKey& name)
{
    if (FindEntityByKey(name))
        FATAL("Trying to CreateEntity %s - already exists!", name.GetText());
    GDBHandle entity;
    const NamedData* node = LevelMgr::FindActiveNamedData(name);
    return node && EntityFactory::Create(node, &entity) ? entity.m_id : GDBHandle::NoId;
}
