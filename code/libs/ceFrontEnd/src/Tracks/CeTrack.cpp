// The step of a movie over its tracks, and the table of their kinds.
#include "AnimMgr/Curve.h"
#include "TrackHandlers.h"
#include "TrackLoading.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"

#include <cmath>

namespace
{
// Counted by NestingEnds. With the outermost movie at depth 0, a chain of 33 movies passes and one
// of 34 fails. A movie that contains itself runs into the same limit.
constexpr int MaxNesting = 32;

// Lets a function of one kind's record stand in the table of all kinds.
template<class Track, class Argument>
Track GetTrackType(void (*)(Track&, Argument&));

// The cast is right just for a track whose m_kind picked this row of TrackJumpTable. Load claims
// the bytes of the record type named in the same row, so both entries of a row must agree on that
// type.
template<auto Function, class Argument>
void CallAsItsKind(CeTrack& track, Argument& argument)
{
    Function(static_cast<decltype(GetTrackType(Function))&>(track), argument);
}

template<auto Function>
constexpr auto Update = CallAsItsKind<Function, const TrackEvalState>;
template<auto Function>
constexpr auto On = CallAsItsKind<Function, CeMovie>;

// The slots are called without a test for null, so a kind with nothing to do there needs these
// defaults. A row of {} still loads the common head and its keys.
struct TrackHandlers
{
    using MovieHandler = void (*)(CeTrack& track, CeMovie& movie);

