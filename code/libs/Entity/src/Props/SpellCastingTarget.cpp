/*
 * Places a box one unit wide on a bone of another entity, makes it a target, and hands direct hits
 * on to that entity. Create only sets up the entity and its callbacks; the body and the target
 * registration come with Attach. The callbacks share m_matrix: FollowBone writes it from the
 * animated bone, then PostPhysicsUpdate moves the body there and reads the hits. Once the owner
 * cannot be found any more a flag is set, and the next Update frees the box.
 */
#include "Entity/SpellCastingTarget.h"

#include "Entity/EntityRecord.h"
#include "Entity/src/Props/PropParts.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/LegIK.h"
#include "Physics/PhysicsMgr.h"
#include "Spells/HitMessage.h"

namespace
{
constexpr float HalfSize = 0.5f;
constexpr float HalfExtents[] = { HalfSize, HalfSize, HalfSize };
constexpr float Mass = 1000;

void Term(void* data)
{
    SpellCastingTarget* const target = static_cast<SpellCastingTarget*>(data);
    TargetMgr::UnregisterTarget(&target->m_handle);
    // There is no body until the first Attach.
    if (target->m_pBody)
        PhysicsMgr::DestroyBVHObj(target->m_pBody);
    FreeEntity(target);
}

void Update(void* data)
{
    if (static_cast<SpellCastingTarget*>(data)->m_ownerIsGone)
        Term(data);
}

void FollowBone(void* data)
{
    SpellCastingTarget& target = *static_cast<SpellCastingTarget*>(data);
    // The loss is only noted here, since Attach also calls this and goes on using the object;
    // Update does the freeing.
    target.m_ownerIsGone = !GetEntityData(target.m_owner);
    // Without an animation, or with a negative bone, the matrix keeps its last value.
    if (!target.m_ownerIsGone && target.m_pAnimObj && target.m_bone >= 0)
        target.m_matrix = WithoutScale(GetPoseFrame(GetBoneWorldMatrix(*target.m_pAnimObj, target.m_bone)));
}

void PostPhysicsUpdate(void* data)
{
    const SpellCastingTarget& target = *static_cast<SpellCastingTarget*>(data);
    if (target.m_pBody)
        target.m_pBody->MoveTo(target.m_matrix);
    for (HitMessage hit; ReceiveHit(&target.m_handle, &hit);)
        if (hit.m_mode == HIT_DIRECT) // a blast reaches the owner by itself
            EventSys::Send(&target.m_owner, &hit);
}

void GetBox(void* data, OrientedBox* out)
{
    *out = Intersect::MakeOBB(static_cast<SpellCastingTarget*>(data)->m_matrix,
                              { {}, { HalfSize, HalfSize, HalfSize } });
}
}

bool SpellCastingTarget::Create(const NamedData*, GDBHandle* out)
{
    SpellCastingTarget* const target = AllocEntity<SpellCastingTarget>("Entity:SpellCastingTarget");
    EntityFactory::AddEntityByName("EntitySpellCastingTarget", Kind, Term, &target->m_handle, target);
    target->m_target = { .m_pOwner = target,
                         .m_pTransform = &target->m_matrix,
                         .m_minConeDistance = 1,
                         .m_pfnGetTopPoint = GetOwnerPosition<SpellCastingTarget>,
                         .m_pfnGetAimPoint = GetOwnerPosition<SpellCastingTarget>,
                         .m_pfnGetVolume = GetBox };
    target->m_callbacks = { .m_pfnUpdate = Update,
                            .m_pfnPostAnimUpdate = FollowBone,
                            .m_pfnPostPhysicsUpdate = PostPhysicsUpdate };
    return FinishEntity(target, out);
}

void SpellCastingTarget::Attach(const GDBHandle& owner, const AnimObj* animation, int bone)
{
    m_owner = owner;
    m_pAnimObj = animation;
    m_bone = bone;
    FollowBone(this);

    // Only the first Attach creates the body; a later one sets the same body up again for the new
    // owner.
    if (!m_pBody)
        m_pBody = PhysicsMgr::CreateBVHObj("SpellCastingTarget", false);
    m_pBody->m_owner = m_handle;
    m_pBody->m_collisionGroup = COLLISION_GROUP_CASTING_TARGET;
    m_pBody->m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL;
    m_pBody->SetShape(PRIM_BOX, HalfExtents);
    m_pBody->SetMass(Mass);
    m_pBody->MoveTo(m_matrix);
    TargetMgr::RegisterTarget(&m_handle, &m_target, TargetCategory::Evil);
}
