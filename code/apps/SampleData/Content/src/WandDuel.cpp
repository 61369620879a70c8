/*
 * Builds a duel of two wands: what the level needs for it, and the script command that starts it.
 * AddWandDuel writes the effects for the beams, the ball, the missile and the burst, and places a
 * locator, a camera and the camera's curve by the positions of the two duellists. OrderWandDuel
 * then lists the rules, level by level and round by round. The two share no state.
 */
#include "SampleData/Content/WandDuel.h"

#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"
#include "SampleData/Formats/PathData.h"

namespace
{
constexpr float DiscRadius = 1.2f;
constexpr float BeamHeight = 1.5f;

// clang-format off
// Along the curve that the duel gives it: two bands that run from the wand to the ball, and sparks.
EffectData MakeBeam()
{
    EffectData beam;
    // The three layers of the beam need the same two settings, so they get them here and go on
    // with the chain.
    const auto follow = [](EffectData::Layer& layer) -> EffectData::Layer&
    {
        layer.InWorld().m_record.m_boneEmission = 1;
        return layer;
    };
    // The thin band keeps its own colour as a bright core; the wide, dim one below takes the tint
    // that tells the two wands apart. At 90 a second and a life of 0.4 each band has about 36
    // particles at a time.
    follow(beam.AddLayer("fx_band")).As(PFX_MOTION_CHAIN).Rate(90).Life(0.4f).Size({ 0.07f, 0, 0 }).Fade(0.08f, 1);
    follow(beam.AddLayer("fx_band")).As(PFX_MOTION_CHAIN).Rate(90).Life(0.4f).Size({ 0.36f, 0, 0 }).Tinted().Bright(0.4f).Fade(0.08f, 1);
    follow(beam.AddLayer("fx_spark")).Rate(50).Life(0.6f).Size(0.04f, 0.1f).Tinted().Fade(0, 0.8f).Bright(1);
    return beam;
}

// With its first key it is in the middle of the disc, with the second at the edge.
EffectData MakeBall(float size)
{
    // The size scales the sizes and the scatter, but no rate or life. What follows AddKey belongs
    // to the second key: the core shrinks from 0.45 to 0.3 at size 1, and from 0.675 to 0.45 at
    // 1.5.
    EffectData ball;
    ball.AddLayer("fx_glow").Rate(40).Life(0.08f).Size(0.45f * size).Bright(2).AddKey().Size(0.3f * size);
    ball.AddLayer("fx_glow").Rate(40).Life(0.1f).Size(1.5f * size, 1.8f * size).Tinted().AddKey().Size(0.9f * size, 1.1f * size);
    ball.AddLayer("fx_spark").InWorld().Rate(90).Life(0.3f, 0.6f).Size(0.03f, 0.07f).Scatter(2.2f * size).Drag(2).Tinted().Fade(0, 0.4f).Bright(2);
    ball.AddLayer("fx_ring").Rate(5).Life(0.4f).Size(0.4f * size).Grow(3 * size).Tinted().Fade(0.1f, 0.3f);
    // The light is white and takes its colour fully from the tint, so the two stages need no light
    // of their own.
    ball.AddLight(0xFFFFFF, 1, 5).m_keys[0].m_tintWeight = 1;
    return ball;
}

EffectData MakeBurst()
{
    // Its colours are fixed, as it is placed without a tint. Every layer is a single burst, which
    // suits an effect that plays once.
    EffectData burst;
    AddSparks(burst).Burst(40).Life(0.3f, 0.6f).Velocity({}, { 4, 4, 4 }).Drag(2);
    burst.AddLayer("fx_glow").Burst(1).Life(0.3f).Size(1.4f).Colour(0xFFFFA070).Fade(0, 0)
        .Light(PFX_LIGHT_OF_PARTICLE, 0xFFA070, 2, 3);
    burst.AddLayer("fx_ring").Burst(1).Life(0.35f).Size(0.3f).Grow(5).Colour(0xFFFF9060).Fade(0, 0);
    return burst;
}
// clang-format on

void PlaceEffects(PackWriter& pack, LevelData& level, const Vec3& middle)
{
    AddEffects(pack);
    MakeBeam().Write(pack, "duel_beam");
    MakeBall(1).Write(pack, "duel_ball");
    MakeBall(1.5f).Write(pack, "duel_ball_large");
    MakeBurst().Write(pack, "duel_burst");
    // Both beams use one effect in two tints, while the stages of the ball differ in size as well.
    const std::tuple<const char*, const char*, std::uint32_t> placed[] = {
        { "VFX_WandA", "duel_beam", 0xFF5090FF },
        { "VFX_WandB", "duel_beam", 0xFF40FF70 },
        { "VFX_CentralCore_Stage1", "duel_ball", 0x6400FF00 },
        { "VFX_CentralCore_Stage2", "duel_ball_large", 0x64FF0000 }
    };
    for (const auto& [name, effect, tint] : placed)
        DefineEffect(level, name, effect, false, tint).Set("Creation", "Immediate").Set("Position", middle);
    // Unlike those in the list, these two are given no position and are not set to be created at
    // once.
    DefineEffect(level, "VFX_Missile", "bolt", false, 0xFFFF5030);
    DefineEffect(level, "VFX_MissileExplosion", "duel_burst", true);
}
}

