#pragma once

#include "AI/TargetMgr.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"

struct AnimObj;
struct BVHObj;

// A weak spot on a bone of a large enemy: it can be aimed at, and passes direct hits on to its owner. It goes
// when the owner has gone, and when it is not attached in the frame of its creation. Main thread.
struct SpellCastingTarget
{
    static constexpr int Kind = KIND_SPELL_CASTING_TARGET;

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    GDBHandle m_owner;
    const AnimObj* m_pAnimObj = nullptr; // the owner's, for as long as he exists
    std::int32_t m_bone = -1;
    Matrix44 m_matrix = MatrixIdentity;
    BVHObj* m_pBody = nullptr;
    Targetable m_target;
    bool m_ownerIsGone = false;

    static bool Create(const NamedData* unused, GDBHandle* out);

    void Attach(const GDBHandle& owner, const AnimObj* animation, int bone);
};
