#pragma once

#include <cstdint>

// The texts that missions put on the screen: objectives, hints, notices.
class OnScreenText
{
public:
    static void Init(); // at each start of a game
    static void Term();
    static void HideAll();
    static void ExpireTimed();                   // once a frame; one text at most
    static void SetArgument(std::int32_t value); // what the last load was asked for, -1: nothing
};
