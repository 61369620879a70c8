/*
 * Checks the table that ties sounds and subtitles to the frames of a video, and the pacer that
 * keeps sound and picture together. The fixture builds the table's data by hand, with AddVideo and
 * AddEvent, and Load reads it. From there a test finds an entry, posts the events that are due and
 * looks at the entry's counters. Tests that need real playback add sounds to a bank and call Start
 * before they post; the pacer's decisions are also tested alone, as plain numbers.
 */
#include "GameDB/NamedData.h"
#include "VideoPlayer/VideoPlayer.h"
#include "VideoPlayer/VideoPlayerAudioTable.h"
#include "VideoPlayer/src/VideoPacer.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "tests/support/AudioTest.h"

class VideoAudioTableTest : public AudioTest
{
protected:
    // The header must be ready before the lookup begins on it. The subtitles are static and would
    // otherwise carry over from the test before.
    void SetUp() override
    {
        AudioTest::SetUp();
        BmpFontMgr::Init();
        m_header.Init(0, 0, 100);
        m_lookup.Begin(&m_header);
        s_subtitles.clear();
        VideoPlayerAudioTable::Init(&Hooks);
    }
    void TearDown() override
    {
        VideoPlayerAudioTable::Shutdown();
        m_header.Free();
        BmpFontMgr::Shutdown();
        AudioTest::TearDown();
    }

    void AddVideo(int index, const char* name)
    {
        m_lookup.AddString(NameKey::MakeIndexed("Cutscene", index), name);
    }
    // An event's keys carry two indices, that of its video and its own, and name and frame share
    // both.
    void AddEvent(int video, int index, const char* name, int frame)
    {
        const int indices[] = { video, index };
        m_lookup.AddString(NameKey::MakeIndexed("Event", indices, 2), name);
        m_lookup.AddInt(NameKey::MakeIndexed("FrameNumber", indices, 2), frame);
    }

    // The hooks are plain function pointers, so their lambdas cannot capture the fixture and write
    // to a static string instead. A slash stands for a hidden subtitle.
    static inline std::string s_subtitles;
    static constexpr VideoPlayerHooks Hooks = { .m_pfnShowSubtitle = [](const char* id)
                                                { s_subtitles += id; },
                                                .m_pfnHideSubtitle = [] { s_subtitles += "/"; } };
    NamedDataHeader m_header;
    NamedData m_lookup;
};

TEST_F(VideoAudioTableTest, PostsEachEventOnceItsFrameHasCome)
{
    AddVideo(0, "Short");
    AddEvent(0, 0, "First", 0);
    AddEvent(0, 1, "None", 0);
    AddEvent(0, 2, "AfterTheEnd", 0);
    AddVideo(1, "Long");
    // Nine events, of which eight are kept. The one for frame 2 stands behind that for frame 5 and
    // has to wait for it, as events are posted in the order of the list.
    for (int i = 0; const int frame : { 0, 5, 2, 6, 6, 7, 8, 9, 9 })
        AddEvent(1, i++, "Event", frame);
    EXPECT_FALSE(VideoPlayerAudioTable::Load(nullptr));
    ASSERT_TRUE(VideoPlayerAudioTable::Load(&m_lookup));
    EXPECT_FALSE(VideoPlayerAudioTable::Load(&m_lookup));
    EXPECT_EQ(VideoPlayerAudioTable::Find("Shor"), nullptr);

    const struct
    {
        const char* video;
        std::uint32_t frame;
        // "None" ends the list of the first video, so one event is left there. In the second,
        // frame 4 has passed one event, frame 5 three, and frame 99 all eight. Names match
        // whatever their case, but only whole.
        std::uint32_t posted;
    } steps[] = { { "SHORT", 99, 1 }, { "long", 4, 1 }, { "long", 5, 3 }, { "long", 99, 8 } };
    for (const auto& step : steps)
    {
        CutsceneAudioEntry* const entry = VideoPlayerAudioTable::Find(step.video);
        ASSERT_TRUE(entry);
        VideoPlayerAudioTable::PostFrameEvents(entry, step.frame);
        EXPECT_EQ(entry->m_nextEvent, step.posted) << step.video << " " << step.frame;
    }
    EXPECT_FALSE(VideoPlayerAudioTable::IsGameWaiting()) << "for events that could not be posted";
}

TEST_F(VideoAudioTableTest, HoldsThirtyVideos)
{
    for (int i = 0; i < 30; ++i)
        AddVideo(i, "Video");
    EXPECT_TRUE(VideoPlayerAudioTable::Load(&m_lookup));
    VideoPlayerAudioTable::Shutdown();
    AddVideo(30, "Video");
    // The thirty-first video is one too many, and Load ends with a fatal error rather than
    // dropping it.
    EXPECT_THROW(VideoPlayerAudioTable::Load(&m_lookup), FatalError);
}

