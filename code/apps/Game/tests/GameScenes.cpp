#include "Game/Game.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "tests/scene/SceneTest.h"

namespace
{
constexpr int ActionForward = 1;

class GameScene : public SceneTest
{
protected:
    static void EnterYard()
    {
        Location yard;
        yard.Floor(20, 20).Wall({ 0, 0, 8 }, { 10, 3, 0.5f }).Hero({ 0, 0, -5 });
        Enter(yard);
    }
};
}

TEST_F(GameScene, PlaysASecondGameLikeTheFirst)
{
    std::vector<ScreenPicture> pictures;
    for (const char* game : { "first game", "second game" })
    {
        EnterYard();
        const std::int64_t start = g_gameClock.m_totalMilliseconds;
        Hold('W');
        Run(60);
        EXPECT_EQ(Input::GetActionAxis(ActionForward), 1) << game;
        EXPECT_EQ(g_gameClock.m_totalMilliseconds - start, 60000) << game;
        pictures.push_back(TakePicture(game));
        Leave();
        Restart();
    }
    EXPECT_LT(pictures[0].GetDifference(pictures[1], 40), 0.01f);
}
