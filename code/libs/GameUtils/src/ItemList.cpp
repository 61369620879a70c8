/*
 * Shows a scrolling list of text rows on a front-end screen and tracks which row is selected. The
 * screen's events reach static handlers, which note clicks and scrolls in s_pending; Refresh turns
 * these into a new top row and selection and writes the visible rows. s_pCurrent is the one list
 * that the handlers work on. The common list at the end has no screen of its own:
 * SetCommonItemList attaches it to a caller's screen and has a callback fill it.
 */
#include "GameUtils/ItemList.h"

#include "GameUtils/RowName.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cstdio>
#include <utility>

using CeFrontEnd::ItemList;

namespace
{
// What the screens' events leave for the next Refresh.
struct PendingInput
{
    bool m_refresh;
    int m_selection; // a visible row, from 1 on; 0: none
    int m_scroll;
    bool m_back;
};

PendingInput s_pending;
ItemList* s_pCurrent;
ItemList s_commonList;
ItemListCallback s_pfnCommonCallback;
}

void ItemList::Init(const char* screenName, int priority, bool show)
{
    // A list still in use is ended first. This has to precede the lines below, because Close
    // clears s_pCurrent.
    Term();
    m_pScreenName = screenName;
    m_priority = priority;
    m_items.Init("CeFrontEnd::Items-Strings", HEAP_MAIN, 32);
    m_texts.Init("CeFrontEnd::ItemList", HEAP_MAIN, 1024, 1024, 1024, 1024);
    m_selected = -1;
    m_topRow = 0;
    m_pTitle = nullptr;
    s_pCurrent = this;
    s_pending = { .m_refresh = true }; // even without items: the screen may still show those of another list

    GameEventManager::Register("ItemListToggleItem", OnToggleItem);
    GameEventManager::Register("ItemListScreenInit", OnScreenInit);
    GameEventManager::Register("ItemListSelectScroll", OnSelectScroll);
    GameEventManager::Register("ItemListSelectCheckScroll", OnSelectCheckScroll);
    GameEventManager::Register("ItemListSelectBack", OnSelectBack);

    m_pScreen = nullptr;
    // With show false, Refresh doesn't open a screen by itself, and the list waits for Attach.
    m_open = show;
    m_initialised = true;
}

void ItemList::Term()
{
    if (!m_initialised)
        return;
    Close();
    m_items.Reset();
    m_texts.Free();
    m_initialised = false;
}

void ItemList::Close()
{
    // With m_open false the screen came through Attach, so it is left on display.
    if (m_open && m_pScreen)
        CeFrontEndMgr::RemoveScreen(m_pScreen);
    m_pScreen = nullptr;
    m_open = false;
    s_pCurrent = nullptr;
}

void ItemList::Attach(CeScreen* screen)
{
    m_pScreen = screen;
    s_pCurrent = screen ? this : nullptr;
}

ItemList::Item* ItemList::AddItem(const char* text, std::uint32_t colour, bool copy)
{
    // Without copy the item keeps the caller's pointer, so that text has to outlive the item. The
    // other two columns start as null, which WriteRows shows as empty.
    Item* item = m_items.Add();
    *item = { copy ? m_texts.GetText(m_texts.FindOrAdd(text)) : text, nullptr, nullptr, colour, true };
    s_pending.m_refresh = true;
    return item;
}

void ItemList::RemoveItems()
{
    // Copied strings stay in m_texts until Term.
    m_items.Truncate(0);
    m_topRow = 0;
    m_selected = -1;
    s_pending.m_refresh = true;
}

void ItemList::SetTopRow(int row)
{
    // With 8 visible rows, 20 items allow top rows from 0 to 12, and 5 items only 0.
    m_topRow = std::clamp(row, 0, std::max(GetItemCount() - VisibleRows, 0));
}

void ItemList::ApplySelection()
{
    // Taken out as it is read, so a click counts once. With top row 4, visible row 3 selects item
    // 4 + 3 - 1 = 6; a row past the last item changes nothing.
    const int row = std::exchange(s_pending.m_selection, 0);
    if (row > 0 && row <= GetItemCount() - m_topRow)
        m_selected = m_topRow + row - 1;
}

