/*
 * Builds the particle effects of the spells and writes each to the pack under its own name. Small
 * helpers add the layers that effects have in common, and several return the layer so that the
 * caller can go on setting it. The Make functions join such layers into one EffectData.
 * AddSpellLooks writes the effects that keep running as they are, but sends those that play once
 * through addImpact, which makes them last at least as long as their sound. Tinted layers take on
 * a colour from outside, while the others show their own.
 */
#include "SpellLooks.h"

#include "SampleData/Content/src/EffectLayers.h"

namespace
{
using Layer = EffectData::Layer;

// From so many times its size, a glow covers less than a quarter of the picture's height.
constexpr float Dazzling = 3;

// A white heart in a halo, which go with the effect.
void AddOrb(EffectData& effect, float size)
{
    // A glow lives for 0.08 seconds and a new one comes every 0.025, so about three overlap and
    // the orb shines steadily. Both glows take their distance from the full size, so heart and
    // halo are held back alike.
    const auto addGlow = [&]() -> Layer&
    {
        return effect.AddLayer("fx_glow")
            .Rate(40)
            .Life(0.08f)
            .AwayFrom(Dazzling * size)
            .With(PFX_LAYER_STARTS_FULL);
    };
    addGlow().Size(size * 0.4f).Bright(1);
    addGlow().Size(size, size * 1.2f).Colour(0x90FFFFFF).Tinted();
}

// The light is white and its first key is weighted fully towards the tint, so the tint alone
// decides its colour. It relies on AddLight making at least one key.
void AddTintedLight(EffectData& effect, float intensity, float range)
{
    effect.AddLight(0xFFFFFF, intensity, range).m_keys[0].m_tintWeight = 1;
}

// Returns its halo.
Layer& AddFlash(EffectData& effect, float size, float life)
{
    const auto addGlow = [&]() -> Layer&
    {
        return effect.AddLayer("fx_glow")
            .Burst(1)
            .Life(life)
            .Fade(0, 0)
            .Soft(0.02f)
            .At({ 0, 0, -0.3f })
            .AwayFrom(Dazzling * size);
    };
    addGlow().Size(size * 0.45f);
    // The halo is added last and returned, so a light that a caller hangs on the flash belongs to
    // the halo's one particle.
    return addGlow().Size(size).Tinted().Bright(1);
}

// Neither number nor life is set here: the caller adds Rate or Burst, and Life. It also decides
// whether the motes stay behind in the world or go with the effect.
Layer& AddMotes(EffectData& effect, float size)
{
    return effect.AddLayer("fx_spark")
        .Size(size, size * 1.6f)
        .Fade(0, 0.4f)
        .Soft(0.02f)
        .Tinted()
        .Bright(1)
        .AwayFrom(1);
}

Layer& AddChips(EffectData& effect)
{
    return effect.AddLayer("").Mesh("fx_chip").InWorld().Tumble(10).Gravity(1);
}

// An effect that plays once takes its sound with it when its last particle goes.
void LastFor(EffectData& effect, float seconds)
{
    effect.AddLayer("fx_spark").Burst(1).Life(seconds).Colour(0);
}

// clang-format off
EffectData MakeWandGlow()
{
    EffectData glow;
    AddOrb(glow, 0.22f);
    return glow;
}

// Sparks circle the wand for as long as the button is down.
EffectData MakeCharge()
{
    EffectData charge;
    AddOrb(charge, 0.3f);
    // The motes start 0.2 to the side, as Orbit needs a distance from the centre to lead them
    // round it.
    AddMotes(charge, 0.02f).Rate(40).Life(0.4f).At({ 0.2f, 0, 0 }, { 0.03f, 0.1f, 0 }).Orbit(10);
    // The ring closes in on the wand. It shrinks by 1.8 a second, from 0.7 to 0.7 - 1.8 * 0.35 =
    // 0.07, so it is gone just before its size would pass zero. A longer life needs a slower
    // shrink.
    charge.AddLayer("fx_ring").Rate(5).Life(0.35f).Size(0.7f).Grow(-1.8f).Fade(0.5f, 0.8f).Colour(0x90FFFFFF).Tinted();
    AddTintedLight(charge, 1, 2);
    return charge;
}

// In effects at a surface, negative z leads away from it, and x and y run along it. The motes are
// therefore thrown towards negative z.
EffectData MakeSplash()
{
    EffectData splash;
    AddFlash(splash, 1.1f, 0.25f).Light(PFX_LIGHT_OF_PARTICLE, 0xFFD0B0, 1.2f, 2.5f);
    AddMotes(splash, 0.04f).InWorld().Burst(30).Life(0.3f, 0.6f).Velocity({ 0, 0.5f, -2 }, { 3, 3, 1.5f }).Drag(3).Gravity(0.4f);
    return splash;
}

// It leaves a tunnel of widening rings.
EffectData MakeRings()
{
    EffectData rings;
    AddOrb(rings, 0.6f);
    // InWorld leaves each ring where it was born while the orb flies on, and that makes the
    // tunnel. At 35 a second and 0.4 seconds of life, about 14 rings are there at once.
    rings.AddLayer("fx_ring").InWorld().As(PFX_ORIENTED_QUADS).Rate(35).Life(0.4f).Size(0.35f).Grow(2.2f).Fade(0, 0).Tinted().Bright(1);
    AddTrail(rings, 0.1f, 0.3f);
    AddTintedLight(rings, 1.5f, 3);
    return rings;
}

EffectData MakeShock()
{
    EffectData shock;
    AddFlash(shock, 1.2f, 0.2f);
    // At 14 a second the three rings start about 0.07 seconds apart, so they run outwards one
    // behind the other. Without the limit, rings would go on coming and the effect would not end.
    shock.AddLayer("fx_ring").Rate(14).Limit(3).Life(0.4f).Size(0.3f).Grow(7).At({ 0, 0, -0.3f }).Soft(0.02f).Fade(0, 0).Tinted().Bright(1);
    shock.AddLayer("fx_ripple", ParticleLook::Warp).Burst(1).Life(0.4f).Size(0.4f).Grow(8).At({ 0, 0, -0.3f }).Fade(0, 0.3f);
    return shock;
}

// It does not use AddOrb or AddTintedLight, because its glow and its light have the colours of
// fire whatever the tint.
EffectData MakeFireball()
{
    EffectData fireball;
    fireball.AddLayer("fx_glow").Rate(40).Life(0.08f).Size(0.7f, 0.9f).Colour(0xC0FFB050).Bright(0.5f);
    AddSparks(fireball).Rate(50).Life(0.3f, 0.5f).Scatter(1.5f).Gravity(0.4f);
    AddFire(fireball).Rate(160).Life(0.2f, 0.35f).Size(0.4f, 0.6f).Grow(-0.6f).Scatter(0.5f);
    AddSmoke(fireball, 0x70404040).Rate(45).Life(0.4f, 0.5f).Size(0.35f).Grow(1.2f).Fade(0.4f, 0.5f).Scatter(0.3f);
    fireball.AddLight(0xFFA050, 2.2f, 5);
    return fireball;
}

// It wells out of the surface, as far as its blast is felt most.
EffectData MakeFireburst()
{
    EffectData burst;
    AddSparks(burst).Burst(60).Life(0.5f, 1).Velocity({ 0, 0, -5 }, { 7, 7, 4 }).Drag(1).Gravity(0.7f);
    AddFire(burst).Colour(0x70FFFFFF).Burst(30).Life(0.5f, 0.8f).Size(1, 1.4f).Grow(1.6f).At({ 0, 0, -0.4f })
        .Velocity({ 0, 0, -4 }, { 6, 6, 3 }).Drag(4);
    // The light belongs to this single glow, so it goes out with it after half a second, while the
    // smoke hangs on for more than a second.
    burst.AddLayer("fx_glow").Burst(1).Life(0.5f).Size(5).At({ 0, 0, -1 }).Colour(0xC0FFC070).Fade(0, 0).Soft(1)
        .Light(PFX_LIGHT_OF_PARTICLE, 0xFFC080, 2.5f, 1.3f);
    // These puffs are large and overlap, which is costly to draw at full resolution.
    AddSmoke(burst, 0xC0585450).Burst(12).Life(1.3f, 1.8f).Size(1).Grow(1).Fade(0.3f, 0.4f)
        .Velocity({ 0, 0, -2 }, { 3, 3, 1 }).Drag(1.8f).With(PFX_LAYER_LOW_RESOLUTION);
    burst.AddLayer("fx_ripple", ParticleLook::Warp).Burst(1).Life(0.45f).Size(0.5f).Grow(14).At({ 0, 0, -1 }).Fade(0, 0.3f);
    return burst;
}

// Many fly at once: it is small, and has no light.
EffectData MakeNeedle()
{
    EffectData needle;
    AddOrb(needle, 0.35f);
    AddTrail(needle, 0.14f, 0.08f).Rate(120).Bright(1);
    return needle;
}

EffectData MakePop()
{
    EffectData pop;
    AddFlash(pop, 0.7f, 0.12f);
    AddMotes(pop, 0.025f).InWorld().Burst(8).Life(0.15f, 0.3f).Velocity({ 0, 0, -2 }, { 3, 3, 1 });
    return pop;
}

// A slow comet with a tail of hanging stars.
EffectData MakeWisp()
{
    EffectData wisp;
    AddOrb(wisp, 0.6f);
    // The motes stay in the world and hardly move, so the path flown shows as a tail. Some 60 of
    // them are alive at a time: 140 a second for about 0.45 seconds.
    AddMotes(wisp, 0.05f).InWorld().Rate(140).Life(0.4f, 0.5f).At({}, { 0.15f, 0.15f, 0.15f }).Scatter(0.25f);
    wisp.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Spin(1).Rate(70).Life(0.45f).Size(0.35f).Grow(0.5f).Fade(0, 0).Colour(0xA0FFFFFF).Tinted();
    return wisp;
}

EffectData MakeBubble()
{
    EffectData bubble;
    AddFlash(bubble, 1.2f, 0.4f);
    // Not InWorld, unlike most debris here: the shell has to stay around whatever the effect is
    // attached to. The motes below circle it in the same way.
    bubble.AddLayer("fx_veins").As(PFX_SPHERES, 16).Burst(2).Life(1.4f).Size(1.1f).Grow(0.4f).Spin(0.5f).Fade(0.1f, 0.3f).Tinted();
    AddMotes(bubble, 0.04f).Burst(24).Life(1, 1.4f).At({ 0.7f, 0, 0 }, { 0, 0.4f, 0 }).Orbit(1.2f);
    return bubble;
}

// Too fast to be seen: what shows is the line of dust that it leaves.
EffectData MakeLance()
{
    EffectData lance;
    AddOrb(lance, 0.4f);
    AddTrail(lance, 0.08f, 0.5f).Bright(1);
    // The rate is high because of the speed. At 40 units a second, 400 puffs a second lie 0.1
    // apart, less than their size of 0.18, so they join into a line. A lower rate would leave
    // dots.
    AddSmoke(lance, 0x90D8D8D0).Rate(400).Life(0.4f, 0.5f).Size(0.18f).Grow(0.5f).Fade(0, 0.2f).Scatter(0.2f);
    return lance;
}

EffectData MakeRubble()
{
    EffectData rubble;
    AddFlash(rubble, 0.9f, 0.12f);
    AddChips(rubble).Burst(18).Life(0.6f, 0.9f).Size(0.05f, 0.16f).Velocity({ 0, 1.5f, -2.5f }, { 2.5f, 2, 1.5f });
    AddSmoke(rubble, 0xC0C8C8C0).Burst(10).Life(0.8f, 1.2f).Size(0.4f).Grow(0.9f).Fade(0.1f, 0.3f).Soft(0.1f)
        .Velocity({ 0, 0.2f, -1.2f }, { 1.4f, 1.4f, 0.6f }).Drag(2.5f);
    return rubble;
}

EffectData MakeVeil()
{
    EffectData veil;
    veil.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Spin(2).Rate(50).Life(0.3f).Size(0.4f).Grow(2.5f).Fade(0.1f, 0.1f).Colour(0x60FFFFFF).Tinted();
    AddMotes(veil, 0.03f).InWorld().Rate(40).Life(0.4f).Scatter(1);
    return veil;
}

EffectData MakeGleam()
{
    EffectData gleam;
    gleam.AddLayer("fx_ring").Burst(1).Life(0.45f).Size(0.4f).Grow(3).At({ 0, 0, -0.3f }).Soft(0.02f).Fade(0, 0).Colour(0x70FFFFFF).Tinted();
    // Negative gravity lets the motes float upwards.
    AddMotes(gleam, 0.03f).InWorld().Burst(8).Life(0.4f, 0.7f).Velocity({ 0, 0, -0.5f }, { 1.2f, 1.2f, 0.3f }).Gravity(-0.15f);
    return gleam;
}

EffectData MakeShatter()
{
    EffectData shatter;
    // The shell swells from 2.2 to about 3.4 in its 0.3 seconds while it fades, and the motes
    // start spread through the space inside it.
    shatter.AddLayer("fx_veins").As(PFX_SPHERES, 24).Burst(1).Life(0.3f).Size(2.2f).Grow(4).Fade(0, 0).Tinted().Bright(1);
    AddMotes(shatter, 0.06f).InWorld().Burst(70).Life(0.4f, 0.7f).At({}, { 0.8f, 0.8f, 0.8f }).Scatter(3).Gravity(0.6f);
    return shatter;
}

// The orb grows with the light, at a tenth of its range: 0.3 for a range of 3, and 0.6 for 6. The
// range must be above zero, or the orb has no size.
EffectData MakeLight(float range)
{
    EffectData light;
    AddOrb(light, range / 10);
    AddTintedLight(light, 2, range);
    return light;
}

EffectData MakeFlask()
{
    EffectData flask;
    // A new sphere comes every 0.05 seconds and lives for 0.1, so two overlap and the glass has no
    // gaps. It is not tinted: the colour comes from the orb within and the motes.
    flask.AddLayer("fx_veins").As(PFX_SPHERES, 10).Rate(20).Life(0.1f).Size(0.2f).Spin(6).Bright(1);
    AddOrb(flask, 0.4f);
    AddMotes(flask, 0.035f).InWorld().Rate(60).Life(0.4f, 0.5f).Scatter(0.3f).Gravity(0.3f);
    return flask;
}

// Where a flask has broken.
EffectData MakeShards()
{
    EffectData shards;
    shards.AddLayer("fx_spark").InWorld().As(PFX_MOTION_QUADS).Burst(24).Life(0.4f, 0.7f).Size({ 0.03f, 0.1f, 0 }).Soft(0.02f)
        .Velocity({ 0, 0, -3 }, { 3.5f, 3.5f, 1.5f }).Gravity(1).Bright(1);
    return shards;
}

// The alpha must fit in eight bits: 0x40 gives 0x40FFFFFF, but the upper bits of a larger number
// would be shifted out. It is unsigned because 0x90 and 0xF0 would not fit in a signed int once
// shifted. Number, life and size are left to the caller.
Layer& AddFumes(EffectData& effect, std::uint32_t alpha)
{
    return effect.AddLayer("fx_puffs", ParticleLook::Plain).InWorld().Flipbook(2, 2).Spin(0.6f).Fade(0.1f, 0.4f)
        .Colour(alpha << 24 | 0xFFFFFF).Tinted().With(PFX_LAYER_LOW_RESOLUTION);
}

// Burning oil: drops of fire fly wide along the surface, and fall.
EffectData MakeBlaze()
{
    EffectData blaze = MakeShards();
    AddFlash(blaze, 2.5f, 0.3f).Light(PFX_LIGHT_OF_PARTICLE, 0xFFC080, 2.5f, 2.5f);
    Layer& drops = blaze.AddLayer("fx_glow").InWorld().Burst(16).Life(0.7f, 1).Size(0.3f).At({ 0, 0, -0.3f }).Tinted().Bright(1);
    drops.Velocity({ 0, 0, -3 }, { 4.5f, 4.5f, 1.5f }).Gravity(0.7f);
    // Each drop trails flames of its own, up to 16 drops at 45 a second. The alpha of the colours
    // falls from 0xFF to 0, so a flame fades without a call of Fade. This is the last use of drops
    // before another layer is added.
    drops.AddChild("fx_puffs").InWorld().Flipbook(2, 2).Spin(2).Rate(45).Life(0.3f, 0.45f).Size(0.45f).Grow(-0.5f).Gravity(-0.2f)
        .Colours({ 0xFFFFD880, 0xE0FF6A18, 0x80C02808, 0x00601008 });
    AddSmoke(blaze, 0xD0202020).Burst(8).Life(1.2f, 1.6f).Size(0.7f).Grow(1).Fade(0.2f, 0.4f).At({ 0, 0, -0.5f }).Scatter(0.8f).Gravity(-0.15f);
    return blaze;
}

// A fine, glittering spray.
EffectData MakeSpray()
{
    EffectData spray = MakeShards();
    AddMotes(spray, 0.04f).InWorld().Burst(220).Life(0.8f, 1.6f).Velocity({ 0, 0, -4 }, { 7, 7, 3 }).Drag(3).Gravity(0.1f);
    AddFumes(spray, 0x40).Burst(10).Life(1, 1.4f).Size(1.2f).Grow(1).Velocity({ 0, 0, -2 }, { 4, 4, 1 }).Drag(3);
    return spray;
}

// A ball of night, at once.
EffectData MakeGloom()
{
    EffectData gloom = MakeShards();
    // One burst with a wide throw fills the ball, and the strong drag then stops the puffs so that
    // they hang there. Their alpha is nearly full, so little can be seen through them.
    AddFumes(gloom, 0xF0).Burst(40).Life(1.6f, 2.4f).Size(1.6f).Grow(0.8f).Velocity({ 0, 0, -4 }, { 8, 8, 3 }).Drag(5);
    return gloom;
}

// It keeps welling up, and rises.
EffectData MakeGas()
{
    EffectData gas = MakeShards();
    // A rate in place of a burst: the gas comes for about a second until 50 puffs are out, and
    // negative gravity carries it up.
    AddFumes(gas, 0x90).Rate(50).Limit(50).Life(1.2f, 1.7f).Size(0.5f).Grow(1.2f).At({ 0, 0, -0.3f })
        .Velocity({ 0, 0, -1 }, { 1.8f, 1.8f, 0.5f }).Drag(1.2f).Gravity(-0.3f);
    return gas;
}

EffectData MakeRock()
{
    EffectData rock;
    // AddChips would not do here, since its chips stay in the world and fall. These go with the
    // effect and turn slowly around each other. They live for 40 seconds, so a flight has to be
    // over before that.
    rock.AddLayer("").Mesh("fx_chip").Burst(3).Life(40).Size(1.1f).Tumble(1.5f);
    AddSmoke(rock, 0x70C8C0B0).Rate(25).Life(0.5f).Size(0.6f).Grow(1).Fade(0.1f, 0.2f);
    return rock;
}

EffectData MakeRockfall()
{
    EffectData fall;
    AddChips(fall).Burst(26).Life(0.8f, 1.2f).Size(0.15f, 0.5f).At({ 0, 0, -0.4f }).Velocity({ 0, 0, -4 }, { 4.5f, 4.5f, 2 });
    AddSmoke(fall, 0xC0C8C0B0).Burst(24).Life(1.2f, 1.8f).Size(1.2f).Grow(1.2f).Fade(0.1f, 0.3f).At({ 0, 0, -0.4f })
        .Velocity({ 0, 0, -1.5f }, { 7, 7, 1 }).Drag(3).With(PFX_LAYER_LOW_RESOLUTION);
    return fall;
}
// clang-format on
}

