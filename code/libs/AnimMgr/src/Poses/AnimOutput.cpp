// A pose's buffers and matrices. PoseBlending.cpp has what fills its bones.
#include "AnimMgr/AnimOutput.h"

#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/Poses/PoseMath.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>

using namespace PoseMath;

namespace
{
// Starts inside out, so the first point sets both ends. A pose without bones keeps a minimum above
// its maximum.
struct Bounds
{
    Float4 m_min = Splat(FLT_MAX);
    Float4 m_max = Splat(-FLT_MAX);

    void Add(Float4 point)
    {
        m_min = _mm_min_ps(m_min, point);
        m_max = _mm_max_ps(m_max, point);
    }
    void StoreIn(AnimOutput* output) const
    {
        Store(&output->m_boundsMin, m_min);
        Store(&output->m_boundsMax, m_max);
    }
};

// Rounded up to 16 bytes, so that the next array in the block starts aligned for SSE: 5 floats
// take 32 bytes, not 20.
template<class T>
std::size_t GetArraySize(int count)
{
    return (count * sizeof(T) + 15) & ~std::size_t(15);
}

// Fills the next array of a block.
template<class T>
T* TakeArray(std::byte*& next, int count, const T& value)
{
    T* const array = reinterpret_cast<T*>(next);
    std::uninitialized_fill_n(array, count, value);
    next += GetArraySize<T>(count);
    return array;
}
}

void AnimOutput::Init(bool doubleBuffered, MemHeapId heap, int maxBones, Skeleton* skeleton,
                      int trajectoryBone)
{
    *this = {};
    m_heap = heap;
    m_maxBones = std::max(maxBones, 0);
    m_pSkeleton = skeleton;
    m_uniformWeight = 1;
    m_trajectoryBone = trajectoryBone;
    m_doubleBuffered = doubleBuffered;

    const int count = m_maxBones;
    // This sum and the TakeArray calls below must cover the same arrays. The first world matrices
    // start the block, and Term frees it through them. Without double buffering, both entries of a
    // pair point to one array, so indexing by frameCounter & 1 works either way.
    const std::size_t size =
        (doubleBuffered ? 2 : 1) * (GetArraySize<Matrix44>(count) + GetArraySize<Matrix44*>(count)) +
        GetArraySize<BoneLocal>(count) + GetArraySize<float>(count);
    std::byte* next = static_cast<std::byte*>(MemMgr::AllocChecked(size, "AnimSys:Animoutput", heap));
    m_pWorldMatrices[0] = TakeArray(next, count, MatrixIdentity);
    m_pWorldMatrices[1] = doubleBuffered ? TakeArray(next, count, MatrixIdentity) : m_pWorldMatrices[0];
    m_pPalettes[0] = TakeArray<Matrix44*>(next, count, nullptr);
    m_pPalettes[1] = doubleBuffered ? TakeArray<Matrix44*>(next, count, nullptr) : m_pPalettes[0];
    m_pLocals = TakeArray(next, count, BoneLocal());
    m_pBoneWeights = TakeArray(next, count, 1.0f);
    ResetPose();
}

void AnimOutput::Term()
{
    if (m_pWorldMatrices[0])
        MemMgr::Free(m_pWorldMatrices[0], m_heap);
    *this = {};
}

int AnimOutput::GetBoneCount() const
{
    return m_pSkeleton ? std::min(m_pSkeleton->m_boneCount, m_maxBones) : 0;
}

Matrix44* AnimOutput::GetWorldMatrices() const
{
    return m_pWorldMatrices[frameCounter & 1];
}

void AnimOutput::SetUniformWeight(float weight)
{
    // Weights from m_maskLength on equal m_uniformWeight, so if that stays, only the mask is
    // overwritten. After a mask of 20 on 100 bones, where the rest is 0, weight 0 writes 20 values
    // and weight 1 writes 100.
    std::fill_n(m_pBoneWeights, weight == m_uniformWeight ? m_maskLength : m_maxBones, weight);
    m_maskLength = 0;
    m_uniformWeight = weight;
}

void AnimOutput::SetBoneWeights(std::span<const float> weights)
{
    m_maskLength = std::min<int>(weights.size(), m_maxBones);
    m_uniformWeight = 0;
    std::fill(std::copy_n(weights.begin(), m_maskLength, m_pBoneWeights), m_pBoneWeights + m_maxBones, 0.0f);
}

void AnimOutput::ResetPose()
{
    Bounds bounds;
    m_buildStamp = 0;
    if (m_pSkeleton && m_pSkeleton->m_boneCount <= m_maxBones)
    {
        m_validBones = m_pSkeleton->m_boneCount;
        std::fill_n(GetWorldMatrices(), m_validBones, MatrixIdentity);
        std::fill_n(m_pPalettes[frameCounter & 1], m_validBones, nullptr);
        const SkeletonBone* const bones = m_pSkeleton->m_pBones;
        for (int i = 0; i < m_validBones; ++i)
        {
            // A bone without weight keeps the local transform it had and does not count for the
            // bounds.
            if (!(m_pBoneWeights[i] > 0))
                continue;
            const Float4 restPosition = Load(bones[i].m_bindMatrix).position;
            m_pLocals[i] = { bones[i].m_restRotation };
            if (bones[i].m_parent == -1)
                Store(&m_pLocals[i].m_translation, restPosition);
            bounds.Add(restPosition);
        }
    }
    bounds.StoreIn(this);
}

