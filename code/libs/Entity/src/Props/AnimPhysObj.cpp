/*
 * Runs an animated prop, such as a door, box or gate, whose collision body follows its skeleton.
 * Create places the model, binds the move tree, derives the kind of door from the states in that
 * tree and ties parts of the body to bones. DoorAction, Control and RequestOpen start the
 * animations and keep the navmesh cut in step with doors. When there is a fresh pose, FollowBones
 * moves the carried parts and then the whole body. m_placement is the pose without scale, for the
 * body, and m_worldMatrix the one for the model.
 */
#include "Entity/AnimPhysObj.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/Skeleton.h"
#include "Entity/EntityRecord.h"
#include "Entity/src/Props/PropParts.h"
#include "GameAudio/GameAudio.h"
#include "Physics/CompdObj.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
constexpr int FirstLayer = -1;
constexpr int RootBone = 0;

// ---- The door

struct DoorMove
{
    const char* m_pAnimation = nullptr; // null: not allowed
    DoorState m_result = DOOR_STATE_CLOSED;
};

bool IsInFront(const AnimPhysObj& door, const Vec3* point)
{
    // The body's matrix is preferred, since it follows the root bone. Without a point the answer
    // is true, so opening away from nobody opens outwards; a point exactly in the plane counts as
    // behind.
    const Matrix44& frame = door.m_pBody ? door.m_pBody->m_pBody->m_worldMatrix : door.m_placement;
    return !point || (*point - frame.GetTranslation()).Dot(frame.GetRow(2)) > 0;
}

DoorMove ChooseTwoWayMove(const AnimPhysObj& door, const Vec3* point, DoorActionType action)
{
    const DoorState state = door.m_doorState;
    // For a door that is closed already this yields the closed state again, which DoorAction drops
    // as no change.
    if (action == DOOR_ACTION_CLOSE)
        return { state == DOOR_STATE_OPEN_IN ? "CloseIn" : "CloseOut", DOOR_STATE_CLOSED };
    // Opens from the closed state only: a door that stands open inwards has to close before it can
    // open outwards.
    if (state != DOOR_STATE_CLOSED || action == DOOR_ACTION_CLOSE_JAMMED)
        return {};
    if (action == DOOR_ACTION_OPEN_OUT || (action == DOOR_ACTION_OPEN_AWAY && IsInFront(door, point)))
        return { "OpenOut", DOOR_STATE_OPEN_OUT };
    return { "OpenIn", DOOR_STATE_OPEN_IN };
}

DoorMove ChooseMove(const AnimPhysObj& door, const Vec3* point, DoorActionType action)
{
    // The range test relies on DOOR_ACTION_OPEN_AWAY and DOOR_ACTION_CLOSE being the lowest and
    // the highest action.
    if (door.m_doorType == APO_NOT_A_DOOR || action < DOOR_ACTION_OPEN_AWAY || action > DOOR_ACTION_CLOSE)
        return {};
    if (door.m_doorType == APO_DOOR_TYPE_OPEN_IN_OUT_CLOSE)
        return ChooseTwoWayMove(door, point, action);
    if (action == DOOR_ACTION_CLOSE)
        return { "Close", DOOR_STATE_CLOSED };
    // These doors have a single opening move, so every opening action comes down to it, whatever
    // the side.
    if (action != DOOR_ACTION_CLOSE_JAMMED)
        return { "Open", DOOR_STATE_OPEN };
    if (door.m_doorType == APO_DOOR_TYPE_OPEN_JAM_CLOSE)
        return { "ClosingJammed", DOOR_STATE_JAMMED };
    return {};
}

void Play(const AnimPhysObj& object, const char* state)
{
    constexpr float BlendMilliseconds = 100;
    if (object.m_pAnimObj)
        object.m_pAnimObj->RequestState(FirstLayer, state, BlendMilliseconds, 0);
}

bool IsPlaying(const AnimPhysObj& object, const char* state)
{
    return object.m_pAnimObj && strcmp(object.m_pAnimObj->GetCurrentStateName(FirstLayer), state) == 0;
}

DoorType FindDoorType(const AnimObj& animation)
{
    const auto has = [&](auto... states)
    { return ((animation.GetStateIndex(FirstLayer, states) >= 0) && ...); };
    // A set counts only if the tree has all of its states. The jamming set contains Open and
    // Close, so it must be tested before the plain pair, or a jamming door would pass as a plain
    // one.
    if (has("OpenIn", "OpenOut", "CloseIn", "CloseOut"))
        return APO_DOOR_TYPE_OPEN_IN_OUT_CLOSE;
    if (has("Open", "ClosingJammed", "Jammed", "JammedClosing", "Close"))
        return APO_DOOR_TYPE_OPEN_JAM_CLOSE;
    return has("Open", "Close") ? APO_DOOR_TYPE_OPEN_CLOSE : APO_NOT_A_DOOR;
}

