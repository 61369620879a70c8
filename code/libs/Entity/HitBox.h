#pragma once

#include "AI/TargetMgr.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"

struct BVHObj;

// An unseen, immovable sphere, cylinder or box: what hits it hits the entity that its "Owner" names.
struct HitBox
{
    static constexpr int Kind = KIND_HIT_BOX;

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    const NamedData* m_pNode = nullptr;
    Matrix44 m_matrix = MatrixIdentity;
    BVHObj* m_pBody = nullptr; // made at the first update, when the owner is there
    float m_dimensions[3] = {};
    Targetable m_target;

    static bool Create(const NamedData* node, GDBHandle* out);

    void SetTransform(const Matrix44& matrix); // its scale is dropped; the body follows after the animations
};
