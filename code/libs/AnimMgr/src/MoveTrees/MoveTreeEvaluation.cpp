// How the nodes of a state make its pose, its root motion and its length.
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

using namespace PoseMath;

namespace
{
// A cross-fade takes two poses and each blend that mixes takes two more. Inside a cross-fade,
// seven blends can therefore nest (2 + 7 * 2 = 16) before EvaluateBlend has to settle for one
// input.
constexpr int StackSize = 16;

// They all use the bone weights of the first.
AnimOutput* s_pStack;
// Index of the next free pose. It is shared by all controllers, like the poses, so evaluations
// must not overlap on different threads.
int s_stackTop;

// A pose of the stack, for a scope.
class ScratchPose
{
public:
    static bool IsRoomFor(int count) { return s_stackTop + count <= StackSize; }

    explicit ScratchPose(Skeleton* skeleton) : m_pose(s_pStack[s_stackTop++])
    {
        m_pose.m_pSkeleton = skeleton;
        // Only the count is cleared. The bones still hold what the last user left, so the first
        // blend into the pose must have weight 1, which overwrites them.
        m_pose.m_validBones = 0;
    }
    ~ScratchPose() { --s_stackTop; }
    ScratchPose(const ScratchPose&) = delete;
    ScratchPose& operator=(const ScratchPose&) = delete;

    AnimOutput& m_pose;
};

// The two inputs of a blend between which a weight lies. Outside 0 to 1, the fraction is too.
struct InputPair
{
    // Expects at least two inputs. With four, weight 0.5 gives position 1.5: inputs 1 and 2,
    // fraction 0.5. Weight 1 gives position 3, but the first input is held at 2, so the pair stays
    // within the array and the fraction becomes 1.
    InputPair(const StateBlend& blend, float weight)
    {
        const float position = std::isfinite(weight) ? weight * (blend.m_numInputs - 1) : 0;
        const int first = static_cast<int>(std::clamp(position, 0.0f, blend.m_numInputs - 2.0f));
        m_pFirst = &blend.m_inputs[first];
        m_pSecond = m_pFirst + 1;
        m_fraction = position - first;
    }

    const NodeRef* m_pFirst;
    const NodeRef* m_pSecond;
    float m_fraction;
};
}

void MoveTreeCtrl::InitAnimOutputStack()
{
    FreeAnimOutputStack();
    s_pStack = AnimAlloc<AnimOutput>("MoveTreeCtrl:AnimOuputStack", StackSize);
    s_stackTop = 0;
    for (AnimOutput& pose : std::span(s_pStack, StackSize))
    {
        pose.Init(false, AnimMgr::Heap, MaxBones, nullptr, -1);
        // Setting the weights of the first pose is now enough for all. The pose's own array needs
        // no separate free, as it is part of the one block that Term frees.
        pose.m_pBoneWeights = s_pStack[0].m_pBoneWeights;
    }
}

void MoveTreeCtrl::FreeAnimOutputStack()
{
    if (s_pStack)
        for (AnimOutput& pose : std::span(s_pStack, StackSize))
            pose.Term();
    AnimFree(s_pStack);
}

void MoveTreeCtrl::SetBoneWeights(std::span<const float> weights)
{
    m_output.SetBoneWeights(weights);
    // All or nothing there: a part would let through what another character left in the stack.
    s_pStack->SetBoneWeights(weights);
    // A weight of 0.3 becomes 1 here and stays 0.3 in m_output, so it counts when a pose goes into
    // m_output and not already in the stack.
    for (float& weight : std::span(s_pStack->m_pBoneWeights, s_pStack->m_maskLength))
        weight = weight > 0;
}

void MoveTreeCtrl::SetUniformBoneWeight(float weight)
{
    m_output.SetUniformWeight(weight);
    s_pStack->SetUniformWeight(weight > 0);
}

