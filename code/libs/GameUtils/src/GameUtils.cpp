/*
 * Finds, creates and removes entities by name, and steers game effects through their handles. Two
 * sorts of name are in use: the Find functions take the name of the entity itself, while
 * KillEntity and SetNavJoinState take the name of its creation node, whose "Name" text leads to
 * the entity. Lists hold names of creation nodes and are worked through one by one. Creation goes
 * through EntityFactory, removal through GameDB.
 */
#include "GameUtils/GameUtils.h"

#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/EntityFactory.h"
#include "LevelMgr/LevelMgr.h"
#include "Nav/NavJoin.h"
#include "Npc/Grimcloak2.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

namespace
{
// An entity goes by the "Name" of its creation data.
GDBHandle FindEntityOfCreationData(const NameKey& name)
{
    GDBHandle entity;
    if (const NamedData* node = LevelMgr::FindActiveNamedData(name))
        FindEntityHandle(&entity, node->GetText("Name"));
    return entity;
}

template<class Visit>
void ForEachEntityOfList(const NameKey& name, Visit visit)
{
    const NamedData* list = LevelMgr::FindActiveNamedData(name);
    // A missing node or one of another type counts as an empty list, so nothing is visited.
    const int count = list && list->StringEquals("Type", "CreationList") ? CountItems(*list, "Entity") : 0;
    for (int i = 0; i < count; ++i)
        visit(list->GetStringOrNull(NameKey::MakeIndexed("Entity", i)));
}
}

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

bool FindEntityHandle(GDBHandle* out, const char* name)
{
    return GameDB::Find(RESTYPE_ENTITY, name, out);
}

void* GetEntityData(const GDBHandle& handle)
{
    return GameDB::GetData(&handle);
}

std::uint32_t CreateEntity(const NameKey& name)
{
    // An existing entity is fatal here; where one may exist, CreateEntityIfAbsent is the call to
    // use.
    if (FindEntityByKey(name))
        FATAL("Trying to CreateEntity %s - already exists!", name.GetText());
    GDBHandle entity;
    const NamedData* node = LevelMgr::FindActiveNamedData(name);
    // NoId stands for both a missing node and a failed creation.
    return node && EntityFactory::Create(node, &entity) ? entity.m_id : GDBHandle::NoId;
}

bool CreateEntityIfAbsent(const NameKey& name)
{
    return FindEntityByKey(name) || CreateEntity(name) != GDBHandle::NoId;
}

bool CreateEntityFromNode(const NamedData* node, const Matrix44& transform, GDBHandle* out)
{
    GDBHandle entity;
    // A successful creation is not enough: the handle must also lead to data.
    if (!node || !EntityFactory::Create(node, &entity) || !GetEntityData(entity))
        return false;
    // Only a GameEffect takes the transform. For another kind it goes unused, and the call still
    // returns true.
    if (GameEffect* effect = EntityRef<GameEffect>(entity).Get())
    {
        effect->SetMatrix(transform);
        effect->ApplyScale();
    }
    if (out)
        *out = entity;
    return true;
}

void KillEntity(bool letExit, const NameKey& name)
{
    const GDBHandle entity = FindEntityOfCreationData(name);
    // A soldier allowed to exit only gets a request and still exists on return; everything else is
    // removed at once.
    if (Grimcloak2* soldier = letExit ? EntityRef<Grimcloak2>(entity).Get() : nullptr)
    {
        CeFrontEndMgr::UnlinkGameObject(soldier);
        soldier->SetType(GC2_TYPE_SCRIPTED); // no other heeds a request
        soldier->RequestKill();
    }
    else
        KillEntityByHandle(entity);
}

void KillEntityByHandle(const GDBHandle& handle)
{
    // Unlinking needs the entity's data, so it has to come before Terminate.
    if (const void* entity = GetEntityData(handle))
        CeFrontEndMgr::UnlinkGameObject(entity);
    GameDB::Terminate(&handle);
}

void CreateEntityList(const NameKey& list)
{
    // Entities that exist are passed over, so a repeated list doesn't run into the fatal error of
    // CreateEntity.
    ForEachEntityOfList(list, CreateEntityIfAbsent);
}

void KillEntityList(bool letExit, const NameKey& list)
{
    ForEachEntityOfList(list, [letExit](const NameKey& name) { KillEntity(letExit, name); });
}

bool GetCreationTransform(const NameKey& name, Vec3* position, Quat* rotation)
{
    const NamedData* node = LevelMgr::FindActiveNamedData(name);
    if (!node)
        return false;
    // A missing rotation becomes the identity and is no failure, while a missing position makes
    // the call return false. The rotation pointer may be null, the position pointer may not.
    // Without a node neither output is written.
    if (rotation && !node->GetQuaternion("Rotation", rotation))
        *rotation = QuatIdentity;
    *position = {};
    return node->GetVector("Position", position);
}

bool SetNavJoinState(bool open, const NameKey& name)
{
    NavJoin* const join = EntityRef<NavJoin>(FindEntityOfCreationData(name)).Get();
    if (join)
        join->m_enabled = open;
    // Tells whether a join was found, not whether its state changed.
    return join != nullptr;
}

bool IsGameEffectPlaying(const GDBHandle& handle)
{
    const GameEffect* effect = EntityRef<GameEffect>(handle).Get();
    return effect && effect->IsRunning();
}

void StopGameEffect(const GDBHandle& handle)
{
    if (GameEffect* effect = EntityRef<GameEffect>(handle).Get())
        effect->Stop(true);
}

void SetGameEffectTransform(const GDBHandle& handle, const Matrix44& transform)
{
    if (GameEffect* effect = EntityRef<GameEffect>(handle).Get())
        effect->SetTransform(transform);
}

NameKey GetFlitstrideEffectName(FlitstrideEffectKind kind)
{
    const NamedData* node =
        LevelMgr::FindActiveNamedData(kind == FlitstrideEffectKind::Sentrels ? "Flitstride_Take_Off_Sentrels"
                                                                             : "Flitstride_Take_Off_Flying");
    // Without the node the caller gets an empty key.
    return node ? node->GetStringOrNull("FlitstrideEffect") : NameKey();
}

GDBHandle StartEffect(const NameKey& name, const Matrix44& place)
{
    GDBHandle handle;
    // The result can be ignored: the handle is written only on success, so after a failure it is
    // returned unset.
    CreateEntityFromNode(LevelMgr::FindActiveNamedData(name), place, &handle);
    if (GameEffect* const effect = EntityRef<GameEffect>(handle).Get())
        effect->PlayOnce();
    return handle;
}

GDBHandle StartFlitstrideEffect(const NameKey& record, const Matrix44& place)
{
    const NamedData* const node = LevelMgr::FindActiveNamedData(record);
    // Takes two lookups: the record gives the effect's name, and StartEffect looks for the node of
    // that name.
    return node ? StartEffect(node->GetText("FlitstrideEffect"), place) : GDBHandle();
}
