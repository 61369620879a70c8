/*
 * Drives the sound engine through its calls and judges it by what can be heard and by the
 * callbacks that arrive. A fixture test first describes sounds and events in m_bank, then starts
 * the engine, posts events and moves time on with Run, whose recording is measured for tones by
 * their frequency. A plain tone is expected at level 0.5, so the other expected levels are 0.5
 * times the factors under test. PostAndWatch makes Note append to m_calls, and comparing that text
 * checks the number and the order of callbacks at once. The last test lets the real worker take
 * the place of Run.
 */
#include "SoundEngine/SoundEngine.h"

#include "tests/support/AudioTest.h"

using namespace AK::SoundEngine;

// The ids that the game and its banks hold in place of names.
TEST(SoundEngine, MakesTheIdsThatTheBanksKnow)
{
    const struct
    {
        const char* name;
        AkUniqueID id;
    } cases[] = {
        { "Init", 0x50C63A23 },
        { "Pause_All", 0xE6517101 },
        { "Resume_All", 0xDB54B788 },
        { "fe_speech", 0xEF174293 },
        { "FE_SFX", 0x51D65F5E },
        { "", 0 },
        { nullptr, 0 },
    };
    // An empty name and a null one both give 0, the value that a refused post returns too.
    for (const auto& c : cases)
        EXPECT_EQ(AK::SoundEngine::GetIDFromString(c.name), c.id) << (c.name ? c.name : "null");
}

namespace
{
class SoundEngineTest : public AudioTest
{
protected:
    // Its callbacks are written down in m_calls.
    AkPlayingID PostAndWatch(const char* event)
    {
        // The fixture itself goes along as the cookie, which is how the static Note finds the
        // m_calls of the running test.
        return PostEvent(Id(event), Object, AK_EndOfEvent | AK_Marker, Note, this);
    }

    static void Note(AkCallbackType type, AkCallbackInfo* info)
    {
        std::string& calls = static_cast<SoundEngineTest*>(info->m_pCookie)->m_calls;
        if (type == AK_Marker)
            calls += info->m_pLabel + ("@" + std::to_string(info->m_position)) + " ";
        else
            calls += type == AK_EndOfEvent ? "end " : "item ";
    }

    static AkTimeMs GetPosition(AkPlayingID playing)
    {
        // The -1 stays when the engine has no position to give, so callers can tell a finished
        // sound from one at its start.
        AkTimeMs position = -1;
        GetSourcePlayPosition(playing, &position);
        return position;
    }

    std::string m_calls;
};
}

TEST_F(SoundEngineTest, PlaysASoundToItsEndFromBankOrStream)
{
    // The stream is longer than its ring and than a granule of its file.
    m_bank.EventSound("InBank", "World", Tone(440, 2.5f)).Marker(0, "first").Marker(2000, "second");
    m_bank.EventSound("Streamed", "World", Tone(440, 2.5f))
        .Marker(0, "first")
        .Marker(2000, "second")
        .Streamed();
    Start();
    for (const char* event : { "InBank", "Streamed" })
    {
        SCOPED_TRACE(event);
        m_calls.clear();
        const AkPlayingID playing = PostAndWatch(event);
        EXPECT_EQ(GetPosition(playing), 0);

        // The two runs reach 1.9 s and 2.48 s of a 2.5 s tone, on either side of the marker at
        // 2000 ms. The third reaches 2.58 s, and its last 0.05 s lies wholly after the end.
        EXPECT_NEAR(Run(1.9f).GetLevel(440), 0.5f, 0.01f);
        EXPECT_NEAR(GetPosition(playing), 1900, 15);
        EXPECT_EQ(m_calls, "first@0 ");
        EXPECT_NEAR(Run(0.58f).GetLevel(440), 0.5f, 0.01f);
        EXPECT_EQ(m_calls, "first@0 second@2000 ");
        EXPECT_EQ(Run(0.1f).Last(0.05f).GetPeak(), 0);
        EXPECT_EQ(m_calls, "first@0 second@2000 end ");
        EXPECT_EQ(GetPosition(playing), -1);
    }
}

