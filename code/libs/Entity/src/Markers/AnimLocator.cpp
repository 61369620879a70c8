/*
 * Keeps a list of the animation locators that exist and gives access to it through GetLocators.
 * AnimLocatorMgr::Init has to run before the first Create, which adds the new locator; Terminate
 * takes it out again before the memory is freed, so that the list keeps no dead pointer.
 */
#include "Entity/AnimLocator.h"

#include "Entity/AnimLocatorMgr.h"
#include "Entity/EntityRecord.h"
#include "GameUtils/GameGeometry.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

static PooledList<AnimLocator*> s_lstLocators;

void AnimLocatorMgr::Init()
{
    s_lstLocators.Init("AnimLocatorMgr:m_locatorList", HEAP_MAIN, 64);
}

void AnimLocatorMgr::Term()
{
    s_lstLocators.Reset();
}

PooledList<AnimLocator*>& AnimLocatorMgr::GetLocators()
{
    return s_lstLocators;
}

void AnimLocatorMgr::Remove(const AnimLocator* locator)
{
    // Returns straight after the removal, because the loop must not go on over a list that has
    // just changed. A locator that is not listed is ignored.
    for (AnimLocator*& listed : s_lstLocators)
        if (listed == locator)
            return s_lstLocators.Remove(&listed);
}

static void Terminate(void* owner)
{
    AnimLocator* const locator = static_cast<AnimLocator*>(owner);
    AnimLocatorMgr::Remove(locator);
    CeFrontEndMgr::UnlinkGameObject(locator); // as EntityMgr does for the entities of its list
    GameDB::Remove(&locator->m_handle);
    MemMgr::Free(locator, HEAP_MISSION);
}

bool AnimLocator::Create(const NamedData* node, GDBHandle* out)
{
    AnimLocator* const locator = AllocEntity<AnimLocator>("Entity:AnimLocator");
    EntityFactory::AddEntity(node, locator, &locator->m_handle, Kind, Terminate);
    locator->m_worldMatrix = ReadPlacement(*node);
    s_lstLocators.PushBack(locator);
    if (out)
        *out = locator->m_handle;
    return true;
}

void AnimLocator::SetTransform(const Matrix44& matrix, std::int32_t trackValue)
{
    m_trackValue = trackValue;
    // Turned half round here, whereas Create keeps the placement as it is read.
    m_worldMatrix = TurnHalfRound(matrix);
}
