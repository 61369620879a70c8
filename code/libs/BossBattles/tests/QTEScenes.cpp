/*
 * Plays short movies that hold a quick-time event and checks which keys or triggers win it, and
 * what stays once it is over. EnterWith builds a movie for each event and a prompt screen whose
 * win and fail movies fire the game event Outcome; its handler gathers the answers in s_outcome,
 * which the tests read. Movies of a test's own must go into m_package before EnterWith, since that
 * writes the package and enters the yard. Then Play starts a movie by name.
 */
#include "BossBattles/QTEManager.h"
#include "Entity/SlowMotionControl.h"
#include "GameSys/GameTimer.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Formats/FontData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/Machine.h"
#include "tests/scene/SceneTest.h"

namespace
{
// Each event has a movie of its name, with a window from 0.5 s to 2 s.
class QTEScene : public SceneTest
{
protected:
    void EnterWith(std::vector<MovieWriter::Qte> events)
    {
        Location yard;
        yard.Floor(20, 20).Hero({});
        AddScreenBasics(yard.m_pack);
        // The font holds just the letters of the prompt: "Pres 2thim" has each character of "Press
        // 2 three times" once. A new text needs its letters added here.
        AddFont(yard.m_pack, "prompt", RasteriseFont("Times New Roman", 48, true, L"Pres 2thim"));
        AddSlowMotion(yard.m_level, "Slow", 0.5f);
        ScreenWriter prompt(m_package, "Prompt");
        ObjectWriter panel = prompt.Group({ 0, -2 });
        panel.Sprite({}, { 5, 0.9f }).Colour(ScreenColour(0x101830, 200));
        panel.Text({}, "Press 2 three times", GetFontName("prompt", 48)).Colour(ScreenColour(0xFFE000));
        prompt.Movie("Prompt_WinMovie").Fire("Outcome", "won").At(0.2f).Fire("HideScreen", "Prompt");
        prompt.Movie("Prompt_FailMovie").Fire("Outcome", "lost").At(0.2f).Fire("HideScreen", "Prompt");
        for (MovieWriter::Qte& event : events)
        {
            event.m_screen = "Prompt";
            MovieWriter(m_package, event.m_name).At(0.5f).QuickTimeEvent(event, 1.5f).Length(3);
        }
        m_package.Write(yard.m_pack, "fight");
        Enter(yard);
        s_outcome.clear();
        // Adding instead of assigning makes a second outcome visible: a win told twice would read
        // "wonwon".
        GameEventManager::Register("Outcome", [](const char* data, CeScreen*) { s_outcome += data; });
    }

    static void Play(const std::string& name)
    {
        CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie(name.c_str()), CE_PLAY_ONCE | CE_PLAY_IN_GAME_TIME,
                                 0, false, nullptr);
    }
    static bool IsPromptShown() { return CeFrontEndMgr::IsScreenActive(CeFrontEndMgr::FindScreen("Prompt")); }

    // Static, since the handler captures nothing; it outlives a test, so EnterWith clears it.
    static inline std::string s_outcome;
    FrontEndPackage m_package;
};
}

TEST_F(QTEScene, ThreeRightKeysInTheWindowPlayTheWinMovie)
{
    EnterWith({ { .m_name = "Dodge", .m_presses = 3 } });
    Player& hero = *PlayerMgr::GetCurrentPlayer();
    hero.m_health = 1;
    Play("Dodge");
    // Too early: the window opens at 0.5 s, so this press must not count towards the three.
    Press('2');
    EXPECT_FALSE(g_qteActive);
    ASSERT_TRUE(RunUntil(IsPromptShown, 1));
    EXPECT_TRUE(g_qteActive);
    EXPECT_EQ(hero.m_health, hero.m_maximumHealth);
    const auto isYellow = [](int red, int green, int blue) { return red > 240 && green > 200 && blue < 30; };
    EXPECT_GT(TakePicture("quick-time prompt").GetShare(isYellow), 0.001f);

    // Two right keys and a wrong one: the 1 neither fails the event nor counts, so it takes one
    // more 2 to win.
    for (const int key : { '2', '1', '2' })
        Press(key);
    EXPECT_EQ(s_outcome, "");
    Press('2');
    EXPECT_EQ(s_outcome, "won");
    EXPECT_EQ(QTEManager::FindByName("Dodge")->m_state, QTEState::RUNNING);
    // The win comes at the third press, but the event runs on until its window of 1.5 s has
    // passed.
    Run(1.6f);
    EXPECT_FALSE(IsPromptShown());
    EXPECT_EQ(QTEManager::FindByName("Dodge")->m_state, QTEState::COMPLETE);
    EXPECT_EQ(QTEManager::FindByName("Dodge")->m_result, QTEResult::Success);
    EXPECT_EQ(QTEManager::FindByName("dodge"), nullptr);
    Run(1);
    EXPECT_FALSE(g_qteActive);
    EXPECT_EQ(s_outcome, "won");
}

