#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>
#include <span>

// A cloth is made of particles, each of which moves one bone.

struct AnimClothParticle
{
    float m_weight; // the pull towards its animated place
    float m_windFactor;
    std::int32_t m_bone;

    bool IsPinned() const { return m_weight == 1; }
};

struct AnimClothDistance
{
    std::int32_t m_a; // particles
    std::int32_t m_b;
    float m_minLength;
    float m_maxLength;
    std::uint32_t m_split; // the quarters of a correction that a takes
};

// The largest bend at the centre.
struct AnimClothAngle
{
    std::int32_t m_a; // particles
    std::int32_t m_centre;
    std::int32_t m_c;
    float m_cosLimit;
    float m_sinLimit;
};

enum AnimClothShapeType : std::int32_t
{
    CLOTH_SHAPE_PLANE = 0,     // facing along y
    CLOTH_SHAPE_ELLIPSOID = 1, // the size is its radii
    CLOTH_SHAPE_CYLINDER = 2,  // along x and open at the ends; the size is its length and two radii
};

// What keeps particles out.
struct AnimClothShape
{
    AnimClothShapeType m_type;
    float m_friction;
    std::int32_t m_bone; // -1: it lies in the world
    std::uint32_t m_unused;
    Vec4 m_size;
    Vec4 m_angles; // degrees
    Vec4 m_offset;
    std::uint32_t m_particleCount;
    Ptr32<std::int32_t> m_pParticleIndices;
    std::uint32_t m_edgeCount;
    Ptr32<std::int32_t> m_pEdges; // distance constraints whose whole length is kept out

    std::span<const std::int32_t> GetParticles() const
    {
        return { m_pParticleIndices.Get(), m_particleCount };
    }
    std::span<const std::int32_t> GetEdges() const { return { m_pEdges.Get(), m_edgeCount }; }

    // From the unit shape to the world. The placement is multiplied onto the bone's matrix.
    Matrix44 PlaneFrame(const Matrix44* bones, const Matrix44& placement = MatrixIdentity) const;
    // And back. False for a shape without volume.
    bool ScaledFrames(Matrix44* frame, Matrix44* inverse, const Matrix44* bones,
                      const Matrix44& placement = MatrixIdentity) const;
};
static_assert(sizeof(AnimClothShape) == 80);

// The parent's bone is turned to point at the child.
struct AnimClothLink
{
    std::int32_t m_parent; // particles
    std::int32_t m_child;
};

// The "CLTH:" resource, used in place inside its pack.
struct AnimCloth
{
    float m_stepDivisor;  // a step is a thirtieth of a second, divided by this
    float m_inertia;      // 0: the particles move with the wearer; 1: they stay behind
    float m_forceInertia; // 0: gravity and wind turn with the wearer; 1: they do not
    std::uint32_t m_particleCount;
    float m_velocityRetention;
    Ptr32<AnimClothParticle> m_pParticles;
    std::uint32_t m_distanceCount;
    std::uint32_t m_distanceIterations;
    Ptr32<AnimClothDistance> m_pDistanceConstraints;
    std::uint32_t m_angleCount;
    std::uint32_t m_angleIterations;
    Ptr32<AnimClothAngle> m_pAngleConstraints;
    std::uint32_t m_shapeCount;
    std::uint32_t m_collisionIterations;
    Ptr32<AnimClothShape> m_pShapes;
    std::uint32_t m_linkCount;
    Ptr32<AnimClothLink> m_pLinks;
    std::uint32_t m_unused68[3];
    Vec4 m_gravity;
    Vec4 m_wind; // its direction
    float m_windStrength;
    std::uint32_t m_unused116[3];
    Vec4 m_turbulenceScale;
    float m_windFacing; // 1: only particles that move along the wind feel it
    float m_windSpeed;  // of the gusts
    std::uint32_t m_windOctaves;
    float m_windLacunarity;
    float m_windGain;
    GDBHandle m_handle;

    std::span<const AnimClothParticle> GetParticles() const
    {
        return { m_pParticles.Get(), m_particleCount };
    }
    std::span<const AnimClothDistance> GetDistances() const
    {
        return { m_pDistanceConstraints.Get(), m_distanceCount };
    }
    std::span<const AnimClothAngle> GetAngles() const { return { m_pAngleConstraints.Get(), m_angleCount }; }
    std::span<const AnimClothShape> GetShapes() const { return { m_pShapes.Get(), m_shapeCount }; }
    std::span<const AnimClothLink> GetLinks() const { return { m_pLinks.Get(), m_linkCount }; }

    // Its arrays are as long as it says.
    bool IsWhole() const;
    // Every index names something, on a skeleton of so many bones.
    bool Fits(int boneCount) const;
};
static_assert(offsetof(AnimCloth, m_gravity) == 80);
static_assert(offsetof(AnimCloth, m_turbulenceScale) == 128);
static_assert(sizeof(AnimCloth) == 172);
