/*
 * Plays short scenes to check what slow motion, vignettes, colour looks, hurt indicators and
 * camera-fixed objects do to the clock and the screen. A test first adds its entities to the
 * yard's level and only then calls EnterYard, after which they can be found by name. It drives
 * them by events, direct calls or hits, lets time pass with Run in seconds or Step in frames, and
 * reads the game clock, the screen state, the render settings or a picture. Some of these outlive
 * the entities, so several tests remove an entity and check that its traces are gone.
 */
#include "Camera/tests/CameraSceneTest.h"
#include "Entity/CameraFixedObject.h"
#include "Entity/HealthVignette.h"
#include "Entity/LUTControl.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/SlowMotionControlMgr.h"
#include "Entity/Turret.h"
#include "Entity/Vignette.h"
#include "Entity/tests/Soldier.h"
#include "GameSys/GameTimer.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/Things.h"
#include "gfx/GfxScreenState.h"

#include <algorithm>
#include <utility>

namespace
{
class LooksScene : public CameraSceneTest
{
protected:
    static SlowMotionControl& SlowMotion(const char* name) { return *Find<SlowMotionControl>(name); }

    // How much faster than real time the game's clock runs over half a second.
    static float MeasurePace()
    {
        // Measuring takes half a second itself, which callers must count in. At a factor of 0.1
        // the scaled clock gains 0.05 seconds, and 0.05 / 0.5 gives 0.1.
        const float before = g_gameClock.m_scaledTotalSeconds;
        Run(0.5f);
        return (g_gameClock.m_scaledTotalSeconds - before) / 0.5f;
    }

    static void ExpectNormalPace()
    {
        // The clock speeds up gradually, so it gets 0.4 seconds to reach its normal pace before
        // the measurement starts.
        Run(0.4f);
        EXPECT_NEAR(MeasurePace(), 1, 0.005f);
        EXPECT_EQ(SlowMotionControlMgr::GetCurrent(), nullptr);
        EXPECT_FALSE(Gfx::GetScreenState().m_filmGrain.m_enabled);
        EXPECT_FALSE(Gfx::GetScreenState().m_motionBlur.m_enabled);
    }

    static int CountIndicators()
    {
        // Slots whose reference leads to nothing give null and are not counted. A HealthVignette
        // must exist, as the pointer is not checked.
        return std::ranges::count_if(HealthVignette::GetCurrent()->m_indicators,
                                     [](const auto& indicator) { return indicator.Get(); });
    }

    // Red less green, so grey gives 0 and 0x804020 gives 128 - 64 = 64. Red is not masked, so the
    // top byte has to be zero.
    static int GetRedness(std::uint32_t pixel) { return int(pixel >> 16) - int(pixel >> 8 & 0xFF); }
};
}

TEST_F(LooksScene, OverlappingSlowMotionsEndAtTheNormalPaceEveryTime)
{
    AddSlowMotion(m_yard.m_level, "Mild", 0.5f).Set("Priority", 1);
    AddSlowMotion(m_yard.m_level, "Deep", 0.1f).Set("Priority", 2).Set("OneShotDuration", 1.5f);
    EnterYard();
    // The second round shows that the first left nothing behind that would alter the pace.
    for (int round = 0; round < 2; ++round)
    {
        Send<SlowMotionControl>("Mild", "Activate");
        Run(0.4f);
        EXPECT_NEAR(MeasurePace(), 0.5f, 0.005f);
        EXPECT_FLOAT_EQ(Gfx::GetScreenState().m_filmGrain.m_strength, 0.2f);
        EXPECT_FLOAT_EQ(Gfx::GetScreenState().m_motionBlur.m_strength, 0.5f);

        Send<SlowMotionControl>("Mild", "Deactivate");
        Run(0.1f);
        // Taken in the middle of the fade: the control that takes over must carry on from this
        // strength, without a jump.
        const float grain = Gfx::GetScreenState().m_filmGrain.m_strength;
        SlowMotion("Deep").Activate(); // while the other speeds up
        Step();
        EXPECT_FALSE(SlowMotion("Mild").IsActive());
        EXPECT_FLOAT_EQ(Gfx::GetScreenState().m_filmGrain.m_strength, grain);
        // Deep has the higher priority, 2 against 1, so Mild cannot take the clock back.
        SlowMotion("Mild").Activate(); // refused
        Run(0.4f);
        EXPECT_NEAR(MeasurePace(), 0.1f, 0.005f);
        // Nobody deactivates Deep; its OneShotDuration of 1.5 has to end it. By now 0.4 + 0.5 +
        // 0.4 = 1.3 seconds have passed, and ExpectNormalPace waits another 0.4 before it
        // measures.
        Run(0.4f);
        ExpectNormalPace();
    }
    EXPECT_FATAL(Send<SlowMotionControl>("Mild", "Stop"), "Unknown event Stop sent to Mild!\n");
}

