#pragma once

// A list to choose a line from, on a screen of its own.
class ListSelectScreen
{
public:
    enum Result
    {
        NOTHING_YET,
        CANCELLED,
        CHOSEN,
    };

    static void Open();
    static void AddItem(const char* text); // copied
    static void Close();

    static Result Update();         // once a frame
    static const char* GetChosen(); // until the list is closed
};

class MissionSelect
{
public:
    static void FillList(); // with "NoMission" and those of the location
};

class LocationSelect
{
public:
    // Lists a new game, the saved one and the locations of "built.txt"; false when there is no such file.
    static bool Open();
};
