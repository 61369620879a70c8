/*
 * Shows the autosave animation for at least four seconds outside of play. Start sets the time,
 * IsOver tells when it has passed, and Hide then takes the screen down.
 */
#include "Game/AutosaveScreen.h"

#include "Game/Game.h"
#include "MenuTools.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

namespace
{
constexpr float ShownSeconds = 4;

bool s_isRequested;
float s_hideTime;

CeScreen* FindScreen()
{
    return CeFrontEndMgr::FindScreen("AutosaveAnimationScreen");
}
}

void AutosaveScreen::Init()
{
    s_isRequested = false;
}

void AutosaveScreen::Start(float now)
{
    // A second start while one is shown does not extend the time.
    if (Game::GetState() == GAME_PLAYING || s_isRequested)
        return;
    s_isRequested = true;
    s_hideTime = now + ShownSeconds;
    Show();
}

void AutosaveScreen::Show()
{
    if (!s_isRequested)
        return;
    CeFrontEndMgr::SetScreenBool(FindScreen(), "Hide", false);
    CeFrontEndMgr::DisplayScreen(FindScreen(), PRIORITY_TOPMOST);
}

// While the front end is busy s_isRequested stays set, so IsOver remains true and a later call can
// finish the closing.
void AutosaveScreen::Hide()
{
    // During a load no screen can be closed: it makes itself invisible until then.
    if (CeFrontEndMgr::IsBusy())
        CeFrontEndMgr::SetScreenBool(FindScreen(), "Hide", true);
    else
    {
        s_isRequested = false;
        CeFrontEndMgr::CloseScreen(FindScreen());
    }
}

bool AutosaveScreen::IsOver(float now)
{
    return s_isRequested && now >= s_hideTime;
}
