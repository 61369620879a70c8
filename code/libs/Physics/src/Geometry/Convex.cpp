// Two convex shapes overlap when their difference, the set of all a - b, holds the origin; and the way from
// the origin to its surface is a way to part them. First the distance algorithm of Gilbert, Johnson and
// Keerthi closes a tetrahedron around the origin. Then, for each direction, the face that the direction
// leaves through is pushed outwards until it lies in the surface.
#include "Physics/src/Geometry/Convex.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

namespace
{
constexpr float Tolerance = 0.01f; // a search ends when it gains no more than this
constexpr float AtOrigin = 1e-5f;  // any nearer, and the direction to the origin is rounding noise
constexpr int MaxOverlapRounds = 64;
constexpr int MaxRefinements = 32;

struct DirectionTable
{
    Vec3 m_directions[100];
    std::size_t m_count;

    void AddRing(float sine, float cosine, float step)
    {
        for (float azimuth = 0; azimuth < 2 * Pi; azimuth += step)
            m_directions[m_count++] = { std::cos(azimuth) * sine, cosine, std::sin(azimuth) * sine };
    }
};
DirectionTable s_allDirections;
DirectionTable s_horizontalDirections;

struct Vertex
{
    Vec3 m_w; // a - b
    Vec3 m_a;
};

struct Difference
{
    const ConvexShape& m_a;
    const ConvexShape& m_b;

    Vertex GetSupport(const Vec3& direction) const
    {
        const Vec3 a = m_a.m_pfnSupport(m_a, direction);
        return { a - m_b.m_pfnSupport(m_b, -direction), a };
    }
};

struct Simplex
{
    Vertex m_vertices[4];
    int m_count;
    Vec3 m_closest; // to the origin