    void (*m_pfnUpdate)(CeTrack& track, const TrackEvalState& state) = NullFunc;
    void (*m_pfnLoad)(CeStoredBlock& block, CeTrack& track, CeMovie& movie) = Load<CeTrack>;
    MovieHandler m_pfnStart = NullFunc;
    MovieHandler m_pfnStop = NullFunc;
};

// CeTracks::Start goes through the nested movie's own tracks, so deeper movies start too. The
// recursion ends just where the nesting does, which NestingEnds can tell beforehand.
void StartNested(CeSubMovieTrack& track, CeMovie&)
{
    if (track.m_pMovie)
        CeTracks::Start(track.m_pMovie);
}

// Or its quick-time events would never end.
void StopNested(CeSubMovieTrack& track, CeMovie&)
{
    if (track.m_pMovie)
        CeTracks::Stop(track.m_pMovie);
}

// Runs when the movie starts, so that a bone index cached in an earlier run is not carried into
// this one.
void ForgetBone(CeBoneAttachTrack& track, CeMovie&)
{
    track.m_cachedBone = -1;
}

void ForgetBones(CeLookAtTrack& track, CeMovie&)
{
    std::ranges::fill(track.m_cachedBones, -1);
}

// Its signature is already that of a MovieHandler, so it needs no On in the table. The hook gets
// the movie that holds the track, nested or not, which is the same pointer TrackQte passes as
// state.m_pMovie.
void CancelQtes(CeTrack&, CeMovie& movie)
{
    if (const auto cancel = g_frontEnd.m_hooks.m_pfnCancelQtes)
        cancel(&movie);
}

// By CeTrackKind.
constexpr TrackHandlers TrackJumpTable[] = {
    {},
    { Update<TrackColour>, Load<CeValueTrack, CeColourKey> },
    { Update<TrackVec3>, Load<CeValueTrack, CeVec3Key> },
    { Update<TrackRotation>, Load<CeValueTrack, CeRotationKey> },
    { Update<TrackFloat>, Load<CeValueTrack, CeFloatKey> },
    { Update<TrackInt>, Load<CeIntTrack, CeIntKey> },
    { Update<TrackStep>, Load<CeStepTrack, CeWordKey> },
    {},
    { Update<TrackGameEvent>, Load<CeTargetTrack, CeEventKey> },
    { Update<TrackMovieControl>, Load<CeMovieControlTrack, CeMovieControlKey> },
    { Update<TrackDrivenValue>, Load<CeDrivenTrack, CeRangeKey> },
    { Update<TrackDrivenValue>, Load<CeDrivenTrack, CeRangeKey> },
    { Update<TrackSubMovie>, Load<CeSubMovieTrack>, On<StartNested>, On<StopNested> },
    { Update<TrackAnimClip>, Load<CeAnimClipTrack> },
    { Update<TrackBoneAttach>, Load<CeBoneAttachTrack, CePoseKey>, On<ForgetBone> },
    { Update<TrackCameraAnim>, Load<CeCameraAnimTrack> },
    { Update<TrackAimTransform>, Load<CeAimTrack, CeAimKey> },
    { Update<TrackBezierPath>, Load<CePathTrack, CePathKey> },
    { Update<TrackScreen>, Load<CeTargetTrack, CeWordKey> },
    { Update<TrackAnimBone>, Load<CeAnimBoneTrack, CePoseKey> },
    { Update<TrackLookAtBone>, Load<CeLookAtTrack, CeLookAtKey>, On<ForgetBones> },
    { Update<TrackEulerChannel>, Load<CeEulerTrack, CeFloatKey> },
    { Update<TrackLocalTransform>, Load<CeLocalTransformTrack, CePoseKey> },
    { Update<TrackAnimPhase>, Load<CeAnimPhaseTrack> },
    { Update<TrackRenderParams>, Load<CeTrack, CeWordKey> },
    { Update<TrackVec4>, Load<CeValueTrack, CeVec4Key> },
    { Update<TrackScreenFlag>, Load<CeTargetTrack, CeWordKey> },
    { Update<TrackBezierFloat>, Load<CeValueTrack, CeBezierKey> },
    { Update<TrackBezierEuler>, Load<CeEulerTrack, CeBezierKey> },
    { .m_pfnUpdate = Update<TrackQte>, .m_pfnLoad = Load<CeQteTrack>, .m_pfnStop = CancelQtes },
    { Update<TrackPositionNoise>, Load<CeNoiseTrack, CeNoiseKey> },
    { Update<TrackRotationNoise>, Load<CeNoiseTrack, CeNoiseKey> },
};
// Rows are found by position. This checks their number but not their order, so a new kind needs
// its row at the place of its CeTrackKind value.
static_assert(std::size(TrackJumpTable) == CE_TRACK_KIND_COUNT);

const TrackHandlers& GetHandlers(const CeTrack& track)
{
    // A kind at or past the count falls back to the row of CE_TRACK_NONE instead of reading behind
    // the table.
    return TrackJumpTable[track.m_kind < CE_TRACK_KIND_COUNT ? track.m_kind : CE_TRACK_NONE];
}

// `slot` is a pointer to member, so one loop serves both start and stop. The movie must not be
// null.
void CallAll(CeMovie* movie, TrackHandlers::MovieHandler TrackHandlers::*slot)
{
    for (CeTrack& track : CeList(movie->m_pTracks))
        (GetHandlers(track).*slot)(track, *movie);
}

// `step` has the movie's times, which are moved with the time to `at`.
void Evaluate(CeTrack& track, float at, TrackEvalState step)
{
    // Equal times skip the arithmetic, which could round m_oldTime and make CollectCrossedKeys
    // miss or repeat a key at the edge of a step. Otherwise the three times move by the same
    // amount: time 1, old time 0.5 and `at` 3 give 3 and 2.5.
    if (at != step.m_time)
    {
        step.m_newTime = step.m_newTime - step.m_time + at;
        step.m_oldTime = step.m_oldTime - step.m_time + at;
        step.m_time = at;
    }
    step.m_localTime = at - track.m_start;
    // StepTracks skips tracks without a positive duration, so this never divides by zero.
    step.m_normalisedTime = step.m_localTime / track.m_duration;
    step.m_duration = track.m_duration;
    GetHandlers(track).m_pfnUpdate(track, step);
}
}

float CeCurve::Evaluate(float x) const
{
    return Math_EvalCurve(m_pKeys, m_keyCount, x);
}

// The two special selectors are compared first because they name no curve. A curve's value is held
// to 0..1 before the base scales it: 1.2 at a movie weight of 0.5 gives 0.5. Fading in returns the
// normalised time itself, without the base.
float GetTrackWeight(const CeTrack& track, CeWeight selector, const TrackEvalState& state, bool full)
{
    const float base = full ? 1 : state.m_weight;
    if (selector.m_bytes == CeWeightOfMovie.m_bytes)
        return base;
    if (selector.m_bytes == CeWeightFadesIn.m_bytes)
        return state.m_normalisedTime;
    return std::clamp(selector.From(&track)->Evaluate(state.m_normalisedTime), 0.0f, 1.0f) * base;
}

// Unlike a weight, the result is not clamped here; GetPathPoint clamps the progress that it gets
// this way.
float ApplyCurve(const CeTrack& track, CeOffset<const CeCurve> curve, float x)
{
    return curve.m_bytes ? curve.From(&track)->Evaluate(x) : x;
}

