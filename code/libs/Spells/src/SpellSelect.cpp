#include "Spells/SpellSelect.h"

#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "Spells/SpellLoadout.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeScreen.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

namespace
{
constexpr char BriefScreen[] = "ScreenSpellSelect";
constexpr char RadialScreen[] = "ScreenSpellSelectRadial";
constexpr int ScreenPriority = 10;
constexpr std::int64_t BriefMilliseconds = 1500;

constexpr int ActionRadial = 16;
constexpr int ActionPadRadial = 41;
constexpr int ActionWheel = 38;
constexpr int ActionPrevious = 39;
constexpr int ActionNext = 40;

constexpr struct
{
    int m_action;
    SpellType m_type;
    const char* m_pVariable; // of the screens
} Keys[] = {
    { 22, SPELL_TORPEX, "HasTorpex" },     { 23, SPELL_SAXIFEX, "HasSaxifex" },
    { 24, SPELL_DISARMIS, "HasDisarmis" }, { 25, SPELL_IGNIVEX, "HasIgnivex" },
    { 26, SPELL_DOLORIX, "HasDolorix" },   { 27, SPELL_TARDIVIA, "HasTardivia" },
};

// Each goes back and forth between two spells.
constexpr struct
{
    int m_action;
    SpellType m_first;
    SpellType m_second;
} PadButtons[] = {
    { 19, SPELL_TORPEX, SPELL_SAXIFEX },
    { 20, SPELL_DISARMIS, SPELL_IGNIVEX },
    { 21, SPELL_DOLORIX, SPELL_TARDIVIA },
};

std::optional<std::int64_t> s_briefUntil; // in real time, while that screen is shown
std::optional<SpellType> s_radialChoice;  // while that screen is open
bool s_wasRadialPressed;                  // a mouse button answers for as long as it is down

SpellType GetNeighbour(const SpellLoadout& loadout, SpellType type, int step)
{
    const int count = loadout.m_count;
    if (count == 0)
        return SPELL_NONE;
    const auto slot = std::ranges::find(loadout.m_slots, loadout.m_slots + count, type, &SpellSlot::m_type);
    return loadout.m_slots[(slot - loadout.m_slots + count + step) % count].m_type;
}

// The loadout may lack it.
SpellType ReadWish(const SpellLoadout& loadout, SpellType current)
{
    for (const auto& key : Keys)
        if (Input::IsActionPressed(key.m_action))
            return key.m_type;
    for (const auto& button : PadButtons)
        if (Input::IsActionPressed(button.m_action))
            return current != button.m_first && loadout.HasSpell(button.m_first) ? button.m_first
                                                                                 : button.m_second;

    const float wheel = Input::GetActionAxis(ActionWheel);
    if (wheel > 0 || Input::IsActionPressed(ActionPrevious))
        return GetNeighbour(loadout, current, -1);
    if (wheel < 0 || Input::IsActionPressed(ActionNext))
        return GetNeighbour(loadout, current, 1);
    return SPELL_NONE;
}

void Show(const char* name, const SpellLoadout& loadout, SpellType choice)
{
    CeScreen* const screen = CeFrontEndMgr::FindScreen(name);
    CeFrontEndMgr::SetScreenInt(screen, "Spell", choice);
    for (const auto& key : Keys)
        CeFrontEndMgr::SetScreenBool(screen, key.m_pVariable, loadout.HasSpell(key.m_type));
    if (!CeFrontEndMgr::IsScreenActive(screen) && CeFrontEndMgr::DisplayScreen(screen, ScreenPriority))
        screen->m_flags |= CeScreen::NO_INPUT;
}

void CloseBrief()
{
    if (std::exchange(s_briefUntil, {}))
        CeFrontEndMgr::RemoveScreen(CeFrontEndMgr::FindScreen(BriefScreen));
}

void CloseRadial()
{
    if (std::exchange(s_radialChoice, {}))
        CeFrontEndMgr::RemoveScreen(CeFrontEndMgr::FindScreen(RadialScreen));
}

void ShowRadial(const SpellLoadout& loadout, SpellType choice)
{
    CloseBrief();
    s_radialChoice = choice;
    Show(RadialScreen, loadout, choice);
}

bool WasRadialToggled()
{
    const bool isPressed = Input::IsActionPressed(ActionRadial) || Input::IsActionPressed(ActionPadRadial);
    return !std::exchange(s_wasRadialPressed, isPressed) && isPressed;
}
}

void SpellSelect::Update(SpellLoadout* loadout)
{
    if (WasRadialToggled())
    {
        if (s_radialChoice)
            CloseRadialScreen(loadout);
        else
            ShowRadial(*loadout, loadout->m_current.m_type);
    }

    const SpellType wish = ReadWish(*loadout, s_radialChoice.value_or(loadout->m_current.m_type));
    if (!loadout->HasSpell(wish))
        return;
    if (s_radialChoice)
        ShowRadial(*loadout, wish);
    else
        loadout->SelectSpell(wish, false);
}

void SpellSelect::ShowScreen(const SpellLoadout* loadout)
{
    s_briefUntil = g_realTimeClock.m_totalMilliseconds + BriefMilliseconds;
    Show(BriefScreen, *loadout, loadout->m_current.m_type);
}

void SpellSelect::ExpireScreen()
{
    if (s_briefUntil && g_realTimeClock.m_totalMilliseconds >= *s_briefUntil)
        CloseBrief();
}

void SpellSelect::CloseRadialScreen(SpellLoadout* loadout)
{
    if (s_radialChoice)
        loadout->SelectSpell(*s_radialChoice, true);
    CloseRadial();
}

void SpellSelect::CloseScreen()
{
    CloseBrief();
    CloseRadial();
}
