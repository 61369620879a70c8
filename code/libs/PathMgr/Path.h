#pragma once

#include "GameAudio/AmbienceMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"
#include "PathMgr/PathMgr.h"

#include <span>

// The level data's "PathType" of a path.
enum class PathKind : std::int32_t
{
    AI,
    AudioEmitter,
    AmbienceBlend,
};

struct PathControlPoint
{
    Vec3 m_position;
    Vec3 m_in; // of a "Path" the tangents, of a "Bezier" the places of the handles
    Vec3 m_out;
    float m_noiseWeight;
    Quat m_rotation;
    float m_pause; // seconds
};

struct PathFrame
{
    Vec3 m_right;
    Vec3 m_up;
    Vec3 m_forward; // along the path
};

// One sample.
struct PathPoint
{
    Vec3 m_position;
    float m_noiseWeight;
    PathFrame m_frame;
    Quat m_orientation; // the frame again
    float m_progress;   // its share of the whole length, from 0 to 1
    float m_pause;
};

struct PathNoise
{
    float m_amplitude;
    float m_frequency;
    float m_phase;
    Vec3 m_vector;
};

// The entities "Path" and "Bezier": a curve through control points, sampled once when it is made. Queries
// walk the samples; without any they log "Invalid path" and give zeros. Main thread only.
struct Path
{
    static constexpr int Kind = KIND_PATH;
    static constexpr int MaxNoises = 6;

    PathCallbacks m_callbacks;
    GDBHandle m_handle;
    PathKind m_kind;
    Vec3 m_maxOffset; // of those who follow it, in the axes of each sample

    // Of AI paths.
    NameKey m_keepInView;
    NameKey m_joinPath;
    NameKey m_cameraPath;
    float m_waitTime;
    float m_defaultWalkSpeed = 1;
    float m_noiseFactor;

    std::int32_t m_controlPointCount;
    PathControlPoint* m_pControlPoints;
    std::int32_t m_pointCount;
    PathPoint* m_pPoints;
    std::int32_t m_noiseCount;
    PathNoise m_noises[MaxNoises];

    mutable float m_progressNorm; // see ComputeProgressNorm; 0 until it is needed
    AmbienceEmitterRecord m_ambience;

    // Both fail without two control points; a "Path" also without a "StepInterval" above 0.
    static bool Create(const NamedData* node, GDBHandle* out);
    static bool CreateBezier(const NamedData* node, GDBHandle* out);

    bool IsValid() const { return m_pointCount > 0 && m_pPoints; }
    bool HasIndex(int index) const { return index >= 0 && index < m_pointCount; }
    std::span<const PathPoint> GetPoints() const { return { m_pPoints, m_pPoints + m_pointCount }; }

    // The index of the nearest sample.
    int FindNearestPoint(const Vec3& point, Vec3* positionOut = nullptr,
                         float* squaredDistanceOut = nullptr) const;
    float DistanceTo(const Vec3& point) const;
    // From 0 to just below 1, by the nearest sample. It grows with the root of the way gone, not evenly as
    // the samples' own progress does.
    float GetProgressAtPoint(const Vec3& point) const;
    float ComputeProgressNorm() const;             // the sum of the squared steps between the samples
    Vec3 GetPointAtDistance(float progress) const; // by the samples' own, from 0 to 1
    // Steps from sample to sample until the distance is covered. False, with the last index reached, when the
    // path ends first; false, and `out` untouched, for a start outside it.
    bool FindIndexAtDistance(int start, int* out, float distance, int step) const;
    // A sample, moved by scale times its noise weight; the angle, in radians, turns that way about the path.
    Vec3 GetOffsetPoint(int index, float angle = 0, float scale = 0) const;
    bool GetNode(int index, PathFrame* out) const;

    void DebugDraw() const;
};
