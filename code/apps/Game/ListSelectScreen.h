#pragma once

#include <cstdint>

// A list to choose from, on its own screen.
class ListSelectScreen
{
public:
    enum Result
    {
        NOTHING_YET = 0,
        CANCELLED = 1,
        CHOSEN = 2,
    };

    static void Open();
    static void AddItem(const char* text); // copied
    static void Close();

    static Result Update();
    static const char* GetChosen();
};
