/*
 * Holds a path of cubic curves read from named data, and finds places on it by distance or by
 * nearness to a point. Create has Init read the nodes, and ComputeLengths then measures the curves
 * once for the later queries. Places come in two forms: u, a share from 0 to 1 of the whole
 * length, and a segment with its own t. FindSegmentByDistance leads from the first form to the
 * second, and GetDistanceAt from there to a length. Failed checks end in FATAL, not in a return
 * value.
 */
#include "Camera/BezierSpline.h"

#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"

#include <algorithm>
#include <cmath>

namespace
{
float FindClosestParameter(const CubicCurve& curve, const Vec3& point)
{
    constexpr int MaxHalvings = 20;
    constexpr float CloseEnoughSquared = 0.0001f;
    const auto getSquaredDistance = [&](float t)
    { return (curve.GetPoint(std::clamp(t, 0.0f, 1.0f)) - point).LengthSquared(); };

    const Vec3 chord = curve.m_end - curve.m_start;
    // A point before the start or past the end, measured along the chord, gets the nearer end
    // without a search.
    if ((point - curve.m_start).Dot(chord) < 0 || (point - curve.m_end).Dot(chord) > 0)
        return getSquaredDistance(0) > getSquaredDistance(1) ? 1.0f : 0.0f;

    float t = 0.5f;
    float step = 0.5f;
    float nearest = getSquaredDistance(t);
    for (int i = 0; i < MaxHalvings && nearest >= CloseEnoughSquared; ++i)
    {
        step /= 2;
        // Tries both sides at half the last step and moves only if that is nearer: from 0.5 to
        // 0.75 or 0.25, then by 0.125. The steps add up to less than 0.5, so t stays between 0 and
        // 1.
        for (const float trial : { t + step, t - step })
            if (const float squared = getSquaredDistance(trial); squared < nearest)
            {
                nearest = squared;
                t = trial;
                break;
            }
    }
    return t;
}
}

bool BezierSpline::Create(const NamedData* node, GDBHandle* out)
{
    BezierSpline* const spline = AllocEntity<BezierSpline>("Entity:BezierSpline");
    spline->Init(*node);
    if (out)
        *out = spline->m_handle;
    return true;
}

void BezierSpline::Init(const NamedData& data)
{
    m_name = data.GetStringOrNull("Name");
    EntityFactory::AddEntity(&data, this, &m_handle, Kind, Term);
    m_nodeCount = CountItems(data, "Position");
    if (m_nodeCount == 0)
        FATAL("BezierSpline::Init - Spline %s has no nodes!\n", m_name.GetText());
    m_pNodes = static_cast<Node*>(
        MemMgr::AllocChecked(m_nodeCount * sizeof(Node), "BezierSpline::m_ppNodes", HEAP_MISSION));
    for (int i = 0; i < m_nodeCount; ++i)
    {
        // The memory is raw, so a whole node is assigned before its vectors are read into it.
        Node& node = m_pNodes[i] = { .m_tilt = data.GetFloat(NameKey::MakeIndexed("Tilt", i)) };
        data.GetVector(NameKey::MakeIndexed("Position", i), &node.m_position);
        data.GetVector(NameKey::MakeIndexed("InControl", i), &node.m_inControl);
        data.GetVector(NameKey::MakeIndexed("OutControl", i), &node.m_outControl);
        m_hasTilt |= node.m_tilt != 0;
    }
    ComputeLengths();
}

// The handle leaves GameDB before the memory goes, and the nodes are freed first because their
// pointer lies in the spline.
void BezierSpline::Term(void* data)
{
    BezierSpline* const spline = static_cast<BezierSpline*>(data);
    GameDB::Remove(&spline->m_handle);
    if (spline->m_pNodes)
        MemMgr::Free(spline->m_pNodes, HEAP_MISSION);
    MemMgr::Free(spline, HEAP_MISSION);
}