void MoveTreeCtrl::CheckSkeleton()
{
    const Skeleton& skeleton = *m_pCommonInfo->m_pSkeleton;
    if (skeleton.m_boneCount > MaxBones)
        FATAL("%s has %d bones, maximum is %d", GameDB::GetName(&skeleton.m_handle), skeleton.m_boneCount,
              MaxBones);
}

// Puts the current state into m_output with weight 1, then the next state over it with the fade's
// weight. Evaluating a state fires its markers, whose callbacks can change the fade itself, so
// m_nextState is looked at only after the current state is done.
RootMotion MoveTreeCtrl::EvaluateCrossFade()
{
    const ScratchPose from(m_output.m_pSkeleton);
    const ScratchPose to(m_output.m_pSkeleton);
    const RootMotion fromMotion = EvaluateState(m_current, &from.m_pose);
    m_output.BlendPose(from.m_pose, 1);
    if (m_nextState == -1) // a marker's callback has forced a state
        return fromMotion;

    const MoveTreeTransition* const transition =
        m_transition < 0 ? nullptr : &m_pTree->m_pTransitions[m_transition];
    // In sync, the next state takes over both phases of the current one, so they cover the same
    // stretch. A held state gets two equal phases: an empty step, in which no marker fires and the
    // root does not move.
    if (transition && transition->m_stayInSync)
        m_next = { m_next.m_pState, m_time, m_current.m_phase, m_current.m_previousPhase };
    else if (transition && transition->m_holdFirstFrame)
        m_next = { m_next.m_pState, m_time, m_next.m_phase, m_next.m_phase };
    else
        Advance(&m_next);
    // A length of 0 must not be divided by; the fade is then complete at once. Started at 10 with
    // length 20, the weight at time 15 is 5 / 20 = 0.25.
    const float weight =
        m_blendLength == 0 ? 1 : std::min(static_cast<float>(m_time - m_blendStart) / m_blendLength, 1.0f);
    const RootMotion toMotion = EvaluateState(m_next, &to.m_pose);
    m_output.BlendPose(to.m_pose, weight);
    return BlendRootMotion(fromMotion, toMotion, weight);
}

// The order matters: EvaluateAnim leaves the name of the animation it sampled in m_pEventText, and
// FireMarkers passes it on. After a blend, it is the name of the last animation sampled.
RootMotion MoveTreeCtrl::EvaluateState(const StatePlayback& playback, AnimOutput* output)
{
    m_pEventText = nullptr;
    const RootMotion motion = EvaluateNode(playback.m_pState->m_output, playback, output);
    FireMarkers(playback);
    return motion;
}

void MoveTreeCtrl::FireMarkers(const StatePlayback& playback)
{
    constexpr float LastMarkerPhase = 0.9998f; // just before the phase at which a state rests

    // A callback may put another state in the playback's place.
    const StatePlayback played = playback;
    for (const StateMarker& marker : played.m_pState->GetMarkers())
    {
        // A marker's position lies within one pass, so it is moved to the pass of the previous
        // phase: for a step from 2.3 to 2.5, a marker at 0.4 is compared as 2.4.
        float position = marker.m_position + std::trunc(played.m_previousPhase);
        if (!played.m_pState->m_looped && position > StatePlayback::EndPhase)
            position = LastMarkerPhase;
        // The start counts and the end does not, so a marker on the border of two adjoining steps
        // fires in only one of them.
        if (!(played.m_previousPhase <= position && position < played.m_phase))
            continue;
        if (marker.m_value < 0)
            m_pCommonInfo->MarkEvent(marker.m_event);
        else
            m_pCommonInfo->FireEvent(marker.m_event, marker.m_value, m_pEventText);
        if (playback.m_pState != played.m_pState)
            return;
    }
}

RootMotion MoveTreeCtrl::EvaluateNode(const NodeRef& node, const StatePlayback& playback, AnimOutput* output)
{
    const MoveTree::State& state = *playback.m_pState;
    switch (node.m_type)
    {
    case MOVETREE_NODE_ANIMATION:
        return EvaluateAnim(state.m_pAnimData[node.m_index], playback, output);
    case MOVETREE_NODE_BLEND:
        return EvaluateBlend(state.m_pBlend[node.m_index], playback, output);
    case MOVETREE_NODE_SELECT:
        return EvaluateSelect(state.m_pSelect[node.m_index], playback, output);
    default:
        return {};
    }
}

