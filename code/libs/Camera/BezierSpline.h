#pragma once

#include "Base/CubicCurve.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

#include <cstdint>

struct SplinePos
{
    std::int32_t m_segment = -1;
    float m_t = 0; // within the segment
    Vec3 m_point = {};
    float m_userValue = 0; // see GetNodeUserData
};

// The entity "CubicBezier": a curve for cameras and scripts, which does not change once it is made. A place
// on it is a segment with its parameter t, or u, from 0 to 1 over the whole spline: each segment takes the
// share of u that its length has. Asking for a place that is not on it ends the program.
struct BezierSpline
{
    static constexpr int Kind = KIND_BEZIER_SPLINE;
    static constexpr int MaxNodes = 32;

    struct Node
    {
        Vec3 m_position;
        Vec3 m_inControl; // places, not directions
        Vec3 m_outControl;
        float m_tilt;
    };

    NameKey m_name;
    GDBHandle m_handle;
    Node* m_pNodes;
    std::int32_t m_nodeCount;
    float m_segmentLengths[MaxNodes - 1];
    float m_totalLength;
    bool m_hasTilt;

    static bool Create(const NamedData* node, GDBHandle* out);
    void Init(const NamedData& node);
    static void Term(void* spline);

    int GetSegmentCount() const { return m_nodeCount > 0 ? m_nodeCount - 1 : 0; }
    Vec3 EvaluateSegment(int segment, float t) const; // t is clamped, and in the next
    Vec3 GetPointTangent(int segment, float t) const; // of length 1

    void FindSegmentByDistance(float u, int* segment, float* t) const; // u is clamped
    void GetPositionOnSpline(float u, SplinePos* out) const;
    Vec3 GetPositionAt(float u) const;
    bool GetClosestSplinePosition(const Vec3& point, SplinePos* out) const;

    // The length from the start; the first checks nothing.
    float GetDistanceAt(int segment, float t) const;
    float GetCumulativeLengthToControlPoint(int segment, float t) const;
    float GetDistanceBetween(float u1, float u2) const;

    // Both give the u that lies a distance further on. They stop at the ends, where segment and t stay those
    // of the start.
    float AdjustPositionByDistance(float u, float distance, SplinePos* out) const;
    float AdjustTimeByDistance(Vec3* point, float u, float distance) const;

    // Fills in the tilt at that place; false when no node has any.
    bool GetNodeUserData(SplinePos* position) const;

private:
    bool HasSegment(int segment) const { return segment >= 0 && segment < GetSegmentCount(); }
    CubicCurve GetCurve(int segment) const;
    void ComputeLengths();
};