// Works from parents to children, so a parent must come before its children in the skeleton. Bones
// before firstBone keep their matrices, which must be current already, and are left out of the
// bounds.
void AnimOutput::BuildWorldMatrices(std::uint32_t stamp, const Matrix44& placement, int firstBone)
{
    Bounds bounds;
    m_buildStamp = stamp;
    if (const int count = std::min(m_validBones, GetBoneCount()); count > 0)
    {
        const SkeletonBone* const bones = m_pSkeleton->m_pBones;
        const int firstExtraBone = m_pSkeleton->m_boneCount - m_pSkeleton->m_extraBoneCount;
        const Float4 translationScale = Splat(m_pSkeleton->m_translationScale);
        Matrix44* const matrices = GetWorldMatrices();
        for (int i = firstBone; i < count; ++i)
        {
            const SkeletonBone& bone = bones[i];
            const BoneLocal& local = m_pLocals[i];
            // The extra bones at the end of the skeleton take only a rotation from the pose; their
            // place is the rest offset alone.
            Rows rows = i < firstExtraBone ? GetLocalRows(local) : GetRotationRows(local.m_rotation);
            rows.position = _mm_loadu_ps(&bone.m_restOffset.x);
            if (i < firstExtraBone)
                rows.position += Load(local.m_translation) * translationScale;
            // The trajectory bone is put at the placement itself, whatever its local transform and
            // parent.
            rows = i == m_trajectoryBone
                       ? Load(placement)
                       : rows * Load(bone.m_parent < 0 ? placement : matrices[bone.m_parent]);
            Store(&matrices[i], rows);
            bounds.Add(rows.position);
        }
    }
    bounds.StoreIn(this);
}

void AnimOutput::CopyPose(const AnimOutput& source)
{
    if (!m_pSkeleton)
        return;
    const int ownBones = m_pSkeleton->m_boneCount - m_pSkeleton->m_extraBoneCount;
    const int shared = std::min({ ownBones, m_maxBones, source.GetBoneCount() });
    std::copy_n(source.GetWorldMatrices(), shared, GetWorldMatrices());
    // The extra bones, and others that the source lacks, are built from this pose's own local
    // transforms under the copied parents. This stores the bounds of those bones alone, so the
    // source's bounds have to be taken afterwards.
    BuildWorldMatrices(m_buildStamp, MatrixIdentity, shared);
    m_boundsMin = source.m_boundsMin;
    m_boundsMax = source.m_boundsMax;
}

void AnimOutput::GetBounds(Vec3* min, Vec3* max) const
{
    *min = ToVec3(m_boundsMin);
    *max = ToVec3(m_boundsMax);
}

float AnimOutput::GetBonePitchFactor(int bone) const
{
    constexpr float FactorPerRadian = -5.729578f;
    if (bone == 0 || !HasBone(bone))
        return 0;
    Quat rotation = QuatIdentity;
    // Stops before bone 0, so the turn of the root does not count.
    for (; bone > 0; bone = m_pSkeleton->m_pBones[bone].m_parent)
        rotation = m_pLocals[bone].m_rotation * rotation;
    Matrix44 matrix;
    MatrixFromQuat(&matrix, rotation);
    const auto& m = matrix.m;
    // When the first row points almost along z, m[1][2] and m[2][2] both come near 0 and their
    // angle means nothing, so two other elements give it.
    const float pitch =
        std::hypot(m[0][0], m[0][1]) > 0.001f ? std::atan2(m[1][2], m[2][2]) : std::atan2(-m[2][1], m[1][1]);
    // A pitch of 0.1 radians gives -0.57; beyond about 0.175 either way, the result stays at the
    // limit.
    return std::clamp(pitch * FactorPerRadian, -1.0f, 1.0f);
}

void AnimOutput::TransformWorldMatrices(const Matrix44& transform)
{
    const Rows rows = Load(transform);
    for (Matrix44& matrix : std::span(GetWorldMatrices(), m_maxBones))
        Store(&matrix, Load(matrix) * rows);
}

// Turns the bone and everything below it about the pivot, in the world matrices only.
// BuildWorldMatrices would overwrite the result, so it has to run before this.
void AnimOutput::TransformSubtree(int bone, const Vec3& pivot, const Matrix44& transform)
{
    if (!HasBone(bone))
        return;
    Matrix44& matrix = GetWorldMatrices()[bone];
    for (int row = 0; row < 3; ++row)
        matrix.SetRow(row, transform.TransformDirection(matrix.GetRow(row)));
    matrix.SetTranslation(transform.TransformPoint(matrix.GetTranslation() - pivot) + pivot);

    const SkeletonBone* const bones = m_pSkeleton->m_pBones;
    for (int child = bones[bone].m_firstChild; child != -1; child = bones[child].m_nextSibling)
        TransformSubtree(child, pivot, transform);
}

void AnimOutput::BuildSkinMatrices()
{
    Matrix44* const matrices = GetWorldMatrices();
    Matrix44** const palette = m_pPalettes[frameCounter & 1];
    const int count = GetBoneCount();
    for (int i = 0; i < count; ++i)
    {
        const SkeletonBone& bone = m_pSkeleton->m_pBones[i];
        // The skinning matrix replaces the world matrix in place. So this belongs once after each
        // build, when nothing needs to read or change the world matrices any more.
        Store(&matrices[i], Load(bone.m_inverseBind) * Load(matrices[i]));
        if (bone.m_renderIndex >= 0 && bone.m_renderIndex < m_maxBones)
            palette[bone.m_renderIndex] = &matrices[i];
    }
}