RootMotion MoveTreeCtrl::EvaluateAnim(const StateAnim& anim, const StatePlayback& playback,
                                      AnimOutput* output)
{
    AnimCtrl& ctrl = m_pAnimCtrls[anim.m_animCtrl];
    if (!ctrl.SetPhase(playback.m_phase, AnimCtrl::Loop, false))
        return {};
    m_pEventText = ctrl.m_pAnim->m_name;
    // This comes before the root motion, because ExtractRootMotion moves the controller back to
    // the previous phase.
    output->BlendAnim(ctrl, 1);
    return ExtractRootMotion(&ctrl, playback.m_previousPhase, playback.m_phase);
}

RootMotion MoveTreeCtrl::EvaluateBlend(const StateBlend& blend, const StatePlayback& playback,
                                       AnimOutput* output)
{
    constexpr float Negligible = 0.01f;
    if (blend.m_numInputs < 2)
        return blend.m_numInputs == 0 ? RootMotion() : EvaluateNode(blend.m_inputs[0], playback, output);

    const InputPair inputs(blend, GetSourceValue(blend.m_weight, *playback.m_pState));
    const float fraction = inputs.m_fraction;
    // At a fraction of 0.005 or 0.995, one input is close enough and costs no stack poses. The
    // nearer one also serves when the stack is full. A negative fraction ends here too, so a blend
    // can go beyond its second input but not before its first.
    if (fraction < Negligible || std::fabs(1 - fraction) < Negligible || !ScratchPose::IsRoomFor(2))
        return EvaluateNode(fraction < 0.5f ? *inputs.m_pFirst : *inputs.m_pSecond, playback, output);

    const ScratchPose first(m_output.m_pSkeleton);
    const ScratchPose second(m_output.m_pSkeleton);
    const RootMotion firstMotion = EvaluateNode(*inputs.m_pFirst, playback, &first.m_pose);
    const RootMotion secondMotion = EvaluateNode(*inputs.m_pSecond, playback, &second.m_pose);
    // Where the first has no bones, the second must not be mixed with what another character left there.
    if (second.m_pose.m_validBones > std::max(first.m_pose.m_validBones, output->m_validBones))
        output->BlendPose(second.m_pose, 1);
    output->BlendPose(first.m_pose, 1);
    output->BlendPose(second.m_pose, fraction);
    return BlendRootMotion(firstMotion, secondMotion, fraction);
}

RootMotion MoveTreeCtrl::EvaluateSelect(const StateSelect& select, const StatePlayback& playback,
                                        AnimOutput* output)
{
    if (select.m_numInputs == 0)
        return {};
    // A new choice is made only when a pass ends, or a random source would switch inputs in the
    // middle of one. From phase 2.9 to 3.1, 3.1 - 2 is at least 1, so it is made; from 2.3 to 2.5
    // it is not.
    if (select.m_numInputs > 1 && playback.m_phase - std::trunc(playback.m_previousPhase) >= 1)
        m_pSelectValues[select.m_selectVal] = GetSourceValue(select.m_source, *playback.m_pState);
    return EvaluateNode(GetSelectedInput(select), playback, output);
}

// Rounds to the nearest input. Of three, value 0.2 gives 0.4 + 0.5 and so input 0, value 0.3 gives
// 0.6 + 0.5 and so input 1. NaN counts as 0. Callers make sure that there is an input.
const NodeRef& MoveTreeCtrl::GetSelectedInput(const StateSelect& select) const
{
    const float value = m_pSelectValues[select.m_selectVal];
    const float position = (value > 0 ? std::min(value, 1.0f) : 0) * (select.m_numInputs - 1);
    return select.m_inputs[static_cast<int>(position + 0.5f)];
}

