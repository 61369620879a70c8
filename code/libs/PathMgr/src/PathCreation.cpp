/*
 * Builds path entities from level data and takes them apart again. Control points are read first,
 * then a cubic curve through each pair of neighbours is sampled, and the samples are measured and
 * copied into the path with their progress scaled to 0 to 1. Tangent curves are sampled finely and
 * thinned to the step interval, while Bezier curves get a fixed number of samples a segment. Only
 * a path that has its samples is registered with PathMgr, and Terminate undoes both finished and
 * half-made paths.
 */
#include "PathMgr/Path.h"

#include "Base/CubicCurve.h"
#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"

#include <algorithm>
#include <cmath>

namespace
{
// Tells what a control point's m_in and m_out hold: tangents at the point, or the positions of the
// curve's inner control points.
enum class Curve
{
    Tangents,
    Bezier,
};

template<class T>
T* AllocArray(int count, const char* tag)
{
    return static_cast<T*>(MemMgr::AllocChecked(count * sizeof(T), tag, HEAP_MISSION));
}

// Also called for a path whose sampling failed, hence the null checks; its kind has not been read
// by then, and unregistering an absent path does nothing. The handle and the callbacks lie inside
// the path, so everything that refers to them must let go before the path is freed, last of all.
void Terminate(void* data)
{
    Path* const path = static_cast<Path*>(data);
    if (path->m_kind == PathKind::AmbienceBlend)
        AmbienceMgr::RemoveEmitter(&path->m_handle);
    PathMgr::Unregister(&path->m_handle);
    GameDB::Remove(&path->m_handle);
    if (path->m_pControlPoints)
        MemMgr::Free(path->m_pControlPoints, HEAP_MISSION);
    if (path->m_pPoints)
        MemMgr::Free(path->m_pPoints, HEAP_MISSION);
    MemMgr::Free(path, HEAP_MISSION);
}

PathControlPoint ReadControlPoint(const NamedData& node, int index, Curve curve)
{
    const auto item = [&](const char* key) { return NameKey::MakeIndexed(key, index); };
    PathControlPoint point = { .m_rotation = QuatIdentity };
    node.GetVector(item("Position"), &point.m_position);
    // Bezier controls are positions, so they start out at the point itself and not at the origin.
    if (curve == Curve::Bezier)
        point.m_in = point.m_out = point.m_position;
    node.GetVector(item(curve == Curve::Bezier ? "InControl" : "InTangent"), &point.m_in);
    node.GetVector(item(curve == Curve::Bezier ? "OutControl" : "OutTangent"), &point.m_out);
    node.GetQuaternion(item("Rotation"), &point.m_rotation);
    if (node.GetStringOrNull(item("Type")) == "Pause")
        point.m_pause = node.GetFloat(item("PauseDuration"));
    return point;
}

void ReadControlPoints(Path* path, const NamedData& node, Curve curve)
{
    constexpr float SamePlaceSquared = 0.001f;
    const int itemCount = CountItems(node, "Position");
    PathControlPoint* const points = AllocArray<PathControlPoint>(itemCount, "Path::m_pControlPoints");
    int count = 0;
    for (int i = 0; i < itemCount; ++i)
    {
        const PathControlPoint point = ReadControlPoint(node, i, curve);
        // Tangent points closer than about 0.03 to the last one kept are dropped, together with
        // their pause. {0, 0, 4.3} and {0, 0.01, 4.3} differ by 0.0001 squared, so the second
        // goes. The array keeps room for all that were read.
        if (curve == Curve::Bezier || count == 0 ||
            (point.m_position - points[count - 1].m_position).LengthSquared() > SamePlaceSquared)
            points[count++] = point;
    }
    // Needs the final count, so it follows the dropping. The weights lie between 0 and 3; a single
    // point skips the loop and with it a division by 0.
    for (int i = 1; i < count; ++i)
        points[i].m_noiseWeight = std::abs(3 * std::sin(360.0f * i / (count - 1)));
    path->m_pControlPoints = points;
    path->m_controlPointCount = count;
}

void ReadNoises(Path* path, const NamedData& node)
{
    path->m_noiseCount = std::min(CountItems(node, "Amplitude"), Path::MaxNoises);
    for (int i = 0; i < path->m_noiseCount; ++i)
    {
        PathNoise& noise = path->m_noises[i];
        noise.m_amplitude = node.GetFloat(NameKey::MakeIndexed("Amplitude", i));
        noise.m_frequency = node.GetFloat(NameKey::MakeIndexed("Frequency", i));
        node.GetVector(NameKey::MakeIndexed("Vector", i), &noise.m_vector);
    }
}

// `ends` are the two control points of the segment.
PathPoint TakeSample(const CubicCurve& curve, const PathControlPoint ends[2], float t, bool useRotations)
{
    const Vec3 forward = curve.GetDerivative(t).Normalized();
    Matrix44 frame = MakeFrame(forward);
    if (useRotations)
    {
        Quat rotation;
        // The later end is passed first, because t = 0 has to give the rotation of ends[0].
        QuatSlerp(ends[1].m_rotation, ends[0].m_rotation, &rotation, t);
        Matrix44 turned;
        MatrixFromQuat(&turned, rotation);
        // Only the roll is taken from the rotation; forward stays that of the curve. With forward
        // along z and a quarter turn about it, the turned up is {-1, 0, 0}, which gives {0, 1, 0}
        // for row 0 and {-1, 0, 0} again for row 1.
        frame.SetRow(0, turned.GetRow(1).Cross(forward).Normalized());
        frame.SetRow(1, forward.Cross(frame.GetRow(0)));
    }
    PathPoint point = { .m_position = curve.GetPoint(t),
                        .m_noiseWeight = std::lerp(ends[0].m_noiseWeight, ends[1].m_noiseWeight, t),
                        .m_frame = { frame.GetRow(0), frame.GetRow(1), forward } };
    QuatFromMatrix(frame, &point.m_orientation);
    return point;
}

// Leaves in each sample's progress the length of the way to it.
void Measure(PooledList<PathPoint>& samples)
{
    for (PathPoint& sample : samples)
        if (const PathPoint* const previous = samples.GetPrevious(&sample))
            sample.m_progress = previous->m_progress + Distance(previous->m_position, sample.m_position);
}

void ThinOut(PooledList<PathPoint>& samples, float stepInterval)
{
    float gone = 0;
    for (PathPoint& sample : samples)
    {
        const PathPoint* const next = samples.GetNext(&sample);
        if (!next)
            break;
        gone += Distance(sample.m_position, next->m_position);
        // `gone` already includes the way to the next sample, and starts again from 0 after one
        // that is kept. With samples 0.125 apart and an interval of 1, it first exceeds 1 at the
        // ninth sample after a kept one, so those kept lie 1.125 apart. Samples with a pause and
        // both ends stay in any case.
        if (gone > stepInterval || sample.m_pause > 0 || &sample == samples.GetFirst())
            gone = 0;
        else
            samples.Remove(&sample);
    }
}

CubicCurve GetTangentCurve(const PathControlPoint ends[2])
{
    return CubicCurve::FromTangents(ends[0].m_position, ends[0].m_out, ends[1].m_in, ends[1].m_position);
}

void SampleTangentCurve(std::span<PathControlPoint> points, float stepInterval, bool useRotations,
                        PooledList<PathPoint>* samples)
{
    constexpr float SamplesPerStep = 8;
    constexpr float MaxSamplesPerSegment = 100;

    // The ends point the way that the curve takes next to them.
    const auto pointAlong = [](Vec3* tangent, const Vec3& way)
    { *tangent = way.IsZero() ? *tangent : way.Normalized(); };
    const PathControlPoint* const lastSegment = &points.back() - 1;
    // Changes the path's own control points. With only two points, the second call already uses
    // the tangent that the first has set.
    pointAlong(&points.front().m_out,
               GetTangentCurve(points.data()).GetPoint(0.1f) - points.front().m_position);
    pointAlong(&points.back().m_in, points.back().m_position - GetTangentCurve(lastSegment).GetPoint(0.9f));

    for (const PathControlPoint* ends = points.data(); ends <= lastSegment; ++ends)
    {
        const CubicCurve curve = GetTangentCurve(ends);
        // About eight samples for each step leave ThinOut enough to choose from. An estimated
        // length of 4.3 at interval 1 gives 35. The limits are applied before the cast, so a tiny
        // interval cannot overflow it, and at least 2 keeps count - 1 above 0.
        const float wanted = std::ceil(curve.EstimateLength(3) / stepInterval * SamplesPerStep);
        const int count = static_cast<int>(std::max(2.0f, std::min(wanted, MaxSamplesPerSegment)));
        for (int i = 0; i < count; ++i)
            samples->PushBack(TakeSample(curve, ends, static_cast<float>(i) / (count - 1), useRotations))
                ->m_pause = i == 0 ? ends[0].m_pause : 0;
    }
    // No segment starts at the last control point, so its pause has to be set here.
    samples->GetLast()->m_pause = points.back().m_pause;
    // Measuring before thinning makes progress follow the fine samples, not the longer chords that
    // remain.
    Measure(*samples);
    ThinOut(*samples, stepInterval);
}

void SampleBezier(std::span<PathControlPoint> points, PooledList<PathPoint>* samples)
{
    constexpr int SamplesPerSegment = 15;
    PathControlPoint* const lastSegment = &points.back() - 1;
    // Mirrors one control through its point to get the other, so that the curve passes the point
    // without a bend. With two points both lines work on the same one, and the second gives back
    // the m_out that was read.
    points.front().m_in = points.front().m_position * 2 - points.front().m_out;
    lastSegment->m_out = lastSegment->m_position * 2 - lastSegment->m_in;

    for (const PathControlPoint* ends = points.data(); ends <= lastSegment; ++ends)
    {
        const CubicCurve curve = { ends[0].m_position, ends[0].m_out, ends[1].m_in, ends[1].m_position };
        // Each segment stops short of t = 1, where the next one begins; only the last adds it.
        // Three segments give 3 * 15 + 1 = 46 samples.
        for (int i = 0; i < SamplesPerSegment + (ends == lastSegment); ++i)
            samples->PushBack(TakeSample(curve, ends, static_cast<float>(i) / SamplesPerSegment, false))
                ->m_pause = ends[0].m_pause;
    }
    Measure(*samples);
}

bool Sample(Path* path, const NamedData& node, Curve curve)
{
    const float stepInterval = node.GetFloat("StepInterval");
    // Two points are the least that make a segment. The negated comparison turns down a NaN
    // interval as well; Bezier curves do not use the interval.
    if (path->m_controlPointCount < 2 || (curve == Curve::Tangents && !(stepInterval > 0)))
    {
        LogHook(curve == Curve::Bezier ? "Failed to allocate memory for Bezier points"
                                       : "Failed to allocate Path memory");
        return false;
    }

    PooledList<PathPoint> samples;
    samples.Init("Path:intermediatePts", HEAP_MISSION, 128);
    const std::span points(path->m_pControlPoints, path->m_controlPointCount);
    if (curve == Curve::Bezier)
        SampleBezier(points, &samples);
    else
        SampleTangentCurve(points, stepInterval, node.GetStringOrNull("LocalSpace") == "UseLiveformRot",
                           &samples);

    const float length = samples.GetLast()->m_progress;
    path->m_pPoints = AllocArray<PathPoint>(samples.GetCount(), "Path:Points");
    for (PathPoint& sample : samples)
    {
        // All samples may share one place, and then each progress is 0.
        sample.m_progress = length > 0 ? sample.m_progress / length : 0;
        path->m_pPoints[path->m_pointCount++] = sample;
    }
    samples.Reset();
    return true;
}

void ReadKind(Path* path, const NamedData& node)
{
    const NameKey kind = node.GetStringOrNull("PathType");
    if (kind == "AudioEmitter")
        path->m_kind = PathKind::AudioEmitter;
    else if (kind == "AmbienceBlend")
    {
        path->m_kind = PathKind::AmbienceBlend;
        // Set before the emitter is added, which is handed the path.
        path->m_progressNorm = path->ComputeProgressNorm();
        AmbienceMgr::AddPathEmitter(&path->m_handle, path, node, &path->m_ambience);
    }
    else
    {
        path->m_keepInView = node.GetStringOrNull("KeepInView");
        path->m_joinPath = node.GetStringOrNull("JoinPath");
        path->m_cameraPath = node.GetStringOrNull("CameraPath");
        path->m_waitTime = node.GetFloat("WaitTime");
        path->m_defaultWalkSpeed = node.GetFloat("DefaultWalkSpeed");
        path->m_noiseFactor = node.GetFloat("NoiseFactor");
    }
}

bool CreatePath(const NamedData& node, Curve curve, GDBHandle* out)
{
    Path* const path = AllocEntity<Path>("Entity:Path");
    EntityFactory::AddEntity(&node, path, &path->m_handle, Path::Kind, Terminate);
    ReadControlPoints(path, node, curve);
    node.GetVector("MaxOffset", &path->m_maxOffset);
    ReadNoises(path, node);
    // `out` is left untouched on failure.
    if (!Sample(path, node, curve))
    {
        Terminate(path);
        return false;
    }

    path->m_callbacks = {
        .m_pOwner = path,
        .m_pfnDistanceTo = [](void* owner, const Vec3& point)
        { return static_cast<Path*>(owner)->DistanceTo(point); },
        .m_pfnDebugDraw = [](void* owner) { static_cast<Path*>(owner)->DebugDraw(); },
    };
    PathMgr::Register(&path->m_handle, &path->m_callbacks);
    ReadKind(path, node);
    if (out)
        *out = path->m_handle;
    return true;
}
}

bool Path::Create(const NamedData* node, GDBHandle* out)
{
    return CreatePath(*node, Curve::Tangents, out);
}

bool Path::CreateBezier(const NamedData* node, GDBHandle* out)
{
    return CreatePath(*node, Curve::Bezier, out);
}
