/*
 * Plays the front end by simulated choices and fired events, then checks the screen on top, the
 * texts and flags it shows, the sounds heard and the mission that loads. Commands reach the menus
 * as "StartMenu" events, much as a screen's own movies send them. Tests that need more screens,
 * movies or films write a package first and start again, which has to come before any walk through
 * the menus. Settings, scoreboards and mission requests are globals that the tests set directly,
 * so their order relative to a start or a save decides what is tested.
 */
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuSceneTest.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/src/ChapterChallenge.h"
#include "SampleData/Content/Film.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Formats/FontData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "VideoPlayer/VideoPlayer.h"
#include "gfx/GfxScreenState.h"

namespace
{
class FrontEndFlowScene : public MenuSceneTest
{
protected:
    // The command and its arguments travel as one string, so a colon or semicolon in the name is
    // taken apart by whoever receives the event.
    static void Send(const std::string& name) { GameEventManager::Fire("StartMenu", name.c_str()); }

    // Starts again with more in the front end's location. Each of the movies tells of itself by a sound
    // event.
    void ProvideMore(std::initializer_list<const char*> movies,
                     const std::function<void(FrontEndPackage&)>& addScreens = {})
    {
        // The package is written into the pack before the level data is, and the file is complete
        // before StartAgain. A failed save leaves this function alone, as ASSERT does, and the
        // test then goes on without the new content.
        PackWriter pack;
        FrontEndPackage package;
        // The name serves twice, for the movie and for the sound it fires, so CountHeard with a
        // movie's name tells how often that movie ran.
        for (const char* movie : movies)
            MovieWriter(package, movie).Fire("Audio", movie);
        // An empty std::function counts as false here; to call one would throw.
        if (addScreens)
            addScreens(package);
        package.Write(pack, "more");
        LevelData level;
        // Both names lead to the same sample film, so tests tell the two apart by when they play
        // and not by their content.
        for (const char* video : { "Opening", "FINALVIDEO" })
            level.Add(video).Set("CutsceneName", FilmName);
        level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/frontend"));
        ASSERT_TRUE(pack.SaveCompressed(GetDataFolder() + "frontend~frontendlocation_eng_gb.bin.gz"));
        StartAgain();
    }

    static bool AwaitMission(int storyIndex)
    {
        // The std::string makes this a comparison of text and not of two pointers. The index
        // counts from 0, so 1 is the second story mission. When 30 seconds pass without a match
        // the result is false, which is why callers wrap it in an expectation.
        return RunUntil(
            [=] { return LevelMgr::GetMissionName() == std::string(StoryLocations[storyIndex].m_pMission); },
            30);
    }
};
}

TEST_F(FrontEndFlowScene, TheFirstVisitWelcomesAndLaterOnesShowWhatTheGameNames)
{
    // Cleared before the restart, so that the count of 1 below covers just the music of this
    // start.
    ClearSounds();
    Restart();
    Run(1);
    EXPECT_TRUE(GetTopScreen().starts_with("FE_FIRST_DEMO_SCN"));
    EXPECT_EQ(CountHeard("Music_Frontend"), 1);
    TakeMenuPicture("welcome");

    // Each row gives the name handed to the game, the screen expected on top and the one that Back
    // leads to. Where the last two agree, Back has to change nothing.
    const struct
    {
        const char* named;
        const char* shown;
        const char* behind;
    } cases[] = {
        { nullptr, "FE_START_SCN", "FE_START_SCN" },
        { "END:FE_QUIT_UPSELL_SCN", "END:FE_QUIT_UPSELL_SCN", "END:FE_QUIT_UPSELL_SCN" },
        { "FE_ReturnToChallenge", "FE_CHALLENGES", "FE_MM_SCN" },
        { "FE_ReturnToExtra", "FE_Extras_SCN", "FE_MM_SCN" },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.shown);
        Enter();
        // The second argument is true for the two rows whose page lies over the main menu, and
        // false for the other two. It compares text, since the literals may have different
        // addresses.
        Game::QuitToFrontEnd(c.named, c.shown != std::string(c.behind));
        ASSERT_TRUE(AwaitScreen(c.shown));
        Run(1);
        EXPECT_TRUE(IsShown("SCR_SKY"));
        // The loop variable is a reference into the array, so the difference of the addresses is
        // the row: "return 0" to "return 3".
        TakeMenuPicture("return " + std::to_string(&c - cases));
        Back();
        EXPECT_EQ(GetTopScreen(), c.behind);
    }
}