RootMotion MoveTreeCtrl::ExtractRootMotion(AnimCtrl* ctrl, float previousPhase, float phase) const
{
    if (m_skipRootMotion || ctrl->m_pAnim->m_rootBone < 0)
        return {};
    // Both phases lose the same whole passes. From 7.9 to 8.1, the root is sampled at 0.9 and 1.1;
    // SampleRootMotion adds one pass to the second, so the step runs on across the seam.
    const auto sample = [ctrl, passes = std::trunc(previousPhase)](float at)
    {
        ctrl->SetPhase(at - passes, AnimCtrl::Loop, false);
        return ctrl->SampleRootMotion();
    };
    const RootMotion from = sample(previousPhase);
    const RootMotion to = sample(phase);
    const Vec3 step = (to.m_translation - from.m_translation) * ctrl->m_pSkeleton->m_translationScale;
    // The step is turned out of the animation's axes into those of the root at the end of the
    // step, so it does not depend on how far the animation has turned by then.
    return { Rotate(Conjugate(to.m_rotation), step), to.m_rotation * Conjugate(from.m_rotation) };
}

float MoveTreeCtrl::GetSourceValue(const NodeRef& source, const MoveTree::State& state) const
{
    switch (source.m_type)
    {
    case MOVETREE_NODE_PARAM:
        return m_pCommonInfo->GetParam(source.m_index);
    case MOVETREE_NODE_CURVE:
    {
        const StateCurve& curve = state.m_pCurve[source.m_index];
        const float value =
            Math_EvalCurve(curve.m_pKeys, curve.m_numKeys, GetSourceValue(curve.m_source, state));
        return value > 0 ? std::min(value, 1.0f) : 0;
    }
    case MOVETREE_NODE_RANDOM:
        return rand() / 32767.0f;
    default:
        return 0;
    }
}

// The length of one pass in frames of StatePlayback, with the playback rate worked in. At rate 0
// no pass ends, hence the infinity, which callers have to expect.
float MoveTreeCtrl::GetNodeLength(const NodeRef& node, const MoveTree::State& state) const
{
    if (m_playbackRate == 0)
        return INFINITY;
    switch (node.m_type)
    {
    case MOVETREE_NODE_ANIMATION:
    {
        const StateAnim& anim = state.m_pAnimData[node.m_index];
        const AnimCtrl& ctrl = m_pAnimCtrls[anim.m_animCtrl];
        const int frames = ctrl.m_endFrame - ctrl.m_startFrame;
        // An override wins over the frames; otherwise 60 frames at 30 per second are 2 seconds.
        // Without frames, m_pAnim is not read.
        const float seconds = anim.m_overrideLength > 0 ? anim.m_overrideLength
                              : frames > 0              ? frames / ctrl.m_pAnim->m_framesPerSecond
                                                        : 0;
        return seconds * StatePlayback::FramesPerSecond / m_playbackRate;
    }
    case MOVETREE_NODE_BLEND:
    {
        const StateBlend& blend = state.m_pBlend[node.m_index];
        if (blend.m_numInputs < 2)
            return blend.m_numInputs == 0 ? 0 : GetNodeLength(blend.m_inputs[0], state);
        // An input of a single frame is a pose, which takes as long as its neighbour.
        const InputPair inputs(blend, GetSourceValue(blend.m_weight, state));
        const float firstLength = GetNodeLength(*inputs.m_pFirst, state);
        const float secondLength = GetNodeLength(*inputs.m_pSecond, state);
        // Lengths 1 and 40 give 40 at both ends, so the fraction changes nothing. Lengths 30 and
        // 40 at fraction 0.5 give 35.
        const float from = firstLength > 1 ? firstLength : secondLength;
        const float to = secondLength > 1 ? secondLength : from;
        return from + (to - from) * inputs.m_fraction;
    }
    case MOVETREE_NODE_SELECT:
    {
        const StateSelect& select = state.m_pSelect[node.m_index];
        return select.m_numInputs == 0 ? 0 : GetNodeLength(GetSelectedInput(select), state);
    }
    default:
        return 0;
    }
}
