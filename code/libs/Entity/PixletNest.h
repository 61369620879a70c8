#pragma once

#include "AI/TargetMgr.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"

struct BVHObj;
struct RenderMgrModel;

// A pests' nest, to be shot away. The potion against them destroys it at once.
struct PixletNest
{
    static constexpr int Kind = KIND_PIXLET_NEST;

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    Matrix44 m_matrix = MatrixIdentity;
    RenderMgrModel* m_pModel = nullptr;
    BVHObj* m_pBody = nullptr;
    Vec3 m_bodyHalfExtents; // its mesh's
    Targetable m_target;
    float m_health = 0;

    static bool Create(const NamedData* node, GDBHandle* out);
};
