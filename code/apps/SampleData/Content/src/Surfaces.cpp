/*
 * Computes the textures of the sample levels texel by texel and builds the materials that use
 * them. A height function gives 0 in the joints and 1 on the face of a stone or plank, and
 * AddRelief makes a colour texture and a matching normal map from it. AddSurfaces puts these in
 * the pack together with plain colours, ripples, noise and a sky. MakeMaterial only refers to
 * textures by name, so the pack needs AddSurfaces for its materials to find them. The noise
 * depends on nothing but its arguments, so each run gives the same picture.
 */
#include "SampleData/Content/Surfaces.h"

#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ShaderData.h"

#include <algorithm>
#include <cmath>
#include <d3d9.h>

namespace
{
// 1, and less in the joints, which are so many texels wide.
float GetHeight(int fromEdge, float jointWidth)
{
    // With a joint of 3 the texels from the edge inwards get 0, 0.33, 0.67 and then 1. The width
    // is a float, so this is no integer division.
    return std::min(fromEdge / jointWidth, 1.0f);
}

float GetTileHeight(int x, int y)
{
    // Texels 63 and 64 both have distance 0, so a joint lies evenly on both sides of the border
    // between two tiles.
    return GetHeight(std::min({ x % 64, y % 64, 63 - x % 64, 63 - y % 64 }), 3);
}

float GetBrickHeight(int x, int y)
{
    // Every second row of 16 texels is shifted by 16, half a brick, so the upright joints do not
    // run through.
    const int along = (x + y / 16 % 2 * 16) % 32;
    return GetHeight(std::min({ along, 31 - along, y % 16, 15 - y % 16 }), 2);
}

// The planks run along y without an end. The unused parameter keeps the signature that AddRelief
// expects.
float GetPlankHeight(int x, int)
{
    return GetHeight(std::min(x % 32, 31 - x % 32), 2);
}

float GetStoneHeight(int x, int y)
{
    const int along = (x + y / 32 % 2 * 32) % 64;
    return GetHeight(std::min({ along, 63 - along, y % 32, 31 - y % 32 }), 2);
}

float GetCobbleHeight(int x, int y)
{
    const float dx = (x + y / 32 % 2 * 16) % 32 - 15.5f;
    const float dy = y % 32 - 15.5f;
    // The fourth powers make a rounded square instead of a circle. The top is flat up to a
    // distance of 11 and falls to 0 at 17: the middle of a side, at about 15.5, still has 0.25,
    // while a corner, at about 18.4, is clamped to 0.
    return std::clamp((17 - std::pow(dx * dx * dx * dx + dy * dy * dy * dy, 0.25f)) / 6, 0.0f, 1.0f);
}

// From the ground to the zenith.
std::uint32_t GetSkyTexel(float up)
{
    // The sky is brightest at the horizon, 1.4 - 0.4 = 1, and falls to 0.6 at the zenith.
    return up < 0.5f ? MakeTexel({ 0.3f, 0.28f, 0.25f }) : MakeTexel({ 0.75f, 0.85f, 1 }, 1.4f - 0.8f * up);
}

std::uint32_t GetRippleTexel(int x, int y)
{
    // One turn is 64 texels, the size of the texture, and x and y have whole factors, so the waves
    // meet at the edges.
    constexpr float Turn = 2 * Pi / 64;
    const float dx = std::cos(x * Turn * 2 + y * Turn) + std::cos(x * Turn * 5);
    const float dy = std::cos(y * Turn * 3 - x * Turn) + std::cos(y * Turn * 4);
    return MakeTexel({ 0.5f + dx * 0.06f, 0.5f + dy * 0.06f, 1 });
}

void AddSky(PackWriter& pack)
{
    // Direct3D numbers the faces of a cube +X, -X, +Y, -Y, +Z, -Z.
    constexpr int Top = 2;
    constexpr int Bottom = 3;
    std::vector<Picture> faces;
    for (int face = 0; face < 6; ++face)
        faces.emplace_back(
            32, 32,
            [face](int, int y) {
                // The horizon of a side face lies between rows 15 and 16, where the value goes
                // from 0.516 to 0.484.
                return GetSkyTexel(face == Top ? 1.0f : face == Bottom ? 0.0f : 1 - (y + 0.5f) / 32);
            });
    AddCubeTexture(pack, "sky", faces);
}
}

