/*
 * Gives an animated character a set of collision bodies that follow its bones, so that its limbs
 * and torso can be hit. Init() creates them, Update() moves each to its bone's current place in
 * the world, and Shutdown() destroys them. The animation drives the bodies and not the other way
 * round. The owner, the world matrix and the animation object have to be set before Init(), which
 * reads them through the ragdoll.
 */
#include "GameUtils/Ragdoll.h"

#include "AnimMgr/AnimObj.h"
#include "GameUtils/LegIK.h"
#include "Physics/PhysicsMgr.h"

#include <algorithm>
#include <cstdio>
#include <span>

namespace
{
constexpr float ArmLength = 0.35f;
constexpr float TorsoRadius = 0.3f;

// The lengths are full ones, halved by AddLimb(). Offsets run along the bone's own third axis and
// have opposite signs on the left and right.
constexpr struct
{
    const char* m_pBone;
    float m_radius;
    float m_length;
    float m_offset;
} Limbs[] = {
    { "LeftForeArm", 0.1f, ArmLength, 0.15f }, { "RightForeArm", 0.1f, ArmLength, -0.15f },
    { "LeftArm", 0.1f, ArmLength, 0.15f },     { "RightArm", 0.1f, ArmLength, -0.15f },
    { "LeftUpLeg", 0.15f, 0.55f, 0.2f },       { "RightUpLeg", 0.15f, 0.55f, -0.2f },
    { "LeftLeg", 0.15f, 0.4f, 0.2f },          { "RightLeg", 0.15f, 0.4f, -0.2f },
};

bool AddBody(Ragdoll* ragdoll, const char* bone, PrimShape shape, float radius, float halfLength,
             float offset)
{
    // A full ragdoll or a missing animation adds nothing; Init() ignores the result and carries
    // on.
    if (ragdoll->m_bodyCount == Ragdoll::MaxBodies || !ragdoll->m_pAnimObj)
        return false;
    char name[GameDB::MaxName];
    snprintf(name, sizeof name, "%s_%i", ragdoll->m_pName ? ragdoll->m_pName->GetText() : "?",
             ragdoll->m_bodyCount);
    BVHObj* const object = PhysicsMgr::CreateBVHObj(name, false);
    Ragdoll::Body& body = ragdoll->m_bodies[ragdoll->m_bodyCount++];
    // A negative bone index is stored as it is: the body exists but Update() won't move it, and
    // HasAllBones() reports it.
    body = { object, { radius, halfLength }, ragdoll->m_pAnimObj->GetBoneIndex(bone), offset };
    object->SetShape(shape, body.m_dimensions);
    object->m_owner = *ragdoll->m_pOwner;
    // The owner's id serves as the group for all of its bodies.
    object->m_exclusionGroup = static_cast<std::int32_t>(ragdoll->m_pOwner->m_id);
    object->m_collisionGroup = COLLISION_GROUP_LIMB;
    object->m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL;
    object->m_simulationEnabled = false; // limbs are hit, but push nothing
    object->MoveTo(*ragdoll->m_pWorldMatrix);
    return true;
}
}

void Ragdoll::Init()
{
    for (const auto& limb : Limbs)
        AddLimb(limb.m_pBone, limb.m_radius, limb.m_length, limb.m_offset);
    AddTorso(TorsoRadius);
}

void Ragdoll::Shutdown()
{
    for (const Body& body : std::span(m_bodies, m_bodyCount))
        PhysicsMgr::DestroyBVHObj(body.m_pObject);
    // With the count at 0, a later Update() or second Shutdown() finds no bodies to touch.
    m_bodyCount = 0;
}

bool Ragdoll::AddLimb(const char* bone, float radius, float length, float offset)
{
    return AddBody(this, bone, PRIM_CYLINDER, radius, length / 2, offset);
}

bool Ragdoll::AddTorso(float radius)
{
    return AddBody(this, "Spine3", PRIM_SPHERE, radius, 0, 0);
}

bool Ragdoll::HasAllBones() const
{
    return std::ranges::none_of(std::span(m_bodies, m_bodyCount),
                                [](const Body& body) { return body.m_bone < 0; });
}

// Replaces the mask set at creation on the bodies that exist now; bodies added later start with
// the default again.
void Ragdoll::SetCollisionMask(std::uint32_t mask)
{
    for (const Body& body : std::span(m_bodies, m_bodyCount))
        body.m_pObject->m_collisionMask = mask;
}

void Ragdoll::Update()
{
    // A body whose bone can't be read stays where it was last put.
    for (const Body& body : std::span(m_bodies, m_bodyCount))
        if (Matrix44 matrix; GetBoneWorldMatrix(body.m_bone, &matrix))
        {
            // Bones start at their joint, so the body is shifted along the limb: by 0.15 for
            // LeftArm, by -0.15 for RightArm.
            matrix.SetTranslation(matrix.GetTranslation() + matrix.GetRow(2) * body.m_offset);
            body.m_pObject->MoveTo(matrix);
        }
}

bool Ragdoll::GetBoneWorldMatrix(int bone, Matrix44* out) const
{
    Matrix44 pose;
    // On failure the output is left unwritten.
    if (!m_pAnimObj || bone < 0 || !m_pAnimObj->GetBoneMatrix(&pose, bone))
        return false;
    *out = pose * GetPoseFrame(*m_pWorldMatrix);
    return true;
}