TEST_F(FrontEndFlowScene, TheDuelBeginsWithItsFilmAtTheChosenDifficulty)
{
    ChooseInTurn({ "The duel", "Hard", "Begin" });
    EXPECT_TRUE(RunUntil(VideoPlayer::IsPlaying));
    EXPECT_TRUE(AwaitMission(1));
    // Looked at after the mission has loaded, so it also shows that the choice outlasts the load.
    EXPECT_EQ(g_gameSettings.m_difficulty, DIFFICULTY_HARD);
}

// The first game gets as far as the second mission and the next is given up in the first one.
// Saving an option then has to keep the progress of the former, though memory holds the latter.
// After a fresh start "Continue" goes by the file, so mission 1 proves that the file was left
// whole.
TEST_F(FrontEndFlowScene, AnOptionThatIsSavedDuringAnotherGameLeavesTheSavedOneWhole)
{
    ChooseInTurn({ "The duel", "Normal", "Begin" });
    ASSERT_TRUE(AwaitMission(1));
    Leave();
    Settle();
    ChooseInTurn({ "New game", "Yes", "Normal", "Begin" });
    ASSERT_TRUE(AwaitMission(0));
    Leave();
    Enter(); // begins on what the last game left in memory
    g_gameSettings.m_musicVolume = 0.5f;
    g_gameSettings.ApplyAndSave();
    Leave();
    StartAgain();
    Choose("Continue");
    EXPECT_TRUE(AwaitMission(1));
}

// Saving the settings writes a file although no checkpoint was reached. Both ways to begin again
// must then lead to the start of the first mission and not to a place read from that file.
TEST_F(FrontEndFlowScene, AFileOfOptionsAloneIsNoCheckpoint)
{
    g_gameSettings.m_musicVolume = 0.5f;
    g_gameSettings.ApplyAndSave();
    Enter();
    for (const char* choice : { "Restart mission", "Last checkpoint" })
    {
        // The second before each pause gives the game time to start, the first time as well as
        // after a restart.
        Run(1);
        Pause();
        ChooseInTurn({ choice, "Yes" });
    }
    Run(1);
    EXPECT_STREQ(LevelMgr::GetMissionName(), StoryLocations[0].m_pMission);
}

TEST_F(FrontEndFlowScene, OnlyChaptersThatWereReachedStart)
{
    // Two image slots take turns. The first row uses slot 1, the second comes into slot 2 and the
    // third into slot 1 again, so on the way to row 3 each of these movies is heard once, and
    // Image1 belongs to the third row.
    ProvideMore({ "ChapterImage_SCN_Show1", "ChapterImage_SCN_Show2from1", "ChapterImage_SCN_Show1from2" },
                [](FrontEndPackage& package) { ScreenWriter(package, "ChapterImage_SCN").Float("Image1"); });
    // Progress is kept as the hash of a mission's name. With the first mission reached, row 1 can
    // be started and row 3 stays locked.
    g_gameSettings.m_storyProgress = NameHash(StoryLocations[0].m_pMission);
    ChooseInTurn({ "Chapters", "Row 3" });
    EXPECT_EQ(GetTopScreen(), "FE_CHAPTERS");
    EXPECT_TRUE(GetBool("locked_option"));
    for (const char* movie : { "_Show1", "_Show2from1", "_Show1from2" })
        EXPECT_EQ(CountHeard((std::string("ChapterImage_SCN") + movie).c_str()), 1) << movie;
    // Zero to begin with, so that a variable that is not found fails the comparison with 12.
    float image = 0;
    CeFrontEndMgr::GetScreenFloat(Screen("ChapterImage_SCN"), "Image1", &image);
    EXPECT_EQ(image, 12);

    // Twelve presses from row 3 would lead past chapter 12, so this also shows that the list stops
    // at its end, with the last chapter as the sixth item on view.
    for (int step = 0; step < 12; ++step)
        Down();
    EXPECT_EQ(GetText("Item6Name"), "Chapter 12 (locked)");
    Back();
    Choose("Chapters");
    // Opened anew, the list stands at its top again instead of where it was scrolled to.
    EXPECT_EQ(GetText("Item1Name"), "The Siege of Brackenhall");
    ChooseInTurn({ "Row 1", "Normal", "Begin" });
    EXPECT_TRUE(AwaitMission(0));
}

