/*
 * Lets the player choose a spell from a loadout and shows two screens for it. Update turns input
 * into a wished type, which goes to the loadout at once or, while the radial screen is open, only
 * into s_radialChoice until that screen closes. A choice made at once leads through SelectSpell
 * back to ShowScreen, whose brief screen ExpireScreen takes away when its time is over. The two
 * optionals say which screen is up and have to change together with it.
 */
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

constexpr struct
{
    int m_action;
    SpellType m_type;
    const char* m_pVariable; // of the screens
} Keys[] = {
    { ACTION_SPELL_1, SPELL_TORPEX, "HasTorpex" },     { ACTION_SPELL_2, SPELL_SAXIFEX, "HasSaxifex" },
    { ACTION_SPELL_3, SPELL_DISARMIS, "HasDisarmis" }, { ACTION_SPELL_4, SPELL_IGNIVEX, "HasIgnivex" },
    { ACTION_SPELL_5, SPELL_DOLORIX, "HasDolorix" },   { ACTION_SPELL_6, SPELL_TARDIVIA, "HasTardivia" },
};

// Each goes back and forth between two spells.
constexpr struct
{
    int m_action;
    SpellType m_first;
    SpellType m_second;
} PadButtons[] = {
    { ACTION_SPELL_PAIR_1, SPELL_TORPEX, SPELL_SAXIFEX },
    { ACTION_SPELL_PAIR_2, SPELL_DISARMIS, SPELL_IGNIVEX },
    { ACTION_SPELL_PAIR_3, SPELL_DOLORIX, SPELL_TARDIVIA },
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
    // The count is added because the remainder of a negative number is never positive: of 4 slots,
    // one step back from slot 0 is (0 + 4 - 1) % 4 = 3.
    return loadout.m_slots[(slot - loadout.m_slots + count + step) % count].m_type;
}

// The loadout may lack it.
SpellType ReadWish(const SpellLoadout& loadout, SpellType current)
{
    // Direct keys go before pad buttons, and these before the wheel, so a call gives one wish at
    // most.
    for (const auto& key : Keys)
        if (Input::IsActionPressed(key.m_action))
            return key.m_type;
    // With the first spell of a pair current, the button gives the second; from any other spell it
    // gives the first, if the loadout has it.
    for (const auto& button : PadButtons)
        if (Input::IsActionPressed(button.m_action))
            return current != button.m_first && loadout.HasSpell(button.m_first) ? button.m_first
                                                                                 : button.m_second;

    const float wheel = Input::GetActionAxis(ACTION_SPELL_WHEEL);
    if (wheel > 0 || Input::IsActionPressed(ACTION_PREVIOUS_SPELL))
        return GetNeighbour(loadout, current, -1);
    if (wheel < 0 || Input::IsActionPressed(ACTION_NEXT_SPELL))
        return GetNeighbour(loadout, current, 1);
    return SPELL_NONE;
}

void Show(const char* name, const SpellLoadout& loadout, SpellType choice)
{
    CeScreen* const screen = CeFrontEndMgr::FindScreen(name);
    CeFrontEndMgr::SetScreenInt(screen, "Spell", choice);
    for (const auto& key : Keys)
        CeFrontEndMgr::SetScreenBool(screen, key.m_pVariable, loadout.HasSpell(key.m_type));
    // A screen that is already up only gets the new values.
    if (!CeFrontEndMgr::IsScreenActive(screen) && CeFrontEndMgr::DisplayScreen(screen, ScreenPriority))
        screen->m_flags |= CeScreen::NO_INPUT;
}

void CloseBrief()
{
    // The state is emptied as it is read, so closing twice removes the screen once.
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
    const bool isPressed =
        Input::IsActionPressed(ACTION_SPELL_MENU) || Input::IsActionPressed(ACTION_PAD_SPELL_MENU);
    // True only for the call in which the press begins; holding the button does not toggle again.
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

    // Steps and pairs start from the highlighted spell while the radial screen is open, else from
    // the current one.
    const SpellType wish = ReadWish(*loadout, s_radialChoice.value_or(loadout->m_current.m_type));
    // With nothing pressed the wish is SPELL_NONE, which ends here too.
    if (!loadout->HasSpell(wish))
        return;
    if (s_radialChoice)
        ShowRadial(*loadout, wish);
    else
        loadout->SelectSpell(wish, false);
}

void SpellSelect::ShowScreen(const SpellLoadout* loadout)
{
    // Another choice starts the time again: one made at 10000 keeps the screen until 11500.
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
    // Quiet, so that the brief screen does not come up as the radial one goes. It has to run
    // before CloseRadial, which empties the choice.
    if (s_radialChoice)
        loadout->SelectSpell(*s_radialChoice, true);
    CloseRadial();
}

// Unlike CloseRadialScreen, this drops the highlighted spell and leaves the loadout as it is.
void SpellSelect::CloseScreen()
{
    CloseBrief();
    CloseRadial();
}
