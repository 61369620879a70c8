#pragma once

#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/SkeletonData.h"

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

// The surfaces of characters. Places are metres in the character's own axes: x to the right, y up, z ahead.

// Between the own axes and model space, either way: there all characters face along -z.
constexpr Vec3 Turned(const Vec3& v)
{
    return { -v.x, v.y, -v.z };
}

struct Side
{
    std::string m_name;
    float m_sign; // of x

    std::string operator+(const std::string& bone) const { return m_name + bone; }
    Vec3 operator()(const Vec3& onTheRight) const
    {
        return { m_sign * onTheRight.x, onTheRight.y, onTheRight.z };
    }
};
const Side Left = { "Left", -1 };
const Side Right = { "Right", 1 };

// Which bones move a point, and how much each.
struct Skinning
{
    Skinning(const std::string& bone) : m_weights{ { bone, 1 } } {}
    Skinning(const char* bone) : Skinning(std::string(bone)) {}
    Skinning Towards(const Skinning& other, float share) const;

    std::map<std::string, float> m_weights;
};
using SkinningAt = std::function<Skinning(const Vec3& place)>;

// For a row of bones, however it winds: each goes with the nearest, and they melt into each other so far from
// their joints.
SkinningAt Along(const SkeletonData& skeleton, const std::vector<std::string>& bones, float softness);
SkinningAt Rigid(std::string bone);

std::uint32_t Darken(std::uint32_t colour, float share);
std::uint32_t MixColours(std::uint32_t from, std::uint32_t to, float t);

// Forms smooth, coloured surfaces of a character's mesh. A bone that the skeleton lacks throws.
//
// With another size, all lengths that it gets are so many metres.
class Sculptor
{
public:
    struct TexturePlace
    {
        float u = 0;
        float v = 0;
    };
    struct Point
    {
        Vec3 m_place;
        std::uint32_t m_colour; // 0xRRGGBB
        float m_flap = 0;       // how far a draught moves it, in metres
        TexturePlace m_texture = {};
    };
    // A level cut through something that stands upright.
    struct Ring
    {
        float m_height;
        float m_halfWidth;
        float m_halfDepth;
        std::uint32_t m_colour;
        float m_ahead = 0;
    };
    // A cut across something that winds.
    struct Section
    {
        Vec3 m_place;
        float m_halfWidth; // to the sides
        float m_halfHeight;
        std::uint32_t m_colour;
    };

    static Section Round(const Vec3& place, float thickness, std::uint32_t colour)
    {
        return { place, thickness, thickness, colour };
    }

    // Without `getTexturePlace`, the texture lies as the points have it.
    Sculptor(MeshSetData::Mesh& mesh, int material, const SkeletonData& skeleton, SkinningAt skinning,
             std::function<TexturePlace(const Vec3& place)> getTexturePlace = {}, float size = 1)
        : m_mesh(mesh), m_material(material), m_skeleton(skeleton), m_skinning(std::move(skinning)),
          m_getTexturePlace(std::move(getTexturePlace)), m_size(size)
    {
    }
    // For patterns: each colour of what is added goes through that.
    using Paint = std::function<std::uint32_t(const Vec3& place, std::uint32_t colour)>;
    Sculptor Painted(Paint paint) const;

    // Seen from outside, columns run to the right and rows downwards.
    void AddSheet(int columns, int rows, const std::function<Point(int column, int row)>& getPoint) const;
    // The rings from the top down, around that x.
    void AddColumn(float x, const std::vector<Ring>& rings, int sides = 14) const;
    // With `share` below 1, only so much of it from the top.
    void AddOval(const Vec3& centre, const Vec3& radii, std::uint32_t colour, float share = 1) const;
    void AddRod(const Vec3& from, const Vec3& to, float fromRadius, float toRadius,
                std::uint32_t colour) const;
    // Winds smoothly through the sections. `roughness` is the depth of its dents, in shares of its thickness.
    // The texture goes `repeats` times around, and along in the same measure.
    void AddTube(const std::vector<Section>& sections, int sides = 10, float roughness = 0,
                 int repeats = 1) const;
    // A boulder, or anything else that is roughly round.
    void AddLump(const Vec3& centre, const Vec3& radii, std::uint32_t colour, float roughness = 0.25f) const;
    // A cloth that hangs down through the sections, in folds, and flaps so far at its hem. `gap` is the share
    // of its round that is open ahead. Its texture lies on it once.
    void AddDrape(const std::vector<Section>& sections, int sides, float gap = 0, float flap = 0.03f) const;

    // Flat, and in its middle so far to either side. Its texture lies on it once.
    void AddLeaf(const Vec3& from, const Vec3& to, const Vec3& side, std::uint32_t colour,
                 std::uint32_t tipColour) const;

private:
    MeshSetData::Vertex MakeVertex(const Point& point, const Vec3& normal) const;

    MeshSetData::Mesh& m_mesh;
    int m_material;
    const SkeletonData& m_skeleton;
    SkinningAt m_skinning;
    std::function<TexturePlace(const Vec3& place)> m_getTexturePlace;
    float m_size;
    Paint m_paint;
};

// The level direction so far round from straight ahead; seen from outside it goes to the right.
Vec3 GetAround(float turns);
