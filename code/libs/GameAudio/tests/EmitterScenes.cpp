/*
 * Listens to the things in a location that make sound: emitters with a radius, random ones, those
 * tied to a spline or an entity, multi-emitters, muffling walls and footsteps. The yard is
 * furnished first and then entered with EnterYard, since its entities are read at that moment.
 * After that the listener is moved with StandAt, and the recording tells by level, pitch and side
 * what is playing. CountHeard adds whether a sound was started again or just went on.
 */
#include "SampleData/Formats/PathData.h"
#include "SoundSceneTest.h"

#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/FootstepHandler.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"

namespace
{
class EmitterScene : public SoundSceneTest
{
protected:
    EmitterScene()
    {
        AddLoop("Hum", "World", 400).Range(41);
        StandAt({});
    }

    // Gives back the node, so that a test can chain the settings of its own kind of emitter. An
    // empty event makes a mere entity to attach to or to walk with.
    LevelData::Node& AddEmitter(const std::string& name, const Vec3& position, float radius,
                                const char* event = "Hum")
    {
        return m_yard.Entity(name, "SoundEmitter", position)
            .Set("Radius", radius)
            .SetText("AudioEventName", event);
    }

    // -1 for a hum from the left, 1 from the right; else 0.
    static int GetSide(const Recording& heard)
    {
        // One side has to be more than twice as loud as the other: 0.3 on the left and 0.1 on the
        // right give -1, while 0.3 and 0.2 give 0. The check for the hum keeps the noise of near
        // silence from counting as a side.
        const float left = heard.GetLevel(400, Recording::Left);
        const float right = heard.GetLevel(400, Recording::Right);
        return heard.Has(400) ? (right > 2 * left) - (left > 2 * right) : 0;
    }
};
}

TEST_F(EmitterScene, SoundsFromItsSideWhileTheListenerIsWithinItsRadius)
{
    AddEmitter("Well", { -5, 0, 0 }, 10);
    EnterYard();
    EXPECT_EQ(GetSide(ListenAfter()), -1);
    // The listener turns round on the spot, so what was on the left is now on the right.
    StandAt({}, { 0, 0, -1 });
    EXPECT_EQ(GetSide(ListenAfter()), 1);
    // From 6 to -5 is 11, just beyond the radius of 10; from 4 it is 9.
    StandAt({ 6, 0, 0 });
    EXPECT_EQ(ListenAfter().GetPeak(), 0);
    StandAt({ 4, 0, 0 });
    EXPECT_EQ(GetSide(ListenAfter()), -1);
    // Once at the start and once on coming back. Turning round must not start the hum again.
    EXPECT_EQ(CountHeard("Hum"), 2);

    const GDBHandle well = GetHandle("Well");
    GameDB::Terminate(&well);
    EXPECT_EQ(ListenAfter().GetPeak(), 0);
}

TEST_F(EmitterScene, OneThatWasLeftBeforeItsMediaWereReadyPlaysOnTheNextVisit)
{
    // The media are prepared when the listener comes near, so the event can be posted only some
    // frames later. One step inside and one outside catch the emitter in between.
    AddEmitter("Well", { 20, 0, 0 }, 5).Set("StreamAsRequired", "true");
    EnterYard();
    StandAt({ 20, 0, 0 });
    Step();
    // Out of the radius before the prepared event is posted.
    StandAt({});
    Step();
    EXPECT_FALSE(WasHeard("Hum"));

    for (int visit = 1; visit <= 2; ++visit)
    {
        StandAt({ 20, 0, 0 });
        EXPECT_TRUE(ListenAfter().Has(400));
        StandAt({});
        EXPECT_FALSE(ListenAfter(1.1f).Has(400));
        // A late answer from the first, missed visit must not add a second hum.
        EXPECT_EQ(CountHeard("Hum"), visit);
    }
}