TEST_F(FrontEndFlowScene, AChallengeShowsItsBestTimesAndLeadsBackToItsList)
{
    g_gameSettings.MarkPickupFound("FEMO_chal2");
    // Results are in milliseconds: 65300 is 1 minute and 5.30 seconds, shown as 01:05.30. The
    // second result is slower and fills the second line, so the third stays disabled.
    g_gameSettings.RecordChallengeResult(2, 65300);
    g_gameSettings.RecordChallengeResult(2, 1250000);
    // The pickup of the first challenge is not marked as found, so "Row 1" has to leave the list
    // open for "Row 2" to be chosen from it.
    ChooseInTurn({ "Challenges", "Row 1", "Row 2" });
    EXPECT_EQ(GetText("Time1"), "01:05.30");
    EXPECT_TRUE(GetBool("Enabled2"));
    EXPECT_FALSE(GetBool("Enabled3"));
    TakeMenuPicture("best times");

    Choose("Start");
    ASSERT_TRUE(AwaitMission(1));
    EXPECT_TRUE(MissionMgr::IsChallengeMode());
    Run(1);
    Pause();
    // Focus throws when the menu has no such entry. That proves the entry's absence here, and on
    // the next line its presence, as an exception would fail the test.
    EXPECT_THROW(Focus("Restart mission"), std::runtime_error);
    Focus("Restart challenge");
    ChooseInTurn({ "Quit", "Yes" });
    EXPECT_TRUE(AwaitScreen("FE_CHALLENGES"));
    EXPECT_FALSE(MissionMgr::IsChallengeMode());
    EXPECT_EQ(Gfx::GetScreenState().m_lut.m_screenBlurTarget, 0) << "the next game would look paused";
}

TEST_F(FrontEndFlowScene, AChallengesResultIsCountedUpAndLeadsOnOrToAnotherTry)
{
    g_gameSettings.MarkPickupFound("FEMO_chal2");
    ChooseInTurn({ "Challenges", "Row 2", "Start" });
    ASSERT_TRUE(AwaitMission(1));
    // The 2.5 seconds leave time for the result page to open and count up before its texts are
    // read.
    const auto finish = []
    {
        MissionMgr::FinishChallenge();
        Run(2.5f);
    };
    Run(4);
    TakePicture("overlay timer");
    finish();
    ASSERT_EQ(GetTopScreen(), "CHALRES_SCN");
    TakeMenuPicture("result");
    Choose("Try again");
    Run(4);
    EXPECT_EQ(GetTopScreen(), "");
    EXPECT_TRUE(IsShown("TimerScreen"));

    finish();
    // Copied before "Continue" leaves the page; the same text has to appear as the best time
    // further down.
    const std::string total = GetText("TOTALTIME");
    Choose("Continue");
    ASSERT_TRUE(AwaitScreen("FE_CHALLENGES"));
    Settle();
    Choose("Row 2");
    EXPECT_EQ(GetText("Time1"), total);
    EXPECT_FALSE(GetBool("Enabled2")) << "the first try was given up";

    Choose("Start");
    ASSERT_TRUE(AwaitMission(1));
    Step(5);
    // Set just before the finish, so the same call that led to CHALRES_SCN above now has to choose
    // the page for a failure.
    g_chapterChallenge.m_timedOut = true; // in the demo's missions the half hour ends the game instead
    MissionMgr::FinishChallenge();
    ASSERT_EQ(GetTopScreen(), "CHALRES_FAIL_SCN");
    TakeMenuPicture("out of time");
    Choose("Continue");
    EXPECT_TRUE(AwaitScreen("FE_CHALLENGES"));
}

