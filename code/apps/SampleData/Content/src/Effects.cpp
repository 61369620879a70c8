/*
 * Paints particle textures from formulas, describes each effect as a stack of layers, and writes
 * both into a pack. AddEffects does this once for a pack, and returns at once if called again. The
 * functions that make an effect start from the shared smoke, sparks, fire and trail where these
 * fit, and set the rest on the returned layer. Levels come in separately: their nodes refer to an
 * effect by its file name, so the pack needs AddEffects for them to show anything.
 */
#include "SampleData/Content/Effects.h"

#include "EffectLayers.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/EffectData.h"
#include "SampleData/Formats/PackWriter.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>
#include <cmath>

namespace
{
// A quarter turn about x, from upright to level with the ground.
constexpr Vec3 LyingFlat = { Pi / 2, 0, 0 };

// Values outside 0 to 1 are cut off, which keeps the byte from running into its neighbours when
// shifted. It rounds down: 0.5 gives 127.
std::uint32_t ToByte(float value)
{
    return static_cast<std::uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255);
}

// Painted over x and y from -1 to 1.
Picture Paint(int size, const std::function<std::uint32_t(float x, float y)>& paint)
{
    // Takes the texel's centre: of 64 texels the first is at -0.984 and the last at 0.984. With an
    // even size none falls on 0.
    const auto toUnit = [size](int texel) { return (2 * texel + 1.0f) / size - 1; };
    return Picture(size, size, [&](int x, int y) { return paint(toUnit(x), toUnit(y)); });
}

// Four stages of a puff that comes apart.
float GetPuffs(float x, float y)
{
    // The quarter of the picture decides the stage, 0 to 3. It has to be read before x and y are
    // changed.
    const int stage = (x > 0) + 2 * (y > 0);
    // Stretches the quarter to -1 to 1 again, so each has its own centre: 0.5 and -0.5 both become
    // 0.
    x = 2 * x + (x > 0 ? -1 : 1);
    y = 2 * y + (y > 0 ? -1 : 1);
    // Fades out at 0.95, short of the quarter's edge, so that no stage shows in its neighbour.
    const float body = SmoothRamp(std::hypot(x, y), 0.95f, 0.1f);
    // The ramp moves up with the stage, from 0 to 0.7 at first to 0.3 to 1 at last, so that ever
    // less of the cloud is left. The share of body makes the middle hold out longest.
    return body * SmoothRamp(GetClouds(x, y, stage) + 0.25f * body, 0.1f * stage, 0.7f + 0.1f * stage);
}

// Red and green point outwards, on a ring.
std::uint32_t GetRipple(float x, float y)
{
    // The divisions below need a distance above 0, which an even size gives, as no texel lies on
    // the centre.
    const float distance = std::hypot(x, y);
    // Strongest at 0.68 and gone 0.3 to either side, at 0.38 and 0.98, within the picture's edge.
    const float strength = SmoothRamp(std::abs(distance - 0.68f), 0.3f, 0);
    // A half stands for no push. At the right of the ring red is 255 and green 127; at its left
    // red is 0.
    return ToByte(strength) << 24 | ToByte(0.5f + 0.5f * x / distance) << 16 |
           ToByte(0.5f + 0.5f * y / distance) << 8;
}