void CreateAnimation(AnimPhysObj& object, const NamedData& node, const char* mesh)
{
    char tree[GameDB::MaxName];
    snprintf(tree, sizeof tree, "%s/%s", node.GetText("AnimFile"), node.GetText("MoveTreeName"));
    _strlwr(tree);
    AnimObj* const animation = AnimMgr::CreateAnimObj(tree);
    animation->BindMoveTree(tree, EntityModels::FindSkeleton(mesh));
    animation->ForceState(FirstLayer, "Idle");
    animation->SetWorldMatrix(object.m_worldMatrix);
    if (animation->m_pCommonInfo)
        GameAudio::ListenToAnimation(animation->m_pCommonInfo, object.m_handle.m_id);
    object.m_pAnimObj = object.m_pModel->m_pAnimObj = animation;

    // Set before the initial state is applied, because ChooseMove refuses every action while the
    // type is APO_NOT_A_DOOR.
    object.m_doorType = FindDoorType(*animation);
    if (node.StringEquals("InitialState", "OpenIn"))
        object.OpenDoor();
    else if (node.StringEquals("InitialState", "OpenOut"))
        object.OpenDoorOut();
}

// ---- The body

// A group's name goes on with those of bones, as in "leaf|Hinge|Root|": the first that exists carries it.
int FindCarryingBone(const char* group, const Skeleton& skeleton)
{
    // In the example, start moves to "Hinge" and end to the bar after it, so 5 characters are
    // compared without regard to case, and the bone's name must end there too. If no bone fits,
    // "Root" is next. A last name without a closing bar is not tried, and a group without bars
    // gives -1.
    const char* start = strchr(group, '|');
    for (const char* end; start && (end = strchr(++start, '|')); start = end)
        for (int bone = 0; bone < skeleton.m_boneCount; ++bone)
            if (const char* const name = skeleton.m_pBones[bone].m_name;
                _strnicmp(name, start, end - start) == 0 && !name[end - start])
                return bone;
    return -1;
}

// While the compound still stands in the frame of the model.
void BindGroup(AnimPhysObj& object, const CompdObjGroup& group, const Skeleton& skeleton)
{
    const int bone = FindCarryingBone(group.m_name, skeleton);
    if (bone < 0)
        return;
    const Matrix44& bind = skeleton.m_pBones[bone].m_bindMatrix;
    Matrix44 inverseBind;
    MatrixInvertOrthonormal(&inverseBind, bind);
    // The root carries the body as a whole and not single parts, so only its inverse bind is kept,
    // for FollowBones.
    if (bone == RootBone)
    {
        object.m_rootInverseBind = inverseBind;
        return;
    }
    const Vec3 position = group.m_pOwner->m_worldMatrix.TransformPoint(group.m_centre);
    // The bones carry no scale but the compound was created with it, hence the scaled translation.
    // The inverse bind then turns each part's offset into the axes of its bone, from which
    // CarryPart turns it out again in the current pose.
    const Vec3 fromBone = position - bind.GetTranslation().Scaled(object.m_scale);
    for (CompdObjPart& part : group.m_parts)
        *object.m_carriedParts.Add() = { &part, bone, position,
                                         inverseBind.TransformDirection(fromBone + part.m_offset) };
}

void PlaceBody(const AnimPhysObj& object, const Matrix44& frame)
{
    CompdObj& compound = *object.m_pBody->m_pCompound;
    Quat orientation;
    QuatFromMatrix(frame, &orientation);
    // The offset is the body's place in the frame of the model. Callers pass a frame without
    // scale, as an orientation is taken from it and the shape has its scale from its creation.
    compound.SetTransform(frame.TransformPoint(object.m_bodyOffset), orientation);
    SpPortalMgr::UpdateObject(&object.m_pBody->m_handle, compound.m_worldMatrix);
}