std::uint32_t MakeTexel(const Vec3& colour, float brightness)
{
    // Clamped before the conversion, so a brightness above 1 cannot spill into the next channel.
    // The fraction is cut off: 0.5 gives 127.
    const auto byte = [brightness](float value)
    { return static_cast<std::uint32_t>(std::clamp(value * brightness, 0.0f, 1.0f) * 255); };
    return 0xFF000000 | byte(colour.x) << 16 | byte(colour.y) << 8 | byte(colour.z);
}

float GetNoise(int x, int y)
{
    // Unsigned, because the products are meant to wrap around, which would be undefined for signed
    // numbers.
    std::uint32_t n = static_cast<std::uint32_t>(x) * 374761393u + static_cast<std::uint32_t>(y) * 668265263u;
    n = (n ^ n >> 13) * 1274126177u;
    return static_cast<float>((n ^ n >> 16) & 0xFFFF) / 0xFFFF;
}

// Sums three grids of 4, 8 and 16 cells with the weights 1, 0.5 and 0.25, hence the division by
// 1.75. The cells wrap, so the pattern repeats every 2 units. The 3 that is added keeps the
// coordinates positive from -3 on, where the cast rounds down as std::floor does.
float GetClouds(float x, float y, int seed)
{
    float sum = 0;
    for (int cells = 4; cells <= 16; cells *= 2)
    {
        const float u = (x + 3) * cells / 2;
        const float v = (y + 3) * cells / 2;
        const auto at = [&](int right, int down)
        {
            return GetNoise((static_cast<int>(u) + right) % cells + 31 * seed,
                            (static_cast<int>(v) + down) % cells + cells);
        };
        const float across = SmoothRamp(u - std::floor(u), 0, 1);
        sum += std::lerp(std::lerp(at(0, 0), at(1, 0), across), std::lerp(at(0, 1), at(1, 1), across),
                         SmoothRamp(v - std::floor(v), 0, 1)) *
               4 / cells;
    }
    return sum / 1.75f;
}

void AddRelief(PackWriter& pack, const std::string& name, HeightFunction height, const Vec3& colour,
               const Vec3& joint)
{
    AddTexture(pack, name,
               Picture(ReliefSize, ReliefSize,
                       [&](int x, int y)
                       {
                           const float h = height(x, y);
                           const float grain =
                               0.85f + 0.15f * GetNoise(x, y) + 0.1f * GetNoise(x / 16, y / 16);
                           return MakeTexel(joint * (1 - h) + colour * h, grain);
                       }));
    AddTexture(
        pack, name + "_relief",
        Picture(ReliefSize, ReliefSize,
                [&](int x, int y)
                {
                    // The size is added because the remainder of -1 would be negative. Wrapping
                    // lets the normals fit across the edges of the texture.
                    const auto at = [&](int dx, int dy) {
                        return height((x + dx + ReliefSize) % ReliefSize, (y + dy + ReliefSize) % ReliefSize);
                    };
                    // The normal leans away from rising ground. One texel inside a plank the
                    // heights beside it are 0 and 1, which gives (-1, 0, 1.5) before normalizing.
                    // A larger z would make the relief flatter.
                    const Vec3 normal = Vec3{ at(-1, 0) - at(1, 0), at(0, -1) - at(0, 1), 1.5f }.Normalized();
                    return MakeTexel((normal + Vec3{ 1, 1, 1 }) * 0.5f);
                }));
}

