/*
 * Turns the pages of challenges and starts the one picked. Open remembers the page on show, Update
 * plays the movie that leads to its neighbour, and OnEvent turns a button's name into a challenge
 * number. The page is known from the screen's name alone.
 */
#include "ChallengeSelect.h"

#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/RowName.h"
#include "MenuTools.h"
#include "MissionMgr/ChallengeMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeScreen.h"

#include <cstring>

namespace
{
constexpr int GroupCount = 4;
constexpr int GroupSize = 5;
constexpr float TurnSeconds = 0.35f;

CeScreen* s_pScreen;
float s_busyUntil;

// From 1 on; 0 for any other screen.
int GetGroup(const CeScreen* screen)
{
    for (int group = 1; screen && group <= GroupCount; ++group)
        if (strcmp(screen->GetName(), RowName("C%d:FE_CHAL_PLAY_SCN", group)) == 0)
            return group;
    return 0;
}
}

void ChallengeSelect::Open(CeScreen* screen)
{
    s_pScreen = screen;
    for (const char* variable : { "Prompt", "ArrowLeft", "ArrowRight" })
        CeFrontEndMgr::SetScreenBool(screen, variable, true);
    CeFrontEndMgr::SetScreenBool(screen, "Online", false);
}

void ChallengeSelect::Close()
{
    s_pScreen = nullptr;
    // Lets a page opened later take input at once.
    s_busyUntil = 0;
}

void ChallengeSelect::Update()
{
    const float now = g_realTimeClock.m_totalSeconds;
    // Input is ignored while another screen is on top and for 0.35 seconds after a turn, so that
    // one turn cannot start during another.
    if (!s_pScreen || CeFrontEndMgr::FindTopInputScreen() != s_pScreen || now <= s_busyUntil)
        return;
    const bool turnsLeft = Input::IsActionPressed(ACTION_PAGE_LEFT);
    if (!turnsLeft && !Input::IsActionPressed(ACTION_PAGE_RIGHT))
        return;
    const RowName movie(turnsLeft ? "C%d_FE_CHAL1_LEFT" : "C%d_FE_CHAL1_RIGHT", GetGroup(s_pScreen));
    // A page without a movie in that direction does not turn, and no waiting time is set.
    if (!CeFrontEndMgr::FindMovie(movie))
        return;
    s_busyUntil = now + TurnSeconds;
    PlayNamedMovie(movie, s_pScreen);
}

void ChallengeSelect::OnEvent(const char* name, CeScreen* screen)
{
    if (!name)
        return;
    if (strcmp(name, "RefreshScores") == 0)
        ChallengeMgr::FillScoreboardScreens();
    const int group = GetGroup(screen);
    // Challenges count from 0: "Play3" on page 2 gives (2 - 1) * 5 + 3 - 1 = 7. On any other
    // screen the group is 0 and the loop does not run.
    for (int number = 1; group && number <= GroupSize; ++number)
        if (strcmp(name, RowName("Play%d", number)) == 0)
            ChallengeMgr::StartChallenge((group - 1) * GroupSize + number - 1);
}
