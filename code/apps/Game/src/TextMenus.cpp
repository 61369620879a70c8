/*
 * Draws menus as plain lines of text and reads the keyboard for them. Run handles one frame of a
 * menu: it moves the selection, draws the lines and reports a choice. The other methods call it
 * every frame and turn its result into front-end requests, events or the answer of a message box.
 */
#include "Game/TextMenus.h"

#include "Audio/AudioManager.h"
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "Game/GameSettings.h"
#include "Game/SystemMessageBox.h"
#include "GameSys/Input.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "ceFrontEnd/GameEventManager.h"
#include "gfx/GfxFont.h"

#include <cstdio>

// Returns the index of the chosen item, CANCELLED or NOTHING_YET. The list must not be empty, as
// the selection wraps with a remainder by its size.
int TextMenus::Run(const char* title, std::span<const char* const> items, int* selected)
{
    const int count = static_cast<int>(items.size());
    const int before = *selected;
    if (Input::WasKeyPressed(VK_DOWN))
        *selected = (*selected + 1) % count;
    // Adding count first keeps the value from going below zero: with 3 items, 0 becomes (0 + 3 -
    // 1) % 3 = 2.
    if (Input::WasKeyPressed(VK_UP))
        *selected = (*selected + count - 1) % count;
    // A list of one item wraps onto itself and makes no sound.
    if (*selected != before)
        AudioManager::PostEventByName("PlayFE_CursorMove");

    GfxFont::SetCharSize(16, 18);
    GfxFont::SetColour(255, 255, 255, 255);
    GfxFont::SetCursor(80, 80);
    GfxFont::Printf("%s", title);
    for (int i = 0; i < count; ++i)
    {
        const std::uint8_t brightness = i == *selected ? 255 : 128;
        GfxFont::SetColour(brightness, brightness, brightness, 255);
        GfxFont::SetCursor(112, 128 + 24 * i);
        GfxFont::Printf("%s", items[i]);
    }

    if (Input::WasKeyPressed(VK_RETURN))
        return *selected;
    return Input::WasKeyPressed(VK_ESCAPE) ? CANCELLED : NOTHING_YET;
}

void TextMenus::UpdateMainMenu()
{
    static int s_selected;
    constexpr const char* items[] = { "New game", "Choose a location", "Quit" };
    const int choice = Run("Aldren Marwick and the Gravenly Threnlights", items, &s_selected);
    if (choice == NOTHING_YET)
        return;
    g_frontEndFlow.m_leave = true;
    g_frontEndFlow.m_startGame = choice == 0;
    g_frontEndFlow.m_firstLoadHint = choice == 0;
    // Escape counts as Quit.
    g_frontEndFlow.m_quit = choice == 2 || choice == CANCELLED;
    Game::SetState(choice == 0 ? GAME_PLAYING : GAME_SELECT_LOCATION);
}

void TextMenus::UpdatePauseMenu()
{
    static int s_selected;
    constexpr const char* speakerModes[] = { "Speakers: TV", "Speakers: stereo", "Speakers: surround" };
    const char* items[] = { "Resume", speakerModes[g_gameSettings.m_speakerMode % 3], "Next location",
                            "Quit" };
    const int choice = Run(LevelMgr::GetLocationName(), items, &s_selected);
    if (choice == 0 || choice == CANCELLED)
        GameEventManager::Fire("PauseMenu", "Resume");
    else if (choice == 1)
    {
        GameEventManager::Fire("PauseMenu", "ChangeSpeakerMode");
        GameEventManager::Fire("PauseMenu", "SaveGameSetting");
    }
    else if (choice == 2)
    {
        const StoryNode* node = MissionMgr::GetCurrentStoryNode();
        // Steps at least once, so the current mission is not picked again. Past the last mission,
        // or without a current node, the story starts over.
        do
            node = node ? MissionMgr::GetNextStoryNode(node) : nullptr;
        while (node && node->m_kind != STORY_MISSION);
        MissionMgr::RunFlowAction(node ? node : MissionMgr::GetFirstStoryNode());
        GameEventManager::Fire("PauseMenu", "Resume");
    }
    else if (choice == 3)
        GameEventManager::Fire("PauseMenu", "Quit");
}

void TextMenus::UpdateMessageBox(SystemMessageBox* box)
{
    // A box with a screen gets its answer through OnEvent.
    if (!box->m_isUp || box->m_pScreen)
        return;
    static int s_selected;
    char title[128];
    snprintf(title, sizeof title, "%s %s", box->m_pHeader, box->m_pMessage);
    const char* const answers[] = { box->m_pAnswer1, box->m_pAnswer2 };
    // The selection is shared by all boxes; a 1 left by a box with two answers would lie outside a
    // list of one.
    s_selected = box->m_pAnswer2 ? s_selected : 0;
    const int choice = Run(title, std::span(answers, box->m_pAnswer2 ? 2 : 1), &s_selected);
    // Escape does not close a box: it needs an answer.
    if (choice < 0)
        return;
    // Index 0 becomes answer 1 and index 1 answer 2, as for Yes and No in OnEvent.
    box->m_answer = choice + 1;
    box->m_isUp = false;
}
