/*
 * Builds compounds out of groups of rigid parts and keeps their masses, frames and parts
 * consistent. Init copies the creation data into groups, links them by joints and ends in
 * ComputeMassProperties. Parts hold their place in the world, while a group's centre, inertia and
 * joints normally lie in the compound's frame. To regroup, call GroupsToWorld, move the groups,
 * then call ComputeMassProperties on each compound concerned, which takes them back into local
 * frames. When the body itself has moved, PlaceParts carries the parts along.
 */
#include "Physics/CompdObj.h"

#include "GameDB/GameDB.h"
#include "Physics/Intersect.h"
#include "Physics/src/Contacts/ContactList.h"
#include "Physics/src/World/PhysObjects.h"

#include <algorithm>
#include <cstdio>
#include <new>

namespace
{
constexpr MemHeapId Heap = HEAP_LOCATION;
constexpr int ListChunk = 8;

std::uint32_t s_nextGroupId;

// The order matters: SetShape computes the inertia from the mass, and SetScale works on the
// dimensions and the position set before it. SetScale also leaves the part's world matrix up to
// date, which ComputeGroupMass reads.
void InitPart(CompdObjPart& part, const CompdObjPartData& data, const Vec3& scale)
{
    constexpr float Lightest = 1e-3f;
    part.Reset();
    part.m_position = data.m_position;
    part.m_orientation = data.m_orientation;
    part.m_inverseMass = 1 / std::max(Lightest, data.m_mass);
    if (data.m_material[0])
        part.m_material = GameDB::GetNameId(data.m_material);
    part.SetShape(data.m_shape, data.m_dimensions);
    part.SetScale(scale);
}

// It adds to the stored mass and inertia, so it is for a new group only. Parts of 1 kg at x = 0
// and 3 kg at x = 4 give 4 kg with the centre at x = 3. The inertia needs a second pass, because
// each part's share is taken about that finished centre.
void ComputeGroupMass(CompdObjGroup& group)
{
    Vec3 weighted = {};
    for (const CompdObjPart& part : group.m_parts)
    {
        group.m_mass += 1 / part.m_inverseMass;
        weighted += part.m_position * (1 / part.m_inverseMass);
    }
    if (group.m_mass > 0)
        group.m_centre = weighted * (1 / group.m_mass);
    for (const CompdObjPart& part : group.m_parts)
        group.m_inertia = Intersect::AddPointInertia(
            group.m_inertia + part.GetLocalInertia().Rotated(Matrix33::AxesOf(part.m_worldMatrix)),
            part.m_position - group.m_centre, 1 / part.m_inverseMass);
}

// A group and its parts are one allocation, since it may outlive the compound that it was made for.
CompdObjGroup* CreateGroup(const CompdObjCreationData& all, const CompdObjGroupData& data, const Vec3& scale)
{
    const std::size_t size = sizeof(CompdObjGroup) + data.m_partCount * sizeof(CompdObjPart);
    CompdObjGroup* const group =
        new (MemMgr::AllocChecked(size, "Phys:CopyOfCompdObjCreationData", Heap)) CompdObjGroup();
    snprintf(group->m_name, sizeof group->m_name, "%.*s", CompdObjGroupData::NameSize - 1, data.m_name);
    group->m_id = s_nextGroupId++;
    group->m_fixed = data.m_fixed != 0;
    group->m_lstFracturePoints.Init("Physics:FracturePoints_LST", Heap, ListChunk);
    group->m_lstConstraints.Init("Physics:Constrainst_LST", Heap, ListChunk);

    // The parts use the memory right behind the group, so the single Free in Term releases both.
    group->m_parts = { reinterpret_cast<CompdObjPart*>(group + 1), data.m_partCount };
    const auto parts = all.GetArray<CompdObjPartData>(data.m_partsOffset, data.m_partCount);
    for (std::size_t i = 0; i < parts.size(); ++i)
        InitPart(group->m_parts[i], parts[i], scale);
    ComputeGroupMass(*group);
    return group;
}

void InitJoints(CompdObj& compound, const CompdObjCreationData& data, const Vec3& scale)
{
    // The data refers to a group by its byte offset. The list is still in the order of the data
    // here, so an offset stepped along with it finds the match. One that is not the start of a
    // group gives null.
    const auto findGroup = [&](std::uint32_t offset) -> CompdObjGroup*
    {
        std::uint32_t at = data.m_groupsOffset;
        for (CompdObjGroup* const group : compound.m_lstGroups)
            if (std::exchange(at, at + sizeof(CompdObjGroupData)) == offset)
                return group;
        return nullptr;
    };
    std::uint32_t number = 0;
    for (const auto joints :
         { data.GetArray<CompdObjJointData>(data.m_fracturePointsOffset, data.m_fracturePointCount),
           data.GetArray<CompdObjJointData>(data.m_constraintsOffset, data.m_constraintCount) })
        for (const CompdObjJointData& joint : joints)
        {
            const Vec3 position = joint.m_position.Scaled(scale);
            CompdObjGroup* const a = findGroup(joint.m_groupOffsets[0]);
            CompdObjGroup* const b = findGroup(joint.m_groupOffsets[1]);
            // The kind decides, not the array that the joint came from. A fracture point is stored
            // in both groups under one number, by which BreakJoint finds the other end. One that
            // joins a group to itself is dropped.
            if (a && joint.m_kind != CompdObjJointData::FracturePoint)
                a->m_lstConstraints.PushBack({ position, nullptr, number });
            else if (a && b && a != b)
            {
                a->m_lstFracturePoints.PushBack({ position, b, number });
                b->m_lstFracturePoints.PushBack({ position, a, number });
            }
            // Joints that were dropped count too, so the number is the place in the data: after 3
            // fracture points, the first constraint is number 3.
            ++number;
        }
}

// The parts are left out, since their positions stay in the world's frame.
void TransformGroup(CompdObjGroup& group, const Matrix44& matrix)
{
    group.m_centre = matrix.TransformPoint(group.m_centre);
    group.m_inertia = group.m_inertia.Rotated(Matrix33::AxesOf(matrix));
    for (PooledList<CompdObjJoint>* const joints : { &group.m_lstFracturePoints, &group.m_lstConstraints })
        for (CompdObjJoint& joint : *joints)
            joint.m_position = matrix.TransformPoint(joint.m_position);
}

// Into the frame of a main body that has the axes of the world.
void GroupToLocal(CompdObjGroup& group, const RigidBody& main)
{
    for (CompdObjPart& part : group.m_parts)
    {
        // Must be read before TransformGroup below changes the centre, while both positions are
        // still in the world. As the main body is not turned, their difference already is the
        // local offset.
        part.m_offset = part.m_position - group.m_centre;
        part.m_rotation = part.m_orientation;
        part.m_immovable = main.m_immovable;
    }
    TransformGroup(group, main.m_inverseWorldMatrix);
}
}

