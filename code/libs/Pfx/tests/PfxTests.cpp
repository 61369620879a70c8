/*
 * Checks the simulation of effects without a render device: when particles are born and die, how
 * they move, turn, grow and change colour, and who owns which record. A test describes layers in
 * m_data, starts one or more effects from them and moves time forward with Update or Run; then it
 * reads the records straight from the pools. State that a game would set, such as the world
 * matrix, blend or tint, is written into the effect and takes hold at the next update. The pools
 * are shared by the whole process, so a test that starts over calls KillAll first, which also
 * checks that nothing was left behind.
 */
#include "AnimMgr/AnimHandlers.h"
#include "Pfx/PfxPath.h"
#include "Pfx/tests/TestEffects.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "tests/support/DataTest.h"

#include <cmath>
#include <random>

namespace
{
// The test framework's own base class has a Run too, so the using declaration is needed for tests
// to reach the one that moves time.
class PfxTest : public DataTest, protected TestEffects
{
protected:
    using TestEffects::Run;

    void SetUp() override
    {
        DataTest::SetUp();
        AnimHandlers::Register();
        Pfx::InitPools(&m_system);
    }
    void TearDown() override
    {
        KillAll();
        Pfx::TermPools();
        DataTest::TearDown();
    }

    // The one particle of m_layer, at that age.
    const PfxParticle& Age(std::initializer_list<double> times)
    {
        m_layer.Burst(1);
        const PfxEffect* const effect = Start(m_data);
        // The first update starts the particle's life at 0, so that the times that follow are its
        // ages. It must still be alive at the last of them, since at(0) throws on an empty list.
        Update({ 0 });
        Update(times);
        return *GetParticles(effect).at(0);
    }

    // Two bones that run along x, a unit in 10 frames, at heights 1 and 2.
    static PackWriter MakeRails(int extraBoneCount = 0)
    {
        SkeletonData skeleton;
        skeleton.m_extraBoneCount = extraBoneCount;
        skeleton.Add("Root", "", {}).Add("Low", "Root", { 0, 1, 0 }).Add("High", "Root", { 0, 2, 0 });
        AnimData anim;
        for (int frame = 0; frame <= 10; ++frame)
        {
            std::vector<BoneLocal>& pose = anim.m_frames.emplace_back(skeleton.GetRestPose());
            pose[1].m_translation.x = pose[2].m_translation.x = frame / 10.0f;
        }
        PackWriter pack;
        skeleton.Write(pack, "rails");
        anim.Write(pack, "rails");
        return pack;
    }

    EffectData m_data;
    EffectData::Layer& m_layer = m_data.AddLayer("");
};
}

TEST_F(PfxTest, EmitsAtItsRateBetweenDelayAndDuration)
{
    // The layer emits from 0.5 to 1.5. A particle due exactly at an update comes with the next
    // one, so at 0.5 there is none yet. The tenth is born at 1.4 and lives until 3.4.
    m_layer.During(0.5f, 1).Rate(10).Life(2);
    const PfxEffect* const effect = Start(m_data);
    Run(0, 0.5);
    EXPECT_TRUE(GetParticles(effect).empty());
    Run(0.6, 2);
    const std::vector<PfxParticle*> particles = GetParticles(effect);
    ASSERT_EQ(particles.size(), 10u);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(particles[i]->m_birthTime, At(0.5 + 0.1 * i).m_game);

    Update({ 3.4 }); // the age of the last one is its lifetime
    EXPECT_FALSE(Pfx::IsEffectFinished(effect));
    // One microsecond later, the smallest step of the clock.
    Update({ 3.400001 });
    EXPECT_TRUE(Pfx::IsEffectFinished(effect));
}