    bool Has(const Vertex& vertex) const
    {
        return std::any_of(m_vertices, m_vertices + m_count,
                           [&](const Vertex& v) { return v.m_w == vertex.m_w; });
    }
};

// Each gives the corner, edge or face of its simplex that is closest to the origin.

Simplex ReduceSegment(const Vertex& a, const Vertex& b)
{
    const Vec3 edge = b.m_w - a.m_w;
    const float along = -a.m_w.Dot(edge);
    if (along <= 0)
        return { { a }, 1, a.m_w };
    if (along >= edge.LengthSquared())
        return { { b }, 1, b.m_w };
    return { { a, b }, 2, a.m_w + edge * (along / edge.LengthSquared()) };
}

void KeepCloser(Simplex* best, const Simplex& other)
{
    if (best->m_count == 0 || other.m_closest.LengthSquared() < best->m_closest.LengthSquared())
        *best = other;
}

Simplex ReduceTriangle(const Vertex& a, const Vertex& b, const Vertex& c)
{
    const Vec3 normal = (b.m_w - a.m_w).Cross(c.m_w - a.m_w);
    Simplex best;
    best.m_count = 0;
    const auto tryEdge = [&](const Vertex& from, const Vertex& to)
    {
        if (!(from.m_w.Cross(to.m_w).Dot(normal) > 0))
            KeepCloser(&best, ReduceSegment(from, to));
    };
    tryEdge(a, b);
    tryEdge(b, c);
    tryEdge(c, a);
    if (best.m_count > 0)
        return best;
    return { { a, b, c }, 3, normal * (normal.Dot(a.m_w) / normal.LengthSquared()) };
}

// The corners of a tetrahedron's faces, with the corner opposite.
constexpr int Faces[4][4] = { { 0, 1, 2, 3 }, { 0, 3, 1, 2 }, { 0, 2, 3, 1 }, { 1, 3, 2, 0 } };

// Afterwards each of the Faces has its front outside. False for a flat one.
bool Orient(Vertex (&v)[4])
{
    const float volume = (v[1].m_w - v[0].m_w).Cross(v[2].m_w - v[0].m_w).Dot(v[3].m_w - v[0].m_w);
    if (volume > 0)
        std::swap(v[0], v[1]);
    return volume != 0;
}

Simplex ReduceTetrahedron(Simplex simplex)
{
    const bool solid = Orient(simplex.m_vertices);
    Simplex best;
    best.m_count = 0;
    for (const auto& face : Faces)
    {
        const Vertex& a = simplex.m_vertices[face[0]];
        const Vertex& b = simplex.m_vertices[face[1]];
        const Vertex& c = simplex.m_vertices[face[2]];
        if (!solid || !((b.m_w - a.m_w).Cross(c.m_w - a.m_w).Dot(a.m_w) >= 0))
            KeepCloser(&best, ReduceTriangle(a, b, c));
    }
    simplex.m_closest = {};
    return best.m_count > 0 ? best : simplex;
}

Simplex Reduce(const Simplex& simplex)
{
    const Vertex* const v = simplex.m_vertices;
    if (simplex.m_count == 2)
        return ReduceSegment(v[0], v[1]);
    return simplex.m_count == 3 ? ReduceTriangle(v[0], v[1], v[2]) : ReduceTetrahedron(simplex);
}

// Shapes that are lined up exactly have the origin on an edge or face, however deep they overlap. This makes
// a tetrahedron of it; false when they only touch.
bool Inflate(const Difference& difference, Simplex* simplex)
{
    Vertex(&v)[4] = simplex->m_vertices;
    const auto grow = [&](const Vec3& anyLength)
    {
        const Vec3 direction = anyLength.Normalized();
        const Vertex& added = v[simplex->m_count++] = difference.GetSupport(direction);
        return added.m_w.Dot(direction) > AtOrigin;
    };
    if (simplex->m_count == 1)
        return false;
    if (simplex->m_count == 2)
    {
        const Vec3 edge = v[1].m_w - v[0].m_w;
        if (!grow(edge.Cross(std::fabs(edge.x) < std::fabs(edge.y) ? Vec3{ 1, 0, 0 } : Vec3{ 0, 1, 0 })))
            return false;
    }
    if (simplex->m_count == 3)
    {
        const Vec3 normal = (v[1].m_w - v[0].m_w).Cross(v[2].m_w - v[0].m_w);
        if (!grow(normal.Dot(v[0].m_w) > 0 ? -normal : normal))
            return false;
    }
    return Orient(v);
}

bool EncloseOrigin(const Difference& difference, Simplex* simplex)
{
    const Vertex first = difference.GetSupport({ 1, 0, 0 });
    *simplex = { { first }, 1, first.m_w };
    for (int round = 0; round < MaxOverlapRounds; ++round)
    {
        const float distance = simplex->m_closest.Length();
        if (distance <= AtOrigin)
            return Inflate(difference, simplex);
        const Vec3 direction = simplex->m_closest * (-1 / distance);
        const Vertex next = difference.GetSupport(direction);
        const float beyondOrigin = next.m_w.Dot(direction);
        if (!(beyondOrigin > 0 && beyondOrigin + distance > Tolerance) || simplex->Has(next))
            return false;
        simplex->m_vertices[simplex->m_count++] = next;
        *simplex = Reduce(*simplex);
    }
    return false;
}

// A triangle inside the difference, with its back to the origin.
struct Portal
{
    Vertex m_vertices[3];
    Vec3 m_normal;
    float m_distance;

    void UpdatePlane()
    {
        const Vec3& a = m_vertices[0].m_w;
        const Vec3 normal = (m_vertices[1].m_w - a).Cross(m_vertices[2].m_w - a);
        m_normal = normal * (1 / normal.Length());
        m_distance = std::max(m_normal.Dot(a), 0.0f);
    }

    // From the origin to its plane; the largest float when the direction does not lead there.
    float GetDepth(const Vec3& direction) const
    {
        constexpr float Parallel = 1e-5f;
        const float approach = m_normal.Dot(direction);
        return approach > Parallel ? m_distance / approach : FLT_MAX;
    }

