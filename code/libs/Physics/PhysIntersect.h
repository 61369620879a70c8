#pragma once

#include "Base/Math.h"
#include "Physics/CollisionTypes.h"
#include "Physics/Intersect.h"

#include <cstdint>
#include <span>

struct GDBEntry;
struct PhysObj;
struct RigidBody;

struct RayQueryResult
{
    float m_fraction = 0; // of the way from the start; the largest float after a miss
    Vec3 m_point = {};
    Vec3 m_normal = {};
    PhysQueryKind m_kind = PHYS_ANY;
    PhysObj* m_pObject = nullptr;
    RigidBody* m_pBody = nullptr;       // of the last dynamic object that was hit; of a compound the part
    std::int32_t m_material = 0;        // index of its name in the database, -1: none
    std::uint32_t m_triangleFlags = 0;  // TriangleFlag
    std::int32_t m_cell = CELL_OUTSIDE; // of the nearest static object that was hit
};

struct VolumeQueryHit
{
    PhysQueryKind m_kind;
    PhysObj* m_pObject;
    std::uint32_t m_id; // these two are the object's own handle, not its owner's
    GDBEntry* m_pEntry;
    std::int32_t m_collisionGroup;
    std::uint32_t m_collisionMask;
};

struct VolumeQueryResult
{
    static constexpr int MaxHits = 1024; // further ones are dropped

    std::uint32_t m_hitCount = 0;
    VolumeQueryHit m_hits[MaxHits];

    std::span<const VolumeQueryHit> GetHits() const { return { m_hits, m_hitCount }; }
};

// Questions to the physics world, asked on the main thread between its steps. They allocate nothing.
//
//     RayQueryResult hit;
//     if (PhysIntersect::RayTest(&hit, eye, forward * range, cell, PHYS_ANY,
//                                PhysFilter::Except(COLLISION_NO_AIM), TRIANGLE_NO_SHOTS))
//
// `cell` is that of the start or centre, or CELL_ANY. CELL_OUTSIDE finds nothing in a location with portal
// data, nor does any real cell in one without.
class PhysIntersect
{
public:
    static void Init();
    static void Shutdown();

    // Any record will do as a result; these come from two pools of five, and are null when all are out.
    static RayQueryResult* AllocRayResult();
    static void FreeRayResult(RayQueryResult* result);
    static VolumeQueryResult* AllocVolumeResult();
    static void FreeVolumeResult(VolumeQueryResult* result);

    // The nearest hit on the way from start to start + delta, among the kinds (PhysQueryKind) of objects. The
    // ray goes through the backs of triangles and through those with a flag of the mask.
    static bool RayTest(RayQueryResult* result, const Vec3& start, const Vec3& delta, int cell,
                        std::uint32_t kinds, const PhysFilter& filter = {},
                        std::uint32_t triangleMask = TRIANGLE_SKIP_NONE);
    // The nearest hit of three parallel rays around the line. A miss leaves the result untouched.
    static bool ThickRayTest(RayQueryResult* result, const Vec3& start, const Vec3& delta, int cell,
                             std::uint32_t kinds, const PhysFilter& filter, std::uint32_t triangleMask,
                             float radius);

    // The volume queries add to the result, and tell whether anything overlaps.
    // What is solid and simulated, players aside.
    static bool AABBQuery(VolumeQueryResult* result, int cell, const Box& box);
    // Solid static and dynamic objects, players aside.
    static bool BoxQuery(VolumeQueryResult* result, int cell, const OrientedBox& box);
    // Heads and limbs.
    static bool SphereQuery(VolumeQueryResult* result, int cell, const Vec3& centre, float radius);
    // These try every object of the kinds, whatever its cell. The first wants a bit of the mask, if any.
    static bool BoxQueryType(VolumeQueryResult* result, std::uint32_t kinds, const OrientedBox& box,
                             std::uint32_t mask = 0);
    static bool SphereQueryType(VolumeQueryResult* result, std::uint32_t kinds, const Vec3& centre,
                                float radius, const PhysFilter& filter = {});
};
