#pragma once

#include "Base/Math.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

struct RenderMgrModel;

// A model to judge the lighting by, which a live tweak shows in front of the camera. Those named
// "fixedcameraobject1" and so on stand in two rows.
struct CameraFixedObject
{
    static constexpr int Kind = KIND_CAMERA_FIXED_OBJECT;
    static inline bool Shown = false; // each new one turns it off

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    NameKey m_name;
    RenderMgrModel* m_pModel;
    Vec3 m_scale = { 1, 1, 1 };
    Matrix44 m_matrix = MatrixIdentity;

    static bool Create(const NamedData* node, GDBHandle* out);
};
