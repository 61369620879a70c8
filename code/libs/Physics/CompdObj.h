#pragma once

#include "Base/PooledList.h"
#include "Physics/CompdObjCreationData.h"
#include "Physics/RigidBody.h"

#include <cstdint>
#include <span>

struct CompdObjGroup;

// Its body follows the compound: the one that rays hit and contacts are made with.
struct CompdObjPart : RigidBody
{
    Vec3 m_offset;   // from the group's centre, in the compound's frame
    Quat m_rotation; // in the compound's frame
};

// A group's end of a fracture point, which holds two groups together, or a constraint, which it only carries.
struct CompdObjJoint
{
    Vec3 m_position;         // in the compound's frame
    CompdObjGroup* m_pOther; // null for a constraint
    std::uint32_t m_number;  // the same at both ends
};

// Parts that never come apart. A group belongs to the compound that lists it, and goes with it.
struct CompdObjGroup
{
    char m_name[CompdObjGroupData::NameSize];
    std::span<CompdObjPart> m_parts;
    float m_mass;
    Vec3 m_centre; // of mass; it and the tensor about it are in the compound's frame
    Matrix33 m_inertia;
    CompdObj* m_pOwner;
    std::uint32_t m_id;
    PooledList<CompdObjJoint> m_lstFracturePoints;
    PooledList<CompdObjJoint> m_lstConstraints;
    bool m_fixed; // it makes its compound immovable, and no hit on it breaks anything
    bool m_visited;
};

// One body made of groups of parts, which hits and blasts break off as compounds of their own; owners learn
// of it through PhysicsMgr::SetCompoundCallback. Main thread only, between steps.
//
// The main body lies at the centre of mass, and starts with the world's axes again whenever groups come or
// go.
struct CompdObj : RigidBody
{
    PooledList<CompdObjGroup*> m_lstGroups;
    int m_partCount;
    bool m_anchored; // by its owner: it does not meet the static world, and stays immovable when it breaks
    Vec3 m_boundingCentre; // in the compound's frame, for m_boundingRadius

    // With data, the main body stands where the centre of mass is in the scaled model.
    void Init(const CompdObjCreationData* data, const Vec3* scale);
    void Term();

    void SetTransform(const Vec3& position, const Quat& orientation);
    // Brings the parts' bodies to where their offsets and rotations, and the main body, put them.
    void PlaceParts();
    void SyncPartsAwake();
    int GatherParts(RigidBody** out, int capacity);

    // Breaks the fracture point of the part's group that is nearest to the hit. Returns what came loose, or
    // null; the compound keeps the group that was hit.
    CompdObj* ApplyHitImpulse(const Vec3& impulse, const Vec3& point, const RigidBody* part);
    // Breaks the fracture points within a tenth of the strength, and drives everything away from the point.
    void ApplyBlastImpulse(const Vec3& point, float strength);

private:
    void AddGroup(CompdObjGroup* group);
    void MoveGroup(CompdObjGroup** listed, CompdObj* to);
    CompdObjGroup* FindGroup(const RigidBody* part);

    // Groups change compounds in world space: between these two.
    void GroupsToWorld();
    void ComputeMassProperties();

    CompdObj* Fracture(CompdObjGroup& group, CompdObjJoint& joint, const Vec3& point);
    void BlastPush(const Vec3& point, float strength);
};
