#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"
#include "GameDB/EntityKind.h"

#include <cstddef>

struct GDBHandle;
struct NamedData;
struct NameKey;

// Two materials that hit each other, in any order and any case, and where.
struct CollisionImpactRequest
{
    const char* m_pMaterialA;
    const char* m_pMaterialB;
    Matrix44 m_placement;
};

// How an impact gets its effect, with sound and all: that is an entity, of which the engine knows only its
// size. The manager keeps the memory of both records.
struct CollisionImpactEffectType
{
    std::size_t m_definitionSize;
    std::size_t m_effectSize;
    bool (*m_pfnDefine)(void* definition, const NamedData* node); // false when it stands for no effect
    void (*m_pfnPlay)(void* effect, const void* definition, const Matrix44& placement);
    bool (*m_pfnIsPlaying)(const void* effect);
    void (*m_pfnEnd)(void* effect); // also when it has ended itself
};

// The effects of things that hit things, chosen from the location's table of materials. Main thread, or the
// loading thread during a load.
class CollisionImpactMgr
{
public:
    static constexpr int Kind = KIND_IMPACT; // of an impact's entity
    static constexpr int MaxImpacts = 128;

    static void Init(const CollisionImpactEffectType& effectType);
    static void Term();

    // From the level data in force, in which `find` looks up names. Without a table there are no impacts.
    static void LoadTable(PooledList<NamedData*>& levelData, NamedData* (*find)(const NameKey& name));

    // False, and `out` untouched, when the materials make no effect or too many play. `out` may be null.
    static bool SpawnImpact(const CollisionImpactRequest& request, GDBHandle* out);
    // Frees the effects that are over; once a frame.
    static void ReleaseEffects();
};
