/*
 * Creates entities again and again at random intervals. Create winds the timer, Update waits for
 * the due time, winds it anew and fires, and Fire makes a separate draw for each listed entity.
 * The node is kept and read again each time, so it must outlive the timer.
 */
#include "Entity/EntityTimer.h"

#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"

namespace
{
void Wind(EntityTimer* timer)
{
    const float least = timer->m_pNode->GetFloat("MinDelay");
    const float most = timer->m_pNode->GetFloat("MaxDelay");
    // Equal delays need no draw: 5 and 5 at time 100 give 105.
    timer->m_nextTime = g_gameClock.m_totalSeconds + (least == most ? least : RandFloat(least, most));
}

void Update(void* owner)
{
    EntityTimer* const timer = static_cast<EntityTimer*>(owner);
    if (g_gameClock.m_totalSeconds <= timer->m_nextTime)
        return;
    Wind(timer);
    timer->Fire();
}
}

bool EntityTimer::Create(const NamedData* node, GDBHandle* out)
{
    EntityTimer* const timer = AllocEntity<EntityTimer>("Entity:EntityTimer");
    EntityFactory::AddEntity(node, timer, &timer->m_handle, Kind, Terminate);
    timer->m_pNode = node;
    Wind(timer);
    timer->m_callbacks.m_pfnUpdate = Update;
    return FinishEntity(timer, out);
}

void EntityTimer::Terminate(void* timer)
{
    FreeEntity(static_cast<EntityTimer*>(timer));
}

void EntityTimer::Fire() const
{
    const NamedData& node = *m_pNode;
    const int count = CountItems(node, "Entity");
    for (int i = 0; i < count; ++i)
    {
        const float draw = RandFloat(0.0001f, 1); // never 0, so that a probability of 0 means never
        const NamedData* entity =
            LevelMgr::FindActiveNamedData(node.GetText(NameKey::MakeIndexed("Entity", i)));
        // The probability is in percent: 25 lets draws up to 0.25 pass, and 100 every draw. An
        // entry without an active record is skipped.
        if (entity && draw <= node.GetFloat(NameKey::MakeIndexed("Probability", i)) / 100)
            EntityFactory::Create(entity, nullptr);
    }
}