TEST_F(PfxTest, SchedulesOfLayers)
{
    using Layer = EffectData::Layer;
    // Where a step is long, births are worked out within it: after ten seconds at rate 10 the 20
    // of the last two seconds are alive. A layer that starts full has its 10 * 3 particles at
    // once. The window from 0.1 to 0.2 falls inside a single step and leaves nothing. A duration
    // of 1e9 seconds is 1e15 microseconds, more than 32 bits can hold, and must still count as
    // running.
    const struct
    {
        const char* what;
        void (*describe)(Layer&);
        std::initializer_list<double> updates;
        std::size_t particles;
        bool finished;
    } cases[] = {
        { "a burst comes once", [](Layer& l) { l.Burst(5).Life(9); }, { 0, 0.1, 1, 2 }, 5, false },
        { "or in every cycle",
          [](Layer& l) { l.Burst(5).Loop(0.5f).Life(9); },
          { 0, 0.3, 0.7, 1, 1.4 },
          15,
          false },
        { "a limit", [](Layer& l) { l.Rate(100).Limit(7); }, { 0, 0.5 }, 7, false },
        { "no rate", [](Layer& l) { l.Rate(0); }, { 0, 1 }, 0, false },
        { "a long frame", [](Layer& l) { l.Rate(10).Life(2); }, { 0, 10 }, 20, false },
        { "full from the start",
          [](Layer& l) { l.Rate(10).Life(3).With(PFX_LAYER_STARTS_FULL); },
          { 0 },
          30,
          false },
        { "leapt over", [](Layer& l) { l.During(0.1f, 0.1f).Rate(100); }, { 0, 0.5 }, 0, true },
        { "for ever, by a number", [](Layer& l) { l.During(0, 1e9f).Rate(10); }, { 0, 1 }, 10, false },
        { "disabled", [](Layer& l) { l.Rate(10).With(PFX_LAYER_DISABLED); }, { 0, 1 }, 0, true },
        // In the records that those above have used.
        { "without keys", [](Layer& l) { l.m_keys.clear(); }, { 0, 1 }, 0, true },
    };
    for (const auto& c : cases)
    {
        EffectData data;
        c.describe(data.AddLayer(""));
        PfxEffect* const effect = Start(data);
        Update(c.updates);
        EXPECT_EQ(GetParticles(effect).size(), c.particles) << c.what;
        EXPECT_EQ(Pfx::IsEffectFinished(effect), c.finished) << c.what;
        // Gives the records back, so that later cases run in used ones.
        Pfx::KillEffect(effect);
    }
}

TEST_F(PfxTest, AnEndlessLayerKeepsToItsDurationOnlyInASpell)
{
    m_layer.Rate(10).Life(0.2f);
    const PfxEffectDefinition* const definition = Load(m_data);
    const PfxEffect* const plain = Start(definition);
    PfxEffect* const spell = Start(definition);
    // The flag is set after the start but before the first update, which is early enough. Without
    // it the layer goes on emitting past its duration.
    spell->m_flags |= PFX_EFFECT_SPELL_SORT;
    Run(0, 2);
    EXPECT_FALSE(Pfx::IsEffectFinished(plain));
    EXPECT_TRUE(Pfx::IsEffectFinished(spell));
}

TEST_F(PfxTest, EmitsUpToItsStopAndNeverStepsBack)
{
    m_layer.Rate(100).Life(5).Velocity({ 1, 0, 0 });
    const PfxEffectDefinition* const definition = Load(m_data);
    PfxEffect* const between = Start(definition);
    PfxEffect* const late = Start(definition);
    PfxEffect* const never = Start(definition);
    // A stop ahead of time cuts a step short: rate 100 up to 0.55 gives 55. A stop in the past
    // takes nothing back: the 50 born by 0.5 stay and no more come, and the oldest has flown for
    // the full two seconds.
    Pfx::StopEffect(between, At(0.55));
    Pfx::StopEffect(never, At(0));
    Update({ 0, 0.5 });
    Pfx::StopEffect(late, At(0.2));
    Update({ 1, 2 });

    EXPECT_EQ(GetParticles(between).size(), 55u);
    EXPECT_TRUE(GetParticles(never).empty());
    ASSERT_EQ(GetParticles(late).size(), 50u);
    EXPECT_TRUE(IsAt(GetParticles(late)[0]->m_position, { 2, 0, 0 }));
}