int ItemList::GetSelectedIndex()
{
    // Takes in a click that no Refresh has handled yet.
    ApplySelection();
    return m_selected;
}

const char* ItemList::GetSelectedValue()
{
    const int index = GetSelectedIndex();
    return index == -1 ? nullptr : m_items[index].m_pText;
}

void ItemList::Refresh()
{
    if (!m_pScreen && m_open)
    {
        m_pScreen = CeFrontEndMgr::FindScreen(m_pScreenName);
        CeFrontEndMgr::DisplayScreen(m_pScreen, m_priority);
    }
    // Without a screen the second test doesn't run, so the request stays pending until there is
    // one.
    if (!m_pScreen || !std::exchange(s_pending.m_refresh, false))
        return;
    // A scroll past either end is dropped, not clamped. When all items fit, the upper limit is 0
    // or less and the list stays put.
    const int topRow = m_topRow + std::exchange(s_pending.m_scroll, 0);
    if (topRow >= 0 && topRow <= GetItemCount() - VisibleRows)
        m_topRow = topRow;
    // Comes after the scroll, so the clicked row is counted from the new top row.
    ApplySelection();
    WriteRows();
}

void ItemList::WriteRows()
{
    const auto orEmpty = [](const char* text) { return text ? text : ""; };
    // One row more than can be seen: it comes in sight while the list scrolls.
    for (int row = 1; row <= VisibleRows + 1; ++row)
    {
        // Rows past the last item are written as blanks, to wipe what they showed before.
        static constexpr Item NoItem = { "", "", "", DefaultColour, false };
        const int index = m_topRow + row - 1;
        const bool exists = index < GetItemCount();
        const Item& item = exists ? m_items[index] : NoItem;
        CeFrontEndMgr::SetScreenString(m_pScreen, RowName("Item%dName", row), orEmpty(item.m_pText), true);
        CeFrontEndMgr::SetScreenString(m_pScreen, RowName("R%dC2", row), orEmpty(item.m_pColumn2), true);
        CeFrontEndMgr::SetScreenString(m_pScreen, RowName("R%dC3", row), orEmpty(item.m_pColumn3), true);
        CeFrontEndMgr::SetScreenBool(m_pScreen, RowName("Enabled%d", row), exists);
        CeFrontEndMgr::SetScreenInt(m_pScreen, RowName("Item%dColour", row),
                                    static_cast<std::int32_t>(item.m_colour));
    }

    float size = 1;
    float position = 0.5f;
    float fraction = 0;
    if (GetItemCount() > VisibleRows)
    {
        size = static_cast<float>(VisibleRows) / static_cast<float>(GetItemCount());
        fraction = static_cast<float>(m_topRow) / static_cast<float>(GetItemCount() - VisibleRows);
        // The position is the middle of the bar. With 8 of 16 items visible the size is 0.5, and
        // the position runs from 0.25 at the top to 0.75 at the end.
        position = 0.5f - (1 - size) / 2 + (1 - size) * fraction;
    }
    CeFrontEndMgr::SetScreenFloat(m_pScreen, "BarSize", size);
    CeFrontEndMgr::SetScreenFloat(m_pScreen, "BarPos", position);
    CeFrontEndMgr::SetScreenFloat(m_pScreen, "SliderBar", fraction);
    if (m_pTitle)
        CeFrontEndMgr::SetScreenString(m_pScreen, "Title", m_pTitle, true);
}

ItemList* ItemList::GetCurrent()
{
    return s_pCurrent;
}

bool ItemList::WasBackPressed()
{
    // Reading doesn't clear this; it stays set until the next Init of a list replaces s_pending.
    return s_pending.m_back;
}

void ItemList::OnToggleItem(const char* data, CeScreen*)
{
    // Stays 0, which means no selection, when the text holds no number.
    s_pending.m_selection = 0;
    if (data && sscanf(data, "%d", &s_pending.m_selection) == 1)
        s_pending.m_refresh = true;
}

void ItemList::OnScreenInit(const char*, CeScreen*)
{
    s_pending.m_refresh = true;
    // A list on an attached screen is written at once, while one that opens its own screen waits
    // for its next Refresh.
    if (s_pCurrent && !s_pCurrent->m_open)
        s_pCurrent->Refresh();
}

