/*
 * Turns a fraction of a path's length into a point and a tangent. Both kinds of path find their
 * piece with the same search over running lengths, and then evaluate a cubic curve there. An
 * effect's Bezier path goes before its spline; it is mirrored in z and placed by the effect's
 * matrix, while a spline's points come out as stored, with tangents of unit length.
 */
#include "Pfx/PfxPath.h"

#include "Base/CubicCurve.h"
#include "Pfx/src/PfxLocal.h"

namespace
{
struct PathPlace
{
    int m_piece;
    float m_t;
};

// Each m_length is the distance from the path's start to the piece's end. With ends at 2 and 5,
// distance 3.5 gives piece 1 and t 0.5. At or beyond the end it is the last piece at 1.
template<class Piece>
PathPlace FindPlace(const Piece* pieces, int count, float distance)
{
    float start = 0;
    for (int i = 0; i < count; ++i)
    {
        const float end = pieces[i].m_length;
        if (end > distance)
            return { i, end > start ? (distance - start) / (end - start) : 0 };
        start = end;
    }
    return { count - 1, 1 };
}

Vec3 MirrorZ(const Vec3& v)
{
    return { v.x, v.y, -v.z };
}
}

Pfx::PathPoint Pfx::EvalBezierPath(const PfxBezierPath& path, float fraction, const Matrix44& effectWorld)
{
    const PfxBezierSegment* const segments = path.m_pSegments;
    if (!segments)
        return { effectWorld.GetTranslation(), {} };
    const auto [i, t] =
        FindPlace(segments, std::max(path.m_pointCount / 4, 1), path.m_totalLength * fraction);
    // A segment ends where the next one starts, so one more entry must follow the last piece.
    const CubicCurve curve = { segments[i].m_start, segments[i].m_control1, segments[i].m_control2,
                               segments[i + 1].m_start };
    return { effectWorld.TransformPoint(MirrorZ(curve.GetPoint(t))),
             effectWorld.TransformDirection(MirrorZ(curve.GetDerivative(t) * (1.0f / 3))) };
}

Pfx::PathPoint Pfx::EvalSpline(const PfxSplinePath& path, float fraction)
{
    const PfxSplineKey* const keys = path.m_pKeys;
    if (path.m_keyCount < 2)
        return { path.m_keyCount == 1 ? keys[0].m_point : Vec3{}, WorldUp };
    const int last = path.m_keyCount - 1;
    const auto [i, t] = FindPlace(keys, last, keys[last].m_length * fraction);
    const CubicCurve curve = CubicCurve::FromTangents(keys[i].m_point, keys[i].m_tangent,
                                                      keys[i + 1].m_tangent, keys[i + 1].m_point);
    return { curve.GetPoint(t), curve.GetDerivative(t).Normalized() };
}

Pfx::PathPoint Pfx::EvalEffectPath(const PfxEffect* effect, float fraction)
{
    return effect->m_pBezierPath ? EvalBezierPath(*effect->m_pBezierPath, fraction, effect->m_world)
                                 : EvalSpline(*effect->m_pSplinePath, fraction);
}
