/*
 * Follows the music of a location: a theme that loops, and shorter pieces that are queued over it
 * by hand, by mission states, by combat or by markers in the music. The control node names these
 * events and has to be complete before EnterYard. The scenes then change the pretend mission or
 * fight, let time run and count what was started. Several end the music and post it again, to show
 * that nothing is left over or doubled.
 */
#include "SoundSceneTest.h"

#include "GameAudio/MusicConductor.h"
#include "LevelMgr/LevelMgr.h"

namespace
{
class MusicScene : public SoundSceneTest
{
protected:
    MusicScene()
    {
        AddLoop("Theme", "Score", 300);
        m_bank.Event("StopTheme").Stop("Theme");
        m_bank.Event("Death").Stop("Theme");
        for (const auto& [name, hertz] :
             { std::pair("First", 400.0f), { "Second", 500.0f }, { "Third", 600.0f } })
            m_bank.EventSound(name, "Score", Tone(hertz, 0.5f, 0.2f));
        m_control.Set("Type", "MusicControl")
            .SetText("StartMusicEvent", "Theme")
            .SetText("StopMusicEvent", "StopTheme")
            .SetText("DeathMusicEvent", "Death");
    }

    // This is set before the constructor's body runs, which is why the body can fill it in.
    LevelData::Node& m_control = m_yard.Add("Music");
};
}

TEST_F(MusicScene, QueuedEventsPlayInTurnAndAThirdTakesTheSecondsPlace)
{
    EnterYard();
    // The theme is already playing, so posting it again starts nothing and gives 0.
    EXPECT_EQ(MusicConductor::PostMusicEvent(Id("Theme")), 0u);
    // First plays at once and Second waits; Third then replaces it, since only one can wait. So
    // 400 Hz fills the first half second and 600 Hz the next, after which the theme is alone again
    // at its full 0.2.
    for (const char* event : { "First", "Second", "Third" })
        MusicConductor::QueueEvent(Id(event));
    const Recording heard = Listen(1.4f);
    EXPECT_TRUE(heard.Between(0.1f, 0.5f).Has(400) && !heard.Between(0.1f, 0.5f).Has(600));
    EXPECT_TRUE(heard.Between(0.7f, 1.0f).Has(600));
    EXPECT_FALSE(WasHeard("Second"));
    EXPECT_NEAR(heard.Last(0.1f).GetLevel(300), 0.2f, 0.01f);

    // An event that does not exist must not block the queue for the next.
    MusicConductor::QueueEvent(Id("Unknown"));
    MusicConductor::QueueEvent(Id("Second"));
    EXPECT_TRUE(ListenAfter().Has(500));
    Leave();
    EXPECT_EQ(CountHeard("StopTheme"), 1);
}

TEST_F(MusicScene, MissionStatesCombatAndCuesQueueTheirEvents)
{
    // Replaces the endless theme by one of 10 seconds, with a marker at 5 that names an event to
    // queue.
    m_bank.Sound("Theme", "Score", Tone(300, 10, 0.2f)).Marker(5000, "Third");
    // Chase stands in both entries, and the first that fits is taken, so Third is not started by
    // the state.
    SetTexts(m_control, "State", { "Ambush,Chase", "Chase" });
    SetTexts(m_control, "Event", { "First", "Third" });
    m_control.SetText("PassiveCombatEvent", "Second");
    EnterYard();

    g_pretend.m_missionState = "Chase";
    Run(1);
    EXPECT_TRUE(CountHeard("First") == 1 && !WasHeard("Third"));
    g_pretend.m_engagedNpcs = 1;
    Run(1);
    // Second lasts half a second, so it starts twice within the second of fighting. One more was
    // already waiting when the fight ended, which makes three.
    g_pretend.m_engagedNpcs = 0;
    Run(2);
    EXPECT_EQ(CountHeard("Second"), 3) << "again and again while the fight lasts, and the one that waited";
    // The runs add up to 5.2 seconds, just past the marker; before this it had not been reached.
    Run(1.2f);
    EXPECT_EQ(CountHeard("Third"), 1);
}

