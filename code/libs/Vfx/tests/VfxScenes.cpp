/*
 * Runs effects in a small yard built for each test and checks what comes out: particle counts,
 * light records, pictures, memory use and impact handles. Sample data goes into the yard's pack
 * and level before EnterYard, which loads them. Commands given to VfxMgr for a handle wait in a
 * queue, so their outcome shows only after frames have run. The particle system works on a thread
 * of its own, so particles and lights are read after WaitForThread, which CountParticles and
 * GetLights call first.
 */
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "Vfx/CollisionImpactMgr.h"
#include "Vfx/tests/EffectSceneTest.h"

#include <cmath>

namespace
{
class VfxScene : public EffectSceneTest
{
protected:
    // The result of SetEffectDefinition is not looked at, so an unknown name still gives a handle,
    // but one that gets no effect.
    static VfxEffectHandle* Create(const char* definition)
    {
        VfxEffectHandle* const handle = VfxMgr::CreateEffect();
        VfxMgr::InitEffect(handle);
        VfxMgr::SetEffectDefinition(handle, definition);
        return handle;
    }
    // Both clocks are handed over because a handle can be switched between them with
    // SetEffectUnscaledClock: slow motion slows the first and not the second.
    static void Start(VfxEffectHandle* handle)
    {
        VfxMgr::StartEffect(handle, g_gameClock.m_scaledTotalMicroseconds,
                            g_realTimeClock.m_totalMicroseconds);
    }

    // Light must be the record type that belongs to the resource type, since the entry's data is
    // an untyped pointer and the cast checks nothing. The result holds copies, which keep their
    // values when later frames change or remove the lights. Lights whose owner has no "Vfx" in its
    // name are left out.
    template<class Light>
    static std::vector<Light> GetLights(GDBResType type)
    {
        WaitForThread();
        std::vector<Light> lights;
        for (const GDBEntry& entry : GameDB::GetEntries(type))
            if (strstr(GameDB::GetName(entry.m_pOwner), "Vfx"))
                lights.push_back(*static_cast<Light*>(entry.m_pData));
        return lights;
    }

    // An arm whose hand, at height 1, sweeps 3 along x in the second that its layer "Arms" casts.
    void AddCaster()
    {
        PackWriter& pack = m_yard.m_pack;
        SkeletonData skeleton;
        skeleton.Add("Root", "", {}).Add("Hand", "Root", { 0, 1, 0 });
        skeleton.Write(pack, "caster");
        // Two equal rest poses make a loop that stands still, so the hand moves only in
        // "caster/cast".
        AnimData anim = { .m_frames = { skeleton.GetRestPose(), skeleton.GetRestPose() }, .m_cyclic = true };
        anim.Write(pack, "caster/idle");
        anim = {};
        // 31 poses bound 30 intervals: pose 0 has the hand at x = 0, pose 15 at 1.5 and pose 30 at
        // 3. Index 1 is "Hand", the second bone added; SetBone(1) below relies on the same order.
        for (int frame = 0; frame <= 30; ++frame)
            anim.m_frames.emplace_back(skeleton.GetRestPose())[1].m_translation.x = frame / 10.0f;
        anim.Write(pack, "caster/cast");

        AnimInfoData info("caster/info", "caster");
        MoveTreeData arms(info);
        arms.Loop("Idle", "caster/idle");
        arms.Once("Cast", "caster/cast").Marker("Release", 0.4f);
        arms.Write(pack, "caster/arms");
        AnimLayersWriter layers(info);
        layers.AddTree("Arms", "caster/arms", skeleton.GetMask("Root"));
        layers.Write(pack, "caster/layers");
        info.Write(pack);

        MeshSetData mesh;
        const int skin = mesh.AddMaterial(MakeMaterial("skin"));
        mesh.AddMesh().AddBox({ 0, 1, 0 }, { 0.15f, 0.15f, 0.15f }, skin).SetBone(1);
        mesh.Write(pack, "caster");
    }
};
}

