#pragma once

#include "Physics/PhysIntersect.h"
#include "Spells/LiveSpell.h"

// Objects with one of these bits take neither shots nor blasts.
inline constexpr std::uint32_t IgnoredBySpells =
    COLLISION_INTANGIBLE | COLLISION_NO_AIM | COLLISION_NO_SPELLS;

// What a step of a shot has met.
struct ShotObstacle
{
    LiveSpell* m_pSpell = nullptr; // a shield or a shootable thing; else it is the ray's object
    RayQueryResult m_ray;          // its point and normal are always there
};

// The shots of bolts, streams and thrown things on their way through the world.
class SpellFlight
{
public:
    // Before any shot moves in a frame.
    static void BeginPass();
    static void ForgetSpentShots(LiveSpell& spell);

    // From the spell's place along its direction, with its effect. Null when too many are in the air.
    static SpellShot* Fire(LiveSpell& spell);
    // The first thing on the way that does not let that spell's shots pass.
    static bool FindObstacle(const LiveSpell& spell, const Vec3& start, const Vec3& delta, ShotObstacle* out);
    // The spell's impact, and what it raises from the surface that it has struck.
    static void Impact(const LiveSpell& spell, const ShotObstacle& obstacle);
};

// How far a ray, whose direction is of length 1, goes until it is in the sphere: 0 from inside.
bool FindSphereEntry(const Vec3& start, const Vec3& direction, const Vec3& centre, float radius,
                     float* distance);