TEST_F(MusicScene, TheNextMissionOfALocationHasItsOwnMusicForAState)
{
    LevelData::Node& next = m_yard.Add("Next").SetText("StartMusicEvent", "Theme");
    for (const auto& [control, event] : { std::pair(&m_control, "First"), { &next, "Second" } })
    {
        SetTexts(*control, "State", { "Chase" });
        SetTexts(*control, "Event", { event });
    }
    EnterYard();
    g_pretend.m_missionState = "Chase";
    Run(1);
    // Hands over the control of the next mission while the state is still Chase. Its event has to
    // be queued although the state itself has not changed.
    MusicConductor::ReadMusicControl(*LevelMgr::FindActiveNamedData("Next"));
    Run(1);
    EXPECT_EQ(CountHeard("First"), 1);
    EXPECT_EQ(CountHeard("Second"), 1);
}

TEST_F(MusicScene, DeathEndsTheMusicAndItsQueue)
{
    EnterYard();
    MusicConductor::QueueEvent(Id("First"));
    MusicConductor::PlayDeathMusic();
    // The second call must do nothing, as the count of Death below shows.
    MusicConductor::PlayDeathMusic();
    EXPECT_EQ(ListenAfter().GetPeak(), 0);
    EXPECT_EQ(CountHeard("Death"), 1);

    // As the mission's restart does. Then the switch.
    MusicConductor::PostMusicEvent(MusicConductor::GetCurrentMusicEvent());
    // Switching the music off silences the theme, and switching it on brings it back without
    // another post.
    for (const bool isOn : { true, false, true })
    {
        g_audioSwitches.m_musicOn = isOn;
        EXPECT_EQ(ListenAfter(1.1f).Has(300), isOn);
    }
    EXPECT_FALSE(WasHeard("First"));
}

TEST_F(MusicScene, MusicThatNoEventEndsIsNotHeardTwice)
{
    // With these texts empty there is no event that could stop the music, so each of the three
    // ways to end it has to stop the sounds itself.
    for (const char* key : { "StopMusicEvent", "DeathMusicEvent", "MissionFailMusicEvent" })
        m_control.Unset(key).SetText(key, "");
    AddLoop("Fight", "Score", 700);
    EnterYard();
    for (void (*const end)() :
         { MusicConductor::Reset, MusicConductor::PlayDeathMusic, MusicConductor::PlayMissionFailMusic })
    {
        MusicConductor::QueueEvent(Id("Fight"));
        EXPECT_TRUE(ListenAfter().Has(700));
        end();
        MusicConductor::PostMusicEvent(MusicConductor::GetCurrentMusicEvent());
        const Recording heard = ListenAfter(1.2f);
        // A theme that still played from before would be added to the new one, and the level would
        // no longer be 0.2.
        EXPECT_NEAR(heard.GetLevel(300), 0.2f, 0.01f);
        EXPECT_FALSE(heard.Has(700)) << "what played from the queue";
    }
}

TEST_F(MusicScene, AFightLeavesRoomForOtherMusicAndNothingForTheNextTry)
{
    m_control.SetText("PassiveCombatEvent", "Second");
    EnterYard();
    g_pretend.m_engagedNpcs = 1;
    Run(0.2f);
    // Combat keeps asking for Second, but a piece from elsewhere has to get its turn in between,
    // within a second.
    MusicConductor::QueueEvent(Id("First"));
    Run(1);
    EXPECT_EQ(CountHeard("First"), 1);

    MusicConductor::PlayDeathMusic();
    Run(0.5f);
    g_pretend.m_engagedNpcs = 0;
    // Clears the record after the fight, so that a Second found below can only come from the new
    // try.
    ClearSounds();
    MusicConductor::PostMusicEvent(MusicConductor::GetCurrentMusicEvent());
    Run(1);
    EXPECT_FALSE(WasHeard("Second"));
}
