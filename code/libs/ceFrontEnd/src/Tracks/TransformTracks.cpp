// Tracks that place an object: aimed, along a path, beside another, or shaken.
#include "Base/CubicCurve.h"
#include "TrackHandlers.h"
#include "ceFrontEnd/CeFrontEndRender.h"

#include <cmath>
#include <optional>

using namespace CeMath;

namespace
{
// Normalises the direction itself, so callers can pass a plain difference of two points.
Matrix44 LookAlong(const Vec3& direction, const Vec3& position)
{
    return MakeFrame(direction.Normalized(), position);
}

struct PathPoint
{
    Vec3 m_position;
    // Of any length; LookAlong normalises it.
    Vec3 m_direction;
    float m_roll; // in radians
};

// Needs at least one segment, which TrackBezierPath checks. With segments ending at 1, 2 and 3, a
// progress of 0.5 gives the parameter 1.5, which lies halfway through the second segment.
PathPoint GetPathPoint(const CeSpline& path, float progress)
{
    // Just below 1, so that the end of the path still falls inside the last segment: with four
    // segments the parameter stops at 3.9996.
    const float parameter = path.m_segmentCount * std::clamp(progress, 0.0f, 0.9999f);
    const CeSplineSegment* segment = path.m_pSegments;
    const CeSplineSegment* const last = segment + static_cast<int>(path.m_segmentCount) - 1;
    float from = 0;
    for (; segment < last && segment->m_endParameter <= parameter; ++segment)
        from = segment->m_endParameter;
    // A segment that spans no parameter gives 0 instead of a division by zero.
    const float u =
        segment->m_endParameter > from ? (parameter - from) / (segment->m_endParameter - from) : 0;

    // A segment does not store its end but shares the start of the next, so the array needs one
    // more entry behind the last segment.
    const CubicCurve curve = { segment->m_start, segment->m_control1, segment->m_control2,
                               segment[1].m_start };
    const Vec3 tangent = curve.GetDerivative(u); // none at an end that is its own control point
    return { curve.GetPoint(u), tangent.IsZero() ? curve.m_end - curve.m_start : tangent,
             Blend(segment->m_startRoll, segment->m_endRoll, u) * DegreesToRadians };
}

// The same index gives the same sample, so the noise repeats exactly in each run. The arithmetic
// is unsigned and may wrap. Five bits for each component give values from -0.5 to 0.5: index 1
// gives the bits 5020, and from them 28, 28 and 4, or about 0.40, 0.40 and -0.37.
Vec3 GetNoiseSample(std::uint32_t index)
{
    const std::uint32_t bits = index * index * 11937 - 6917;
    const auto component = [bits](int shift) { return static_cast<float>(bits >> shift & 31) / 31 - 0.5f; };
    return { component(0), component(5), component(10) };
}

// The last period leads back to the first sample, so that a loop shows no jump.
std::optional<Vec3> GetNoise(const CeNoiseTrack& track, const KeySpan<CeNoiseKey>& keys,
                             const TrackEvalState& state)
{
    // No keys or a period of 0 means no noise, so a caller that gets a value knows that the keys
    // are there.
    const float period = keys ? keys.Get(&CeNoiseKey::m_period) : 0;
    if (period == 0)
        return std::nullopt;
    const float periods = std::floor(state.m_localTime / period);
    const auto seed = static_cast<std::uint32_t>(track.m_seed);
    const std::uint32_t index = seed + static_cast<std::int32_t>(periods);
    // With duration 4 and period 1, local time 3.25 lies a quarter of the way from sample seed + 3
    // back to sample seed, where local time 0 began.
    const std::uint32_t next = state.m_localTime > state.m_duration - period ? seed : index + 1;
    const Vec3 noise =
        Blend(GetNoiseSample(index), GetNoiseSample(next), state.m_localTime / period - periods);
    // The samples reach half a unit to either side, so an amplitude of 4 shakes between -2 and 2.
    const Vec3 amplitudes = keys.Get(&CeNoiseKey::m_amplitudes);
    return Vec3{ noise.x * amplitudes.x, noise.y * amplitudes.y, noise.z * amplitudes.z };
}
}

