#pragma once

#include "Base/IndexedPool.h"
#include "Entity/EntityMgr.h"
#include "Entity/EntityModels.h"
#include "Entity/NavFootprint.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

struct CompdObjGroup;
struct CompdObjPart;
struct PhysObjDyn;

// By the states that the move tree has.
enum DoorType : std::int32_t
{
    APO_DOOR_TYPE_OPEN_CLOSE = 0,
    APO_DOOR_TYPE_OPEN_IN_OUT_CLOSE = 1,
    APO_DOOR_TYPE_OPEN_JAM_CLOSE = 2,
    APO_NOT_A_DOOR = 3,
};

enum DoorState : std::int32_t
{
    DOOR_STATE_OPEN = 0,
    DOOR_STATE_OPEN_IN = 1,
    DOOR_STATE_OPEN_OUT = 2,
    DOOR_STATE_CLOSED = 3,
    DOOR_STATE_JAMMED = 4, // it counts as passable
};

enum DoorActionType : std::int32_t
{
    DOOR_ACTION_OPEN_AWAY = 0,
    DOOR_ACTION_OPEN_IN = 1,
    DOOR_ACTION_OPEN_OUT = 2,
    DOOR_ACTION_CLOSE_JAMMED = 3,
    DOOR_ACTION_CLOSE = 4,
};

// A door, a gate or a lid: a skinned model that a move tree plays, and a compound whose groups the bones
// carry. What its type or its state does not allow does nothing. Main thread.
struct AnimPhysObj : EntityModels
{
    static constexpr int Kind = KIND_ANIM_PHYS_OBJ;

    struct CarriedPart
    {
        CompdObjPart* m_pPart;
        std::int32_t m_bone;
        Vec3 m_groupPosition; // in the scaled model, at rest
        Vec3 m_boneOffset;    // along the axes of the bone
    };

    NameKey m_name;
    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle; // its id is also that of its sound object
    Vec3 m_position = {};
    Vec3 m_scale = { 1, 1, 1 };
    Matrix44 m_placement = MatrixIdentity; // without the scale
    Matrix44 m_worldMatrix = MatrixIdentity;

    PhysObjDyn* m_pBody = nullptr; // null without compound data
    Vec3 m_bodyOffset = {};
    Matrix44 m_rootInverseBind = MatrixIdentity; // of the root bone, if it carries a group
    IndexedPool<CarriedPart> m_carriedParts;

    NameKey m_controlType;
    bool m_controlsNav = false;
    NavFootprint m_footprint; // it stays where the object was made
    DoorType m_doorType = APO_NOT_A_DOOR;
    DoorState m_doorState = DOOR_STATE_CLOSED;

    static bool Create(const NamedData* node, GDBHandle* out);

    // True when it has begun. To open away, a null point counts as one in front.
    bool DoorAction(const Vec3* point, DoorActionType action);
    void OpenDoor() { DoorAction(nullptr, DOOR_ACTION_OPEN_IN); }
    void OpenDoorOut() { DoorAction(nullptr, DOOR_ACTION_OPEN_OUT); }
    void CloseDoor() { DoorAction(nullptr, DOOR_ACTION_CLOSE); }
    bool IsDoorClosed() const; // by what the move tree plays

    // For lids and the like: it plays "Open" or "Close", whatever the door's state, and leaves that alone.
    void RequestOpen(bool open);
    // Of a region that someone at that point has entered, or has left; what it does is up to "ControlType".
    void Control(bool open, const Vec3* point);

    void UpdateNavMeshCut(bool open) const;
    void SetTransform(const Matrix44& placement);
};
