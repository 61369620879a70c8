#pragma once

#include "Base/Math.h"

#include <cstdint>

struct AnimFrame;
struct AnimResource;
struct Skeleton;

// The way that a root bone has come, or the step that it takes.
struct RootMotion
{
    Vec3 m_translation = {};
    Quat m_rotation = QuatIdentity;
};
RootMotion BlendRootMotion(const RootMotion& from, const RootMotion& to, float t);

// Plays one animation: picks the pair of frames, and the place between them, that a phase means. Whoever
// plays it owns it. Streamed frames do not last: set the phase or frame in every frame that samples it.
struct AnimCtrl
{
    static constexpr int Loop = 2; // for SetPhase; any value but 0 loops

    AnimResource* m_pAnim;
    std::int32_t m_endFrame; // one past the last
    std::int32_t m_startFrame;
    std::int32_t m_boneCount;
    Skeleton* m_pSkeleton;
    float m_phase;
    float m_fraction; // from the frame towards the next one
    std::int32_t m_frame;
    std::int32_t m_nextFrame;
    AnimFrame* m_pFrameData; // null until a phase or frame is set: sampling then does nothing
    AnimFrame* m_pNextFrameData;

    // Null is an animation without frames.
    void Init(AnimResource* anim, int startFrame, Skeleton* skeleton);
    // 1 is the whole animation; below 0 counts as 0. Only a cyclic animation heeds `loop`, the others always
    // start again at 1. `hold` keeps the earlier frame. False, and nothing changed, for an empty animation.
    bool SetPhase(float phase, int loop, bool hold);
    void SetFrame(int frame);

    // The root bone at the phase, with all completed cycles.
    RootMotion SampleRootMotion() const;
};
