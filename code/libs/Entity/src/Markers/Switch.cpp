/*
 * Offers an interaction at a point and counts its uses. An activation goes through the offer to
 * OnActivate, which raises the switch's own count and a persistent variable; Update ends the
 * entity once it is used up.
 */
#include "Entity/Switch.h"

#include "Entity/EntityRecord.h"
#include "InteractionMgr/InteractionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Physics/SpPortalMgr.h"

static void Terminate(void* data)
{
    Switch* const entity = static_cast<Switch*>(data);
    // Must precede the freeing, as the offer and the position it points to lie in the switch.
    InteractionMgr::Unregister(&entity->m_handle);
    FreeEntity(entity);
}

static void Update(void* owner)
{
    // Tested here and not in OnActivate, so that the switch is not ended in the middle of its own
    // activation.
    if (const Switch* const entity = static_cast<Switch*>(owner); entity->IsUsedUp())
        GameDB::Terminate(&entity->m_handle);
}

bool Switch::Create(const NamedData* node, GDBHandle* out)
{
    Switch* const entity = AllocEntity<Switch>("Entity:Switch");
    EntityFactory::AddEntity(node, entity, &entity->m_handle, Kind, Terminate);
    node->GetVector("Position", &entity->m_position);
    entity->m_cell = SpPortalMgr::GetNamedCell(node->GetText("Cell", nullptr), entity->m_position);
    entity->m_useCount = static_cast<std::int32_t>(node->GetFloat("UseCount"));
    entity->m_pVariable = node->GetText("PersistentDataName");
    entity->m_callbacks.m_pfnUpdate = Update;
    entity->m_offer = { .m_type = IT_SWITCH,
                        .m_pOwner = entity,
                        .m_pPosition = &entity->m_position,
                        .m_radius = node->GetFloat("Proximity"),
                        .m_pfnOnActivate = [](void* owner) { static_cast<Switch*>(owner)->OnActivate(); } };
    InteractionMgr::Register(&entity->m_handle, &entity->m_offer);
    return FinishEntity(entity, out);
}

void Switch::OnActivate()
{
    ++m_uses;
    PersistentDataMgr::IncrementVariable(m_pVariable);
}