TEST_F(LooksScene, NoSlowMotionLeavesTheClockSlow)
{
    AddSlowMotion(m_yard.m_level, "Slow", 0.2f);
    AddSlowMotion(m_yard.m_level, "Idle", 1);
    AddSlowMotion(m_yard.m_level, "Driven", 1).Set("SlowMotionDrivenDirectly", true);
    AddSlowMotion(m_yard.m_level, "Left", 0.2f);
    EnterYard();
    // Idle has a factor of 1, so its clock has no distance to cover; switching it on and off must
    // work all the same.
    for (const char* name : { "Slow", "Idle" })
    {
        SlowMotionControl& control = SlowMotion(name);
        // Not active yet, so this must not disturb the activation that follows.
        control.Deactivate();
        control.Activate();
        Run(0.4f);
        control.Deactivate();
        Step();
        control.Activate();
        Run(0.3f);
        EXPECT_NEAR(MeasurePace(), control.m_timeFactor, 0.005f);
        // Three requests without a frame between them: the last one has to win.
        control.Deactivate();
        control.Activate();
        control.Deactivate();
        ExpectNormalPace();
    }

    // The time factor of Driven is 1, so a scale of 0.3 can only come from m_directScale.
    SlowMotion("Driven").m_directScale = 0.3f;
    SlowMotion("Driven").Activate();
    Step(3);
    EXPECT_FLOAT_EQ(g_gameClock.m_scale, 0.3f);
    SlowMotion("Driven").Deactivate();
    ExpectNormalPace();

    SlowMotion("Slow").Activate();
    // Long enough to be on the way down, so the control is removed while it is still changing the
    // clock.
    Run(0.1f);
    Remove("Slow");
    ExpectNormalPace();

    SlowMotion("Left").Activate();
    Run(0.4f);
    // Left is still active here, and the slow clock must not follow into the next visit.
    Leave();
    Enter();
    ExpectNormalPace();
}

TEST_F(LooksScene, AVignetteGrowsWithItsSlowMotionAndTakesItsTextureAlong)
{
    m_yard.Entity("Frame", "Vignette")
        .SetText("Texture", "fx_band")
        .Set("InnerRadiusX", 0.4f)
        .Set("RGBA", static_cast<int>(0xFF102030));
    AddSlowMotion(m_yard.m_level, "Slow", 0.5f)
        .Set("SlowMotionVignette", "Frame")
        .Set("FadeVignette", true)
        .Set("AnimateVignetteRadii", true);
    EnterYard();
    const GfxLensVignetteSettings& shown = RenderMgr::GetSettings().m_lensVignettes[0];
    EXPECT_NE(shown.m_pTexture, nullptr);
    SetFrameTime(25);
    SlowMotion("Slow").Activate();
    Step(8); // one for the request, one for the clock, five on the way, one for the vignette
    // Halfway there: 0.7 is the middle between the radius of 0.4 set above and 1.
    EXPECT_NEAR(shown.m_innerRadii[0], 0.7f, 0.001f);
    // Only the alpha fades, from 0xFF to half of it, 0x7F; the colour 102030 stays.
    EXPECT_EQ(shown.m_colours[8], 0x7F102030u);
    Remove("Frame");
    Step(2);
    EXPECT_EQ(shown.m_pTexture, nullptr);
}

