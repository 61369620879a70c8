#pragma once

struct CeScreen;

// One subtitle at a time, on the screen "Screen_Subtitles". Main thread only.
class Subtitles
{
public:
    static void Init();
    static void UpdateScreen();           // serves the requests below
    static void SetEnabled(bool enabled); // the user's option

    static void Show(const char* stringId); // dropped while another is up
    static void Hide();
    static bool IsShown();
    static const char* GetText(); // the string id; empty when none is up

    static void OnSubtitlesOn(const char* data, CeScreen* screen); // the screen asks for its text
};
