#pragma once

#include <cstdint>

struct CeScreen;

// The rows of a list on a front-end screen.
struct ItemListItem
{
    const char* m_pText; // a text id or the text itself
    const char* m_pColumn2;
    const char* m_pColumn3;
    std::uint32_t m_colour; // ARGB
    bool m_enabled;
};

// The one list that most menus share. A callback fills it in phase 0, hears of the highlighted row each
// frame in phase 1, and ends in phase 2.
using ItemListCallback = void (*)(std::int32_t phase, std::int32_t row);

class CommonList
{
public:
    static void Init();
    static void Term();
    static void UpdateArrows();
    static void Reset(); // without a screen, empty, its callback ended
};

// Without a screen: ends the list that is open.
void SetCommonItemList(CeScreen* screen, ItemListCallback callback, bool keepPosition);
