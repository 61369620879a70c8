/*
 * Plays effects where two things collide. LoadTable has the map parse the location's material
 * table; SpawnImpact asks the map for the pair's definition, plays it in a free record of a fixed
 * pool and registers an entity for it. An impact ends through Release, called by ReleaseEffects
 * once its effect no longer plays, or when its entity is ended. The effect itself is reached only
 * through the callbacks given to Init.
 */
#include "Vfx/CollisionImpactMgr.h"

#include "GameSys/EntityFactory.h"
#include "Vfx/src/CollisionImpactMap.h"

#include <new>

namespace
{
struct CollisionImpactEffect
{
    GDBHandle m_handle;
    void* m_pEffect; // its own part of s_effects, for good
};

CollisionImpactEffectType s_effectType;
CollisionImpactMap* s_map;
std::byte* s_effects;
PooledList<CollisionImpactEffect> s_impacts; // those that play; never grows

// Also when the location's entities are ended.
void Release(void* data)
{
    CollisionImpactEffect* const impact = static_cast<CollisionImpactEffect*>(data);
    s_effectType.m_pfnEnd(impact->m_pEffect);
    GameDB::Remove(&impact->m_handle);
    // Last, because it gives the record back and the steps above still read it.
    s_impacts.Remove(impact);
}

// Empty when there is none.
std::string_view FindTable(PooledList<NamedData*>& levelData)
{
    constexpr std::string_view ExportFolder = "$(project)/export/";
    for (const NamedData* node : levelData)
    {
        const char* path = node->GetStringText("CollisionImpactTable");
        if (!path || !node->StringEquals("Type", "CollisionImpactTable"))
            continue;
        // "$(project)/export/impacts.csv" is sought as "impacts.csv"; a path without the prefix is
        // sought as it stands.
        if (std::string_view(path).starts_with(ExportFolder))
            path += ExportFolder.size();
        if (GDBHandle file; GameDB::Find(RESTYPE_FILE, path, &file))
            return { static_cast<const char*>(GameDB::GetData(&file)),
                     GameDB::GetDataMgr().GetChunkSize(GameDB::GetName(&file)) };
    }
    return {};
}
}

void CollisionImpactMgr::Init(const CollisionImpactEffectType& effectType)
{
    s_effectType = effectType;
    s_map = new (MemMgr::Alloc(16, sizeof(CollisionImpactMap), "CollisionImpactMgr:ImpactMap", HEAP_MAIN))
        CollisionImpactMap;
    s_map->Init(effectType);

    constexpr char Tag[] = "CollisionImpactMgr:EffectPool";
    s_effects =
        static_cast<std::byte*>(MemMgr::Alloc(16, MaxImpacts * effectType.m_effectSize, Tag, HEAP_MAIN));
    s_impacts.Init("CollisionImpactMgr:Impacts", HEAP_MAIN, MaxImpacts);
    // Each record gets its stretch of s_effects once, the one with i = 2 for instance at twice the
    // effect size. RemoveAll then frees the records, and SpawnImpact relies on m_pEffect still
    // being there when AddFront hands one out.
    for (int i = 0; i < MaxImpacts; ++i)
        s_impacts.PushBack({ {}, s_effects + i * effectType.m_effectSize });
    s_impacts.RemoveAll();
}

void CollisionImpactMgr::Term()
{
    s_impacts.Reset();
    MemMgr::Free(s_effects, HEAP_MAIN);
    s_map->Term();
    MemMgr::Free(s_map, HEAP_MAIN);
}

void CollisionImpactMgr::LoadTable(PooledList<NamedData*>& levelData, NamedData* (*find)(const NameKey& name))
{
    s_map->Parse(FindTable(levelData),
                 [&](const char* name) -> const NamedData*
                 {
                     // The first node with that name decides, even when find has nothing for its
                     // effect.
                     for (const NamedData* node : levelData)
                         if (node->StringEquals("Type", "CollisionImpactData") &&
                             node->StringEquals("Name", name))
                             return find(node->GetStringOrNull("EffectPlayed"));
                     return nullptr;
                 });
}

bool CollisionImpactMgr::SpawnImpact(const CollisionImpactRequest& request, GDBHandle* out)
{
    const void* const definition = s_map->FindEffect(request.m_pMaterialA, request.m_pMaterialB);
    // The limit is checked before AddFront, since a 129th record would have no effect memory.
    if (!definition || s_impacts.GetCount() == MaxImpacts)
        return false;
    CollisionImpactEffect* const impact = s_impacts.AddFront();
    s_effectType.m_pfnPlay(impact->m_pEffect, definition, request.m_placement);
    EntityFactory::AddEntityByName("CollisionEffect", Kind, Release, &impact->m_handle, impact);
    if (out)
        *out = impact->m_handle;
    return true;
}

void CollisionImpactMgr::ReleaseEffects()
{
    for (CollisionImpactEffect& impact : s_impacts)
        if (!s_effectType.m_pfnIsPlaying(impact.m_pEffect))
            Release(&impact);
}
