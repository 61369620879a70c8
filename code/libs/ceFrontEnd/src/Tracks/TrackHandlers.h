/*
 * Declares the update function of each kind of track and holds the helpers they share for reading
 * keys and writing targets. A typical update builds a KeySpan from the step's state, reads the
 * blended fields from it, gets a weight from GetTrackWeight and hands both to BlendInto.
 * TrackJumpTable is what connects these functions to the kinds, so they are reached through it and
 * not called by name.
 */
#pragma once

#include "ceFrontEnd/CeMath.h"
#include "ceFrontEnd/CeTrack.h"

#include <algorithm>

// What the kinds of track do in a step, and what they share.

float GetTrackWeight(const CeTrack& track, CeWeight selector, const TrackEvalState& state, bool full = false);
// The value of a curve of the track; x itself without one.
float ApplyCurve(const CeTrack& track, CeOffset<const CeCurve> curve, float x);

// The keys around the state's time, with the eased fraction between them.
template<class Key>
struct KeySpan
{
    const Key* m_pFrom; // null for a track without keys
    const Key* m_pTo;   // the same before the first key and after the last
    float m_fraction;

    // Key must be the type the track's keys were loaded as, because the cast is unchecked. Without
    // a next key, m_pTo repeats m_pFrom, so that both can be read whenever the span is not empty.
    KeySpan(const CeTrack& track, const TrackEvalState& state)
    {
        const CeKeyPair pair = track.FindKeyPair(state);
        m_pFrom = static_cast<const Key*>(pair.m_pKey);
        m_pTo = pair.m_pNext ? static_cast<const Key*>(pair.m_pNext) : m_pFrom;
        m_fraction = pair.m_fraction;
        // Key types without m_easing compile without this step. Easing needs two keys, and the
        // clamp keeps a curve from overshooting either of them.
        if constexpr (requires { m_pFrom->m_easing; })
            if (const CeCurve* const easing = pair.m_pNext ? m_pFrom->m_easing.From(m_pFrom) : nullptr)
                m_fraction = std::clamp(easing->Evaluate(m_fraction), 0.0f, 1.0f);
    }

    explicit operator bool() const { return m_pFrom; }

    // Test the span first: a null m_pFrom is read here without a check. A fraction of 0 returns
    // the key's value exactly, with no rounding from a blend.
    template<class T, class Owner>
    T Get(T Owner::*field) const
    {
        return m_fraction == 0 ? m_pFrom->*field : CeMath::Blend(m_pFrom->*field, m_pTo->*field, m_fraction);
    }

    // Does work without keys, unlike Get: the pose is then one that neither turns nor moves.
    CeTransform GetPose() const
    {
        return m_pFrom ? CeTransform{ Get(&Key::m_rotation), Get(&Key::m_position) }
                       : CeTransform{ QuatIdentity, {} };
    }
};

// Weight 0 leaves the target untouched and 1 overwrites it. In between, the blend starts from what
// the target holds now: from 0 towards 10 at 0.5 gives 5, and once more gives 7.5 if nothing reset
// it.
template<class T>
void BlendInto(T& target, const T& value, float weight)
{
    if (weight != 0)
        target = weight == 1 ? value : CeMath::Blend(target, value, weight);
}

// CallAsItsKind takes the record type from the first parameter. Changing it here needs the same
// change in the table's Load entry.
void TrackColour(CeValueTrack& track, const TrackEvalState& state);
void TrackVec3(CeValueTrack& track, const TrackEvalState& state);
void TrackRotation(CeValueTrack& track, const TrackEvalState& state);
void TrackFloat(CeValueTrack& track, const TrackEvalState& state);
void TrackVec4(CeValueTrack& track, const TrackEvalState& state);
void TrackInt(CeIntTrack& track, const TrackEvalState& state);
void TrackStep(CeStepTrack& track, const TrackEvalState& state);
void TrackEulerChannel(CeEulerTrack& track, const TrackEvalState& state);
void TrackBezierFloat(CeValueTrack& track, const TrackEvalState& state);
void TrackBezierEuler(CeEulerTrack& track, const TrackEvalState& state);
void TrackDrivenValue(CeDrivenTrack& track, const TrackEvalState& state);

// Events, screens, screen flags, movie control and render parameters act on crossed keys; nested
// movies and quick-time events act in each evaluated step.
void TrackGameEvent(CeTargetTrack& track, const TrackEvalState& state);
void TrackScreen(CeTargetTrack& track, const TrackEvalState& state);
void TrackScreenFlag(CeTargetTrack& track, const TrackEvalState& state);
void TrackMovieControl(CeMovieControlTrack& track, const TrackEvalState& state);
void TrackSubMovie(CeSubMovieTrack& track, const TrackEvalState& state);
void TrackRenderParams(CeTrack& track, const TrackEvalState& state);
void TrackQte(CeQteTrack& track, const TrackEvalState& state);

void TrackAimTransform(CeAimTrack& track, const TrackEvalState& state);
void TrackBezierPath(CePathTrack& track, const TrackEvalState& state);
void TrackLocalTransform(CeLocalTransformTrack& track, const TrackEvalState& state);
void TrackPositionNoise(CeNoiseTrack& track, const TrackEvalState& state);
void TrackRotationNoise(CeNoiseTrack& track, const TrackEvalState& state);

void TrackAnimClip(CeAnimClipTrack& track, const TrackEvalState& state);
void TrackAnimPhase(CeAnimPhaseTrack& track, const TrackEvalState& state);
void TrackCameraAnim(CeCameraAnimTrack& track, const TrackEvalState& state);
void TrackAnimBone(CeAnimBoneTrack& track, const TrackEvalState& state);
void TrackBoneAttach(CeBoneAttachTrack& track, const TrackEvalState& state);
void TrackLookAtBone(CeLookAtTrack& track, const TrackEvalState& state);
