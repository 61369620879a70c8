/*
 * Makes the materials that cover creatures, with textures computed texel by texel. MakeHide
 * chooses by name: plain skin and glow use a shared white texture, wing, shroud and leaves have a
 * texel function each, and the rest come from the Hides table as a height function with colours
 * and a gloss. A texture is computed only if the pack does not have it yet, but the material is
 * returned every time.
 */
#include "SampleData/Content/src/Figures/Hides.h"

#include "SampleData/Content/Surfaces.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ShaderData.h"

#include <algorithm>
#include <cmath>
#include <d3d9.h>
#include <stdexcept>

namespace
{
constexpr float Texels = ReliefSize / 2.0f; // in the unit of the clouds

// Maps texels to the range from -1 to 1 over the width of the texture.
float CloudsAt(int x, int y, int seed)
{
    return GetClouds(x / Texels - 1, y / Texels - 1, seed);
}

// How near a value is to a half: clouds make winding veins of it.
float GetVein(float value, float width)
{
    // The ramp runs backwards, from 0 at the given width to 1 at no distance. With a width of
    // 0.04, a value of 0.5 gives 1, and 0.54 or more gives 0.
    return SmoothRamp(std::fabs(value - 0.5f), width, 0);
}

// Each lies over the two below it.
float GetScaleHeight(int x, int y)
{
    constexpr int Scale = 16;
    float highest = 0;
    for (int row = y / Scale - 1; row <= y / Scale; ++row)
    {
        // Every other row is shifted by half a scale, 8 texels. In the topmost lines the row is
        // -1, and ReliefSize is added so that the remainder does not become negative.
        const float across = ((x + row * Scale / 2 + ReliefSize) % Scale + 0.5f) / Scale - 0.5f;
        const float down = float(y - row * Scale) / Scale;
        if (std::hypot(across * 1.7f, std::max(down - 0.8f, 0.0f) * 2) < 0.85f)
            highest = std::max(highest, 1 - 0.45f * down - 0.8f * across * across);
    }
    return highest;
}

struct Hide
{
    const char* m_pName;
    HeightFunction m_getHeight;
    Vec3 m_hollows; // their colour; the heights are white
    const char* m_pGloss;
};

// Veins are taken away from 1, so they become hollows. Where x is multiplied, the clouds repeat
// that often across the width and look drawn out lengthwise; in fur, y / 24 also keeps the same
// noise for 24 lines, which makes strands.
const Hide Hides[] = {
    { "chitin",
      [](int x, int y) { return 1 - GetVein(CloudsAt(x, y, 2), 0.04f); },
      { 0.55f, 0.5f, 0.5f },
      "glossy" },
    { "scales", GetScaleHeight, { 0.3f, 0.32f, 0.3f }, "glossy" },
    { "fur",
      [](int x, int y) { return 0.5f * GetNoise(x, y / 24) + 0.5f * CloudsAt(4 * x % ReliefSize, y, 3); },
      { 0.5f, 0.46f, 0.42f },
      "dull" },
    { "bark",
      [](int x, int y) { return 1 - GetVein(CloudsAt(3 * x % ReliefSize, y, 4), 0.16f); },
      { 0.3f, 0.28f, 0.26f },
      "dull" },
    { "rock",
      [](int x, int y)
      { return (0.4f + 0.6f * CloudsAt(x, y, 6)) * (1 - GetVein(CloudsAt(x, y, 5), 0.03f)); },
      { 0.4f, 0.4f, 0.42f },
      "dull" },
};

// Whole at its top, and in tatters below.
std::uint32_t GetShroudTexel(int x, int y)
{
    const float thread = 0.8f + 0.2f * CloudsAt(4 * x % ReliefSize, y / 2, 8);
    // The limit is -0.75 at the top, 0 at half height and almost 0.75 at the bottom, so holes
    // start in the lower half and spread downwards. The mask sets their alpha to 0, and the alpha
    // test of the material drops them.
    const bool isTorn = CloudsAt(2 * x % ReliefSize, y / 3, 9) < 1.5f * y / ReliefSize - 0.75f;
    return MakeTexel({ 1, 1, 1 }, thread) & (isTorn ? 0xFFFFFF : 0xFFFFFFFF);
}

// Thin skin, with veins that branch from its middle.
std::uint32_t GetWingTexel(int x, int y)
{
    const float across = std::fabs(x / Texels - 1);
    // Lines in the fraction's middle, full within 0.02 and gone at 0.1. The distance from the
    // middle is the same on both sides, so the slanting ribs mirror each other. Over the full
    // height the sum grows by six whole steps, so they meet again at the seam.
    const float rib =
        SmoothRamp(std::fabs(std::fmod(6 * (across + y / (2 * Texels)), 1.0f) - 0.5f), 0.1f, 0.02f);
    const float vein = std::max(GetVein(CloudsAt(x, y, 11), 0.012f), rib);
    return MakeTexel({ 1, 1, 1 }, 0.95f - 0.3f * vein);
}
}

