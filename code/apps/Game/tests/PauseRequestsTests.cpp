/*
 * Checks that pause requests made under different names add up: the clock stays suspended until
 * the last name is taken back, and only then does input return to playing. The heap, the clock and
 * the requests are set up by hand, without a running game.
 */
#include "Base/MemMgr.h"
#include "Game/PauseRequests.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "tests/support/TestSupport.h"

TEST(PauseRequests, HoldTheClockUntilTheLastIsTakenBack)
{
    MemMgr::Init();
    MemMgr::CreateHeap(0x10000, HEAP_MAIN, "MAIN");
    g_gameClock.Init();
    PauseRequests::Init();

    PauseRequests::Add("menu");
    PauseRequests::Add("device");
    EXPECT_EQ(Input::GetContext(), INPUT_CONTEXT_MENU);
    // One of two names goes, so the pause must hold.
    PauseRequests::Remove("menu");
    EXPECT_TRUE(PauseRequests::IsPaused());
    EXPECT_TRUE(g_gameClock.m_suspended);
    PauseRequests::Remove("device");
    EXPECT_FALSE(PauseRequests::IsPaused());
    EXPECT_EQ(Input::GetContext(), INPUT_CONTEXT_PLAYING);

    // Whoever asks for an end of the pause gets it when nobody else holds it.
    g_gameClock.Pause();
    PauseRequests::Remove("never added");
    EXPECT_FALSE(g_gameClock.m_suspended);
    PauseRequests::Reset();
}
