/*
 * Runs the screen that shows the characters of two sides as figures the player can turn, with
 * those not yet found shown as locked. The item list calls UpdateList: opening resets the state
 * and fills the rows, and each update compares the highlighted row with s_selected. A new row does
 * not change the figure at once: a black screen goes up, and the change waits for OnBlackOut,
 * which a menu command calls. s_selected is -1 while no row is chosen.
 */
#include "Game/CharacterViewer.h"

#include "Base/Utils.h"
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "GameDB/NamedData.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/ItemList.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuTools.h"
#include "MissionMgr/MissionMgr.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CePlayingMovie.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>

using CeFrontEnd::ItemList;

namespace
{
// The four tables share their positions: each is the row, the bit in UnlockedCharacters and the
// number in the movie's name. "CHA_ALY_1" is at 0, so it goes with bit 0 and "ShowAllies_0".
constexpr int CharacterCount = 10; // on each side
constexpr const char* Allies[CharacterCount] = {
    "CHA_ALY_1", "CHA_ALY_2", "CHA_ALY_3", "CHA_ALY_4", "CHA_ALY_5",
    "CHA_ALY_6", "CHA_ALY_7", "CHA_ALY_8", "CHA_ALY_9", "CHA_ALY_10",
};
constexpr const char* Villains[CharacterCount] = {
    "CHA_VIL_1", "CHA_VIL_2", "CHA_VIL_3", "CHA_VIL_4", "CHA_VIL_5",
    "CHA_VIL_6", "CHA_VIL_7", "CHA_VIL_8", "CHA_VIL_9", "CHA_VIL_10",
};
// ShowSelected tells a locked row by the "LOCKED" in its text, so these names have to contain it.
constexpr const char* LockedAllies[CharacterCount] = {
    "CHA_ALY_1_LOCKED", "CHA_ALY_2_LOCKED", "CHA_ALY_3_LOCKED", "CHA_ALY_4_LOCKED", "CHA_ALY_5_LOCKED",
    "CHA_ALY_6_LOCKED", "CHA_ALY_7_LOCKED", "CHA_ALY_8_LOCKED", "CHA_ALY_9_LOCKED", "CHA_ALY_10_LOCKED",
};
constexpr const char* LockedVillains[CharacterCount] = {
    "CHA_VIL_1_LOCKED", "CHA_VIL_2_LOCKED", "CHA_VIL_3_LOCKED", "CHA_VIL_4_LOCKED", "CHA_VIL_5_LOCKED",
    "CHA_VIL_6_LOCKED", "CHA_VIL_7_LOCKED", "CHA_VIL_8_LOCKED", "CHA_VIL_9_LOCKED", "CHA_VIL_10_LOCKED",
};

bool s_showsAllies = true;
int s_selected = -1;
bool s_isBlack;
bool s_goesBack;
CeMovie* s_character; // turned by its time
CeMovie* s_turnTable; // tilted by its time

struct UnlockedCharacters
{
    std::uint32_t m_allies; // a bit for each
    std::uint32_t m_villains;
};

void SetToken(const char* name, std::uint32_t characters, char (&text)[4])
{
    snprintf(text, sizeof text, "%d", std::popcount(characters));
    *BmpFontMgr::FindOrAddToken(NameHash(name)) = { nullptr, text };
}

// Collects the character cards already found. Two nodes with the same card set the same bit, so
// the counts have no duplicates, and a card in neither table adds nothing.
UnlockedCharacters FindUnlockedCharacters()
{
    UnlockedCharacters unlocked = {};
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
    {
        const char* const card = node->GetText("PickupStr");
        if (!node->StringEquals("Type", "Pickup") || !node->StringEquals("PickupType", "Character") ||
            !g_gameSettings.IsPickupFound(card))
            continue;
        const auto find = [=](const char* const(&names)[CharacterCount])
        {
            const auto isCard = [=](const char* name) { return strcmp(name, card) == 0; };
            const auto index = std::find_if(names, names + CharacterCount, isCard) - names;
            return index < CharacterCount ? 1u << index : 0;
        };
        unlocked.m_allies |= find(Allies);
        unlocked.m_villains |= find(Villains);
    }
    // Static, so that the text outlives this call. Four characters are ample for a count up to 10.
    static char s_allyCount[4];
    static char s_villainCount[4];
    SetToken("[ALLIESUNLOCKED]", unlocked.m_allies, s_allyCount);
    SetToken("[VILLAINSUNLOCKED]", unlocked.m_villains, s_villainCount);
    return unlocked;
}

void Fill(ItemList* list)
{
    list->RemoveItems();
    CeFrontEndMgr::SetScreenBool(list->GetScreen(), "option_1", s_showsAllies);
    const UnlockedCharacters unlocked = FindUnlockedCharacters();
    const std::uint32_t mask = s_showsAllies ? unlocked.m_allies : unlocked.m_villains;
    // Example: a mask of 5 has bits 0 and 2, so rows 0 and 2 get their names and the others their
    // locked texts.
    for (int i = 0; i < CharacterCount; ++i)
        Game::AddMenuRow(list, (s_showsAllies ? Allies : Villains)[i],
                         (s_showsAllies ? LockedAllies : LockedVillains)[i], !(mask >> i & 1));
}

// A movie that stands at a time of ours.
CeMovie* PlayHeld(const char* name)
{
    CeMovie* const movie = CeFrontEndMgr::FindMovie(name);
    CePlayingMovie* const playing = movie ? CeFrontEndMgr::PlayMovie(movie, 0, 0, false, nullptr) : nullptr;
    if (playing)
        playing->m_state = CE_PAUSED;
    // Returned even if the movie did not start, so ShowSelected falls back on "HideAllChars" just
    // when the name was not found.
    return movie;
}

CeScreen* GetBlackScreen()
{
    return CeFrontEndMgr::FindScreen("FE_ScreenWipe");
}

void ShowSelected(ItemList* list)
{
    // On the way back the black screen has to stay up, and Update may have chosen a row again
    // since GoBack.
    if (s_goesBack)
        return;
    char name[32];
    const bool isRow = s_selected >= 0 && s_selected < list->GetItemCount();
    if (!isRow || strstr(list->GetItem(s_selected).m_pText, "LOCKED"))
        CopyText(name, s_showsAllies ? "ShowLocked" : "ShowLocked_Vil");
    else
        snprintf(name, sizeof name, s_showsAllies ? "ShowAllies_%d" : "ShowVillains_%d", s_selected);
    PlayNamedMovie("CharList_FadeOutText");
    if (s_character)
        CeFrontEndMgr::StopMovie(s_character);
    s_character = PlayHeld(name);
    if (!s_character)
        s_character = PlayHeld("HideAllChars");
    CeFrontEndMgr::RemoveScreen(GetBlackScreen());
}

CePlayingMovie* FindPlaying(CeMovie* movie)
{
    return movie ? CeFrontEndMgr::FindPlayingMovie(movie) : nullptr;
}

void Turn()
{
    const float step = g_realTimeClock.m_stepSeconds * 0.5f;
    if (CePlayingMovie* character = FindPlaying(s_character))
    {
        // The time wraps round between 0 and 1: 0.1 moved by -0.3 gives -0.2, whose floor is -1,
        // and ends at 0.8.
        const float time = character->m_time - step * Input::GetActionAxis(ACTION_MENU_MOUSE_X);
        character->m_time = time - std::floor(time);
    }
    // The tilt stops at its ends instead of wrapping, and stays below 1.
    if (CePlayingMovie* turnTable = FindPlaying(s_turnTable))
        turnTable->m_time = std::clamp(
            turnTable->m_time - step * 2 * Input::GetActionAxis(ACTION_MENU_MOUSE_Y), 0.0f, 0.999f);
}

void Update(ItemList* list, int row)
{
    if (Input::IsActionPressed(ACTION_SWITCH_SIDES))
        PlayNamedMovie("EventTimeLine_SwitchVillains");
    // After SwitchSides the screen is dark already, so the figure comes at once, without waiting
    // for another OnBlackOut.
    if (s_isBlack && s_selected == -1)
    {
        s_selected = row;
        s_isBlack = false;
        ShowSelected(list);
    }
    else if (row != s_selected)
    {
        CeFrontEndMgr::DisplayScreen(GetBlackScreen(), 1);
        s_selected = row;
    }
    bool isTracked = false;
    if (CeFrontEndMgr::GetScreenBool(list->GetScreen(), "ButtonTracked", &isTracked) && isTracked &&
        Input::IsActionPressed(ACTION_MENU_HOLD_ACCEPT))
        Turn();
}

void UpdateList(ItemList* list, int phase, int row)
{
    if (phase == ITEM_LIST_UPDATE)
        Update(list, row);
    else if (phase == ITEM_LIST_CLOSE)
    {
        s_character = s_turnTable = nullptr;
        g_missionRequests.m_menuClosed = true;
    }
    else
    {
        s_goesBack = s_isBlack = false;
        s_selected = -1;
        s_character = nullptr;
        if (!s_turnTable || !CeFrontEndMgr::IsMoviePlaying(s_turnTable))
        {
            CeFrontEndMgr::DisplayScreen(GetBlackScreen(), -2);
            s_turnTable = PlayHeld("CharViewForwardBack");
        }
        Fill(list);
    }
}
}