TEST_F(FrontEndFlowScene, TheKindOfBoardIsChosenByAVariableOfTheScreen)
{
    ProvideMore({},
                [](FrontEndPackage& package)
                {
                    ScreenWriter screen(package, "Kinds");
                    // Screen variables are floats, so the selection has to be made a whole number:
                    // cut off, 1.9 is 1, while rounded it would be 2.
                    screen.Float("Selection", 1.9f);
                    screen.OnIntro().Fire("StartMenu", "ChallangeTypeSelectInit");
                });
    Send("StartDemo2");
    CeFrontEndMgr::DisplayScreen(Screen("Kinds"), 0);
    Settle();
    // Sent after the screen has settled, because its intro fires the command that prepares the
    // selection. The board opened later follows from what is chosen here.
    Send("ListSelectExit");
    // Times stand on a board as negative milliseconds, which makes the shortest time the greatest
    // number. -1230 is shown as 00:01.23.
    ChallengeMgr::GetScoreboards()[3].m_entries[0] = { .m_used = 1, .m_result = -1230 };
    CeFrontEndMgr::DisplayScreen(Screen("FE_BOARD"), 0);
    Settle();
    EXPECT_EQ(GetText("Time1"), "00:01.23");
    // The boards belong to ChallengeMgr and not to the fixture, so the entry is taken off again
    // here.
    ChallengeMgr::ResetScoreboard(&ChallengeMgr::GetScoreboards()[3]);
}

TEST_F(FrontEndFlowScene, AResultIsNamedAndStandsOnItsBoardAfterARestart)
{
    const auto openBoard = [&]
    {
        // Marked on each call, so that the first row also opens after the restart.
        g_gameSettings.MarkPickupFound("FEMO_chal1");
        ChooseInTurn({ "Challenges", "Row 1", "Scores" });
    };
    Scoreboard::Entry& entry = ChallengeMgr::GetScoreboards()[0].m_entries[0];
    entry = { .m_used = 1, .m_result = -65300 };
    // Both pointers refer to the entry on the board itself, so the name typed later ends up there.
    ChallengeMgr::NewEntry = ChallengeMgr::PendingResult = &entry;
    openBoard();
    Accept();
    ASSERT_EQ(GetTopScreen(), "NAMEENTRY_SCN") << "an empty name is not taken";
    // The first backspace meets an empty name and the second takes off the X. Of the nine letters
    // that follow, the last finds no room, which leaves the eight of MARWICKS.
    for (const char key : std::string("\bX\bMARWICKSS"))
        Press(key);
    TakeMenuPicture("name entry");
    Accept();
    const std::string name = GetText("Name1");
    EXPECT_STRCASEEQ(name.c_str(), "MARWICKS");
    EXPECT_TRUE(GetBool("Highlight1"));

    StartAgain();
    openBoard();
    EXPECT_EQ(GetText("Name1"), name);
    EXPECT_EQ(GetText("Time1"), "01:05.30");
    // The result was saved with its name, but after the restart it no longer counts as the new
    // one.
    EXPECT_FALSE(GetBool("Highlight1"));
    TakeMenuPicture("board");
    Right();
    EXPECT_EQ(GetText("ChalHead"), "The Duel in the Courtyard");
    EXPECT_FALSE(GetBool("Enabled1"));
    // One press returns to the first board and the next goes round to the last. Right then has to
    // come round to the first again, whose entry is enabled.
    Left();
    Left(); // to the last board, which is none of the ten
    Right();
    EXPECT_TRUE(GetBool("Enabled1"));
}

TEST_F(FrontEndFlowScene, AnOnlineBoardSendsThePlayerBack)
{
    ProvideMore({ "Online_BCKMOV", "Waiting" },
                [](FrontEndPackage& package)
                {
                    ScreenWriter screen(package, "Online");
                    // The first movie's name has 64 characters, which is too many and is logged;
                    // the second, "Waiting", still has to be taken. Movies are named before the
                    // board is prepared, as that may already need them.
                    screen.OnIntro()
                        .Fire("Scoreboard", "Movies;" + std::string(64, 'x') + ";Waiting")
                        .Fire("Scoreboard", "Init_Challenge");
                    screen.OnBack();
                });
    CeFrontEndMgr::DisplayScreen(Screen("Online"), 0);
    EXPECT_TRUE(WasLogged("is too long"));
    // The second finds it busy.
    for (const char* command : { "FilterRight", "ViewSelf", "Update", "ViewFriends" })
        GameEventManager::Fire("Scoreboard", command);
    // The commands follow each other with no step between them, so the movie must not be heard
    // once for each.
    EXPECT_EQ(CountHeard("Waiting"), 2);
    Step(3);
    // The movie for going back bears the screen's name with _BCKMOV added. It is to run once,
    // however many commands were sent.
    EXPECT_EQ(CountHeard("Online_BCKMOV"), 1);
}