TEST_F(LooksScene, AColourLookFadesInAndOutFromWhereItIs)
{
    AddColourLook(m_yard.m_pack, m_yard.m_level, "Green", 0x20FF20);
    // Its texture does not exist, so its amount has to stay 0 whatever it is sent.
    m_yard.Entity("Bare", "LUTControl").SetText("Texture", "missing").Set("TimeOut", 1);
    EnterYard();
    // The slot belongs to the screen state, so this reference can still be read after Green is
    // removed.
    const GfxLUTSlot& slot = Gfx::GetScreenState().m_lut.m_slots[Find<LUTControl>("Green")->m_slot];
    const auto weightAfter = [&](const char* event, int frames)
    {
        Send<LUTControl>("Green", event);
        Send<LUTControl>("Bare", event);
        Step(frames);
        EXPECT_EQ(Find<LUTControl>("Bare")->m_amount, 0);
        return slot.m_weight;
    };
    // The figures fit 0.04 a frame, with one frame lost on each activation: 15 * 0.04 = 0.6, then
    // 0.6 - 10 * 0.04 = 0.2, then 0.2 + 5 * 0.04 = 0.4. The last two calls run longer than needed
    // and must stop at 0 and 1.
    EXPECT_NEAR(weightAfter("Activate", 16), 0.6f, 0.001f);
    EXPECT_NEAR(weightAfter("Deactivate", 10), 0.2f, 0.001f);
    EXPECT_NEAR(weightAfter("Activate", 6), 0.4f, 0.001f);
    EXPECT_EQ(weightAfter("Deactivate", 15), 0);
    EXPECT_FALSE(Find<LUTControl>("Green")->IsActive());
    EXPECT_EQ(weightAfter("Activate", 30), 1);

    RenderMgr::GetSettings().m_lut.m_enabled = true;
    const auto isGreen = [](int red, int green, int blue) { return green > 2 * red && green > 2 * blue; };
    EXPECT_GT(TakePicture("colour look").GetShare(isGreen), 0.9f);
    Remove("Green");
    EXPECT_EQ(slot.m_pTexture, nullptr);
}

TEST_F(LooksScene, LiveEditsReachOnlyWhatTheyName)
{
    AddSlowMotion(m_yard.m_level, "Slow", 0.5f);
    AddColourLook(m_yard.m_pack, m_yard.m_level, "Green", 0x20FF20);
    m_yard.Entity("Turret", "Turret").Set("NumberOfShots", -1);
    EnterYard();
    for (const auto& [name, value] :
         { std::pair("Slow", 0.25f), { "Green", 2 }, { "Turret", 3 }, { "Other", 9 } })
    {
        NamedData* const edit = NamedData::ResetScratch();
        edit->AddString("Name", name);
        // Each edit carries the keys of all three types, so an entity has to pick out its own.
        // Other names no entity, and its 9 must turn up nowhere.
        for (const char* key : { "SlowMotionTimeFactor", "TimeIn", "ShotRepeatTime" })
            edit->AddFloat(key, value);
        EntityMgr::LiveEdit(edit);
    }
    EXPECT_EQ(Find<Turret>("Turret")->m_shotInterval, 3);
    SlowMotion("Slow").Activate();
    Find<LUTControl>("Green")->Activate();
    // With the half second in MeasurePace this makes 1.02 seconds, about half of the TimeIn of 2.
    // In scaled time the fade would be far behind 0.5.
    Run(0.52f);
    EXPECT_NEAR(MeasurePace(), 0.25f, 0.005f);
    EXPECT_NEAR(Find<LUTControl>("Green")->m_amount, 0.5f, 0.001f); // in unscaled time
}

TEST_F(LooksScene, TheScreenShowsHowBadlyAndFromWhereTheHeroIsHurt)
{
    AddTerrain(m_yard.m_pack, m_yard.m_level, "Wall", "tiles", { 30, 8, 1 }, { 0, 0, 6 });
    EnterYard();
    // Without recharging, the health stays where the test puts it.
    Hero().m_healthRechargeRate = 0;
    const float& grading = RenderMgr::GetSettings().m_lut.m_lowHealth;
    const ScreenPicture well = TakePicture("unhurt");

    HitMessage hit = MakeHit(0.001f);
    hit.m_senderPosition = { 5, 0, 0 };
    Strike(hit);
    Run(0.2f);
    EXPECT_EQ(CountIndicators(), 1);
    const ScreenPicture struck = TakePicture("hit from the right");
    // The strongest reddening along a strip right of the centre counts, so the mark need not sit
    // on one exact pixel.
    int reddening = 0;
    for (float x = 0.58f; x < 0.68f; x += 0.002f)
        reddening = std::max(reddening, GetRedness(struck.At(x, 0.5f)) - GetRedness(well.At(x, 0.5f)));
    EXPECT_GT(reddening, 20);
    // Together with the first this makes ten hits, but the count must come to MaxIndicators.
    for (int i = 0; i < 9; ++i)
        Strike(hit);
    EXPECT_EQ(CountIndicators(), HealthVignette::MaxIndicators);
    Run(2);
    EXPECT_EQ(CountIndicators(), 0);

    Hero().m_health = Hero().m_maximumHealth * 0.2f;
    Run(0.5f);
    EXPECT_NEAR(HealthVignette::GetCurrent()->m_strength, 0.5f, 0.001f);
    EXPECT_NEAR(grading, 0.5f, 0.01f);
    Run(0.5f);
    EXPECT_GT(GetRedness(TakePicture("badly hurt").At(0.02f, 0.1f)), GetRedness(well.At(0.02f, 0.1f)) + 15);
    Hero().m_health = Hero().m_maximumHealth;
    // The grading fades instead of dropping: 0.3 seconds after full health it is still at 0.2.
    Run(0.3f);
    EXPECT_NEAR(grading, 0.2f, 0.01f);

    // A hit must cope without the damage effect, and the grading must return to 0 when the
    // vignette itself goes.
    Remove("VFX_PlayerDamage_Vignette");
    Strike(hit);
    Remove("HealthVignette");
    Step(2);
    EXPECT_EQ(grading, 0);
}