TEST_F(PfxTest, AMovingEffectLeavesAnEvenStream)
{
    m_layer.InWorld().Rate(100).At({ 0, 0, 1 });
    m_layer.Key().m_flags |= PFX_PARAM_INHERIT_VELOCITY;
    PfxEffect* const effect = Start(m_data);
    Update({ 0 });
    // Within one step the effect rises by 10 and turns a quarter. Particle i is born i tenths of
    // the way through, so it must appear at height i and turned by i * Pi / 20, not at either end
    // of the step. Ten units in 0.1 seconds also give the velocity of 100.
    MatrixRotationY(&effect->m_world, Pi / 2);
    effect->m_world.SetTranslation({ 0, 10, 0 });
    Update({ 0.1 });
    EXPECT_TRUE(IsAt(effect->m_velocity, { 0, 100, 0 }, 0.01f));
    const std::vector<PfxParticle*> particles = GetParticles(effect);
    for (int i = 1; i < 10; ++i)
        EXPECT_TRUE(IsAt(particles.at(i)->m_position,
                         { std::sin(i * Pi / 20), static_cast<float>(i), std::cos(i * Pi / 20) }))
            << i;
}

TEST_F(PfxTest, MotionIsTheSameInLongAndShortSteps)
{
    m_layer.Life(9).Velocity({ 4, 0, 0 }).Accelerate({ 0, 2, 0 }).Drag(2);
    // The exact solution at one second for speed 4, acceleration 2 and drag 2: x is 4 / 2 * (1 -
    // left), about 1.73, and y about 0.57. Without drag they would be 4 and 2 / 2, as in the last
    // check.
    const float left = std::exp(-2.0f);
    const Vec3 expected = { 2 * (1 - left), 1 - (1 - left) / 2, 0 };
    EXPECT_TRUE(IsAt(Age({ 1 }).m_position, expected));
    KillAll();
    EXPECT_TRUE(IsAt(Age({ 0.1, 0.3, 0.35, 1 }).m_position, expected));
    KillAll();
    m_layer.Drag(0.005f); // too little to count
    EXPECT_TRUE(IsAt(Age({ 0.5, 1 }).m_position, { 4, 1, 0 }));
}

TEST_F(PfxTest, GravityPullsDownHoweverTheEffectIsTurned)
{
    // Half of 9.8 over one second is a fall of 2.45, along the world's y although the effect is
    // tilted.
    m_layer.Burst(1).Life(9).Gravity(0.5f);
    PfxEffect* const effect = Start(m_data);
    MatrixRotationX(&effect->m_world, 1);
    Run(0, 1);
    Matrix44 place;
    ASSERT_TRUE(Pfx::GetParticleTransform(effect, &place));
    EXPECT_TRUE(IsAt(place.GetTranslation(), { 0, -2.45f, 0 }));
}

TEST_F(PfxTest, OrbitsAndSpinsAboutTheAxesItWasBornWith)
{
    m_layer.InWorld().As(PFX_ORIENTED_QUADS).Burst(1).Life(9).At({ 2, 0, 0 }).Orbit(Pi / 2).Turn({});
    m_layer.Key().m_orbitAngles = {};
    // The pivot at 1 leaves an arm of 1, which a quarter turn in one second swings from x to -z;
    // its end moves at Pi / 2. Both ends of the ranges are equal, so nothing is left to chance.
    m_layer.Key().m_pivotOffset = { { 1, 0, 0, 0 }, { 1, 0, 0, 0 } };
    m_layer.Key().m_spinVelocity = { { 0.5f, 0, 0, 0 }, { 0.5f, 0, 0, 0 } };
    PfxEffect* const effect = Start(m_data);
    Matrix44 birth = Pfx::GetRotation({ 0.2f, 0.3f, 1 });
    birth.SetTranslation({ 5, 6, 7 });
    effect->m_world = birth;
    Update({ 0 });
    // The effect is moved away after the birth. A world space particle has to go on in the frame
    // it was born in, which is why the results are expected through birth.
    effect->m_world = MatrixIdentity;
    Run(0.1, 1);

    const PfxParticle& particle = *GetParticles(effect).at(0);
    EXPECT_TRUE(IsAt(particle.m_position, birth.TransformPoint({ 1, 0, -1 })));
    EXPECT_TRUE(IsAt(Pfx::GetOrbitVelocity(&particle), birth.TransformDirection({ -Pi / 2, 0, 0 })));
    EXPECT_TRUE(IsAt(Pfx::GetRotation(particle.m_angles).GetRow(1),
                     (Pfx::GetRotation({ 0.5f, 0, 0 }) * birth).GetRow(1)));
}