// A twig with narrow leaves on either side, which repeats along its length.
static std::uint32_t GetLeavesTexel(int x, int y)
{
    constexpr float Spacing = ReliefSize / 4.0f;
    const float across = std::fabs(x - Texels + 0.5f);
    // Leaves on the right start half a spacing lower, so the two sides alternate.
    const float start = std::floor(y / Spacing) * Spacing + (x < Texels ? 0 : Spacing / 2);
    bool isLeaf = across < 1.5f;
    float light = 0.7f;
    // Roots further up are tried too, since their leaves can hang down to this line; near the top
    // these belong to the repeat above. Where leaves overlap, the lowest root comes last and wins.
    for (const float root : { start - 2 * Spacing, start - Spacing, start })
    {
        const float along = (y - root) / 44; // it hangs outwards
        const float width = 7 * std::sin(Pi * std::clamp(along, 0.0f, 1.0f));
        // The leaf's middle line moves 52 texels out while it goes 44 down. Halfway along it is 26
        // from the twig and 7 wide to either side; 3.5 off that line, the light is 0.825.
        const float side = std::fabs(across - 52 * along);
        if (along > 0 && along < 1 && side < width)
        {
            isLeaf = true;
            light = 1 - 0.35f * side / width;
        }
    }
    return MakeTexel({ 1, 1, 1 }, light) & (isLeaf ? 0xFFFFFFFF : 0xFFFFFF);
}

MaterialData MakeHide(PackWriter& pack, const std::string& hide)
{
    if (hide == "skin")
        return { .m_textures = { { "t_colour", "white" } } };
    if (hide == "glow")
        return { .m_shaders = "unlit", .m_textures = { { "t_colour", "white" } } };
    const std::string texture = "hide_" + hide;
    const bool isNew = !pack.Has(RESTYPE_TEXTURE, texture);
    if (hide == "wing")
    {
        if (isNew)
            AddTexture(pack, texture, Picture(ReliefSize, ReliefSize, GetWingTexel));
        return { .m_textures = { { "t_colour", texture } }, .m_states = { { "r_cullMode", D3DCULL_NONE } } };
    }
    if (hide == "shroud" || hide == "leaves")
    {
        if (isNew)
            AddTexture(pack, texture,
                       Picture(ReliefSize, ReliefSize, hide == "leaves" ? GetLeavesTexel : GetShroudTexel));
        AddMaterialShaders(pack, { "flapping" });
        return { .m_shaders = "flapping",
                 .m_textures = { { "t_colour", texture } },
                 .m_states = {
                     { "r_cullMode", D3DCULL_NONE }, { "r_alphaTestEnable", 1 }, { "r_alphaRef", 128 } } };
    }

    // Compares text, not pointers, because the name sought is a std::string. An unknown name
    // throws before anything is added to the pack.
    const auto found = std::ranges::find(Hides, hide, &Hide::m_pName);
    if (found == std::end(Hides))
        throw std::invalid_argument("There is no hide " + hide);
    if (isNew)
        AddRelief(pack, texture, found->m_getHeight, { 1, 1, 1 }, found->m_hollows);
    // Strength, reflection, gloss; clarity.
    if (!pack.Has(RESTYPE_TEXTURE, "glossy"))
        AddTexture(pack, "glossy", Picture(0x60702080));
    return { .m_shaders = "detailed",
             .m_textures = { { "t_colour", texture },
                             { "t_normal", texture + "_relief" },
                             { "t_specular", found->m_pGloss },
                             { "t_detail", "grey" },
                             { "t_baked", "white" },
                             { "t_environment", "sky" } } };
}
