/*
 * Keeps the rows of a plain text menu and reports what the player does with them. A state calls
 * Open, adds its rows, then calls Update until the result is CHOSEN or CANCELLED; GetChosen has to
 * be read before Close. There is a single list, so two users cannot have it open at once.
 */
#include "Game/ListSelectScreen.h"

#include "Base/FileMgr.h"
#include "Game/TextMenus.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

static std::vector<std::string> s_items;
static int s_selected;

void ListSelectScreen::Open()
{
    s_items.clear();
    s_selected = 0;
}

void ListSelectScreen::AddItem(const char* text)
{
    s_items.push_back(text);
}

void ListSelectScreen::Close()
{
    s_items.clear();
}

ListSelectScreen::Result ListSelectScreen::Update()
{
    // Built anew on each update, since the pointers hold only as long as s_items stays unchanged.
    std::vector<const char*> texts;
    for (const std::string& item : s_items)
        texts.push_back(item.c_str());
    const int choice = TextMenus::Run("Choose", texts, &s_selected);
    if (choice == TextMenus::CANCELLED)
        return CANCELLED;
    return choice == TextMenus::NOTHING_YET ? NOTHING_YET : CHOSEN;
}

// Valid only after Update returned CHOSEN, as an empty list has no row to give. The text belongs
// to the list.
const char* ListSelectScreen::GetChosen()
{
    return s_items[s_selected].c_str();
}

bool LocationSelect::Open()
{
    ListSelectScreen::Open();
    ListSelectScreen::AddItem("START GAME");
    ListSelectScreen::AddItem("CONTINUE");

    OpenFile* file = FileMgr::Open("built.txt", FILES_ANYWHERE, "r");
    if (!file)
        return false;
    char line[512];
    while (FileMgr::GetActive()->FileReadLine(file, line, sizeof line))
    {
        line[strcspn(line, "\r\n")] = '\0';
        // Blank lines and repeats are skipped, including a line equal to one of the two fixed
        // rows.
        if (*line && std::find(s_items.begin(), s_items.end(), line) == s_items.end())
            ListSelectScreen::AddItem(line);
    }
    FileMgr::Close(file);
    return true;
}
