#pragma once

#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"

#include <cmath>

// What the animations of all characters are made with. Angles are degrees, in the character's own axes: a
// pitch bends forwards, a yaw turns to the right, a roll leans to the right.

constexpr float FramesPerSecond = 30;

Matrix44 Turn(const Vec3& axis, float degrees);
Matrix44 Pitch(float degrees);
Matrix44 Yaw(float degrees);
Matrix44 Roll(float degrees);

// The pose in which each of these bones is turned so far away from its rest, whatever its parent does.
std::vector<BoneLocal> MakePose(const SkeletonData& skeleton, const std::vector<Matrix44>& turns);

// It eases from key to key; the first lies at 0. A key has m_seconds and m_pose, and a pose Mix and GetBones.
template<class Key>
AnimData EaseThrough(const std::vector<Key>& keys, int rootBone)
{
    AnimData anim = { .m_rootBone = rootBone };
    for (std::size_t key = 1; key < keys.size(); ++key)
    {
        const auto& from = keys[key - 1].m_pose;
        const int count = std::lround(keys[key].m_seconds * FramesPerSecond) - anim.m_frames.size();
        for (int frame = 0; frame < count; ++frame)
            anim.m_frames.push_back(
                from.Mix(from, keys[key].m_pose, Smoothstep(float(frame) / count)).GetBones());
    }
    anim.m_frames.push_back(keys.back().m_pose.GetBones());
    return anim;
}

// Its last frame is where the first comes again.
AnimData CloseCycle(AnimData anim);

// For an additive layer: how the animation differs from that pose.
AnimData Subtract(AnimData anim, const std::vector<BoneLocal>& base);

struct Footfall
{
    float m_along; // the heading
    float m_height;
    float m_pitch;
};

// Of a foot that does not slide while it stands. The phase counts from the moment at which it comes down; it
// stands for that share of the cycle.
Footfall GetFootfall(float cycleLength, float stance, float lift, float phase);
