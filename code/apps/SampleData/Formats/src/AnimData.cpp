/*
 * Turns animation frames held in memory into pack resources: skeletal poses, facial pose weights
 * and wrinkle records. The first two share AddFramedResource, which cuts the frames into blocks,
 * keeps the first block in the resource's own pack, puts later ones into the stream's pack, and
 * calls back for the bytes of each frame. The Write that called it then completes the record it
 * returns. Records are reached through their Place once what they point to has been appended.
 */
#include "SampleData/Formats/AnimData.h"

#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "Base/Utils.h"

#include <algorithm>

namespace
{
void AddRotation(DataBlock& data, const AnimKeyCodec& codec, const Quat& rotation)
{
    codec.Encode(&data[data.Add<std::byte>(codec.m_keySize)], rotation);
}

// Each bone gets a rotation, but a scale or translation key only where it differs from 1 or 0;
// such a key carries the bone's index. If of 3 unscaled bones just the last is moved, the frame
// holds 3 rotations, no scale and one translation key with index 2.
void AddFrame(DataBlock& data, const AnimKeyCodec& codec, const std::vector<BoneLocal>& pose)
{
    // The w component is not compared, so a difference there alone adds no key.
    const auto isAll = [](const Vec4& v, float value)
    { return v.x == value && v.y == value && v.z == value; };
    const Place<AnimFrame> frame = data.Add<AnimFrame>();
    std::vector<AnimScaleKey> scales;
    std::vector<AnimTranslationKey> translations;
    for (int index = 0; const BoneLocal& bone : pose)
    {
        AddRotation(data, codec, bone.m_rotation);
        if (!isAll(bone.m_scale, 1))
            scales.push_back({ bone.m_scale, index });
        if (!isAll(bone.m_translation, 0))
            translations.push_back({ bone.m_translation, index });
        ++index;
    }
    // Adding nothing marks where the stretch rotations begin. They follow the order of the scale
    // keys and so need no index of their own.
    const Place<std::byte> stretches = data.Add<std::byte>(0);
    for (const AnimScaleKey& key : scales)
        AddRotation(data, codec, pose[key.m_bone].m_stretchRotation);
    data.Align(16);
    const Place<AnimScaleKey> scaleKeys = data.AddCopy(scales);
    const Place<AnimTranslationKey> translationKeys = data.AddCopy(translations);

    // Taken after the last Add, since the size spans all that was appended from the frame's start,
    // padding included.
    AnimFrame& record = data[frame];
    record.m_size = data.GetBytes().size() - frame.m_offset;
    record.m_scaleCount = scales.size();
    record.m_translationCount = translations.size();
    data.PointFrom(frame, record.m_pScales, scaleKeys);
    data.PointFrom(frame, record.m_pScaleRotations, stretches);
    data.PointFrom(frame, record.m_pTranslations, translationKeys);
}

// The pose weights follow the record directly, as pairs of a 16-bit pose number and a half float.
void AddFacsFrame(DataBlock& data, const FacsAnimData::Frame& source)
{
    const Place<FacsFrame> frame = data.Add<FacsFrame>();
    for (const auto& [pose, weight] : source.m_poseWeights)
        data[data.Add<FacsFrame::PoseWeight>()] = { static_cast<std::int16_t>(pose), FloatToHalf(weight) };
    data[frame].m_size = data.GetBytes().size() - frame.m_offset;
    data[frame].m_poseCount = source.m_poseWeights.size();
    std::ranges::copy(source.m_wrinkleWeights, data[frame].m_wrinkleWeights);
}

struct BlockKind
{
    GDBResType m_type;
    const char* m_pSuffix; // of the streamed blocks' names
    MemHeapId m_heap;
};

// Adds a resource with its name, its blocks and their frames. The rest of its record is the caller's.
template<class Resource, class AddFrameAt>
Resource& AddFramedResource(PackWriter& pack, const BlockKind& kind, const std::string& name,
                            const AnimStream& stream, int frameCount, AddFrameAt addFrameAt)
{
    // Without a stream pack all frames go into one block. Otherwise 10 frames at 4 per block give
    // 3 blocks: 0 to 3, 4 to 7, and 8 to 9. No frames still give one empty block, and the lower
    // limit of 1 keeps the division below valid.
    const int perBlock =
        std::max(stream.m_pPack ? std::min(stream.m_framesPerBlock, frameCount) : frameCount, 1);
    const int blockCount = std::max((frameCount + perBlock - 1) / perBlock, 1);
    PackPart firstBlock = pack.AddPart(kind.m_pSuffix + ("/" + name));
    DataBlock& data = pack.Add(kind.m_type, name);
    const Place<Resource> resource = data.Add<Resource>();
    const Place<AnimFrameBlock> blocks = data.Add<AnimFrameBlock>(blockCount);
    for (int index = 0; index < blockCount; ++index)
    {
        DataBlock& frames =
            index == 0 ? firstBlock.m_data
                       : stream.m_pPack->Add(name + ":" + std::to_string(index) + ":" + kind.m_pSuffix,
                                             { .m_heap = kind.m_heap });
        for (int frame = index * perBlock; frame < std::min((index + 1) * perBlock, frameCount); ++frame)
            addFrameAt(frames, frame);
        // One slot per possible frame, so a short last block has as many as the others.
        const auto slots = data.Add<Ptr32<std::byte>>(perBlock);
        AnimFrameBlock& block = data[blocks + index];
        block.m_size = frames.GetBytes().size();
        block.m_index = index;
        // Just the first block comes with the resource; the others are marked absent until they
        // are streamed.
        block.m_state = index == 0 ? ANIM_BLOCK_READY : ANIM_BLOCK_ABSENT;
        data.PointFrom(resource, block.m_pFrames, slots);
    }
    data.Refer(data[blocks].m_pFirstFrame, firstBlock.m_name);

    Resource& record = data[resource];
    record.m_blockCount = blockCount;
    record.m_keysPerBlock = perBlock;
    data.PointFrom(resource, record.m_pBlocks, blocks);
    // A longer name is cut. The copy writes no terminator, so the last byte is left alone for it.
    name.copy(record.m_name, sizeof record.m_name - 1);
    return record;
}
}

