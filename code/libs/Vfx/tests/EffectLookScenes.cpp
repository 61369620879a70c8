/*
 * Draws particle effects in a small yard and judges them by comparing pictures. A test writes its
 * effects into the yard's pack, defines or places them in the level, enters the yard, lets it
 * settle, and takes a picture without the effect as its baseline. It then spawns the effect, runs
 * some time and measures how much the picture changed, at one place or as a whole. Definitions
 * must be written before the yard is entered, and settings that a test switches are put back,
 * since they are shared.
 */
#include "SampleData/Content/Spells.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "Vfx/tests/EffectSceneTest.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "tests/scene/Machine.h"

#include <cmath>

namespace
{
// Counts on PFX_MESHES_ALT being the last kind; one added after it would go untested.
constexpr int KindCount = PFX_MESHES_ALT + 1;

class EffectLookScene : public EffectSceneTest
{
protected:
    // Two shelves with six places to a row, 1.3 apart and centred on x = 0. Kind 0 stands at x =
    // -3.25 on the upper shelf, kind 7 at -1.95 on the lower.
    static Vec3 GetShelfPlace(int type) { return { (type % 6 - 2.5f) * 1.3f, type < 6 ? 2.3f : 0.8f, 0 }; }

    // Some particles of one kind, in a fixed place.
    static EffectData MakeExhibit(PfxRenderType type)
    {
        EffectData effect;
        EffectData::Layer& layer =
            effect.AddLayer("bricks", type >= PFX_TUBES ? ParticleLook::Lit : ParticleLook::Plain);
        // A single burst with a very long life keeps the particles there, so the picture does not
        // depend on when it is taken.
        layer.As(type).Size({ 0.5f, 0.8f, 0.5f }).Life(1000).Burst(1).Soft(0);
        layer.m_record.m_flags &= ~PFX_LAYER_ROUNDED_NORMALS;
        if (type == PFX_ORIENTED_QUADS || type == PFX_CONES)
            layer.Turn({ 0, 0.6f, 0.4f });
        // This kind needs a motion to align itself with. At 0.01 a second it moves by about 0.015
        // in the 1.5 seconds of the test, too little to leave its place.
        if (type == PFX_MOTION_QUADS)
            layer.Velocity({ 0.01f, 0.01f, 0 });
        if (type == PFX_AXIS_QUADS || type == PFX_AXIS_CHAIN)
            layer.Turn({ -0.3f, 1, 0 });
        if (type == PFX_SPHERES)
            layer.Size({ 1, 0.8f, 1 });
        // The kind is set again after Mesh, so that the one asked for holds whichever Mesh would
        // choose.
        if (layer.m_record.IsMesh())
            layer.Mesh("fx_chip").As(type).Turn({ 0.5f, 0.6f, 0 });
        if (layer.m_record.IsChain())
        {
            // A chain needs points of different ages, which one burst cannot give. A rate of 10
            // with a life of 1 keeps about ten of them alive, and velocity and acceleration bend
            // their path into a curve that stays near its place.
            layer.Key().m_flags &= ~PFX_PARAM_BURST;
            layer.Limit(0).With(PFX_LAYER_ENDLESS).Rate(10).Life(1).Size({ 0.4f, 0, 0 });
            layer.Pivot({ 0.5f, 0, 1 })
                .At({ 0, -0.5f, 0 })
                .Velocity({ -0.5f, 1, 0 })
                .Accelerate({ 1.4f, 0, 0 });
        }
        return effect;
    }

    // The share of the picture that flares change.
    static float GetGlare(const char* name)
    {
        RenderSettings& settings = RenderMgr::GetSettings();
        settings.m_bloom.m_enabled = true; // they are then drawn into the back buffer
        // Their queries are answered only in frames that are drawn, and they fade only while time passes.
        Machine::SetDrawing(true);
        Step(10);
        const ScreenPicture with = TakePicture(name);
        // No time passes between the two pictures, so the flares are all that differs.
        settings.m_lensFlares = false;
        const ScreenPicture without = TakePicture("flare off");
        // Restores the values that the next call and the other scenes expect: flares on, bloom
        // off.
        settings.m_lensFlares = true;
        settings.m_bloom.m_enabled = false;
        return with.GetDifference(without);
    }
};
}

