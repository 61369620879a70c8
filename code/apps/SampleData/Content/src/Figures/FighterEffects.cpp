/*
 * Builds the particle effects for those who fight with wands and registers them under the names
 * that a location looks up. Each Make function fills an EffectData layer by layer, and
 * AddFighterEffects writes the results into the pack under names that begin with "fighter_". It
 * then defines level effects that point to those pack names and add a sound or a colour. Level
 * names may share a pack effect, as the eight dashes share four. The link is a plain string, so a
 * pack name must be changed in both places.
 */
#include "SampleData/Content/src/Figures/FighterEffects.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"

namespace
{
// clang-format off
// A glint that swells at the tip of the wand: whoever sees it has two seconds to take cover.
EffectData MakeSignal()
{
    // The layers run at a rate and not as one burst, so the glint lasts as long as the effect
    // plays. Grow is negative for the rings, which therefore close in on the tip. The light is
    // white with full tint weight on its first key, to go with the tinted layers.
    EffectData signal;
    signal.AddLayer("fx_glow").Rate(40).Life(0.08f).Size(0.25f).Bright(1.5f);
    signal.AddLayer("fx_glow").Rate(30).Life(0.12f).Size(0.8f, 1.1f).Colour(0xB0FFFFFF).Tinted();
    signal.AddLayer("fx_ring").Rate(4).Life(0.5f).Size(1.5f).Grow(-2.6f).Fade(0.4f, 0.8f).Tinted().Bright(1);
    signal.AddLayer("fx_spark").Rate(45).Life(0.4f).Size(0.03f, 0.05f).At({ 0.45f, 0, 0 }, { 0, 0.2f, 0 }).Orbit(9)
        .Fade(0.3f, 0.6f).Tinted().Bright(1);
    signal.AddFlare("fx_glow").Add(1, 0.35f, 0x90FFFFFF);
    signal.AddLight(0xFFFFFF, 2, 5).m_keys[0].m_tintWeight = 1;
    return signal;
}

EffectData MakeStoneDust()
{
    EffectData dust;
    // The vertical velocity is negative, so the dust trickles down off the body.
    AddSmoke(dust, 0x50C8C8C0).Rate(7).Life(1, 1.6f).Size(0.3f).Grow(0.25f).Fade(0.3f, 0.5f)
        .At({ 0, 0.9f, 0 }, { 0.3f, 0.8f, 0.3f }).Velocity({ 0, -0.25f, 0 }, { 0.1f, 0.1f, 0.1f });
    return dust;
}

// Dark mist with green sparks. `rise` is how fast it goes up.
EffectData MakeMist(float rise, float life)
{
    // `life` is the shortest life of a puff and the longest is half as much again: 0.6 gives 0.6
    // to 0.9. A negative `rise` makes the mist sink, which is how the arrival differs from the
    // departure.
    EffectData mist;
    mist.AddLayer("fx_puffs", ParticleLook::Plain).InWorld().Flipbook(2, 2).Spin(2).Burst(18).Life(life, 1.5f * life).Size(0.5f, 0.8f)
        .Grow(0.6f).At({ 0, 0.9f, 0 }, { 0.2f, 0.8f, 0.2f }).Velocity({ 0, rise, 0 }, { 0.8f, 0.4f, 0.8f }).Drag(2.5f)
        .Colour(0xC0101418).Fade(0.1f, 0.4f).Soft(0.15f);
    mist.AddLayer("fx_spark").InWorld().Burst(30).Life(life, 1.4f * life).Size(0.03f, 0.05f).Bright(1)
        .At({ 0, 0.9f, 0 }, { 0.25f, 0.9f, 0.25f }).Velocity({ 0, rise, 0 }, { 1.4f, 0.8f, 1.4f }).Drag(2).Colour(0xFF70FF80).Fade(0, 0.4f);
    return mist;
}

// Flames without heat close round his body before he goes.
EffectData MakeBurning()
{
    EffectData burning;
    burning.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Spin(3).Rate(90).Life(0.3f, 0.5f).Size(0.45f, 0.7f).Grow(-0.5f)
        .At({}, { 0.5f, 0.25f, 0.5f }).Velocity({ 0, 1.6f, 0 }, { 0.3f, 0.4f, 0.3f }).Colours({ 0xC0D8FFE0, 0xA060FF90, 0x00105030 });
    burning.AddLayer("fx_spark").Rate(110).Life(0.5f).Size(0.03f, 0.06f).At({ 0.7f, 0, 0 }, { 0.1f, 0.2f, 0 }).Orbit(11)
        .Velocity({ 0, 1.4f, 0 }, { 0, 0.4f, 0 }).Colour(0xFFA0FFC0).Fade(0.1f, 0.5f).Bright(1);
    burning.AddLight(0x80FFA0, 2, 4);
    return burning;
}

// Between the two ends of a hop he is a dark comet.
EffectData MakeFlight()
{
    EffectData flight;
    flight.AddLayer("fx_puffs", ParticleLook::Plain).InWorld().Flipbook(2, 2).Spin(2).Rate(60).Life(0.5f, 0.8f).Size(0.5f, 0.7f)
        .Grow(0.3f).At({ 0, 0.9f, 0 }, { 0.1f, 0.2f, 0.1f }).Colour(0xC0101418).Fade(0.05f, 0.3f);
    flight.AddLayer("fx_spark").InWorld().Rate(90).Life(0.3f, 0.7f).Size(0.03f, 0.06f).At({ 0, 0.9f, 0 }, { 0.2f, 0.3f, 0.2f })
        .Scatter(0.6f).Colour(0xFF70FF80).Fade(0, 0.4f).Bright(1);
    flight.AddLight(0x70FF80, 1.2f, 3);
    return flight;
}

EffectData MakeGlow()
{
    // Both layers are tinted, so one pack effect serves for glows of different colours.
    EffectData glow;
    glow.AddLayer("fx_glow").Rate(12).Life(0.3f).Size(0.5f, 0.7f).Fade(0.4f, 0.6f).Colour(0x90FFFFFF).Tinted();
    glow.AddLayer("fx_spark").InWorld().Rate(20).Life(0.6f, 1).Size(0.02f, 0.04f).Scatter(0.3f).Accelerate({ 0, 0.6f, 0 })
        .Fade(0.1f, 0.5f).Tinted().Bright(1);
    return glow;
}
// clang-format on

struct Dash
{
    // Names the level entry and, with "FX_" before it, the effect that the entry refers to.
    const char* m_pName;
    const char* m_pEffect;
    const char* m_pSound;
    bool m_playsOnce = true;
};
// Burning and flying are made of layers with a rate and must go on until stopped, hence the false.
// The others are single bursts and play once.
constexpr Dash Dashes[] = {
    { "Flitstride_Magic", "fighter_burns", "Play_Soldier_Burns", false },
    { "Flitstride_Landing_From_Scripted_Trail", "fighter_comes", "Play_Soldier_Arrives" },
    { "Flitstride_Take_Off_Side", "fighter_goes", "Play_Soldier_Leaves" },
    { "Flitstride_Travelling_Side", "fighter_flies", "Play_Soldier_Flies", false },
    { "Flitstride_Landing_Side", "fighter_comes", "Play_Soldier_Arrives" },
    { "Flitstride_Boss_TakeOff", "fighter_goes", "Play_Soldier_Leaves" },
    { "Flitstride_Boss_Flying", "fighter_flies", "Play_Soldier_Flies", false },
    { "Flitstride_Boss_Landing", "fighter_comes", "Play_Soldier_Arrives" },
};
}