TEST_F(VfxScene, CommandsActInTheirOrderAtTheNextFrame)
{
    EnterYard();
    VfxEffectHandle* const handle = Create("no such effect");
    // This start comes before a valid definition in the queue, and a later definition does not
    // make up for it. That is why the count is still 0 after the first run, although the effect
    // exists by then.
    Start(handle);
    ASSERT_TRUE(VfxMgr::SetEffectDefinition(handle, "shield"));
    VfxMgr::SetEffectPosition(handle, { 1, 0, 0 });
    VfxMgr::SetEffectPosition(handle, { 2, 0, 0 });
    VfxMgr::SetEffectFadeMode(handle, PFX_FADE_PATH_CENTRE);
    VfxMgr::SetEffectUpdateMode(handle, 12);
    EXPECT_EQ(handle->m_pEffect, nullptr);
    Run(0.2f);
    EXPECT_EQ(CountParticles(handle), 0); // it was started before there was one
    EXPECT_EQ(handle->m_pEffect->m_world.GetTranslation().x, 2);
    EXPECT_EQ(handle->m_pEffect->m_fadeMode, PFX_FADE_LOCATION);
    EXPECT_TRUE(handle->m_pEffect->Has(PFX_EFFECT_THREAD_UPDATE));

    Start(handle);
    // An unknown name is refused at once and leaves the handle with its shield, so the start
    // queued just before still brings particles.
    EXPECT_FALSE(VfxMgr::SetEffectDefinition(handle, "no such effect"));
    Run(0.2f);
    EXPECT_GT(CountParticles(handle), 0);
    VfxMgr::SetEffectDefinition(handle, "torch");
    VfxMgr::SetEffectTint(handle, 0);
    VfxMgr::DestroyEffect(handle); // and the location is left before its turn comes
}

TEST_F(VfxScene, AnEffectThatEndsWithTheMainMenuIsNoLeak)
{
    // No frame runs between these calls and the restart, so the handle's commands are still
    // waiting when Restart begins.
    VfxMgr::DestroyEffect(Create(""));
    Restart();
}

TEST_F(VfxScene, ACastsMarkerLightsSparksThatFollowTheHand)
{
    AddCaster();
    EffectData sparks;
    // At 100 sparks a second that live for half a second, about 50 are alive once births and
    // deaths balance.
    sparks.AddLayer("fx_spark").InWorld().Rate(100).Life(0.5f).Size(0.1f).Colour(0xFFFF8020).Scatter(0.1f);
    sparks.Write(m_yard.m_pack, "hand");
    EnterYard();
    Settle();
    AnimObj* const caster = AnimMgr::CreateAnimObj("Caster");
    caster->BindAnimLayers("caster/layers", nullptr);
    RenderMgrModel* const model = RenderMgr::CreateModel("Caster");
    model->m_pAnimObj = caster;
    model->SetMesh("caster");
    Matrix44 place = MatrixIdentity;
    place.SetTranslation({ -2, 0, 0 });
    model->SetTransform(place);
    const std::int32_t hand = caster->GetBoneIndex("Hand");
    VfxEffectHandle* const handle = Create("hand");
    // The handle keeps the address of this local, not its value, so the variable has to live for
    // as long as the handle follows the bone. The same holds for the pair given to the callback as
    // its data.
    handle->m_pAttachBone = &hand;
    handle->m_attachOffset.SetTranslation({ 0, 0.2f, 0 });
    std::pair cast(handle, model);
    caster->m_pCommonInfo->AddEventCallback(
        "Release",
        [](void* data, const char*, const char*)
        {
            // The test never calls Start: the sparks begin when the handle gets a model to be
            // attached to. The lambda captures nothing, as a plain callback needs; decltype may
            // still name the outer variable, because it does not evaluate it.
            const auto [handle, model] = *static_cast<decltype(cast)*>(data);
            handle->m_pAttachModel = model;
        },
        &cast);

    Step(2);
    caster->ForceState(0, "Cast");
    // 0.36 seconds end just before the marker at 0.4. The next 0.44 bring the cast to 0.8 seconds,
    // so sparks have been born for about 0.4 seconds, some 40 of them; the limit of 25 leaves room
    // for frame steps.
    Run(0.36f);
    EXPECT_EQ(CountParticles(handle), 0);
    Run(0.44f);
    EXPECT_GT(CountParticles(handle), 25);
    TakePicture("sparks at the hand");
    WaitForThread();
    // The newest spark is the first in the list. After 0.8 seconds the hand is at x = -2 + 2.4 =
    // 0.4, and the attach offset lifts the sparks from height 1 to 1.2. The tolerance covers the
    // scatter and the way the hand moves in a frame.
    const Vec3 newest = handle->m_pEffect->m_pFirstEmitter->m_pFirstParticle->m_position;
    EXPECT_LT(Distance(newest, { -2 + 3 * 0.8f, 1.2f, 0 }), 0.25f) << newest.x;

    // It plays for as long as the hand is shown; slow motion slows the sparks, unless they are told
    // otherwise.
    SetTimeScale(true, 0.25f, 0);
    // At a time scale of 0.25 a life of 0.5 lasts 2 real seconds, but still 0.5 on the unscaled
    // clock. With the model hidden no new sparks come, so the last ones must be there 0.1 seconds
    // before that time and gone 0.15 seconds after it.
    for (const auto& [unscaled, seconds] : { std::pair(false, 2.0f), std::pair(true, 0.5f) })
    {
        VfxMgr::SetEffectDefinition(handle, "hand");
        VfxMgr::SetEffectUnscaledClock(handle, unscaled);
        model->m_visible = true;
        Run(0.5f);
        model->m_visible = false;
        Run(seconds - 0.1f);
        EXPECT_GT(CountParticles(handle), 0) << unscaled;
        Run(0.25f);
        EXPECT_EQ(CountParticles(handle), 0) << unscaled;
    }
    ResetTimeScale(0);
    VfxMgr::DestroyEffect(handle);
    model->Release();
    caster->Release();
}