TEST_F(VideoAudioTableTest, MarkersShowSubtitlesUntilTheSoundEnds)
{
    const std::string tooLong(300, 'A');
    for (const char* label :
         { "one-take-2", "", static_cast<const char*>(nullptr), "Clear", tooLong.c_str() })
    {
        AkCallbackInfo info = { .m_pLabel = label };
        VideoPlayerAudioTable::OnAudioCallback(0, nullptr, AK_Marker, &info);
    }
    AkCallbackInfo end = { .m_playingId = 1 };
    VideoPlayerAudioTable::OnAudioCallback(0, nullptr, AK_EndOfEvent, &end);
    VideoPlayerAudioTable::OnAudioCallback(0, nullptr, AK_EndOfEvent, &end);
    // A label counts up to its first dash and in capitals, so "one-take-2" shows ONE. A long one
    // is cut to 254 characters. After the last text the two ends of the sound hide the subtitle
    // only once.
    EXPECT_EQ(s_subtitles, "/ONE//" + tooLong.substr(0, 254) + "/");
}

TEST_F(VideoAudioTableTest, TheGameWaitsForAllEventsAndThePictureFollowsTheFirst)
{
    m_bank.EventSound("Short", "World", Tone(400, 0.2f));
    m_bank.EventSound("Long", "World", Tone(600, 0.5f));
    Start();
    AddVideo(0, "Video");
    for (int i = 0; const char* event : { "Unknown", "Short", "Long" })
        AddEvent(0, i++, event, 0);
    // Makes the game wait until the sounds of this video are over.
    m_lookup.AddFloat(NameKey::MakeIndexed("GameWaitsUntilAudioEnd", 0), 1);
    VideoPlayerAudioTable::Load(&m_lookup);

    CutsceneAudioEntry* const entry = VideoPlayerAudioTable::Find("Video");
    // The second showing proves that Begin takes the entry back to its first event.
    for (int showing = 0; showing < 2; ++showing)
    {
        VideoPlayerAudioTable::Begin(entry);
        VideoPlayerAudioTable::PostFrameEvents(entry, 0);
        EXPECT_NE(entry->m_firstPlayingId, AK_INVALID_PLAYING_ID);
        // After 0.3 seconds the sound of 0.2 is over and that of 0.5 is not: the picture has
        // nothing left to follow, but the game still waits. After 0.6 both are over. The unknown
        // event must not hold up either.
        Run(0.3f);
        EXPECT_EQ(entry->m_firstPlayingId, AK_INVALID_PLAYING_ID);
        EXPECT_TRUE(VideoPlayer::IsWaitingForAudio());
        Run(0.3f);
        EXPECT_FALSE(VideoPlayer::IsWaitingForAudio());
    }
}

TEST_F(VideoAudioTableTest, ASoundThatRanAheadIsSentBackButNotInAStall)
{
    m_bank.EventSound("Score", "World", Tone(400, 3));
    Start();
    const CutsceneAudioEntry sound = { .m_events = { { "Score" } }, .m_firstPlayingId = Post("Score") };
    VideoPacer pacer;
    pacer.StartFile();
    pacer.BeginUpdate(0);
    Run(1);

    const struct
    {
        std::uint32_t now;
        std::uint32_t pictureTime;
        // Where the sound should stand after the update. The stall and the update 5 ms later leave
        // it at 1000. Then the picture is at 333, and the sound goes back to 333 + 40 = 373.
        AkTimeMs soundTime;
    } updates[] = {
        { 960, 333, 1000 },     // a stall
        { 965, 333, 1000 },     // too soon after the last
        { 1000, 333, 373 },     // late
        { 1030, 999'999, 373 }, // early, and the sound stands still: no hang
    };
    for (const auto& update : updates)
    {
        pacer.BeginUpdate(update.now);
        // Frame 10, because only every tenth frame is looked at for a correction.
        pacer.SyncToAudio(sound, 10, update.pictureTime);
        AkTimeMs position = 0;
        AK::SoundEngine::GetSourcePlayPosition(sound.m_firstPlayingId, &position);
        EXPECT_NEAR(position, update.soundTime, 35) << update.now;
    }
}

TEST(VideoPacer, BendsOrSeeksTheSoundOfALatePicture)
{
    // Stands for a pitch that is left alone, far outside any real value, since 0 cents is an
    // answer of its own.
    constexpr float Unchanged = 9999;
    const struct
    {
        std::uint32_t frame;
        float pace;
        std::uint32_t lateBy;
        float cents;
        bool seeks;
    } cases[] = {
        { 411, 1, 500, Unchanged, false }, // only every tenth frame
        { 400, 1, 20, Unchanged, false },  // too early to know the pace
        { 410, 1, 20, -107.1f, false },
        { 410, 1.05f, 0, 84.5f, false },
        { 10, 1, 40, Unchanged, false }, // too much to bend, too little to seek
        { 10, 1, 41, 0, true },
        { 10, 1.15f, 60, Unchanged, false }, // it is catching up
    };
    for (const auto& c : cases)
    {
        // The sound is `lateBy` ms ahead of a picture at 5000. The pitch is 1200 * log2 of the
        // wanted speed: a pace of 1.05 gives 84.5 cents, and 20 ms at pace 1 gives -107.1, a speed
        // of 0.94. A seek goes to 40 ms after the picture and resets the pitch to 0.
        const auto correction = VideoPacer::GetCorrection(c.frame, c.pace, 5000, 5000 + c.lateBy);
        EXPECT_NEAR(correction.m_pitchCents.value_or(Unchanged), c.cents, 0.1f) << c.frame << " " << c.lateBy;
        EXPECT_EQ(correction.m_seekTo.value_or(0), c.seeks ? 5040u : 0u) << c.frame << " " << c.lateBy;
    }
}
