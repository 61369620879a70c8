/*
 * Lets the player choose a line of text from one shared ItemList. The order is Open, AddItem for
 * each line, Update until it returns something other than NOTHING_YET, GetChosen, and then Close,
 * which forgets the choice. MissionSelect and LocationSelect supply the lines.
 */
#include "Game/ListSelectScreen.h"

#include "Base/FileMgr.h"
#include "GameUtils/ItemList.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuTools.h"

#include <cstring>

using CeFrontEnd::ItemList;

static ItemList s_list;
static const char* s_pChosen;

void ListSelectScreen::Open()
{
    s_list.Init("ScreenListSelect", PRIORITY_PAGE, true);
}

void ListSelectScreen::AddItem(const char* text)
{
    s_list.AddItem(text, ItemList::DefaultColour, true);
}

void ListSelectScreen::Close()
{
    s_list.Term();
    s_pChosen = nullptr;
}

ListSelectScreen::Result ListSelectScreen::Update()
{
    s_list.Refresh();
    const bool isCancelled = ItemList::WasBackPressed();
    // Back wins over a line selected in the same update.
    s_pChosen = isCancelled ? nullptr : s_list.GetSelectedValue();
    if (!isCancelled && !s_pChosen)
        return NOTHING_YET;
    s_list.Close();
    return isCancelled ? CANCELLED : CHOSEN;
}

const char* ListSelectScreen::GetChosen()
{
    return s_pChosen;
}

void MissionSelect::FillList()
{
    ListSelectScreen::AddItem("NoMission");
    for (const char* mission : LevelMgr::GetAvailableMissions())
        ListSelectScreen::AddItem(mission);
}

bool LocationSelect::Open()
{
    ListSelectScreen::Open();
    ListSelectScreen::AddItem("START GAME");
    ListSelectScreen::AddItem("CONTINUE");

    // Without the file the caller gets false, but the list is already open with its two fixed
    // entries.
    OpenFile* file = FileMgr::Open("built.txt", FILES_ANYWHERE, "r");
    if (!file)
        return false;
    char line[512];
    while (FileMgr::GetActive()->FileReadLine(file, line, sizeof line))
    {
        // Cuts the line ending off, so that a blank line comes out empty and is skipped.
        line[strcspn(line, "\r\n")] = '\0';
        if (*line)
            ListSelectScreen::AddItem(line);
    }
    FileMgr::Close(file);
    return true;
}
