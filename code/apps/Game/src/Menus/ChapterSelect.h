#pragma once

struct CeScreen;

namespace CeFrontEnd
{
class ItemList;
}

// The list of the chapters, to be played as story or as challenge. The current one is that of the highlighted
// row, from 0 on, and stays when the list closes.
class ChapterSelect
{
public:
    static constexpr int NoChapter = -1;

    static void Init();
    static void OpenStory(CeScreen* screen, bool keepSelection);
    static void OpenChallenges(CeScreen* screen, bool keepSelection);
    static void Exit();
    static void ListCallback(CeFrontEnd::ItemList* list, int phase, int row);
    static void KeepOnlineState(); // at the next filling, which else goes offline

    static int GetCurrent();
    static void SetCurrent(int chapter);
    static void ShowCurrent(); // its picture and its board, without the list
    static void StartCurrent(bool challenge);

    static void PlayIfUnlocked(const char* movie, CeScreen* screen);
    // Sets the music of the menu's last layer, and plays the movie whose name has that layer's number for
    // "%d".
    static void SelectLastLayer(const char* pattern, CeScreen* screen);
};

// Which of the current chapter's two boards is meant: the screen keeps that in a variable.
class LeaderboardSelect
{
public:
    static void Open(CeScreen* screen);
    static void ListCallback(CeFrontEnd::ItemList* list, int phase, int row);
};
