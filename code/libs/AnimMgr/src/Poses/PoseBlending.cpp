// All the ways in which animations and other poses get into a pose.
#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <algorithm>

using namespace PoseMath;

namespace
{
// Few bones are ever stretched.
inline bool AreEqual(const Quat& a, const Quat& b)
{
    return _mm_movemask_ps(_mm_cmpneq_ps(Load(a), Load(b))) == 0;
}

// All but the rotation.
inline void BlendPlace(BoneLocal* local, const BoneLocal& target, float weight)
{
    // The comparison is exact. Equal rotations would blend to themselves, so the costlier
    // quaternion blend is left out.
    if (!AreEqual(local->m_stretchRotation, target.m_stretchRotation))
        local->m_stretchRotation = PoseQuatBlend(local->m_stretchRotation, target.m_stretchRotation, weight);
    Store(&local->m_scale, Lerp(Load(local->m_scale), Load(target.m_scale), weight));
    Store(&local->m_translation, Lerp(Load(local->m_translation), Load(target.m_translation), weight));
}

void Blend(BoneLocal* local, const BoneLocal& target, float weight)
{
    // A full weight copies without reading what the bone held, so leftovers in a scratch pose
    // cannot come through.
    if (weight == 1)
    {
        *local = target;
        return;
    }
    local->m_rotation = PoseQuatBlend(local->m_rotation, target.m_rotation, weight);
    BlendPlace(local, target, weight);
}

// Blends bones into a pose. Their rotations wait until there are four: the last are done when this ends.
class Blender
{
public:
    // The last one to three rotations are written here, so a pose is complete only after its
    // Blender is gone. Scales and translations are in place at once.
    ~Blender()
    {
        if (m_count > 0)
            BlendRotations();
    }

    void operator()(BoneLocal* local, const BoneLocal& target, float weight)
    {
        if (weight == 1)
        {
            *local = target;
            return;
        }
        BlendPlace(local, target, weight);
        // Both rotations are copied, because Sampler reuses the sample it returns. The bone must
        // stay where it is, and must not be blended again, until its group of four is written.
        m_pRotations[m_count] = &local->m_rotation;
        m_from[m_count] = local->m_rotation;
        m_to[m_count] = target.m_rotation;
        m_weights[m_count] = weight;
        if (++m_count == 4)
            BlendRotations();
    }

private:
    void BlendRotations()
    {
        Quat blends[4];
        // Four blends are computed even when fewer wait. The other lanes then hold older or
        // initial values, and the loop below stores none of them.
        StoreFour(blends, BlendQuats(LoadFour(m_from), LoadFour(m_to), _mm_loadu_ps(m_weights)));
        for (int i = 0; i < m_count; ++i)
            *m_pRotations[i] = blends[i];
        m_count = 0;
    }

    int m_count = 0;
    Quat* m_pRotations[4];
    Quat m_from[4] = {};
    Quat m_to[4] = {};
    float m_weights[4] = {};
};

// Weakens the target first, by a blend from a fresh BoneLocal towards it, and then puts the result
// on top: rotations and scales multiply, translations add.
struct Adder
{
    void operator()(BoneLocal* local, const BoneLocal& target, float weight)
    {
        BoneLocal delta;
        Blend(&delta, target, weight);
        local->m_rotation = local->m_rotation * delta.m_rotation;
        local->m_stretchRotation = local->m_stretchRotation * delta.m_stretchRotation;
        Store(&local->m_scale, Load(local->m_scale) * Load(delta.m_scale));
        Store(&local->m_translation, Load(local->m_translation) + Load(delta.m_translation));
    }
};

// Finds the keys of ascending bones in one walk through a frame's sorted array.
class KeyCursor
{
public:
    KeyCursor(const AnimVectorKey* keys, std::uint32_t count) : m_pNext(keys), m_pEnd(keys + count) {}

    // Goes only forward: after bone 7, a question for bone 5 finds nothing. A found key is not
    // stepped over, so the same bone can be asked for twice, as BlendAnimWhole does with bone 0.
    const AnimVectorKey* Find(int bone)
    {
        while (m_pNext != m_pEnd && m_pNext->m_bone < bone)
            ++m_pNext;
        return m_pNext != m_pEnd && m_pNext->m_bone == bone ? m_pNext : nullptr;
    }

private:
    const AnimVectorKey* m_pNext;
    const AnimVectorKey* m_pEnd;
};

// The bones of an animation where its controller stands. Ask in ascending order.
class Sampler
{
public:
    // Both frames are dereferenced, so the controller must have been given a phase or a frame.
    // CountBones returns 0 otherwise, and callers then make no sampler.
    explicit Sampler(const AnimCtrl& ctrl)
        : m_codec(ctrl.m_pAnim->GetCodec()), m_from(*ctrl.m_pFrameData), m_to(*ctrl.m_pNextFrameData),
          m_boneCount(ctrl.m_boneCount), m_fraction(ctrl.m_fraction),
          m_isScaled(m_from.m_scaleCount > 0 || m_to.m_scaleCount > 0),
          m_fromTranslations(m_from.m_pTranslations, m_from.m_translationCount),
          m_toTranslations(m_to.m_pTranslations, m_to.m_translationCount)
    {
    }