TEST_F(FrontEndFlowScene, TheTrialsArePagedAndOneIsAskedFor)
{
    CeFrontEndMgr::DisplayScreen(Screen("C1:FE_CHAL_PLAY_SCN"), 0);
    Settle();
    Press(VK_RIGHT);
    Press(VK_RIGHT); // too soon
    EXPECT_EQ(GetTopScreen(), "C2:FE_CHAL_PLAY_SCN");
    GameEventManager::Fire("ChallengeSelectMenu", "Play1"); // from no screen
    EXPECT_FALSE(ChallengeMgr::IsLoadRequested());

    // The ninth trial stands on the second page, which the presses above have opened. Challenges
    // count from 0, so it is loaded as 8.
    Focus("Trial 9");
    TakeMenuPicture("trials");
    Press(VK_RETURN);
    EXPECT_FALSE(IsInMainMenu());
    EXPECT_TRUE(RunUntil([] { return Game::GetLoadedChallenge() == 8; }));
    EXPECT_TRUE(AwaitScreen("FE_MM_SCN")) << "the sample data lacks its location";

    ChallengeMgr::StartChallenge(13); // a place on the third page, where there is none
    Step(2);
    EXPECT_FALSE(IsInMainMenu());
    EXPECT_TRUE(AwaitScreen("FE_MM_SCN"));
}

TEST_F(FrontEndFlowScene, TheCreditsRollInTheirColumnsAndEnd)
{
    ChooseInTurn({ "Extras", "Credits" });
    EXPECT_FALSE(IsShown("FE_POINTER_SCN"));
    // Cells are named by row and column, so "1a" is the first row in column a. The text is
    // awaited, since the rows are filled in as the credits roll.
    ASSERT_TRUE(RunUntil([] { return GetText("1a") == "Aldren Marwick"; }, 30));
    EXPECT_EQ(GetText("2b"), "and the Gravenly Threnlights");
    EXPECT_EQ(GetText("5c"), "A game by");
    // Joined by bars, one comparison covers three cells and shows that the last is empty.
    EXPECT_EQ(GetText("10d") + "|" + GetText("10e") + "|" + GetText("10b"), "Aldren Marwick|who came back|");
    EXPECT_TRUE(AwaitScreen("FE_Extras_SCN", 100));
    Settle();
    EXPECT_TRUE(IsShown("FE_POINTER_SCN"));
    Back();
    EXPECT_EQ(GetTopScreen(), "FE_MM_SCN");
}

TEST_F(FrontEndFlowScene, TheFinalCreditsAreFollowedByAFilmAndRunOnce)
{
    // No movie is added, but the call still brings the level data with the FINALVIDEO film.
    ProvideMore({});
    Enter();
    g_missionRequests.m_creditsRequested = g_missionRequests.m_endOfGame = true;
    ASSERT_TRUE(AwaitScreen("Credits_SCN"));
    // Back cuts the credits short, and the film has to be playing at once, with no screen over it.
    Back();
    EXPECT_TRUE(VideoPlayer::IsPlaying());
    EXPECT_EQ(GetTopScreen(), "");
    ASSERT_TRUE(AwaitScreen("Thnks:MSGBOXSCN_SINGLEINPUT", 20));
    TakeMenuPicture("the end");
    Choose("Main menu");

    // A second game that ends without the requests has to lead straight to the main menu, which
    // shows that they were used up.
    Enter();
    Leave();
    EXPECT_TRUE(AwaitScreen("FE_MM_SCN"));
}

