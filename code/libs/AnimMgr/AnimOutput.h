#pragma once

#include "Base/Math.h"
#include "Base/MemMgr.h"

#include <cstdint>

struct AnimCtrl;
struct Skeleton;

// A bone's place relative to its parent.
struct BoneLocal
{
    Quat m_rotation;
    Quat m_stretchRotation; // of the axes that the scale works along
    Vec4 m_scale;
    Vec4 m_translation;
};

// A pose under construction and its finished matrices, one set for each frame parity, so that the renderer
// reads the last one while the next is built.
struct AnimOutput
{
    MemHeapId m_heap;
    std::uint32_t m_buildStamp;
    std::int32_t m_maxBones;
    Skeleton* m_pSkeleton;
    float* m_pBoneWeights;
    float m_uniformWeight;
    std::int32_t m_maskLength;
    BoneLocal* m_pLocals;
    std::int32_t m_validBones;
    std::int32_t m_trajectoryBone; // pinned to the placement; -1: none
    Vec4 m_boundsMin;              // of the bone positions
    Vec4 m_boundsMax;
    Matrix44* m_pWorldMatrices[2];
    Matrix44** m_pPalettes[2]; // by the bones' render index
    std::uint32_t m_doubleBuffered;

    void Init(bool doubleBuffered, MemHeapId heap, int maxBones, Skeleton* skeleton, int trajectoryBone);
    void Term();
    void ResetPose();
    void BlendAnim(const AnimCtrl& ctrl, float weight);
    void BuildWorldMatrices(std::uint32_t stamp, const Matrix44& placement, int firstBone);
    void BuildSkinMatrices();
    void TransformSubtree(int bone, const Vec3& pivot, const Matrix44& transform);
    // Bends root and middle so that the end reaches the target. A zero hinge lets the pose choose the plane.
    void SolveTwoBoneIK(int rootBone, int middleBone, int endBone, const Vec3& target, const Vec3& hinge);
};