TEST_F(EffectLookScene, EveryKindOfParticleIsDrawnWhereItIs)
{
    for (int type = 0; type < KindCount; ++type)
    {
        const std::string name = "kind" + std::to_string(type);
        MakeExhibit(static_cast<PfxRenderType>(type)).Write(m_yard.m_pack, name);
        DefineEffect(m_yard.m_level, name, name);
    }
    EnterYard();
    Settle();
    const ScreenPicture empty = TakePicture("effects none");
    for (int type = 0; type < KindCount; ++type)
        Spawn(("kind" + std::to_string(type)).c_str(), GetShelfPlace(type));
    // Longer than the one second that a chain's points live, so the chains have reached their full
    // length.
    Run(1.5f);
    const ScreenPicture full = TakePicture("effects of every kind");
    for (int type = 0; type < KindCount; ++type)
    {
        // The second point lies half a column to the right and half a shelf up, 1.3 / 2 and 1.5 /
        // 2, in the gap between neighbours. A change there would mean that a kind is drawn too
        // large or in the wrong place.
        EXPECT_GT(GetChangeAt(empty, full, GetShelfPlace(type)), 15) << type;
        EXPECT_LT(GetChangeAt(empty, full, GetShelfPlace(type) + Vec3{ 0.65f, 0.75f, 0 }), 5) << type;
    }
}

TEST_F(EffectLookScene, TheSampleEffectsLookTheSameOnOneThread)
{
    m_yard.Wall({ 0, 0, 3 }, { 14, 4, 0.5f });
    AddTorch(m_yard.m_pack, m_yard.m_level, "Torch", { -3.4f, 0, 2.2f });
    PlaceEffect(m_yard.m_level, "Shield", "shield", { -1.6f, 1, 0.5f }, 0xFF60B0FF);
    DefineEffect(m_yard.m_level, "Bolt", "bolt", false, 0xFFFF4060);
    DefineEffect(m_yard.m_level, "Blast", "blast", true);
    DefineEffect(m_yard.m_level, "Sparks", "sparks", true);
    DefineEffect(m_yard.m_level, "Dust", "dust", true);
    EnterYard();
    Settle();
    GameEffect* const bolt = Spawn("Bolt", { -3, 3, 0 });
    for (int frame = 0; frame < 25; ++frame)
    {
        // The three bursts start late, so that they are 13 steps old in the picture and still
        // visible, while the bolt has 25 steps of trail behind it.
        if (frame == 12)
        {
            Spawn("Blast", { 2.6f, 0.6f, 1 });
            Spawn("Sparks", { 0, 0.6f, -2 });
            Spawn("Dust", { -1.5f, 0, -2 });
        }
        bolt->SetPosition({ -3 + frame * 0.15f, 2.6f + 0.3f * std::sin(frame * 0.2f), 0 });
        Step();
    }
    const ScreenPicture threaded = TakePicture("sample effects");

    // The scene is not stepped in between, so both pictures show the same moment, once with the
    // threads and once with all the work done in turn.
    RenderMgr::StopRenderThread();
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_VFXEFFECT))
        VfxMgr::SetEffectUpdateMode(static_cast<VfxEffectHandle*>(entry.m_pData), VFX_UPDATE_SYNC);
    EXPECT_LT(TakePicture("sample effects on one thread").GetDifference(threaded), 0.001f);
    RenderMgr::StartRenderThread();

    // Guards the comparison above against passing on an empty scene: without this pass a good part
    // of the picture has to change.
    RenderMgr::GetSettings().m_warpPass = false;
    EXPECT_GT(TakePicture("sample effects off").GetDifference(threaded, 20), 0.05f);
    RenderMgr::GetSettings().m_warpPass = true;
}

TEST_F(EffectLookScene, ADecalLiesOnItsSurfaceAndEndsWithIt)
{
    m_yard.Wall({ 0, 0, 0 }, { 2, 1, 2 });
    DefineEffect(m_yard.m_level, "Mark", "scorch", true);
    EnterYard({ 0, 3.5f, -3 }, { 0, 1, 0 });
    Settle();
    const ScreenPicture clean = TakePicture("decal none");
    // The block's top ends at x = 1, so a mark at 0.85 reaches beyond the edge. It has to show at
    // 0.7 and must not hang in the air at 1.15.
    Spawn("Mark", { 0.85f, 1, 0 });
    Run(2);
    const ScreenPicture marked = TakePicture("decal");
    EXPECT_GT(GetChangeAt(clean, marked, { 0.7f, 1, 0 }), 40);
    EXPECT_LT(GetChangeAt(clean, marked, { 1.15f, 1, 0 }), 5); // in the air beside the block
}

