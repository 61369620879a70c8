/*
 * Casts a slightly thick ray that ignores players and whatever is flagged as no footing, and
 * reports where it hit.
 */
#include "GameUtils/ProbeRay.h"

#include "Physics/PhysIntersect.h"

bool ProbeRay(const Vec3& start, const Vec3& direction, float length, int cell, ProbeRayHit* hit)
{
    constexpr float Radius = 0.01f;
    constexpr PhysFilter Footing = PhysFilter::ExceptPlayers(COLLISION_INTANGIBLE | COLLISION_NOT_GROUND |
                                                             COLLISION_NOT_WALL | COLLISION_NO_FOOTING);
    RayQueryResult result;
    if (!PhysIntersect::ThickRayTest(&result, start, direction * length, cell, PHYS_ANY, Footing,
                                     TRIANGLE_SKIP_NONE, Radius))
        return false;
    // Keeps the sign of the length: -5 with a fraction of 0.2 gives -1, a point behind the start.
    // It is a true distance only if the direction has unit length.
    const float distance = length * result.m_fraction;
    *hit = { start + direction * distance, result.m_normal, distance };
    return true;
}