void AddWandDuel(PackWriter& pack, LevelData& level, const Vec3& hero, const Vec3& boss)
{
    // Halfway between the two and 1.5 above the ground. The effects and the locator share this
    // point, so they cannot drift apart.
    const Vec3 middle = Lerp(hero, boss, 0.5f) + WorldUp * BeamHeight;
    // The two must not stand at the same place, since the camera's curve takes its directions from
    // this. On level ground the vector to the right has length 1 too.
    const Vec3 ahead = (boss - hero).Normalized();
    const Vec3 right = WorldUp.Cross(ahead);
    PlaceEffects(pack, level, middle);
    level.Add("BeamMidPointLocator")
        .Set("EntityType", "Locator")
        .Set("Creation", "Immediate")
        .Set("Position", middle);
    AddDuelCamera(level, "DuelCamera");
    // Both points lie behind the hero and to his right; the second is farther back, 3.5 instead of
    // 2, and higher, 2.4 instead of 2.
    DescribeBezier(
        level.Add("DuelCameraSpline").Set("EntityType", "CubicBezier").Set("Creation", "Immediate"),
        { hero + right * 0.9f + WorldUp * 2 - ahead * 2,
          hero + right * 1.2f + WorldUp * 2.4f - ahead * 3.5f },
        ahead * -0.4f);
}

// The same keys come again for each level and round, so only their order tells where a value
// belongs. The two values of a level stand before its rounds, and the boss comes after all of
// them.
void OrderWandDuel(ScriptData& script, const std::string& boss, const WandDuelPlan& plan)
{
    script.Line("SetBossMode", "MalgrithVsAldrenPt5")
        .With("BallTravelDistance", 2.0f)
        .With("BallMaxRadius", DiscRadius)
        .With("WinRadiusTime", plan.m_winSeconds)
        .With("NearFOV", 60.0f)
        .With("FarFOV", 75.0f);
    for (int level = 0; level < 3; ++level)
    {
        script.With("RoundsToWin", plan.m_rounds).With("WinningRadius", plan.m_winningRadius);
        for (int round = 0; round < plan.m_rounds; ++round)
        {
            // Each level and each round he pushes harder.
            const float strength = 1 + 0.2f * level + 0.15f * round;
            // The hero's values stay the same. In the second round of the last level the strength
            // is 1 + 0.4 + 0.15 = 1.55, so the boss moves at 1.24 against 1.6. At a strength of 2,
            // in the fifth round of that level, he would be as fast.
            script.With("MaxAldrenSpeed", 1.6f)
                .With("AldrenAcceleration", 4.0f)
                .With("MaxAldrenSpeedInner", 1.2f)
                .With("AldrenAccelerationInner", 3.0f)
                .With("MaxMalgSpeed", 0.8f * strength)
                .With("MalgAcceleration", 1.2f * strength)
                .With("MaxMalgSpeedInner", 0.5f * strength)
                .With("MalyAccelerationInner", 0.8f * strength)
                .With("MissilesToUse", plan.m_missiles)
                .With("DamagerPerMissile", 15)
                .With("TimeToGainOnDestroyMissile", 1.0f)
                .With("TimeLostPerMissileHit", 1.0f)
                .With("TimeBetweenMissileUse", 6.0f)
                .With("WinTimeline", plan.m_winMovie)
                .With("LoseTimeline", plan.m_loseMovie);
        }
    }
    script.With("Boss", boss);
}
