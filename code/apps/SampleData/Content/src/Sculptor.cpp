/*
 * Turns simple descriptions of shapes into skinned, coloured triangles of one mesh. Each shape
 * reduces to a grid: it hands AddSheet the number of columns and rows and a function that gives
 * the point at each crossing, some of them by way of AddColumn or AddTube. AddSheet works out
 * smooth normals and triangles, and MakeVertex then paints a point, weighs its bones and turns it
 * into model space. Winding shapes first pass through Sweep, which rounds their sections into
 * finer cuts and carries a pair of axes along them. A Sculptor holds references to its mesh and
 * skeleton, so both must outlive it and its painted copies.
 */
#include "SampleData/Content/src/Sculptor.h"

#include "SampleData/Content/Surfaces.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

// Scales its own weights by what is left and adds the other's share, so two sets that each sum to
// 1 give a sum of 1 again. One bone at 1, moved 0.25 towards another, ends as 0.75 and 0.25.
Skinning Skinning::Towards(const Skinning& other, float share) const
{
    Skinning mixed = *this;
    for (auto& [bone, weight] : mixed.m_weights)
        weight *= 1 - share;
    // A bone that is not in the map yet starts from 0 here, so bones of either side need no
    // special case.
    for (const auto& [bone, weight] : other.m_weights)
        mixed.m_weights[bone] += weight * share;
    return mixed;
}

static int GetBone(const SkeletonData& skeleton, const std::string& name)
{
    // Find gives a negative index for an unknown name. It must not go on from here, as callers
    // index the bones with the result or store it in a vertex.
    const int bone = skeleton.Find(name);
    if (bone < 0)
        throw std::invalid_argument("There is no bone " + name);
    return bone;
}

// Measures the joints once and keeps copies in the returned function, which therefore needs the
// skeleton no longer. There must be at least one bone, because that function starts from the first
// joint.
SkinningAt Along(const SkeletonData& skeleton, const std::vector<std::string>& bones, float softness)
{
    struct Joint
    {
        std::string m_bone;
        Vec3 m_place;
        float m_way; // from the first joint
    };
    std::vector<Joint> joints;
    for (const std::string& bone : bones)
    {
        // The bind pose is in model space, while the function is later asked about places in the
        // character's own axes.
        const Vec3 place = Turned(skeleton.GetBones()[GetBone(skeleton, bone)].m_bind.GetTranslation());
        const float way = joints.empty() ? 0 : joints.back().m_way + Distance(joints.back().m_place, place);
        joints.push_back({ bone, place, way });
    }
    return [joints, softness](const Vec3& place)
    {
        // How far along the row the place lies. The last bone goes on straight ahead.
        float nearest = std::numeric_limits<float>::max();
        float way = 0;
        for (std::size_t i = 1; i < joints.size(); ++i)
        {
            const Vec3 along = (joints[i].m_place - joints[i - 1].m_place).Normalized();
            const float length = joints[i].m_way - joints[i - 1].m_way;
            // Inner stretches end at their next joint. The last has no end, so a fingertip or tail
            // beyond the last joint still measures its true way along the row.
            const float most = i + 1 == joints.size() ? std::numeric_limits<float>::max() : length;
            // Clamping at 0 makes whatever lies before the first joint count as lying on it.
            const float reached = std::clamp((place - joints[i - 1].m_place).Dot(along), 0.0f, most);
            const float distance = Distance(place, joints[i - 1].m_place + along * reached);
            if (distance < nearest)
            {
                nearest = distance;
                way = joints[i - 1].m_way + reached;
            }
        }
        // Starts wholly on the first bone and hands over at each later joint in turn, by how far
        // the way has got past it. After a full handover the earlier bones stay in the map with
        // weight 0, and MakeVertex sorts them behind the others.
        Skinning skinning = joints[0].m_bone;
        for (std::size_t i = 1; i < joints.size(); ++i)
            if (const float share = SmoothRamp(way - joints[i].m_way, -softness, softness); share > 0)
                skinning = skinning.Towards(joints[i].m_bone, share);
        return skinning;
    };
}

SkinningAt Rigid(std::string bone)
{
    // The skinning is built once and copied out on each call, wherever the place is.
    return [skinning = Skinning(bone)](const Vec3&) { return skinning; };
}