    // Becomes that of the three triangles between its edges and the apex which the direction passes through.
    void Advance(const Vertex& apex, const Vec3& direction)
    {
        const Vec3 divider = direction.Cross(apex.m_w);
        const Vec3 side = { m_vertices[0].m_w.Dot(divider), m_vertices[1].m_w.Dot(divider),
                            m_vertices[2].m_w.Dot(divider) };
        // How far inside each it passes: the best holds also when it goes right through an edge or corner.
        const float inside[] = { std::min(side.y, -side.z), std::min(side.z, -side.x),
                                 std::min(side.x, -side.y) };
        m_vertices[std::ranges::max_element(inside) - inside] = apex;
        UpdatePlane();
    }

    // Of shape A, where the direction passes through.
    Vec3 GetPointOnA(const Vec3& direction) const
    {
        Vec3 offset = {};
        float total = 0;
        for (int i = 0; i < 3; ++i)
        {
            const float weight =
                std::max(m_vertices[(i + 1) % 3].m_w.Cross(m_vertices[(i + 2) % 3].m_w).Dot(direction), 0.0f);
            offset += (m_vertices[i].m_a - m_vertices[0].m_a) * weight;
            total += weight;
        }
        return total > FLT_MIN ? m_vertices[0].m_a + offset * (1 / total) : m_vertices[0].m_a;
    }
};

// Replaces `best` when the shapes part sooner along this direction.
void TryDirection(const Difference& difference, const Portal (&faces)[4], const Vec3& direction,
                  ConvexContact* best)
{
    float depth = FLT_MAX;
    const Portal* exit = nullptr;
    for (const Portal& face : faces)
        if (const float through = face.GetDepth(direction); through < depth)
        {
            depth = through;
            exit = &face;
        }
    if (depth >= best->m_depth)
        return;

    Portal portal = *exit;
    for (int round = 0; round < MaxRefinements; ++round)
    {
        const Vertex apex = difference.GetSupport(portal.m_normal);
        if (apex.m_w.Dot(portal.m_normal) - portal.m_distance <= Tolerance)
            break;
        portal.Advance(apex, direction);
        depth = portal.GetDepth(direction);
        if (depth >= best->m_depth)
            return;
    }
    const Vec3 pointOnA = portal.GetPointOnA(direction);
    *best = { pointOnA, pointOnA - direction * depth, -direction, depth };
}
}

void InitConvexDirections()
{
    constexpr float Step = 0.5235988f; // 30 degrees
    s_allDirections.m_count = 0;
    for (int ring = 0; ring <= 6; ++ring)
    {
        const float sine = std::sin(ring * Step);
        s_allDirections.AddRing(sine, std::cos(ring * Step), Pi / std::max(6 * sine, 1.0f));
    }
    s_horizontalDirections.m_count = 0;
    s_horizontalDirections.AddRing(1, 0, Step);
}

std::span<const Vec3> GetConvexDirections(bool horizontalOnly)
{
    const DirectionTable& table = horizontalOnly ? s_horizontalDirections : s_allDirections;
    return { table.m_directions, table.m_count };
}

bool ConvexContactTest(const ConvexShape& a, const ConvexShape& b, const ConvexDirections& directions,
                       ConvexContact* out)
{
    const Difference difference = { a, b };
    Simplex simplex;
    if (!a.m_pfnSupport || !b.m_pfnSupport || !EncloseOrigin(difference, &simplex))
        return false;

    Portal faces[4];
    for (int face = 0; face < 4; ++face)
    {
        for (int corner = 0; corner < 3; ++corner)
            faces[face].m_vertices[corner] = simplex.m_vertices[Faces[face][corner]];
        faces[face].UpdatePlane();
    }

    ConvexContact best = { .m_depth = FLT_MAX };
    for (const Vec3& sample : GetConvexDirections(directions.m_horizontalOnly))
    {
        const Vec3 direction = directions.m_pAxes ? directions.m_pAxes->Transform(sample) : sample;
        if (direction.Dot(directions.m_front) <= 0)
            TryDirection(difference, faces, direction, &best);
        if (best.m_depth == 0)
            return false;
    }
    if (best.m_depth == FLT_MAX)
        return false;
    *out = best;
    return true;
}