TEST_F(EmitterScene, ARandomOneWaitsBeforeEachTime)
{
    m_bank.EventSound("Drip", "World", Tone(600, 0.5f));
    AddEmitter("Roof", {}, 10, "Drip")
        .Set("TriggerRandomly", "true")
        .Set("MinTriggerTime", 1)
        .Set("MaxTriggerTime", 2.0f);
    EnterYard();
    for (int time = 1; time <= 5; ++time)
    {
        // The wait of 1 to 2 seconds begins when the sound before it has ended, so its half second
        // is added from the second time on. After 0.9 seconds it is too early, and the 1.25 that
        // follow reach to 2.15, a little past the longest wait.
        const float ownLength = time > 1 ? 0.5f : 0;
        Run(ownLength + 0.9f);
        EXPECT_EQ(CountHeard("Drip"), time - 1);
        EXPECT_TRUE(RunUntil([&] { return CountHeard("Drip") == time; }, 1.25f));
    }
}

TEST_F(EmitterScene, FollowsItsSplineOrItsEntity)
{
    DescribePath(m_yard.Entity("River", "Path").Set("PathType", "AudioEmitter"),
                 { { 3, 0, 0 }, { 3, 0, 100 } });
    AddEmitter("RiverSound", { 3, 0, 0 }, 5).Set("EmitterType", "Spline").Set("Spline", "River");
    AddLoop("Bell", "World", 700).Range(40);
    AddEmitter("Post", { 0, 0, 80 }, 0, "");
    // Its own position is far from everything, so the bell can be heard only if the emitter
    // follows the post.
    AddEmitter("BellSound", { 500, 0, 0 }, 5, "Bell").Set("AttachedToEntity", "Post");
    EnterYard();
    EXPECT_FALSE(ListenAfter().Has(700));

    // The nearest point of the river is now { 3, 0, 80 }, at a distance of 3 and on the right. The
    // post is right here.
    StandAt({ 0, 0, 80 });
    EXPECT_FALSE(ListenAfter().Has(400)) << "it slides there, and takes its time";
    const Recording heard = ListenAfter(1.5f);
    EXPECT_EQ(GetSide(heard), 1);
    EXPECT_TRUE(heard.Has(700));

    const GDBHandle post = GetHandle("Post");
    GameDB::Terminate(&post);
    EXPECT_TRUE(ListenAfter().Has(700)) << "it stays where its entity was";
}

TEST_F(EmitterScene, AMultiEmitterPlaysOnceFromThePointsWithinReach)
{
    m_yard.Entity("Torches", "SoundMultiEmitter").SetText("AudioEventName", "Hum");
    // The points on the left come first and are too many, so the one on the right is heard only if
    // points are chosen by reach and not by their order.
    for (int i = 0; i < 40; ++i) // more than it takes
        AddEmitter("Left" + std::to_string(i), { -3, 0, 0 }, 5)
            .Set("EmitterType", "Multipoint")
            .Set("MultiEmitter", "Torches");
    AddEmitter("Right", { 3, 0, 6 }, 5).Set("EmitterType", "Multipoint").Set("MultiEmitter", "Torches");
    AddEmitter("Foreign", { 0, 0, 50 }, 5).Set("EmitterType", "Multipoint").Set("MultiEmitter", "Other");
    EnterYard();
    EXPECT_EQ(GetSide(ListenAfter()), -1);
    // The left points are now about 6.7 away, outside their radius of 5, and the right one is 3
    // away. At the start it was the other way round.
    StandAt({ 0, 0, 6 });
    EXPECT_EQ(GetSide(ListenAfter(0.4f)), 1);
    StandAt({ 0, 0, 50 });
    EXPECT_EQ(ListenAfter(0.4f).GetPeak(), 0);
    // The points move under a sound that keeps playing; even out of reach it is not posted again.
    EXPECT_EQ(CountHeard("Hum"), 1);
}