TEST_F(PfxTest, SizesKeepTheirShapeAndSurviveZero)
{
    // One second adds { 1, 2, 0 }. Without flags the x values serve for all axes: 2 + 1. Per axis
    // each grows by its own amount. In proportion, x goes from 2 to 3 and the others are scaled by
    // the same 1.5. A least x of 0 has no such ratio, and the others become 0 instead of infinite.
    const struct
    {
        std::uint32_t flags;
        Vec4 least;
        Vec3 after;
    } cases[] = {
        { 0, { 2, 4, 6 }, { 3, 3, 3 } },
        { PFX_PARAM_SIZE_PER_AXIS, { 2, 4, 6 }, { 3, 6, 6 } },
        { PFX_PARAM_SIZE_PROPORTIONAL, { 2, 4, 8 }, { 3, 6, 12 } },
        { PFX_PARAM_SIZE_PROPORTIONAL, { 0, 4, 6 }, { 1, 0, 0 } },
    };
    for (const auto& c : cases)
    {
        m_layer.Grow({ 1, 2, 0 }).Key().m_flags = c.flags;
        m_layer.Key().m_size = { c.least, c.least };
        EXPECT_TRUE(IsAt(Age({ 0.5, 1 }).m_size, c.after)) << c.flags;
        KillAll();
    }
}

TEST_F(PfxTest, ColourFollowsKeysFadesAndTint)
{
    m_layer.Colours({ 0xFFFF0000, 0xFF21F037, 0xFF0000FF }).Fade(0.2f, 0.75f);
    // The keys lie at 0, 0.5 and 1. At 0.125 the colour is a quarter of the way to the second key,
    // so red is 255 - 222 / 4, or 0xC7, and alpha is 0.125 / 0.2 of 255, or 0x9F. At 0.875 half of
    // the fade out is left, 0x7F.
    const std::pair<double, std::uint32_t> cases[] = {
        { 0, 0x00FF0000 },     { 0.125, 0x9FC73C0D }, { 0.5, 0xFF21F037 },
        { 0.875, 0x7F083CCD }, { 1, 0x000000FF },
    };
    for (const auto& [age, colour] : cases)
    {
        EXPECT_EQ(Age({ age }).m_colour, colour) << age;
        KillAll();
    }

    m_layer.Key().m_tintWeight = 0.5f;
    PfxEffect* const effect = Start(m_data);
    // Half a black tint halves the colour channels, 0x21 to 0x10, but leaves alpha alone. A fade
    // of 0.75 leaves a quarter of alpha, 0x3F, so 1 means invisible.
    effect->m_tint = 0xFF000000;
    effect->m_fade = 0.75f;
    Update({ 0, 0.5 });
    EXPECT_EQ(GetParticles(effect).at(0)->m_colour, 0x3F10781Bu);
}

TEST_F(PfxTest, FlipbooksLoopClampOrSpanTheLife)
{
    m_layer.m_record.m_flipbookColumns = m_layer.m_record.m_flipbookRows = 4;
    m_layer.m_record.m_frameRate = { 20, 20 };
    // There are 16 frames. At 20 a second, 0.875 seconds reach 17.5, which loops to 1.5 or is held
    // at 15. Spread over the life, a quarter of it gives frame 4, and its end gives the last
    // frame, also when the life is zero.
    const struct
    {
        std::uint32_t flags;
        float life;
        double age;
        float frame;
    } cases[] = {
        { 0, 1, 0.875, 1.5f },
        { PFX_LAYER_FLIPBOOK_CLAMPS, 1, 0.875, 15 },
        { PFX_LAYER_FLIPBOOK_OVER_LIFE, 2, 0.5, 4 },
        { PFX_LAYER_FLIPBOOK_OVER_LIFE, 2, 2, 15 },
        { PFX_LAYER_FLIPBOOK_OVER_LIFE, 0, 0, 15 },
    };
    for (const auto& c : cases)
    {
        m_layer.Life(c.life).m_record.m_flags = PFX_LAYER_FLIPBOOK | c.flags;
        // The second update at the same age must not move the frame.
        EXPECT_NEAR(Age({ c.age / 2, c.age, c.age }).m_frame, c.frame, 0.001) << c.flags << " at " << c.age;
        KillAll();
    }
}

