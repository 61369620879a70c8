/*
 * Paints a sky into a picture, texel by texel, and puts it on the inside of a dome around a given
 * centre. Paint asks a colour function for each texel and AddDome builds the mesh; both go through
 * GetDirection, which is what makes a painted moon or sun appear in its true direction. The two
 * skies differ in their colour function and picture height, and both are written under the same
 * names.
 */
#include "SampleData/Content/Sky.h"

#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>
#include <cmath>
#include <d3d9.h>

namespace
{
// u runs round the horizon, v from the zenith to a little below the horizon.
Vec3 GetDirection(float u, float v)
{
    // v spans 100 degrees, so the horizon lies at 0.9 and v = 1 is 10 degrees below it.
    const float fromZenith = v * 100 * DegreesToRadians;
    return RotateAboutVertical({ 0, std::cos(fromZenith), std::sin(fromZenith) }, u * 360 * DegreesToRadians);
}

// The whole x and y feed the noise, while v and the direction feed what changes smoothly.
struct SkyTexel
{
    int x;
    int y;
    float v;
    Vec3 m_direction;
};

template<class GetColour>
Picture Paint(int height, GetColour getColour)
{
    // 360 degrees across and 100 down make texels nearly square at the horizon: with a height of
    // 512, about 0.18 by 0.2 degrees.
    const int width = 4 * height;
    return Picture(width, height,
                   [&](int x, int y)
                   {
                       const float v = (y + 0.5f) / height;
                       return MakeTexel(getColour(SkyTexel{ x, y, v, GetDirection((x + 0.5f) / width, v) }));
                   });
}

Vec3 GetNightColour(const SkyTexel& texel, const Vec3& moon)
{
    const auto [x, y, v, direction] = texel;
    // Both are of length 1, so this runs from 0 at the moon to 2 opposite it.
    const float fromMoon = Distance(direction, moon);
    Vec3 colour = Vec3{ 0.02f, 0.03f, 0.08f } + Vec3{ 0.07f, 0.09f, 0.15f } * (v * v * v);
    colour += Vec3{ 0.25f, 0.3f, 0.4f } * std::exp(-9 * fromMoon);
    // Fewer texels pass higher up: the threshold is 0.9985 at v = 0.5 but 0.9973 at the horizon.
    // Brightness uses the noise with its arguments swapped, since the value just tested is always
    // close to the top.
    if (GetNoise(x, y) > 1 - 0.003f * v) // texels crowd together at the zenith
        colour += Vec3{ 0.8f, 0.8f, 0.9f } * GetNoise(y, x);
    // Full up to a distance of 0.051 and gone at 0.055, which gives the disc a narrow soft rim.
    const float disc = std::clamp((0.055f - fromMoon) * 250, 0.0f, 1.0f);
    return colour + Vec3{ 0.75f, 0.7f, 0.55f } * disc;
}

// From 0 to 1: long bands in a level layer, which draw together towards the horizon.
float GetCloud(const Vec3& direction)
{
    // Meets the direction with a level layer. The 0.25 keeps the divisor above 0: the scale is 0.8
    // overhead and stops at 4 from the horizon down.
    const Vec3 place = direction * (1 / (std::max(direction.y, 0.0f) + 0.25f));
    const float bands = std::sin(5 * place.z + 1.5f * std::sin(1.3f * place.x)) +
                        0.6f * std::sin(11 * place.z - 2.1f * place.x) + 0.7f * std::sin(1.7f * place.x + 1);
    // The bands add up to at most 2.3 and show only above 0.5, so much of the sky stays clear.
    return std::clamp(0.6f * (bands - 0.5f), 0.0f, 1.0f);
}

Vec3 GetEveningColour(const SkyTexel& texel, const Vec3& sun)
{
    const float glow = std::exp(-1.6f * Distance(texel.m_direction, sun));
    // The fourth power holds the warm light near the horizon: at v = 0.5 only a sixteenth of it is
    // left.
    const Vec3 air = Vec3{ 0.1f, 0.12f, 0.28f } + Vec3{ 0.6f, 0.26f, 0.04f } * std::pow(texel.v, 4.0f);
    return air + Vec3{ 0.7f, 0.42f, 0.1f } * glow + Vec3{ 0.26f, 0.12f, 0.04f } * GetCloud(texel.m_direction);
}

void AddDome(PackWriter& pack, LevelData& level, const Vec3& centre, const Picture& picture)
{
    constexpr float Radius = 300;
    constexpr int Columns = 48;
    constexpr int Rows = 16;
    std::vector<MeshSetData::Vertex> vertices;
    std::vector<std::uint16_t> indices;
    for (int row = 0; row <= Rows; ++row)
        for (int column = 0; column <= Columns; ++column)
        {
            const float u = static_cast<float>(column) / Columns;
            const float v = static_cast<float>(row) / Rows;
            const Vec3 direction = GetDirection(u, v);
            // Runs before the vertex is added, so the size is that vertex's own index. Columns + 1
            // leads to the row below. The last row and column only close cells that began earlier.
            if (row < Rows && column < Columns)
                for (const int corner : { 0, 1, Columns + 1, Columns + 1, 1, Columns + 2 })
                    indices.push_back(static_cast<std::uint16_t>(vertices.size() + corner));
            // Column 48 repeats the place of column 0 but with u = 1; sharing one vertex would
            // squeeze the whole picture backwards into the last cell.
            vertices.push_back({ centre + direction * Radius, -direction, { u, v } });
        }

    AddTexture(pack, "dome", picture);
    MeshSetData set;
    // Unlit, as the picture already holds the light, and without culling, because the dome is seen
    // from inside.
    const int material = set.AddMaterial({ .m_shaders = "unlit",
                                           .m_textures = { { "t_colour", "dome" } },
                                           .m_states = { { "r_cullMode", D3DCULL_NONE } } });
    set.AddMesh(GFX_MESH_SKY_BOX | GFX_MESH_NO_SHADOW).AddTriangles(vertices, indices, material);
    set.Write(pack, "Sky");
    PlaceTerrain(level, "Sky", "skybox");
}
}

void AddNightSky(PackWriter& pack, LevelData& level, const Vec3& centre, const Vec3& towardsMoon)
{
    // The colour function compares distances between directions, which only works at length 1.
    const Vec3 moon = towardsMoon.Normalized();
    AddDome(pack, level, centre,
            Paint(512, [&](const SkyTexel& texel) { return GetNightColour(texel, moon); }));
}

void AddEveningSky(PackWriter& pack, LevelData& level, const Vec3& centre, const Vec3& towardsSun)
{
    const Vec3 sun = towardsSun.Normalized();
    AddDome(pack, level, centre,
            Paint(256, [&](const SkyTexel& texel) { return GetEveningColour(texel, sun); }));
}
