#pragma once

#include <span>

struct SystemMessageBox;

// Menus in debug text, for what has no screen in the data.
class TextMenus
{
public:
    static constexpr int NOTHING_YET = -1;
    static constexpr int CANCELLED = -2;

    // Draws a list and moves the selection with the arrow keys; Enter chooses, Escape cancels.
    static int Run(const char* title, std::span<const char* const> items, int* selected);

    static void UpdateMainMenu();
    static void UpdatePauseMenu();
    static void UpdateMessageBox(SystemMessageBox* box); // while it is up
};
