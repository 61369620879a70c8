/*
 * Gives a piece of level data a collision shape that can follow a moving matrix. Create only fills
 * the record and may register a friendly target; the body is made by the first update callback.
 * From then on m_matrix is the source of the position: SetTransform changes it, MoveBody hands it
 * to the body after animation, and MoveEntity passes it to the portal manager after physics.
 */
#include "Entity/HitBox.h"

#include "Entity/EntityRecord.h"
#include "GameUtils/GameUtils.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"

namespace
{
// Shared by the boxes that show as targets. It is constant, so hits cannot lower it.
constexpr float Health = 100;

PrimShape ReadShape(const NamedData& node)
{
    if (node.StringEquals("Type", "Sphere"))
        return PRIM_SPHERE;
    // Any type other than the two named ones becomes a box.
    return node.StringEquals("Type", "Cylinder") ? PRIM_CYLINDER : PRIM_BOX;
}

void CreateBody(void* data)
{
    HitBox& box = *static_cast<HitBox*>(data);
    // This is the update callback, so it comes round again after the body exists.
    if (box.m_pBody)
        return;
    const NamedData& node = *box.m_pNode;
    BVHObj* const body = box.m_pBody = PhysicsMgr::CreateBVHObj("HitBOX", false);
    body->m_owner = box.m_handle;
    // An owner named in the data replaces the box's own handle, which was set just before. The
    // lookup happens at the first update, not in Create.
    if (const char* const owner = node.GetText("Owner"); *owner)
        FindEntity(owner, &body->m_owner);
    body->m_collisionMask =
        COLLISION_NOT_GROUND | (node.GetBool("NoSpellCollision") ? COLLISION_NO_SPELLS : 0u);

    Vec3 size = {};
    node.GetVector("Size", &size);
    // The data gives full sizes and the shape takes halves: 2, 4, 6 become 1, 2, 3. For a sphere
    // the first value is thus the radius.
    for (int axis = 0; axis < 3; ++axis)
        box.m_dimensions[axis] = size[axis] / 2;
    body->SetShape(ReadShape(node), box.m_dimensions);
    body->SetMass(BVHObj::InfiniteMass);
    body->SetTransform(box.m_matrix);
    SpPortalMgr::AddObject(&body->m_handle,
                           SpPortalMgr::GetNamedCell(node.GetText("Cell"), box.m_matrix.GetTranslation()),
                           box.m_matrix);
}

void MoveBody(void* data)
{
    if (const HitBox& box = *static_cast<HitBox*>(data); box.m_pBody)
        box.m_pBody->MoveTo(box.m_matrix);
}

void MoveEntity(void* data)
{
    const HitBox& box = *static_cast<HitBox*>(data);
    SpPortalMgr::UpdateObject(&box.m_handle, box.m_matrix);
}

void Term(void* data)
{
    HitBox* const box = static_cast<HitBox*>(data);
    // There is no body yet if the box ends before its first update.
    if (box->m_pBody)
        PhysicsMgr::DestroyBVHObj(box->m_pBody);
    TargetMgr::UnregisterTarget(&box->m_handle);
    FreeEntity(box);
}
}

bool HitBox::Create(const NamedData* node, GDBHandle* out)
{
    HitBox* const box = AllocEntity<HitBox>("Entity:HitBox");
    EntityFactory::AddEntity(node, box, &box->m_handle, Kind, Term);
    box->m_pNode = node;
    box->m_matrix = ReadPlacement(*node);
    if (ReadShape(*node) == PRIM_CYLINDER) // it stands upright, while that of the physics lies along z
    {
        Matrix44 upright;
        MatrixRotationX(&upright, 90 * DegreesToRadians);
        // The turn stands on the left so that it happens in the shape's own space, before the
        // placement. The other way round it would also swing the position about the world's
        // origin.
        box->m_matrix = upright * box->m_matrix;
    }
    if (node->GetBool("ShowAsFriendlyTarget"))
    {
        box->m_target = { .m_pOwner = box,
                          .m_pHealth = &Health,
                          .m_pTransform = &box->m_matrix,
                          .m_visibility = 0,
                          .m_isLockable = false };
        TargetMgr::RegisterTarget(&box->m_handle, &box->m_target, TargetCategory::Good);
    }
    box->m_callbacks = { .m_pfnUpdate = CreateBody,
                         .m_pfnPostAnimUpdate = MoveBody,
                         .m_pfnPostPhysicsUpdate = MoveEntity };
    return FinishEntity(box, out);
}

void HitBox::SetTransform(const Matrix44& matrix)
{
    // The shape's size comes from the level data alone, so scale in the matrix is dropped.
    m_matrix = WithoutScale(matrix);
}