TEST_F(VfxScene, AVideoInTheMiddleLeavesNoTrace)
{
    // Fills 10 rows of 20, with x from -4 to 3.6 and z from 0 to 4.5; i / 20 is a whole-number
    // division that gives the row. Every second effect has UpdateThisFrame set, so both ways of
    // updating are covered.
    for (int i = 0; i < 200; ++i)
        PlaceEffect(m_yard.m_level, "Fire" + std::to_string(i), "smoulder",
                    { i % 20 * 0.4f - 4, 0.3f, i / 20 * 0.5f })
            .Set("UpdateThisFrame", i % 2 == 0);
    EffectData smoulder;
    smoulder.AddLayer("fx_glow")
        .Rate(10)
        .Size(0.2f)
        .Velocity({ 0, 1, 0 }, { 0.1f, 0.3f, 0.1f })
        .Colour(0xFFFF6020);
    smoulder.Write(m_yard.m_pack, "smoulder");
    EnterYard();
    Settle();
    const ScreenPicture before = TakePicture("before the video");
    // Taken after settling and after the first picture, so that memory they needed once does not
    // count as growth.
    const std::uint32_t used = MemMgr::GetUsed(HEAP_MAIN);

    // With a frame time of 0 the 901 frames pass without the effects growing older, which is what
    // lets the two pictures be compared for equality.
    SetFrameTime(0);
    RenderMgr::SetRenderWorld(false);
    Step(901);
    EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), used);
    RenderMgr::SetRenderWorld(true);
    // One frame with the world switched on again has to pass before the picture is taken.
    Step();
    EXPECT_EQ(TakePicture("after the video").GetDifference(before), 0);
    SetFrameTime(20);

    // Nor does a frame of effects that are running take any memory.
    Run(2);
    WaitForThread();
    EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), used);
}

TEST_F(VfxScene, LightsFollowTheirOwners)
{
    EffectData lamp;
    lamp.AddLight(0xFFFF00, 1, 4, PFX_LIGHT_SPOT);
    // Without flags the strip light still gets a record, but one that stays disabled; hence at(0)
    // below finds it.
    lamp.AddLight(0xFFFFFF, 1, 4, PFX_LIGHT_STRIP).m_record.m_flags = 0; // of nobody
    lamp.AddLayer("fx_glow")
        .Burst(1)
        .Life(0.5f)
        .At({ 0, 1, 0 })
        .Size(2)
        .Colour(0x80FFFFFF)
        .Light(PFX_LIGHT_OF_PARTICLE, 0xFF0000, 1, 3);
    lamp.Write(m_yard.m_pack, "lamp");
    DefineEffect(m_yard.m_level, "Lamp", "lamp");
    EnterYard();
    GameEffect* const effect = Spawn("Lamp", { 1, 2, 3 });
    VfxMgr::SetEffectTarget(effect->m_pEffect, { 10, 0, 0 });
    Run(0.1f);

    const RenderSpotLight spot = GetLights<RenderSpotLight>(RESTYPE_SPOTLIGHT).at(0);
    EXPECT_TRUE(spot.m_enabled);
    // The spot light stands at the target, which counts from the effect: 1 + 10 = 11.
    EXPECT_EQ(spot.m_position.x, 11);
    EXPECT_EQ(spot.m_direction.y, -1);
    EXPECT_NEAR(spot.m_colour.x, 0.6598f, 0.001f);
    EXPECT_FLOAT_EQ(spot.m_cosOuterAngle, std::cos(0.5f));
    EXPECT_FALSE(GetLights<RenderStripLight>(RESTYPE_STRIPLIGHT).at(0).m_enabled);
    const RenderPointLight point = GetLights<RenderPointLight>(RESTYPE_POINTLIGHT).at(0);
    // The point light sits on the particle, 1 above the effect at height 2. Its radius grows with
    // the particle: 3 times size 2 gives 6.
    EXPECT_EQ(point.m_position.y, 3);
    EXPECT_EQ(point.m_outerRadius, 6);
    EXPECT_NEAR(point.m_colour.x, 0.5f, 0.01f);

    effect->Stop(true);
    // Longer than the particle's life of 0.5. The light of a particle loses its record with it,
    // while the effect's own spot light keeps its record and is only disabled.
    Run(0.6f);
    EXPECT_FALSE(GetLights<RenderSpotLight>(RESTYPE_SPOTLIGHT).at(0).m_enabled);
    EXPECT_TRUE(GetLights<RenderPointLight>(RESTYPE_POINTLIGHT).empty());
}