    // Until the next call.
    const BoneLocal& Sample(int bone)
    {
        const auto getTranslation = [bone](KeyCursor& keys)
        {
            const AnimVectorKey* const key = keys.Find(bone);
            // A bone without a key stays at its rest offset, which BuildWorldMatrices adds.
            return key ? Load(key->m_value) : Splat(0);
        };
        Store(&m_sample.m_rotation, Load(GetRotation(bone)));
        Store(&m_sample.m_translation,
              Lerp(getTranslation(m_fromTranslations), getTranslation(m_toTranslations), m_fraction));
        if (m_isScaled)
            SampleScale(bone);
        return m_sample;
    }

private:
    const Quat& GetRotation(int bone)
    {
        // Rotations are decoded in groups of four: bone 6 is entry 2 of the group from bone 4. The
        // initial -1 matches no group, so the first question decodes one.
        if ((bone & ~3) != m_firstRotation)
            SampleRotations(bone & ~3);
        return m_rotations[bone & 3];
    }

    // Out of line: three calls of four find their rotation, and would pay for all the registers used here.
    [[gnu::noinline]] void SampleRotations(int firstBone)
    {
        m_firstRotation = firstBone;
        StoreFour(m_rotations,
                  BlendQuats(DecodeFour(m_from, firstBone), DecodeFour(m_to, firstBone), Splat(m_fraction)));
    }

    FourQuats DecodeFour(const AnimFrame& frame, int firstBone) const
    {
        const std::byte* keys = frame.GetRotationKey(m_codec, firstBone);
        std::byte lastKeys[4 * sizeof(Quat)] = {};
        // With 10 bones, the group from bone 8 has two keys. They are copied into a zeroed buffer,
        // so that four can be decoded without reading past the last bone's key.
        if (const int left = m_boneCount - firstBone; left < 4)
        {
            std::copy_n(keys, left * m_codec.m_keySize, lastKeys);
            keys = lastKeys;
        }
        float components[4][4];
        m_codec.DecodeFour(components, keys);
        return { _mm_loadu_ps(components[0]), _mm_loadu_ps(components[1]), _mm_loadu_ps(components[2]),
                 _mm_loadu_ps(components[3]) };
    }

    void SampleScale(int bone)
    {
        Quat fromAxes, toAxes;
        Vec4 from, to;
        m_from.GetScaleKey(m_codec, bone, &fromAxes, &from);
        m_to.GetScaleKey(m_codec, bone, &toAxes, &to);
        m_sample.m_stretchRotation = PoseQuatBlend(fromAxes, toAxes, m_fraction);
        Store(&m_sample.m_scale, Lerp(Load(from), Load(to), m_fraction));
    }

    const AnimKeyCodec& m_codec;
    const AnimFrame& m_from;
    const AnimFrame& m_to;
    const int m_boneCount;
    const float m_fraction;
    const bool m_isScaled;
    KeyCursor m_fromTranslations;
    KeyCursor m_toTranslations;
    int m_firstRotation = -1;
    Quat m_rotations[4]; // blended, from that bone on: four cost no more than one
    BoneLocal m_sample;
};

int CountBones(const AnimOutput& output, const AnimCtrl& ctrl)
{
    return ctrl.m_pFrameData ? std::min(output.m_maxBones, ctrl.m_boneCount) : 0;
}

// Returns the number of bones that the animation has for the output.
template<class Combine>
int CombineAnim(AnimOutput* output, const AnimCtrl& ctrl, float weight)
{
    const int count = CountBones(*output, ctrl);
    if (count == 0)
        return 0;
    Sampler sampler(ctrl);
    Combine combine;
    // Bones without weight are not even sampled, yet the returned count includes them. On return,
    // combine goes out of scope, and a Blender then writes its last rotations.
    for (int bone = 0; bone < count; ++bone)
        if (const float boneWeight = output->m_pBoneWeights[bone] * weight; boneWeight > 0)
            combine(&output->m_pLocals[bone], sampler.Sample(bone), boneWeight);
    return count;
}

template<class Combine>
void CombinePose(AnimOutput* output, const AnimOutput& source, float weight)
{
    const int count = std::min(source.m_validBones, output->GetBoneCount());
    Combine combine;
    for (int bone = 0; bone < count; ++bone)
        if (const float boneWeight = output->m_pBoneWeights[bone] * weight; boneWeight > 0)
            combine(&output->m_pLocals[bone], source.m_pLocals[bone], boneWeight);
    // This holds for added poses too, whereas AddAnim leaves the number of valid bones alone.
    output->m_validBones = std::max(output->m_validBones, count);
}

// What a bone's own transform must be under that parent, for it to turn as the world matrix does.
BoneLocal ExpressUnder(const Matrix44& parent, const Matrix44& world, const BoneLocal& local)
{
    Matrix44 fromParent;
    // A parent without an inverse, such as one scaled to 0, gives no answer, so the source's own
    // transform is used.
    if (!InvertAffine(&fromParent, parent))
        return local;
    AffineParts parts;
    DecomposeMatrix(world * fromParent, &parts);
    const Quat& rotation = parts.m_rotation;
    const float sign = parts.m_sign;
    return { { rotation.x * sign, rotation.y * sign, rotation.z * sign, rotation.w },
             parts.m_stretchRotation,
             { parts.m_scale.x, parts.m_scale.y, parts.m_scale.z, 1 },
             local.m_translation };
}
}