// The names are what the rest of the game's data can refer to, so each must be written once only.
void AddSpellLooks(PackWriter& pack)
{
    MakeWandGlow().Write(pack, "spell_wand");
    MakeCharge().Write(pack, "spell_charge");
    MakeRings().Write(pack, "spell_rings");
    MakeFireball().Write(pack, "spell_fireball");
    MakeNeedle().Write(pack, "spell_needle");
    MakeWisp().Write(pack, "spell_wisp");
    MakeLance().Write(pack, "spell_lance");
    MakeVeil().Write(pack, "spell_veil");
    MakeLight(3).Write(pack, "spell_wandlight");
    MakeLight(6).Write(pack, "spell_light");
    MakeFlask().Write(pack, "spell_flask");
    MakeRock().Write(pack, "spell_rock");

    // The effect comes by value, so LastFor can add to it here, and it must do so before Write.
    // The seconds should cover the sound: the bubble's particles are gone after 1.4 seconds and
    // its 1.5 keeps the effect alive a little longer, while the pop's 0.1 changes nothing, as its
    // motes live for at least 0.15.
    const auto addImpact = [&](EffectData effect, const char* name, float soundSeconds)
    {
        LastFor(effect, soundSeconds);
        effect.Write(pack, name);
    };
    addImpact(MakeSplash(), "spell_splash", 0.4f);
    addImpact(MakeShock(), "spell_shock", 0.6f);
    addImpact(MakeFireburst(), "spell_fireburst", 1.3f);
    addImpact(MakePop(), "spell_pop", 0.1f);
    addImpact(MakeBubble(), "spell_bubble", 1.5f);
    addImpact(MakeRubble(), "spell_rubble", 0.6f);
    addImpact(MakeShatter(), "spell_shatter", 0.6f);
    addImpact(MakeGleam(), "spell_gleam", 0.5f);
    addImpact(MakeBlaze(), "spell_blaze", 1.3f);
    addImpact(MakeSpray(), "spell_spray", 0.4f);
    addImpact(MakeGloom(), "spell_gloom", 1.1f);
    addImpact(MakeGas(), "spell_gas", 1.4f);
    addImpact(MakeRockfall(), "spell_rockfall", 0.6f);
}
