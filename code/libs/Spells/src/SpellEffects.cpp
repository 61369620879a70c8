/*
 * Maps the names of spell effects to their nodes of level data and plays them as GameEffect
 * instances. Define fills the list between Init and Shutdown, Start looks a name up there and
 * hands back a handle, and Terminate or the lifetime set by PlayOnce brings the effect to its end.
 * ForgetAll empties the list without touching effects that are playing.
 */
#include "SpellEffects.h"

#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedData.h"

#include <utility>

namespace
{
// An impact ends itself, unless its particles are not loaded or its data says that it never does.
constexpr float LongestImpact = 15;

struct Definition
{
    NameKey m_name;
    // Points at the caller's node and is no copy, so ForgetAll has to come before that node goes
    // away.
    const NamedData* m_pNode;
};

PooledList<Definition> s_definitions;

Definition* FindDefinition(const NameKey& name)
{
    if (!name.IsNone())
        for (Definition& definition : s_definitions)
            if (definition.m_name == name)
                return &definition;
    return nullptr;
}
}

Matrix44 MakeFacing(const Vec3& position, const Vec3& forward)
{
    return MakeFrame(forward, position);
}

void SpellEffects::Init()
{
    s_definitions.Init("SpellsMgr:m_lstEffects", HEAP_LOCATION, 64);
}

void SpellEffects::Shutdown()
{
    s_definitions.Reset();
}

void SpellEffects::ForgetAll()
{
    s_definitions.RemoveAll();
}

void SpellEffects::Define(const NamedData* node)
{
    const NameKey name = node->GetText("Name");
    Definition* const known = FindDefinition(name);
    *(known ? known : s_definitions.AddBack()) = { name, node };
}

GDBHandle SpellEffects::Start(const NameKey& name, const Matrix44& place)
{
    const Definition* const definition = FindDefinition(name);
    return definition ? GameEffect::Play(definition->m_pNode, place) : GDBHandle();
}

void SpellEffects::Terminate(GDBHandle* handle)
{
    const GDBHandle effect = std::exchange(*handle, {});
    GameDB::Terminate(&effect);
}

void SpellEffects::PlayOnce(const NameKey& name, const Matrix44& place)
{
    // The countdown is also what TerminateEnding looks for when it ends effects early.
    if (GameEffect* const effect = EntityRef<GameEffect>(Start(name, place)).Get())
        effect->m_secondsLeft = LongestImpact;
}

void SpellEffects::TerminateEnding()
{
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (entry.m_subtype == GameEffect::Kind)
            if (GameEffect* const effect = static_cast<GameEffect*>(entry.m_pData);
                effect->m_secondsLeft > 0 && effect->m_pDefinition->Has(GAME_EFFECT_BY_SPELL))
                effect->Term();
}