void AnimOutput::BlendAnim(const AnimCtrl& ctrl, float weight)
{
    m_validBones = std::max(m_validBones, CombineAnim<Blender>(this, ctrl, weight));
}

void AnimOutput::AddAnim(const AnimCtrl& ctrl, float weight)
{
    CombineAnim<Adder>(this, ctrl, weight);
}

// Ignores the bone weights: each bone of the animation takes the weight as it is. With turnRoot,
// the blended root position is also swung about a pivot, which is the old or the sampled position,
// whichever is nearer to the origin.
void AnimOutput::BlendAnimWhole(const AnimCtrl& ctrl, float weight, bool turnRoot, const Quat& rootRotation)
{
    const int count = CountBones(*this, ctrl);
    m_validBones = std::max(m_validBones, count);
    if (count == 0 || !(weight > 0))
        return;
    Sampler sampler(ctrl);
    // Has to be read before the loop overwrites the root.
    const Vec3 rootBefore = ToVec3(m_pLocals[0].m_translation);
    const Vec3 rootSampled = ToVec3(sampler.Sample(0).m_translation);
    Blender blend;
    for (int bone = 0; bone < count; ++bone)
        blend(&m_pLocals[bone], sampler.Sample(bone), weight);
    if (!turnRoot)
        return;
    Vec4& root = m_pLocals[0].m_translation;
    // With the root at (1, 0, 0) before, (3, 0, 0) sampled and weight 0.5, the root comes to (2,
    // 0, 0) and the pivot is (1, 0, 0), so an offset of (1, 0, 0) is turned.
    const Vec3 pivot = rootSampled.LengthSquared() < rootBefore.LengthSquared() ? rootSampled : rootBefore;
    Store(&root, Load(pivot + Rotate(rootRotation, ToVec3(root) - pivot), root.w));
}

void AnimOutput::AddFramePose(const std::uint8_t* bones, const AnimCtrl& ctrl, float weight)
{
    const int count = CountBones(*this, ctrl);
    // Each bone gets a new sampler, since the list may be in any order and a shared one could only
    // go up.
    for (int i = 0; i < MaxPoseBones && bones[i] != EndOfPoseBones; ++i)
        if (const int bone = bones[i]; bone < count)
            Adder()(&m_pLocals[bone], Sampler(ctrl).Sample(bone), m_pBoneWeights[bone] * weight);
}

void AnimOutput::BlendPose(const AnimOutput& source, float weight)
{
    CombinePose<Blender>(this, source, weight);
}

void AnimOutput::AddPose(const AnimOutput& source, float weight)
{
    CombinePose<Adder>(this, source, weight);
}

// Makes bones turn as they do in the source's world matrices, whatever their parents do here, so
// the source's matrices must be built first. This pose's own serve as working space and hold no
// usable positions afterwards, so BuildWorldMatrices has to follow.
void AnimOutput::BlendPoseModelSpace(const AnimOutput& source, float weight)
{
    const int count = std::min(source.m_validBones, GetBoneCount());
    Matrix44* const matrices = GetWorldMatrices();
    for (int bone = 0; bone < count; ++bone)
    {
        const int parent = m_pSkeleton->m_pBones[bone].m_parent;
        if (const float boneWeight = m_pBoneWeights[bone] * weight; boneWeight > 0)
        {
            const BoneLocal& own = source.m_pLocals[bone];
            // The parent is finished by now, so the bone is expressed under its parent's blended
            // turn and not under the source's. A bone without a parent needs no conversion.
            Blend(&m_pLocals[bone],
                  parent < 0 ? own : ExpressUnder(matrices[parent], source.GetWorldMatrices()[bone], own),
                  boneWeight);
        }
        // Its children need to know how it turns now, also when it has no weight. Positions do not matter.
        const Rows rows = GetLocalRows(m_pLocals[bone]);
        // BuildWorldMatrices puts this bone at the placement and ignores its local transform, so
        // here too its children get an unturned parent.
        if (bone == m_trajectoryBone)
            matrices[bone] = MatrixIdentity;
        else
            Store(&matrices[bone], parent < 0 ? rows : rows * Load(matrices[parent]));
    }
    m_validBones = std::max(m_validBones, count);
}