void AddEffectTextures(PackWriter& pack)
{
    // The ramp would end at -0.1, beyond the centre, so the glow has a peak and no flat top.
    AddShape(pack, "fx_glow", 64,
             [](float x, float y) { return std::pow(SmoothRamp(std::hypot(x, y), 1, -0.1f), 2.0f); });
    AddShape(pack, "fx_spark", 32, [](float x, float y) { return SmoothRamp(std::hypot(x, y), 1, 0.2f); });
    // Does not depend on x, so it can be drawn out along a trail or around a tube without a seam.
    AddShape(pack, "fx_band", 32,
             [](float, float y) { return std::pow(SmoothRamp(std::abs(y), 1, 0), 2.0f); });
    AddShape(pack, "fx_ring", 64,
             [](float x, float y) { return SmoothRamp(std::abs(std::hypot(x, y) - 0.76f), 0.2f, 0); });
    AddShape(pack, "fx_puffs", 128, GetPuffs);
    // A vein runs where the clouds pass 0.5, give or take 0.07. The 0.15 keeps a faint skin
    // between the veins.
    AddShape(pack, "fx_veins", 128,
             [](float x, float y)
             {
                 return 0.15f + SmoothRamp(std::abs(GetClouds(x, y, 5) - 0.5f), 0.07f, 0) *
                                    SmoothRamp(std::abs(y), 1, 0.6f);
             });
    // The clouds stretch the distance unevenly, which makes the rim ragged.
    AddShape(pack, "fx_soot", 64,
             [](float x, float y)
             { return SmoothRamp(std::hypot(x, y) * (1 + 0.7f * GetClouds(x, y, 7)), 0.95f, 0.3f); });
    // Painted directly, as AddShape would leave its colours white, and here they carry the
    // direction.
    AddTexture(pack, "fx_ripple", Paint(64, GetRipple), PfxWarpTextureFlag);
}

// clang-format off
EffectData MakeTorch()
{
    EffectData torch;
    AddSparks(torch).Rate(3).Life(0.6f, 1.2f).Size({ 0.015f, 0.04f, 0 })
        .Velocity({ 0, 0.9f, 0 }, { 0.3f, 0.3f, 0.3f });
    // About 20 flames overlap at a time, from 36 births a second and lives around 0.55. Shrinking
    // by 0.3 a second costs at most 0.195, less than the smallest flame's 0.26, so no size falls
    // below 0.
    AddFire(torch).Rate(36).Life(0.45f, 0.65f).Size(0.26f, 0.34f).Grow(-0.3f).Fade(0.15f, 1).Soft(0.05f)
        .At({ 0, 0.03f, 0 }, { 0.03f, 0.02f, 0.03f }).Velocity({ 0, 0.4f, 0 }, { 0.06f, 0.1f, 0.06f })
        .Accelerate({ 0, 1.2f, 0 }).With(PFX_LAYER_STARTS_FULL).AwayFrom(1.2f);
    torch.AddLayer("fx_glow").Rate(4).Life(0.6f, 1).Size(1.1f).At({ 0, 0.15f, 0 }).Colour(0x28FF9040)
        .Fade(0.4f, 0.6f).With(PFX_LAYER_STARTS_FULL).AwayFrom(1.2f);
    // Begins 0.4 up, above the flames, and drifts a little along x.
    AddSmoke(torch, 0x78606060).Rate(7).Life(1.8f, 2.4f).Size(0.22f).Grow(0.32f).Fade(0.2f, 0.3f)
        .At({ 0, 0.4f, 0 }).Velocity({ 0.06f, 0.6f, 0 }, { 0.06f, 0.1f, 0.06f })
        .With(PFX_LAYER_STARTS_FULL | PFX_LAYER_LOW_RESOLUTION);
    torch.AddLight(0xFFC088, 1.2f, 4);
    return torch;
}

EffectData MakeSparks()
{
    EffectData sparks;
    // Comes in one burst, as the effect is played once and not kept running.
    AddSparks(sparks).Burst(30).Life(0.3f, 0.7f).Velocity({ 0, 1.5f, 0 }, { 3, 2.5f, 3 }).Drag(1.5f).Gravity(0.8f);
    // The flash carries the light, which so goes out with its one particle after 0.2 seconds.
    sparks.AddLayer("fx_glow").Burst(1).Life(0.2f).Size(0.9f).Colour(0xFFFFD090).Fade(0, 0)
        .AwayFrom(2.7f).Light(PFX_LIGHT_OF_PARTICLE, 0xFFD0A0, 1.2f, 2.5f);
    return sparks;
}

