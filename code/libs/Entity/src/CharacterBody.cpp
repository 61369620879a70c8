/*
 * Keeps a character's models, animation, collision body and leg placement in agreement with one
 * world matrix. InitModel has to come before InitLegIK, because legs of the biped kind are looked
 * up in the animation made there. Root motion enters through ApplyMotion, UpdateCollisionBody
 * passes the result to the physics body, and SnapToCollisionBody brings back how far that body has
 * moved since. Present then squares the matrix up and hands it to the models and the portal
 * manager. The world matrix carries no scale: GetDisplayMatrix adds it for what is drawn.
 */
#include "Entity/CharacterBody.h"

#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "GameDB/NamedData.h"
#include "GameUtils/GameGeometry.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cmath>
#include <cstdio>
#include <cstring>

namespace
{
constexpr float SmallestTurn = 0.000797f; // of a quaternion's components: less is the keys' rounding

// "<AnimFile>/<the key's text>" in lower case, when there is such a resource.
bool FindAnimResource(const NamedData& node, const char* key, GDBResType type, char (&name)[GameDB::MaxName])
{
    // An "AnimFile" of "Guard" and a text of "Walk" give "guard/walk".
    snprintf(name, sizeof name, "%s/%s", node.GetText("AnimFile"), node.GetText(key));
    _strlwr(name);
    GDBHandle handle;
    return GameDB::Find(type, name, &handle);
}

AnimObj* CreateAnimation(const NamedData& node, Skeleton* skeleton)
{
    AnimObj* const animation = AnimMgr::CreateAnimObj(node.GetText("Name"));
    char name[GameDB::MaxName];
    // Layers come first, so a node that has both resources gets no move tree.
    if (FindAnimResource(node, "LayersName", RESTYPE_ANIMMGR_LAYERS, name))
        animation->BindAnimLayers(name, skeleton);
    else if (FindAnimResource(node, "MoveTreeName", RESTYPE_ANIMMGR_MOVETREE, name))
        animation->BindMoveTree(name, skeleton);
    else
        animation->BindAnimCtrl("", skeleton, true); // the rest pose
    return animation;
}

// The forward row keeps its direction.
void Orthonormalise(Matrix44* matrix)
{
    // ApplyMotion multiplies the matrix again and again, and the rounding adds up. Up loses its
    // share along forward, then right loses its shares along both: with forward (0, 0, 1), an up
    // of (0, 1, 0.1) becomes (0, 1, 0).
    const Vec3 forward = matrix->GetRow(2).Normalized();
    Vec3 up = matrix->GetRow(1);
    up = (up - forward * up.Dot(forward)).Normalized();
    Vec3 right = matrix->GetRow(0);
    right = (right - forward * right.Dot(forward) - up * right.Dot(up)).Normalized();
    matrix->SetRow(0, right);
    matrix->SetRow(1, up);
    matrix->SetRow(2, forward);
}
}

// The world matrix must be set before, since the cell is found from its position. The result is
// false without a mesh, and also for a mesh without a skeleton, although the models of that one
// are made and placed.
bool CharacterBody::InitModel(const NamedData& node, bool anyCostume)
{
    const int cell = SpPortalMgr::GetCellOfPoint(GetPosition(), CELL_ANY);
    SpPortalMgr::AddObject(&m_handle, cell, m_worldMatrix);
    const char* const mesh = node.GetText("SkinMesh", node.GetText("RenderMesh"));
    GDBHandle meshSet;
    if (!GameDB::Find(RESTYPE_MESH, mesh, &meshSet))
        return false;

    CreateModels(node, mesh, &m_scale, anyCostume);
    if (Skeleton* skeleton = FindSkeleton(mesh))
        AttachAnimation(CreateAnimation(node, skeleton), node, mesh);
    EnterCell(cell, GetDisplayMatrix());
    UpdateAnimWorldMatrix();
    return m_pAnimObj != nullptr;
}

void CharacterBody::InitBody(const char* name, PrimShape shape, const Vec3& size, float lift, float mass,
                             std::int32_t group, std::uint32_t mask)
{
    m_bodySize = size;
    m_bodyLift = lift;
    m_pBody = PhysicsMgr::CreateBVHObj(name, false);
    m_pBody->m_owner = m_handle;
    m_pBody->m_collisionGroup = group;
    m_pBody->m_collisionMask = mask;
    // The shape gets the address of the member, not of the parameter: ResizeCollisionBody later
    // writes the member alone and does not call SetShape again.
    m_pBody->SetShape(shape, &m_bodySize.x);
    m_pBody->SetMass(mass);
    UpdateCollisionBody();
}