TEST_F(VfxScene, SortedFrontEndAndProjectedEffectsShowInEveryResolutionMode)
{
    constexpr Vec3 Places[] = { { -2, 1, 0 }, { -1, 1, 0 }, { 0, 1, 0 }, { 1, 1, 0 } };
    EffectData dot;
    // A reference into dot, so the flag added after the first write goes only into "coarse"; the
    // two effects are otherwise the same.
    EffectData::Layer& layer =
        dot.AddLayer("fx_spark", ParticleLook::Plain).Burst(1).Life(1000).Size(0.5f).Colour(0xFF00FF00);
    dot.Write(m_yard.m_pack, "dot");
    layer.With(PFX_LAYER_LOW_RESOLUTION);
    dot.Write(m_yard.m_pack, "coarse");
    PlaceEffect(m_yard.m_level, "Full", "dot", Places[0]);
    PlaceEffect(m_yard.m_level, "Half", "coarse", Places[1]);
    PlaceEffect(m_yard.m_level, "Sorted", "dot", Places[2]).Set("RenderType", "sorted");
    PlaceEffect(m_yard.m_level, "Front", "dot", Places[3]).Set("FrontendEffect", true);
    PlaceEffect(m_yard.m_level, "Own", "dot", { 0.8f, 0.8f, 0.5f }).Set("FrontendEffect", true);
    EnterYard();
    // With an identity projection the position is taken as clip coordinates: 0.8 to the right and
    // 0.8 up is 0.5 + 0.4 = 0.9 across the picture and 0.5 - 0.4 = 0.1 down, the point read below.
    VfxMgr::SetEffectProjection(Find<GameEffect>("Own")->m_pEffect, &MatrixIdentity);
    Settle();
    // Full fade hides the effects and gives the picture that the others are measured against. It
    // must go back to 0 before the loop.
    Pfx::SetFadeAmount(1);
    const ScreenPicture none = TakePicture("effects faded out");
    Pfx::SetFadeAmount(0);
    for (const EffectLayerMode mode : { EFFECT_LAYERS_HIGH_ONLY, EFFECT_LAYERS_LOW_ONLY,
                                        EFFECT_LAYERS_COMBINED, EFFECT_LAYERS_REV_COMBINED })
    {
        RenderMgr::GetSettings().m_effectLayers = mode;
        const ScreenPicture picture = TakePicture("effect lists");
        for (const Vec3& place : Places)
            EXPECT_GT(GetChangeAt(none, picture, place), 100) << "mode " << mode << " at " << place.x;
        EXPECT_EQ(picture.At(0.9f, 0.1f), 0x00FF00u);
    }
}

TEST_F(VfxScene, OfTooManyImpactsTheLastIsRefusedAndNoneOutlivesItsGame)
{
    AddImpactTable(m_yard.m_pack, m_yard.m_level);
    EnterYard();
    const auto hit = [](int i, GDBHandle* out)
    {
        // Spreads the impacts over rows of 16, half a unit apart. One in four is a "Spell", the
        // others are footsteps.
        Matrix44 place = MatrixIdentity;
        place.SetTranslation({ i % 16 * 0.5f - 4, 0.5f, i / 16 * 0.5f });
        return CollisionImpactMgr::SpawnImpact({ "col_STONE", i % 4 ? "footstep" : "Spell", place }, out);
    };
    // The second round shows that nothing is carried over: impacts left from the first game would
    // take up places, and fewer than 128 would be accepted.
    for (int game = 0; game < 2; ++game)
    {
        GDBHandle impact;
        // The two names are swapped compared with hit, so no impact is found and the handle stays
        // empty.
        EXPECT_FALSE(CollisionImpactMgr::SpawnImpact({ "Footstep", "COL_Wood", MatrixIdentity }, &impact));
        EXPECT_TRUE(impact.IsNone());
        for (int i = 0; i < 128; ++i)
            ASSERT_TRUE(hit(i, &impact));
        EXPECT_FALSE(hit(128, nullptr));
        Run(0.2f);
        EXPECT_EQ(GameDB::GetEntries(RESTYPE_VFXEFFECT).GetCount(), 128);
        EXPECT_TRUE(RunUntil([&] { return GameDB::GetEntries(RESTYPE_VFXEFFECT).IsEmpty(); }, 1.5f));
        Step();
        EXPECT_EQ(GameDB::GetData(&impact), nullptr);

        // All 128 places are free again once the first impacts have ended. These are left running,
        // so that Leave has to clear them.
        for (int i = 0; i < 128; ++i)
            ASSERT_TRUE(hit(i, nullptr));
        Run(0.1f);
        Leave();
        Enter();
    }
}
