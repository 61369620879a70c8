#pragma once

#include "Physics/PhysObj.h"

#include <span>

struct DynamicEntry
{
    RigidBody* m_pBody; // of a compound its main body

    // The distances from the world's origin that its bounding sphere covers: only bodies whose ranges overlap
    // can touch.
    float m_nearest;
    float m_farthest;

    std::uint32_t m_triangleSkipMask;
};

// What takes part in one step.
struct StepObjects
{
    std::span<const DynamicEntry> m_dynamic; // by m_nearest
    std::span<StaticObj* const> m_static;
    std::span<BVHObj* const> m_kinematic;
    std::span<BVHObj* const> m_immovable;
};
