#pragma once

#include "Entity/EntityRecord.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Formats/LevelData.h"

// Makes the node that of a soldier who stands and waits for requests. He is not seen.
inline LevelData::Node& DescribeSoldier(LevelData::Node& node)
{
    return node.Set("GrimcloakType", "Scripted").Set("TargetType", "Good").Set("Health", 100.0f);
}

// The bare record of a character, under a type of its own for level data, whose name this returns: he stands,
// and the test sets his health.
template<class Character>
const char* RegisterBareType(const char* type)
{
    constexpr auto create = [](const NamedData* node, GDBHandle* out)
    {
        Character* const character = AllocEntity<Character>("Entity:BareCharacter");
        EntityFactory::AddEntity(node, character, &character->m_handle, Character::Kind,
                                 TerminatePlainEntity<Character>);
        character->m_worldMatrix = ReadPlacement(*node);
        character->m_health = character->m_maxHealth = 100;
        return FinishEntity(character, out);
    };
    EntityFactory::Register(type, create);
    return type;
}