EffectData MakeDust()
{
    EffectData dust;
    AddSmoke(dust, 0x70E8DCC8).Burst(5).Life(0.5f, 0.9f).Size(0.15f).Grow(0.5f).Fade(0.1f, 0.2f).Soft(0.08f)
        .Velocity({ 0, 0.35f, 0 }, { 0.6f, 0.15f, 0.6f }).Drag(3);
    return dust;
}

EffectData MakeBolt()
{
    EffectData bolt;
    // This glow and the next are not in the world, so they fly along with the bolt. At 40 births a
    // second and lives of 0.08 about three overlap, and the light does not flicker.
    bolt.AddLayer("fx_glow").Rate(40).Life(0.08f).Size(0.22f).Bright(1).AwayFrom(2);
    // The halo takes the spell's tint, while the core above keeps its own white.
    bolt.AddLayer("fx_glow").Rate(40).Life(0.08f).Size(0.6f, 0.75f).Colour(0x90FFFFFF).Tinted().AwayFrom(2);
    bolt.AddLayer("fx_spark").InWorld().Rate(60).Life(0.3f, 0.7f).Size(0.03f, 0.05f).Scatter(0.5f).Fade(0, 0.4f)
        .Tinted().Bright(1).AwayFrom(1);
    AddTrail(bolt, 0.3f, 0.35f);
    // The light is white itself; the full weight makes it take the effect's tint.
    bolt.AddLight(0xFFFFFF, 0.6f, 3).m_keys[0].m_tintWeight = 1;
    return bolt;
}

EffectData MakeBonfire()
{
    EffectData fire;
    AddSparks(fire).Rate(9).Life(0.8f, 1.5f).Size({ 0.02f, 0.05f, 0 }).At({}, { 0.2f, 0, 0.2f })
        .Velocity({ 0, 1.3f, 0 }, { 0.4f, 0.4f, 0.4f });
    // The flames start across 0.17 to each side, where a torch has 0.03, and about 37 are alive at
    // once.
    AddFire(fire).Rate(55).Life(0.55f, 0.8f).Size(0.4f, 0.55f).Grow(-0.35f).Fade(0.15f, 1).Soft(0.05f)
        .At({ 0, -0.03f, 0 }, { 0.17f, 0.02f, 0.17f }).Velocity({ 0, 0.45f, 0 }, { 0.06f, 0.1f, 0.06f })
        .Accelerate({ 0, 1.4f, 0 }).With(PFX_LAYER_STARTS_FULL).AwayFrom(1.5f);
    fire.AddLayer("fx_glow").Rate(4).Life(0.6f, 1).Size(1.9f).At({ 0, 0.2f, 0 }).Colour(0x24FF9040)
        .Fade(0.4f, 0.6f).Soft(0.4f).With(PFX_LAYER_STARTS_FULL).AwayFrom(1.5f);
    fire.AddLight(0xFFB070, 1.5f, 5);
    return fire;
}

EffectData MakeSmoke()
{
    EffectData smoke;
    AddSmoke(smoke, 0x90484848).Rate(8).Life(2, 2.8f).Size(0.35f).Grow(0.35f).Fade(0.15f, 0.3f)
        .At({}, { 0.12f, 0, 0.12f }).Velocity({ 0.08f, 0.6f, 0 }, { 0.06f, 0.1f, 0.06f })
        .With(PFX_LAYER_LOW_RESOLUTION);
    return smoke;
}