void CompdObj::Init(const CompdObjCreationData* data, const Vec3* scale)
{
    InitSimulation();
    m_pCompound = this;
    m_lstGroups.Init("Physics:CompoundObjects_LST", Heap, ListChunk);
    m_partCount = 0;
    m_anchored = false;
    m_boundingCentre = {};
    m_boundingRadius = 0;
    // Without data it stays the default body of InitSimulation, with no groups and a bounding
    // radius of 0.
    if (!data || data->m_size == 0)
        return;

    if (scale)
        m_scale = *scale;
    for (const CompdObjGroupData& group :
         data->GetArray<CompdObjGroupData>(data->m_groupsOffset, data->m_groupCount))
        AddGroup(CreateGroup(*data, group, m_scale));
    // Needs the complete list, as a joint may refer to any group.
    InitJoints(*this, *data, m_scale);
    ComputeMassProperties();
}

void CompdObj::Term()
{
    TermSimulation();
    for (CompdObjGroup* const group : m_lstGroups)
    {
        // The lists are members of the group, so they give up their memory before it is freed.
        group->m_lstFracturePoints.Reset();
        group->m_lstConstraints.Reset();
        MemMgr::Free(group, Heap);
    }
    m_lstGroups.Reset();
}

void CompdObj::SetTransform(const Vec3& position, const Quat& orientation)
{
    m_position = position;
    // Also rebuilds the world matrix with the new position, which PlaceParts reads.
    SetOrientation(orientation);
    PlaceParts();
}

