/*
 * Halts the game clock and gives input to the menus while at least one named request stands. The
 * first Add does so, and the Remove that leaves the list empty undoes it. Names are compared by
 * text, but only their pointers are kept, so the strings must live on.
 */
#include "Game/PauseRequests.h"

#include "Base/PooledList.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"

#include <cstring>

static PooledList<const char*> s_requests;
static bool s_paused;

void PauseRequests::Init()
{
    s_requests.Init("Main_gPauseRequests", HEAP_MAIN, 8);
    s_requests.Release(s_requests.AllocNode());
    s_paused = false;
}

void PauseRequests::Reset()
{
    s_requests.Reset();
}

void PauseRequests::Add(const char* name)
{
    if (s_requests.IsEmpty())
    {
        g_gameClock.Pause();
        Input::SetContext(INPUT_CONTEXT_MENU);
        s_paused = true;
    }
    s_requests.PushBack(name);
}

void PauseRequests::Remove(const char* name)
{
    for (const char*& request : s_requests)
        if (strcmp(request, name) == 0)
        {
            // One entry goes per call: a name added twice must be removed twice.
            s_requests.Remove(&request);
            break;
        }
    if (!s_requests.IsEmpty())
        return;
    Input::SetContext(INPUT_CONTEXT_PLAYING);
    g_gameClock.Resume();
    s_paused = false;
}

bool PauseRequests::IsPaused()
{
    return s_paused;
}
