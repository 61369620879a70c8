#pragma once

struct CeScreen;

// The challenges that are locations of their own: four pages of five.
class ChallengeSelect
{
public:
    static void Open(CeScreen* screen);
    static void Close();
    static void Update(); // turns the pages
    static void OnEvent(const char* name, CeScreen* screen);
};