void AnimData::Write(PackWriter& pack, const std::string& name, const AnimStream& stream) const
{
    AnimResource& anim = AddFramedResource<AnimResource>(
        pack, { RESTYPE_ANIM, "frames", HEAP_ANIM }, name, stream, m_frames.size(),
        [this](DataBlock& data, int frame) { AddFrame(data, AnimKeyCodecs[m_format], m_frames[frame]); });
    anim.m_rootBone = m_rootBone;
    anim.m_keyCount = m_frames.size();
    // The first frame speaks for all, so every pose must have the same number of bones.
    anim.m_boneCount = m_frames.empty() ? 0 : m_frames[0].size();
    anim.m_compressionType = m_format;
    anim.m_framesPerSecond = m_framesPerSecond;
    anim.m_cyclic = m_cyclic;

    // Without a root bone, which a negative index means, the defaults stand in. With one, there
    // must be at least one frame.
    const BoneLocal start = m_rootBone < 0 ? BoneLocal() : m_frames.front()[m_rootBone];
    const BoneLocal last = m_rootBone < 0 ? BoneLocal() : m_frames.back()[m_rootBone];
    const Vec3& end = m_rootEnd.m_translation;
    anim.m_rootStartTranslation = start.m_translation;
    anim.m_rootStartRotation = start.m_rotation;
    // A cyclic animation ends at the separately given root end rather than at its last frame.
    anim.m_rootEndTranslation = m_cyclic ? ToVec4(end) : last.m_translation;
    anim.m_rootEndRotation = m_cyclic ? m_rootEnd.m_rotation : last.m_rotation;
}

void FacsAnimData::Write(PackWriter& pack, const std::string& name, const AnimStream& stream) const
{
    FacsAnimResource& anim = AddFramedResource<FacsAnimResource>(
        pack, { RESTYPE_FACSANIM, "facsframes", HEAP_FACS }, name, stream, m_frames.size(),
        [this](DataBlock& data, int frame) { AddFacsFrame(data, m_frames[frame]); });
    anim.m_frameCount = m_frames.size();
    anim.m_framesPerSecond = m_framesPerSecond;
    anim.m_startOffset = m_startOffset;
}

void AddWrinkleAnim(PackWriter& pack, const std::string& name, const std::vector<WrinkleRecord>& frames,
                    int bone)
{
    PackPart records = pack.AddPart("WRNKANM/" + name);
    records.m_data.AddCopy(frames);
    DataBlock& data = pack.Add(RESTYPE_WRINKLEANIM, name);
    WrinkleAnim& anim = data[data.Add<WrinkleAnim>()];
    anim.m_frameCount = frames.size();
    // With one record per frame, the frame count is simply the number of records.
    anim.m_recordsPerFrame = 1;
    anim.m_bone = bone;
    data.Refer(anim.m_pRecords, records.m_name);
}