TEST_F(LooksScene, NoIndicatorPointsAtASoldierOfHisOwnSide)
{
    DescribeSoldier(m_yard.Entity("Soldier", "Grimcloak2", { 5, 0, 0 }));
    EnterYard();
    Grimcloak2& soldier = *Find<Grimcloak2>("Soldier");
    HitMessage hit = MakeHit(0.001f);
    hit.m_sender = soldier.m_handle;
    // Good comes first and must leave no indicator, so the one counted for Evil stems from his own
    // hit.
    for (const TargetCategory side : { TargetCategory::Good, TargetCategory::Evil })
    {
        soldier.m_category = side; // he is no target, as companions are at times
        Strike(hit);
        Run(0.2f);
        EXPECT_EQ(CountIndicators(), side == TargetCategory::Evil);
    }
}

TEST_F(LooksScene, TheBossVignettesFadeByTheirValues)
{
    for (const char* name : { "VFX_FinalBoss_Vignette_Good", "VFX_FinalBoss_Vignette_Bad", "Frost" })
        m_yard.Entity(name, "GameEffect")
            .SetText("EffectFilename", "hurt_border.lef")
            .Set("Duration", "Infinite");
    EnterYard();
    HealthVignette& vignette = *HealthVignette::GetCurrent();
    const GameEffect& bad = *vignette.m_bad.m_effect.Get();
    vignette.m_bad.m_value = 1;
    // StartFullScreenEffect takes no argument, so the effect has to be set before the call.
    vignette.m_fullScreenEffect = EntityRef<GameEffect>::Find("Frost");
    vignette.StartFullScreenEffect();
    Step(5);
    EXPECT_EQ(bad.m_tint, 0x32FFFFFFu);
    EXPECT_EQ(vignette.m_good.m_effect.Get()->m_tint, 0x00FFFFFFu);
    Vec3 place;
    bad.GetPosition(&place);
    // 75 degrees are about 1.309 radians, so the effect stands 45 / 1.309, or about 34.4, units
    // before the eye.
    EXPECT_TRUE(IsAt(place, Eye() + Gaze() * (45 / (75 * DegreesToRadians))));
    EXPECT_TRUE(Find<GameEffect>("Frost")->IsRunning());

    vignette.m_bossVignettesHidden = true;
    Step();
    EXPECT_EQ(bad.m_tint, 0x00FFFFFFu);
    // The vignette still refers to both effects; blending and the next frame must manage without
    // them.
    Remove("VFX_FinalBoss_Vignette_Good");
    Remove("Frost");
    vignette.SetFullScreenEffectBlend(1);
    Step();
}

TEST_F(LooksScene, FixedObjectsStandInTwoRowsBeforeTheCamera)
{
    for (const char* name : { "fixedcameraobject1", "fixedcameraobject2", "fixedcameraobject3" })
        m_yard.Entity(name, "CameraFixedObject").SetText("RenderMesh", "fx_chip");
    m_yard.Entity("other", "CameraFixedObject").SetText("RenderMesh", "fx_chip");
    EnterYard();
    CameraFixedObject::Shown = true;
    Step();
    const auto placeOf = [](const char* name)
    { return Find<CameraFixedObject>(name)->m_matrix.GetTranslation() - Eye(); };
    // The number in the name picks the place: 1 and 2 share the left side, one above the other,
    // and 3 starts the right side at the lower height.
    EXPECT_TRUE(IsAt(placeOf("fixedcameraobject1"), { -0.75f, -0.5f, 3 }));
    EXPECT_TRUE(IsAt(placeOf("fixedcameraobject2"), { -0.75f, 0.5f, 3 }));
    EXPECT_TRUE(IsAt(placeOf("fixedcameraobject3"), { 0.75f, -0.5f, 3 }));
    // A name without a number gets no place, so its matrix stays the identity.
    EXPECT_EQ(Find<CameraFixedObject>("other")->m_matrix, MatrixIdentity);
    Remove("fixedcameraobject2");
    Step();
}