// Segment i runs from node i to node i + 1, so the last node starts none. Nothing is checked here:
// callers must pass a segment that exists.
CubicCurve BezierSpline::GetCurve(int segment) const
{
    const Node& from = m_pNodes[segment];
    const Node& to = m_pNodes[segment + 1];
    return { from.m_position, from.m_outControl, to.m_inControl, to.m_position };
}

void BezierSpline::ComputeLengths()
{
    constexpr int ChordCount = 50;
    if (m_nodeCount == 0)
        FATAL("BezierSpline::Evaluating a spline with zero data.");
    if (m_nodeCount > MaxNodes)
        FATAL("BezierSpline::Evaluating a spline with too many segments! [%d][%d]\n", GetSegmentCount(),
              MaxNodes);
    m_totalLength = 0;
    for (int i = 0; i < GetSegmentCount(); ++i)
    {
        m_segmentLengths[i] = GetCurve(i).EstimateLength(ChordCount);
        m_totalLength += m_segmentLengths[i];
    }
}

Vec3 BezierSpline::EvaluateSegment(int segment, float t) const
{
    if (m_nodeCount == 0)
        FATAL("BezierSpline::Evaluating a spline with zero data!\n");
    if (segment < 0 || segment >= m_nodeCount)
        FATAL("BezierSpline::Evaluating a spline with an invalid index!\n");
    if (!HasSegment(segment))
        FATAL("BezierSpline::Evaluating time past end node!\n");
    return GetCurve(segment).GetPoint(std::clamp(t, 0.0f, 1.0f));
}

Vec3 BezierSpline::GetPointTangent(int segment, float t) const
{
    if (m_nodeCount == 0)
        FATAL("BezierSpline::GetPointTangent - Spline %s has no data!\n", m_name.GetText());
    if (!HasSegment(segment))
        FATAL("BezierSpline::GetPointTangent - Control point invalid for %s!\n", m_name.GetText());
    return GetCurve(segment).GetDerivative(std::clamp(t, 0.0f, 1.0f)).Normalized();
}

// With lengths 2 and 6, u 0.5 means 4 of 8: the first segment takes 2, and the 2 left of 6 give
// segment 1 and t 1/3. Within a segment t is treated as proportional to length, which is an
// approximation on a curve.
void BezierSpline::FindSegmentByDistance(float u, int* segment, float* t) const
{
    *segment = u <= 0 ? 0 : GetSegmentCount() - 1;
    *t = u <= 0 ? 0.0f : 1.0f;
    if (u <= 0 || u >= 1)
        return;
    float left = u * m_totalLength;
    // A segment of length 0 is passed over, as left is not below 0 here, so there is no division
    // by 0. If rounding leaves a rest after the last segment, the end set above stands.
    for (int i = 0; i < GetSegmentCount(); left -= m_segmentLengths[i++])
        if (left < m_segmentLengths[i])
        {
            *segment = i;
            *t = left / m_segmentLengths[i];
            return;
        }
}

void BezierSpline::GetPositionOnSpline(float u, SplinePos* out) const
{
    // Written as a negation so that NaN fails too.
    if (!(u >= 0 && u <= 1))
        FATAL("GetPositionOnSpline:: %2.42f time is OOB for %s!\n", u, m_name.GetText());
    FindSegmentByDistance(u, &out->m_segment, &out->m_t);
    // The ends are read straight from the nodes, so they are exact and need no second node.
    if (u == 0 || u == 1)
        out->m_point = m_pNodes[u == 0 ? 0 : m_nodeCount - 1].m_position;
    else
        out->m_point = EvaluateSegment(out->m_segment, out->m_t);
}

Vec3 BezierSpline::GetPositionAt(float u) const
{
    SplinePos position;
    GetPositionOnSpline(u, &position);
    return position.m_point;
}

