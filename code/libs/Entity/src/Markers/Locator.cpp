/*
 * Marks a named place in the level. Create reads the placement and turns it half round; a live
 * edit of a node with the same name then changes the position only and keeps the rotation.
 */
#include "Entity/Locator.h"

#include "Entity/EntityRecord.h"
#include "GameUtils/GameGeometry.h"
#include "Physics/SpPortalMgr.h"

static void LiveEdit(void* owner, NamedData* node)
{
    Locator* const locator = static_cast<Locator*>(owner);
    // A node of that name without a position changes nothing.
    if (Vec3 position; node->StringEquals("Name", locator->m_name) && node->GetVector("Position", &position))
        locator->m_worldMatrix.SetTranslation(position);
}

bool Locator::Create(const NamedData* node, GDBHandle* out)
{
    Locator* const locator = AllocEntity<Locator>("Entity:Locator");
    locator->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, locator, &locator->m_handle, Kind, TerminatePlainEntity<Locator>);
    locator->m_worldMatrix = TurnHalfRound(ReadPlacement(*node));
    locator->m_callbacks.m_pfnLiveEdit = LiveEdit;
    SpPortalMgr::UpdateObject(&locator->m_handle, locator->m_worldMatrix);
    return FinishEntity(locator, out);
}