void AddSurfaces(PackWriter& pack)
{
    AddMaterialShaders(pack);
    AddRelief(pack, "tiles", GetTileHeight, { 0.62f, 0.58f, 0.52f }, { 0.25f, 0.23f, 0.2f });
    AddRelief(pack, "bricks", GetBrickHeight, { 0.6f, 0.32f, 0.24f }, { 0.6f, 0.58f, 0.55f });
    AddRelief(pack, "planks", GetPlankHeight, { 0.55f, 0.38f, 0.2f }, { 0.2f, 0.12f, 0.06f });
    AddRelief(pack, "stone", GetStoneHeight, { 0.58f, 0.56f, 0.54f }, { 0.3f, 0.29f, 0.28f });
    AddRelief(pack, "cobbles", GetCobbleHeight, { 0.5f, 0.48f, 0.46f }, { 0.22f, 0.21f, 0.18f });
    AddRelief(pack, "slates", GetBrickHeight, { 0.22f, 0.26f, 0.36f }, { 0.1f, 0.11f, 0.15f });
    AddTexture(pack, "banner",
               Picture(64, 64,
                       [](int x, int y) {
                           return std::abs(std::abs(x - 32) + std::abs(y - 32) - 18) < 2 ? 0xFFC8A040u
                                                                                         : 0xFF701C24u;
                       }));
    AddTexture(pack, "glow", Picture(0xFFFFC870));
    AddTexture(pack, "metal", Picture(0xFF909498));
    // A flat normal map. MakeMaterial appends "_relief" to the names of detailed surfaces, so even
    // smooth metal needs one.
    AddTexture(pack, "metal_relief", Picture(0xFF8080FF));
    AddTexture(pack, "cloth", Picture(0xFF3A5A8C));
    AddTexture(pack, "skin", Picture(0xFFD8A888));
    AddTexture(pack, "bars",
               Picture(64, 64, [](int x, int y) { return x % 16 < 4 || y < 4 ? 0xFF505860u : 0x00505860u; }));
    AddTexture(pack, "ripples", Picture(64, 64, GetRippleTexel));
    AddTexture(pack, "white", Picture(0xFFFFFFFF));
    AddTexture(pack, "grey", Picture(0xFF808080));
    // Strength, reflection, gloss; clarity.
    AddTexture(pack, "dull", Picture(0x40400820));
    AddTexture(pack, "polished", Picture(0xFFC0FFE0));
    AddSky(pack);
    // The grains of the shadows.
    AddTexture(pack, "vfx/textures/system/et_noise_rg0_v.tga",
               Picture(64, 64,
                       [](int x, int y) {
                           // Swapped and shifted coordinates give green a noise of its own instead
                           // of a copy of red.
                           return MakeTexel({ GetNoise(x, y), GetNoise(y + 64, x), 0 });
                       }));
}

// A name that is not handled here falls through to "detailed", so a new surface needs a texture of
// that name and another with "_relief".
MaterialData MakeMaterial(const std::string& surface)
{
    if (surface == "water")
        return { .m_shaders = "water", .m_textures = { { "t_normal", "ripples" } } };
    if (surface == "glow")
        return { .m_shaders = "unlit", .m_textures = { { "t_colour", surface } } };
    if (surface == "cloth" || surface == "skin" || surface == "banner")
        return { .m_textures = { { "t_colour", surface } } };
    // The gaps have alpha 0 and the bars 255, on either side of the reference 128. Without culling
    // the bars are seen from behind too.
    if (surface == "bars")
        return { .m_textures = { { "t_colour", surface } },
                 .m_states = {
                     { "r_alphaTestEnable", 1 }, { "r_alphaRef", 128 }, { "r_cullMode", D3DCULL_NONE } } };
    return { .m_shaders = "detailed",
             .m_textures = { { "t_colour", surface },
                             { "t_normal", surface + "_relief" },
                             { "t_specular", surface == "metal" ? "polished" : "dull" },
                             { "t_detail", "grey" },
                             { "t_baked", "white" },
                             { "t_environment", "sky" } } };
}