TEST_F(PfxTest, TheBlendMovesBetweenKeys)
{
    m_layer.Rate(10).Life(1).Limit(100).Colour(0xFF000000).Key().m_spinDrag = 1;
    m_layer.AddKey().Life(2).Limit(200).Colour(0xFFFFFFFF).Key().m_spinDrag = 2;
    m_layer.Key().m_flags |= PFX_PARAM_COLOUR_KEY << 1 | PFX_PARAM_COLOUR_KEY << 3;
    PfxEffect* const effect = Start(m_data);
    // Parameters blend in three ways. Lifetime and colour are interpolated: 0.25 gives 1.25
    // seconds. The count and the colour keys come from the nearer key, the second one from 0.5 on.
    // The spin drag stays with the first key until the second is reached. Beyond 1, and for NaN,
    // the last key holds. The final case goes back to 0, so nothing may stick from earlier blends.
    const struct
    {
        float blend;
        std::uint32_t lifetime, count, colour, colourKeys;
        float spinDrag;
    } cases[] = {
        { 0.25f, 1'250'000, 100, 0xFF3F3F3F, 0, 1 }, { 0.5f, 1'500'000, 200, 0xFF7F7F7F, 2, 1 },
        { 1, 2'000'000, 200, 0xFFFFFFFF, 2, 2 },     { 1.5f, 2'000'000, 200, 0xFFFFFFFF, 2, 2 },
        { NAN, 2'000'000, 200, 0xFFFFFFFF, 2, 2 },   { 0, 1'000'000, 100, 0xFF000000, 0, 1 },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.blend);
        effect->m_blend = c.blend;
        Update({ 0 });
        const PfxEmitterParams& params = *effect->m_pFirstEmitter->m_pParams;
        EXPECT_EQ(params.m_lifetime.m_min, c.lifetime);
        EXPECT_EQ(params.m_count.m_min, c.count);
        EXPECT_EQ(params.m_colour.m_min, c.colour);
        EXPECT_EQ(params.m_colourKeyCount, c.colourKeys);
        EXPECT_EQ(params.m_spinDrag, c.spinDrag);
    }
}

TEST_F(PfxTest, LightKeysOutOfRangeGiveTheFirst)
{
    auto& keys = m_data.AddLight(0xFFFFFF, 1, 1).m_keys;
    keys.resize(3, keys[0]);
    keys[1].m_intensity = 2;
    keys[2].m_intensity = 4;
    const PfxLightDefinition& light = *Load(m_data)->m_lights.m_pItems;
    // Between keys 1 and 2 the intensity is halfway from 2 to 4. Past the last key the first is
    // used, where the blend of a layer holds the last.
    for (const auto& [blend, intensity] : { std::pair(1.0f, 2), std::pair(1.5f, 3), std::pair(2.5f, 1) })
    {
        PfxLightParams params = {};
        Pfx::SampleLightKeys(light, blend, &params);
        EXPECT_EQ(params.m_intensity, intensity) << blend;
    }
}

TEST_F(PfxTest, ATrailsHeadTravelsWithItsEmitter)
{
    m_layer.InWorld().As(PFX_MOTION_CHAIN).Rate(4).Velocity({ 0, 1, 0 });
    PfxEffect* const effect = Start(m_data);
    for (int tenth = 0; tenth <= 4; ++tenth)
    {
        // The emitter moves 10 units a second and gives birth at 0 and 0.25. The first is let go
        // at 0.25, so it is left at x 2.5 and has risen for 0.15 seconds. The second is still the
        // head and keeps its place relative to the emitter; its 0.15 seconds are 0.6 of an
        // interval.
        effect->m_world.SetTranslation({ static_cast<float>(tenth), 0, 0 });
        Update({ tenth / 10.0 });
    }
    const std::vector<PfxParticle*> particles = GetParticles(effect);
    ASSERT_EQ(particles.size(), 2u);
    EXPECT_TRUE(IsAt(particles[0]->m_position, { 2.5f, 0.15f, 0 })); // let go when the next was born
    EXPECT_TRUE(IsAt(particles[1]->m_position, {}));
    EXPECT_NEAR(particles[1]->m_trailParam, 0.6f, 0.001);

    // A stop lets the head go as well, at 0.45, so it enters the world at x 4 and rises for 0.05
    // seconds.
    Pfx::StopEffect(effect, At(0.45));
    Update({ 0.5 });
    EXPECT_TRUE(IsAt(particles[1]->m_position, { 4, 0.05f, 0 }));
}

