/*
 * Hands out the frames of a face animation and reads pose weights, stored as half floats, from the
 * entries behind a frame's header. RelocateBlock checks the pose counts on which that reading
 * relies.
 */
#include "AnimMgr/FacsAnimResource.h"

#include "AnimMgr/src/Resources/FrameBlocks.h"

#include <bit>
#include <span>

// What is too small for a normal half counts as 0.
static float HalfToFloat(std::uint32_t half)
{
    const std::uint32_t exponent = half >> 10 & 31;
    if (exponent == 0)
        return 0;
    // Moves the exponent to the wider bias: 0x3C00 has 15, which becomes 127 and so 1.0. 31
    // becomes 255, which keeps infinities and NaNs.
    const std::uint32_t wideExponent = exponent == 31 ? 255 : exponent + 127 - 15;
    return std::bit_cast<float>((half & 0x8000) << 16 | wideExponent << 23 | (half & 0x3FF) << 13);
}

float FacsFrame::GetPoseWeight(int pose) const
{
    // Entries stand in ascending pose order, so a greater number ends the search.
    for (const PoseWeight& entry : std::span(reinterpret_cast<const PoseWeight*>(this + 1), m_poseCount))
        if (entry.m_pose >= pose)
            return entry.m_pose == pose ? HalfToFloat(entry.m_weight) : 0;
    return 0;
}

FacsFrame* FacsAnimResource::GetFrame(int frame)
{
    return FrameBlocks::LookUp<FacsFrame>(this, frame);
}

bool FacsAnimResource::Relocate(std::size_t size)
{
    return FrameBlocks::Relocate(this, size, m_frameCount);
}

bool FacsAnimResource::RelocateBlock(AnimFrameBlock* block) const
{
    return FrameBlocks::FillTable<FacsFrame>(
        block, m_keysPerBlock,
        [](const FacsFrame* frame)
        { return frame->m_poseCount <= (frame->m_size - sizeof *frame) / sizeof(FacsFrame::PoseWeight); });
}