std::uint32_t Darken(std::uint32_t colour, float share)
{
    // The share is what remains of the colour, not what is taken: 1 keeps it and 0 gives black.
    // With 0.5, 0x804020 becomes 0x402010.
    return MixColours(0, colour, share);
}

std::uint32_t MixColours(std::uint32_t from, std::uint32_t to, float t)
{
    // Each channel is mixed by itself and its fraction cut off. Nothing clamps the result before
    // the shift, so t has to stay from 0 to 1, or a channel would spill into its neighbours. Bits
    // above the lowest 24 are dropped.
    const auto channel = [&](int shift)
    { return static_cast<std::uint32_t>(std::lerp(from >> shift & 255, to >> shift & 255, t)) << shift; };
    return channel(16) | channel(8) | channel(0);
}

Vec3 GetAround(float turns)
{
    // 0 turns is straight ahead, 0.25 the character's left and 0.5 behind, always at length 1.
    return { -std::sin(2 * Pi * turns), 0, std::cos(2 * Pi * turns) };
}

Sculptor Sculptor::Painted(Paint paint) const
{
    // The copy adds to the same mesh as the original. Its paint replaces an earlier one instead of
    // going on top of it.
    Sculptor painted = *this;
    painted.m_paint = std::move(paint);
    return painted;
}

MeshSetData::Vertex Sculptor::MakeVertex(const Point& point, const Vec3& normal) const
{
    // Texture, paint and skinning are all asked with the place as the shape gave it, before
    // turning and scaling. So a pattern and the bones stay where they are on the body when the
    // size changes.
    const auto [u, v] = m_getTexturePlace ? m_getTexturePlace(point.m_place) : point.m_texture;
    const std::uint32_t colour = m_paint ? m_paint(point.m_place, point.m_colour) : point.m_colour;
    // The flap is a length and grows with the size; the normal is a direction and does not.
    // Colours come without alpha, so it is set to opaque here.
    MeshSetData::Vertex vertex = { Turned(point.m_place) * m_size,
                                   Turned(normal),
                                   { u, v },
                                   { point.m_flap * m_size, 0 },
                                   0xFF000000 | colour };

    // The four strongest bones, with weights that add up exactly.
    std::vector<std::pair<int, float>> weights;
    for (const auto& [bone, weight] : m_skinning(point.m_place).m_weights)
        weights.emplace_back(GetBone(m_skeleton, bone), weight);
    // The map is ordered by name. Sorting by index first, then stably by weight, puts bones of
    // equal weight in the order of their indices.
    std::ranges::sort(weights);
    std::ranges::stable_sort(weights, std::greater(), &std::pair<int, float>::second);
    for (std::size_t i = 0; i < std::min<std::size_t>(weights.size(), 4); ++i)
    {
        vertex.m_bones[i] = weights[i].first;
        // Later weights are rounded and taken off the first slot, so rounding errors, and the
        // shares of bones beyond the fourth, fall to the strongest bone. With 0.4, 0.4 and 0.2,
        // the later two become 102 and 51, and the first slot gives up 153.
        if (i > 0)
            vertex.m_weights[0] -= vertex.m_weights[i] = std::lround(weights[i].second * 255);
    }
    return vertex;
}

