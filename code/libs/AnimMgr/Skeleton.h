#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

// The "SKL:" resource, used in place inside its pack. A parent stands before its children; bone 0 is the
// root.
struct SkeletonBone
{
    Matrix44 m_bindMatrix; // in model space
    Matrix44 m_inverseBind;
    Quat m_restRotation;
    Vec3 m_restOffset; // from the parent
    float m_unused;
    char m_name[64];
    std::int32_t m_parent; // -1 for the root, as the next two where there is none
    std::int32_t m_nextSibling;
    std::int32_t m_firstChild;
    std::int32_t m_renderIndex; // slot of the skinning matrix in the renderer's palette
};
static_assert(sizeof(SkeletonBone) == 240);
static_assert(offsetof(SkeletonBone, m_name) == 160);

struct Skeleton
{
    std::int32_t m_boneCount;
    Ptr32<SkeletonBone> m_pBones;
    std::uint32_t m_unused[2];
    float m_translationScale;      // the figure's size: 1 for the one that its animations were made for
    std::int32_t m_extraBoneCount; // the last bones, built from their rotation alone
    GDBHandle m_handle;

    int FindBone(const char* name) const; // -1 when there is none; case counts
    // False when its bones are no such hierarchy.
    bool IsSound() const;
};
static_assert(sizeof(Skeleton) == 32);
