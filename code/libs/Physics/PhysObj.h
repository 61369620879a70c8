#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct CompdObj;

enum PrimShape : std::uint32_t
{
    PRIM_SPHERE = 0,   // radius
    PRIM_BOX = 1,      // half extents
    PRIM_CYLINDER = 2, // radius, half length along the local z axis
    PRIM_TRIANGLE = 3, // in collision meshes only
};

// At the start of every physics object, and what others hold of it.
struct PhysObj
{
    GDBHandle m_handle;
    GDBHandle m_owner;             // set by the creator, as the next two
    std::int32_t m_collisionGroup; // -1: none
    std::uint32_t m_collisionMask;
    std::int32_t m_simulationEnabled;
    std::int32_t m_queryEnabled; // ray tests skip a dynamic or kinematic object without it
};

struct RigidBody
{
    Vec3 m_velocity;
    Vec3 m_angularVelocity;
    Vec3 m_position;
    Quat m_orientation;
    Matrix44 m_worldMatrix;
    float m_inverseMass; // 0: it cannot be moved
    float m_boundingRadius;
    CompdObj* m_pCompound;
    std::int32_t m_material; // index of its name, -1: none
    PrimShape m_shape;
    float m_dimensions[3];

    void ComputeInertia();
    void ApplyImpulse(const Vec3& impulse, const Vec3& point);
};

// Moved by the simulation: one body, or a compound that can break.
struct PhysObjDyn : PhysObj
{
    RigidBody* m_pBody;
    CompdObj* m_pCompound;

    void SetTransform(const Vec3& position, const Quat& orientation);
    void SetBoxShape(const Vec3& halfExtents);
    void SetSphereShape(float radius);
    void SetCylinderShape(float radius, float halfLength);
};

// Moved by its owner; it pushes and is pushed. A character's body, mostly.
struct BVHObj : PhysObj
{
    PrimShape m_shape;
    const float* m_pDimensions; // kept by the owner
    Matrix44 m_worldMatrix;
    float m_boundingRadius;
    std::uint32_t m_collidesWithStatics;

    void SetTransform(const Matrix44& matrix);
    void ComputeBoundingRadius();
};
