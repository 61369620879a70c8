#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "Physics/CollisionTypes.h"
#include "Physics/Intersect.h"
#include "Physics/RigidBody.h"

#include <cstdint>

struct BVHContactLink;
struct CompdObj;
struct PolySoup;

// The three kinds of objects that PhysicsMgr makes. Main thread only.

struct PhysObj
{
    GDBHandle m_handle;
    // The creator sets these three.
    GDBHandle m_owner; // the entity that hits on the object are meant for
    std::int32_t m_collisionGroup = COLLISION_GROUP_NONE;
    std::uint32_t m_collisionMask = 0; // CollisionMask

    bool m_simulationEnabled = true; // without it, nothing collides with the object
    bool m_queryEnabled = true;      // ray tests skip a dynamic or kinematic object without it

    bool m_wasObstacle = false; // in the last step, rigid bodies could come to rest on it
};

// A collision mesh in the world. Rays find it through the quad tree, volume queries through its portal cell.
struct StaticObj : PhysObj
{
    Matrix44 m_transform = MatrixIdentity; // a mesh in world space takes no notice of it
    Matrix44 m_inverseTransform = MatrixIdentity;
    PolySoup* m_pMesh = nullptr; // without one, the object takes part in nothing
    bool m_insertAtBuild = false;
    bool m_inQuadTree = false;
    bool m_atRoot = false;

    // It may scale, and the object may be in the quad tree.
    void SetTransform(const Matrix44& transform);

    // Objects can share a mesh: this puts it where this one is, until the next call for another.
    void RefreshMeshTransform() const;
    Box GetWorldBox() const; // it must have a mesh
};

// Moved by the simulation: one body, or a compound that can break.
struct PhysObjDyn : PhysObj
{
    RigidBody* m_pBody = nullptr;    // of a compound its main body
    CompdObj* m_pCompound = nullptr; // null for a single body
    float m_reenableSeconds = -1;    // when they have run out, simulation and queries are switched on

    void Init(const char* name, RigidBody* body, CompdObj* compound);

    // Also enters it in the portal cell of that place.
    void SetTransform(const Vec3& position, const Quat& orientation);

    void SetBoxShape(const Vec3& halfExtents);
    void SetSphereShape(float radius);
    void SetCylinderShape(float radius, float halfLength);
};

// A kinematic body: a character's, mostly. Its owner places it each frame, with SetTransform and
// SpPortalMgr::UpdateObject; the step pushes it out of what it overlaps, and the owner reads the matrix back.
// It collides with nothing before it was first placed and has dimensions.
struct BVHObj : PhysObj
{
    static constexpr float InfiniteMass = 100000;

    PrimShape m_shape = PRIM_SPHERE;
    const float* m_pDimensions = nullptr; // kept by the owner; call ComputeBoundingRadius after a change
    float m_boundingRadius = 0;
    Matrix44 m_worldMatrix = MatrixIdentity; // without a scale
    Vec3 m_motion = {};                      // of the last SetTransform

    bool m_infiniteMass = false; // it is never pushed, and rigid bodies collide with it
    float m_inverseMass = 1;
    bool m_collidesWithStatics = true;
    bool m_horizontalOnly = true;       // pushed sideways only
    std::int32_t m_exclusionGroup = -1; // bodies of one group go through each other; -1: none
    bool m_teleport = true;             // the next SetTransform is no motion

    bool m_squeezed = false; // in the last step: between opposite contacts, or more than 1 m deep in one
    bool m_touched = false;  // something has come within its bounding sphere; only the owner clears it

    Box m_obstacleBox = {};                    // around it, in the last step in which it was an obstacle
    BVHContactLink* m_pFirstContact = nullptr; // during a step

    void SetShape(PrimShape shape, const float* dimensions); // with the bounding radius
    void SetTransform(const Matrix44& matrix);
    void MoveTo(const Matrix44& matrix); // the same, and it follows in the portal cells
    void SetMass(float mass);
    void ComputeBoundingRadius();
};
