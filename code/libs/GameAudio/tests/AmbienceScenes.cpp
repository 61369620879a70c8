/*
 * Checks ambience beds by ear: each looped bed has a frequency of its own, so the recorded level
 * at that frequency shows how strongly the bed is mixed in. A test describes the yard, enters it,
 * moves the listener and compares levels or the number of times a bed was posted. The taunt
 * settings read from the same AudioData nodes are checked along with them.
 */
#include "SampleData/Formats/PathData.h"
#include "SoundSceneTest.h"

#include "GameAudio/AudioDataLoader.h"

namespace
{
// Provides three beds at 200, 300 and 400 and puts the listener at x = -10, in front of the strips
// that the tests lay out from 0 on.
class AmbienceScene : public SoundSceneTest
{
protected:
    AmbienceScene()
    {
        AddLoop("Plain", "Ambience", 200).Volume("AmbienceCrossFade", 1);
        AddLoop("Wood", "Ambience", 300).Volume("AmbienceCrossFade", 1);
        AddLoop("Cave", "Ambience", 400).Volume("AmbienceCrossFade", 1);
        StandAt({ -10, 0, 0 });
    }

    // Returns the node, so that a test can chain further settings onto it.
    LevelData::Node& AddAudioData(const char* name, const char* bed)
    {
        return m_yard.Add(name).Set("Type", "AudioData").SetText("DefaultAmbienceBed", bed);
    }
};
}

TEST_F(AmbienceScene, BedsCrossFadeThroughAnOverlapInBothDirections)
{
    AddAudioData("Audio", "Plain");
    AddAmbienceStrip("Wood", 0, 20);
    AddAmbienceStrip("Cave", 10, 30);
    EnterYard();

    const struct
    {
        float x;
        float plain;
        float wood;
        float cave;
    } walk[] = {
        { -10, 1, 0, 0 }, { 5, 0, 1, 0 },  { 12.5f, 0, 0.75f, 0.25f }, { 17.5f, 0, 0.25f, 0.75f },
        { 25, 0, 0, 1 },  { 40, 0, 0, 1 }, { 17.5f, 0, 0.25f, 0.75f }, { 5, 0, 1, 0 },
    };
    // The strips overlap from 10 to 20, and the share follows the way through: at 12.5 Cave has
    // (12.5 - 10) / 10 = 0.25 and Wood the other 0.75. At 40, outside both strips, Cave stays on
    // and Plain does not return. A full bed measures 0.2.
    for (const auto& step : walk)
    {
        SCOPED_TRACE(step.x);
        StandAt({ step.x, 0, 0 });
        const Recording heard = ListenAfter(1.6f);
        EXPECT_NEAR(heard.GetLevel(200), 0.2f * step.plain, 0.01f);
        EXPECT_NEAR(heard.GetLevel(300), 0.2f * step.wood, 0.01f);
        EXPECT_NEAR(heard.GetLevel(400), 0.2f * step.cave, 0.01f);
    }
    EXPECT_EQ(CountHeard("Cave"), 1) << "it plays on while the beds change places";
    // Wood drops out at 25 and 40 and is posted anew at 17.5 on the way back.
    EXPECT_EQ(CountHeard("Wood"), 2);

    // Just inside the overlap Cave's share is only 0.001, so it must not be audible yet.
    StandAt({ 10.01f, 0, 0 });
    EXPECT_FALSE(Listen(0.2f).Has(400)) << "the second bed comes in from silence";

    g_audioSwitches.m_ambienceOn = false;
    EXPECT_EQ(ListenAfter(0.3f).GetPeak(), 0);
    g_audioSwitches.m_ambienceOn = true;
    EXPECT_TRUE(ListenAfter().Has(300));
}

