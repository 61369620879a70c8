#include "SpellEffects.h"

#include "Audio/AudioManager.h"
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedData.h"
#include "GameUtils/GameUtils.h"

#include <utility>

namespace
{
// An impact ends itself, unless its particles are not loaded or its data says that it never does.
constexpr float LongestImpact = 15;

struct Definition
{
    NameKey m_name;
    const NamedData* m_pNode;
};

struct Lingering
{
    GDBHandle m_effect;
    float m_secondsLeft;
};

PooledList<Definition> s_definitions;
PooledList<Lingering> s_lingering;

Definition* FindDefinition(const NameKey& name)
{
    if (!name.IsNone())
        for (Definition& definition : s_definitions)
            if (definition.m_name == name)
                return &definition;
    return nullptr;
}

void Linger(const GDBHandle& effect, float seconds)
{
    if (!effect.IsNone())
        s_lingering.PushBack({ effect, seconds });
}
}

Matrix44 MakeFacing(const Vec3& position, const Vec3& forward)
{
    return MakeFrame(forward, position);
}

void SpellEffects::Init()
{
    s_definitions.Init("SpellsMgr:m_lstEffects", HEAP_LOCATION, 64);
    s_lingering.Init("SpellsMgr:m_lstLingeringEffects", HEAP_LOCATION, 64);
}

void SpellEffects::Shutdown()
{
    s_definitions.Reset();
    s_lingering.Reset();
}

void SpellEffects::Update(float seconds)
{
    for (Lingering& lingering : s_lingering)
    {
        lingering.m_secondsLeft -= seconds;
        if (lingering.m_secondsLeft <= 0)
            Terminate(&lingering.m_effect);
        if (!EntityRef<GameEffect>(lingering.m_effect).Get())
            s_lingering.Remove(&lingering);
    }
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
    GDBHandle handle;
    if (const Definition* const definition = FindDefinition(name))
        CreateEntityFromNode(definition->m_pNode, place, &handle);
    if (GameEffect* const effect = EntityRef<GameEffect>(handle).Get())
    {
        Place(handle, place);
        // Its sound begins now, and would follow it only from its first update on.
        AudioManager::SetPosition({ 0, 0, 1 }, place.GetTranslation(), handle.m_id);
        if (!effect->m_playing)
            effect->Start();
    }
    return handle;
}

void SpellEffects::Place(const GDBHandle& handle, const Matrix44& place)
{
    if (GameEffect* const effect = EntityRef<GameEffect>(handle).Get())
    {
        effect->SetTransform(place);
        effect->ApplyScale();
    }
}

void SpellEffects::Stop(GDBHandle* handle)
{
    if (GameEffect* const effect = EntityRef<GameEffect>(std::exchange(*handle, {})).Get())
    {
        effect->Stop(true);
        Linger(effect->m_handle, FadeTime);
    }
}

void SpellEffects::Terminate(GDBHandle* handle)
{
    const GDBHandle effect = std::exchange(*handle, {});
    GameDB::Terminate(&effect);
}

void SpellEffects::PlayOnce(const NameKey& name, const Matrix44& place)
{
    Linger(Start(name, place), LongestImpact);
}

void SpellEffects::TerminateLingering()
{
    for (Lingering& lingering : s_lingering)
        Terminate(&lingering.m_effect);
    s_lingering.RemoveAll();
}