TEST_F(EffectLookScene, AWallHidesAFlare)
{
    constexpr Vec3 Source = { 2, 2.5f, 6 };
    m_yard.Wall({ 3, 0, 2 }, { 3, 4, 0.5f });
    PlaceEffect(m_yard.m_level, "Sun", "flare", Source);
    EnterYard();
    Settle();
    // From here the line to the flare crosses z = 2 at about x = 0.33, left of the wall, which
    // begins at 1.5. From x = 3 it crosses at about 2.33 and at a height of 2.33, behind a wall 4
    // high.
    Look({ -3, 2, -6 }, { 0, 1, 0 });
    EXPECT_GT(GetGlare("flare"), 0.003f);
    Look({ 3, 2, -6 }, { 0, 1, 0 });
    // Exactly 0, not merely little: a hidden flare must leave no trace.
    EXPECT_EQ(GetGlare("flare hidden"), 0);
}

TEST_F(EffectLookScene, ABoltThatBurstsBesideTheCameraDoesNotFillThePicture)
{
    AddSpells(m_yard.m_pack, m_yard.m_level);
    DefineEffect(m_yard.m_level, "Splash", "spell_splash", true, 0xFF50FF40);
    constexpr Vec3 Eyes = { 0, 1.5f, -6 };
    EnterYard(Eyes, Eyes + Vec3{ 0, 0, 1 });
    Settle();
    const ScreenPicture before = TakePicture("burst none");
    // The near burst may be invisible but must not cover a tenth of the picture. The far one must
    // also be seen, or the test would pass with nothing drawn.
    for (const auto& [distance, isSeen] : { std::pair(0.5f, false), { 4.0f, true } })
    {
        Spawn("Splash", Eyes + Vec3{ 0, 0, distance });
        Step(3);
        const float changed = TakePicture("burst at " + std::to_string(distance)).GetDifference(before, 40);
        EXPECT_LT(changed, 0.1f) << distance;
        EXPECT_TRUE(!isSeen || changed > 0.002f);
        // Lets the burst die away, as the next one is compared with the same picture from before.
        Run(2);
    }
}

TEST_F(EffectLookScene, AFrameHasAHundredFlareSprites)
{
    // The first sprites show nothing but still use up the frame's hundred. After 99 of them one
    // visible sprite fits in; after 100 none does, though 20 follow.
    for (const int unseen : { 99, 100 })
    {
        EffectData effect;
        EffectData::Flare& flare = effect.AddFlare("fx_glow");
        for (int i = 0; i < unseen + 20; ++i)
            flare.Add(1, i < unseen ? 0 : 0.5f, 0xFFFFFFFF);
        const std::string name = "after" + std::to_string(unseen);
        effect.Write(m_yard.m_pack, name);
        DefineEffect(m_yard.m_level, name, name);
    }
    EnterYard();
    Settle();
    GameEffect* const fitting = Spawn("after99", { 0, 2, 0 });
    EXPECT_GT(GetGlare("flare with the last sprite"), 0.02f);
    // The hundred are shared by the whole frame, so the first effect has to go before the second
    // is tried.
    fitting->Term();
    Spawn("after100", { 0, 2, 0 });
    EXPECT_EQ(GetGlare("flare without a sprite"), 0);
}

TEST_F(EffectLookScene, AnEffectOfAScreenLiesBeforeOrBehindItAndShowsOnlyWithIt)
{
    // Two places lie on the panel, one for an effect in front of it and one for an effect behind
    // it. The third is also behind it but beyond its edge, where the panel hides nothing.
    constexpr Vec3 Before = { -1, 1, 0 };
    constexpr Vec3 Behind = { 1, 1, 0 };
    constexpr Vec3 BehindTheEdge = { 3, 1, 0 };
    FrontEndPackage package;
    ScreenWriter(package, "Panel").Sprite({}, { 3.5f, 3 }).Colour(ScreenColour(0x0000FF));
    package.Write(m_yard.m_pack, "panel");
    EffectData dot;
    dot.AddLayer("fx_spark", ParticleLook::Plain).Burst(1).Life(1000).Size(0.5f).Colour(0xFF00FF00);
    dot.Write(m_yard.m_pack, "dot");
    // The x coordinate makes the names unique.
    for (const Vec3& place : { Before, Behind, BehindTheEdge })
        PlaceEffect(m_yard.m_level, "At" + std::to_string(place.x), "dot", place)
            .Set("FrontendEffect", true)
            .Set("OnScreen", "Panel")
            .Set("BehindScreen", place != Before);
    EnterYard();
    Settle();
    // Counts clearly green pixels only. The panel is blue, so it cannot be taken for a dot.
    const auto getGreen = [](const char* name) {
        return TakePicture(name).GetShare([](int red, int green, int blue)
                                          { return green > red + blue + 100; });
    };
    EXPECT_EQ(getGreen("screen effects unseen"), 0);

    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen("Panel"), 0);
    Step(3);
    const ScreenPicture with = TakePicture("screen effects");
    // Fading takes away the effects and leaves the panel, so the two pictures differ just where an
    // effect was visible. Behind the panel that must be next to nothing.
    Pfx::SetFadeAmount(1);
    const ScreenPicture without = TakePicture("screen effects faded out");
    Pfx::SetFadeAmount(0);
    EXPECT_GT(GetChangeAt(with, without, Before), 100);
    EXPECT_LT(GetChangeAt(with, without, Behind), 5);
    EXPECT_GT(GetChangeAt(with, without, BehindTheEdge), 100);
}

