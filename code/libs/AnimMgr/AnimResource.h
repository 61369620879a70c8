#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

struct AnimFrame;
struct AnimFrameBlock;

// The "ANM:" resource, used in place inside its pack: the poses of a skeleton at a fixed rate, in blocks of
// frames of which only the first lies here.
struct AnimResource
{
    Vec4 m_rootStartTranslation;
    Quat m_rootStartRotation;
    Vec4 m_rootEndTranslation; // where the last frame leads to when the animation is cyclic
    Quat m_rootEndRotation;
    std::int32_t m_rootBone; // -1: none
    std::uint32_t m_unused68;
    std::int32_t m_keyCount; // the frames
    std::int32_t m_boneCount;
    std::uint32_t m_unused80[4];
    std::int32_t m_compressionType;
    float m_framesPerSecond;
    std::uint32_t m_cyclic;
    std::uint32_t m_unused108;
    std::int32_t m_blockCount;
    std::int32_t m_keysPerBlock;
    Ptr32<AnimFrameBlock> m_pBlocks; // in the file the distance from the start of the resource
    char m_name[512];
    GDBHandle m_handle;
    Ptr32<AnimFrame*(AnimResource* anim, int frame)> m_pfnGetFrame;
};
static_assert(sizeof(AnimResource) == 648);
static_assert(offsetof(AnimResource, m_framesPerSecond) == 100);
static_assert(offsetof(AnimResource, m_handle) == 636);
