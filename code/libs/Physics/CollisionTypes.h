#pragma once

#include <cstdint>

// What an object is. Queries keep or drop ranges of groups, so the order counts.
enum CollisionGroup : std::int32_t
{
    COLLISION_GROUP_NONE = -1,
    COLLISION_GROUP_FIRST_CHARACTER = 0,
    COLLISION_GROUP_PLAYER = 1,
    COLLISION_GROUP_LAST_PLAYER = 6,
    COLLISION_GROUP_PROJECTILE = 7, // the bodies of these two fly through what shots fly through
    COLLISION_GROUP_LAST_PROJECTILE = 8,
    COLLISION_GROUP_HEAD = 9,
    COLLISION_GROUP_LIMB = 10,
    COLLISION_GROUP_CASTING_TARGET = 11,
    COLLISION_GROUP_BRAZIER = 12,
    COLLISION_GROUP_SPIDER = 14,
    COLLISION_GROUP_NPC = 15,
    COLLISION_GROUP_PIXLET = 17,
    COLLISION_GROUP_SOLDIER = 20,
    COLLISION_GROUP_FLYING_SOLDIER = 21,
    COLLISION_GROUP_GLOOMSHARD = 22,
    COLLISION_GROUP_SESSITH = 24,
    COLLISION_GROUP_TROLL = 26,
    COLLISION_GROUP_WILLOW = 27,
    COLLISION_GROUP_DRAGON = 29,
    COLLISION_GROUP_BOSS = 30,
    COLLISION_GROUP_GIANT = 31,
    COLLISION_GROUP_STONE_KNIGHT = 32,
    COLLISION_GROUP_STATUE = 33, // a soldier who was turned to stone
    COLLISION_GROUP_LAST_CHARACTER = 35,
    COLLISION_GROUP_PROP = 36,
    COLLISION_GROUP_STURDY_PROP = 37, // doors, cover, and props that only a blast moves
    COLLISION_GROUP_COVER_REGION = 38,
};

// The bits of an object's collision mask: which queries go through it, and which look for it.
enum CollisionMask : std::uint32_t
{
    COLLISION_INTANGIBLE = 0x1,
    COLLISION_NOT_GROUND = 0x2,
    COLLISION_LOOSE_PROP = 0x4,
    COLLISION_NOT_WALL = 0x8,
    COLLISION_NO_AIM = 0x20,
    COLLISION_HERO = 0x40,
    COLLISION_CHARACTER = 0x80,
    COLLISION_CREATURE = 0x100,
    COLLISION_NO_SPELLS = 0x200,
    COLLISION_NO_FOOTING = 0x400,
    COLLISION_NOT_COVER = 0x800,
};

// Of a triangle in a collision mesh. A query names the flags of the triangles that it goes through.
enum TriangleFlag : std::uint32_t
{
    TRIANGLE_SKIP_NONE = 0,
    TRIANGLE_NO_SHOTS = 0x1, // nor does it block the view
    TRIANGLE_NO_BODIES = 0x2,
    TRIANGLE_NO_CAMERA = 0x4,
    TRIANGLE_COVER_HINT = 0x8, // cover points are made at it whatever its other flags
};

enum PhysQueryKind : std::uint32_t
{
    PHYS_STATIC = 1,
    PHYS_DYNAMIC = 2,
    PHYS_BVH = 4,
    PHYS_ANY = 0x7FFFFFFF, // of a result: nothing was hit
};

enum PrimShape : std::uint32_t
{
    PRIM_SPHERE = 0,   // radius
    PRIM_BOX = 1,      // half extents
    PRIM_CYLINDER = 2, // radius, half length along the local z axis
    PRIM_TRIANGLE = 3, // in collision meshes only
};

// The portal cells of a location count from 0.
inline constexpr int CELL_OUTSIDE = -1; // also the only cell of a location without portal data
inline constexpr int CELL_ANY = -2;     // for queries

// Which objects a query sees; by default all.
//
//     PhysFilter::Except(COLLISION_INTANGIBLE | COLLISION_NO_AIM)
//     PhysFilter::ExceptPlayers(COLLISION_INTANGIBLE)
struct PhysFilter
{
    std::int32_t m_lo = COLLISION_GROUP_NONE; // none: the group is not looked at
    std::int32_t m_hi = COLLISION_GROUP_NONE;
    std::uint32_t m_mask = 0; // 0: the mask is not looked at
    bool m_include = false;

    // Objects that have none of the mask's bits, and lie outside the groups.
    static constexpr PhysFilter Except(std::uint32_t mask) { return { .m_mask = mask }; }
    static constexpr PhysFilter ExceptGroups(std::int32_t lo, std::int32_t hi, std::uint32_t mask = 0)
    {
        return { lo, hi, mask, false };
    }
    static constexpr PhysFilter ExceptPlayers(std::uint32_t mask = 0)
    {
        return ExceptGroups(COLLISION_GROUP_PLAYER, COLLISION_GROUP_LAST_PLAYER, mask);
    }
    static constexpr PhysFilter ExceptCharacters(std::uint32_t mask = 0)
    {
        return ExceptGroups(COLLISION_GROUP_FIRST_CHARACTER, COLLISION_GROUP_LAST_CHARACTER, mask);
    }

    // Objects that have one of the mask's bits, or lie in the groups.
    static constexpr PhysFilter Only(std::uint32_t mask) { return { .m_mask = mask, .m_include = true }; }
    static constexpr PhysFilter OnlyGroups(std::int32_t lo, std::int32_t hi) { return { lo, hi, 0, true }; }

    constexpr bool Accepts(std::int32_t group, std::uint32_t mask) const
    {
        return (m_lo == COLLISION_GROUP_NONE || (m_lo <= group && group <= m_hi) == m_include) &&
               (m_mask == 0 || ((mask & m_mask) != 0) == m_include);
    }
};
