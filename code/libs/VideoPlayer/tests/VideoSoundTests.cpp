#include "GameDB/NamedData.h"
#include "VideoPlayer/VideoPlayer.h"
#include "VideoPlayer/VideoPlayerAudioTable.h"
#include "VideoPlayer/src/VideoPacer.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "tests/support/DataTest.h"
#include "tests/support/TestSupport.h"

class VideoAudioTableTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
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
        DataTest::TearDown();
    }

    void AddVideo(int index, const char* name)
    {
        m_lookup.AddString(NameKey::MakeIndexed("Cutscene", index), name);
    }
    void AddEvent(int video, int index, const char* name, int frame)
    {
        const int indices[] = { video, index };
        m_lookup.AddString(NameKey::MakeIndexed("Event", indices, 2), name);
        m_lookup.AddInt(NameKey::MakeIndexed("FrameNumber", indices, 2), frame);
    }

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
    EXPECT_EQ(s_subtitles, "/ONE//" + tooLong.substr(0, 254) + "/");
}

TEST(VideoPacer, BendsOrSeeksTheSoundOfALatePicture)
{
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
        const auto correction = VideoPacer::GetCorrection(c.frame, c.pace, 5000, 5000 + c.lateBy);
        EXPECT_NEAR(correction.m_pitchCents.value_or(Unchanged), c.cents, 0.1f) << c.frame << " " << c.lateBy;
        EXPECT_EQ(correction.m_seekTo.value_or(0), c.seeks ? 5040u : 0u) << c.frame << " " << c.lateBy;
    }
}