TEST_F(EmitterScene, AWallMufflesByItsThicknessAndMaterial)
{
    // Both obstacles are 2 thick along the line to the mill: the wall along z, the boards along x.
    // Only the boards have a density of their own, 8; the wall's expected level uses 4.
    m_yard.Floor(60, 60).Hero({ 0, 0, -20 }).Wall({ 0, 0, 5 }, { 4, 4, 2 });
    AddTerrain(m_yard.m_pack, m_yard.m_level, "Boards", "planks", { 2, 4, 4 }, { 5, 0, 10 });
    LevelData::Node& densities = m_yard.Add("Densities").Set("Type", "Materials_OcclusionDensity");
    SetTexts(densities, "MaterialName", { "COL_Wood" });
    densities.Set(NameKey::MakeIndexed("Density", 0), 8);
    AddEmitter("Mill", { 0, 1, 10 }, 50).Set("Occludable", "true");
    AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -6, -1, -2 }, { 4, 2.5f, 14 }, {} });
    g_audioSwitches.m_pathObstructionOn = false;
    EnterYard();

    // Stands 10 from the mill and looks at it, so that distance and direction are the same each
    // time and only what lies between changes the level.
    const auto getLevelFrom = [&](const Vec3& way)
    {
        StandAt(Vec3{ 0, 1, 10 } - way * 10, way);
        return ListenAfter().GetLevel(400);
    };
    const float open = getLevelFrom({ 1, 0, 0 });
    // Three quarters is the most that can be lost. The wall takes 0.75 * 2 / 4, leaving 0.625, and
    // the boards 0.75 * 2 / 8, leaving about 0.81.
    EXPECT_NEAR(getLevelFrom({ 0, 0, 1 }) / open, 1 - 0.75f * 2 / 4, 0.02f);
    EXPECT_NEAR(getLevelFrom({ -1, 0, 0 }) / open, 1 - 0.75f * 2 / 8, 0.02f);

    // With the switches back at their defaults, the way round decides instead of the thickness.
    // The walkable box ends at x = 4, so no path leads to the listener at x = 10 behind the
    // boards, and a quarter of the level remains.
    g_audioSwitches = {};
    EXPECT_NEAR(getLevelFrom({ 0, 0, 1 }) / open, 1 - 0.75f * 0.13f, 0.02f) << "a way round of about 13 m";
    EXPECT_NEAR(getLevelFrom({ -1, 0, 0 }) / open, 0.25f, 0.02f) << "no way round";
    EXPECT_NEAR(getLevelFrom({ 1, 0, 0 }) / open, 1, 0.02f);
}

TEST_F(EmitterScene, StepsFollowTheFloorAndTheGait)
{
    m_bank.Sound("Stone", "World", Tone(300, 0.1f));
    m_bank.Sound("WoodWalk", "World", Tone(500, 0.1f));
    m_bank.Sound("WoodRun", "World", Tone(600, 0.1f));
    m_bank.Switch("Wood", "Movement_Speed", { { "Walk", "WoodWalk" }, { "Run", "WoodRun" } });
    // One switch within another: the material picks the sound, and for wood the gait then picks
    // between two. Stone sounds the same at any gait.
    m_bank.Switch("Step", "Surface_Material", { { "COL_Stone", "Stone" }, { "COL_Wood", "Wood" } });
    m_bank.Event("PlayFootstep").Play("Step");
    m_bank.EventSound(0x3266639D, "World", Tone(800, 0.1f));
    m_yard.Floor(10, 10);
    AddTerrain(m_yard.m_pack, m_yard.m_level, "Boards", "planks", { 4, 0.1f, 4 }, { 3, 0, 0 });
    AddEmitter("Walker", {}, 0, "");
    EnterYard();

    const GDBHandle walker = GetHandle("Walker");
    FootstepInfo foot = {};
    // The callback reads foot anew at each step, so the loop has only to change foot and can keep
    // the record.
    FootstepRecord record = { &walker, [](void* owner) { return *static_cast<FootstepInfo*>(owner); }, &foot,
                              true };
    const struct
    {
        float x;
        std::uint32_t movement;
        float hertz;
    } steps[] = {
        { 0, 1, 800 }, // until the floor's bank is there
        { 0, 1, 300 }, { 3, 2, 800 },  { 3, 2, 500 },
        { 3, 4, 600 }, { 50, 3, 600 }, // in the air: as the last floor
        { 0, 3, 300 },
    };
    for (const auto& step : steps)
    {
        foot = { step.movement, { step.x, 0, 0 } };
        FootstepHandler::OnFootDown(&record, nullptr);
        EXPECT_GT(Listen(0.1f).GetLevel(step.hertz), 0.4f) << &step - steps;
        Run(0.1f);
    }
}
