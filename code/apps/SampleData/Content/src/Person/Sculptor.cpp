/*
 * Builds skinned, coloured surfaces from grids of points and adds them to a mesh. Columns, ovals
 * and rods only describe where their points lie; an oval is a column of rings, and all of them end
 * in AddSheet, which derives triangles and smooth normals and has MakeVertex finish each point.
 * There the skinning function given to the Sculptor is asked for the bones at that place, so shape
 * and skinning stay independent.
 */
#include "SampleData/Content/src/Person/Sculptor.h"

#include "SampleData/Content/src/Person/Anatomy.h"

#include <algorithm>
#include <cmath>

using namespace Anatomy;

Skinning::Skinning(const std::string& bone) : m_weights{ { GetBone(bone), 1 } } {}

Skinning Skinning::Towards(const Skinning& other, float share) const
{
    Skinning mixed = *this;
    for (auto& [bone, weight] : mixed.m_weights)
        weight *= 1 - share;
    for (const auto& [bone, weight] : other.m_weights)
        mixed.m_weights[bone] += weight * share;
    return mixed;
}

SkinningAt Stack(std::vector<std::string> bones, float softness)
{
    // Starts with all weight on the first bone and lets each later one take over above its joint,
    // so the order counts and the list must not be empty. With joints at 1.0 and 1.4 and a
    // softness of 0.1, a point at 1.2 lies between both ramps and follows the first bone alone.
    std::vector<std::pair<Skinning, float>> joints;
    for (const std::string& bone : bones)
        joints.emplace_back(bone, GetJoint(bone).y);
    return [joints, softness](const Vec3& place)
    {
        Skinning skinning = joints[0].first;
        for (const auto& [bone, height] : joints)
            if (const float share = SmoothRamp(place.y, height - softness, height + softness); share > 0)
                skinning = skinning.Towards(bone, share);
        return skinning;
    };
}

SkinningAt Hang(std::vector<std::string> bones, float softness)
{
    // A negative softness swaps the ends of the ramp, so a bone takes over below its joint instead
    // of above.
    return Stack(std::move(bones), -softness);
}

SkinningAt Rigid(std::string bone)
{
    return [skinning = Skinning(bone)](const Vec3&) { return skinning; };
}

Vec3 GetAround(float turns)
{
    return { -std::sin(2 * Pi * turns), 0, std::cos(2 * Pi * turns) };
}

MeshSetData::Vertex Sculptor::MakeVertex(const Point& point, const Vec3& normal) const
{
    const Vec3& place = point.m_place;
    // In front, x from -FaceHalfWidth to FaceHalfWidth maps to 0 to 1, with 0.5 in the middle.
    // Points behind get the edge value of their side, which keeps the face off the back of the
    // head.
    const float faceU = place.z > 0 ? 0.5f + place.x / (2 * FaceHalfWidth) : place.x > 0;
    MeshSetData::Vertex vertex = { Turned(place),
                                   Turned(normal),
                                   { faceU, (FaceTop - place.y) / (FaceTop - FaceBottom) },
                                   { point.m_flap, 0 },
                                   0xFF000000 | point.m_colour };

    // The four strongest bones, with weights that add up exactly.
    const Skinning skinning = m_skinning(place);
    std::vector<std::pair<int, float>> weights(skinning.m_weights.begin(), skinning.m_weights.end());
    std::ranges::stable_sort(weights, std::greater(), &std::pair<int, float>::second);
    for (std::size_t i = 0; i < std::min<std::size_t>(weights.size(), 4); ++i)
    {
        vertex.m_bones[i] = weights[i].first;
        // The strongest weight isn't rounded but gives up what the others get, including the share
        // of dropped bones. For 0.5, 0.25 and 0.25 the others get 64 each; rounding the first to
        // 128 as well would make 256 instead of 255.
        if (i > 0)
            vertex.m_weights[0] -= vertex.m_weights[i] = std::lround(weights[i].second * 255);
    }
    return vertex;
}

void Sculptor::AddSheet(int columns, int rows, const std::function<Point(int, int)>& getPoint) const
{
    std::vector<Point> points;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            points.push_back(getPoint(column, row));

    // The indices have 16 bits, so one sheet can hold at most 65536 points.
    std::vector<std::uint16_t> indices;
    std::vector<Vec3> normals(points.size());
    for (int row = 0; row + 1 < rows; ++row)
        for (int at = row * columns; at + 1 < (row + 1) * columns; ++at)
        {
            const int below = at + columns;
            // The cross product of the diagonals still works where one edge of the cell has shrunk
            // to a point, as at the tip of an oval. A cell without any area gives zero and must
            // not be normalized.
            const Vec3 normal = (points[below + 1].m_place - points[at].m_place)
                                    .Cross(points[below].m_place - points[at + 1].m_place);
            for (const int corner : { at, at + 1, below, below + 1 })
                normals[corner] += normal.IsZero() ? normal : normal.Normalized();
            for (const int corner : { at, at + 1, below + 1, at, below + 1, below })
                indices.push_back(corner);
        }
    // No seam shows where it closes.
    for (int first = 0, last = columns - 1; first < rows * columns; first += columns, last += columns)
        if (Distance(points[first].m_place, points[last].m_place) < 1e-5f)
            normals[first] = normals[last] += normals[first];

    std::vector<MeshSetData::Vertex> vertices;
    for (std::size_t i = 0; i < points.size(); ++i)
        vertices.push_back(MakeVertex(points[i], normals[i].Normalized()));
    m_mesh.AddSkinnedTriangles(vertices, indices, m_material);
}

void Sculptor::AddColumn(float x, const std::vector<Ring>& rings, int sides) const
{
    // One column more than there are sides: the last repeats the first, and AddSheet joins their
    // normals. The half turn puts this seam at the back.
    AddSheet(
        sides + 1, rings.size(),
        [&](int column, int row) -> Point
        {
            const Ring& ring = rings[row];
            const Vec3 out = GetAround(0.5f + float(column) / sides);
            return { { x + out.x * ring.m_halfWidth, ring.m_height, ring.m_ahead + out.z * ring.m_halfDepth },
                     ring.m_colour };
        });
}

void Sculptor::AddOval(const Vec3& centre, const Vec3& radii, std::uint32_t colour, float share) const
{
    constexpr int Bands = 6;
    std::vector<Ring> rings;
    for (int band = 0; band <= Bands; ++band)
    {
        const float angle = Pi * share * band / Bands;
        rings.push_back({ centre.y + radii.y * std::cos(angle), radii.x * std::sin(angle),
                          radii.z * std::sin(angle), colour, centre.z });
    }
    AddColumn(centre.x, rings, 10);
}

void Sculptor::AddRod(const Vec3& from, const Vec3& to, float fromRadius, float toRadius,
                      std::uint32_t colour) const
{
    constexpr int Sides = 6;
    const Matrix44 axes = MakeFrame((to - from).Normalized());
    // The radii of 0 close both ends: rows 0 and 1 lie at `from`, rows 2 and 3 at `to`. The two
    // places must differ, or the rod has no direction.
    const float radii[] = { 0, fromRadius, toRadius, 0 };
    AddSheet(Sides + 1, 4,
             [&](int column, int row) -> Point
             {
                 const Vec3 out = GetAround(float(column) / Sides) * radii[row];
                 return { (row < 2 ? from : to) + axes.TransformDirection({ out.x, out.z, 0 }), colour };
             });
}
