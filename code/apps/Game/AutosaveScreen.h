#pragma once

// The sign that the game is saving. Times are the unscaled clock's seconds.
class AutosaveScreen
{
public:
    static void Init();
    static void Start(float now); // not during play
    static void Show();           // again, after every screen was removed
    static void Hide();
    static bool IsOver(float now); // shown, and its time has come
};
