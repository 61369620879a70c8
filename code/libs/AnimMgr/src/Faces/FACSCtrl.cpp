/*
 * Plays face animations by blending poses into a skeleton's output. SetOutput marks the bones
 * under the face's root, and SetPoses then lists the marked bones that a pose moves, so the two
 * must run in that order. A track holds a place between two frames, which SetClock moves by time
 * and PlayTrackAtPhase sets outright. Update puts the marked bones back to the bind pose, adds the
 * poses with weights summed over the tracks, and takes the wrinkle weights from the same frames.
 */
#include "AnimMgr/FACSCtrl.h"

#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"

#include <algorithm>
#include <cstring>

void FacsTrack::SetPhase(float phase)
{
    if (m_frameCount < 1)
        return;
    // With 10 frames, phase 1.5 gives position 13.5: frame 3, next frame 4, fraction 0.5. The cap
    // keeps the cast within the integer's range, and a NaN counts as 0.
    const float position = (m_frameCount - 1) * phase;
    const std::int64_t whole = position > 0 ? static_cast<std::int64_t>(std::min(position, 1e15f)) : 0;
    m_phase = phase;
    m_fraction = position > 0 ? position - whole : 0;
    m_frame = whole % m_frameCount;
    m_nextFrame = (m_frame + 1) % m_frameCount;
    m_pFrameData = m_pFacsAnim->GetFrame(m_frame);
    m_pNextFrameData = m_pFacsAnim->GetFrame(m_nextFrame);
}

// The sum, over the running tracks, of a value that each frame has.
template<class GetValue>
static float SumTracks(std::span<const FacsTrack> tracks, GetValue getValue)
{
    float sum = 0;
    for (const FacsTrack& track : tracks)
        if (track.m_pFrameData)
        {
            const float from = getValue(*track.m_pFrameData);
            sum += from + (getValue(*track.m_pNextFrameData) - from) * track.m_fraction;
        }
    return sum;
}

void FACSCtrl::Reset()
{
    *this = {};
    // SetPoses writes just the bones it finds, so the end marks have to be there already.
    memset(m_poseBones, AnimOutput::EndOfPoseBones, sizeof m_poseBones);
}

void FACSCtrl::Term()
{
    AnimFree(m_pBoneMask);
}

void FACSCtrl::SetOutput(AnimOutput* output)
{
    m_pOutput = output;
    AnimFree(m_pBoneMask);
    m_pBoneMask = AnimAlloc<float>("Anim:FACSCtrl::m_pBoneMask", output->m_maxBones);
    bool found = false;
    for (int i = 0; i < output->GetBoneCount(); ++i)
    {
        const SkeletonBone& bone = output->m_pSkeleton->m_pBones[i];
        // The mask is handed down in one pass, so a parent has to come before its children in the
        // skeleton. Bones ahead of the root get 0.
        if (found)
            m_pBoneMask[i] = bone.m_parent < 0 ? 0 : m_pBoneMask[bone.m_parent];
        else
            m_pBoneMask[i] = found = _stricmp(bone.m_name, "FACs_joints_parent") == 0;
    }
}

int FACSCtrl::GetPoseCount() const
{
    return std::min(m_posesCtrl.m_endFrame, MaxPoses);
}

void FACSCtrl::SetPoses(AnimResource* poses)
{
    m_posesCtrl.Init(poses, 0, m_pOutput->m_pSkeleton);
    // The count stops at the end mark, so no listed bone index can be mistaken for it.
    const int boneCount =
        std::min<int>({ poses->m_boneCount, m_pOutput->m_maxBones, AnimOutput::EndOfPoseBones });
    for (int pose = 0; pose < GetPoseCount(); ++pose)
    {
        m_posesCtrl.SetFrame(pose);
        int count = 0;
        for (int bone = 0; bone < boneCount && count < AnimOutput::MaxPoseBones; ++bone)
            if (m_pBoneMask[bone] > 0 && PoseMovesBone(bone))
                m_poseBones[pose][count++] = bone;
    }
}