TEST_F(SoundEngineTest, LoopsWithoutAGapAndSeeks)
{
    // 0.3 s holds 120 whole periods of 400 Hz, so the wave joins up at the seam and a gap would
    // show as a lower level.
    m_bank.EventSound("InBank", "World", Tone(400, 0.3f)).Loop().Marker(100, "round");
    m_bank.EventSound("Streamed", "World", Tone(400, 0.3f)).Loop().Marker(100, "round").Streamed();
    m_bank.EventSound("RiseInBank", "World", Sweep(200, 1000, 8)).Marker(1000, "skipped").Marker(5050, "met");
    m_bank.EventSound("RiseStreamed", "World", Sweep(200, 1000, 8))
        .Marker(1000, "skipped")
        .Marker(5050, "met")
        .Streamed();
    Start();
    for (const char* event : { "InBank", "Streamed" })
    {
        m_calls.clear();
        PostAndWatch(event);
        EXPECT_NEAR(Run(1.2f).GetLevel(400), 0.5f, 0.01f) << event;
        StopAll(Object);
        EXPECT_LT(Run(0.1f).GetPeak(), 1e-6f);
        // The marker comes at 0.1, 0.4, 0.7 and 1.0 s of the 1.2 s. The stop comes before the
        // fifth, due at 1.3 s.
        EXPECT_EQ(m_calls, "round@100 round@100 round@100 round@100 end ");
    }
    for (const char* event : { "RiseInBank", "RiseStreamed" })
    {
        m_calls.clear();
        const AkPlayingID playing = PostAndWatch(event);
        Run(0.2f);
        SeekOnEvent(event, Object, 5000);
        // The sweep climbs 100 Hz a second, so pitch tells position: from 5.0 to 5.1 s it passes
        // from 700 to 710 Hz, 705 on average. The jump from 0.2 s leaps over the marker at 1000
        // ms, which must stay silent.
        EXPECT_GT(Run(0.1f).GetLevel(705), 0.4f) << event;
        EXPECT_NEAR(GetPosition(playing), 5100, 15);
        // 9000 ms lies beyond the 8 s of the sound, and such a seek ends it.
        SeekOnEvent(event, Object, 9000);
        Run(0.05f);
        EXPECT_EQ(m_calls, "met@5050 end ");
    }
}

TEST_F(SoundEngineTest, EveryPlayingIdEndsOnceUnlessItsCallbackIsCancelled)
{
    m_bank.Event("Empty");
    m_bank.Event("Dangling").Play("NoSuchSound");
    m_bank.EventSound("Lost", "World", Tone(440, 1)).Spoken();
    m_bank.EventSound("Long", "World", Tone(440, 1)).Loop();
    ASSERT_TRUE(m_sound.Save(m_folder / ""));
    // The package has to go after Save has written it and before the engine starts, so that the
    // spoken "Lost" is known to the bank but its stream is not found.
    std::filesystem::remove(m_folder / SoundFolder + "QV2_English.pck");
    StartOnSavedFiles();

    for (const char* event : { "Empty", "Dangling", "Lost" })
    {
        m_calls.clear();
        EXPECT_NE(PostAndWatch(event), 0u);
        EXPECT_EQ(m_calls, "") << "never inside the call";
        Run(0.05f);
        EXPECT_EQ(m_calls, "end ") << event;
    }
    EXPECT_TRUE(WasLogged("Stream " + std::to_string(Id("Lost")) + " is missing"));

    m_calls.clear();
    EXPECT_EQ(PostAndWatch("Unknown"), 0u);
    EXPECT_EQ(PostEvent(Id("Long"), Object + 1), 0u);
    // Since no callback comes inside the post itself, cancelling straight afterwards is early
    // enough even for an event that has nothing to play.
    CancelEventCallback(PostAndWatch("Empty"));
    CancelEventCallback(PostAndWatch("Long"));
    // Cancelling silences the callback alone; the sound plays on until StopAll.
    EXPECT_TRUE(Run(0.1f).Has(440));
    StopAll();
    Run(0.1f);
    EXPECT_EQ(m_calls, "");
}

TEST_F(SoundEngineTest, StopsFadeAndKeepToTheirObject)
{
    m_bank.EventSound("Low", "World", Tone(300, 1)).Loop();
    m_bank.EventSound("High", "World", Tone(500, 1)).Loop();
    m_bank.Event("StopHere").Stop("World");
    m_bank.Event("StopEverywhere").StopEverywhere("Master");
    Start();
    AudioManager::PostEventByName("High");
    PostAndWatch("Low");
    Run(0.1f);

    AudioManager::StopEvent(Id("Low"), Object, 1000);
    // Half way through the fade of 1000 ms the level is half of 0.5. The playing id ends when the
    // fade is over, not when the stop is asked for: nothing at 0.95 s, "end " by 1.05 s.
    EXPECT_NEAR(Run(0.95f).Between(0.45f, 0.55f).GetLevel(300), 0.25f, 0.02f);
    EXPECT_EQ(m_calls, "");
    Run(0.1f);
    EXPECT_EQ(m_calls, "end ");

    Post("Low");
    // Both sounds are on "World", but "High" was posted without naming Object, so a stop that is
    // posted on Object must leave it alone.
    Post("StopHere");
    const Recording heard = Run(0.1f);
    EXPECT_TRUE(!heard.Has(300) && heard.Has(500));
    Post("StopEverywhere");
    EXPECT_EQ(Run(0.1f).GetPeak(), 0);
}

