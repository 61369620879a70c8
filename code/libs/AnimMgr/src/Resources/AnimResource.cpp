/*
 * Looks up single bones' keys in compressed animation frames and readies loaded animations for use
 * in place. Relocate checks the header and has the first block's stored distances turned into
 * addresses by RelocateBlock, which also serves the blocks that are streamed in later. The key
 * lookups follow those addresses without checks of their own.
 */
#include "AnimMgr/AnimResource.h"

#include "AnimMgr/src/Resources/FrameBlocks.h"

// The place of the bone's key among the frame's, or -1.
static int FindKey(const AnimVectorKey* keys, std::uint32_t count, int bone)
{
    // Keys must be in ascending order of bone: among keys for 2, 5 and 9, the search for 4 stops
    // at 5.
    for (std::uint32_t i = 0; i < count && keys[i].m_bone <= bone; ++i)
        if (keys[i].m_bone == bone)
            return i;
    return -1;
}

bool AnimFrame::GetScaleKey(const AnimKeyCodec& codec, int bone, Quat* stretchRotation, Vec4* scale) const
{
    *stretchRotation = QuatIdentity;
    *scale = { 1, 1, 1, 1 };
    const int key = FindKey(m_pScales, m_scaleCount, bone);
    if (key < 0)
        return false;
    // The stretch rotations are a parallel array in the codec's key size, so the place found among
    // the scales serves for both.
    codec.Decode(stretchRotation, m_pScaleRotations + key * codec.m_keySize);
    *scale = m_pScales[key].m_value;
    return true;
}

bool AnimFrame::GetTranslationKey(int bone, Vec4* translation) const
{
    const int key = FindKey(m_pTranslations, m_translationCount, bone);
    *translation = key < 0 ? Vec4{} : m_pTranslations[key].m_value;
    return key >= 0;
}

AnimFrame* AnimResource::GetFrame(int frame)
{
    return FrameBlocks::LookUp<AnimFrame>(this, frame);
}

bool AnimResource::Relocate(std::size_t size)
{
    // These come first because RelocateBlock works out frame sizes from the bone count and the
    // codec.
    if (m_compressionType >= 0 && m_compressionType < ANIMKEY_FORMAT_COUNT && m_boneCount >= 0 &&
        m_rootBone >= -1 && m_rootBone < m_boneCount && FrameBlocks::Relocate(this, size, m_keyCount))
        return true;
    m_keyCount = m_boneCount = m_blockCount = 0;
    m_rootBone = -1;
    m_compressionType = ANIMKEY_FLOAT32X4;
    // The lack of a terminator may be what failed, and the name is still read as a string.
    m_name[sizeof m_name - 1] = '\0';
    return false;
}

bool AnimResource::RelocateBlock(AnimFrameBlock* block) const
{
    const std::int64_t keySize = GetCodec().m_keySize;
    return FrameBlocks::FillTable<AnimFrame>(
        block, m_keysPerBlock,
        [&](AnimFrame* frame)
        {
            const StoredImage image(frame, frame->m_size);
            // One rotation key per bone follows the header, so 64 bones with keys of 6 bytes need
            // 384 bytes beyond it. The 64-bit sum cannot wrap.
            return std::int64_t(sizeof *frame) + m_boneCount * keySize <= frame->m_size &&
                   image.Resolve(frame->m_pScales, frame, frame->m_scaleCount) &&
                   image.Resolve(frame->m_pScaleRotations, frame, frame->m_scaleCount * keySize) &&
                   image.Resolve(frame->m_pTranslations, frame, frame->m_translationCount);
        });
}
