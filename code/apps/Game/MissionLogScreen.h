#pragma once

struct CeScreen;

// The page of the pause menu that tells of the current missions and lets the player choose one.
class MissionLogScreen
{
public:
    enum Result
    {
        OPEN,
        RETURN_TO_GAME,
        MISSION_CHOSEN,
        CANCELLED,
    };

    static void Open();
    static void Close();
    static Result GetResult();
    static int GetChosenMission(); // 0 to 2
    // While it is open, four for each mission that the data describes: its title, description, location and
    // number. Null beyond them.
    static const char* GetMenuText(int index);

    static void OnEvent(const char* data, CeScreen* screen);
    static void OnConfirm(const char* data, CeScreen* screen);
};