bool FACSCtrl::PoseMovesBone(int bone) const
{
    // Looks at the frame last chosen with SetFrame. A bone counts as unmoved when it has no scale
    // or translation key and its rotation is exactly the identity.
    const AnimFrame& frame = *m_posesCtrl.m_pFrameData;
    const AnimKeyCodec& codec = m_posesCtrl.m_pAnim->GetCodec();
    BoneLocal unused;
    const Quat rotation = frame.GetRotation(codec, bone);
    return frame.GetScaleKey(codec, bone, &unused.m_stretchRotation, &unused.m_scale) ||
           frame.GetTranslationKey(bone, &unused.m_translation) || rotation.x != 0 || rotation.y != 0 ||
           rotation.z != 0 || rotation.w != 1;
}

void FACSCtrl::StartTrack(int index, FacsAnimResource* anim, bool loop)
{
    if (index < 0 || index >= TrackCount)
        return;
    m_tracks[index] = { .m_pFacsAnim = anim,
                        .m_frameCount = anim->m_frameCount,
                        .m_msPerFrame = 1000.0f / anim->m_framesPerSecond,
                        .m_loop = loop,
                        .m_startTime = m_clock };
    m_tracks[index].SetPhase(0);
}

void FACSCtrl::StopTrack(int index)
{
    if (index >= 0 && index < TrackCount)
        m_tracks[index] = {};
}

void FACSCtrl::PlayTrackAtPhase(FacsAnimResource* anim, float phase)
{
    StartTrack(0, anim, true);
    m_tracks[0].SetPhase(phase);
}

void FACSCtrl::SetClock(std::int64_t milliseconds)
{
    m_clock = milliseconds;
    for (FacsTrack& track : m_tracks)
    {
        if (!track.m_pFacsAnim)
            continue;
        const float elapsed = m_clock - track.m_startTime - track.m_pFacsAnim->m_startOffset;
        const float phase = elapsed / (track.m_frameCount * track.m_msPerFrame);
        // 30 frames at 30 a second last 1000 ms, so 1500 ms gives phase 1.5, which a loop wraps in
        // SetPhase and a single run holds at 1. Until the start offset has passed, the first frame
        // stands.
        track.SetPhase(!(phase > 0) ? 0 : track.m_loop ? phase : std::min(phase, 1.0f));
    }
}

void FACSCtrl::Update()
{
    // The poses are laid over the bind pose, so it has to be restored first.
    ResetFaceBones();
    if (m_tracks[0].m_pFacsAnim || m_tracks[1].m_pFacsAnim)
        AddPoses();
    for (int i = 0; i < FacsFrame::WrinkleCount; ++i)
        m_wrinkleWeights[i] =
            std::clamp(SumTracks(m_tracks, [i](const FacsFrame& frame) { return frame.m_wrinkleWeights[i]; }),
                       -1.0f, 1.0f);
}

void FACSCtrl::ResetFaceBones()
{
    for (int i = 0; i < m_pOutput->GetBoneCount(); ++i)
    {
        if (m_pBoneMask[i] == 0)
            continue;
        const SkeletonBone* const bones = m_pOutput->m_pSkeleton->m_pBones;
        const int parent = bones[i].m_parent;
        BoneLocal& local = m_pOutput->m_pLocals[i] = {};
        // The bind matrix times the parent's inverse gives the rotation relative to the parent; a
        // bone without a parent uses its own matrix.
        QuatFromMatrix(parent < 0 ? bones[i].m_bindMatrix
                                  : bones[i].m_bindMatrix * bones[parent].m_inverseBind,
                       &local.m_rotation);
    }
}

void FACSCtrl::AddPoses()
{
    m_pOutput->SetBoneWeights(std::span(m_pBoneMask, m_pOutput->m_maxBones));
    for (int pose = 0; pose < GetPoseCount(); ++pose)
    {
        const float weight =
            SumTracks(m_tracks, [pose](const FacsFrame& frame) { return frame.GetPoseWeight(pose); });
        // Written this way, the test also skips a NaN. Tracks at 0.7 and 0.6 sum to 1.3, which
        // counts as 1 below.
        if (!(weight > 0))
            continue;
        m_posesCtrl.SetFrame(pose);
        m_pOutput->AddFramePose(m_poseBones[pose], m_posesCtrl, std::min(weight, 1.0f));
    }
}