void Sculptor::AddSheet(int columns, int rows, const std::function<Point(int, int)>& getPoint) const
{
    // Points lie row by row, so a point's index is row * columns + column. The indices have 16
    // bits, which limits a sheet to 65536 points.
    std::vector<Point> points;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            points.push_back(getPoint(column, row));

    std::vector<std::uint16_t> indices;
    std::vector<Vec3> normals(points.size());
    for (int row = 0; row + 1 < rows; ++row)
        for (int at = row * columns; at + 1 < (row + 1) * columns; ++at)
        {
            const int below = at + columns;
            // The cross product of the cell's diagonals. It still gives a direction where one edge
            // has shrunk to a point, as at the top of an oval or the lid of a tube.
            const Vec3 normal = (points[below + 1].m_place - points[at].m_place)
                                    .Cross(points[below].m_place - points[at + 1].m_place);
            // Each cell adds a normal of length 1, so large cells do not outweigh small ones. A
            // cell without area adds nothing, since it has no direction to normalise.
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
    AddSheet(
        sides + 1, rings.size(),
        [&](int column, int row) -> Point
        {
            const Ring& ring = rings[row];
            // Half a turn is added so that the seam runs down the back: with 14 sides, column 7
            // looks straight ahead.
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
        // The angle runs down from the top. A share of 1 ends at the bottom with a ring of almost
        // no width; 0.5 ends at the widest ring and leaves the underside open.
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
    // The radii of 0 at both ends close the rod with flat lids: rows 0 and 1 lie at one end, rows
    // 2 and 3 at the other. The ends must lie apart, or the rod has no direction.
    const float radii[] = { 0, fromRadius, toRadius, 0 };
    AddSheet(Sides + 1, 4,
             [&](int column, int row) -> Point
             {
                 const Vec3 out = GetAround(float(column) / Sides) * radii[row];
                 return { (row < 2 ? from : to) + axes.TransformDirection({ out.x, out.z, 0 }), colour };
             });
}

namespace
{
// Through the two in the middle.
template<class Value>
Value Curve(const Value& before, const Value& from, const Value& to, const Value& after, float t)
{
    // A Catmull-Rom curve: t = 0 gives `from`, t = 1 gives `to`, and the outer two only shape the
    // bend. It can overshoot: 1, 0, 0, 1 at t = 0.5 gives -0.125.
    const Value bend = before * 2 - from * 5 + to * 4 - after;
    const Value end = (from - to) * 3 + after - before;
    return from + ((to - before) + (bend + end * t) * t) * (0.5f * t);
}

std::vector<Sculptor::Section> Smooth(const std::vector<Sculptor::Section>& sections)
{
    constexpr int Steps = 3;
    std::vector<Sculptor::Section> smooth;
    // Each gap between sections yields three cuts and the last section is added at the end, so 4
    // sections become 10 cuts. At the ends, the end section stands in for its missing neighbour.
    const int last = sections.size() - 1;
    for (int i = 0; i < last; ++i)
        for (int step = 0; step < Steps; ++step)
        {
            const float t = float(step) / Steps;
            const auto curve = [&](auto part)
            {
                return Curve(sections[std::max(i - 1, 0)].*part, sections[i].*part, sections[i + 1].*part,
                             sections[std::min(i + 2, last)].*part, t);
            };
            // The curve may dip below 0, so widths are held at 0. Colours are mixed in a straight
            // line instead, as a channel must not overshoot.
            smooth.push_back({ curve(&Sculptor::Section::m_place),
                               std::max(curve(&Sculptor::Section::m_halfWidth), 0.0f),
                               std::max(curve(&Sculptor::Section::m_halfHeight), 0.0f),
                               MixColours(sections[i].m_colour, sections[i + 1].m_colour, t) });
        }
    smooth.push_back(sections.back());
    return smooth;
}

// A smooth tube, cut by cut.
class Sweep
{
public:
    // Works out the axes and the way along for each cut once, so that GetPlace only has to combine
    // them. Neighbouring cuts must lie apart to give a direction.
    explicit Sweep(const std::vector<Sculptor::Section>& sections) : m_cuts(Smooth(sections))
    {
        for (int i = 0; i < GetCount(); ++i)
        {
            const Vec3 along =
                (m_cuts[std::min(i + 1, GetCount() - 1)].m_place - m_cuts[std::max(i - 1, 0)].m_place)
                    .Normalized();
            // Each cut starts from the side of the one before, which keeps the tube from twisting
            // between cuts. Only the first has to choose, and it avoids an axis that the path
            // nearly follows.
            Vec3 side = i > 0                       ? m_across[i - 1]
                        : std::fabs(along.x) < 0.8f ? Vec3{ 1, 0, 0 }
                                                    : Vec3{ 0, 0, 1 };
            // Takes out the part that points along the path, which leaves the side square to it.
            side -= along * along.Dot(side);
            m_across.push_back(side.Normalized());
            m_upwards.push_back(along.Cross(m_across[i]));
            m_lengths.push_back(i > 0 ? m_lengths[i - 1] + Distance(m_cuts[i].m_place, m_cuts[i - 1].m_place)
                                      : 0);
        }
    }

    int GetCount() const { return m_cuts.size(); }
    std::uint32_t GetColour(int cut) const { return m_cuts[cut].m_colour; }
    float GetLength(int cut) const { return m_lengths[cut]; } // up to there
    float GetThickness() const
    {
        float sum = 0;
        for (const Sculptor::Section& cut : m_cuts)
            sum += cut.m_halfWidth + cut.m_halfHeight;
        // Half-width plus half-height, averaged over the cuts, is about the diameter; AddTube gets
        // the girth from it.
        return sum / GetCount();
    }
    // Turns count from its right side over its top.
    Vec3 GetPlace(int cut, float turns, float share) const
    {
        const Sculptor::Section& section = m_cuts[cut];
        const float angle = 2 * Pi * turns;
        return section.m_place + m_across[cut] * (section.m_halfWidth * share * std::cos(angle)) +
               m_upwards[cut] * (section.m_halfHeight * share * std::sin(angle));
    }

private:
    std::vector<Sculptor::Section> m_cuts;
    std::vector<Vec3> m_across;
    std::vector<Vec3> m_upwards;
    std::vector<float> m_lengths;
};
}

void Sculptor::AddTube(const std::vector<Section>& sections, int sides, float roughness, int repeats) const
{
    const Sweep sweep(sections);
    // The length that one repeat of the texture covers around the tube. Dividing the way along by
    // it keeps the texture in proportion.
    const float unit = Pi * sweep.GetThickness() / repeats;
    AddSheet(sides + 1, sweep.GetCount() + 2, // with a lid at either end
             [&](int column, int row) -> Point
             {
                 // The first and last rows have no cut of their own. They take the nearest one
                 // with a share of 0, which draws the whole row into its centre and closes the
                 // tube.
                 const int cut = std::clamp(row - 1, 0, sweep.GetCount() - 1);
                 // The last column takes the noise of the first, or the seam would gape. Deeper
                 // dents also get darker below.
                 const float dent = roughness * GetNoise(column % sides, row);
                 const float turns = float(column) / sides;
                 return { sweep.GetPlace(cut, turns, cut == row - 1 ? 1 - dent : 0),
                          Darken(sweep.GetColour(cut), 1 - dent),
                          0,
                          { turns * repeats, sweep.GetLength(cut) / unit } };
             });
}

void Sculptor::AddLump(const Vec3& centre, const Vec3& radii, std::uint32_t colour, float roughness) const
{
    std::vector<Section> sections;
    for (const float along : { -1.0f, -0.8f, -0.3f, 0.3f, 0.8f, 1.0f })
    {
        // Follows a circle: 0.8 gives a width of 0.6. The lower bound leaves 0.1 at the ends
        // instead of a sharp point.
        const float width = std::sqrt(std::max(1 - along * along, 0.01f));
        sections.push_back(
            { centre + Vec3{ 0, radii.y * along, 0 }, radii.x * width, radii.z * width, colour });
    }
    AddTube(sections, 9, roughness, 2);
}

void Sculptor::AddDrape(const std::vector<Section>& sections, int sides, float gap, float flap) const
{
    const Sweep sweep(sections);
    const float length = sweep.GetLength(sweep.GetCount() - 1);
    AddSheet(sides + 1, sweep.GetCount(),
             [&](int column, int row) -> Point
             {
                 const float down = sweep.GetLength(row) / length;
                 // Every other column is drawn in, by nothing at the top and by 0.16 at the hem.
                 // The remainder by `sides` gives the last column the fold of the first, so a
                 // closed drape meets even with an odd number.
                 const float fold = column % sides % 2 ? 0 : 0.16f * down;
                 // For sections that run downwards, 0.25 turns is straight ahead, so the gap is
                 // centred there: a gap of 0.2 runs the cloth from 0.35 to 1.15.
                 const float turns = 0.25f + gap / 2 + (1 - gap) * column / sides;
                 return { sweep.GetPlace(row, turns, 1 - fold),
                          Darken(sweep.GetColour(row), 1 - 1.5f * fold),
                          flap * down,
                          { float(column) / sides, down } };
             });
}

void Sculptor::AddLeaf(const Vec3& from, const Vec3& to, const Vec3& side, std::uint32_t colour,
                       std::uint32_t tipColour) const
{
    constexpr int Rows = 8;
    AddSheet(3, Rows + 1,
             [&](int column, int row) -> Point
             {
                 const float along = float(row) / Rows;
                 // No width at either end. The power moves the widest place from the middle to
                 // about 0.42 of the way.
                 const float width = std::sin(Pi * std::pow(along, 0.8f));
                 return { Lerp(from, to, along) + side * (width * (1 - column)),
                          MixColours(colour, tipColour, along),
                          0,
                          { 0.5f * column, along } };
             });
}
