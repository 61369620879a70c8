#pragma once

#include "Base/Math.h"

struct GDBHandle;

// Two materials that hit each other, and where.
struct CollisionImpactRequest
{
    const char* m_pMaterialA;
    const char* m_pMaterialB;
    Matrix44 m_placement;
};

// The effects of things that hit things, chosen from the location's table of materials.
class CollisionImpactMgr
{
public:
    static void Init();
    static void Term();

    static void LoadTable(); // from the location's data, when it has one

    // False when the materials make no effect.
    static bool SpawnImpact(const CollisionImpactRequest& request, GDBHandle* out);
    // Frees the effects that are over; once a frame.
    static void ReleaseEffects();
};
