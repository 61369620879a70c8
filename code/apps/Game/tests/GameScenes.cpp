/*
 * Plays short games in a small yard and checks the clock, the game's states and that one game does
 * not spoil the next. Tests start with EnterYard, bring about a state or request and step on until
 * it has been dealt with. ExpectPlayable then proves the outcome; it leaves the game paused, so it
 * comes last in a game.
 */
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/SceneTest.h"

namespace
{
class GameScene : public SceneTest
{
protected:
    static void EnterYard()
    {
        Location yard;
        yard.Floor(20, 20).Wall({ 0, 0, 8 }, { 10, 3, 0.5f }).Hero({ 0, 0, -5 });
        Enter(yard);
    }

    // The clock read here stands still in the pause menu, so the result is 0 while the game is
    // held and 1000 for a second of play.
    static std::int64_t GetMillisecondsPassingIn(float seconds)
    {
        const std::int64_t start = g_gameClock.m_totalMilliseconds;
        Run(seconds);
        return g_gameClock.m_totalMilliseconds - start;
    }

    static bool RunUntilState(GameState state, float seconds = 1)
    {
        return RunUntil([state] { return Game::GetState() == state; }, seconds);
    }

    // Time passes and the pause menu opens.
    static void ExpectPlayable()
    {
        EXPECT_EQ(GetMillisecondsPassingIn(1), 1000);
        Press(VK_ESCAPE);
        EXPECT_EQ(Game::GetState(), GAME_PAUSE_MENU);
    }
};
}

TEST_F(GameScene, PlaysASecondGameLikeTheFirst)
{
    std::vector<ScreenPicture> pictures;
    std::vector<int> numbers;
    for (const char* game : { "first game", "second game" })
    {
        EnterYard();
        Hold('W');
        EXPECT_EQ(GetMillisecondsPassingIn(60), 60000) << game;
        EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), 1) << game;
        // Equal numbers in both games mean that the seed was set anew and that equally many
        // numbers were drawn in the minute before.
        numbers.push_back(rand());
        pictures.push_back(TakePicture(game));
        Leave();
    }
    EXPECT_EQ(numbers[0], numbers[1]);
    EXPECT_LT(pictures[0].GetDifference(pictures[1], 40), 0.01f);
}

TEST_F(GameScene, TheMenusHaveTheirTimeAlsoAfterAGame)
{
    EnterYard();
    Leave();
    EXPECT_EQ(GetMillisecondsPassingIn(1), 1000);
}

TEST_F(GameScene, ThePauseMenuHoldsTheClock)
{
    EnterYard();
    Press(VK_ESCAPE);
    EXPECT_EQ(GetMillisecondsPassingIn(1), 0);
    GameEventManager::Fire("PauseMenu", "Resume");
    // Resuming asks for a state, which takes effect in a later frame.
    Step(2);
    ExpectPlayable();
}

TEST_F(GameScene, OfSeveralStatesAskedForInAFrameTheLastOneIsEntered)
{
    EnterYard();
    // SetState notes a request and the change follows with a step, so the second call replaces the
    // first before it was entered.
    Game::SetState(GAME_SELECT_MISSION); // it would hold the clock
    Game::SetState(GAME_WAIT_FOR_PLAYER);
    EXPECT_TRUE(RunUntilState(GAME_PLAYING));
    Step(2);
    ExpectPlayable();
}

TEST_F(GameScene, AGameThatEndsInAnyStateLeavesTheNextOnePlayable)
{
    for (const GameState state : { GAME_SELECT_LOCATION, GAME_SELECT_MISSION, GAME_PLAYING, GAME_PAUSE_MENU,
                                   GAME_MISSION_FAILED, GAME_UNLOCKED_SPELL })
    {
        SCOPED_TRACE(state);
        EnterYard();
        Game::SetState(state);
        Step();
        Game::DebugPause(true);
        // Both flags get the same value: true for each state but GAME_PLAYING. That round leaves
        // with the debug pause alone, the others with unanswered requests as well.
        g_missionRequests.m_missionFailed = g_missionRequests.m_openOptions = state != GAME_PLAYING;
        Leave();

        EnterYard();
        ExpectPlayable();
    }
}

TEST_F(GameScene, ALocationWithoutDataEndsTheGameButNotTheNextOne)
{
    EnterYard();
    Game::SetState(GAME_SELECT_LOCATION);
    Step();
    Game::LoadLocationAndMission({ .m_pLocation = "nowhere", .m_unloadOutgoingDelta = true });
    Game::SetState(GAME_SELECT_MISSION); // as the list of locations does
    EXPECT_TRUE(RunUntil(IsInMainMenu));
    EXPECT_TRUE(WasLogged("Failed to load location nowhere"));

    EnterYard();
    ExpectPlayable();
}

TEST_F(GameScene, AFailedMissionStartsAgainAfterItsFadeWhateverASceneFadesMeanwhile)
{
    EnterYard();
    // The new try creates a new hero, so a different handle proves that the mission really began
    // again.
    const std::uint32_t hero = PlayerMgr::GetCurrentPlayer()->m_handle.m_id;
    g_missionRequests.m_missionFailed = true;
    const auto runUntilPlaying = [](float seconds)
    {
        return RunUntil(
            []
            {
                // Fired at each check, this sets off the scene's fade again and again. The restart
                // has its own fade and must neither come early, within the 2.3 seconds, nor be
                // held up.
                GameEventManager::Fire("FadeOut", "1");
                return Game::GetState() == GAME_PLAYING;
            },
            seconds);
    };
    Step(2);
    EXPECT_FALSE(runUntilPlaying(2.3f));
    // The second failure falls into the fade of the first and must not keep the restart from being
    // reached.
    g_missionRequests.m_missionFailed = true; // a friend has fallen too
    EXPECT_TRUE(runUntilPlaying(10));
    EXPECT_NE(PlayerMgr::GetCurrentPlayer()->m_handle.m_id, hero);
    Step(2);
    ExpectPlayable();
}

TEST_F(GameScene, GoesOnFromItsSaveAfterARestart)
{
    EnterYard();
    const std::string mission = LevelMgr::GetMissionName();
    // The save is a request too, and needs time to run before the restart clears the memory.
    g_missionRequests.m_saveNow = true;
    Run(1);
    Restart();

    g_frontEndFlow.m_leave = g_missionRequests.m_loadSave = true; // what "Continue" does
    Game::SetState(GAME_PLAYING);
    ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetCurrentPlayer() != nullptr; }));
    EXPECT_EQ(LevelMgr::GetMissionName(), mission);
}