bool BezierSpline::GetClosestSplinePosition(const Vec3& point, SplinePos* out) const
{
    float nearest = 1e9f;
    // -1 marks that nothing is found yet. As the search starts from a square of 1e9, a spline more
    // than about 31,600 away counts as not found.
    out->m_segment = -1;
    for (int segment = 0; segment < GetSegmentCount(); ++segment)
    {
        const float t = FindClosestParameter(GetCurve(segment), point);
        const Vec3 closest = EvaluateSegment(segment, t);
        if (const float squared = (closest - point).LengthSquared(); squared < nearest)
        {
            // A tie keeps the earlier segment. The whole struct is assigned, so m_userValue has to
            // be carried over.
            nearest = squared;
            *out = { segment, t, closest, out->m_userValue };
        }
    }
    if (out->m_segment < 0)
        FATAL("BezierSpline::GetClosestSplinePosition - Could not find closest position on %s!\n",
              m_name.GetText());
    return true;
}

float BezierSpline::GetDistanceAt(int segment, float t) const
{
    // Adds the whole segments before this one and the share t of it: lengths 2 and 6 with segment
    // 1 and t 1/3 give 2 + 2 = 4.
    float distance = 0;
    for (int i = 0; i <= segment && i < GetSegmentCount(); ++i)
        distance += m_segmentLengths[i] * (i == segment ? t : 1);
    return distance;
}

float BezierSpline::GetCumulativeLengthToControlPoint(int segment, float t) const
{
    if (!HasSegment(segment))
        FATAL("GetCumulativeLengthToControlPoint:: Control point %d is OOB for %s!\n", segment,
              m_name.GetText());
    if (!(t >= 0 && t <= 1))
        FATAL("GetCumulativeLengthToControlPoint:: %2.4f U is OOB for %s!\n", t, m_name.GetText());
    return GetDistanceAt(segment, t);
}

// A u outside 0 to 1 counts as the nearer end, and the order of the two doesn't matter.
float BezierSpline::GetDistanceBetween(float u1, float u2) const
{
    const auto getDistance = [&](float u)
    {
        int segment;
        float t;
        FindSegmentByDistance(u, &segment, &t);
        return GetDistanceAt(segment, t);
    };
    return std::abs(getDistance(u1) - getDistance(u2));
}

// Moves along by a length, backwards if it is negative, and returns the new u. On a length of 8, u
// 0.5 and distance 3 reach 7, so 0.875; distance 5 would reach 9 and stops at 1.
float BezierSpline::AdjustPositionByDistance(float u, float distance, SplinePos* out) const
{
    if (m_nodeCount == 0)
        FATAL("BezierSpline::AdjustTimeByDistance -  Spline %s has no data!\n", m_name.GetText());
    FindSegmentByDistance(u, &out->m_segment, &out->m_t);
    const float reached = GetCumulativeLengthToControlPoint(out->m_segment, out->m_t) + distance;
    if (reached >= m_totalLength || reached <= 0)
    {
        const float end = reached >= m_totalLength ? 1.0f : 0.0f;
        out->m_point = GetPositionAt(end);
        return end;
    }
    GetPositionOnSpline(reached / m_totalLength, out);
    return reached / m_totalLength;
}

float BezierSpline::AdjustTimeByDistance(Vec3* point, float u, float distance) const
{
    SplinePos position;
    const float reached = AdjustPositionByDistance(u, distance, &position);
    *point = position.m_point;
    return reached;
}

// Needs a position whose segment and t are already filled in. False means that no node has a tilt,
// and m_userValue is left alone.
bool BezierSpline::GetNodeUserData(SplinePos* position) const
{
    if (!m_hasTilt)
        return false;
    if (!HasSegment(position->m_segment))
        FATAL("BezierSpline::GetNodeUserData - Invalid node index %d for %s!\n", position->m_segment,
              m_name.GetText());
    if (!(position->m_t >= 0 && position->m_t <= 1))
        FATAL("BezierSpline::GetNodeUserData - Invalid time %2.2f for %s!\n", position->m_t,
              m_name.GetText());
    const Node* const ends = &m_pNodes[position->m_segment];
    // Tilts of 10 and 30 with t 0.25 give 15.
    position->m_userValue = std::lerp(ends[0].m_tilt, ends[1].m_tilt, position->m_t);
    return true;
}
