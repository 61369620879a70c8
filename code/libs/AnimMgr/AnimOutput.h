#pragma once

#include "Base/Math.h"
#include "Base/MemMgr.h"

#include <cstdint>
#include <span>

struct AnimCtrl;
struct Skeleton;

// A bone's place relative to its parent.
struct BoneLocal
{
    Quat m_rotation = QuatIdentity;
    Quat m_stretchRotation = QuatIdentity; // of the axes that the scale works along
    Vec4 m_scale = { 1, 1, 1, 1 };
    Vec4 m_translation = {}; // from its place at rest
};

// From `a` at t = 0 to `b` at t = 1, along the shorter arc: how all poses mix their rotations.
Quat PoseQuatBlend(const Quat& a, const Quat& b, float t);

// A pose under construction and its finished matrices, one set for each frame parity, so that the renderer
// reads the last one while the next is built. One thread at a time. Each frame goes through, in this order:
// ResetPose, blends, BuildWorldMatrices, corrections such as IK, BuildSkinMatrices.
struct AnimOutput
{
    static constexpr int MaxPoseBones = 25;
    static constexpr std::uint8_t EndOfPoseBones = 255;

    MemHeapId m_heap;
    std::uint32_t m_buildStamp;
    std::int32_t m_maxBones;
    Skeleton* m_pSkeleton;
    float* m_pBoneWeights;     // every blend's weight is multiplied by these
    float m_uniformWeight;     // what they all are...
    std::int32_t m_maskLength; // ...from this one on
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

    void SetUniformWeight(float weight);
    void SetBoneWeights(std::span<const float> weights); // 0 for the bones beyond

    // The rest pose, for the bones that have weight.
    void ResetPose();

    void BlendAnim(const AnimCtrl& ctrl, float weight);
    // Without regard to the bone weights. With `turnRoot`, what bone 0 moves in the blend is turned.
    void BlendAnimWhole(const AnimCtrl& ctrl, float weight, bool turnRoot, const Quat& rootRotation);
    void AddAnim(const AnimCtrl& ctrl, float weight);
    // Only the listed bones: up to MaxPoseBones, or to EndOfPoseBones.
    void AddFramePose(const std::uint8_t* bones, const AnimCtrl& ctrl, float weight);
    void BlendPose(const AnimOutput& source, float weight);
    void AddPose(const AnimOutput& source, float weight);
    // The bones turn as they do in the source's world matrices, whatever their parents do here.
    void BlendPoseModelSpace(const AnimOutput& source, float weight);

    void BuildWorldMatrices(std::uint32_t stamp, const Matrix44& placement, int firstBone);
    // Takes over the source's world matrices, and builds the extra bones of its own skeleton onto them.
    void CopyPose(const AnimOutput& source);
    Matrix44* GetWorldMatrices() const; // of this frame
    void GetBounds(Vec3* min, Vec3* max) const;
    // How far the chain up to a bone bends about x: -1 from 10 degrees on, 1 from -10. 0 for bones 0 and -1.
    float GetBonePitchFactor(int bone) const;

    void TransformWorldMatrices(const Matrix44& transform);
    // Moves a bone and all below it, about the pivot.
    void TransformSubtree(int bone, const Vec3& pivot, const Matrix44& transform);
    // Bends root and middle so that the end reaches the target. A zero hinge lets the pose choose the plane.
    // Nothing when a bone is -1.
    void SolveTwoBoneIK(int rootBone, int middleBone, int endBone, const Vec3& target, const Vec3& hinge);

    // In place of the world matrices, so once after each build.
    void BuildSkinMatrices();

    // The bones that both the skeleton and the buffers have.
    int GetBoneCount() const;
    bool HasBone(int bone) const { return bone >= 0 && bone < GetBoneCount(); }
};
