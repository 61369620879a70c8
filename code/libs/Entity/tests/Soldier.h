#pragma once

#include "Entity/EntityRecord.h"
#include "Npc/Grimcloak2.h"

// The bare record of a soldier, under a type of its own for level data: he stands, and the test sets his
// health.
inline const char* GetBareSoldierType()
{
    constexpr auto create = [](const NamedData* node, GDBHandle* out)
    {
        Grimcloak2* const soldier = AllocEntity<Grimcloak2>("Entity:BareSoldier");
        EntityFactory::AddEntity(node, soldier, &soldier->m_handle, Grimcloak2::Kind,
                                 TerminatePlainEntity<Grimcloak2>);
        soldier->m_worldMatrix = ReadPlacement(*node);
        soldier->m_health = soldier->m_maxHealth = 100;
        return FinishEntity(soldier, out);
    };
    EntityFactory::Register("BareSoldier", create);
    return "BareSoldier";
}