void TrackAimTransform(CeAimTrack& track, const TrackEvalState& state)
{
    CeTransform* const target = track.m_target.From(&track);
    const KeySpan<CeAimKey> keys(track, state);
    if (!keys || !target)
        return;
    const CeAimKey& key = *keys.m_pFrom;
    // Without a position of its own the key starts from where the target is now. The flags are
    // those of the key passed last, and they hold until the next one is reached.
    const Vec3 start = key.m_flags & CeAimKey::HasPosition ? key.m_position : target->m_position;
    CeTransform pose = { keys.Get(&CeAimKey::m_rotation),
                         Blend(start, keys.m_pTo->m_position, keys.m_fraction) };
    if (const CeTransform* const aim = key.m_aimObject.From(&key); aim && key.m_flags & CeAimKey::Aims)
    {
        // The offset is in the space of the aimed-at object, so it moves and turns with it.
        const Vec3 point = ToMatrix(*aim).TransformPoint(key.m_aimOffset);
        // The key's rotation comes first and so turns the object within the aimed frame. Its
        // matrix has no position, because LookAlong already brings it.
        pose = ToTransform(ToMatrix({ pose.m_rotation, {} }) *
                           LookAlong(point - pose.m_position, pose.m_position));
    }
    BlendInto(*target, pose, GetTrackWeight(track, track.m_weight, state));
}

void TrackBezierPath(CePathTrack& track, const TrackEvalState& state)
{
    const CeSpline* const path = track.m_path.From(&track);
    CeTransform* const target = track.m_target.From(&track);
    if (!path || !target || path->m_segmentCount < 1)
        return;
    const PathPoint point =
        GetPathPoint(*path, ApplyCurve(track, track.m_progressCurve, state.m_normalisedTime));
    const float weight = GetTrackWeight(track, track.m_weight, state);
    // Without orientation the rotation is left alone, and the keys are not used at all.
    if (!track.m_orients)
        return BlendInto(target->m_position, point.m_position, weight);

    const KeySpan<CePathKey> keys(track, state);
    Matrix44 roll = MatrixIdentity;
    // The key's roll is taken in radians, unlike the roll stored in the path, which GetPathPoint
    // converts from degrees.
    MatrixSetRotationZ(&roll, point.m_roll - (keys ? keys.Get(&CePathKey::m_roll) : 0));
    // Models face along -z.
    const Matrix44 frame = roll * LookAlong(-point.m_direction, point.m_position);
    // The key's pose applies within the frame of the path, as an offset from it. Without keys it
    // changes nothing.
    BlendInto(*target, ToTransform(ToMatrix(keys.GetPose()) * frame), weight);
}

void TrackLocalTransform(CeLocalTransformTrack& track, const TrackEvalState& state)
{
    const CeObject* const reference = track.m_reference.From(&track);
    CeObject* const target = track.m_target.From(&track);
    if (!reference || !target)
        return;
    // The keys place the target relative to the reference, so this is the pose in the world.
    const Matrix44 world =
        ToMatrix(KeySpan<CePoseKey>(track, state).GetPose()) * CeFrontEndRender::WorldMatrix(reference);
    // The target's own fields are relative to its parent, so the parent's transform has to be
    // taken out again.
    const CeTransform pose = ToTransform(world * Invert(CeFrontEndRender::WorldMatrix(target->m_pParent)));
    // With FullWeight the movie's weight is left out, but a weight curve of the track still
    // applies.
    const float weight = GetTrackWeight(track, track.m_weight, state, track.m_flags & track.FullWeight);
    if (track.m_flags & track.WritesRotation)
        BlendInto(target->m_rotation, pose.m_rotation, weight);
    if (track.m_flags & track.WritesPosition)
        BlendInto(target->m_position, pose.m_position, weight);
}

void TrackPositionNoise(CeNoiseTrack& track, const TrackEvalState& state)
{
    Vec3* const target = static_cast<Vec3*>(track.m_target.From(&track));
    const KeySpan<CeNoiseKey> keys(track, state);
    const std::optional<Vec3> noise = GetNoise(track, keys, state);
    // The noise is tested before the keys are read below: having noise implies having keys.
    if (!noise || !target)
        return;
    // When adding, the shake goes on top of what the target holds now, such as a position written
    // by an earlier track of the same step. Otherwise the key's base and the noise replace it.
    const bool adds = track.m_flags & CE_FULL_WEIGHT;
    BlendInto(*target, (adds ? *target : Vec3{}) + keys.Get(&CeNoiseKey::m_base) + *noise,
              GetTrackWeight(track, track.m_weight, state, adds));
}

void TrackRotationNoise(CeNoiseTrack& track, const TrackEvalState& state)
{
    Quat* const target = static_cast<Quat*>(track.m_target.From(&track));
    // The three noise components serve as Euler angles here, and the base of the keys is not used.
    const std::optional<Vec3> noise = GetNoise(track, KeySpan<CeNoiseKey>(track, state), state);
    if (!noise || !target)
        return;
    if (track.m_flags & CE_FULL_WEIGHT)
        BlendInto(*target, FromEuler(*noise), GetTrackWeight(track, track.m_weight, state, true));
    else
        *target = QuatMultiply(FromEuler(*noise), *target);
}
