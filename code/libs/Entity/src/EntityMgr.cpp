/*
 * Keeps the list of living entities and calls their callbacks in separate passes: the update, then
 * those after animation and after physics, and one for live edits. Init must run before the first
 * Add, and Term expects every entity to have been deleted. Callbacks may add and delete entities
 * during a pass, which works because ForEachEntity, Add and Delete share s_next. The list holds
 * pointers to handles and callbacks that belong to the entities, so these must stay in place until
 * Delete.
 */
#include "Entity/EntityMgr.h"

#include "Base/CommsMessageData.h"
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/GameGeometry.h"
#include "Nav/NavPath.h"
#include "Player/PlayerMgr.h"
#include "Vfx/VfxEffectHandle.h"
#include "Vfx/VfxMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstring>
#include <optional>

EntitySwitches g_entitySwitches;

namespace
{
PooledList<EntityMgrNode> s_entities;
EntityMgrNode* s_next; // where the running pass goes on: a callback may delete any entity
bool s_initialised;
bool s_inPass;
bool s_effectsFollow;
std::optional<Vec3> s_lastRiderPosition; // none in the first frame of a ride

// Passes must not nest: one begun within a visit would overwrite s_next and clear s_inPass for the
// outer one.
template<class Visit>
void ForEachEntity(Visit visit)
{
    s_inPass = true;
    for (EntityMgrNode* node = s_entities.GetFirst(); node; node = s_next)
    {
        // Taken before the visit, as the entity may delete itself in it.
        s_next = s_entities.GetNext(node);
        visit(*node);
    }
    s_inPass = false;
}

template<class Slot, class... Args>
void Call(const EntityMgrNode& entity, Slot EntityCallbacks::*slot, Args... args)
{
    if (const EntityCallbacks* callbacks = entity.m_pCallbacks; callbacks && callbacks->*slot)
        (callbacks->*slot)(callbacks->m_pOwner, args...);
}

// Keeps the impact of a stunning spell on a hero who rides.
void CarryAlong(const EntityMgrNode& entity, const Vec3& offset)
{
    GameEffect* const effect = EntityRef<GameEffect>(*entity.m_pHandle).Get();
    if (!effect || !effect->m_pDefinition || !effect->m_pEffect)
        return;
    const NameKey& name = effect->m_pDefinition->m_name;
    if (name != "FX_Torpex_E_Impact" && name != "FX_TorpexImpact")
        return;
    VfxMgr::SetEffectTarget(effect->m_pEffect, offset);
    // The offset is how far the rider has come since the last frame, so the impact keeps its place
    // beside him.
    VfxMgr::SetEffectPosition(effect->m_pEffect, effect->m_pEffect->m_worldMatrix.GetTranslation() + offset);
}

const Matrix44* GetRiderMatrix()
{
    return s_effectsFollow ? GetPlayerMatrix(PlayerMgr::GetContext()) : nullptr;
}
}

void EntityMgr::InitDebugSwitches()
{
    EntitySwitches& s = g_entitySwitches = {};
    for (bool* value : { &s.m_pauseUpdates, &s.m_clutter, &s.m_logic, &s.m_spare[0], &s.m_spare[1],
                         &s.m_mainLoop, &s.m_bosses })
        MessageHandlerTable::Register(TweakBool, value);
}

void EntityMgr::Init()
{
    s_entities.Init("EntityMgr:Entities_LST", HEAP_MISSION, 512);
    s_next = nullptr;
    SetEffectsFollowPlayer(false);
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
    EntityMgrNode* const node =
        s_entities.PushBack({ handle, callbacks, handle->m_pEntry ? handle->m_pEntry->m_name : -1 });
    // Without this the pass would end before the new entity. In other cases it stands at the end
    // of the list and is reached anyway, so an entity made during a pass is still visited in it.
    if (s_inPass && !s_next) // made by the last one
        s_next = node;
}

void EntityMgr::Delete(const GDBHandle* handle)
{
    for (EntityMgrNode& node : s_entities)
    {
        if (node.m_pHandle->m_id != handle->m_id)
            continue;
        // The running pass would otherwise go on at a node that has been removed.
        if (s_next == &node)
            s_next = s_entities.GetNext(&node);
        s_entities.Remove(&node);
        CeFrontEndMgr::UnlinkGameObject(GameDB::GetData(handle));
        return;
    }
    // An unknown handle is fatal here, while DeleteByName ignores an unknown name.
    FATAL("Couldn't find GDB handle to delete in entity EntityMgr::Delete\n");
}

void EntityMgr::DeleteByName(const char* name)
{
    for (const EntityMgrNode& entity : s_entities)
    {
        const char* fullName = entity.m_pHandle ? GameDB::GetName(entity.m_pHandle) : nullptr;
        const char* colon = fullName ? strchr(fullName, ':') : nullptr;
        // Only the part after the first colon counts: "Kind:Guard" is found as "Guard". The loop
        // ends with the first match, because terminating an entity can take its node out of the
        // list.
        if (colon && strcmp(colon + 1, name) == 0)
            return GameDB::Terminate(entity.m_pHandle);
    }
}

void EntityMgr::SetEffectsFollowPlayer(bool follow)
{
    s_effectsFollow = follow;
    // A position from an earlier ride would move the effects by the whole way between the two.
    s_lastRiderPosition.reset();
}

void EntityMgr::Update()
{
    // This pauses the update alone; the passes after animation and physics still run.
    if (g_entitySwitches.m_pauseUpdates)
        return;
    NavPlanToken = false;
    ForEachEntity(
        [](const EntityMgrNode& entity)
        {
            if (const Matrix44* rider = GetRiderMatrix(); rider && s_lastRiderPosition)
                CarryAlong(entity, rider->GetTranslation() - *s_lastRiderPosition);
            Call(entity, &EntityCallbacks::m_pfnUpdate);
        });
    // Stored after the pass, so that all entities in it measure from the same old position: from x
    // = 10 to 12, the offset is 2. Stored during the pass, it would leave later ones an offset of
    // 0.
    if (const Matrix44* rider = GetRiderMatrix())
        s_lastRiderPosition = rider->GetTranslation();
}

void EntityMgr::PostAnimUpdate()
{
    ForEachEntity([](const EntityMgrNode& entity) { Call(entity, &EntityCallbacks::m_pfnPostAnimUpdate); });
}

void EntityMgr::PostPhysicsUpdate()
{
    ForEachEntity([](const EntityMgrNode& entity)
                  { Call(entity, &EntityCallbacks::m_pfnPostPhysicsUpdate); });
}

void EntityMgr::LiveEdit(NamedData* node)
{
    // The node goes to every entity that has the callback, whichever data it was made from.
    ForEachEntity([node](const EntityMgrNode& entity)
                  { Call(entity, &EntityCallbacks::m_pfnLiveEdit, node); });
}
