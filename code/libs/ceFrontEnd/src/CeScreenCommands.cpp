// The game events through which packages, regions and scripts steer screens and movies.
#include "CeFrontEndLocal.h"

#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{
// Insert places a screen after those of equal priority, so each screen shown by an event goes
// above the earlier ones of priority 1.
constexpr int ShownScreenPriority = 1;

// Gives null when the event has no target or the target is not a screen; it does not fall back on
// the current screen.
CeScreen* GetTargetScreen()
{
    CeObject* const target = g_frontEnd.m_pEventTarget;
    return target && target->m_type == CE_OBJECT_SCREEN ? static_cast<CeScreen*>(target) : nullptr;
}

// The current screen goes at once, without its closing movie, and before the name is looked up. If
// no screen is found, DisplayScreen returns false and nothing takes its place.
void ShowScreen(const char* name, CeScreen* current)
{
    CeFrontEndMgr::RemoveScreen(current);
    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen(name), ShownScreenPriority);
}

void HideScreen(const char* name, CeScreen*)
{
    CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen(name));
}

void ToggleScreenBool(const char* name, CeScreen*)
{
    if (bool value; CeFrontEndMgr::GetScreenBool(GetTargetScreen(), name, &value))
        CeFrontEndMgr::SetScreenBool(GetTargetScreen(), name, !value);
}

// "Volume:C:-0.1" keeps the value from 0 to 1; with W in place of the C it goes from one end to the other.
void EditScreenValue(const char* data, CeScreen*)
{
    // Three characters from the colon on are the least that keep colon + 3 inside the string, at
    // worst on its terminator.
    const char* const colon = data ? strchr(data, ':') : nullptr;
    float step;
    if (!colon || strlen(colon) < 3 || sscanf(colon + 3, "%f", &step) != 1 || !std::isfinite(step))
        return;
    char name[64] = "";
    // At most 63 characters pass, so the last zero of the array still ends the copied name.
    if (colon - data >= std::ssize(name))
        return LogHook("EditScreenValue: the name in \"%s\" is too long\n", data);
    std::copy(data, colon, name);

    float value;
    if (!CeFrontEndMgr::GetScreenFloat(GetTargetScreen(), name, &value))
        return;
    // The added 0.0005 makes the cut round to thousandths, so that repeated steps gather no float
    // error: 0.7 - 0.1 becomes 600.5, then 600, then 0.6.
    value = std::trunc((value + step + 0.0005f) * 1000) / 1000;
    // Only a value beyond an end wraps: 0.95 + 0.1 gives 0, but a value of exactly 1 stays.
    if (colon[1] == 'W')
        value = value > 1 ? 0 : value < 0 ? 1 : value;
    CeFrontEndMgr::SetScreenFloat(GetTargetScreen(), name, std::clamp(value, 0.0f, 1.0f));
}

void PlayMovie(const char* name, CeScreen* current)
{
    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie(name), CE_PLAY_ONCE, 0, false, current);
}

void StopMovie(const char* name, CeScreen*)
{
    CeFrontEndMgr::StopMovie(CeFrontEndMgr::FindMovie(name));
}

constexpr MissionEventEntry Commands[] = {
    { "ShowScreen", ShowScreen },
    { "HideScreen", HideScreen },
    { "ToggleScreenBool", ToggleScreenBool },
    { "EditScreenValue", EditScreenValue },
    { "PlayMovie", PlayMovie },
    { "StopMovie", StopMovie },
};
}

void CeFrontEndMgr::RegisterScreenCommands()
{
    GameEventManager::RegisterTable(Commands);
}