// Needs the keys in ascending order of time. Before the first key, or without keys, there is no
// next key. With keys at 0, 2 and 6, local time 3 gives the keys at 2 and 6 and the fraction 0.25.
CeKeyPair CeTrack::FindKeyPair(const TrackEvalState& state) const
{
    const CeTrackKey* key = m_pKeys;
    if (!key || state.m_localTime < key->m_time)
        return { key };
    // Of several keys at one time the last wins. The next key is then strictly later than the
    // local time, so the division below has a positive divisor.
    while (key->m_pNext && key->m_pNext->m_time <= state.m_localTime)
        key = key->m_pNext;
    const CeTrackKey* const next = key->m_pNext;
    return { key, next, next ? (state.m_localTime - key->m_time) / (next->m_time - key->m_time) : 0 };
}

// Takes the keys after the old time, up to and including the new one. Keys beyond MaxCrossedKeys
// are dropped.
int CeTrack::CollectCrossedKeys(const TrackEvalState& state, const CeTrackKey* (&out)[MaxCrossedKeys]) const
{
    int count = 0;
    const auto collect = [&](float after, float upTo)
    {
        for (const CeTrackKey& key : CeList(m_pKeys))
            if (key.m_time > after && key.m_time <= upTo && count < MaxCrossedKeys)
                out[count++] = &key;
    };
    // Calculated as the step before calculated its end: no key falls between the two, or into both.
    const float before = state.m_oldTime - m_start;
    // Unequal times are the sign of a loop: m_newTime runs on past the end while m_time has
    // wrapped. The keys up to the track's end are then taken first, and after them those from the
    // new pass.
    if (state.m_newTime == state.m_time)
        collect(before, state.m_localTime);
    else
    {
        collect(before, m_duration);
        const float step = state.m_newTime - state.m_oldTime;
        // The lower bound is nudged down because `collect` leaves it out. A step of 2 that arrives
        // at local time 2 has its bound at 0, and a key at 0 must still count.
        if (step > 0)
            collect(std::nextafter(state.m_localTime - step, -INFINITY), state.m_localTime);
    }
    return count;
}

void CeMovie::StepTracks(float time, float newTime, float oldTime, float weightFactor,
                         const TrackEvalState& outer)
{
    const TrackEvalState step = { .m_time = time,
                                  .m_newTime = newTime,
                                  .m_oldTime = oldTime,
                                  .m_weight = outer.m_weight * weightFactor,
                                  .m_pMovie = this };
    // Tracks run in the order of the list, so a later one sees, and may blend over, what an
    // earlier one wrote.
    for (CeTrack& track : CeList(m_pTracks))
    {
        const float begin = track.m_start + track.m_leadIn;
        // Start 2, lead-in 1, duration 5 and trim 1 play from 3 to 7. A step from 6.9 to 7.1 is
        // still evaluated once, at 7, so that the final values are reached; the next step finds
        // the old time past the end and leaves the track alone.
        const float end = begin + track.m_duration - track.m_trim;
        if (track.m_duration <= 0)
            continue;
        if (time < begin)
        {
            if (track.m_trackFlags & CeTrack::ShowsBeforeStart)
                Evaluate(track, begin, step);
        }
        else if (time <= end)
            Evaluate(track, time, step);
        else if (oldTime < end)
            Evaluate(track, end, step);
    }
}

// The list hands over plain CeTrack heads. The loader of the kind then claims the rest of the
// record by its real size.
void CeTracks::Load(CeStoredBlock& block, CeMovie* movie)
{
    block.ResolveList(movie->m_pTracks, [movie](CeStoredBlock& own, CeTrack& track)
                      { GetHandlers(track).m_pfnLoad(own, track, *movie); });
}

// Follows m_pMovie of the nested tracks, which LoadFields resolves, so the movies have to be
// loaded first.
bool CeTracks::NestingEnds(const CeMovie& movie, int depth)
{
    for (const CeTrack& track : CeList(movie.m_pTracks))
    {
        const CeMovie* const nested = track.m_kind == CE_TRACK_SUB_MOVIE
                                          ? static_cast<const CeSubMovieTrack&>(track).m_pMovie.Get()
                                          : nullptr;
        if (nested && (depth == MaxNesting || !NestingEnds(*nested, depth + 1)))
            return false;
    }
    return true;
}

void CeTracks::Start(CeMovie* movie)
{
    CallAll(movie, &TrackHandlers::m_pfnStart);
}

void CeTracks::Stop(CeMovie* movie)
{
    CallAll(movie, &TrackHandlers::m_pfnStop);
}
