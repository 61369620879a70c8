#pragma once

#include "AnimMgr/AnimKeyCodecs.h"
#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

struct StreamReadItem;

// A translation or scale of one bone in one frame.
struct AnimVectorKey
{
    Vec4 m_value;
    std::int32_t m_bone;
    std::uint32_t m_unused[3];
};
static_assert(sizeof(AnimVectorKey) == 32);
using AnimScaleKey = AnimVectorKey;
using AnimTranslationKey = AnimVectorKey;

// One frame. The packed rotation of every bone follows it; scales and translations are kept only for the
// bones that have one, in the order of the bones. In the file its pointers are distances from its start.
struct AnimFrame
{
    std::uint32_t m_size; // in bytes, up to the next frame of the block
    std::uint32_t m_scaleCount;
    std::uint32_t m_translationCount;
    Ptr32<AnimScaleKey> m_pScales;
    Ptr32<std::byte> m_pScaleRotations; // a packed stretch rotation for each scale
    Ptr32<AnimTranslationKey> m_pTranslations;
    std::uint32_t m_unused[2];

    const std::byte* GetRotationKey(const AnimKeyCodec& codec, int bone) const
    {
        return reinterpret_cast<const std::byte*>(this + 1) + bone * codec.m_keySize;
    }
    Quat GetRotation(const AnimKeyCodec& codec, int bone) const
    {
        Quat rotation;
        codec.Decode(&rotation, GetRotationKey(codec, bone));
        return rotation;
    }
    // False, with the values that change nothing, for a bone without such a key.
    bool GetScaleKey(const AnimKeyCodec& codec, int bone, Quat* stretchRotation, Vec4* scale) const;
    bool GetTranslationKey(int bone, Vec4* translation) const;
};
static_assert(sizeof(AnimFrame) == 32);

enum AnimBlockState : std::uint32_t
{
    ANIM_BLOCK_ABSENT = 0,
    ANIM_BLOCK_READY = 1,
    ANIM_BLOCK_REQUESTED = 2,
};

// Frames that lie back to back, each beginning with its size. StreamAnimMgr reads all blocks but the first.
struct AnimFrameBlock
{
    std::uint32_t m_size; // in bytes
    std::int32_t m_index;
    AnimBlockState m_state;
    Ptr32<StreamReadItem> m_pReadItem;
    Ptr32<std::byte> m_pFirstFrame;
    Ptr32<Ptr32<std::byte>> m_pFrames; // a slot for each frame; in the file from the start of the resource
};
static_assert(sizeof(AnimFrameBlock) == 24);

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
    AnimKeyFormat m_compressionType;
    float m_framesPerSecond;
    std::uint32_t m_cyclic;
    std::uint32_t m_unused108;
    std::int32_t m_blockCount;
    std::int32_t m_keysPerBlock;
    Ptr32<AnimFrameBlock> m_pBlocks; // in the file the distance from the start of the resource
    char m_name[512];
    GDBHandle m_handle;
    Ptr32<AnimFrame*(AnimResource* anim, int frame)> m_pfnGetFrame;

    const AnimKeyCodec& GetCodec() const { return AnimKeyCodecs[m_compressionType]; }
    // Perhaps an earlier one, while its block is being read.
    AnimFrame* GetFrame(int frame);

    // Once, at load; `size` is that of the resource's chunk. A damaged animation is left without frames,
    // since move trees point to it all the same.
    bool Relocate(std::size_t size);
    // Fills the frame table of a block whose data has come; false when that is damaged.
    bool RelocateBlock(AnimFrameBlock* block) const;
};
static_assert(sizeof(AnimResource) == 648);
static_assert(offsetof(AnimResource, m_framesPerSecond) == 100);
static_assert(offsetof(AnimResource, m_handle) == 636);
