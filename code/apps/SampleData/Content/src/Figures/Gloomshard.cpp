/*
 * Builds a shard in a gold locket on a chain, the effects around it and the level entries that tie
 * them together. The parts find each other by name: AddLocket writes the mesh that a layer of
 * MakeCurse asks for, the level effect names the curse, and the attributes name the level effect.
 * MakeGloomshard defines what is shared, while DescribeGloomshard gives one node those attributes
 * and a shine of its own.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/src/EffectLayers.h"
#include "SampleData/Content/src/Figures/Moves.h"
#include "SampleData/Formats/Picture.h"

#include <cmath>

namespace
{
constexpr Vec3 Middle = { 0, 1.5f, 0 }; // above its place

// The turn is about the mesh's own middle, and the position itself is not turned.
Matrix44 MakePlacement(const Vec3& position, const Matrix44& turn)
{
    Matrix44 placement = turn;
    placement.SetTranslation(position);
    return placement;
}

// A ring about the frame's vertical.
void AddRing(MeshSetData::Mesh& mesh, const Vec3& position, float radius, float thickness, int sides,
             int material, const Matrix44& turn)
{
    std::vector<MeshSetData::Ring> outline;
    for (int i = 0; i <= 6; ++i)
    {
        // Seven points for six sides: the last falls on the first again and closes the tube. They
        // start at the top and go outwards and down, as the outlines in AddLocket do.
        const float angle = 2 * Pi * i / 6;
        outline.push_back({ radius + thickness * std::sin(angle), thickness * std::cos(angle) });
    }
    mesh.AddTurned({}, outline, sides, material, MakePlacement(position, turn));
}

// It hangs on its chain as if somebody wore it. Its code never shows it: the effect does.
void AddLocket(PackWriter& pack)
{
    AddTexture(pack, "locket_gold", Picture(0xFFB48A3C));
    AddTexture(pack, "locket_shard", Picture(0xFF70FFB0));
    MaterialData metal = MakeMaterial("metal");
    metal.m_textures["t_colour"] = "locket_gold";
    MeshSetData set;
    const int gold = set.AddMaterial(metal);
    const int shard =
        set.AddMaterial({ .m_shaders = "unlit", .m_textures = { { "t_colour", "locket_shard" } } });
    MeshSetData::Mesh& mesh = set.AddMesh();

    const Matrix44 upright = Pitch(90);
    mesh.AddTurned({},
                   { { 0, 0.085f },
                     { 0.11f, 0.08f },
                     { 0.19f, 0.05f },
                     { 0.215f, 0 },
                     { 0.19f, -0.05f },
                     { 0.11f, -0.08f },
                     { 0, -0.085f } },
                   20, gold, upright);
    AddRing(mesh, {}, 0.225f, 0.022f, 24, gold, upright);
    AddRing(mesh, {}, 0.13f, 0.09f, 16, gold, upright);
    mesh.AddTurned({}, { { 0, 0.17f }, { 0.11f, 0.02f }, { 0, -0.17f } }, 4, shard);
    AddRing(mesh, { 0, 0.27f, 0 }, 0.035f, 0.012f, 10, gold, upright);

    constexpr int Links = 22;
    constexpr float ChainRadius = 0.29f;
    for (int link = 0; link < Links; ++link)
    {
        // The half step puts the first and last links on either side of the lowest point, where
        // the locket's loop is: link 0 is at 0.5 / 22 of a turn, about 8 degrees.
        const float turns = (link + 0.5f) / Links;
        const Vec3 out = { std::sin(2 * Pi * turns), -std::cos(2 * Pi * turns), 0 };
        // Neighbours lie crosswise. The number of links has to be even, or two alike would meet
        // where the chain closes.
        const Matrix44 lie = link % 2 ? Pitch(90) : MatrixIdentity;
        AddRing(mesh, Vec3{ 0, 0.3f + ChainRadius, 0 } + out * ChainRadius, 0.032f, 0.009f, 8, gold,
                lie * Roll(-360 * turns));
    }
    set.Write(pack, "Gloomshard");
}

// clang-format off
EffectData MakeCurse()
{
    EffectData curse;
    // A single particle whose life of 3600 far outlasts the smoke and sparks, so it stays while
    // they are renewed. Both ends of its spin range are equal, which leaves nothing to chance.
    EffectData::Layer& locket = curse.AddLayer("").Mesh("Gloomshard").Burst(1).Life(3600).Size(1).At(Middle).Turn({});
    locket.Key().m_spinVelocity = { { 0, 0.9f, 0 }, { 0, 0.9f, 0 } };
    AddSmoke(curse, 0xB0182028).Rate(16).Life(1, 1.6f).Size(0.35f, 0.5f).Grow(0.25f).Fade(0.2f, 0.4f).Soft(0.1f)
        .At(Middle, { 0.2f, 0.2f, 0.2f }).Velocity({ 0, -0.35f, 0 }, { 0.2f, 0.1f, 0.2f });
    curse.AddLayer("fx_spark").InWorld().Rate(14).Life(0.8f, 1.4f).Size(0.02f, 0.035f).At(Middle, { 0.5f, 0.4f, 0.5f })
        .Velocity({ 0, 0.2f, 0 }, { 0.1f, 0.2f, 0.1f }).Colour(0xFF80FFB8).Fade(0.2f, 0.5f).Bright(1);
    curse.AddLight(0x70FFB0, 0.9f, 3);
    return curse;
}

EffectData MakeShine() // with its blend
{
    EffectData shine;
    EffectData::Layer& glow = shine.AddLayer("fx_glow").Rate(20).Life(0.2f).Size(0.5f).Colour(0x1870FFB0).Fade(0.3f, 0.4f).Soft(0.3f);
    // The second key is the strong end: the glow's alpha goes from 0x18 to 0xC0, and that of the
    // rays below from nothing to 0xA0.
    glow.AddKey().Size(2.2f).Colour(0xC0B0FFD0);
    EffectData::Layer& rays = shine.AddLayer("fx_ring").Rate(5).Life(0.5f).Size(0.9f).Grow(-1.5f).Colour(0x0070FFB0).Fade(0.4f, 0.6f);
    rays.AddKey().Colour(0xA080FFC0);
    return shine;
}
// clang-format on
}

void MakeGloomshard(PackWriter& pack, LevelData& level)
{
    AddLocket(pack);
    MakeCurse().Write(pack, "gloomshard_curse");
    MakeShine().Write(pack, "gloomshard_shine");
    DefineEffect(level, "VFX_Gloomshard", "gloomshard_curse");
    // The three attack probabilities add up to 100, so a change to one needs a change to another.
    DefineAttributes(level, "Gloomshard")
        .Set("AcquireTargetDist", 25.0f)
        .Set("KeepTargetDist", 40.0f)
        .Set("MortarAttackProbability", 35.0f)
        .Set("MissileAttackProbability", 30.0f)
        .Set("DolorixAttackProbability", 35.0f)
        .Set("GloomshardEffect", "VFX_Gloomshard");
}

void DescribeGloomshard(LevelData& level, LevelData::Node& node)
{
    // Named after the node, so that each has its own: "A" gets "A_Shine". The position is read
    // here, so it must be set before.
    const std::string shine = node.GetText("Name") + "_Shine";
    PlaceEffect(level, shine, "gloomshard_shine", node.GetVector("Position") + Middle);
    // This is the name that DefineAttributes makes from the kind "Gloomshard".
    node.Unset("NPCAttributes")
        .SetItems("NPCAttributes", { "Gloomshard_Attributes" })
        .Set("LocketShineEffect", shine);
}
