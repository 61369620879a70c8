/*
 * Plays videos in the running game and checks what is seen, heard and left behind. Most films are
 * written on the spot in plain colours, so that one sampled pixel tells which part is showing; the
 * others use the sample film with its sound and subtitles. Time moves in steps of 33 ms, about one
 * picture of a video, which is why the tests can count steps to know where a video stands. The
 * last tests check that the story goes on after a film, be it whole, damaged or missing.
 */
#include "Base/MemMgr.h"
#include "Game/Game.h"
#include "GameAudio/FEMusic.h"
#include "GameAudio/Subtitles.h"
#include "GameUtils/Language.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "SampleData/Content/Film.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/VideoWriter.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "tests/scene/SceneTest.h"
#include "tests/support/Recording.h"

#include <filesystem>

namespace
{
constexpr std::uint32_t Red = 0xD02020, Green = 0x20C040, Blue = 0x2030E0, White = 0xFFFFFF;
constexpr char VideoFolder[] = "data/export/video/hd/";

// Each colour for so many frames, with a white corner at the top left.
void SaveVideo(const std::string& name, std::initializer_list<std::uint32_t> colours, int frames,
               int size = 64)
{
    // The corner takes a quarter of each side, 16 of 64 pixels. It shows a picture that is upside
    // down or mirrored, and lies away from the place that Shows samples.
    VideoWriter video(size, size);
    for (const std::uint32_t colour : colours)
        for (int frame = 0; frame < frames; ++frame)
            video.AddFrame(Picture(size, size,
                                   [&](int x, int y) { return std::max(x, y) < size / 4 ? White : colour; }));
    ASSERT_TRUE(video.Save(".", name));
}

// Compares the three channels one by one and lets each be off by 4, as the coding of the video
// does not keep colours exactly.
testing::AssertionResult IsColour(std::uint32_t found, std::uint32_t expected)
{
    for (const int shift : { 0, 8, 16 })
        if (abs(int(found >> shift & 255) - int(expected >> shift & 255)) > 4)
            return testing::AssertionFailure()
                   << (testing::Message() << std::hex << found << " for " << expected);
    return testing::AssertionSuccess();
}
}

class VideoScene : public SceneTest
{
protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        SetFrameTime(33);
    }
    void TearDown() override
    {
        // A test may leave its video playing or waiting in the queue, so the player is stopped
        // while the game is still there.
        VideoPlayer::Stop();
        SceneTest::TearDown();
    }

    // The menus would be drawn over the video.
    static void LeaveTheMenus()
    {
        Location nowhere;
        Enter(nowhere);
    }

    // Takes four frames of the video.
    static testing::AssertionResult Shows(std::uint32_t colour)
    {
        return IsColour(TakePicture("video").At(0.98f, 0.5f), colour);
    }

    // Gives up after 1000 steps, so a video that does not end fails the test instead of hanging
    // it.
    static int CountFramesToTheEnd()
    {
        int frames = 0;
        for (; VideoPlayer::IsPlaying() && frames < 1000; ++frames)
            Step();
        return frames;
    }

    static void StartStoryFilm() { MissionMgr::RunFlowAction(MissionMgr::FindStoryNode(FilmName)); }
    static bool ReachesTheNextMission()
    {
        return RunUntil([] { return LevelMgr::GetMissionName() == std::string("mis_10_c_velsa_gorvath"); });
    }
};

TEST_F(VideoScene, ShowsItsPicturesUprightAndInOrder)
{
    LeaveTheMenus();
    SaveVideo("Colours", { Red, Green, Blue }, 30);
    const std::uint32_t missionHeap = MemMgr::GetUsed(HEAP_MISSION);
    // The file was saved with another extension: the player must replace the one it is given.
    ASSERT_NE(VideoPlayer::Play("Colours.avi", false, false), 0);
    const ScreenPicture first = TakePicture("video");
    // The white corner reaches down to 0.25 of the height. White at 0.2 and red at 0.8 mean
    // upright; red at the right edge means not mirrored.
    EXPECT_TRUE(IsColour(first.At(0.01f, 0.2f), White));
    EXPECT_TRUE(IsColour(first.At(0.01f, 0.8f), Red));
    EXPECT_TRUE(IsColour(first.At(1, 0.2f), Red));
    Step(30);
    EXPECT_TRUE(Shows(Green));
    Step(30);
    EXPECT_TRUE(Shows(Blue));
    // 90 pictures and one step to find the end make 91. Three pictures taken at four steps each
    // and twice 30 steps have used 72.
    EXPECT_EQ(CountFramesToTheEnd(), 91 - 72);
    EXPECT_EQ(MemMgr::GetUsed(HEAP_MISSION), missionHeap);
    // The last picture must not stay on the screen once the video is over.
    EXPECT_FALSE(Shows(Blue));
}