TEST_F(FrontEndFlowScene, AStartWaitsForTheFilmOfAScreenChange)
{
    ProvideMore({});
    // The parts are the film of the change, a second film for behind the page, here left out, and
    // the page itself. The start sent next has to wait until all that is over.
    Send("#ScreenChange;Opening;;FE_OPTIONS");
    Send("ThenStartNewGame");
    Run(1);
    EXPECT_TRUE(VideoPlayer::IsPlaying());
    EXPECT_FALSE(IsShown("FE_OPTIONS"));
    ASSERT_TRUE(AwaitScreen("FE_OPTIONS", 20));
    EXPECT_FALSE(VideoPlayer::IsPlaying());
    // The delay is counted in frames: after two steps the menu is still there and the third leaves
    // it.
    Step(2);
    EXPECT_TRUE(IsInMainMenu());
    Step();
    EXPECT_FALSE(IsInMainMenu());
    EXPECT_TRUE(AwaitMission(0));
}

TEST_F(FrontEndFlowScene, AFilmThatBeginsAgainBringsItsOverlayBack)
{
    // The overlay screen reports itself by a sound, so its showings can be counted.
    ProvideMore({}, [](FrontEndPackage& package)
                { ScreenWriter(package, "SCR_START_EARLY").OnIntro().Fire("Audio", "Overlay"); });
    Send("#ScreenChange;Opening;Opening;FE_OPTIONS");
    Run(1);
    EXPECT_FALSE(WasHeard("Overlay"));
    VideoPlayer::RequestRestart(); // as when a lost device is back
    Run(1);
    EXPECT_EQ(CountHeard("Overlay"), 1);

    // The second film goes round behind the page, until a command ends it.
    ASSERT_TRUE(AwaitScreen("FE_OPTIONS", 20));
    // RunUntil gives false when the time runs out, so this expects the film to play on for all 15
    // seconds.
    EXPECT_FALSE(RunUntil([] { return !VideoPlayer::IsPlaying(); }, 15));
    Send("CheckSignin");
    Settle();
    EXPECT_FALSE(VideoPlayer::IsPlaying());
}

TEST_F(FrontEndFlowScene, WhatFollowsACommandIsOnlyText)
{
    ProvideMore({ "Layer2_%s%n%d", "Blink" });
    // The first %d becomes the layer's number, 2, and the rest has to come through letter for
    // letter. Used as a format, it would read arguments that do not exist, and %n would even write
    // to memory.
    Send("SelectLayer:Layer%d_%s%n%d");
    EXPECT_TRUE(WasHeard("Layer2_%s%n%d"));
    Send("link:" + std::string(1000, 'x'));
    EXPECT_TRUE(WasLogged("is too long"));
    Send("PressStart:Blink");
    Send("PressStart:Blink");
    EXPECT_EQ(CountHeard("Blink"), 1);

    // The first pair is spelled out so that the list's type can be deduced. The rows build on each
    // other: without a digit the 2 stays, and 7 is out of range and gives 0.
    for (const auto& [command, difficulty] :
         { std::pair("SetDifficulty2", 2), { "SetDifficulty", 2 }, { "SetDifficulty7", 0 } })
    {
        Send(command);
        EXPECT_EQ(g_gameSettings.m_difficulty, difficulty) << command;
    }
    // An event without a parameter must be survived by each of these menus; there is nothing to
    // compare, a crash would be the failure.
    for (const char* event : { "StartMenu", "KeyMenu", "Scoreboard", "MiniScoreboard", "CreditsScreen",
                               "ChallengeSelectMenu", "MessageBox" })
        GameEventManager::Fire(event, nullptr);
    Send("CheckUnlock:ChapterSelect_DoSelect"); // without a list
}

TEST_F(FrontEndFlowScene, TheJukeboxPlaysOnlyWhatWasFound)
{
    g_gameSettings.MarkPickupFound("COL_MUS_TK2");
    ChooseInTurn({ "Extras", "Music", "Row 1", "Row 2" });
    EXPECT_FALSE(WasHeard("Play_Jukebox_1"));
    EXPECT_TRUE(WasHeard("Play_Jukebox_2"));
    // The token gives the number of pieces found, which is 1 here.
    EXPECT_EQ(BmpFontMgr::ExpandTokens(L"[MUSIC_CNT]"), L"1");
    Back();
    EXPECT_TRUE(WasHeard("Resume_FE_JukeboxEnd"));
}