TEST_F(SoundEngineTest, APausedBusHoldsItsSoundsWhereTheyAre)
{
    m_bank.EventSound("Rise", "World", Sweep(200, 1000, 8)).Streamed();
    m_bank.Event("MenuOpens").Pause("World");
    m_bank.Event("MenuCloses").Resume("World");
    m_bank.Event("Pause_All").Pause("Master");
    m_bank.Event("Resume_All").Resume("Master");
    Start();
    PostAndWatch("Rise");
    Run(1);

    // Pausing twice and resuming once must let the sound go on: pauses of one bus are not counted.
    Post("MenuOpens");
    Post("MenuOpens");
    for (const AudioPauseRequest request : { AUDIO_PAUSE, AUDIO_RESUME })
    {
        AudioManager::RequestPause(request);
        // It is silent in both rounds, because lifting the game's pause does not lift the one that
        // "MenuOpens" put on "World".
        EXPECT_EQ(Run(1).GetPeak(), 0);
        EXPECT_EQ(AudioManager::IsPaused(), request == AUDIO_PAUSE);
    }
    Post("MenuCloses");
    // One second had played before the pause, so the sweep goes on from 300 Hz to 310. Had it run
    // on through the two silent seconds, it would be above 500 Hz by now.
    EXPECT_GT(Run(0.1f).GetLevel(305), 0.4f);

    // Its fade would never be over.
    AudioManager::StopEvent(Id("Rise"), Object, 1000);
    Post("MenuOpens");
    Run(0.02f);
    EXPECT_EQ(m_calls, "end ");
}

TEST_F(SoundEngineTest, ParametersSetVolumeAndPitch)
{
    m_bank.EventSound("Tune", "Music", Tone(400, 1)).Loop().Gain(0.8f).Volume("Fade", 1).Pitch("Speed");
    m_bank.Event("Mute").Mute("Master");
    Start();
    Post("Tune");
    // Measuring the last half of the run alone leaves the change 0.1 s to settle.
    const auto getLevel = [&](float hertz = 400) { return Run(0.2f).Last(0.1f).GetLevel(hertz); };
    EXPECT_NEAR(getLevel(), 0.4f, 0.01f);
    SetRTPCValue(Id("FE_Music"), 50);
    SetRTPCValue(Id("Fade"), 0.5f);
    // 0.5 * 0.8 gives the 0.4 above; 50 for "FE_Music" and 0.5 for "Fade" halve it once each, to
    // 0.1.
    EXPECT_NEAR(getLevel(), 0.1f, 0.01f);
    SetRTPCValue(Id("Fade"), 7, Object);
    EXPECT_EQ(SetRTPCValue(Id("Fade"), NAN, Object), AK_InvalidParameter);
    // The object's own value outranks the global 0.5, and 7 counts as no more than 1: 0.4 * 0.5 *
    // 1 = 0.2. The refused NAN leaves that value in force.
    EXPECT_NEAR(getLevel(), 0.2f, 0.01f);
    SetObjectObstructionAndOcclusion(Object, 0, 0.2f, 1);
    SetRTPCValue(Id("Speed"), 1200);
    // 1200 cents are an octave, so the tone has moved from 400 to 800 Hz, and the obstruction and
    // occlusion leave a quarter of 0.2.
    EXPECT_NEAR(getLevel(800), 0.05f, 0.01f);
    Post("Mute");
    EXPECT_EQ(getLevel(800), 0);
}

