#pragma once

#include "AnimMgr/AnimResource.h"

#include <cstddef>
#include <cstdint>

// How far a face is drawn into each of its poses in one frame. The weights follow it, in the order of the
// poses.
struct FacsFrame
{
    static constexpr int WrinkleCount = 8;

    struct PoseWeight
    {
        std::int16_t m_pose;
        std::uint16_t m_weight; // a half float
    };

    std::uint32_t m_size; // in bytes, up to the next frame of the block
    std::uint32_t m_poseCount;
    float m_wrinkleWeights[WrinkleCount];

    float GetPoseWeight(int pose) const; // 0 for one that is not listed
};
static_assert(sizeof(FacsFrame) == 40);

// The "FACSANIM:" resource, used in place inside its pack; its blocks are those of an AnimResource.
struct FacsAnimResource
{
    std::uint32_t m_unused0;
    std::int32_t m_frameCount;
    std::uint32_t m_unused8;
    std::uint32_t m_framesPerSecond;
    std::int32_t m_startOffset; // milliseconds for which the first frame is held
    std::int32_t m_blockCount;
    std::int32_t m_keysPerBlock;
    Ptr32<AnimFrameBlock> m_pBlocks; // in the file the distance from the start of the resource
    char m_name[512];
    GDBHandle m_handle;
    Ptr32<FacsFrame*(FacsAnimResource* anim, int frame)> m_pfnGetFrame;

    FacsFrame* GetFrame(int frame);

    bool Relocate(std::size_t size);
    bool RelocateBlock(AnimFrameBlock* block) const;
};
static_assert(offsetof(FacsAnimResource, m_blockCount) == 20);
static_assert(offsetof(FacsAnimResource, m_handle) == 544);
static_assert(sizeof(FacsAnimResource) == 556);
