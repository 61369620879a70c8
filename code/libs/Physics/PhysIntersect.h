#pragma once

#include "Base/Math.h"

#include <cstdint>

struct GDBEntry;
struct PhysObj;
struct RigidBody;

enum PhysQueryKind : std::uint32_t
{
    PHYS_STATIC = 1,
    PHYS_DYNAMIC = 2,
    PHYS_BVH = 4,
    PHYS_ANY = 0x7FFFFFFF, // of a result: nothing was hit
};

struct RayQueryResult
{
    float m_fraction; // of the way from the start
    Vec3 m_point;
    Vec3 m_normal;
    PhysQueryKind m_kind;
    PhysObj* m_pObject;
    RigidBody* m_pBody;      // of a dynamic object
    std::int32_t m_material; // -1: none
    std::uint32_t m_triangleFlags;
    std::int32_t m_cell; // of a static object, -1: none
};

struct VolumeQueryHit
{
    PhysQueryKind m_kind;
    PhysObj* m_pObject;
    std::uint32_t m_id;
    GDBEntry* m_pEntry;
    std::int32_t m_collisionGroup;
    std::uint32_t m_collisionMask;
};

struct VolumeQueryResult
{
    static constexpr int MaxHits = 1024; // further ones are dropped

    std::uint32_t m_hitCount;
    VolumeQueryHit m_hits[MaxHits];
};

// Which objects a query sees: those whose group lies between lo and hi (lo -1: any) and whose mask shares a
// bit (0: any); with include 0, only those outside the range that share none.
struct PhysFilter
{
    std::int32_t m_lo = -1;
    std::int32_t m_hi = -1;
    std::uint32_t m_mask = 0;
    std::uint32_t m_include = 0;
};

// Questions to the physics world. Results come from pools of five and go back after use. Cell -2 searches
// all portal cells; -1 is the outside.
class PhysIntersect
{
public:
    static void Init();
    static void Shutdown();

    static RayQueryResult* AllocRayResult(); // null when all are out
    static void FreeRayResult(RayQueryResult* result);
    static VolumeQueryResult* AllocVolumeResult();
    static void FreeVolumeResult(VolumeQueryResult* result);

    // The nearest hit on the way from start to start + delta. Triangles that share a flag with the mask are
    // left out.
    static bool RayTest(RayQueryResult* result, const Vec3& start, const Vec3& delta, int cell,
                        std::uint32_t kinds, const PhysFilter& filter, std::uint32_t triangleMask);
    // Three parallel rays around the line; needs three free ray results of its own.
    static bool ThickRayTest(RayQueryResult* result, const Vec3& start, const Vec3& delta, int cell,
                             std::uint32_t kinds, const PhysFilter& filter, std::uint32_t triangleMask,
                             float radius);

    // These add to the result and tell whether anything was hit.
    static bool SphereQueryType(VolumeQueryResult* result, PhysQueryKind kind, const Vec3& centre,
                                float radius, int lo, int hi, std::uint32_t include);
    static bool BoxQueryType(VolumeQueryResult* result, PhysQueryKind kind, const Vec3& centre,
                             const Vec3 axes[3], const Vec3& half, std::uint32_t mask);
};
