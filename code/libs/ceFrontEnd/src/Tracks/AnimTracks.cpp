// Tracks that play animations, and those that work with a model's bones.
#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "AnimMgr/Skeleton.h"
#include "TrackHandlers.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"
#include "gfx/Gfx.h"

#include <cmath>

using namespace CeMath;

namespace
{
// Evaluates a movie's tracks for clips, facial animations, cameras and bones at the times in the
// given state. Each handler resolves its objects relative to the track and leaves early when one
// is missing. It then works out a weight and a pose or phase from the track's curves and keys.
// Clip, phase, attachment and look-at tracks post requests to CeFrontEndMgr, while camera and bone
// tracks blend into their target at once. Bone tracks sample through one shared pose, which grows
// on demand and which Shutdown frees.
constexpr float LastPhase = 0.9999f; // at 1 an animation starts again
constexpr float CameraKeysPerSecond = 30;
// The shared pose gets room for at least this many bones, so that small skeletons do not make it
// grow step by step.
constexpr int UsualBoneCount = 11;

AnimOutput s_pose; // of all tracks that sample one themselves

CeGameLink* AsModel(CeObject* object)
{
    // Null stands for a missing object and for one of another type, so callers need a single test.
    return object && object->m_type == CE_OBJECT_MODEL ? static_cast<CeGameLink*>(object) : nullptr;
}

// A damaged one has no keys.
bool IsPlayable(const AnimResource* anim)
{
    return anim && anim->m_keyCount > 0;
}

float GetLength(int intervals, float perSecond)
{
    // In seconds. The small value in place of zero keeps callers, which divide by it, from
    // dividing by zero.
    return intervals > 0 && perSecond > 0 ? intervals / perSecond : 0.001f;
}

float GetLength(const AnimResource& anim)
{
    // A cyclic animation also has an interval from its last key back to the first: at 30 per
    // second, 30 keys last one second, while one that is not cyclic needs 31.
    return GetLength(anim.m_cyclic ? anim.m_keyCount : anim.m_keyCount - 1, anim.m_framesPerSecond);
}

template<class Track>
float GetPhase(const Track& track, float movieTime, float length)
{
    const float time = ApplyCurve(track, track.m_timeCurve, (movieTime - track.m_start) / track.m_duration);
    // With scaling the curve's value is the phase itself, so the clip fills the track. Otherwise
    // it becomes seconds of the clip: halfway through a track of 4 seconds with a linear curve, a
    // clip of 2 seconds is at 4 * 0.5 / 2 = 1.
    return track.m_timing == CE_TIMING_SCALE ? time : track.m_duration * time / length;
}

float GetFraction(float phase)
{
    // Rounding down keeps negative phases in range too: -0.25 becomes 0.75.
    return phase - std::floor(phase);
}

Matrix44 SampleBone(const CeAnimBoneTrack& track, float phase)
{
    Skeleton* const skeleton = track.m_pSkeleton;
    if (s_pose.m_maxBones < skeleton->m_boneCount)
    {
        // Frees the smaller pose before Init makes a larger one.
        CeTracks::Shutdown();
        s_pose.Init(false, HEAP_MAIN, std::max(skeleton->m_boneCount, UsualBoneCount), skeleton, -1);
    }
    // The pose may have been made for another skeleton, so it is pointed at this one for each
    // sample.
    s_pose.m_pSkeleton = skeleton;

    AnimCtrl ctrl;
    ctrl.Init(track.m_pAnim, 0, skeleton);
    ctrl.SetPhase(phase, 0, false);
    // The pose still holds the last sample, so it is reset before the blend, and the matrices are
    // built after it.
    s_pose.ResetPose();
    s_pose.BlendAnim(ctrl, 1);
    // With the identity as the root, the result is relative to the model and not to its place in
    // the world.
    s_pose.BuildWorldMatrices(frameCounter, MatrixIdentity, 0);
    return s_pose.GetWorldMatrices()[track.m_bone];
}
}

void CeTracks::Shutdown()
{
    // A bone count above 0 marks a pose that has been set up. Emptying it afterwards permits a
    // second call, and SampleBone then sets it up anew.
    if (s_pose.m_maxBones > 0)
        s_pose.Term();
    s_pose = {};
}

void TrackAnimClip(CeAnimClipTrack& track, const TrackEvalState& state)
{
    CeGameLink* const model = AsModel(track.m_model.From(&track));
    const float weight = GetTrackWeight(track, track.m_weight, state);
    if (!IsPlayable(track.m_pAnim) || !model || weight == 0)
        return;
    const float length = GetLength(*track.m_pAnim);
    const float phase = GetPhase(track, state.m_time, length);
    const float oldPhase = GetPhase(track, state.m_oldTime, length);
    // A looping clip is posted with a phase that may pass 1; the other timings hold just short of
    // the end.
    if (track.m_timing == CE_TIMING_LOOP)
        CeFrontEndMgr::PostAnimStackClip(
            model, track.m_pAnim, weight, phase,
            std::max(phase + GetPhase(track, state.m_newTime, length) - oldPhase, 0.0f), true,
            track.m_rootMotionFlags);
    else
        CeFrontEndMgr::PostAnimStackClip(model, track.m_pAnim, weight, std::min(phase, LastPhase),
                                         std::clamp(oldPhase, 0.0f, LastPhase), false,
                                         track.m_rootMotionFlags);
}

