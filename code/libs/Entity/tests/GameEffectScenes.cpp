/*
 * Follows effects from level data to running particles: started at once, switched by events,
 * limited in time, resting at a distance, moved along a path or edited live. Most tests place
 * effects in m_yard, enter it and look at a GameEffect by name after some time has run. One
 * instead owns a GameEffect directly and has to call its steps in order. Whether an effect really
 * plays is read from the particle system behind it, which needs a wait for its thread first.
 */
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "Vfx/tests/EffectSceneTest.h"
#include "tests/support/HostMessage.h"

namespace
{
class GameEffectScene : public EffectSceneTest
{
protected:
    // Waits for the thread before it reads the play state. An entity without a particle effect
    // counts as not emitting, so this can also be asked of one that is switched off.
    static bool Emits(const GameEffect* effect)
    {
        WaitForThread();
        return effect->m_pEffect && effect->m_pEffect->m_pEffect->m_playState == PfxPlayState::Playing;
    }
    // Needs an effect that exists, unlike Emits. The row is not normalized, so a scale along z
    // shows in its length.
    static Vec3 GetForward(const GameEffect* effect) { return effect->m_pEffect->m_worldMatrix.GetRow(2); }
};
}

TEST_F(GameEffectScene, TorchesBurnAndCrackle)
{
    AddTorch(m_yard.m_pack, m_yard.m_level, "TorchLeft", { -1, 0, 0 });
    AddTorch(m_yard.m_pack, m_yard.m_level, "TorchRight", { 1, 0, 0 });
    EnterYard();
    Run(3);
    EXPECT_GT(CountParticles(Find<GameEffect>("TorchLeft")->m_pEffect), 5);
    // One sound for each torch.
    EXPECT_EQ(CountHeard("Play_Fire"), 2);
    TakePicture("torches");
}

TEST_F(GameEffectScene, EventsSwitchItAndWhatIsNotHeldOffStartsAgain)
{
    PlaceEffect(m_yard.m_level, "Fire", "torch", {})
        .Set("Scale", Vec3{ 1, 1, 3 })
        .Set("AudioStartEvent", "Play_Fire")
        .Set("AudioStopEvent", "Stop_Fire")
        .Set("VisibleKill", true);
    PlaceEffect(m_yard.m_level, "Missing", "no such effect", {});
    EnterYard();
    // An effect file that does not exist makes Start fail, but the entity itself remains.
    EXPECT_FALSE(Find<GameEffect>("Missing")->Start());
    GameEffect* const fire = Find<GameEffect>("Fire");
    Run(0.5f);
    // The length of 3 comes from the z scale.
    EXPECT_EQ(GetForward(fire), (Vec3{ 0, 0, 3 }));
    fire->HandleEvent("Deactivate");
    Run(0.1f);
    EXPECT_EQ(CountParticles(fire->m_pEffect), 0);
    EXPECT_EQ(CountHeard("Stop_Fire"), 1);

    fire->HandleEvent("Activate");
    // The second activation does nothing: together with the start on entering, "Play_Fire" is
    // heard twice and not three times.
    fire->HandleEvent("Activate");
    Run(0.1f);
    EXPECT_TRUE(Emits(fire));
    EXPECT_EQ(CountHeard("Play_Fire"), 2);
    // Stopped without being held off, it is playing again 0.1 seconds later. After "Deactivate" it
    // had stayed silent for the same time.
    fire->Stop(false);
    Run(0.1f);
    EXPECT_TRUE(Emits(fire));
    EXPECT_FATAL(fire->HandleEvent("Explode"), "GameEffect::HandleEvent - Unknown event Explode!\n");
}

TEST_F(GameEffectScene, ThoseOfALimitedDurationEndThemselves)
{
    DefineEffect(m_yard.m_level, "Once", "sparks", true).Set("AudioStartEvent", "Play_Impact");
    // The same effect as "Once", but an objective marker outlives the end of its particles.
    DefineEffect(m_yard.m_level, "Marker", "sparks", true).Set("ObjectiveMarker", true);
    // "Random" draws a duration between 2 and 2.5 seconds: it must still exist after 1.9 and be
    // gone after 3. "Instant" draws from 0 to 0 and ends at once.
    for (const auto& [name, seconds] : { std::pair("Random", 2.0f), std::pair("Instant", 0.0f) })
        m_yard.Add(name)
            .Set("EntityType", "GameEffect")
            .SetText("EffectFilename", "flare.lef")
            .Set("Duration", "Random")
            .Set("MinRandomDuration", seconds)
            .Set("MaxRandomDuration", seconds * 1.25f);
    EnterYard();
    for (const char* name : { "Once", "Marker", "Random", "Instant" })
        Spawn(name, {});
    Run(1.9f);
    EXPECT_FALSE(Exists("Once"));
    EXPECT_FALSE(Exists("Instant"));
    EXPECT_TRUE(Exists("Random"));
    Run(1.1f);
    EXPECT_FALSE(Exists("Random"));
    EXPECT_TRUE(Exists("Marker"));
}