void CreateBody(AnimPhysObj& object, const char* mesh)
{
    char name[GameDB::MaxName];
    snprintf(name, sizeof name, "%s_col", mesh);
    const CompdObjCreationData* const data = PhysicsMgr::FindCompoundData(name);
    // A mesh without compound data leaves the prop without a body, which is why the other methods
    // test m_pBody.
    if (!data)
        return;
    PhysObjDyn* const body = object.m_pBody = PhysicsMgr::CreateDynamicObj(name, true, data, &object.m_scale);
    body->m_owner = object.m_handle;
    body->m_collisionGroup = COLLISION_GROUP_STURDY_PROP;
    body->m_collisionMask = COLLISION_LOOSE_PROP;
    if (object.m_controlType == "Door") // else whoever falls against its leaves is lifted onto them
        body->m_collisionMask |= COLLISION_NO_FOOTING;
    CompdObj& compound = *body->m_pCompound;
    // The animation places this body through PlaceBody, so the physics must not move it.
    compound.m_anchored = compound.m_immovable = true;
    // Read before PlaceBody first moves the compound, after which it would no longer be an offset.
    object.m_bodyOffset = compound.m_position;

    if (const Skeleton* const skeleton = object.m_pAnimObj ? object.m_pAnimObj->GetSkeleton() : nullptr)
        for (const CompdObjGroup* const group : compound.m_lstGroups)
            BindGroup(object, *group, *skeleton);
    PlaceBody(object, object.m_placement);
}

void CarryPart(const AnimPhysObj& object, const AnimPhysObj::CarriedPart& carried)
{
    const AnimObj& animation = *object.m_pAnimObj;
    Matrix44 bone;
    Matrix44 parent;
    Matrix44 inverseParent = MatrixIdentity;
    animation.GetBoneMatrix(&bone, carried.m_bone);
    // A negative parent index becomes the root bone.
    animation.GetBoneMatrix(&parent,
                            std::max(animation.GetSkeleton()->m_pBones[carried.m_bone].m_parent, RootBone));
    // For a pure rotation the transpose is the inverse, and the translation stays zero from the
    // identity. The product below leaves the turn of the bone against its parent.
    MatrixTranspose3x3(parent, &inverseParent);
    const Matrix44 turn = bone * inverseParent;

    CompdObjPart& part = *carried.m_pPart;
    const Vec3 position =
        turn.TransformDirection(carried.m_boneOffset) + bone.GetTranslation().Scaled(object.m_scale);
    // Offsets count from the group's centre as it was at binding: with that centre at (1, 0, 0)
    // and the part now at (1, 0, 2), the offset is (0, 0, 2).
    part.m_offset = position - carried.m_groupPosition;
    QuatFromMatrix(turn, &part.m_rotation);

    // Queries begin with the compound's sphere, which an open door would otherwise have left.
    CompdObj& compound = *object.m_pBody->m_pCompound;
    const float reach =
        Distance(position, object.m_bodyOffset + compound.m_boundingCentre) + part.m_boundingRadius;
    // The radius only grows here: when the door closes again, the sphere keeps the widest reach so
    // far.
    compound.m_boundingRadius = std::max(compound.m_boundingRadius, reach);
}

void FollowBones(void* owner)
{
    const AnimPhysObj& object = *static_cast<AnimPhysObj*>(owner);
    const AnimObj* const animation = object.m_pAnimObj;
    if (!object.m_pBody || !animation || !animation->HasFreshPose())
        return;
    for (int i = 0; i < object.m_carriedParts.GetCount(); ++i)
        CarryPart(object, object.m_carriedParts[i]);
    Matrix44 root;
    animation->GetBoneMatrix(&root, RootBone);
    // In the bind pose the first two matrices cancel and the body stands on the placement; a root
    // that moves takes the body along.
    PlaceBody(object, object.m_rootInverseBind * root * object.m_placement);
}

// ---- Coming and going

void PlaceSound(const AnimPhysObj& object)
{
    AudioManager::SetPosition({ 0, 0, 1 }, object.m_position, object.m_handle.m_id);
}

// Every door begins as a blocker, also one that stands open.
void SetupNavMeshCut(void* owner)
{
    AnimPhysObj& object = *static_cast<AnimPhysObj*>(owner);
    Bounds bounds; // of the meshes: there is no pose before the first frame
    ForEachMesh(*object.m_pModel, [&](const GfxMesh& mesh) { bounds.Add(mesh.GetBox()); });
    // The cell is that of the model, so EnterModel must have run before.
    object.m_footprint.Measure(object.m_worldMatrix, bounds.GetBox(),
                               SpPortalMgr::GetObjectCell(&object.m_pModel->m_handle), 1);
    object.UpdateNavMeshCut(false);
}

void Term(void* data)
{
    AnimPhysObj* const object = static_cast<AnimPhysObj*>(data);
    // Opens the cut while the footprint still exists, or the navmesh would stay blocked where the
    // prop was.
    object->UpdateNavMeshCut(true);
    // The callback is taken off while the animation is still there, before the models are
    // released.
    if (object->m_pAnimObj && object->m_pAnimObj->m_pCommonInfo)
        object->m_pAnimObj->m_pCommonInfo->RemoveEventCallback("Audio", GameAudio::OnAnimAudioEvent);
    AK::SoundEngine::UnregisterGameObj(object->m_handle.m_id);
    object->ReleaseModels();
    if (object->m_pBody)
        PhysicsMgr::DestroyDynamicObj(object->m_pBody);
    object->m_carriedParts.Reset();
    FreeEntity(object);
}
}

