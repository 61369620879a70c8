#pragma once

#include <cstdint>

struct AnimFrame;
struct AnimResource;
struct Skeleton;

// Plays one animation: picks the pair of frames, and the place between them, that a phase means. Whoever
// plays it owns it.
struct AnimCtrl
{
    AnimResource* m_pAnim;
    std::int32_t m_endFrame; // one past the last
    std::int32_t m_startFrame;
    std::int32_t m_boneCount;
    Skeleton* m_pSkeleton;
    float m_phase;
    float m_fraction; // from the frame towards the next one
    std::int32_t m_frame;
    std::int32_t m_nextFrame;
    AnimFrame* m_pFrameData;
    AnimFrame* m_pNextFrameData;

    void Init(AnimResource* anim, int startFrame, Skeleton* skeleton);
    // 1 is the whole animation. False, and nothing changed, for an empty one.
    bool SetPhase(float phase, int loop, bool hold);
    void SetFrame(int frame);
};
