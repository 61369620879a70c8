/*
 * Places an animation at a phase, where 1 is one full pass, and finds the two key frames around it
 * and the fraction between them. Init binds the animation and its range of frames; SetPhase or
 * SetFrame must then choose the frames before a pose can be sampled. Frames wrap around, but
 * m_phase keeps the whole passes, so that SampleRootMotion can add the root's travel for each of
 * them.
 */
#include "AnimMgr/AnimCtrl.h"

#include "AnimMgr/AnimResource.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <algorithm>

using namespace PoseMath;

RootMotion BlendRootMotion(const RootMotion& from, const RootMotion& to, float t)
{
    return { from.m_translation + (to.m_translation - from.m_translation) * t,
             PoseQuatBlend(from.m_rotation, to.m_rotation, t) };
}

void AnimCtrl::Init(AnimResource* anim, int startFrame, Skeleton* skeleton)
{
    *this = {};
    m_pAnim = anim;
    m_pSkeleton = skeleton;
    if (!anim)
        return;
    m_endFrame = anim->m_keyCount;
    m_boneCount = anim->m_boneCount;
    m_startFrame = startFrame >= 0 && startFrame < m_endFrame ? startFrame : 0;
}

bool AnimCtrl::SetPhase(float phase, int loop, bool hold)
{
    constexpr float MaxPhase = 1 << 23; // from here on a float has no fraction
    const int count = m_endFrame - m_startFrame;
    if (count < 1)
        return false;
    m_phase = phase > 0 ? std::min(phase, MaxPhase) : 0;

    // A cyclic animation also has an interval from its last frame back to the first. With 10
    // frames, phase 0.95 gives position 9.5, halfway between frames 9 and 0. Otherwise there are 9
    // intervals, and phase 0.5 lies between frames 4 and 5.
    const int intervals = m_pAnim->m_cyclic ? count : count - 1;
    const float position = intervals * m_phase;
    std::int64_t whole = static_cast<std::int64_t>(position);
    m_fraction = hold ? 0 : position - whole;
    // Without looping, it stops on the last frame instead of blending back to the first.
    if (m_pAnim->m_cyclic && !loop && whole >= count - 1)
    {
        whole = count - 1;
        m_fraction = 0;
    }
    const int frame = intervals > 0 ? whole % intervals : 0;
    m_frame = m_startFrame + frame;
    m_nextFrame = m_startFrame + (frame + 1) % count;
    m_pFrameData = m_pAnim->GetFrame(m_frame);
    m_pNextFrameData = m_pAnim->GetFrame(m_nextFrame);
    return true;
}

void AnimCtrl::SetFrame(int frame)
{
    if (m_endFrame < 1)
        return;
    m_phase = m_fraction = 0;
    m_frame = std::max(frame, 0) % m_endFrame;
    m_nextFrame = (m_frame + 1) % m_endFrame;
    m_pFrameData = m_pAnim->GetFrame(m_frame);
    m_pNextFrameData = m_pAnim->GetFrame(m_nextFrame);
}

RootMotion AnimCtrl::SampleRootMotion() const
{
    if (!m_pFrameData || m_pAnim->m_rootBone < 0)
        return {};
    const AnimResource& anim = *m_pAnim;
    const auto getRoot = [&](const AnimFrame& frame) -> RootMotion
    {
        Vec4 translation;
        frame.GetTranslationKey(anim.m_rootBone, &translation);
        return { ToVec3(translation), frame.GetRotation(anim.GetCodec(), anim.m_rootBone) };
    };
    const RootMotion end = { ToVec3(anim.m_rootEndTranslation), anim.m_rootEndRotation };
    // Past the last frame, the root heads for its end position, as the first frame would pull it
    // back to the start.
    RootMotion root = BlendRootMotion(getRoot(*m_pFrameData),
                                      m_nextFrame > m_frame ? getRoot(*m_pNextFrameData) : end, m_fraction);

    const Quat turn = end.m_rotation * Conjugate(anim.m_rootStartRotation);
    const Vec3 step = end.m_translation - ToVec3(anim.m_rootStartTranslation);
    // If a pass moves the root by 2 without turning it, phase 3.25 gives 0.5 from the frames plus
    // 3 * 2.
    for (int cycles = static_cast<int>(m_phase); cycles > 0; --cycles)
        root = { Rotate(turn, root.m_translation) + step, root.m_rotation * turn };
    return root;
}