void CharacterBody::InitLegIK(LegIKKind kind)
{
    // Without an animation there are no leg bones, so a biped falls back to the kind that works
    // from the matrix alone.
    m_legIKKind = kind == LEGIK_BIPED && !m_pAnimObj ? LEGIK_GROUND : kind;
    m_legIKOn = kind != LEGIK_NONE;
    if (m_legIKKind != LEGIK_BIPED)
        return;
    const auto bone = [this](const char* name) { return m_pAnimObj->GetBoneIndex(name); };
    m_legIK.Init(m_pAnimObj, bone("LeftUpLeg"), bone("LeftLeg"), bone("LeftFoot"), bone("LeftToeBase"),
                 bone("RightUpLeg"), bone("RightLeg"), bone("RightFoot"), bone("RightToeBase"));
}

void CharacterBody::Term()
{
    if (m_pBody)
        PhysicsMgr::DestroyBVHObj(m_pBody);
    m_pBody = nullptr;
    ReleaseModels();
}

int CharacterBody::GetCell() const
{
    return m_pModel ? SpPortalMgr::GetObjectCell(&m_pModel->m_handle) : CELL_OUTSIDE;
}

Matrix44 CharacterBody::GetBoneMatrix(int bone) const
{
    return m_pAnimObj && bone >= 0 ? GetBoneWorldMatrix(*m_pAnimObj, bone) : m_worldMatrix;
}

Matrix44 CharacterBody::GetDisplayMatrix() const
{
    Matrix44 display = GetPoseFrame(m_worldMatrix);
    // The translation row is left out, so the character grows about his own origin.
    for (int row = 0; row < 3; ++row)
        display.SetRow(row, display.GetRow(row) * m_scale);
    return display;
}

void CharacterBody::GetRootMotion(Vec3* step, Quat* turn) const
{
    Vec3 t = {};
    Quat q = QuatIdentity;
    if (m_pAnimObj)
        m_pAnimObj->GetRootMotion(&t, &q);
    // Small parts become 0, or an animation that stands still would turn him a little in each
    // step. The signs of x and z change for a half turn about the up axis: a step of (1, 0, 2) at
    // a scale of 0.5 gives (-0.5, 0, -1).
    const auto clean = [](float value) { return std::fabs(value) < SmallestTurn ? 0 : value; };
    *step = Vec3{ -t.x, t.y, -t.z } * m_scale;
    *turn = { clean(-q.x), clean(q.y), clean(-q.z), clean(q.w) };
}

void CharacterBody::ApplyMotion(const Vec3& step, const Quat& turn)
{
    Matrix44 motion;
    MatrixFromQuatPos(&motion, turn, step);
    // With the motion on the left, the step is taken along the character's own axes: (0, 0, 1)
    // moves him one unit the way he faces.
    m_worldMatrix = motion * m_worldMatrix;
}

void CharacterBody::UpdateAnimWorldMatrix()
{
    if (m_pAnimObj)
        m_pAnimObj->SetWorldMatrix(GetDisplayMatrix());
}

void CharacterBody::UpdateCollisionBody()
{
    const Vec3 up = m_worldMatrix.GetRow(1);
    // A lift of 0.25 and a size.y of 0.75 put the centre 1 above his position, along his own up
    // axis.
    m_placedCentre = GetPosition() + up * (m_bodyLift + m_bodySize.y);
    Matrix44 placement = m_worldMatrix;
    placement.SetTranslation(m_placedCentre);
    if (m_pBody->m_shape == PRIM_CYLINDER) // its axis is z
    {
        // Forward is negated so that the three rows stay right-handed after the exchange.
        placement.SetRow(1, -GetForward());
        placement.SetRow(2, up);
    }
    m_pBody->MoveTo(placement);
}

void CharacterBody::ResizeCollisionBody(const Vec3& size)
{
    m_bodySize = size;
    m_pBody->ComputeBoundingRadius();
    UpdateCollisionBody();
}

void CharacterBody::SetBodyCollision(bool on)
{
    m_snapToBody = m_pBody->m_collidesWithStatics = on;
}

void CharacterBody::SnapToCollisionBody()
{
    const Vec3 centre = m_pBody->m_worldMatrix.GetTranslation();
    // Only what the body has moved since it was placed is added. Placed at a height of 1 and found
    // at 1.25, it lifts him by 0.25; a second call adds nothing, as the centre is then the new
    // one.
    m_worldMatrix.SetTranslation(GetPosition() + centre - m_placedCentre);
    m_placedCentre = centre;
}

void CharacterBody::UpdateLegIK()
{
    if (m_legIKKind == LEGIK_BIPED)
        m_legIK.Update(GetCell(), &m_worldMatrix);
    else if (m_legIKKind == LEGIK_GROUND)
        LegIK::UpdateNpc(&m_worldMatrix, &m_groundIK, GetCell());
}

void CharacterBody::Present()
{
    Orthonormalise(&m_worldMatrix);
    SetModelTransform(GetDisplayMatrix());
    SpPortalMgr::UpdateObject(&m_handle, m_worldMatrix);
}