void TrackAnimPhase(CeAnimPhaseTrack& track, const TrackEvalState& state)
{
    CeGameLink* const model = AsModel(track.m_model.From(&track));
    FacsAnimResource* const anim = track.m_pAnim;
    const float weight = GetTrackWeight(track, track.m_weight, state);
    if (!anim || anim->m_frameCount <= 0 || !model || weight == 0)
        return;
    const float length = GetLength(anim->m_frameCount - 1, static_cast<float>(anim->m_framesPerSecond));
    // Time is counted in lengths of the animation and not of the track, so the value can pass 1.
    // It is then wrapped for a loop and otherwise held at the end.
    const float phase = ApplyCurve(track, track.m_timeCurve, (state.m_newTime - track.m_start) / length);
    CeFrontEndMgr::PostAnimStackPhase(model, anim, weight,
                                      track.m_loops ? GetFraction(phase) : std::clamp(phase, 0.0f, 1.0f),
                                      track.m_loops);
}

void TrackCameraAnim(CeCameraAnimTrack& track, const TrackEvalState& state)
{
    CeObject* const camera = track.m_camera.From(&track);
    const CeCameraAnim* const anim = track.m_pAnim;
    if (!anim || anim->m_keyCount == 0 || !camera || !g_frontEnd.m_hooks.m_hasCameras)
        return;
    float phase = GetPhase(track, state.m_time, GetLength(anim->m_keyCount - 1, CameraKeysPerSecond));
    // A phase of exactly 1 is not wrapped, so a loop that ends there shows the last key and not
    // the first.
    if (track.m_timing == CE_TIMING_LOOP && phase > 1)
        phase = GetFraction(phase);
    KeyTrackSample sample;
    SampleKeyTrack(&sample, anim->GetKeys(), anim->m_keyCount, std::clamp(phase, 0.0f, 1.0f));
    if (sample.m_stepped)
        AnimMgr::SetStepKey(true); // the characters cut with the camera

    const float weight = GetTrackWeight(track, track.m_weight, state);
    BlendInto<CeTransform>(*camera, { sample.m_rotation, sample.m_position }, weight);
    // Any camera object gets the transform, but the field of view exists just in links of the two
    // camera kinds. The sample is in radians, the link's field in degrees.
    CeGameLink* const link = AsModel(camera);
    if (link && (link->m_kind == CE_LINK_CAMERA || link->m_kind == CE_LINK_OTHER_CAMERA))
        BlendInto(link->GetData<CeCameraLink>().m_fieldOfView, sample.m_value * RadiansToDegrees, weight);
}

void TrackAnimBone(CeAnimBoneTrack& track, const TrackEvalState& state)
{
    CeTransform* const target = track.m_target.From(&track);
    const float weight = GetTrackWeight(track, track.m_weight, state);
    // A bone of -1 means none, and SampleBone uses the number as an index, so it has to be sorted
    // out here.
    if (!IsPlayable(track.m_pAnim) || !target || track.m_bone == -1 || weight == 0)
        return;
    const float phase = GetPhase(track, state.m_time, GetLength(*track.m_pAnim));
    // The limit holds for loops as well, since a fraction can lie between LastPhase and 1.
    const Matrix44 bone =
        SampleBone(track, std::min(track.m_timing == CE_TIMING_LOOP ? GetFraction(phase) : phase, LastPhase));
    // The keys' pose is combined with the bone's matrix as an offset; the order of the two factors
    // matters.
    BlendInto(*target, ToTransform(ToMatrix(KeySpan<CePoseKey>(track, state).GetPose()) * bone), weight);
}

void TrackBoneAttach(CeBoneAttachTrack& track, const TrackEvalState& state)
{
    CeObject* const model = track.m_model.From(&track);
    CeObject* const attached = track.m_attached.From(&track);
    if (!model || !attached)
        return;
    const CeTransform offset = KeySpan<CePoseKey>(track, state).GetPose();
    // Posted even with a weight of 0. The bone goes by its name from the movie's table, not by an
    // index as in TrackAnimBone.
    CeFrontEndMgr::PostBindToBone({ offset.m_rotation, offset.m_position,
                                    GetTrackWeight(track, track.m_weight, state), model, attached, &track,
                                    state.m_pMovie->m_pNames->GetText(track.m_boneName) });
}

void TrackLookAtBone(CeLookAtTrack& track, const TrackEvalState& state)
{
    CeObject* const model = track.m_model.From(&track);
    const float weight = GetTrackWeight(track, track.m_weight, state);
    // A name of 0 means none; one of the two is enough.
    if (!model || (track.m_boneNames[0] == 0 && track.m_boneNames[1] == 0) || weight == 0)
        return;
    const auto getOrigin = [](const CeLookAtKey* key)
    {
        const CeTransform* const reference = key ? key->m_reference.From(key) : nullptr;
        // A key without a reference counts from the origin, as does a missing key.
        return reference ? reference->m_position : Vec3{};
    };
    const KeySpan<CeLookAtKey> keys(track, state);
    const CeTransform pose = keys.GetPose();
    // The references' positions are blended with the keys' own fraction: from (0, 0, 0) to (10, 0,
    // 0) at 0.25 adds (2.5, 0, 0) to the pose's position.
    const Vec3 point =
        pose.m_position + Blend(getOrigin(keys.m_pFrom), getOrigin(keys.m_pTo), keys.m_fraction);
    CeFrontEndMgr::PostLookAt(
        { pose.m_rotation, { point.x, point.y, -point.z }, weight, model, &track, state.m_pMovie->m_pNames });
}