EffectData MakeCollapse()
{
    // Dust and chips share this, so that both come out of the same wide, thin volume.
    constexpr Vec3 Spread = { 1.1f, 0.3f, 0.2f };
    EffectData collapse;
    AddSmoke(collapse, 0xA0D8D0C0).Burst(22).Life(0.9f, 1.7f).Size(0.6f).Grow(0.8f).Fade(0.08f, 0.25f)
        .At({}, Spread).Velocity({ 0, 0.6f, 0 }, { 1, 0.5f, 1.8f }).Drag(2.2f).With(PFX_LAYER_LOW_RESOLUTION);
    // Needs the mesh fx_chip, which AddEffects writes to the same pack.
    collapse.AddLayer("").Mesh("fx_chip").InWorld().Burst(24).Life(0.7f, 1).Size(0.08f, 0.22f).Tumble(8)
        .At({ 0, 0.2f, 0 }, Spread).Velocity({ 0, 2.4f, 0 }, { 1, 1, 2 }).Gravity(1);
    return collapse;
}

EffectData MakeBlast()
{
    EffectData blast;
    AddSparks(blast).Burst(50).Life(0.5f, 1).Velocity({ 0, 3, 0 }, { 6, 4, 6 }).Drag(1).Gravity(0.7f);
    AddFire(blast).Colour(0xA0FFFFFF).Burst(16).Life(0.45f, 0.75f).Size(0.7f, 1).Grow(1.6f).Velocity({ 0, 1.5f, 0 }, { 3, 2, 3 }).Drag(4);
    blast.AddLayer("fx_glow").Burst(1).Life(0.45f).Size(3.5f).Colour(0xC0FFC070).Fade(0, 0).Soft(1)
        .Light(PFX_LIGHT_OF_PARTICLE, 0xFFC080, 2.5f, 1.6f);
    // A low ring that runs outwards: in 0.45 seconds the first size goes from 0.2 to 2.9 and the
    // third from 0.3 to 3.27, while the middle one stays at 0.35.
    blast.AddLayer("fx_band").As(PFX_TUBES, 32).Burst(1).Life(0.45f).Size({ 0.2f, 0.35f, 0.3f })
        .Grow({ 6, 0, 6.6f }).Colour(0xA0FFD0A0).Fade(0, 0);
    AddSmoke(blast, 0xC0585450).Burst(12).Life(1.3f, 2).Size(0.8f).Grow(0.9f).Fade(0.2f, 0.35f)
        .Velocity({ 0, 1.6f, 0 }, { 2, 1, 2 }).Drag(1.8f).With(PFX_LAYER_LOW_RESOLUTION);
    blast.AddLayer("").Mesh("fx_chip").InWorld().Burst(10).Life(0.8f, 1.1f).Size(0.06f, 0.14f).Tumble(10)
        .Velocity({ 0, 4, 0 }, { 3, 1.5f, 3 }).Gravity(1);
    // Grows from 0.5 to 6.8 in its life, so the ripple runs ahead of the fire.
    blast.AddLayer("fx_ripple", ParticleLook::Warp).Burst(1).Life(0.45f).Size(0.5f).Grow(14).Fade(0, 0.3f);
    return blast;
}

EffectData MakeShield()
{
    EffectData shield;
    // At 2.5 births a second and lives of 0.8 two spheres are alive at a time. Each fades in for
    // half its life and out for the other half, so together they look steady. The ring below does
    // the same with 5 and 0.4.
    shield.AddLayer("fx_veins").As(PFX_SPHERES, 24).Rate(2.5f).Life(0.8f).Size(2.2f).Spin(0.8f).Fade(0.5f, 0.5f)
        .Colour(0x60FFFFFF).Tinted().With(PFX_LAYER_STARTS_FULL);
    shield.AddLayer("fx_ring").Rate(5).Life(0.4f).Size(2.8f).Fade(0.5f, 0.5f).Colour(0x50FFFFFF).Tinted()
        .With(PFX_LAYER_STARTS_FULL);
    // They circle at 1.1, half the sphere's size of 2.2, and so on its surface.
    shield.AddLayer("fx_spark").Rate(25).Life(1).Size(0.05f).At({ 1.1f, 0, 0 }, { 0, 0.5f, 0 }).Orbit(2.5f)
        .Fade(0.3f, 0.6f).Tinted().Bright(1);
    return shield;
}

