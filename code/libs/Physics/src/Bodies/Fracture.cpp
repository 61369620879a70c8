/*
 * Breaks compounds apart under hits and blasts and pushes what results. A hit breaks at most one
 * joint, the one nearest to the struck point, and a flood fill over the remaining joints tells
 * whether the compound falls in two. A blast breaks the joints within its reach and sends off the
 * groups that are left without one. Both move groups in the world's frame to compounds that
 * PhysicsMgr supplies, and recompute the mass properties before they push.
 */
#include "Physics/CompdObj.h"
#include "Physics/PhysicsMgr.h"

#include <algorithm>

namespace
{
// Two groups may share several joints, so the other end is found by number. The near end goes
// last, because the joint is read until then.
void BreakJoint(CompdObjGroup& group, CompdObjJoint& joint)
{
    PooledList<CompdObjJoint>& otherEnds = joint.m_pOther->m_lstFracturePoints;
    for (CompdObjJoint& end : otherEnds)
        if (end.m_number == joint.m_number)
            otherEnds.Remove(&end);
    group.m_lstFracturePoints.Remove(&joint);
}

// The point must be in the same frame as the joints. Null when the group has no fracture points.
CompdObjJoint* FindNearestJoint(CompdObjGroup& group, const Vec3& point)
{
    CompdObjJoint* nearest = nullptr;
    for (CompdObjJoint& joint : group.m_lstFracturePoints)
        if (!nearest ||
            (joint.m_position - point).LengthSquared() < (nearest->m_position - point).LengthSquared())
            nearest = &joint;
    return nearest;
}

// Visits and counts the groups that hold on to this one.
int FloodFill(CompdObjGroup& group)
{
    // The flags must be cleared beforehand. Marking the group before going on ends the recursion
    // where groups form a ring.
    if (std::exchange(group.m_visited, true))
        return 0;
    int count = 1;
    for (const CompdObjJoint& joint : group.m_lstFracturePoints)
        count += FloodFill(*joint.m_pOther);
    return count;
}

// What an impulse at one point would add to the velocity of another.
Vec3 GetVelocityChange(const RigidBody& body, const Vec3& impulse, const Vec3& at, const Vec3& of)
{
    Vec3 linear;
    Vec3 angular;
    body.GetImpulseResponse(impulse, at, &linear, &angular);
    return body.GetPointVelocity(of, linear, angular);
}

Vec3 GetVelocity(const RigidBody& body, const Vec3& point)
{
    return body.GetPointVelocity(point, body.m_velocity, body.m_angularVelocity);
}

// Pushes a point of the body along the direction, by a share of what it lacks of the speed.
void PushTowards(RigidBody& body, const Vec3& point, const Vec3& direction, float speed, float share)
{
    // The speed that a unit impulse gives the point. With a response of 0.5, a gap of 3 m/s and a
    // share of 0.75, the impulse is 3 / 0.5 * 0.75 = 4.5, which adds 2.25 m/s.
    const float response = GetVelocityChange(body, direction, point, point).Dot(direction);
    if (body.m_immovable || !(response > 0))
        return;
    const float gap = speed - GetVelocity(body, point).Dot(direction);
    body.ApplyImpulse(direction * (gap / response * share), point);
}
}