TEST_F(AmbienceScene, RegionsWithTheSameBedAreAsOne)
{
    AddAmbienceStrip("Wood", 0, 20);
    AddAmbienceStrip("Cave", 25, 50);
    AddAmbienceStrip("Wood", 10, 30);
    AddAmbienceStrip("Cave", 35, 60);
    EnterYard();
    StandAt({ 5, 0, 0 });
    Run(1);
    // Both Wood strips together reach from 0 to 30. The walk passes their overlap and, at 22, the
    // second one alone, yet the level must stay at 0.2 without a new post.
    for (const float x : { 5.0f, 12.5f, 17.5f, 22.0f, 5.0f, 17.5f })
    {
        StandAt({ x, 0, 0 });
        EXPECT_NEAR(ListenAfter(0.5f).GetLevel(300), 0.2f, 0.005f) << x;
    }
    EXPECT_EQ(CountHeard("Wood"), 1);
    // At 27 Wood and Cave overlap, while at 40 there are only the two Cave strips. Wood therefore
    // ends and is posted a second time, and Cave runs through.
    for (const float x : { 27.0f, 40.0f, 27.0f }) // from overlap to overlap, as a cut of the camera may
    {
        StandAt({ x, 0, 0 });
        Run(1);
    }
    EXPECT_EQ(CountHeard("Wood"), 2);
    EXPECT_EQ(CountHeard("Cave"), 1);
}

TEST_F(AmbienceScene, ALocationWithoutSoundSettingsTakesOverNone)
{
    AddAudioData("Audio", "Plain").Set("EnemyTauntMinTime", 3.0f).Set("TauntProbability", 1.0f);
    EnterYard();
    EXPECT_EQ(AudioDataLoader::GetTauntSettings().m_enemyMinTime, 3);
    Leave();
    Location bare;
    bare.Floor(9, 9).Hero({});
    Enter(bare);
    Run(0.5f);
    EXPECT_EQ(CountHeard("Plain"), 1);
    // The yard's minimum of 3 and probability of 1 must give way to the defaults, 10 and 0.5.
    EXPECT_EQ(AudioDataLoader::GetTauntSettings().m_enemyMinTime, 10);
    EXPECT_EQ(AudioDataLoader::GetTauntSettings().m_probability, 0.5f);
}

TEST_F(AmbienceScene, TheFirstSettingCountsUnlessALaterOneOverrides)
{
    // Nodes are read from the last to the first.
    m_yard.Add("Third").Set("Type", "AudioData").Set("Override", "true").Set("EnemyTauntMaxTime", 40.0f);
    // Read after First, so its minimum of 4 comes too late against 3. Its maximum of 30 is the
    // first one found, but Third overrides that with 40.
    AddAudioData("Second", "Wood").Set("EnemyTauntMinTime", 4.0f).Set("EnemyTauntMaxTime", 30.0f);
    AddAudioData("First", "Plain").Set("EnemyTauntMinTime", 3);
    EnterYard();
    const TauntSettings& taunts = AudioDataLoader::GetTauntSettings();
    EXPECT_TRUE(WasHeard("Plain") && !WasHeard("Wood"));
    EXPECT_EQ(taunts.m_enemyMinTime, 3);
    EXPECT_EQ(taunts.m_enemyMaxTime, 40);
    EXPECT_EQ(taunts.m_probability, 0.5f);
}

TEST_F(AmbienceScene, TheWayAlongAPathDrivesTheBed)
{
    AddLoop("Stream", "Ambience", 500).Volume("AmbienceRTPC3", 100);
    AddAudioData("Audio", "Stream");
    DescribePath(m_yard.Entity("Bank", "Path")
                     .Set("PathType", "AmbienceBlend")
                     .SetText("AmbienceRTPC", "AmbienceRTPC3"),
                 { { 0, 0, 0 }, { 40, 0, 0 } });
    EnterYard();
    // The listener is still at x = -10, so the nearest point of the path is its start, where the
    // bed is almost silent.
    EXPECT_LT(ListenAfter().GetLevel(500), 0.01f);
    StandAt({ 40, 0, 0 });
    EXPECT_LT(Listen(0.1f).GetLevel(500), 0.1f) << "not at a jump";
    EXPECT_GT(ListenAfter(1).GetLevel(500), 0.18f);
}