EffectData MakeScorch()
{
    EffectData scorch;
    // The glow is gone after 1.5 seconds, for its last colour has no alpha; the soot beneath stays
    // for 10.
    scorch.AddLayer("fx_soot", ParticleLook::Decal).Turn(LyingFlat).Burst(1).Life(1.5f).Size(0.7f)
        .Colours({ 0xFFFFA040, 0x00A02000 });
    scorch.AddLayer("fx_soot", ParticleLook::Decal).Turn(LyingFlat).Burst(1).Life(10).Size(1.8f)
        .Colour(0xF0100C08).Fade(0, 0.7f);
    return scorch;
}

EffectData MakeFlare()
{
    EffectData flare;
    flare.AddLayer("fx_glow").Rate(10).Life(0.3f).Size(0.3f).Colour(0xFFFFF0D0);
    flare.AddFlare("fx_glow").Add(1, 0.14f, 0xC0FFE0B0);
    return flare;
}
// clang-format on
}

void AddShape(PackWriter& pack, const char* name, int size, float (*density)(float x, float y))
{
    // The shape is in alpha alone. White right up to the edge leaves the colour to the layer, and
    // filtering brings in no dark rim.
    AddTexture(pack, name,
               Paint(size, [=](float x, float y) { return ToByte(density(x, y)) << 24 | 0xFFFFFF; }));
}

EffectData::Layer& AddSmoke(EffectData& effect, std::uint32_t colour)
{
    // The 2 by 2 pictures are the four stages that GetPuffs paints; the two must agree.
    return effect.AddLayer("fx_puffs", ParticleLook::Lit).InWorld().Flipbook(2, 2).Colour(colour).Spin(0.7f);
}

EffectData::Layer& AddSparks(EffectData& effect)
{
    EffectData::Layer& sparks =
        effect.AddLayer("fx_spark").InWorld().As(PFX_MOTION_QUADS).Soft(0.02f).AwayFrom(1);
    // The last colour has alpha 0, so a spark fades away and does not vanish at once. Callers may
    // set another size afterwards, as the torch does.
    return sparks.Size({ 0.025f, 0.16f, 0 }).Colours({ 0xFFFFF0C0, 0xFFFFA030, 0x00FF4000 }).Bright(0.5f);
}

EffectData::Layer& AddFire(EffectData& effect)
{
    EffectData::Layer& fire = effect.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Spin(2);
    // Cools from pale yellow to dark red, again with no alpha at the end.
    return fire.Colours({ 0xFFFFD880, 0xE0FF8A28, 0x90E04810, 0x00802008 });
}

EffectData::Layer& AddTrail(EffectData& effect, float width, float life)
{
    EffectData::Layer& trail = effect.AddLayer("fx_band").InWorld().As(PFX_MOTION_CHAIN).Rate(60).Life(life);
    // Divided by its life, the shrinking takes the same share of the width for any life: for the
    // bolt -0.8 * 0.3 / 0.35, about -0.69 a second.
    trail.Size({ width, 0, 0 }).Grow(-0.8f * width / life).Fade(0.08f, 0).Tinted();
    // A chain lies across its particles' velocity, which is a little of the effect's. The newest has only its
    // own: against z, the way that a spell's effect flies, or the band would twist there.
    trail.Velocity({ 0, 0, -0.001f }).Key().m_flags |= PFX_PARAM_INHERIT_VELOCITY;
    // Goes with the flag set above. At a speed of 20 this makes 0.2, far more than the particle's
    // own 0.001, so the chain follows the flight.
    trail.Key().m_inheritFactor = 0.01f;
    return trail;
}