void CharacterViewer::Open(CeScreen* screen)
{
    s_showsAllies = true;
    SetCommonItemList(screen, UpdateList, false);
}

void CharacterViewer::SetSide(bool allies)
{
    // Takes effect at the next filling; the rows of an open list stay as they are.
    s_showsAllies = allies;
}

void CharacterViewer::SwitchSides()
{
    s_showsAllies = !s_showsAllies;
    // Together with s_isBlack, -1 makes the next Update show the highlighted row even if its
    // number is the same on the other side.
    s_selected = -1;
    s_isBlack = true;
    if (ItemList* list = ItemList::GetCurrent())
    {
        Fill(list);
        list->Refresh();
    }
}

void CharacterViewer::OnBlackOut()
{
    // At -1 there is no row to show yet: SwitchSides leaves the choice to the next Update, and
    // GoBack wants none.
    if (ItemList* list = ItemList::GetCurrent(); list && s_selected != -1)
        ShowSelected(list);
}

void CharacterViewer::GoBack()
{
    s_goesBack = true;
    s_selected = -1;
    CeFrontEndMgr::DisplayScreen(GetBlackScreen(), 1);
}

void CharacterViewer::Leave()
{
    // FrontEnd::ShowLocation reads this to play the ambience instead of loading the music bank.
    g_frontEndFlow.m_characterViewer = true;
    Game::QuitToFrontEnd("FE_ReturnToExtra", true);
    Game::StopGameSide();
}