TEST_F(EffectLookScene, ParticlesRunAlongASplineOfTheFrontEnd)
{
    FrontEndPackage package;
    package.AddSpline(
        "Arches",
        { { -3, 1, 0 }, { -3, 3, 0 }, { 0, 3, 0 }, { 0, 1, 0 }, { 0, 3, -1 }, { 3, 3, -1 }, { 3, 1, -2 } });
    package.Write(m_yard.m_pack, "splines");
    EffectData beads;
    EffectData::Layer& layer =
        beads.AddLayer("fx_spark").With(PFX_LAYER_ENDLESS).Rate(100).Life(1).Size(0.3f);
    layer.m_record.m_boneEmission = true;
    beads.Write(m_yard.m_pack, "beads");
    DefineEffect(m_yard.m_level, "Beads", "beads").Set("FollowPath", true).Set("BezierPath", "Arches");
    EnterYard();
    Settle();
    const ScreenPicture empty = TakePicture("spline none");
    Spawn("Beads", {});
    // Longer than the beads' life of 1, so they are spread over the whole path.
    Run(1.5f);
    const ScreenPicture full = TakePicture("spline");
    // The middles of its two arches; the front end's z runs the other way.
    EXPECT_GT(GetChangeAt(empty, full, { -1.5f, 2.5f, 0 }), 40);
    EXPECT_GT(GetChangeAt(empty, full, { 1.5f, 2.5f, 1 }), 40);
    // Under the arch, near the straight line between its ends: beads here would mean that the
    // curve is ignored.
    EXPECT_LT(GetChangeAt(empty, full, { -1.5f, 1.2f, 0 }), 5);

    RenderMgr::GetSettings().m_showEffectBounds = true;
    EXPECT_GT(TakePicture("spline with its bounds").GetDifference(full), 0);
    RenderMgr::GetSettings().m_showEffectBounds = false;
}

TEST_F(EffectLookScene, WaterMirrorsEffects)
{
    constexpr float Level = 0.6f;
    AddBasin(m_yard.m_pack, m_yard.m_level, "Pool", { 8, Level, 8 }, { 0, 0, -1 });
    EffectData beacon;
    beacon.AddLayer("fx_spark").Burst(1).Life(1000).Size(0.8f).Colour(0xFFFF0000).Bright(3);
    beacon.Write(m_yard.m_pack, "beacon");
    DefineEffect(m_yard.m_level, "Beacon", "beacon");
    EnterYard({ 0, 1.3f, -6 }, { 0, 0.8f, 0 });
    Settle();
    // The beacon hangs 0.8 above the water, so its mirror image appears 0.8 below the surface,
    // seen against the pool.
    Spawn("Beacon", { 1, Level + 0.8f, 2 });
    Run(0.2f);
    // Only against the dark water is it a deep red.
    const auto isDeepRed = [](int red, int green, int blue) {
        // The floor of 40 keeps dark pixels out: red has to exceed 80 even where green and blue
        // are near 0.
        return red > 2 * std::max({ green, blue, 40 });
    };
    EXPECT_GT(TakePicture("effect over water").GetShare(isDeepRed), 0.0002f);
    // With the beacon gone no deep red may remain, which shows that the pixels counted before came
    // from it.
    Find<GameEffect>("Beacon")->Term();
    EXPECT_EQ(TakePicture("water alone").GetShare(isDeepRed), 0);
}