TEST_F(GameEffectScene, AnOwnersEffectStaysTurnedAndMayBeEndedTwice)
{
    DefineEffect(m_yard.m_level, "Aura", "shield");
    EnterYard();
    GameEffectDef definition;
    definition.Init(LevelMgr::FindActiveNamedData("Aura"));
    // This effect is a local object and no entity, so the test does what an owner does: Init with
    // the definition, Recreate, then Drive with matrix and tint.
    GameEffect aura = {};
    aura.Init(MatrixIdentity, &definition);
    aura.Recreate();
    EXPECT_EQ(GetForward(&aura), (Vec3{ 0, 0, -1 }));
    aura.Drive(&MatrixIdentity, 0, 0xFF102030, true, nullptr);
    Run(0.1f);
    EXPECT_TRUE(aura.IsRunning() && Emits(&aura));
    EXPECT_EQ(aura.m_pEffect->m_pEffect->m_tint, 0xFF102030);

    Leave();
    // The level has gone by now. Term and then Stop must both be harmless, and Start must refuse
    // instead of reaching for what was unloaded.
    aura.Term();
    aura.Stop(true);
    EXPECT_FALSE(aura.Start());
}

TEST_F(GameEffectScene, OneThatIsTooFarAwayRests)
{
    PlaceEffect(m_yard.m_level, "Fire", "torch", {})
        .Set("FadeStartDistance", 10)
        .Set("FadeEndDistance", 20.0f);
    EnterYard();
    // At 30 it rests, at 15 it plays although it is already fading, and at 25 it has to stop
    // again.
    for (const float distance : { 30.0f, 15.0f, 25.0f })
    {
        Look({ 0, 0, -distance }, {});
        Run(0.2f);
        EXPECT_EQ(Emits(Find<GameEffect>("Fire")), distance < 20) << distance;
    }
}

TEST_F(GameEffectScene, RidesItsPathAnimationOnceOrInALoop)
{
    SkeletonData skeleton;
    skeleton.Add("Root", "", {}).Add("Rider", "Root", { 0, 1, 0 });
    skeleton.Write(m_yard.m_pack, "way");
    AnimData way;
    // Index 1 is the bone "Rider". It moves from x = 0 to 2.9 over 30 frames and keeps its rest
    // height of 1.
    for (int frame = 0; frame < 30; ++frame)
        way.m_frames.emplace_back(skeleton.GetRestPose())[1].m_translation.x = frame / 10.0f;
    way.Write(m_yard.m_pack, "way");
    for (const bool loops : { false, true })
        PlaceEffect(m_yard.m_level, loops ? "Loop" : "Once", "bolt", {})
            .Set("FollowPath", true)
            .Set("PathAnim", "way")
            .Set("LoopPath", loops);
    EnterYard();
    Run(1.5f);
    Vec3 position;
    Find<GameEffect>("Loop")->GetPosition(&position);
    // x = 1.5 is frame 15 of 30. "Once" has already ended by this time, so the loop is halfway
    // through a later round.
    EXPECT_LT(Distance(position, { 1.5f, 1, 0 }), 0.2f) << position.x;
    EXPECT_TRUE(Emits(Find<GameEffect>("Loop")));
    EXPECT_FALSE(Emits(Find<GameEffect>("Once")));
}

TEST_F(GameEffectScene, TheEditorSwitchesAndChangesEffects)
{
    PlaceEffect(m_yard.m_level, "Fire", "torch", {});
    DefineEffect(m_yard.m_level, "Later", "torch");
    EnterYard();
    GameEffect* const fire = Find<GameEffect>("Fire");
    // The new state follows the effect's name without a separator, and both "DISABL" and "ENABLE"
    // have six letters.
    HostMessage({ { "Value", "torchDISABL" } }).SendTo(GameEffect::TweakName);
    EXPECT_EQ(fire->m_pEffect, nullptr);
    // The switch applies to the effect's name, so it also holds for entities made later.
    EXPECT_EQ(Spawn("Later", {})->m_pEffect, nullptr);
    EXPECT_TRUE(WasLogged("torch:DISABL\n") && WasLogged("bolt:ENABLE\n"));
    HostMessage({ { "Value", "torchENABLE" } }).SendTo(GameEffect::TweakName);
    Run(0.1f);
    EXPECT_TRUE(Emits(fire));

    NamedData* const edit = NamedData::ResetScratch();
    // The name selects the entity to change. The other keys are the new values.
    edit->AddString("Name", "Fire");
    edit->AddText("EffectFilename", "shield.lef");
    edit->AddInt("Tint", 0x7F00FF00);
    EntityMgr::LiveEdit(edit);
    Run(0.1f);
    // The same pointer is still good: the edit changes the entity in place and does not make a new
    // one.
    EXPECT_TRUE(Emits(fire));
    EXPECT_STREQ(GameDB::GetName(&fire->m_pEffect->m_definition), "EFFECTDEF:shield");
    EXPECT_EQ(fire->m_pEffect->m_pEffect->m_tint, 0x7F00FF00u);
}