void AddFighterEffects(PackWriter& pack, LevelData& level)
{
    // The signal stands for the whole set. A second call with the same pack leaves before the
    // level's definitions too.
    if (pack.Has(RESTYPE_EFFECT_DEFINITION, "fighter_signal"))
        return;
    AddEffects(pack);
    MakeSignal().Write(pack, "fighter_signal");
    MakeStoneDust().Write(pack, "fighter_stone");
    MakeMist(1.4f, 0.6f).Write(pack, "fighter_goes");
    MakeMist(-0.5f, 0.6f).Write(pack, "fighter_comes");
    MakeBurning().Write(pack, "fighter_burns");
    MakeFlight().Write(pack, "fighter_flies");
    MakeGlow().Write(pack, "fighter_glow");

    DefineEffect(level, "FX_SaxifexSignal", "fighter_signal").Set("AudioStartEvent", "Play_Soldier_Signal");
    DefineEffect(level, "FX_SaxifexNPCPersist", "fighter_stone").Set("AudioStartEvent", "Play_Petrify");
    DefineEffect(level, "FX_Taunt_Glow", "fighter_glow", false, 0xFFFF5040);
    DefineEffect(level, "FX_Wand_Glow", "fighter_glow", false, 0xFF60FFA0);
    for (const Dash& dash : Dashes)
    {
        // For example, "Flitstride_Boss_Flying" gets the effect "FX_Flitstride_Boss_Flying", which
        // plays "fighter_flies".
        const std::string effect = std::string("FX_") + dash.m_pName;
        DefineEffect(level, effect, dash.m_pEffect, dash.m_playsOnce).Set("AudioStartEvent", dash.m_pSound);
        level.Add(dash.m_pName).Set("FlitstrideEffect", effect);
    }
}
