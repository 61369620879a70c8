/*
 * Puts mission messages on the screen and remembers the current objective. SetObjectiveText stores
 * the text even when it may not be shown now; ShowObjectiveText fills the OBJECTIVE slot and notes
 * an end on the game clock, after which ExpireObjective takes it down. The other texts go straight
 * to their own slots through Show and leave the objective's state alone.
 */
#include "Base/Utils.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/OnScreenText.h"
#include "MissionLocal.h"
#include "Player/PlayerMgr.h"

#include <cstring>

namespace
{
constexpr float ShortSeconds = 4;
constexpr float LongSeconds = 10;

char s_objective[128];
bool s_objectiveShown;
float s_objectiveEnd; // on the game clock, unscaled

bool Show(OnScreenText::Slot slot, const char* textId, float seconds, float usualSeconds)
{
    OnScreenText::ShowObjective(slot, textId, seconds < 0 ? usualSeconds : seconds);
    return true;
}

bool MayShowObjectives()
{
    // A current player must not be restarting; without one it is enough that there is a first
    // player.
    const Player* onFoot = PlayerMgr::GetCurrentPlayer();
    return g_missionRequests.m_helpOn && (onFoot ? !onFoot->m_restarting : !!PlayerMgr::GetFirstPlayer());
}
}

void ResetObjective()
{
    s_objectiveShown = false;
    MissionMgr::ClearObjectiveText();
}

void ExpireObjective()
{
    if (s_objectiveShown && g_gameClock.m_totalSeconds >= s_objectiveEnd)
        MissionMgr::HideObjectiveText();
}

bool MissionMgr::SetObjectiveText(const char* textId, float seconds)
{
    CopyText(s_objective, textId);
    // Hiding clears the shown flag; with it still set, ShowObjectiveText would refuse the new
    // text.
    if (s_objectiveShown)
        HideObjectiveText();
    // The usual time is put in here, as ShowObjectiveText adds the seconds to the clock as they
    // are: -1 becomes 10.
    return ShowObjectiveText(textId, seconds < 0 ? LongSeconds : seconds);
}

bool MissionMgr::ShowObjectiveText(const char* textId, float seconds)
{
    if (s_objectiveShown || !MayShowObjectives())
        return false;
    OnScreenText::ShowObjective(OnScreenText::OBJECTIVE, textId, seconds);
    s_objectiveEnd = g_gameClock.m_totalSeconds + seconds;
    s_objectiveShown = true;
    return true;
}

void MissionMgr::HideObjectiveText()
{
    OnScreenText::Hide(OnScreenText::OBJECTIVE);
    s_objectiveShown = false;
}

void MissionMgr::ClearObjectiveText()
{
    s_objective[0] = '\0';
}

const char* MissionMgr::GetObjectiveText()
{
    return s_objective;
}

bool MissionMgr::ShowText(const char* textId, float seconds)
{
    if (IsChallengeMode() && strcmp(textId, "CHP_10_NA") == 0)
        return false;
    return Show(OnScreenText::TITLE, textId, seconds, ShortSeconds);
}

bool MissionMgr::ShowInfoText(const char* textId, float seconds)
{
    return Show(OnScreenText::INFORMATION, textId, seconds, LongSeconds);
}

bool MissionMgr::ShowPickupText(const char* textId, float seconds)
{
    return Show(OnScreenText::PLACE, textId, seconds, ShortSeconds);
}
