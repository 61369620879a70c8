#pragma once

class Subtitles
{
public:
    static void Init();
    static void UpdateScreen();
    static void SetEnabled(bool enabled); // the option
    static bool IsShown();
    static void RequestHide();
};