// The children of the second lie between the two, where the first could be overlooked.
TEST_F(PfxTest, ADeadParticleStaysUntilAllItsEmittersAreEmpty)
{
    m_layer.Burst(1).Life(0.25f).Velocity({ 4, 0, 0 });
    EffectData::Layer& lasting = m_layer.AddChild("").InWorld().Rate(10).Life(1);
    lasting.AddChild("").Burst(1).Life(0.5f);
    m_layer.AddChild("").Burst(1).Life(0.1f);
    const PfxEffect* const effect = Start(m_data);
    Run(0, 0.9);
    int found = 0;
    // The parent died at 0.25 but must still be counted, since its children need it. Those in
    // world space lie where it was when they were born: at 4 units a second, a birth at 0.1 gives
    // x 0.4.
    for (const PfxEmitter* emitter : Pfx::GetEmitters(effect))
        if (!emitter->m_pParentParticle)
            EXPECT_EQ(emitter->m_particleCount, 1u);
        else if (emitter->m_pLayer->Has(PFX_LAYER_WORLD_SPACE))
            for (const PfxParticle* particle : Pfx::GetParticles(emitter))
                found +=
                    IsAt(particle->m_position, { Pfx::ToSeconds(particle->m_birthTime - Origin) * 4, 0, 0 });
    EXPECT_EQ(found, 2);
    Run(1, 1.6);
    EXPECT_TRUE(Pfx::IsEffectFinished(effect));
    // The first emitter of a finished effect stays until the effect is killed; those of the
    // children are already back in the pool.
    EXPECT_EQ(Pfx::g_pools.m_emitters.GetCount(), 1);
}

TEST_F(PfxTest, PathsAreWalkedByLengthsThatAddUp)
{
    // Straight: 1 along z, 1 along x, 2 along y.
    const Vec3 points[] = { { 0, 0, 0 }, { 0, 0, 1 }, { 1, 0, 1 }, { 1, 2, 1 } };
    // Each entry is the length up to the end of its segment, and the last segment adds none. Age
    // 0.375 of a path of 4 is 1.5, halfway along the second segment.
    const float lengths[] = { 1, 2, 4, 4 };
    PfxBezierSegment segments[4] = {};
    PfxSplineKey keys[4];
    for (int i = 0; i < 4; ++i)
    {
        const Vec3 third = i < 3 ? (points[i + 1] - points[i]) * (1.0f / 3) : Vec3{};
        segments[i] = { points[i], lengths[i], points[i] + third, 0, points[i] + third * 2 };
        keys[i] = { points[i], lengths[i] };
    }
    const PfxBezierPath bezier = { 4, 12, segments };
    const PfxSplinePath spline = { keys, 4 };

    m_layer.Burst(1).Life(1).m_record.m_boneEmission = 1;
    const PfxEffectDefinition* const definition = Load(m_data);
    PfxEffect* const onBezier = Start(definition);
    PfxEffect* const onSpline = Start(definition);
    onBezier->m_pBezierPath = &bezier;
    onBezier->m_world.SetTranslation({ 10, 0, 0 });
    onSpline->m_pSplinePath = &spline;
    Update({ 0 });
    const std::pair<double, Vec3> cases[] = {
        { 0.125, { 0, 0, 0.5f } }, { 0.375, { 0.5f, 0, 1 } }, { 0.75, { 1, 1, 1 } }, { 1, { 1, 2, 1 } }
    };
    for (const auto& [age, point] : cases)
    {
        Update({ age });
        EXPECT_TRUE(IsAt(GetParticles(onSpline).at(0)->m_position, point)) << age;
        // Unlike the spline, a Bezier path has its z turned round, and the place of the effect is
        // added.
        EXPECT_TRUE(IsAt(GetParticles(onBezier).at(0)->m_position, { point.x + 10, point.y, -point.z }))
            << age;
    }
}