// A leading minus stands for the button below the list.
static int GetScrollStep(const char* data)
{
    return data && *data == '-' ? 1 : -1;
}

void ItemList::OnSelectScroll(const char* data, CeScreen*)
{
    s_pending.m_refresh = true;
    // Replaces a step still pending; steps don't add up.
    s_pending.m_scroll = GetScrollStep(data);
    if (s_pCurrent)
        s_pCurrent->Refresh();
}

// Plays the movie of the scrolling, when there is something to scroll to; the movie then fires the scroll.
void ItemList::OnSelectCheckScroll(const char* data, CeScreen* screen)
{
    if (!s_pCurrent || !data || !*data)
        return;
    // The same limits as in Refresh, so the movie plays only for a scroll that can take effect.
    const int topRow = s_pCurrent->m_topRow + GetScrollStep(data);
    if (topRow < 0 || topRow > s_pCurrent->GetItemCount() - VisibleRows)
        return;
    // The first character is the direction and the rest names the movie: "-Scroll" gives a step of
    // 1 and "Scroll".
    const char* const name = data + 1;
    CeMovie* movie = nullptr;
    if (const char* value = CeFrontEndMgr::GetCurrentValue(screen))
    {
        char variant[128];
        // A movie for the screen's current value is preferred: value "A" looks for "A_Scroll"
        // first, then for plain "Scroll".
        snprintf(variant, sizeof variant, "%s_%s", value, name);
        movie = CeFrontEndMgr::FindMovie(variant);
    }
    if (!movie)
        movie = CeFrontEndMgr::FindMovie(name);
    if (movie)
        CeFrontEndMgr::PlayMovie(movie, 1, 0, false, screen);
}

void ItemList::OnSelectBack(const char*, CeScreen*)
{
    s_pending.m_back = true;
}

void CommonList::Init()
{
    s_commonList.Init(nullptr, 0, false);
    GameEventManager::Declare("CommonList");
}

void CommonList::Term()
{
    s_commonList.Term();
    // Dropped without the ITEM_LIST_CLOSE call that Reset would make.
    s_pfnCommonCallback = nullptr;
}

void CommonList::UpdateArrows()
{
    CeScreen* const screen = s_commonList.GetScreen();
    if (s_pCurrent != &s_commonList || !screen)
        return;
    const int topRow = s_commonList.GetTopRow();
    CeFrontEndMgr::SetScreenBool(screen, "UpArrow", topRow > 0);
    CeFrontEndMgr::SetScreenBool(screen, "DownArrow",
                                 topRow < s_commonList.GetItemCount() - ItemList::VisibleRows);
    // Called on each update, with -1 while nothing is selected.
    if (s_pfnCommonCallback)
        s_pfnCommonCallback(&s_commonList, ITEM_LIST_UPDATE, s_commonList.GetSelectedIndex());
}

void CommonList::Reset()
{
    SetCommonItemList(nullptr, nullptr, false);
}

void SetCommonItemList(CeScreen* screen, ItemListCallback callback, bool keepPosition)
{
    // Read before the list is emptied and attached, as those steps overwrite both the top row and
    // the screen.
    const bool isSameScreen = screen == s_commonList.GetScreen();
    const int topRow = isSameScreen ? s_commonList.GetTopRow() : 0;
    s_commonList.RemoveItems();
    s_commonList.Attach(screen);
    if (!screen)
    {
        // Cleared before the call, so a callback that closes the list again is not called a second
        // time.
        if (const ItemListCallback ended = std::exchange(s_pfnCommonCallback, nullptr))
            ended(&s_commonList, ITEM_LIST_CLOSE, -1);
        return;
    }

    s_pfnCommonCallback = callback;
    // -2 tells the callback that the same screen is refilled with its position kept, -1 that it
    // starts anew.
    if (callback)
        callback(&s_commonList, ITEM_LIST_FILL, isSameScreen && keepPosition ? -2 : -1);
    // Has to follow the fill, since the row is clamped to the number of items and an empty list
    // would give 0.
    s_commonList.SetTopRow(topRow);
    s_commonList.Refresh();
}
