#pragma once

#include "SampleData/Formats/MeshData.h"

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

// Which bones move a point, and how much each.
struct Skinning
{
    Skinning(const std::string& bone);
    Skinning(const char* bone) : Skinning(std::string(bone)) {}
    Skinning Towards(const Skinning& other, float share) const;

    std::map<int, float> m_weights;
};
using SkinningAt = std::function<Skinning(const Vec3& place)>;

// Bones that stand on each other, the lowest first; they melt into each other so far from their joints.
SkinningAt Stack(std::vector<std::string> bones, float softness);
// The same for those that hang from each other, the highest first.
SkinningAt Hang(std::vector<std::string> bones, float softness);
SkinningAt Rigid(std::string bone);

// Forms smooth, coloured surfaces of a person's mesh, in the person's own axes.
class Sculptor
{
public:
    struct Point
    {
        Vec3 m_place;
        std::uint32_t m_colour; // 0xRRGGBB
        float m_flap = 0;       // how far a draught moves it, in metres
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

    Sculptor(MeshSetData::Mesh& mesh, int material, SkinningAt skinning)
        : m_mesh(mesh), m_material(material), m_skinning(std::move(skinning))
    {
    }

    // Seen from outside, columns run to the right and rows downwards.
    void AddSheet(int columns, int rows, const std::function<Point(int column, int row)>& getPoint) const;
    // The rings from the top down, around that x.
    void AddColumn(float x, const std::vector<Ring>& rings, int sides = 14) const;
    // With `share` below 1, only so much of it from the top.
    void AddOval(const Vec3& centre, const Vec3& radii, std::uint32_t colour, float share = 1) const;
    void AddRod(const Vec3& from, const Vec3& to, float fromRadius, float toRadius,
                std::uint32_t colour) const;

private:
    MeshSetData::Vertex MakeVertex(const Point& point, const Vec3& normal) const;

    MeshSetData::Mesh& m_mesh;
    int m_material;
    SkinningAt m_skinning;
};

// The level direction so far round from straight ahead; seen from outside it goes to the right.
Vec3 GetAround(float turns);
