#pragma once

#include "Base/MemMgr.h"
#include "Base/Ptr32.h"

#include <cstdint>

struct AnimCtrl;
struct AnimOutput;
struct AnimResource;
struct Skeleton;

// An animation that plays by itself, in a loop: of flags, plants and the like, which no game object moves.
// A record inside mesh sets.
struct GfxProxyAnim
{
    Ptr32<AnimResource> m_pAnim;
    Ptr32<Skeleton> m_pSkeleton;
    Ptr32<AnimCtrl> m_pCtrl; // null until Init
    Ptr32<AnimOutput> m_pOutput;
    float m_phaseOffset; // tells the copies of one animation apart
    MemHeapId m_heap;

    // When the mesh set is loaded; nothing when it has been done, or without an animation or skeleton.
    void Init(MemHeapId heap);
    void Term();
    // Poses the skeleton for a time.
    void Advance(std::int64_t microseconds);
};
static_assert(sizeof(GfxProxyAnim) == 24);