TEST_F(QTEScene, TimeIsSlowUntilTheAnswerAndTheDebugDisplayShowsTheProgress)
{
    EnterWith({ { .m_name = "Dodge", .m_presses = 2, .m_slowMotion = "Slow" } });
    Play("Dodge");
    Run(1.2f);
    Press('2');
    EXPECT_FLOAT_EQ(g_gameClock.m_scaledStepSeconds, g_gameClock.m_stepSeconds / 2);
    const ScreenPicture plain = TakePicture("quick-time plain");
    QTEManager::DebugDisplay = true;
    EXPECT_GT(TakePicture("quick-time debug").GetDifference(plain, 100), 0.0002f);
    QTEManager::DebugDisplay = false;
    Press('2');
    Run(0.5f);
    EXPECT_EQ(s_outcome, "won");
    EXPECT_FLOAT_EQ(g_gameClock.m_scaledStepSeconds, g_gameClock.m_stepSeconds);
}

TEST_F(QTEScene, AnEventNeedsNoPlayer)
{
    EnterWith({ { "Dodge" } });
    const GDBHandle hero = PlayerMgr::GetCurrentPlayer()->m_handle;
    PlayerMgr::RemovePlayer(hero);
    GameDB::Terminate(&hero);
    ASSERT_EQ(PlayerMgr::GetCurrentPlayer(), nullptr);
    Play("Dodge");
    Run(0.6f);
    Press('2');
    EXPECT_EQ(s_outcome, "won");
}

// One that stayed would keep the hero from acting for good.
TEST_F(QTEScene, NoEventOutlastsANestedMovieOrOneThatStopsItself)
{
    // Outer lasts 1 s and plays Inner through its sub movie track; the window there is open for
    // the first 0.5 s. Short opens one of 2 s but stops itself at 0.5 s. Both are checked at 0.2 s
    // and at 1.2 s.
    MovieWriter outer(m_package, "Outer");
    m_package.Point(outer.Length(1).AddTrack<CeSubMovieTrack>(CE_TRACK_SUB_MOVIE)->m_pMovie,
                    MovieWriter(m_package, "Inner").QuickTimeEvent({ "Nested" }, 0.5f).Get());
    MovieWriter(m_package, "Short").At(0.5f).Fire("StopMovie", "Short").At(0).QuickTimeEvent({ "Cut" }, 2);
    EnterWith({});
    for (const char* movie : { "Outer", "Short" })
    {
        Play(movie);
        Run(0.2f);
        EXPECT_TRUE(g_qteActive) << movie;
        Run(1);
        EXPECT_FALSE(g_qteActive) << movie;
    }
}

TEST_F(QTEScene, WrongAndMissingAnswersCountAsTheEventSays)
{
    // Kind 5 is won by the first 5, so "53" wins and "35" loses. Kind 4 wants the triggers by
    // turns: LRLR wins, while RLLRL loses, though it would hold four alternating presses if the
    // double L counted once. Harmless is won in spite of its wrong key, since reaching the end of
    // the window does not fail it.
    const struct
    {
        MovieWriter::Qte event;
        const char* presses; // L and R are the pad's triggers
        const char* outcome;
    } cases[] = {
        { { "Unanswered" }, "", "lost" },
        { { .m_name = "Harmless", .m_failsAtWindowEnd = false }, "1", "won" },
        { { .m_name = "Strict", .m_kind = 5, .m_failsOnWrongPress = true }, "35", "lost" },
        { { .m_name = "Shoulder", .m_kind = 5, .m_failsOnWrongPress = true }, "53", "won" },
        { { .m_name = "InTurn", .m_kind = 4, .m_presses = 4 }, "LRLR", "won" },
        { { .m_name = "OutOfTurn", .m_kind = 4, .m_presses = 4 }, "RLLRL", "lost" },
    };
    std::vector<MovieWriter::Qte> events;
    for (const auto& c : cases)
        events.push_back(c.event);
    EnterWith(events);
    Machine::ConnectPad(true);
    for (const auto& c : cases)
    {
        Play(c.event.m_name);
        Run(0.6f);
        for (const char press : std::string_view(c.presses))
            for (const bool down : { true, false })
            {
                if (press == 'L' || press == 'R')
                    Machine::SetPadTrigger(press == 'L', down);
                else
                    Machine::SetKey(press, down);
                Step();
            }
        // 0.6 s and 2.6 s make more than the movie's 3 s, so it is over before the next one plays.
        Run(2.6f);
        EXPECT_EQ(std::exchange(s_outcome, ""), c.outcome) << c.event.m_name;
    }
}

TEST_F(QTEScene, EventsEndWithTheirMovieOrLocationAndASeventeenthDoesNotStart)
{
    std::vector<MovieWriter::Qte> events;
    // One more than MaxEvents; the names run from 0, so the last one, 16, is the one that finds no
    // room.
    for (int i = 0; i <= QTEManager::MaxEvents; ++i)
        events.push_back({ std::to_string(i) });
    EnterWith(events);
    for (const MovieWriter::Qte& event : events)
        Play(event.m_name);
    Run(0.6f);
    EXPECT_EQ(QTEManager::FindByName("16"), nullptr);
    CeFrontEndMgr::StopMovie(CeFrontEndMgr::FindMovie("0"));
    EXPECT_EQ(QTEManager::FindByName("0"), nullptr);
    EXPECT_FALSE(IsPromptShown());
    Leave();
    EXPECT_FALSE(QTEManager::IsAnyActive());
    EXPECT_EQ(s_outcome, "");
}