CompdObj* CompdObj::ApplyHitImpulse(const Vec3& impulse, const Vec3& point, const RigidBody* part)
{
    constexpr float PieceShare = 0.75f; // so that the two come apart
    const Vec3 direction = impulse.Normalized();
    // Taken before anything breaks, while the mass is still that of the whole.
    const float speed =
        (GetVelocity(*this, point) + GetVelocityChange(*this, impulse, point, point)).Dot(direction);

    CompdObj* piece = nullptr;
    if (CompdObjGroup* const group = FindGroup(part); group && !group->m_fixed)
        if (CompdObjJoint* const joint = FindNearestJoint(*group, m_inverseWorldMatrix.TransformPoint(point)))
        {
            // Fracture removes the joint and changes the compound's frame, so the place is worked
            // out in advance.
            const Vec3 jointPoint = m_worldMatrix.TransformPoint(joint->m_position);
            if (GetVelocityChange(*part, impulse, point, jointPoint).LengthSquared() > 0)
                piece = Fracture(*group, *joint, jointPoint);
        }
    if (!piece)
    {
        // Also reached when a joint did break but the rest still holds together.
        ApplyImpulse(impulse, point);
        return nullptr;
    }

    // The point goes on as fast as it would have on the whole: light pieces do not shoot off.
    PushTowards(*piece, point, direction, speed, PieceShare);
    // The struck group stayed in this compound, as the piece is the far side of the joint. So this
    // one gets the full speed.
    PushTowards(*this, point, direction, speed, 1);
    return piece;
}

CompdObj* CompdObj::Fracture(CompdObjGroup& group, CompdObjJoint& joint, const Vec3& point)
{
    // Fetched first, since BreakJoint removes the joint. The break lasts even when null is
    // returned, so later hits can wear a compound down.
    CompdObjGroup& other = *joint.m_pOther;
    BreakJoint(group, joint);
    for (CompdObjGroup* const each : m_lstGroups)
        each->m_visited = false;
    // If the far side still reaches every group, another way round holds the two together.
    if (FloodFill(other) == m_lstGroups.GetCount())
        return nullptr;

    CompdObj* const piece = PhysicsMgr::OnCompoundFracture(FRACTURE_SPLIT, this);
    GroupsToWorld();
    for (CompdObjGroup*& each : m_lstGroups)
        if (each->m_visited)
            MoveGroup(&each, piece);
    ComputeMassProperties();
    piece->ComputeMassProperties();

    piece->m_gravity = m_gravity;
    if (!piece->m_immovable)
    {
        piece->m_velocity = m_velocity;
        piece->m_angularVelocity = m_angularVelocity;
    }
    piece->UpdateSleepState();
    piece->SyncPartsAwake();
    SetAwake(true); // what held it up may have broken off
    PhysicsMgr::OnCompoundFracture(FRACTURE_CHANGED, this, piece, &point);
    return piece;
}

void CompdObj::ApplyBlastImpulse(const Vec3& point, float strength)
{
    // A strength of 30 breaks joints up to 3 m away.
    const float reach = 0.1f * strength;
    PooledList<CompdObj*> pieces;
    pieces.Init("Physics:BlastPieces_LST", HEAP_LOCATION, 32);

    GroupsToWorld();
    for (CompdObjGroup*& group : m_lstGroups)
    {
        // The first group stays, so that this compound is not left empty.
        if (&group == m_lstGroups.GetFirst())
            continue;
        for (CompdObjJoint& joint : group->m_lstFracturePoints)
            if ((joint.m_position - point).Length() <= reach)
                BreakJoint(*group, joint);
        // Only a group with no joint left may go, so no joint ends up between two compounds.
        if (group->m_lstFracturePoints.IsEmpty())
            MoveGroup(&group, *pieces.PushBack(PhysicsMgr::OnCompoundFracture(FRACTURE_SPLIT, this)));
    }

    pieces.PushFront(this);
    for (CompdObj* const compound : pieces)
    {
        compound->ComputeMassProperties();
        compound->m_gravity = m_gravity;
        compound->SetAwake(true);
        compound->BlastPush(point, strength);
        PhysicsMgr::OnCompoundFracture(FRACTURE_CHANGED, compound);
    }
    pieces.Reset();
}

void CompdObj::BlastPush(const Vec3& point, float strength)
{
    const Vec3 away = m_position - point;
    const Vec3 aboveCentre = { 0, 0.1f * m_boundingRadius, 0 }; // so that it tumbles
    // From 1 m on, the push has the full strength whatever the distance. Nearer it shrinks, to
    // half at 0.5 m, and at the centre it is zero without a division by zero.
    ApplyImpulse(away * (strength / std::max(away.Length(), 1.0f)), m_position + aboveCentre);
}