TEST_F(PfxTest, ParticlesRideTheBonesOfAnAnimation)
{
    // The two particles ride one bone each, so their heights add up to 1 + 2. Despite a life of 9
    // seconds they end with the animation, which has passed by 1.3.
    m_layer.Burst(2).Life(9).Follow("rails", 11).With(PFX_LAYER_DIES_WITH_ANIMATION);
    const PfxEffectDefinition* const definition = Load(m_data, MakeRails());
    PfxEffect* const effect = Start(definition);
    ASSERT_TRUE(effect->Has(PFX_EFFECT_HAS_PATH_BOUNDS));
    EXPECT_TRUE(IsAt(effect->m_pathBounds.m_centre, { 0.5f, 1.5f, 0 }, 0.01f));
    Run(0, 0.5);
    float heights = 0;
    for (const PfxParticle* particle : Pfx::g_pools.m_particles)
    {
        EXPECT_NEAR(particle->m_position.x, 0.5f, 0.06f);
        heights += particle->m_position.y;
    }
    EXPECT_NEAR(heights, 3, 0.01f);
    Run(0.6, 1.3);
    EXPECT_TRUE(Pfx::IsEffectFinished(effect));
    // The checks below count the whole pool, so the first effect has to be gone by then.
    Pfx::KillEffect(effect);

    // With only one of its two records it does without both.
    std::vector<AnimOutput*> poses;
    // Take returns null once the pool is empty. The next effect then finds no record for its
    // poses: it still emits, but its particles stay at the origin.
    while (AnimOutput* const pose = Pfx::g_pools.m_animOutputs.Take())
        poses.push_back(pose);
    Start(definition);
    Run(0, 0.5);
    EXPECT_EQ(Pfx::g_pools.m_particles.GetCount(), 2);
    for (const PfxParticle* particle : Pfx::g_pools.m_particles)
        EXPECT_TRUE(IsAt(particle->m_position, {}));
}

TEST_F(PfxTest, ALayerWithADamagedSkeletonHasNoAnimation)
{
    m_layer.Burst(1).Life(9).Follow("rails", 11);
    const PfxEffect* const effect = Start(Load(m_data, MakeRails(99))); // more extra bones than bones
    Run(0, 0.5);
    EXPECT_TRUE(IsAt(GetParticles(effect).at(0)->m_position, {}));
}

TEST_F(PfxTest, OnlyEffectsThatUseTheirBoundsAndShedNoLightAreCulled)
{
    m_layer.Burst(1).At({ 0, 0, -5 });
    const PfxEffectDefinition* const dark = Load(m_data);
    m_data.AddLight(0xFFFFFF, 1, 1);
    const PfxEffect* const plain = Start(dark);
    PfxEffect* const bounded = Start(dark);
    PfxEffect* const shining = Start(m_data);
    // These two are sorted by their bounds, which makes them open to culling, and the light
    // exempts one of them. The frustum opens along z, away from the particles at -5.
    bounded->m_sortMode = shining->m_sortMode = PFX_SORT_BOUNDS_CENTRE;
    Matrix44 projection;
    MatrixPerspective(&projection, 1, 1, 0.1f, 100);
    FrustumPlane frustum[6];
    Intersect::FrustumFromMatrix(projection, frustum);

    Pfx::UpdateEffects(At(0), frustum, true, 0);
    EXPECT_FALSE(plain->m_culled);
    EXPECT_TRUE(bounded->m_culled);
    EXPECT_FALSE(shining->m_culled);
    Matrix44 target = MatrixIdentity;
    // A target in view is enough to bring the effect back.
    target.SetTranslation({ 0, 0, 4.5f });
    Pfx::SetEffectTarget(bounded, target);
    Pfx::UpdateEffects(At(0.1), frustum, true, 0);
    EXPECT_FALSE(bounded->m_culled);
}

