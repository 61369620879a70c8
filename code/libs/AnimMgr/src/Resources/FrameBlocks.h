#pragma once

// What the frame blocks of AnimResource and FacsAnimResource have in common.

#include "AnimMgr/AnimResource.h"
#include "AnimMgr/src/Resources/PackReferences.h"
#include "AnimMgr/src/Resources/StoredImage.h"

#include <algorithm>
#include <cstring>

namespace FrameBlocks
{
// Walks a block's frames into its table. `prepare` gets each, with its size checked, and may refuse it.
template<class Frame, class Prepare>
bool FillTable(AnimFrameBlock* block, int keysPerBlock, Prepare prepare)
{
    int count = 0;
    for (std::uint32_t offset = 0; offset < block->m_size; ++count)
    {
        const std::uint32_t left = block->m_size - offset;
        if (!block->m_pFirstFrame || count == keysPerBlock || left < sizeof(Frame))
            return false;
        Frame* const frame = reinterpret_cast<Frame*>(block->m_pFirstFrame + offset);
        if (frame->m_size < sizeof(Frame) || frame->m_size > left || !prepare(frame))
            return false;
        block->m_pFrames[count] = block->m_pFirstFrame + offset;
        offset += frame->m_size;
    }
    if (count == 0)
        return false;
    // A short block ends by repeating its last frame.
    std::fill(block->m_pFrames + count, block->m_pFrames + keysPerBlock, block->m_pFrames[count - 1]);
    return true;
}

template<class Resource>
bool Relocate(Resource* anim, std::size_t size, int frameCount)
{
    const StoredImage image(anim, size);
    const std::int64_t room = std::int64_t(anim->m_blockCount) * anim->m_keysPerBlock;
    if (frameCount < 0 || room < frameCount || room > INT32_MAX ||
        !memchr(anim->m_name, 0, sizeof anim->m_name) ||
        !image.Resolve(anim->m_pBlocks, anim, anim->m_blockCount))
        return false;
    for (int i = 0; i < anim->m_blockCount; ++i)
    {
        AnimFrameBlock& block = anim->m_pBlocks[i];
        block.m_state = i == 0 ? ANIM_BLOCK_READY : ANIM_BLOCK_ABSENT;
        if (!image.Resolve(block.m_pFrames, anim, anim->m_keysPerBlock))
            return false;
        // With a wrong block count, a frame table would be taken for further blocks.
        const void* const table = block.m_pFrames;
        const void* const tableEnd = block.m_pFrames + anim->m_keysPerBlock;
        if (table < anim->m_pBlocks + anim->m_blockCount && tableEnd > anim->m_pBlocks)
            return false;
    }
    if (frameCount == 0)
        return true;
    AnimFrameBlock* const first = anim->m_pBlocks;
    return PackReferences::IsArray(first->m_pFirstFrame, first->m_size) && anim->RelocateBlock(first);
}

template<class Frame>
Frame* GetFrame(const AnimFrameBlock& block, int slot)
{
    return reinterpret_cast<Frame*>(block.m_pFrames[slot].Get());
}

template<class Frame, class Resource>
Frame* LookUp(Resource* anim, int frame)
{
    if (anim->m_pfnGetFrame)
        return anim->m_pfnGetFrame(anim, frame);
    return GetFrame<Frame>(anim->m_pBlocks[0], std::min(frame, anim->m_keysPerBlock - 1));
}
}
