/*
 * Describes a cloth in memory: the settings records carry the single values, while their lists are
 * kept beside them in vectors that can grow freely until Write, which leaves the description
 * unchanged, puts it into a pack.
 */
#pragma once

#include "AnimMgr/AnimCloth.h"
#include "SampleData/Formats/PackWriter.h"

#include <string>
#include <vector>

// Writes "CLTH:" resources.
struct ClothData
{
    struct Shape
    {
        AnimClothShape m_settings; // without its lists
        std::vector<std::int32_t> m_particles;
        // Empty unless given, so a shape can be set up from its settings and particles alone.
        std::vector<std::int32_t> m_edges = {};
    };

    // Without its lists.
    AnimCloth m_settings = { .m_stepDivisor = 1,
                             .m_inertia = 1,
                             .m_forceInertia = 1,
                             .m_velocityRetention = 0.9f,
                             .m_distanceIterations = 4,
                             .m_angleIterations = 1,
                             .m_collisionIterations = 1,
                             .m_gravity = { 0, -9.81f, 0, 0 } };
    std::vector<AnimClothParticle> m_particles;
    std::vector<AnimClothDistance> m_distances;
    std::vector<AnimClothAngle> m_angles;
    std::vector<Shape> m_shapes;
    std::vector<AnimClothLink> m_links;

    void Write(PackWriter& pack, const std::string& name) const;
};