TEST_F(VideoScene, PlaysItsQueueAndPrefersTheLanguage)
{
    LeaveTheMenus();
    EXPECT_EQ(VideoPlayer::Play("Missing", false, false), 0);
    EXPECT_FALSE(VideoPlayer::IsPlaying());

    // The two files of the same name differ in colour: green can only come from the folder of the
    // language.
    SaveVideo("Spoken", { Red }, 6);
    SaveVideo(GetCurrentLanguage() + std::string("/Spoken"), { Green }, 6);
    // One blue picture after seven red ones marks the end of a round.
    SaveVideo("Loop", { Red, Red, Red, Red, Red, Red, Red, Blue }, 1, 32);
    const int id = VideoPlayer::Play("Spoken", false, false);
    EXPECT_EQ(VideoPlayer::Play("Loop", false, true), id + 1);
    VideoPlayer::Play("Spoken", false, false);
    EXPECT_TRUE(Shows(Green));
    Step(3);
    EXPECT_TRUE(Shows(Red));
    Step();
    EXPECT_TRUE(Shows(Blue)) << "the frame in which it finds its end shows no older picture";
    // The loop has begun again. Had the queue moved on, the waiting video would show green.
    EXPECT_TRUE(Shows(Red));

    VideoPlayer::Stop();
    EXPECT_FALSE(VideoPlayer::IsPlaying());
    // Windows does not delete a file that the player holds open without sharing it for that, so
    // this shows that Stop has closed both.
    for (const std::string& name : { GetCurrentLanguage() + std::string("/Spoken"), std::string("Loop") })
        EXPECT_TRUE(DeleteFileA((VideoFolder + name + ".vp6").c_str())) << name << " is still open";
}

TEST_F(VideoScene, IsBlackWithoutTheDeviceAndThenBeginsAgain)
{
    LeaveTheMenus();
    SaveVideo("Colours", { Red, Green }, 10);
    VideoPlayer::Play("Colours", false, false);
    Step(12);
    VideoPlayer::SetPaused(true);
    // Far more steps than the 20 pictures need: a video that ran on while paused would be over by
    // now.
    Step(50);
    EXPECT_TRUE(Shows(0));
    VideoPlayer::SetPaused(false);
    VideoPlayer::RequestRestart();
    EXPECT_TRUE(Shows(Red));
    // It starts from the first picture again, so all 20 and the step that finds the end are to
    // come, less the four that Shows took.
    EXPECT_EQ(CountFramesToTheEnd(), 21 - 4);
}

TEST_F(VideoScene, CanBeSkippedOnceItWasSeen)
{
    Enter();
    const struct
    {
        const char* name;
        bool isSkipped;
    } showings[] = { { "Story", false }, { "Logo1", false }, { "Logo1", false }, { "Story", true } };
    // The second showing of Story can be skipped, since the first has been seen, but Logo1 cannot
    // be even then. Each video has 60 pictures, so fewer than 10 steps to the end after the key
    // means that it was cut short.
    for (const auto& showing : showings)
    {
        SaveVideo(showing.name, { Blue }, 60, 16);
        VideoPlayer::Play(showing.name, false, false);
        Step(5);
        EXPECT_EQ(Game::GetState(), GAME_VIDEO_PLAYBACK);
        Press(VK_ESCAPE);
        EXPECT_EQ(CountFramesToTheEnd() < 10, showing.isSkipped) << showing.name;
        Step(3);
        EXPECT_EQ(Game::GetState(), GAME_PLAYING);
    }
}