void CompdObj::PlaceParts()
{
    for (const CompdObjGroup* const group : m_lstGroups)
        for (CompdObjPart& part : group->m_parts)
        {
            // The offset counts from the group's centre, which itself counts from the compound's
            // centre of mass.
            part.m_position = m_worldMatrix.TransformPoint(group->m_centre + part.m_offset);
            part.SetOrientation(QuatMultiply(part.m_rotation, m_orientation));
        }
}

void CompdObj::SyncPartsAwake()
{
    for (const CompdObjGroup* const group : m_lstGroups)
        for (CompdObjPart& part : group->m_parts)
            part.SetAwake(m_awake);
}

// Parts beyond the capacity are left out, and the result counts only those written.
int CompdObj::GatherParts(RigidBody** out, int capacity)
{
    int count = 0;
    for (const CompdObjGroup* const group : m_lstGroups)
        for (CompdObjPart& part : group->m_parts)
            if (count < capacity)
                out[count++] = &part;
    return count;
}

void CompdObj::AddGroup(CompdObjGroup* group)
{
    m_lstGroups.PushBack(group);
    m_partCount += group->m_parts.size();
    group->m_pOwner = this;
    for (CompdObjPart& part : group->m_parts)
        part.m_pCompound = this;
}

// The pointer leads into this compound's own list, so the entry is removed last, after its final
// use. The masses of both compounds are out of date until ComputeMassProperties.
void CompdObj::MoveGroup(CompdObjGroup** listed, CompdObj* to)
{
    to->AddGroup(*listed);
    m_partCount -= (*listed)->m_parts.size();
    m_lstGroups.Remove(listed);
}

CompdObjGroup* CompdObj::FindGroup(const RigidBody* body)
{
    for (CompdObjGroup* const group : m_lstGroups)
        for (const CompdObjPart& part : group->m_parts)
            if (&part == body)
                return group;
    return nullptr;
}

// Calling it twice without ComputeMassProperties in between would apply the world matrix twice.
void CompdObj::GroupsToWorld()
{
    // Contacts are kept in the frame that is given up here.
    ContactList::RemoveBodyContacts(this);
    for (CompdObjGroup* const group : m_lstGroups)
        TransformGroup(*group, m_worldMatrix);
}

// Expects the groups in the world's frame and leaves them in the new local one. With a total mass
// of 0, the position and the inverse mass stay as they were.
void CompdObj::ComputeMassProperties()
{
    float mass = 0;
    Vec3 weighted = {};
    Bounds bounds;
    m_immovable = false;
    for (const CompdObjGroup* const group : m_lstGroups)
    {
        mass += group->m_mass;
        weighted += group->m_centre * group->m_mass;
        // One fixed group is enough to hold the whole compound.
        m_immovable |= group->m_fixed || m_anchored;
        for (const CompdObjPart& part : group->m_parts)
            bounds.Add(GetShapeBox(part.m_shape, part.m_dimensions, part.m_worldMatrix));
    }
    if (mass > 0)
    {
        m_inverseMass = 1 / mass;
        m_position = weighted * m_inverseMass;
    }
    // The bounding sphere is centred on the box around the parts, which need not be the centre of
    // mass, so the difference is kept.
    m_boundingCentre = bounds.IsEmpty() ? Vec3{} : bounds.GetBox().m_centre - m_position;
    m_boundingRadius = bounds.GetBox().m_half.Length();

    Matrix33 inertia = {};
    // A group's inertia is about its own centre, so its distance from the common centre goes in as
    // well. That centre has to be known first.
    for (const CompdObjGroup* const group : m_lstGroups)
        inertia = Intersect::AddPointInertia(inertia + group->m_inertia, group->m_centre - m_position,
                                             group->m_mass);
    m_localInverseInertia = inertia.Inverse();
    // The inertia was summed along the world's axes, so the body takes these as its own; the parts
    // keep their turn in m_rotation. The call also refreshes the inverse matrix that GroupToLocal
    // uses.
    SetOrientation(QuatIdentity);

    for (CompdObjGroup* const group : m_lstGroups)
        GroupToLocal(*group, *this);
}
