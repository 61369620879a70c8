// What movies do with the bones of the game's characters, once their poses are built.
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "Camera/CameraMgr.h"
#include "Entity/AnimatedObject.h"
#include "Entity/Clutter.h"
#include "Entity/GameEffect.h"
#include "Entity/HitBox.h"
#include "Entity/LightEntity.h"
#include "Game/FrontEndGameBindings.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/LegIK.h"
#include "Links.h"
#include "Npc/NPC.h"
#include "ceFrontEnd/CeFrontEndHooks.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/CeMath.h"
#include "ceFrontEnd/CeTrack.h"

using namespace CeMath;

namespace
{
bool GetNpcBone(const NPC& npc, const char* name, std::int32_t* cachedBone, Matrix44* out)
{
    // While the cache holds -1 the name is searched for at each call; once found, the index stays
    // in the caller's track and the search is skipped.
    if (npc.m_pAnimObj && *cachedBone == -1)
        *cachedBone = npc.m_pAnimObj->GetBoneIndex(name);
    // The bone comes relative to the character. The product below applies the bone first and the
    // character's pose frame second, which puts it in the world.
    if (!npc.m_pAnimObj || *cachedBone == -1 || !npc.m_pAnimObj->GetBoneMatrix(out, *cachedBone))
        return false;
    *out = *out * GetPoseFrame(npc.m_worldMatrix);
    return true;
}

bool GetBone(const CeGameLink& model, const char* name, std::int32_t* cachedBone, Matrix44* out)
{
    switch (model.m_kind)
    {
    case CE_LINK_ANIMATED_OBJECT:
        return GetBound<AnimatedObject>(model)->GetBoneWorldMatrix(name, out, cachedBone);
    case CE_LINK_BIKE_RIDER:
    case CE_LINK_BOSS:
    case CE_LINK_SPAWNED_SOLDIER:
    case CE_LINK_SOLDIER:
        return GetNpcBone(*GetBound<NPC>(model), name, cachedBone, out);
    default:
        return false;
    }
}

// Expects a placement in the game's space, so callers mirror it first. Kinds without a case are
// left where they are.
void Place(CeGameLink& link, const Matrix44& placement)
{
    switch (link.m_kind)
    {
    case CE_LINK_CLUTTER:
        return GetBound<Clutter>(link)->SetTransform(placement);
    case CE_LINK_ANIMATED_OBJECT:
        return GetBound<AnimatedObject>(link)->SetTransform(placement);
    case CE_LINK_EFFECT:
        return GetBound<GameEffect>(link)->SetMatrix(placement);
    case CE_LINK_CAMERA:
        // A bone moves the view only while the cut-scene camera is the active one. The link holds
        // its field of view in degrees.
        if (CameraMgr::GetActiveCameraType() == CAMERA_CUT_SCENE)
            CameraMgr::SetCutSceneView(placement,
                                       link.GetData<CeCameraLink>().m_fieldOfView * DegreesToRadians);
        return;
    case CE_LINK_LIGHT:
        return GetBound<LightEntity>(link)->Place(placement);
    case CE_LINK_HIT_BOX:
        return GetBound<HitBox>(link)->SetTransform(placement);
    default:
        return;
    }
}

// With all below it.
void TurnBoneTowards(AnimOutput* pose, int bone, const Matrix44& world, const Quat& rotation,
                     const Vec3& point, float weight)
{
    if (weight == 0 || !pose->HasBone(bone))
        return;
    // These matrices are relative to the object, which is why the point goes through the inverse
    // of world before it is compared with the pivot.
    const Matrix44& current = pose->GetWorldMatrices()[bone];
    const Vec3 pivot = current.GetTranslation();
    // Only the three axis rows are copied and the translation stays zero, so the inverse undoes
    // the bone's rotation without moving anything.
    Matrix44 axes = MatrixIdentity;
    for (int row = 0; row < 3; ++row)
        axes.SetRow(row, current.GetRow(row));

    // The frame that looks away from the point, mirrored: its z then leads there in the front end's space.
    const Matrix44 away = MakeFrame((pivot - Invert(world).TransformPoint(point)).Normalized());
    // Read from left to right: undo the bone's present axes, apply the requested rotation, then
    // face the point. The old axes cancel out, so the result does not depend on how the bone was
    // turned before.
    Matrix44 turn = Invert(axes) * ToMatrix({ rotation, {} }) * MirrorInZ(away);
    // A partial weight starts from no rotation at all: 0.5 goes about half of the way, while 1 or
    // more takes the full turn.
    if (weight < 1)
        turn = ToMatrix({ Blend(QuatIdentity, ToTransform(turn).m_rotation, weight), {} });
    pose->TransformSubtree(bone, pivot, turn);
}
}

void FrontEndGameBindings::ApplyBoneBinding(const CeBoneRequest& request)
{
    const CeGameLink* const model = AsBoundLink(request.m_pModel);
    Matrix44 bone;
    // Without a bound model or a bone the attached object keeps its last placement.
    if (!model || !request.m_pBoneName ||
        !GetBone(*model, request.m_pBoneName, &request.m_pTrack->m_cachedBone, &bone))
        return;
    CeObject* const attached = request.m_pAttached;
    // The offset is applied in the bone's frame, then the bone's, and the parent's is taken out
    // last. With no rotations or offset, a bone at x = 12 under a parent at x = 10 gives x = 2.
    const Matrix44 placement = ToMatrix({ request.m_rotation, request.m_position }) * MirrorInZ(bone) *
                               Invert(CeFrontEndRender::WorldMatrix(attached->m_pParent));
    if (CeGameLink* const link = AsBoundLink(attached))
        Place(*link, MirrorInZ(placement));
    else if (attached->m_type == CE_OBJECT_SCALED_GROUP || attached->m_type == CE_OBJECT_LOCATOR)
        static_cast<CeTransform&>(*attached) = ToTransform(placement);
}

void FrontEndGameBindings::ApplyLookAt(const CeLookAtRequest& request)
{
    const CeGameLink* const model = AsBoundLink(request.m_pModel);
    if (!model || model->m_kind != CE_LINK_ANIMATED_OBJECT)
        return;
    const AnimatedObject* const object = GetBound<AnimatedObject>(*model);
    CeLookAtTrack& track = *request.m_pTrack;
    for (int i = 0; i < 2; ++i)
    {
        // A name of 0 marks an unused slot. The slots are handled in order, so the second bone
        // starts from the pose that the first has already turned.
        const char* const bone =
            track.m_boneNames[i] != 0 ? request.m_pNames->GetText(track.m_boneNames[i]) : nullptr;
        if (bone && object->FindBone(bone, &track.m_cachedBones[i]) && object->m_pAnimObj->HasFreshPose())
            TurnBoneTowards(object->m_pAnimObj->GetAnimOutput(), track.m_cachedBones[i], object->m_matrix,
                            request.m_rotation, request.m_point, request.m_weight);
    }
}
