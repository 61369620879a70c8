#pragma once

#include "Base/IndexedPool.h"
#include "Base/Names.h"

#include <cstdint>

struct CeScreen;

namespace CeFrontEnd
{
// A list of texts on a front-end screen: six rows at a time, with a slider, and one of them to choose. The
// screen's own buttons scroll and choose through game events, which reach the current list: the last one
// that was opened. Main thread only.
class ItemList
{
public:
    static constexpr int VisibleRows = 6;
    static constexpr std::uint32_t DefaultColour = 0xFF7F7F7F; // ARGB

    struct Item
    {
        const char* m_pText; // a text id or the text itself
        const char* m_pColumn2;
        const char* m_pColumn3;
        std::uint32_t m_colour;
        bool m_enabled;
    };

    // Shown at once, or at a later Refresh, as soon as there is a screen of that name.
    void Init(const char* screenName, int priority, bool show);
    void Term();
    void Close(); // takes the screen away
    // In place of a screen of its own: one that someone else shows, or null.
    void Attach(CeScreen* screen);

    // The text must last as long as the list, unless the list is to keep a copy.
    Item* AddItem(const char* text, std::uint32_t colour = DefaultColour, bool copy = false);
    void RemoveItems();
    int GetItemCount() const { return m_items.GetCount(); }
    Item& GetItem(int index) const { return m_items[index]; }
    void SetTitle(const char* title) { m_pTitle = title; }

    // Once a frame: carries out what the player did and writes what changed to the screen.
    void Refresh();

    int GetSelectedIndex(); // -1 for none
    const char* GetSelectedValue();
    void ClearSelection() { m_selected = -1; }
    int GetTopRow() const { return m_topRow; }
    void SetTopRow(int row);
    CeScreen* GetScreen() const { return m_pScreen; }

    static ItemList* GetCurrent();
    // The player left the current list without choosing.
    static bool WasBackPressed();

private:
    static void OnToggleItem(const char* data, CeScreen* screen);
    static void OnScreenInit(const char* data, CeScreen* screen);
    static void OnSelectScroll(const char* data, CeScreen* screen);
    static void OnSelectCheckScroll(const char* data, CeScreen* screen);
    static void OnSelectBack(const char* data, CeScreen* screen);

    void ApplySelection();
    void WriteRows();

    bool m_initialised = false;
    bool m_open = false;
    CeScreen* m_pScreen = nullptr;
    const char* m_pScreenName = nullptr;
    const char* m_pTitle = nullptr;
    int m_priority = 0;
    int m_topRow = 0;
    int m_selected = -1;
    IndexedPool<Item> m_items;
    NameTable m_texts;
};
}

// What fills and follows the common list.
using ItemListCallback = void (*)(CeFrontEnd::ItemList* list, int phase, int row);
enum ItemListPhase
{
    ITEM_LIST_FILL = 0,   // row -2: the same screen again, which keeps its position; else -1
    ITEM_LIST_UPDATE = 1, // each frame, with the selected row
    ITEM_LIST_CLOSE = 2,
};

// The one list that most menus share.
class CommonList
{
public:
    static void Init();
    static void Term();
    static void UpdateArrows(); // once a frame
    static void Reset();        // without a screen, empty, its callback ended
};

// Shows the common list on a screen; without a screen it ends the list that is open.
void SetCommonItemList(CeScreen* screen, ItemListCallback callback, bool keepPosition);