TEST_F(SoundEngineTest, SoundsComeFromTheirPlace)
{
    m_bank.EventSound("Hum", "World", Tone(400, 1)).Loop().Range(21);
    Start();
    Post("Hum");
    // Without a place a sound is centred and at full level. With one, the far ear gets a fifth of
    // the near one. At 11 of a range of 21 half is left, and at 22 nothing. Of several places the
    // nearest counts: in the last case that is the one at 11 on the right, and the others add
    // nothing.
    const struct
    {
        Vec3 front;
        std::vector<AkSoundPosition> places;
        float left;
        float right;
    } cases[] = {
        { { 0, 0, 1 }, {}, 0.5f, 0.5f },
        { { 0, 0, 1 }, { { { -1, 0, 0 } } }, 0.5f, 0.1f },
        { { 0, 0, -1 }, { { { -1, 0, 0 } } }, 0.1f, 0.5f },
        { { 1, 0, 0 }, { { { 0, 0, 11 } } }, 0.25f, 0.05f },
        { { 0, 0, 1 }, { { { 22, 0, 0 } } }, 0, 0 },
        { { 0, 0, 1 }, { { { -30, 0, 0 } }, { { 11, 0, 0 } }, { { 0, 0, 15 } } }, 0.05f, 0.25f },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        AudioManager::SetListener(c.front, { 0, 1, 0 }, {});
        SetMultiplePositions(Object, c.places.data(), static_cast<std::uint16_t>(c.places.size()));
        const Recording heard = Run(0.2f).Last(0.1f);
        EXPECT_NEAR(heard.GetLevel(400, Recording::Left), c.left, 0.02f);
        EXPECT_NEAR(heard.GetLevel(400, Recording::Right), c.right, 0.02f);
    }

    UnregisterGameObj(Object);
    EXPECT_NEAR(Run(0.1f).GetLevel(400, Recording::Right), 0.25f, 0.02f) << "it plays on where it was";
}

TEST_F(SoundEngineTest, ChoicesFollowSwitchesAndStates)
{
    m_bank.Sound("Walking", "World", Tone(300, 0.1f));
    m_bank.Sound("Running", "World", Tone(400, 0.1f));
    m_bank.Switch("Step", "Speed", { { "Run", "Running" }, { "Fly", "Step" }, { Any, "Walking" } });
    m_bank.Event("Step").Play("Step");
    m_bank.Sound("Calm", "Music", Tone(500, 1)).Loop();
    m_bank.Sound("Fight", "Music", Tone(600, 1)).Loop().Streamed();
    m_bank.State("Score", "Mood", { { "Combat", "Fight" }, { Any, "Calm" } });
    m_bank.Event("Music").Play("Score");
    m_bank.Event("ToCombat").SetState("Mood", "Combat");
    Start();

    // "Fly" leads in a circle.
    for (const auto& [speed, hertz] : { std::pair("Run", 400.0f), { "Crawl", 300.0f }, { "Fly", 300.0f } })
    {
        // "Crawl" is not in the list and falls to Any. "Fly" names the switch itself, and has to
        // end at the Any choice too instead of going round for ever.
        SetSwitch(Id("Speed"), Id(speed), Object);
        Post("Step");
        // The 0.1 s tone is over before the next round; spread over 0.12 s its 0.5 averages about
        // 0.42, hence the low bound.
        EXPECT_GT(Run(0.12f).GetLevel(hertz), 0.4f) << speed;
    }

    PostAndWatch("Music");
    SetState(Id("Mood"), Id("Tense"));
    EXPECT_NEAR(Run(0.2f).GetLevel(500), 0.5f, 0.01f);
    Post("ToCombat");
    const Recording heard = Run(0.7f);
    // Around 0.25 s both tones are at half level, the middle of a crossfade, and by 0.6 s the old
    // one is gone. The playing id lives through the change, so no "end " comes until the event is
    // stopped.
    EXPECT_NEAR(heard.Between(0.2f, 0.3f).GetLevel(500), 0.25f, 0.03f);
    EXPECT_NEAR(heard.Between(0.2f, 0.3f).GetLevel(600), 0.25f, 0.03f);
    EXPECT_FALSE(heard.Last(0.1f).Has(500));
    EXPECT_EQ(m_calls, "");
    AudioManager::StopEvent(Id("Music"), Object);
    Run(0.02f);
    EXPECT_EQ(m_calls, "end ");
}

