#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// At random intervals it makes each "Entity" of its node, by that one's "Probability" in percent.
struct EntityTimer
{
    static constexpr int Kind = KIND_TIMER; // the hero's too

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    const NamedData* m_pNode;
    float m_nextTime; // on the game clock, unscaled

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* timer);

    void Fire() const;
};