bool AnimPhysObj::Create(const NamedData* node, GDBHandle* out)
{
    AnimPhysObj* const object = AllocEntity<AnimPhysObj>("Entity:AnimPhysObj");
    object->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, object, &object->m_handle, Kind, Term);
    object->m_placement = ReadPlacement(*node);
    object->m_position = object->m_placement.GetTranslation();
    object->m_worldMatrix = ReadScaledPlacement(*node, &object->m_scale);
    object->m_controlType = node->GetStringOrNull("ControlType");
    object->m_controlsNav = node->GetFloat("DoorControlsNav") != 0;
    // Has to be ready before CreateBody, whose BindGroup fills it. CreateAnimation comes before
    // that too, because it supplies the skeleton.
    object->m_carriedParts.Init("AnimPhysObj:CarriedParts", HEAP_MISSION, 8);

    const char* const mesh = node->GetText("PhysicsSkinMesh");
    object->m_pModel = CreateEntityModel(mesh, object->m_worldMatrix);
    object->m_pModel->m_culled = 0;
    EnterModel(*object->m_pModel, ReadCell(*node, object->m_worldMatrix));
    if (*node->GetText("AnimFile"))
        CreateAnimation(*object, *node, mesh);
    CreateBody(*object, mesh);
    AK::SoundEngine::RegisterGameObj(object->m_handle.m_id, object->m_name.GetText());
    PlaceSound(*object);

    object->m_callbacks = { .m_pfnPostLoad = SetupNavMeshCut, .m_pfnPostAnimUpdate = FollowBones };
    // A prop marked "Immediate" leaves the measuring to the post-load callback; others are
    // measured at once.
    if (!node->StringEquals("Creation", "Immediate"))
        SetupNavMeshCut(object);
    return FinishEntity(object, out);
}

bool AnimPhysObj::DoorAction(const Vec3* point, DoorActionType action)
{
    const DoorMove move = ChooseMove(*this, point, action);
    // True is returned only when the door changes state. The state changes as the animation is
    // requested, not when it ends.
    if (!move.m_pAnimation || move.m_result == m_doorState)
        return false;
    Play(*this, move.m_pAnimation);
    m_doorState = move.m_result;
    // A jammed door counts as open here, since only the closed state blocks.
    UpdateNavMeshCut(m_doorState != DOOR_STATE_CLOSED);
    return true;
}

bool AnimPhysObj::IsDoorClosed() const
{
    // Goes by the animation and not by m_doorState, which RequestOpen leaves alone. A door in one
    // of its closing states already counts as closed; a prop without an animation does not.
    return IsPlaying(*this, "Idle") || IsPlaying(*this, "Close") || IsPlaying(*this, "CloseIn") ||
           IsPlaying(*this, "CloseOut");
}

void AnimPhysObj::RequestOpen(bool open)
{
    // In Idle there is nothing to close, so no animation is requested, but the navmesh is still
    // updated.
    if (open || !IsPlaying(*this, "Idle"))
        Play(*this, open ? "Open" : "Close");
    UpdateNavMeshCut(open);
}

void AnimPhysObj::Control(bool open, const Vec3* point)
{
    // The point matters to a "Door" only, which swings away from it. An "OpenGate" answers a
    // request to open by playing "Close" and ignores the opposite one.
    if (m_controlType == "Door")
        DoorAction(point, open ? DOOR_ACTION_OPEN_AWAY : DOOR_ACTION_CLOSE);
    else if (m_controlType == "OpenBox") // these two stand open until someone comes
        Play(*this, open ? "Close" : "Open");
    else if (m_controlType != "OpenGate")
        RequestOpen(open);
    else if (open)
        Play(*this, "Close");
}

void AnimPhysObj::UpdateNavMeshCut(bool open) const
{
    if (m_controlsNav)
        m_footprint.SetBlocked(!open);
}

void AnimPhysObj::SetTransform(const Matrix44& placement)
{
    m_position = placement.GetTranslation();
    // Both start from the given pose and only m_worldMatrix is scaled afterwards, so with a scale
    // of 2 the model's axes double while the body gets the plain placement.
    m_worldMatrix = m_placement = placement;
    ScaleAxes(&m_worldMatrix, m_scale);
    SetModelTransform(m_worldMatrix);
    if (m_pBody)
        PlaceBody(*this, placement);
    PlaceSound(*this);
}
