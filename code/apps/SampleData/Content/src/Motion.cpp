/*
 * Builds the joint rotations and foot paths from which character animations are made. Pitch, Yaw
 * and Roll go through Turn, and MakePose converts such turns into rotations local to each parent.
 * CloseCycle and Subtract work on finished frames, and GetFootfall gives a foot's place at one
 * moment of a gait. No state is shared: each function works from its arguments.
 */
#include "SampleData/Content/src/Motion.h"

#include <algorithm>

Matrix44 Turn(const Vec3& axis, float degrees)
{
    Matrix44 matrix;
    MatrixFromQuat(&matrix, QuatFromAxisAngle(axis, degrees * DegreesToRadians));
    return matrix;
}

Matrix44 Pitch(float degrees)
{
    return Turn({ 1, 0, 0 }, degrees);
}

Matrix44 Yaw(float degrees)
{
    return Turn({ 0, 1, 0 }, degrees);
}

Matrix44 Roll(float degrees)
{
    return Turn({ 0, 0, -1 }, degrees);
}

std::vector<BoneLocal> MakePose(const SkeletonData& skeleton, const std::vector<Matrix44>& turns)
{
    const auto& bones = skeleton.GetBones();
    // Turns are in the own axes, the bones in those of the model.
    const auto getAxes = [&](int bone) { return bones[bone].m_bind * Yaw(180) * turns[bone] * Yaw(180); };
    std::vector<BoneLocal> pose(turns.size());
    // Bone 0 has no parent to be relative to and keeps its default; turns may not outnumber the
    // bones.
    for (std::size_t bone = 1; bone < pose.size(); ++bone)
    {
        Matrix44 toParent;
        MatrixInvertOrthonormal(&toParent, getAxes(bones[bone].m_parent));
        QuatFromMatrix(getAxes(bone) * toParent, &pose[bone].m_rotation);
    }
    return pose;
}

AnimData CloseCycle(AnimData anim)
{
    // Needs at least one frame: the root's last place is kept before that frame is dropped.
    const Vec4 end = anim.m_frames.back()[anim.m_rootBone].m_translation;
    anim.m_rootEnd.m_translation = { end.x, end.y, end.z };
    anim.m_frames.pop_back();
    anim.m_cyclic = true;
    return anim;
}

AnimData Subtract(AnimData anim, const std::vector<BoneLocal>& base)
{
    for (std::vector<BoneLocal>& frame : anim.m_frames)
        for (std::size_t bone = 0; bone < base.size(); ++bone)
        {
            const auto [x, y, z, w] = base[bone].m_rotation;
            const Vec4& from = base[bone].m_translation;
            Vec4& to = frame[bone].m_translation;
            // Negating x, y and z inverts a unit quaternion, so a frame equal to the base leaves
            // no rotation.
            frame[bone].m_rotation = QuatMultiply(frame[bone].m_rotation, { -x, -y, -z, w });
            to = { to.x - from.x, to.y - from.y, to.z - from.z, 0 };
        }
    return anim;
}

Footfall GetFootfall(float cycleLength, float stance, float lift, float phase)
{
    constexpr float HeelStrike = -16;
    constexpr float PushOff = 42;
    // With a cycle of 2 and a stance of 0.6, the standing foot goes from 0.6 ahead to 0.6 behind.
    const float reach = cycleLength * stance / 2;
    phase -= std::floor(phase);
    if (phase < stance)
    {
        const float t = phase / stance;
        const float pitch = HeelStrike * Smoothstep(std::max(1 - t / 0.25f, 0.0f)) +
                            PushOff * Smoothstep(std::max((t - 0.55f) / 0.45f, 0.0f));
        return { reach * (1 - 2 * t), 0, pitch };
    }
    // It leaves and meets the ground moving backwards, as the ground does.
    const float t = (phase - stance) / (1 - stance);
    // Gives both ends of the swing 0.7 of the ground's speed: this polynomial has slope 1 at t = 0
    // and t = 1, where Smoothstep is flat.
    const float follow = 0.7f * cycleLength * (1 - stance) * t * (1 - t) * (1 - 2 * t);
    const float arc = std::sin(Pi * std::pow(t, 0.8f));
    return { reach * (2 * Smoothstep(t) - 1) - follow, lift * arc,
             std::lerp(PushOff, HeelStrike, Smoothstep(t)) + 110 * lift * arc * (1 - t) };
}