TEST_F(SoundEngineTest, ASequencePlaysItsItemsInTurnAndMetersThem)
{
    m_bank.Sound("Loud", "Speech", Tone(300, 0.3f));
    m_bank.Sound("Soft", "Speech", Tone(500, 0.3f, 0.05f));
    m_bank.Dialogue("Cries").Path({ "Troll", "DEATH" }, "Loud").Path({ Any, "SML" }, "Soft");
    Start();
    // No path fits "Elf" with "DEATH". "Troll" with "SML" has to fall back to the path that starts
    // with Any, although "Troll" has a path of its own.
    const auto resolve = [](const char* voice, const char* line)
    {
        const AkUniqueID arguments[] = { Id(voice), Id(line) };
        return DynamicDialogue::ResolveDialogueEvent(Id("Cries"), arguments, 2);
    };
    const auto getMeter = []
    {
        // None of the expected values is 1, so a query that writes nothing fails the test.
        float level = 1;
        Query::RTPCValue_type type;
        Query::GetRTPCValue(Id("Character_Speech_Volume"), Object, level, type);
        return level;
    };

    const AkPlayingID sequence =
        DynamicSequence::Open(Object, AK_EndOfEvent | AK_EndOfDynamicSequenceItem, Note, this);
    DynamicSequence::Playlist* const playlist = DynamicSequence::LockPlaylist(sequence);
    for (const AkUniqueID node :
         { resolve("Troll", "DEATH"), resolve("Elf", "DEATH"), resolve("Troll", "SML") })
        playlist->Enqueue(node);
    DynamicSequence::UnlockPlaylist(sequence);
    DynamicSequence::Play(sequence);

    EXPECT_TRUE(Run(0.3f).Has(300));
    // The meter is in decibels: amplitude 0.5 is about -6 and 0.05 about -26, while -48 is what it
    // shows in silence.
    EXPECT_NEAR(getMeter(), -6, 0.5f);
    EXPECT_TRUE(Run(0.3f).Has(500));
    EXPECT_NEAR(getMeter(), -26, 0.5f);
    Run(0.2f);
    EXPECT_EQ(getMeter(), -48);
    // The item that resolved to no sound is reported as well, yet takes no time: the second tone
    // follows the first directly. The sequence itself stays open after its last item and ends only
    // through Close.
    EXPECT_EQ(m_calls, "item item item ");
    DynamicSequence::Close(sequence);
    Run(0.02f);
    EXPECT_EQ(m_calls, "item item item end ");
    EXPECT_EQ(DynamicSequence::Play(sequence), AK_Fail);
}

TEST_F(SoundEngineTest, GoesOnWhenTheHeapIsFull)
{
    m_bank.EventSound("InBank", "World", Tone(400, 0.1f));
    m_bank.EventSound("Streamed", "World", Tone(400, 0.1f)).Streamed();
    Start();
    // The room left grows as 0, 100, 225, 381 and so on, in fine steps where the smallest
    // allocations fail and wider ones later.
    for (std::uint32_t room = 0; room < 80'000; room += 100 + room / 4)
    {
        // The ballast takes the largest free block but for the room and 64 bytes, rounded down to
        // a multiple of 16.
        void* const ballast = MemMgr::Alloc(16, (MemMgr::GetLargestFreeBlock(HEAP_AUDIO) - room - 64) & ~15u,
                                            "Ballast", HEAP_AUDIO);
        m_calls.clear();
        const int posted = (PostAndWatch("InBank") != 0) + (PostAndWatch("Streamed") != 0);
        Run(0.2f);
        MemMgr::Free(ballast, HEAP_AUDIO);
        Run(0.2f);
        // A refused post returns 0 and owes no callback; an accepted one owes exactly one "end ",
        // even if memory ran out afterwards. The second run, with the ballast gone, gives late
        // ones time to arrive.
        EXPECT_EQ(m_calls.size(), posted * strlen("end ")) << room;
    }
}

// The one test with the real worker and whatever device the machine has, or none.
TEST_F(SoundEngineTest, TheWorkerPlaysInRealTimeAndEndsInTheMiddleOfAnything)
{
    // The amplitude of 0 keeps the machine quiet while the test runs.
    m_bank.EventSound("Short", "World", Tone(400, 0.3f, 0)).Streamed();
    m_bank.EventSound("Long", "World", Tone(400, 1, 0)).Streamed().Loop();
    m_sound.Bank("Other");
    Start();
    SoundWorker::Start();
    PostAndWatch("Short");
    // Waits at least 30 s before giving up, since real time depends on the machine.
    for (int frame = 0; frame < 3000 && m_calls.empty(); ++frame, Sleep(10))
        AudioManager::Update();
    EXPECT_EQ(m_calls, "end ");

    PostAndWatch("Long");
    AudioManager::LoadBank(Id("Other"), AK_DEFAULT_POOL_ID, true);
    Sleep(50);
    Stop();
    // This "end " is still that of "Short", as m_calls was not cleared: Stop cuts the loop off
    // without reporting it.
    EXPECT_EQ(m_calls, "end ");
    EXPECT_EQ(Post("Long"), 0u);
}