TEST_F(PfxTest, FullPoolsLeaveThingsOut)
{
    m_layer.InWorld().Burst(9).Tumble(1).Light(PFX_LIGHT_OF_PARTICLE, 0xFFFFFF, 1, 1).AddKey();
    m_layer.AddChild("").AddKey();
    const PfxEffectDefinition* const definition = Load(m_data);
    PfxEffect* last = nullptr;
    for (std::uint32_t i = 0; i < PfxSystem::MaxEffects; ++i)
        last = Start(definition);
    // This calls CreateEffect directly, because Start would go on to start the null it gets.
    EXPECT_EQ(Pfx::CreateEffect(definition), nullptr);
    Pfx::KillEffect(last);
    EXPECT_EQ(Start(definition), last);

    Update({ 0, 0.1 });
    // The burst asks for more than the pools hold, so the peaks stop at their sizes.
    EXPECT_EQ(m_system.m_peakParticles, 16384u);
    EXPECT_EQ(m_system.m_peakEmitters, 4096u);
    EXPECT_EQ(m_system.m_peakMatrices, 4096u);
    EXPECT_EQ(m_system.m_peakLights, 1024u);
}

// Whatever is started, stopped and killed when, each owner keeps exactly its own records.
TEST_F(PfxTest, RandomPlayKeepsTheRunsWhole)
{
    m_layer.Rate(8)
        .Life(0.1f, 0.6f)
        .During(0.05f, 0.4f)
        .Loop(0.2f)
        .Orbit(1)
        .Light(PFX_LIGHT_OF_EMITTER, 0, 1, 1);
    m_layer.AddChild("")
        .InWorld()
        .As(PFX_MOTION_CHAIN)
        .Rate(15)
        .Life(0, 0.4f)
        .AddChild("")
        .Burst(1)
        .Life(0, 0.5f);
    m_layer.AddChild("").InWorld().Burst(2).Life(0, 0.3f).Tumble(2).Light(PFX_LIGHT_OF_PARTICLE, 0, 1, 1);
    m_data.AddLayer("").Rate(20).Life(0.2f).Gravity(1);
    const PfxEffectDefinition* const definition = Load(m_data);
    // A fixed seed and plain remainders give the same run with every standard library; the
    // library's distributions would not.
    std::mt19937 random(1);
    PfxEffect* effects[6] = {};
    double time = 0;
    for (int frame = 0; frame < 3000; ++frame, time += random() % 60 / 1000.0)
    {
        PfxEffect*& effect = effects[random() % std::size(effects)];
        // An empty slot is filled with an effect that is not started yet. Otherwise one roll in
        // twelve kills, two stop at up to 0.2 seconds before or after now, three start again, and
        // the rest only let time pass.
        const int action = random() % 12;
        if (!effect)
            effect = Pfx::CreateEffect(definition);
        else if (action == 0)
            Pfx::KillEffect(std::exchange(effect, nullptr));
        else if (action < 3)
            Pfx::StopEffect(effect, At(time + random() % 400 / 1000.0 - 0.2));
        else if (action < 6)
            Pfx::StartEffect(effect, At(time));
        Update({ time });

        // Records reached from the effects must be exactly as many as the pools have given out:
        // fewer would mean a leak, more that two owners share one. The length test also fails for
        // a NaN position, which then shows up as a wrong count.
        int emitters = 0;
        int particles = 0;
        for (const PfxEffect* live : Pfx::g_pools.m_effects)
            for (const PfxEmitter* emitter : Pfx::GetEmitters(live))
            {
                ++emitters;
                const PfxParticle* const parent = emitter->m_pParentParticle;
                ASSERT_TRUE(!parent || (parent->m_pFirstChildEmitter &&
                                        parent->m_pEmitter->m_pLayer == emitter->m_pLayer->m_pParent));
                for (const PfxParticle* particle : Pfx::GetParticles(emitter))
                    particles += particle->m_position.Length() < 10;
            }
        ASSERT_EQ(emitters, Pfx::g_pools.m_emitters.GetCount());
        ASSERT_EQ(particles, Pfx::g_pools.m_particles.GetCount());
    }
}
