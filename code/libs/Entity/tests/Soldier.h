#pragma once

#include "Entity/EntityRecord.h"
#include "Npc/Grimcloak2.h"

// The bare record of a soldier or a boss, under a type of its own for level data, whose name this returns: he
// stands, and the test sets his health.
template<class Character, int Kind = Character::Kind>
const char* RegisterBareType(const char* type)
{
    constexpr auto create = [](const NamedData* node, GDBHandle* out)
    {
        Character* const character = AllocEntity<Character>("Entity:BareCharacter");
        EntityFactory::AddEntity(node, character, &character->m_handle, Kind,
                                 TerminatePlainEntity<Character>);
        character->m_worldMatrix = ReadPlacement(*node);
        character->m_health = character->m_maxHealth = 100;
        return FinishEntity(character, out);
    };
    EntityFactory::Register(type, create);
    return type;
}

inline const char* GetBareSoldierType()
{
    return RegisterBareType<Grimcloak2, NPC_GRIMCLOAK2>("BareSoldier");
}