void AddEffects(PackWriter& pack)
{
    // The first texture that AddEffectTextures adds stands for the whole set. If it were renamed
    // there but not here, a second call would add everything twice.
    if (pack.Has(RESTYPE_TEXTURE, "fx_glow"))
        return;
    AddParticleShaders(pack);
    AddEffectTextures(pack);
    MeshSetData chip;
    const int stone = chip.AddMaterial({ .m_textures = { { "t_colour", "grey" } } });
    // About one unit large, so that the layers' sizes give the size in the world.
    chip.AddMesh().AddBox({}, { 1, 0.5f, 0.8f }, stone);
    chip.Write(pack, "fx_chip");

    // The names are those that DefineEffect gets as its effect, without the ending.
    MakeTorch().Write(pack, "torch");
    MakeBonfire().Write(pack, "bonfire");
    MakeSmoke().Write(pack, "smoke");
    MakeCollapse().Write(pack, "collapse");
    MakeSparks().Write(pack, "sparks");
    MakeDust().Write(pack, "dust");
    MakeBolt().Write(pack, "bolt");
    MakeBlast().Write(pack, "blast");
    MakeShield().Write(pack, "shield");
    MakeScorch().Write(pack, "scorch");
    MakeFlare().Write(pack, "flare");
}

LevelData::Node& DefineEffect(LevelData& level, const std::string& name, const std::string& effect,
                              bool playsOnce, std::uint32_t tint)
{
    // A tint with a high alpha does not fit a positive int; the cast keeps its bits, so 0xFFFFFFFF
    // is stored as -1.
    return level.Add(name)
        .Set("EntityType", "GameEffect")
        .SetText("EffectFilename", effect + ".lef")
        .Set("Duration", playsOnce ? "PlayOnce" : "Infinite")
        .Set("Tint", static_cast<int>(tint));
}

LevelData::Node& PlaceEffect(LevelData& level, const std::string& name, const std::string& effect,
                             const Vec3& position, std::uint32_t tint)
{
    // DefineEffect alone gives no place and no start, which suits effects that others set off.
    // Here the effect runs from the beginning.
    return DefineEffect(level, name, effect, false, tint)
        .Set("Creation", "Immediate")
        .Set("DefaultState", "On")
        .Set("Position", position);
}

void AddTorch(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position)
{
    constexpr float Height = 1.7f;
    // The pole gets the suffix and the flame the bare name, so that a script or caller finds the
    // fire by the torch's name.
    AddProp(pack, level, name + "Pole", "planks", { 0.08f, Height, 0.08f }, position);
    PlaceEffect(level, name, "torch", position + WorldUp * (Height + 0.05f))
        .Set("AudioStartEvent", "Play_Fire");
}

void AddImpactTable(PackWriter& pack, LevelData& level)
{
    constexpr char File[] = "impacts/impacts.csv";
    // Columns are what is hit, rows what hits it. Footsteps have an entry for stone alone. Each
    // name in a cell must be one of the nodes added below.
    pack.Add(RESTYPE_FILE, File)
        .AddText(",COL_Stone,COL_Wood,COL_Metal\r\n"
                 "Spell,ImpactSparks,ImpactSparks,ImpactSparks\r\n"
                 "Footstep,ImpactDust,,\r\n"
                 "COL_Wood,ImpactDust,ImpactDust,ImpactDust\r\n"
                 "COL_Metal,ImpactSparks,,ImpactSparks\r\n");
    level.Add("Impacts")
        .Set("Type", "CollisionImpactTable")
        .SetText("CollisionImpactTable", std::string("$(project)/export/") + File);
    for (const auto& [impact, effect] :
         { std::pair("ImpactSparks", "sparks"), std::pair("ImpactDust", "dust") })
    {
        // The chain goes by names: a cell says ImpactSparks, that node says FX_ImpactSparks, and
        // this one plays sparks.lef.
        const std::string played = std::string("FX_") + impact;
        level.Add(impact).Set("Type", "CollisionImpactData").Set("EffectPlayed", played);
        DefineEffect(level, played, effect, true);
    }
}