TEST_F(VideoScene, TheOfferToSkipEndsWithItsVideo)
{
    Enter();
    Subtitles::SetEnabled(true);
    const auto isOffered = []
    { return CeFrontEndMgr::IsScreenActive(CeFrontEndMgr::FindScreen("ScreenSkipMovie")); };
    // A first showing, though stopped at once, makes the film one that was seen; only then is the
    // skip offered in the second.
    VideoPlayer::Play(FilmName, false, false);
    VideoPlayer::Stop();
    VideoPlayer::Play(FilmName, false, false);
    Step(45);
    EXPECT_TRUE(isOffered());
    TakePicture("film with its offer");
    CountFramesToTheEnd();
    Run(1);
    EXPECT_FALSE(isOffered());
}

TEST_F(VideoScene, TheFilmHasItsSoundAndItsSubtitle)
{
    Enter();
    Subtitles::SetEnabled(true);
    VideoPlayer::Play(FilmName, false, false);
    Step(15);
    EXPECT_EQ(CountHeard("Play_CS11"), 1);
    EXPECT_FALSE(Subtitles::IsShown());
    Step(25);
    // Sound and subtitle come at different times: after 15 steps the sound has begun without a
    // line, and after 40 the first line is up.
    EXPECT_STREQ(Subtitles::GetText(), GetFilmLines()[0].m_pId);
    TakePicture("film subtitle");

    VideoPlayer::RequestRestart();
    Step(10);
    // A restart posts the sound anew, so it is heard a second time, and the line of the first run
    // has to go.
    EXPECT_EQ(CountHeard("Play_CS11"), 2);
    EXPECT_FALSE(Subtitles::IsShown()) << "its sound has begun again too";
    EXPECT_TRUE(RunUntil(Subtitles::IsShown, 2));
    CountFramesToTheEnd();
    EXPECT_FALSE(Subtitles::IsShown());
    EXPECT_TRUE(WasHeard("End_Cutscene"));
}

TEST_F(VideoScene, SkippingEndsSoundAndSubtitle)
{
    FEMusic::UnloadBank(); // or the menu's music would fill the silence
    AK::SoundEngine::StopAll();
    Subtitles::SetEnabled(true);
    VideoPlayer::Play(FilmName, false, false);
    ASSERT_TRUE(RunUntil(Subtitles::IsShown, 2));
    EXPECT_GT(Listen(0.2f).GetPeak(), 0.02f);
    VideoPlayer::Stop();
    // Leaves the sound 0.3 seconds to fade; the last 0.1 of the 0.4 must be fully silent.
    EXPECT_EQ(Listen(0.4f).Last(0.1f).GetPeak(), 0);
    EXPECT_FALSE(Subtitles::IsShown());
    EXPECT_TRUE(IsInMainMenu());
}

TEST_F(VideoScene, TheProgramMayEndInTheMiddle)
{
    // One film is playing and one is waiting when the game goes down, so both have to be given up.
    VideoPlayer::Play(FilmName, false, false);
    VideoPlayer::Play(FilmName, false, false);
    Step(3);
    Restart();
    EXPECT_FALSE(VideoPlayer::IsPlaying());
}

TEST_F(VideoScene, TheStoryGoesOnAfterItsFilm)
{
    Enter();
    StartStoryFilm();
    ASSERT_TRUE(RunUntil(VideoPlayer::IsPlaying));
    Step(100);
    const ScreenPicture night = TakePicture("film");
    // A night scene: over 40 per cent of the pixels have clearly more blue than red. The moon is
    // told by its red channel, the top byte.
    EXPECT_GT(night.GetShare([](int red, int, int blue) { return blue > red + 20; }), 0.4f);
    EXPECT_GT(night.At(0.62f, 0.24f) >> 16, 150u) << "the moon";
    EXPECT_TRUE(ReachesTheNextMission());
}

TEST_F(VideoScene, TheStoryGoesOnAfterADamagedOrMissingFilm)
{
    const std::string path = VideoFolder + std::string(FilmName) + ".vp6";
    // The sizes go down because each round works on the file that the last one left. 50'000 bytes
    // end the film early, 20 do not even hold its first chunk, and the removal comes last since a
    // missing file cannot be resized.
    for (const int size : { 50'000, 20, -1 })
    {
        Enter();
        if (size < 0)
            std::filesystem::remove(path);
        else
            std::filesystem::resize_file(path, size);
        StartStoryFilm();
        EXPECT_TRUE(ReachesTheNextMission()) << size;
    }
}
